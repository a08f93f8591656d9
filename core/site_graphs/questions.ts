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

/** agent, site, and the partner, which is new: where only one thing can be bound */
const leads_on = 7;

// Counters may be a thousand units long, with a pattern for each length. So their
// units are counted once, and the number is kept among the agents.

/** unit, the site that leads on, where the number is kept, the most that is asked for */
const count_units = 8;

/** where the number is kept, number */
const is_number = 9;
const is_at_least = 10;

/** where to go on in any case */
const go_on = 11;

/** Runs a program from an agent whose site has changed, and its partner there. */
export function answer(
	{ code, met }: programs,
	edges: Edges.t,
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
					Edges.partner(edges, met[code[at + 1]], code[at + 2]) === Edges.free
						? at + 4
						: code[at + 3];
				break;
			case has_state:
				at =
					Edges.state(edges, met[code[at + 1]], code[at + 2]) === code[at + 3]
						? at + 5
						: code[at + 4];
				break;
			case is_bound_to: {
				const id = met[code[at + 1]];
				const site = code[at + 2];
				at =
					Edges.partner(edges, id, site) === met[code[at + 3]] &&
					Edges.partner_site(edges, id, site) === code[at + 4]
						? at + 6
						: code[at + 5];
				break;
			}
			case leads_to: {
				const id = met[code[at + 1]];
				const site = code[at + 2];
				const partner = Edges.partner(edges, id, site);
				if (
					partner >= 0 &&
					Edges.partner_site(edges, id, site) === code[at + 3] &&
					Edges.sort(edges, partner) === code[at + 4]
				) {
					met[code[at + 5]] = partner;
					at += 7;
				} else at = code[at + 6];
				break;
			}
			case leads_on: {
				const partner = Edges.partner(edges, met[code[at + 1]], code[at + 2]);
				if (partner >= 0) {
					met[code[at + 3]] = partner;
					at += 5;
				} else at = code[at + 4];
				break;
			}
			case is_another:
				at = met[code[at + 1]] === met[code[at + 2]] ? code[at + 3] : at + 4;
				break;
			case count_units: {
				const site = code[at + 2];
				const most = code[at + 4];
				let unit = met[code[at + 1]];
				let units = 0;
				for (; unit >= 0 && units < most; units++)
					unit = Edges.partner(edges, unit, site);
				met[code[at + 3]] = units;
				at += 6;
				break;
			}
			case is_number:
				at = met[code[at + 1]] === code[at + 2] ? at + 4 : code[at + 3];
				break;
			case is_at_least:
				at = met[code[at + 1]] >= code[at + 2] ? at + 4 : code[at + 3];
				break;
			case go_on:
				at = code[at + 1];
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
	readonly code: number[];
	/** The agents that have to be met before. */
	readonly about: readonly number[];
	/** The agent to which it leads, or the number that it keeps as one; or -1. */
	readonly meets: number;
};

/** The questions of one program. What is asked twice is one question. */
export type asked = {
	readonly questions: Map<string, question>;
	/** By agent: the question that meets it; the first agents are there without one. */
	readonly agents: (question | undefined)[];
};

export const nothing_asked = (first_agents: number): asked => ({
	questions: new Map(),
	agents: new Array(first_agents).fill(undefined),
});

/** Instructions that end with the agent or the number which is known after them. */
const new_ones: readonly number[] = [leads_to, leads_on, count_units];

