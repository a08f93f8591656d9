/**
 * Carries out the code of a rule. An event looks for the instances of all patterns
 * that it breaks, changes the mixture, and looks for those that it makes; what it
 * makes outdated is noted on the way.
 */
import * as Edges from "../site_graphs/edges.ts";
import * as Matching from "../site_graphs/matching.ts";
import * as Questions from "../site_graphs/questions.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as Graph_state from "./graph_state.ts";
import * as Instances from "./instances.ts";
import * as Outdated from "./outdated.ts";
import * as Roots from "./roots.ts";
import * as Rule_program from "./rule_program.ts";

/**
 * The two failures end the program where it stands, and nothing is taken back. Draws and checks
 * therefore belong before the first instruction that changes the mixture.
 */
export type outcome =
	| "Applied"
	| "No_instance"
	/** The patterns hang together, or don't, and the rate was for the other case. */
	| "Connectivity_mismatch";

/** Only code that begins with drawing an instance may find that there is none. */
export function run(
	graph: Graph_state.t,
	code: Int32Array,
	begin: number,
): outcome {
	const { matcher, edges, images, found, roots, outdated_elements } = graph;
	// An instruction is its code followed by its operands, and each case moves on by that length:
	// `link` has four operands, so the next instruction stands at `at + 5`. Operands that mean
	// agents are places in `images`.
	let at = begin;
	for (;;)
		switch (code[at]) {
			case Rule_program.draw:
				if (
					!Instances.pick_one(graph, code[at + 1], code[at + 2], code[at + 3])
				)
					return "No_instance";
				at += 4;
				break;
			case Rule_program.stay_apart:
				if (
					Edges.in_same_connected_component(
						edges,
						images[code[at + 1]],
						images[code[at + 2]],
					)
				)
					return "Connectivity_mismatch";
				at += 3;
				break;
			// Has to come while the root is still in its old complex, because the roots by complex
			// are looked up under the complex that it has now.
			case Rule_program.lose:
				Roots.remove(roots, edges, code[at + 1], images[code[at + 2]]);
				at += 3;
				break;
			// Files the root under its present complex, so the bonds it depends on should be there
			// already.
			case Rule_program.gain:
				Roots.add(roots, edges, code[at + 1], images[code[at + 2]]);
				if (graph.gained !== undefined)
					Questions.report(graph.gained, code[at + 1], images[code[at + 2]]);
				at += 3;
				break;
			case Rule_program.outdate:
				Outdated.note(outdated_elements, code[at + 1], false);
				at += 2;
				break;
			case Rule_program.outdate_readers:
				Outdated.pattern(outdated_elements, code[at + 1]);
				at += 2;
				break;
			case Rule_program.free:
				Edges.add_free(edges, images[code[at + 1]], code[at + 2]);
				at += 3;
				break;
			case Rule_program.link:
				link(
					graph,
					images[code[at + 1]],
					code[at + 2],
					images[code[at + 3]],
					code[at + 4],
				);
				at += 5;
				break;
			case Rule_program.unlink:
				unlink(
					graph,
					images[code[at + 1]],
					code[at + 2],
					images[code[at + 3]],
					code[at + 4],
				);
				at += 5;
				break;
			case Rule_program.set_state:
				Edges.add_internal(
					edges,
					images[code[at + 1]],
					code[at + 2],
					code[at + 3],
				);
				at += 4;
				break;
			// Both ask the same question and differ in what becomes of the answers: one comes
			// before the change, the other after it.
			case Rule_program.lose_found:
			case Rule_program.gain_found:
				found.length = 0;
				Questions.answer(
					matcher.programs,
					edges,
					code[at + 1],
					images[code[at + 2]],
					images[code[at + 3]],
					found,
				);
				if (code[at] === Rule_program.gain_found) gain_found(graph);
				else lose_found(graph);
				at += 4;
				break;
			case Rule_program.done:
				return "Applied";
			default:
				at += run_rare(graph, code, at);
		}
}

/** Carries out an instruction and answers how long it is. */
function run_rare(graph: Graph_state.t, code: Int32Array, at: number): number {
	// Operands are read before it is known whether the instruction has them. In a shorter one,
	// `place` or `site` is part of what follows, and its case must not use it.
	const { matcher, edges, images, found } = graph;
	const place = code[at + 1];
	const site = code[at + 2];
	const agent = images[place];
	// Also needed by `free_partners`, which gathers instances in this list without emptying it.
	found.length = 0;
	switch (code[at]) {
		case Rule_program.lose_link:
			Matching.observables_from_link(matcher, edges, agent, site, found);
			lose_found(graph);
			return 3;
		case Rule_program.lose_state:
			Matching.observables_from_internal(matcher, edges, agent, site, found);
			lose_found(graph);
			return 3;
		case Rule_program.create_agent: {
			const type = site;
			// Later instructions reach the new agent through this place.
			images[place] = Edges.add_agent(
				edges,
				undefined,
				matcher.env.signatures,
				type,
			);
			return 3;
		}
		case Rule_program.cut:
			cut(graph, agent, site);
			return 3;
		// The third number is an end here, itself excluded: with 2 and 5, places 2, 3 and 4 become
		// -1.
		case Rule_program.leave_out:
			images.fill(-1, place, site);
			return 3;
		case Rule_program.remove_agent:
			Edges.remove_agent(edges, agent);
			return 2;
		default:
			free_partners(graph);
			return 1;
	}
}

