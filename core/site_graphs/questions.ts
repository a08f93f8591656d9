/**
 * What is asked of the mixture around a changed site, as programs of plain
 * integers. Each asks step by step what else is there and reports the patterns that
 * are complete; what several patterns ask first is asked once.
 */
import * as List_util from "../dataStructures/list_util.ts";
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
const is_free = 2;

/** agent, site, state */
const has_state = 3;

/** agent, site, partner, its site */
const is_bound_to = 4;

/** agent, site, the partner's site and type, and the partner, which is new */
const leads_to = 5;

/** agent, another agent */
const is_another = 6;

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
					Edges.partner_site(graph, id, site) === code[at + 3] &&
					Edges.sort(graph, partner) === code[at + 4]
				) {
					met[code[at + 5]] = partner;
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
	if (found.length === found.items.length)
		found.items = List_util.with_room(found.items, found.length + 2);
	found.items[found.length++] = pattern;
	found.items[found.length++] = root;
}

// Making programs

export type question = {
	/** The instruction without the place where to go on. */
	readonly code: readonly number[];
	/** The agents that have to be met before. */
	readonly about: readonly number[];
	/** The agent to which it leads, or -1. */
	readonly meets: number;
};

/** The questions of one program. What is asked twice is one question. */
export type asked = {
	readonly questions: Map<string, question>;
	/** How many agents they meet. */
	agents: number;
};

function ask(
	asked: asked,
	code: readonly number[],
	about: readonly number[],
): question {
	const text = code.join(" ");
	const known = asked.questions.get(text);
	if (known !== undefined) return known;
	const meets = code[0] === leads_to ? asked.agents++ : -1;
	const question = { code: meets < 0 ? code : [...code, meets], about, meets };
	asked.questions.set(text, question);
	return question;
}

export const whether_free = (
	asked: asked,
	agent: number,
	site: number,
): question => ask(asked, [is_free, agent, site], [agent]);

export const whether_in_state = (
	asked: asked,
	agent: number,
	site: number,
	state: number,
): question => ask(asked, [has_state, agent, site, state], [agent]);

export const whether_bound_to = (
	asked: asked,
	agent: number,
	site: number,
	partner: number,
	partner_site: number,
): question =>
	ask(
		asked,
		[is_bound_to, agent, site, partner, partner_site],
		[agent, partner],
	);

export const whether_another = (asked: asked, a: number, b: number): question =>
	ask(asked, [is_another, a, b], [a, b]);

/** Meets the partner, if it is of this type and bound by this site. */
export const who_is_bound = (
	asked: asked,
	agent: number,
	site: number,
	partner_site: number,
	partner_type: number,
): question =>
	ask(asked, [leads_to, agent, site, partner_site, partner_type], [agent]);

type roots = readonly (readonly [pattern: number, agent: number])[];

/** Patterns that are there if all questions are answered with yes. */
export type goal = {
	readonly questions: readonly question[];
	readonly roots: roots;
};

type search = goal & {
	/** What can be asked now. */
	readonly open: Set<question>;
	/** By agent: what can be asked once it is met, if nothing else is missing. */
	readonly waiting: Map<number, question[]>;
	readonly met: Set<number>;
};

const begin = (goal: goal, first_agents: number): search => {
	const search: search = {
		...goal,
		open: new Set(),
		waiting: new Map(),
		met: new Set(),
	};
	for (const question of goal.questions)
		for (const agent of question.about)
			List_util.add_to_group(search.waiting, agent, question);
	for (let agent = 0; agent < first_agents; agent++) meet(search, agent);
	return search;
};

function meet({ open, waiting, met }: search, agent: number): void {
	met.add(agent);
	for (const question of waiting.get(agent) ?? [])
		if (question.about.every((other) => met.has(other))) open.add(question);
}

/** What follows after a yes. */
type tree = { readonly question?: question; roots: roots; next: tree[] };

/**
 * Arranges the questions so that each is asked for as many goals at once as
 * possible. Equal questions have to be one object.
 */
function arrange(goals: readonly goal[], first_agents: number): tree {
	const root: tree = { roots: [], next: [] };
	const pending = [
		{ tree: root, searches: goals.map((goal) => begin(goal, first_agents)) },
	];
	for (const { tree, searches } of pending) {
		const reached = searches.filter(({ open }) => open.size === 0);
		tree.roots = reached.flatMap(({ roots }) => roots);
		const asking = new Map<question, Set<search>>();
		for (const search of searches)
			for (const question of search.open) {
				const others = asking.get(question);
				if (others === undefined) asking.set(question, new Set([search]));
				else others.add(search);
			}
		for (;;) {
			let most: readonly [question, Set<search>] | undefined;
			for (const entry of asking)
				if (entry[1].size > (most?.[1].size ?? 0)) most = entry;
			if (most === undefined) break;
			const [question, chosen] = most;
			asking.delete(question);
			for (const search of chosen) {
				for (const other of search.open) asking.get(other)?.delete(search);
				search.open.delete(question);
				if (question.meets >= 0) meet(search, question.meets);
			}
			const next: tree = { question, roots: [], next: [] };
			tree.next.push(next);
			pending.push({ tree: next, searches: [...chosen] });
		}
	}
	return root;
}

/** Appends a program to the code and answers where it begins. */
export function write_program(
	code: number[],
	goals: readonly goal[],
	first_agents: number,
): number {
	const start = code.length;
	const path: {
		readonly tree: tree;
		done: number;
		readonly otherwise: number;
	}[] = [];
	const enter = (tree: tree): void => {
		if (tree.question !== undefined) code.push(...tree.question.code, 0);
		path.push({ tree, done: 0, otherwise: code.length - 1 });
		for (const [pattern, agent] of tree.roots)
			code.push(found_root, pattern, agent);
	};
	enter(arrange(goals, first_agents));
	for (;;) {
		const last = path[path.length - 1];
		if (last.done < last.tree.next.length) {
			enter(last.tree.next[last.done++]);
			continue;
		}
		path.pop();
		if (path.length === 0) break;
		code[last.otherwise] = code.length;
	}
	code.push(stop);
	return start;
}