function ask(
	asked: asked,
	code: readonly number[],
	about: readonly number[],
): question {
	const text = code.join(" ");
	const known = asked.questions.get(text);
	if (known !== undefined) return known;
	const is_new = new_ones.includes(code[0]);
	const meets = is_new ? asked.agents.length : -1;
	const question = {
		code: is_new ? [...code, meets] : [...code],
		about,
		meets,
	};
	asked.questions.set(text, question);
	if (is_new) asked.agents.push(question);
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

/** Meets the partner, whatever it is: for sites that only bind one site of one type. */
export const whoever_is_bound = (
	asked: asked,
	agent: number,
	site: number,
): question => ask(asked, [leads_on, agent, site], [agent]);

/** Whether so many units follow one another, the first one included, or more. */
export function whether_long(
	asked: asked,
	first: number,
	site: number,
	units: number,
	is_exact: boolean,
): readonly question[] {
	const count = ask(asked, [count_units, first, site], [first]);
	const [, , , , most = 0] = count.code;
	count.code[4] = Math.max(most, units + 1);
	const { meets } = count;
	const kind = is_exact ? is_number : is_at_least;
	return [count, ask(asked, [kind, meets, units], [meets])];
}

type roots = readonly (readonly [pattern: number, agent: number])[];

/** Patterns that are there if all questions are answered with yes. */
export type goal = {
	readonly questions: readonly question[];
	readonly roots: roots;
};

/** What follows after a yes. */
type tree = { readonly question?: question; roots: roots; next: tree[] };

/**
 * One goal on its way. Its questions are named by their place in its list. There may
 * be thousands of goals with a thousand questions, so all of this is plain numbers.
 */
type search = goal & {
	/** How far it has come. */
	place: tree;
	/** What can be asked now. */
	readonly open: number[];
	/** By question: how many agents have to be met before it can be asked. */
	readonly missing: number[];
	/**
	 * By question that meets an agent: a list of those that wait for it. Its links have
	 * the number of the waiting question, doubled, and 1 more for its second agent.
	 */
	readonly waiting: number[];
	readonly links: number[];
};

const no_link = -1;

function begin(goal: goal, { agents }: asked, place: tree): search {
	const { questions } = goal;
	const missing: number[] = new Array(questions.length).fill(0);
	const waiting: number[] = new Array(questions.length).fill(no_link);
	const links: number[] = [];
	const met_by = new Map<number, number>();
	questions.forEach(({ meets }, i) => {
		if (meets >= 0) met_by.set(meets, i);
	});
	questions.forEach(({ about }, i) => {
		about.forEach((agent, j) => {
			const before = agents[agent] && met_by.get(agent);
			if (before === undefined || agent === about[j - 1]) return;
			missing[i]++;
			links[2 * i + j] = waiting[before];
			waiting[before] = 2 * i + j;
		});
	});
	const open: number[] = [];
	missing.forEach((agents, i) => {
		if (agents === 0) open.push(i);
	});
	return { ...goal, place, open, missing, waiting, links };
}

/** Asks what can be asked now, and opens what had to wait for it. */
function ask_now(search: search, question: question): void {
	const { questions, open, missing, waiting, links } = search;
	const at = open.findIndex((i) => questions[i] === question);
	let link = waiting[open[at]];
	open.splice(at, 1);
	for (; link !== no_link; link = links[link])
		if (--missing[link >> 1] === 0) open.push(link >> 1);
}

/**
 * Arranges the questions so that each is asked for as many goals at once as
 * possible. Equal questions have to be one object.
 */
function arrange(goals: readonly goal[], asked: asked): tree {
	const root: tree = { roots: [], next: [] };
	const pending = [goals.map((goal) => begin(goal, asked, root))];
	for (const searches of pending) {
		if (searches.length === 0) continue;
		const [{ place }] = searches;
		const reached = searches.filter(({ open }) => open.length === 0);
		place.roots = reached.flatMap(({ roots }) => roots);
		/** `left` are those that have not gone on with another question. */
		const asking = new Map<question, { searches: search[]; left: number }>();
		for (const search of searches)
			for (const i of search.open) {
				const question = search.questions[i];
				const others = asking.get(question);
				if (others !== undefined) others.left = others.searches.push(search);
				else asking.set(question, { searches: [search], left: 1 });
			}
		for (;;) {
			let question: question | undefined;
			let most = 0;
			for (const [other, { left }] of asking)
				if (left > most) {
					question = other;
					most = left;
				}
			if (question === undefined || most === 1) break;
			const next: tree = { question, roots: [], next: [] };
			place.next.push(next);
			const chosen = (asking.get(question)?.searches ?? []).filter(
				(search) => search.place === place,
			);
			for (const search of chosen) {
				search.place = next;
				for (const i of search.open) {
					const others = asking.get(search.questions[i]);
					if (others !== undefined) others.left--;
				}
				ask_now(search, question);
			}
			pending.push(chosen);
		}
		for (const search of searches)
			if (search.place === place && search.open.length > 0)
				arrange_rest(search);
	}
	return root;
}

/** Nobody shares the questions of this one any more. */
function arrange_rest(search: search): void {
	const { questions, open, roots } = search;
	let { place } = search;
	while (open.length > 0) {
		const question = questions[open[0]];
		const next: tree = { question, roots: [], next: [] };
		place.next.push(next);
		place = next;
		ask_now(search, question);
	}
	place.roots = roots;
}

/**
 * Equal for questions of which only one can have a yes: a site shows one thing at a
 * time, and a counter has one value.
 */
function subject({ code }: question): string {
	const [kind, of, site] = code;
	if (kind === has_state) return `state ${of} ${site}`;
	if (kind === is_number) return `number ${of}`;
	const is_link = kind === is_free || kind === leads_to || kind === leads_on;
	return is_link ? `link ${of} ${site}` : code.join(" ");
}

/** Appends a program to the code and answers where it begins. */
export function write_program(
	code: number[],
	goals: readonly goal[],
	asked: asked,
): number {
	const start = code.length;
	/** Where the code tells a place to go on. */
	const places: number[] = [];
	const jumps: number[] = [];
	const path: {
		readonly next: readonly (readonly [subject: string, tree: tree])[];
		done: number;
		readonly otherwise: number;
		/** Jumps over the questions that can't have a yes any more. */
		over: number[];
	}[] = [];
	const enter = ({ question, roots, next }: tree): void => {
		if (question !== undefined) code.push(...question.code, 0);
		const by_subject = new Map<string, [string, tree][]>();
		for (const tree of next) {
			const about = tree.question ? subject(tree.question) : "";
			List_util.add_to_group(by_subject, about, [about, tree]);
		}
		path.push({
			next: [...by_subject.values()].flat(),
			done: 0,
			otherwise: code.length - 1,
			over: [],
		});
		for (const [pattern, agent] of roots) code.push(found_root, pattern, agent);
	};
	enter(arrange(goals, asked));
	for (;;) {
		const last = path[path.length - 1];
		if (last.done < last.next.length) {
			enter(last.next[last.done++][1]);
			continue;
		}
		path.pop();
		if (path.length === 0) break;
		const { next, done, over } = path[path.length - 1];
		if (next[done]?.[0] === next[done - 1][0]) {
			code.push(go_on, 0);
			over.push(code.length - 1);
		} else
			for (const jump of over.splice(0)) {
				code[jump] = code.length;
				jumps.push(jump);
			}
		code[last.otherwise] = code.length;
		places.push(last.otherwise);
	}
	code.push(stop);
	// From the end on, so that no jump leads to another.
	places.push(...jumps);
	for (const place of places.sort((a, b) => b - a))
		if (code[code[place]] === go_on) code[place] = code[code[place] + 1];
	for (const jump of jumps)
		if (code[code[jump]] === stop) code[jump - 1] = stop;
	return start;
}
