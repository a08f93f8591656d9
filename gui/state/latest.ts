/** Tasks of one kind, of which only the newest counts. */
export type t = { begun: number };

export const create = (): t => ({ begun: 0 });

/** Begins a task; the answer tells whether it still is the newest. */
export function begin(tasks: t): () => boolean {
	const task = ++tasks.begun;
	return () => tasks.begun === task;
}
