/** From the syntax tree to the model that is analysed. */
import * as Loc from "../../dataStructures/loc.ts";
import type * as Exception from "../../error_handlers/exception.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Ast_print from "../../grammar/ast_print.ts";
import type * as Cctolva_sig from "./cctolva_sig.ts";
import * as Handler from "./handler.ts";
import * as List_tokens from "./list_tokens.ts";
import * as Prepreprocess from "./prepreprocess.ts";

/**
 * Turns a parsed model into numbered agents, sites and bonds, with what each rule, initial mixture
 * and variable pattern does told as a left and a right side. The scan must come first: its handler
 * gives the numbers and the known partners that the later steps look up. Each mixture is then read
 * agent by agent into maps from sites to ranges of values, and its bonds are sorted by comparing
 * the two sides. A site counts as unchanged when both sides hold the very same state object, so
 * whatever builds or copies states has to keep that identity.
 */
export function complex(
	context: Exception.context,
	compil: Ast.parsing_compil,
	syntax_version: Ast.syntax_version = "V4",
): Cctolva_sig.complex {
	const rules = Prepreprocess.rules(compil, syntax_version);
	const initial = Prepreprocess.initial_mixtures(compil);
	const handler = List_tokens.scan(context, compil.signatures, [
		...rules.map(({ mixture }) => mixture),
		...initial,
	]);
	return {
		handler,
		rules: rules.map(({ mixture, ...rule }, id) => ({
			...rule,
			...change(handler, mixture),
			id,
		})),
		initial: initial.map((mixture) => change(handler, mixture)),
		variables: compil.variables.map(([name, definition]) => ({
			label: name[0],
			text: Ast_print.print_expr(definition),
			position: Loc.merge(name[1], definition[1]),
			pattern:
				definition[0].kind === "Pattern_count"
					? change(handler, definition[0].mix)
					: undefined,
		})),
	};
}

/** Both sides of what a rule in edit notation says. */
function change(handler: Handler.t, mixture: Ast.mixture): Cctolva_sig.change {
	// The ends in here name agents by their places in `agents`, so both must be numbered alike.
	const bonds = List_tokens.bonds(handler, mixture);
	const agents: Cctolva_sig.agent[] = [];
	for (const agent of mixture.flat()) {
		// Skipped agents take no number: in a mixture of an absent agent and an A, the A has place
		// 0.
		if (agent.kind === "Absent") continue;
		const type = Handler.agent_type(handler, agent.name);
		if (type === undefined) continue;
		const place = { handler, bonds, type, agent: agents.length };
		agents.push(
			agent.mod === "Create"
				? created_agent(place, agent)
				: found_agent(place, agent),
		);
	}
	// Compares objects, not their contents: `found_agent` puts one state on both sides if nothing
	// changes. Looking at one end is enough for a bond. An erased agent has no right side, so its
	// bonds are broken, and a created one has no left side, so its bonds are made.
	const stays = ([{ agent, site }]: Cctolva_sig.bond): boolean => {
		const { left, right } = agents[agent];
		return left !== undefined && left.get(site) === right?.get(site);
	};
	const left = both_ends(bonds.left);
	return {
		agents,
		made: both_ends(bonds.right).filter((bond) => !stays(bond)),
		kept: left.filter(stays),
		broken: left.filter((bond) => !stays(bond)),
		lost: agents.flatMap((agent, place) =>
			lost_partners(handler, agent).map((site) => ({ agent: place, site })),
		),
	};
}

type bonds = ReturnType<typeof List_tokens.bonds>;

/**
 * A bond number with a single end gives no bond.
 */
const both_ends = (ends: bonds["left"]): readonly Cctolva_sig.bond[] =>
	[...ends.values()].flatMap(([one, other]): Cctolva_sig.bond[] =>
		other === undefined ? [] : [[one, other]],
	);

/** The sites that may have a partner which isn't shown, and don't keep it. */
function lost_partners(
	handler: Handler.t,
	{ type, left, right }: Cctolva_sig.agent,
): readonly number[] {
	// A created agent had no partners before the event.
	if (left === undefined) return [];
	return handler.agents[type].sites.filter((site) => {
		if (Handler.partners(handler, site).length === 0) return false;
		const before = left.get(site);
		// A site that isn't written has no state on either side, which also counts as left alone.
		// If the agent is erased there is no right side, so even such a site may lose a partner.
		const is_left_alone = right !== undefined && right.get(site) === before;
		const is_free = before?.to === Handler.free;
		// With a known partner the bond is already among the broken ones. Erasing an agent with x
		// free, y bound to a written agent and z not written therefore gives only z.
		return !is_left_alone && !is_free && before?.partner === undefined;
	});
}

