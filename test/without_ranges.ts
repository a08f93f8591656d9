const is_range = (value: unknown): boolean =>
	typeof value === "object" && value !== null && "from" in value;

/** A syntax tree with the bare values where it has values with their ranges. */
export function without_ranges(tree: unknown): unknown {
	if (Array.isArray(tree))
		return tree.length === 2 && is_range(tree[1])
			? without_ranges(tree[0])
			: tree.map(without_ranges);
	if (typeof tree !== "object" || tree === null) return tree;
	return Object.fromEntries(
		Object.entries(tree)
			.filter(([, value]) => !is_range(value))
			.map(([name, value]) => [name, without_ranges(value)]),
	);
}
