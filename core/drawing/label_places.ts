/** Places for texts that must not cover each other. */

/**
 * Places at least `distance` apart, none outside of `from` and `to`, and each as near
 * as possible to where it is wanted.
 */
export function apart(
	wanted: readonly number[],
	distance: number,
	from: number,
	to: number,
): readonly number[] {
	const order = [...wanted.keys()].sort((a, b) => wanted[a] - wanted[b]);
	// Less the distances in front of them, the places need only stay in order. Where
	// the wishes do not, neighbours meet at the mean of theirs.
	type group = { readonly sum: number; readonly count: number };
	const mean = ({ sum, count }: group): number => sum / count;
	const groups: group[] = [];
	order.forEach((i, rank) => {
		let group = { sum: wanted[i] - rank * distance, count: 1 };
		for (
			let before = groups.at(-1);
			before !== undefined && mean(before) > mean(group);
			before = groups.at(-1)
		) {
			groups.pop();
			group = {
				sum: before.sum + group.sum,
				count: before.count + group.count,
			};
		}
		groups.push(group);
	});
	const last = to - distance * (wanted.length - 1);
	const places = new Array<number>(wanted.length);
	let rank = 0;
	for (const group of groups) {
		const place = Math.max(from, Math.min(last, mean(group)));
		for (let i = 0; i < group.count; i++, rank++)
			places[order[rank]] = place + rank * distance;
	}
	return places;
}

/** In rows of this width, below each other in columns: the left end of each, and its row. */
export function in_rows(
	widths: readonly number[],
	gap: number,
	width: number,
): readonly { readonly x: number; readonly row: number }[] {
	const column = Math.max(0, ...widths) + gap;
	const columns = Math.max(1, Math.floor((width + gap) / column));
	return widths.map((_, i) => ({
		x: (i % columns) * column,
		row: Math.floor(i / columns),
	}));
}

type cut = (text: string, letters: number) => string;

const after: cut = (text, letters) => `${text.slice(0, letters)}…`;

/** Where names have much in common, they often differ at the end. */
export const in_the_middle: cut = (text, letters) =>
	`${text.slice(0, Math.ceil(letters / 2))}…${text.slice(text.length - Math.floor(letters / 2))}`;

/** As much of the text as has room. */
export function shortened(
	text: string,
	room: number,
	width_of: (text: string) => number,
	cut = after,
): string {
	if (width_of(text) <= room) return text;
	let fits = 0;
	for (let step = text.length; step >= 1; step = Math.floor(step / 2))
		while (
			fits + step < text.length &&
			width_of(cut(text, fits + step)) <= room
		)
			fits += step;
	return cut(text, fits);
}

/**
 * Names that stand together, each with as much of it as has room. Those that would look the
 * same without their middle begin with the word in which they differ.
 */
export function told_apart(
	names: readonly string[],
	room: number,
	width_of: (text: string) => number,
): readonly string[] {
	const texts = names.map((name) =>
		shortened(name, room, width_of, in_the_middle),
	);
	const alike = new Map<string, Set<string>>();
	texts.forEach((text, i) => {
		const others = alike.get(text);
		if (others) others.add(names[i]);
		else alike.set(text, new Set([names[i]]));
	});
	const begins = new Map(
		[...alike].map(([text, names]) => [text, first_difference([...names])]),
	);
	return texts.map((text, i) => {
		const begin = begins.get(text);
		return begin === undefined
			? text
			: shortened(`…${names[i].slice(begin)}`, room, width_of);
	});
}

/** Where the first word begins that not all of them have; nothing for a single one. */
function first_difference([first, ...others]: readonly string[]):
	| number
	| undefined {
	if (others.length === 0) return undefined;
	let common = 0;
	while (others.every((other) => other[common] === first[common])) common++;
	return first.slice(0, common).search(/[^\W_]*$/);
}