// Agents

/** Where an agent stands in a mixture, and all that is needed to read its sites. */
type place = {
	readonly handler: Handler.t;
	/**
	 * By the number of a bond, its ends on either side.
	 */
	readonly bonds: bonds;
	readonly type: number;
	/**
	 * The place in the list of agents, by which `bound` tells the agent's own end from the other
	 * one.
	 */
	readonly agent: number;
};

/**
 * Both bounds belong to the range, and `from` above `to` means that no value fits.
 */
const between = (
	from: number,
	to: number,
	partner?: Cctolva_sig.end,
	added = 0,
): Cctolva_sig.state => ({ from, to, partner, added });

const exactly = (value: number, partner?: Cctolva_sig.end) =>
	between(value, value, partner);

/** A site is never bound to a partner that no rule and no initial mixture writes for it. */
function bound_to(
	handler: Handler.t,
	site: number,
	partner: number,
	end?: Cctolva_sig.end,
): Cctolva_sig.state {
	// A kind of partner that the handler doesn't know comes back as free. The range from 1 to 0 is
	// empty, so that such a test fails instead of asking for a free site.
	const value = Handler.bound_to(handler, site, partner);
	return value === Handler.free ? between(1, 0) : exactly(value, end);
}

function found_agent(
	place: place,
	agent: Ast.present_agent,
): Cctolva_sig.agent {
	const left = new Map<number, Cctolva_sig.state>();
	const right = new Map<number, Cctolva_sig.state>();
	// If `after` is `undefined`, the default puts the object of `before` on both sides, which
	// marks the site as unchanged. With only `after` given, the site is written without being
	// tested and the left side has no entry.
	const note = (
		site: number | undefined,
		before: Cctolva_sig.state | undefined,
		after = before,
	): void => {
		if (site === undefined) return;
		if (before) left.set(site, before);
		if (after) right.set(site, after);
	};
	for (const one of agent.sites) {
		const { states, bonds, counter } = sites_of(place, one);
		if (one.kind === "Counter") {
			if (counter !== undefined)
				note(counter, ...counter_states(place, counter, one.counter));
			continue;
		}
		const { port_int, port_int_mod, port_link, port_link_mod } = one.port;
		if (states !== undefined) {
			const before = state(place, states, port_int[0]?.[0]);
			const after = state(place, states, port_int_mod?.[0]);
			// Setting a state to itself, as from u to u, keeps the first object. Without that, a
			// new object with equal contents would pass for a change.
			note(states, before, after?.from === before?.from ? before : after);
		}
		if (bonds !== undefined) {
			const before = link(place, bonds, port_link[0]?.[0]);
			const after = port_link_mod && new_link(place, bonds, port_link_mod);
			// If bond 1 is replaced by bond 2 but both join the same two ends, the old object
			// stays and the bond is kept rather than broken and made again.
			note(bonds, before, is_same(before, after) ? before : after);
		}
	}
	// The right side is dropped as a whole for an erased agent, though its sites were noted above.
	// `named` holds each site once, in the order of the numbers, even if only one side has it.
	return {
		type: place.type,
		named: [...new Set([...left.keys(), ...right.keys()])].sort(
			(a, b) => a - b,
		),
		left,
		right: agent.mod === "Erase" ? undefined : right,
	};
}

/** Setting what was asked anyway is no change, nor is a new number for a bond. */
const is_same = (
	before: Cctolva_sig.state | undefined,
	after: Cctolva_sig.state | undefined,
): boolean =>
	before !== undefined &&
	after !== undefined &&
	before.from === after.from &&
	before.to === after.to &&
	before.partner?.agent === after.partner?.agent &&
	before.partner?.site === after.partner?.site;

