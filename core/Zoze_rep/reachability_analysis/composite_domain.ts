/**
 * What keeps the analysis going: steps wait in a queue to be looked at, and every fact
 * knows the steps that have read it. When it grows, they wait again.
 */

export type t = {
	/** Each step once at most, the longest waiting first. */
	readonly waiting: Set<number>;
	/** By fact. */
	readonly readers: Set<number>[];
	/** The step that is being looked at. */
	current: number;
};

export const create = (): t => ({
	waiting: new Set(),
	readers: [],
	current: -1,
});

/** The number of a fact that nobody has read yet. */
export const new_fact = ({ readers }: t): number => readers.push(new Set()) - 1;

export function read({ readers, current }: t, fact: number): void {
	readers[fact].add(current);
}

export function grow({ readers, waiting }: t, fact: number): void {
	for (const step of readers[fact]) waiting.add(step);
}

/** Looks at steps until none waits any more, or until an answer is false. */
export function run(queue: t, look_at: (step: number) => boolean): void {
	for (const step of queue.waiting) {
		queue.waiting.delete(step);
		queue.current = step;
		if (!look_at(step)) break;
	}
	queue.current = -1;
}
