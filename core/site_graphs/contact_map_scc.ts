/** What can chain: bonds that may follow one another from agent to agent without end. */
import * as Graphs from "../dataStructures/graphs.ts";
import * as List_util from "../dataStructures/list_util.ts";

/** A site of a kind of agent. */
export type end = { readonly agent: number; readonly site: number };

/** A bond as a chain takes it, from one agent to the next. */
export type link = { readonly from: end; readonly to: end };

/** No site can have two bonds: a chain comes by one and leaves by another. */
export const follows = (one: link, other: link): boolean =>
	one.to.agent === other.from.agent && one.to.site !== other.from.site;

/**
 * Links from each of which a chain can come to all others of its group, and back to where
 * it was. Links and groups keep their order.
 */
export function polymers<one extends link>(
	links: readonly one[],
	may_follow: (one: one, other: one) => boolean = follows,
): readonly (readonly one[])[] {
	const leaving = new Map<number, number[]>();
	links.forEach(({ from }, i) => {
		List_util.add_to_group(leaving, from.agent, i);
	});
	const part = Graphs.strongly_connected_parts(
		links.map(({ to }) => leaving.get(to.agent) ?? []),
		(one, other) => may_follow(links[one], links[other]),
	);
	const groups = new Map<number, one[]>();
	links.forEach((link, i) => {
		List_util.add_to_group(groups, part[i], link);
	});
	return [...groups.values()].filter(
		(group) => group.length > 1 || may_follow(group[0], group[0]),
	);
}