/** What isn't written is free, in the first declared state, at the default value. */
function created_agent(
	place: place,
	agent: Ast.present_agent,
): Cctolva_sig.agent {
	const { handler, type } = place;
	const right = new Map<number, Cctolva_sig.state>();
	// Every site of the type gets its default first, and what is written replaces it below. So
	// `right` is complete, while `named` has only the written sites.
	for (const site of handler.agents[type].sites) {
		const one = handler.sites[site];
		// For the other kinds 0 is the first declared state or a free site.
		right.set(site, exactly(one.kind === "Counter" ? one.default : 0));
	}
	const named: number[] = [];
	const note = (
		site: number | undefined,
		state: Cctolva_sig.state | undefined,
	): void => {
		// What can't be read as a state leaves the default in place.
		if (site === undefined || state === undefined) return;
		named.push(site);
		right.set(site, state);
	};
	for (const one of agent.sites) {
		const { states, bonds, counter } = sites_of(place, one);
		if (one.kind === "Counter") {
			const test = one.counter.counter_test?.[0];
			// Only an equality gives a new agent its value. With other tests the default stays and
			// the counter isn't named.
			if (test?.kind === "CEQ") note(counter, exactly(test.value));
			continue;
		}
		const { port_int, port_link } = one.port;
		if (states !== undefined)
			note(states, state(place, states, port_int[0]?.[0]));
		const written = port_link[0]?.[0];
		// A numbered bond is looked up on the right side, as a created agent has no left one.
		// `link` would look on the left.
		if (bonds !== undefined)
			note(
				bonds,
				written?.kind === "Bond"
					? bound(place, bonds, place.bonds.right, written.bond)
					: link(place, bonds, written),
			);
	}
	return { type, named: named.sort((a, b) => a - b), left: undefined, right };
}

// Sites

const sites_of = (
	{ handler, type }: place,
	site: Ast.site<Ast.counter>,
): Handler.named_site =>
	Handler.site(
		handler,
		type,
		site.kind === "Port" ? site.port.port_name : site.counter.counter_name,
	);

function state(
	{ handler }: place,
	site: number,
	name: string | undefined,
): Cctolva_sig.state | undefined {
	const one = handler.sites[site];
	// The value is the index among the declared states: with u and p declared in this order, p is
	// 1.
	return name === undefined || one.kind !== "States"
		? undefined
		: exactly(one.states.indexOf(name));
}

function link(
	place: place,
	site: number,
	link: Ast.link | undefined,
): Cctolva_sig.state | undefined {
	const { handler, bonds } = place;
	switch (link?.kind) {
		// These ask for nothing, so the site gets no state on this side.
		case undefined:
		case "ANY":
		case "ANY_FREE":
			return undefined;
		case "FREE":
			return exactly(Handler.free);
		case "SOME":
			// Value 0 is free and the kinds of partners count from 1: three kinds give 1 to 3.
			// With none the range is empty and no agent fits.
			return between(1, Handler.partners(handler, site).length);
		case "Bond":
			return bound(place, site, bonds.left, link.bond);
		// Tells the kind of the partner but not which agent it is, so the state has no `partner`.
		// If such a bond is undone, `lost_partners` reports this end.
		case "Bond_type": {
			const partner = List_tokens.partner_of_link(handler, link);
			return partner === undefined
				? undefined
				: bound_to(handler, site, partner);
		}
	}
}

const new_link = (
	place: place,
	site: number,
	mod: Ast.link_mod,
): Cctolva_sig.state | undefined =>
	mod.kind === "Free"
		? exactly(Handler.free)
		: bound(place, site, place.bonds.right, mod.bond[0]);

function bound(
	{ handler, agent }: place,
	site: number,
	bonds: bonds["left"],
	number: number,
): Cctolva_sig.state | undefined {
	// Both agent and site are compared, because a bond may join two sites of one agent: between
	// sites 3 and 5 of agent 0, site 3 gets the end at 5.
	const partner = bonds
		.get(number)
		?.find((end) => end.agent !== agent || end.site !== site);
	return partner && bound_to(handler, site, partner.site, partner);
}

/** A rule that adds to a counter leaves it within its bounds, or doesn't apply. */
function counter_states(
	{ handler }: place,
	site: number,
	{ counter_test, counter_delta: [added] }: Ast.counter,
): readonly [Cctolva_sig.state, Cctolva_sig.state] {
	const declared = handler.sites[site];
	// With bounds 0 and 10, adding 3 leaves 0 to 7 before the event, and adding -2 leaves 2 to 10.
	let [from, to] =
		declared.kind === "Counter"
			? [
					Math.max(declared.min, declared.min - added),
					Math.min(declared.max, declared.max - added),
				]
			: [0, 0];
	const test = counter_test?.[0];
	// An equality narrows both ends. With 0 to 7 from above, a test for at least 5 gives 5 to 7,
	// and 8 to 10 after adding 3. A test outside the bounds leaves an empty range.
	if (test?.kind === "CEQ" || test?.kind === "CGTE")
		from = Math.max(from, test.value);
	if (test?.kind === "CEQ" || test?.kind === "CLTE")
		to = Math.min(to, test.value);
	// Returned twice if nothing is added, so that the counter passes for unchanged.
	const before = between(from, to);
	return [
		before,
		added === 0 ? before : between(from + added, to + added, undefined, added),
	];
}
