/** Directed graphs between numbers. */

/**
 * By node: the number of its strongly connected part. In a part, every node can be reached
 * from every other one. Whether a successor counts is only asked where it matters. The
 * stack is an own one, as chains may be long.
 */
export function strongly_connected_parts(
	successors: readonly (readonly number[])[],
	counts: (node: number, successor: number) => boolean = () => true,
): Int32Array {
	const size = successors.length;
	const part = new Int32Array(size).fill(-1);
	/** In which order nodes were met, from 1, and the first one that they lead back to. */
	const met = new Int32Array(size);
	const first = new Int32Array(size);
	const next = new Int32Array(size);
	const open: number[] = [];
	const path: number[] = [];
	let count = 0;
	let parts = 0;
	for (let start = 0; start < size; start++) {
		if (met[start] !== 0) continue;
		path.push(start);
		while (path.length > 0) {
			const node = path[path.length - 1];
			if (met[node] === 0) {
				met[node] = first[node] = ++count;
				open.push(node);
			}
			const successor = successors[node][next[node]++];
			if (successor !== undefined) {
				const is_new = met[successor] === 0;
				const leads_back =
					!is_new && part[successor] < 0 && met[successor] < first[node];
				if ((is_new || leads_back) && counts(node, successor))
					if (is_new) path.push(successor);
					else first[node] = met[successor];
				continue;
			}
			path.pop();
			const before = path.at(-1);
			if (before !== undefined)
				first[before] = Math.min(first[before], first[node]);
			if (first[node] !== met[node]) continue;
			let member: number | undefined;
			do {
				member = open.pop();
				if (member !== undefined) part[member] = parts;
			} while (member !== node);
			parts++;
		}
	}
	return part;
}