function lose_found({
	roots,
	edges,
	outdated_elements,
	found,
}: Graph_state.t): void {
	// The list is flat, a pattern and then its root, and its length counts numbers: 7, 40, 9, 41
	// are two instances, root 40 of pattern 7 and root 41 of pattern 9.
	for (let i = 0; i < found.length; i += 2) {
		Roots.remove(roots, edges, found.items[i], found.items[i + 1]);
		Outdated.pattern(outdated_elements, found.items[i]);
	}
}

function gain_found({
	roots,
	edges,
	outdated_elements,
	found,
	gained,
}: Graph_state.t): void {
	for (let i = 0; i < found.length; i += 2) {
		const pattern = found.items[i];
		const root = found.items[i + 1];
		// A root that is already known changes nothing here, so an instance may be found twice.
		Roots.add(roots, edges, pattern, root);
		Outdated.pattern(outdated_elements, pattern);
		if (gained !== undefined) Questions.report(gained, pattern, root);
	}
}

function cut(graph: Graph_state.t, agent: number, site: number): void {
	const { edges, freed } = graph;
	const partner = Edges.partner(edges, agent, site);
	if (partner < 0) return;
	// Read before the bond is broken, since afterwards the agent no longer leads to it.
	const partner_site = Edges.partner_site(edges, agent, site);
	unlink(graph, agent, site, partner, partner_site);
	// The partner's site now has neither a bond nor the mark of being free; `free_partners`
	// settles it once the rule has had its chance to bind it again.
	freed.push(partner, partner_site);
}

function link(
	{ edges, roots }: Graph_state.t,
	agent: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const absorbed = Edges.add_link(edges, agent, site, partner, partner_site);
	// Follows at once, because the roots are moved by the last part that `Edges` remembers, which
	// belongs to the latest change of a bond.
	if (roots.by_complex.patterns.length > 0)
		Roots.merge_cc(roots, edges, agent, absorbed);
}

function unlink(
	{ edges, roots }: Graph_state.t,
	agent: number,
	site: number,
	partner: number,
	partner_site: number,
): void {
	const part = Edges.remove_link(edges, agent, site, partner, partner_site);
	if (roots.by_complex.patterns.length > 0)
		Roots.break_apart_cc(roots, edges, agent, partner, part);
}

/** Frees the sites that have lost their partner, unless the rule has seen to them. */
function free_partners(graph: Graph_state.t): void {
	const { matcher, edges, found, freed } = graph;
	// Empties the shared list, which then takes up just the sites that are really set free below.
	const cut_off = freed.splice(0);
	for (let i = 0; i < cut_off.length; i += 2) {
		const agent = cut_off[i];
		const site = cut_off[i + 1];
		if (
			Edges.sort(edges, agent) === Edges.nobody ||
			Edges.partner(edges, agent, site) !== Edges.missing
		)
			continue;
		if (is_counter_unit(graph, agent)) {
			remove_units(graph, agent);
			continue;
		}
		Edges.add_free(edges, agent, site);
		freed.push(agent, site);
		Matching.observables_from_link(matcher, edges, agent, site, found);
	}
	// Waits until all sites are settled, so that roots are filed under the complexes they end up
	// in.
	gain_found(graph);
}

const is_counter_unit = (
	{ matcher, edges }: Graph_state.t,
	agent: number,
): boolean =>
	Signature.is_counter_agent(matcher.env.signatures, Edges.sort(edges, agent));

/** A counter goes with its agent. No pattern speaks of units without that agent. */
function remove_units(graph: Graph_state.t, first: number): void {
	const { matcher, edges } = graph;
	const {
		ports: [, after],
	} = Signature.get_counter_agent_info(matcher.env.signatures);
	let unit = first;
	while (unit >= 0) {
		// Read first, as the way to the next unit is lost with the bond. In a chain 12, 13, 14,
		// unit 12 is cut from 13 and removed, then 13 from 14; 14 has no next one, is just
		// removed, and the loop ends.
		const next = Edges.partner(edges, unit, after);
		if (next >= 0)
			unlink(graph, unit, after, next, Edges.partner_site(edges, unit, after));
		// Only after `unlink`, which still asks for the complexes of both units.
		Edges.remove_agent(edges, unit);
		unit = next;
	}
}
