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
type tree = {
	readonly question?: question;
	roots: roots;
	readonly tables: table[];
	next: tree[];
};

/**
 * Where many goals ask for the same things, each for other values, it is faster to look
 * up which goals there are than to ask for one after the other.
 */
type table = {
	/** The operands of the instruction. */
	readonly things: readonly number[];
	/** By all values together. */
	readonly entries: readonly roots[];
};

const leaf = (question?: question): tree => ({
	question,
	roots: [],
	tables: [],
	next: [],
});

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
	/** How many questions wait. */
	closed: number;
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
	const closed = questions.length - open.length;
	return { ...goal, place, open, missing, waiting, links, closed };
}

/** Asks what can be asked now, and opens what had to wait for it. */
function ask_now(search: search, question: question): void {
	const { questions, open, missing, waiting, links } = search;
	const at = open.findIndex((i) => questions[i] === question);
	let link = waiting[open[at]];
	open.splice(at, 1);
	for (; link !== no_link; link = links[link])
		if (--missing[link >> 1] === 0) {
			open.push(link >> 1);
			search.closed--;
		}
}

/**
 * Arranges the questions so that each is asked for as many goals at once as
 * possible. Equal questions have to be one object.
 */
function arrange(goals: readonly goal[], asked: asked): tree {
	const root = leaf();
	const pending = [goals.map((goal) => begin(goal, asked, root))];
	for (const all of pending) {
		if (all.length === 0) continue;
		const [{ place }] = all;
		const reached = all.filter(({ open }) => open.length === 0);
		place.roots = reached.flatMap(({ roots }) => roots);
		const searches = put_in_tables(place, all);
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
			const next = leaf(question);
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

/** Tables are only worth it for so many goals, */
const fewest_goals = 4;

/** and if they have not many more entries. */
const most_entries = 4;

/** Answers those that are left. */
function put_in_tables(
	place: tree,
	searches: readonly search[],
): readonly search[] {
	if (searches.length < fewest_goals) return searches;
	const alike = new Map<string, search[]>();
	for (const search of searches) {
		const { questions, open, closed, roots } = search;
		const is_shown = (i: number): boolean =>
			questions[i].shown !== undefined &&
			roots.every(([, agent]) => agent !== questions[i].meets);
		if (closed > 0 || open.length === 0 || !open.every(is_shown)) continue;
		open.sort((a, b) => (questions[a].subject < questions[b].subject ? -1 : 1));
		const subjects = open.map((i) => questions[i].subject).join(", ");
		List_util.add_to_group(alike, subjects, search);
	}
	const listed = new Set<search>();
	for (const group of alike.values()) {
		const table = table_of(group);
		if (table === undefined) continue;
		place.tables.push(table);
		for (const search of group) listed.add(search);
	}
	return searches.filter((search) => !listed.has(search));
}

/** For goals that have the same subjects, in the same order. */
function table_of(searches: readonly search[]): table | undefined {
	if (searches.length < fewest_goals) return undefined;
	const shown = searches.map(({ questions, open }) =>
		open.flatMap((i) => questions[i].shown ?? []),
	);
	const things = shown[0].map(({ thing, values }, i) => ({
		thing,
		values:
			values ??
			shown.reduce((most, all) => Math.max(most, all[i].value + 2), 0),
	}));
	const size = things.reduce((product, { values }) => product * values, 1);
	if (size > most_entries * searches.length) return undefined;
	const entries = Array.from({ length: size }, (): roots[number][] => []);
	searches.forEach(({ roots }, i) => {
		const entry = things.reduce(
			(entry, { values }, j) => entry * values + shown[i][j].value,
			0,
		);
		entries[entry].push(...roots);
	});
	return {
		things: things.flatMap(({ thing, values }) => [...thing, values]),
		entries,
	};
}

/** Nobody shares the questions of this one any more. */
function arrange_rest(search: search): void {
	const { questions, open, roots } = search;
	let { place } = search;
	while (open.length > 0) {
		const question = questions[open[0]];
		const next = leaf(question);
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
	const enter = ({ question, roots, tables, next }: tree): void => {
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
		for (const table of tables) write_table(code, table, places, jumps);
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
	code.push(
		has_several_roots(goals) ? Questions.stop_in_order : Questions.stop,
	);
	// From the end on, so that no jump leads to another.
	places.push(...jumps);
	for (const place of places.sort((a, b) => b - a))
		if (code[code[place]] === Questions.go_on)
			code[place] = code[code[place] + 1];
	for (const jump of jumps)
		if (code[code[jump]] === Questions.stop) code[jump - 1] = Questions.stop;
	return start;
}

/** Whether a pattern may be found at more than one agent. */
function has_several_roots(goals: readonly goal[]): boolean {
	const agents = new Map(goals.flatMap(({ roots }) => roots));
	return goals.some(({ roots }) =>
		roots.some(([pattern, agent]) => agents.get(pattern) !== agent),
	);
}

/**
 * Each entry leads behind the table in the end, straight away if it has no roots. Notes
 * where the code tells this.
 */
function write_table(
	code: number[],
	{ things, entries }: table,
	places: number[],
	jumps: number[],
): void {
	code.push(Questions.look_up, things.length / 4, ...things);
	const first = code.length;
	for (const _ of entries) code.push(0);
	const empty: number[] = [];
	const ends: number[] = [];
	entries.forEach((roots, entry) => {
		if (roots.length === 0) {
			empty.push(first + entry);
			return;
		}
		code[first + entry] = code.length;
		for (const [pattern, agent] of roots)
			code.push(Questions.found_root, pattern, agent);
		code.push(Questions.go_on, 0);
		ends.push(code.length - 1);
	});
	for (const place of [...empty, ...ends]) code[place] = code.length;
	places.push(...empty);
	jumps.push(...ends);
}
