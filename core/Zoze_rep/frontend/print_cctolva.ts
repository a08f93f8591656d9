/** Lists a model as the analyses see it. */
import * as Public_data from "../../api/public_data.ts";
import type * as Json from "../../dataStructures/json.ts";
import * as Cctolva_sig from "./cctolva_sig.ts";
import type * as Handler from "./handler.ts";
import * as Site_graphs from "./site_graphs.ts";

/** Each line begins with the part of the model that it is about. */
export function print_compil(
	{ handler, rules, initial, variables }: Cctolva_sig.complex,
	sink: Json.sink,
): void {
	variables.forEach(({ label, text, pattern }, i) => {
		const prefix = `variables: ${i}: ${label}: `;
		sink(`${prefix}${text}\n`);
		// Only a variable that is defined as the count of a pattern has one. Others get just the
		// line with their text.
		if (pattern) print_change(handler, pattern, prefix, sink);
	});
	rules.forEach((rule, i) => {
		const prefix = `rules: ${i}: ${Cctolva_sig.name_of_rule(rule)}: `;
		print_change(handler, rule, prefix, sink);
	});
	initial.forEach((mixture, i) => {
		print_change(handler, mixture, `initial states: ${i}: `, sink);
	});
}

/**
 * Agents are told by their places, and ends of bonds like `0.x`. What stays as it was has no
 * right-hand side.
 */
function print_change(
	handler: Handler.t,
	{ agents, made, kept, broken, lost }: Cctolva_sig.change,
	prefix: string,
	sink: Json.sink,
): void {
	// Parts are joined like the prefix, so a line reads `rules: 0: name: binding: 0.x - 1.y`.
	const line = (...parts: readonly (string | number)[]) =>
		sink(`${prefix}${parts.join(": ")}\n`);
	const end = ({ agent, site }: Cctolva_sig.end) =>
		`${agent}.${handler.sites[site].name}`;
	agents.forEach(({ type, left, right }, place) => {
		const tell = (name: string, side: Cctolva_sig.side): void => {
			const agent = Site_graphs.with_side(handler, type, side);
			line(name, place, Public_data.print_site_graph([agent]));
		};
		// States are compared as objects, since an unchanged site has the same one on both sides.
		// A created agent always counts as changed, for it has no left side to compare with.
		const is_changed =
			left === undefined ||
			[...(right ?? [])].some(([site, state]) => left.get(site) !== state);
		if (left) tell("left-hand side", left);
		// An erased agent has no right side, and only its left one is told.
		if (right && is_changed) tell("right-hand side", right);
	});
	// Bonds are grouped by what happens to them, not by agent: first those that stay, then the
	// broken, then the made ones.
	for (const [name, bonds] of [
		["bond", kept],
		["unbinding", broken],
		["binding", made],
	] as const)
		for (const bond of bonds) line(name, bond.map(end).join(" - "));
	// Only one end can be told here, as the partner isn't known.
	for (const one of lost) line("half unbinding", end(one));
	agents.forEach(({ left, right }, place) => {
		if (left === undefined) line("creation", place);
		if (right === undefined) line("deletion", place);
		// The amount stands on the right side only, so an erased agent tells of no counters.
		for (const [site, { added }] of right ?? [])
			if (added !== 0)
				line(
					"counter",
					end({ agent: place, site }),
					added > 0 ? `+${added}` : added,
				);
	});
}
