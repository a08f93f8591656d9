/** Finds the name that somebody had in mind who wrote one that there isn't. */

/** Ends a message about an unknown name; says nothing if no known one is near. */
export function hint(name: string, known: Iterable<string>): string {
	const meant = nearest(name, known);
	return meant === undefined ? "" : `. Did you mean '${meant}'?`;
}

/** Nobody mistypes a name as long as this, and comparing two takes long. */
const longest_name = 60;

/** There may be one slip in three letters; capitals count for nothing. */
function nearest(name: string, known: Iterable<string>): string | undefined {
	if (name.length > longest_name) return undefined;
	const written = name.toLowerCase();
	let most_slips = Math.floor(written.length / 3);
	let found: string | undefined;
	for (const candidate of known) {
		if (Math.abs(candidate.length - written.length) > most_slips) continue;
		const count = slips(written, candidate.toLowerCase());
		if (count > most_slips) continue;
		found = candidate;
		most_slips = count - 1;
	}
	return found;
}

/** How many letters are missing, too many, wrong, or in the place of their neighbour. */
function slips(written: string, meant: string): number {
	let earlier: readonly number[] = [];
	let last: readonly number[] = Array.from(
		{ length: meant.length + 1 },
		(_, j) => j,
	);
	for (let i = 1; i <= written.length; i++) {
		const row = [i];
		for (let j = 1; j <= meant.length; j++) {
			const is_right = written[i - 1] === meant[j - 1];
			const is_swapped =
				written[i - 1] === meant[j - 2] && written[i - 2] === meant[j - 1];
			row[j] = Math.min(
				last[j] + 1,
				row[j - 1] + 1,
				last[j - 1] + (is_right ? 0 : 1),
				is_swapped ? earlier[j - 2] + 1 : Number.POSITIVE_INFINITY,
			);
		}
		earlier = last;
		last = row;
	}
	return last[meant.length];
}
