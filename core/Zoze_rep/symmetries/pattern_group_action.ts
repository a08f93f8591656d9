/**
 * What becomes of species and patterns when sites that nothing tells apart change places.
 * All that can be reached in this way is one class, and behaves as one.
 */
import * as Tools from "../../dataStructures/tools.ts";
import * as LDuvov_auto from "./lDuvov_auto.ts";
import * as LDuvov_group_action from "./lDuvov_group_action.ts";
import type * as Patterns_extra from "./patterns_extra.ts";

/** Whether it is the same after the exchange in any one agent. */
export function is_pattern_invariant(
	agents: Patterns_extra.t,
	exchange: LDuvov_group_action.exchange,
): boolean {
	const { text } = LDuvov_auto.cannonic_form(agents);
	return [...LDuvov_group_action.images(agents, exchange)].every(
		(image) => LDuvov_auto.cannonic_form(image).text === text,
	);
}

export type member = {
	readonly agents: Patterns_extra.t;
	/**
	 * If all agents have their sites exchanged at random, the members are met as often as
	 * their weights say.
	 */
	readonly weight: number;
};

/**
 * The first member represents the class: it is the same one, whichever member the class is
 * made from. There may be as many members as ways to exchange sites in all agents.
 */
export function equiv_class(
	agents: Patterns_extra.t,
	exchanges: readonly LDuvov_group_action.exchange[],
): readonly member[] {
	const found = new Map<string, { agents: Patterns_extra.t; sides: number }>();
	const add = (agents: Patterns_extra.t): void => {
		const { text, sides } = LDuvov_auto.cannonic_form(agents);
		if (!found.has(text)) found.set(text, { agents, sides: Number(sides) });
	};
	add(agents);
	// The loop also visits the images that are added on the way.
	for (const { agents } of found.values())
		for (const exchange of exchanges)
			for (const image of LDuvov_group_action.images(agents, exchange))
				add(image);
	const all_sides = Tools.lcm([...found.values()].map(({ sides }) => sides));
	return [...found]
		.sort(([a], [b]) => (a < b ? -1 : 1))
		.map(([, { agents, sides }]) => ({ agents, weight: all_sides / sides }));
}
