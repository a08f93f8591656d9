/**
 * What is asked of the mixture around a changed site, as programs of plain
 * integers. Each asks step by step what else is there and reports the patterns that
 * are complete; what several patterns ask first is asked once.
 */
import * as Edges from "./edges.ts";

/** Pairs of a pattern and the agent under its root; a pair may come twice. */
export type found = { items: Int32Array; length: number };

export const nothing_found = (): found => ({
	items: new Int32Array(64),
	length: 0,
});

export type programs = {
	/** All programs, one behind the other; the first does nothing. */
	readonly code: Int32Array;
	/** The agents that a program meets, in this order. */
	readonly met: Int32Array;
};

// Instructions. Agents are named by the order in which the program meets them.

/** The program ends. */
const stop = 0;

/** pattern, agent */
const found_root = 1;

// The others say last where to go on if the mixture shows something else.

/** agent, site */
export const is_free = 2;

/** agent, site, state */
export const has_state = 3;

/** agent, site, partner, its site */
export const is_bound_to = 4;

/** agent, site, partner, which is new, its site, its type */
export const leads_to = 5;

/** agent, another agent */
export const is_another = 6;

/** Runs a program from an agent whose site has changed, and its partner there. */
export function answer(
	{ code, met }: programs,
	graph: Edges.t,
	program: number,
	agent: number,
	partner: number,
	found: found,
): void {
	met[0] = agent;
	met[1] = partner;
	let at = program;
	for (;;)
		switch (code[at]) {
			case found_root:
				report(found, code[at + 1], met[code[at + 2]]);
				at += 3;
				break;
			case is_free:
				at =
					Edges.partner(graph, met[code[at + 1]], code[at + 2]) === Edges.free
						? at + 4
						: code[at + 3];
				break;
			case has_state:
				at =
					Edges.state(graph, met[code[at + 1]], code[at + 2]) === code[at + 3]
						? at + 5
						: code[at + 4];
				break;
			case is_bound_to: {
				const id = met[code[at + 1]];
				const site = code[at + 2];
				at =
					Edges.partner(graph, id, site) === met[code[at + 3]] &&
					Edges.partner_site(graph, id, site) === code[at + 4]
						? at + 6
						: code[at + 5];
				break;
			}
			case leads_to: {
				const id = met[code[at + 1]];
				const site = code[at + 2];
				const partner = Edges.partner(graph, id, site);
				if (
					partner >= 0 &&
					Edges.partner_site(graph, id, site) === code[at + 4] &&
					Edges.sort(graph, partner) === code[at + 5]
				) {
					met[code[at + 3]] = partner;
					at += 7;
				} else at = code[at + 6];
				break;
			}
			case is_another:
				at = met[code[at + 1]] === met[code[at + 2]] ? code[at + 3] : at + 4;
				break;
			default:
				return;
		}
}

/** What a program reports whatever the mixture shows, and the program that is left. */
export function without_questions(
	{ code }: programs,
	program: number,
): {
	readonly reports: readonly (readonly [pattern: number, agent: number])[];
	readonly rest: number;
} {
	const reports: [number, number][] = [];
	let at = program;
	for (; code[at] === found_root; at += 3)
		reports.push([code[at + 1], code[at + 2]]);
	return { reports, rest: code[at] === stop ? 0 : at };
}

export function report(found: found, pattern: number, root: number): void {
	if (found.length === found.items.length) {
		const longer = new Int32Array(2 * found.length);
		longer.set(found.items);
		found.items = longer;
	}
	found.items[found.length++] = pattern;
	found.items[found.length++] = root;
}

// Making programs

/** An instruction without the place where to go on, and what follows if it holds. */
export type tree = {
	readonly question: readonly number[];
	readonly reports: (readonly [pattern: number, agent: number])[];
	readonly next: tree[];
};

export const tree = (question: readonly number[]): tree => ({
	question,
	reports: [],
	next: [],
});

/** The tree that follows if the question, too, is answered with yes. */
export function ask({ next }: tree, question: readonly number[]): tree {
	const same = next.find((known) =>
		question.every((part, i) => part === known.question[i]),
	);
	if (same !== undefined) return same;
	const new_tree = tree(question);
	next.push(new_tree);
	return new_tree;
}

/** Appends a program to the code and answers where it begins. */
export function write_program(code: number[], root: tree): number {
	const begin = code.length;
	const open: {
		readonly tree: tree;
		done: number;
		readonly otherwise: number;
	}[] = [];
	const enter = (tree: tree): void => {
		const otherwise = code.length + tree.question.length;
		if (tree.question.length > 0) code.push(...tree.question, 0);
		for (const [pattern, agent] of tree.reports)
			code.push(found_root, pattern, agent);
		open.push({ tree, done: 0, otherwise });
	};
	enter(root);
	for (;;) {
		const last = open[open.length - 1];
		if (last.done < last.tree.next.length) {
			enter(last.tree.next[last.done++]);
			continue;
		}
		open.pop();
		if (open.length === 0) break;
		code[last.otherwise] = code.length;
	}
	code.push(stop);
	return begin;
}
