/**
 * Computes something of a tree from its leaves upwards, however deep it is.
 * `branches` may look at what became of the earlier branches of a node before it
 * names the next one.
 */
export function bottom_up<node, result>(
	root: node,
	branches: (node: node, done: readonly result[]) => Iterable<node>,
	combine: (node: node, done: result[]) => result,
): result {
	type open = {
		readonly node: node;
		readonly rest: Iterator<node>;
		readonly done: result[];
	};
	const stack: open[] = [];
	let node = root;
	for (;;) {
		const done: result[] = [];
		stack.push({ node, rest: branches(node, done)[Symbol.iterator](), done });
		for (;;) {
			const top = stack[stack.length - 1];
			const next = top.rest.next();
			if (!next.done) {
				node = next.value;
				break;
			}
			const result = combine(top.node, top.done);
			stack.pop();
			if (stack.length === 0) return result;
			stack[stack.length - 1].done.push(result);
		}
	}
}
