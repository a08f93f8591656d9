/**
 * The instances of a pattern are known by one agent, the first of its type. Equal patterns
 * should have the same one, whichever way they were written: what is drawn at random
 * depends on it.
 */
import * as Renaming from "../dataStructures/renaming.ts";
import * as Pattern from "./pattern.ts";

/** Gives the pattern the root that follows from what it says alone. */
export function settle(pattern: Pattern.cc): {
	readonly settled: Pattern.cc;
	readonly renaming: Renaming.t;
} {
	const nodes = [...pattern.nodes.keys()];
	const [[, [first = 0, ...others] = []] = []] = pattern.nodes_by_type;
	let root = first;
	let text = others.length > 0 ? seen_from(pattern, first) : "";
	for (const other of others) {
		const from_there = seen_from(pattern, other);
		// Mostly the one of which more is said, as people begin with that too.
		if (from_there <= text) continue;
		root = other;
		text = from_there;
	}
	if (root === first)
		return { settled: pattern, renaming: Renaming.identity(nodes) };
	const to = (node: number): number =>
		node === root ? first : node === first ? root : node;
	const renaming = Renaming.empty();
	for (const node of nodes)
		Renaming.unsafe_imperative_add(renaming, node, to(node));
	const moved = new Map(
		nodes.map((node) => [
			node,
			Pattern.sites_of(pattern, to(node)).map((site) => Pattern.move(site, to)),
		]),
	);
	return { settled: Pattern.create(pattern.nodes_by_type, moved), renaming };
}

/** The same text for all nodes that the pattern looks the same from, and for no others. */
function seen_from(pattern: Pattern.cc, start: number): string {
	const places = new Map([[start, 0]]);
	let text = "";
	// The loop also visits the partners that are added on the way.
	for (const node of places.keys()) {
		text += `${Pattern.find_ty(pattern, node)}(`;
		for (const { link, state } of Pattern.sites_of(pattern, node)) {
			text += state ?? "";
			if (link.kind === "Free") text += ".";
			if (link.kind === "Bound") {
				const place = places.get(link.node) ?? places.size;
				places.set(link.node, place);
				text += `${link.site}:${place}`;
			}
			text += ",";
		}
	}
	return text;
}
