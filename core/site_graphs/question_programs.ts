/**
 * Makes one program of all that is asked for many patterns, so that each event asks
 * as little as possible.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Questions from "./questions.ts";

type question = Questions.question;
type asked = Questions.asked;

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

/** Appends a program to the code and answers where it begins. */
export function write_program(
	code: number[],
	goals: readonly goal[],
	asked: asked,
): number {
	const table = [0, 1]
		.filter((agent) => agent in asked.agents && !asked.agents[agent])
		.map((agent) => table_about(agent, goals))
		.find((table) => table !== undefined);
	const end = table && write_table(code, table);
	const others = table
		? goals.filter((goal) => !is_about(goal, table.agent))
		: goals;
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
			const about = tree.question?.subject ?? "";
			List_util.add_to_group(by_subject, about, [about, tree]);
		}
		path.push({
			next: [...by_subject.values()].flat(),
			done: 0,
			otherwise: code.length - 1,
			over: [],
		});
		for (const [pattern, agent] of roots)
			code.push(Questions.found_root, pattern, agent);
	};
	enter(arrange(others, asked));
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
			code.push(Questions.go_on, 0);
			over.push(code.length - 1);
		} else
			for (const jump of over.splice(0)) {
				code[jump] = code.length;
				jumps.push(jump);
			}
		code[last.otherwise] = code.length;
		places.push(last.otherwise);
	}
	if (end === undefined) code.push(Questions.stop);
	else code.push(Questions.go_on, end);
	// From the end on, so that no jump leads to another.
	places.push(...jumps);
	for (const place of places.sort((a, b) => b - a))
		if (code[code[place]] === Questions.go_on)
			code[place] = code[code[place] + 1];
	for (const jump of jumps)
		if (code[code[jump]] === Questions.stop) code[jump - 1] = Questions.stop;
	return start;
}

/** Below that, questions are as fast. */
const fewest_sites = 3;

/** So many entries may stand in a table for each goal. */
const most_entries = 4;

/** The sites by subject of the questions, and the goals by what the sites show together. */
type table = {
	readonly agent: number;
	readonly sites: ReadonlyMap<string, Questions.shown>;
	readonly entries: readonly (readonly goal[])[];
};

/** Whether it is about what the sites of this agent show, whoever is bound there. */
const is_about = ({ questions, roots }: goal, agent: number): boolean =>
	questions.length > 0 &&
	questions.every(
		({ shown, meets }) =>
			shown?.agent === agent && roots.every(([, root]) => root !== meets),
	);

/**
 * Where rules tell apart all that the sites of an agent show together, each event would
 * ask for one site after the other. It is faster to look up what all of them show at
 * once, as long as most of that is told apart.
 */
function table_about(agent: number, goals: readonly goal[]): table | undefined {
	const listed = goals.filter((goal) => is_about(goal, agent));
	const sites = new Map<string, Questions.shown>();
	for (const { questions } of listed)
		for (const { subject, shown } of questions)
			if (shown !== undefined) sites.set(subject, shown);
	const size = [...sites.values()].reduce(
		(product, { values }) => product * values,
		1,
	);
	if (sites.size < fewest_sites || size > most_entries * listed.length)
		return undefined;
	let entries = [listed];
	for (const [subject, { values }] of sites)
		entries = entries.flatMap((goals) =>
			Array.from({ length: values }, (_, value) =>
				goals.filter(({ questions }) =>
					questions.every(
						(one) => one.subject !== subject || one.shown?.value === value,
					),
				),
			),
		);
	return { agent, sites, entries };
}

/** Appends a program that ends with the table, and answers where it begins. */
function write_table(code: number[], { agent, sites, entries }: table): number {
	const start = code.length;
	code.push(Questions.look_up, agent, sites.size);
	for (const { site, is_link, values } of sites.values())
		code.push(site, is_link ? 0 : values);
	const first = code.length;
	for (const _ of entries) code.push(0);
	entries.forEach((goals, entry) => {
		if (goals.length === 0) return;
		code[first + entry] = code.length;
		for (const { roots } of goals)
			for (const [pattern, agent] of roots)
				code.push(Questions.found_root, pattern, agent);
		code.push(Questions.stop);
	});
	return start;
}
