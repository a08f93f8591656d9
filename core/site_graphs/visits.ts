/**
 * The marks that a walk over the mixture leaves on agents. Each walk has marks of
 * its own, greater than all before, so that none has to wipe them away: an agent
 * was reached when its mark is at least the first one of the walk.
 */
export type t = {
	/** By agent. */
	marks: Int32Array;
	next: number;
};

export const create = (): t => ({ marks: new Int32Array(0), next: 1 });

const greatest = 2 ** 31 - 1;

/** The first of `count` new marks, for agents with numbers below `agents`. */
export function begin(visits: t, agents: number, count: number): number {
	if (visits.marks.length < agents)
		visits.marks = new Int32Array(agents + (agents >> 1));
	if (visits.next > greatest - count) {
		visits.marks.fill(0);
		visits.next = 1;
	}
	const first = visits.next;
	visits.next += count;
	return first;
}
