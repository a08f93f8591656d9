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
	/** Told of each step that begins to wait. */
	readonly on_wait: (step: number) => void;
};

export const create = (on_wait: t["on_wait"]): t => ({
	waiting: new Set(),
	readers: [],
	current: -1,
	on_wait,
});

export function wait({ waiting, on_wait }: t, step: number): void {
	if (waiting.has(step)) return;
	waiting.add(step);
	on_wait(step);
}

/** The number of a fact that nobody has read yet. */
export const new_fact = ({ readers }: t): number => readers.push(new Set()) - 1;

export function read({ readers, current }: t, fact: number): void {
	readers[fact].add(current);
}

export function grow(queue: t, fact: number): void {
	for (const step of queue.readers[fact]) wait(queue, step);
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
