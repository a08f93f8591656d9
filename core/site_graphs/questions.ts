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
export const stop = 0;

/** pattern, agent */
export const found_root = 1;

/**
 * The program ends, and what it has found stands in the order of the agents. Where a
 * pattern may be found at several, they are drawn alike whatever else is sought.
 */
export const stop_in_order = 13;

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
// units are not met one by one, and their number is kept among the agents.

/** unit, the site that leads on, where the number is kept */
const count_units = 8;

/** where the number is kept, number */
const is_number = 9;
const is_at_least = 10;

/** where to go on in any case */
export const go_on = 11;

/**
 * how many things to look at; for each, its kind below, the agent, the site and how many
 * values there are; then where to go on, for all values that they can have together
 */
export const look_up = 12;

/** What a site shows: whether it is bound, or its state. */
const link = 0;
const state = 1;
/** In place of an agent, the number that is kept. All from the last value on are alike. */
const count = 2;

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
	const first = found.length;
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
			case count_units:
				met[code[at + 3]] = Edges.chain_length(
					edges,
					met[code[at + 1]],
					code[at + 2],
				);
				at += 5;
				break;
			case is_number:
				at = met[code[at + 1]] === code[at + 2] ? at + 4 : code[at + 3];
				break;
			case is_at_least:
				at = met[code[at + 1]] >= code[at + 2] ? at + 4 : code[at + 3];
				break;
			case go_on:
				at = code[at + 1];
				break;
			case look_up: {
				const entries = at + 2 + 4 * code[at + 1];
				let entry = 0;
				for (at += 2; at < entries; at += 4) {
					const id = met[code[at + 1]];
					const site = code[at + 2];
					const values = code[at + 3];
					entry *= values;
					if (code[at] === state) entry += Edges.state(edges, id, site);
					// Where nothing is settled yet, the site is about to be free.
					else if (code[at] === link)
						entry += Edges.partner(edges, id, site) >= 0 ? 1 : 0;
					else entry += Math.min(id, values - 1);
				}
				at = code[entries + entry];
				break;
			}
			case stop_in_order:
				put_in_order(found, first);
				return;
			default:
				return;
		}
}

/** There are few, and mostly they are in order. */
function put_in_order({ items, length }: found, first: number): void {
	for (let next = first + 2; next < length; next += 2) {
		const pattern = items[next];
		const root = items[next + 1];
		let place = next;
		for (; place > first && items[place - 1] > root; place -= 2) {
			items[place] = items[place - 2];
			items[place + 1] = items[place - 1];
		}
		items[place] = pattern;
		items[place + 1] = root;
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

// What can be asked

export type question = {
	/** The instruction without the place where to go on. */
	readonly code: number[];
	/** The agents that have to be met before. */
	readonly about: readonly number[];
	/** The agent to which it leads, or the number that it keeps as one; or -1. */
	readonly meets: number;
	/**
	 * Equal for questions of which only one can have a yes: a site shows one thing at a
	 * time, and a counter has one value.
	 */
	readonly subject: string;
	/** If it asks for one of several values. */
	readonly shown?: shown;
};

/** Whether one thing has this value. */
export type shown = {
	/** Its kind, the agent and the site, as the instruction for looking up has them. */
	readonly thing: readonly number[];
	readonly value: number;
	/** How many values there can be, if that is known. */
	readonly values?: number;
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

/** `states`: how many the site can have, if it is asked for one. */
function ask(
	asked: asked,
	code: readonly number[],
	about: readonly number[],
	states?: number,
): question {
	const text = code.join(" ");
	const known = asked.questions.get(text);
	if (known !== undefined) return known;
	const is_new = new_ones.includes(code[0]);
	const meets = is_new ? asked.agents.length : -1;
	const { thing, value, values } = looked_at(code, states);
	const question = {
		code: is_new ? [...code, meets] : [...code],
		about,
		meets,
		subject: thing.join(" "),
		shown: value === undefined ? undefined : { thing, value, values },
	};
	asked.questions.set(text, question);
	if (is_new) asked.agents.push(question);
	return question;
}

/** What a question looks at, and which of its values it wants to see there. */
function looked_at(
	code: readonly number[],
	states: number | undefined,
): Partial<shown> & Pick<shown, "thing"> {
	const [kind, agent, site, value] = code;
	switch (kind) {
		case is_free:
			return { thing: [link, agent, site], value: 0, values: 2 };
		case leads_on:
			return { thing: [link, agent, site], value: 1, values: 2 };
		case leads_to:
			return { thing: [link, agent, site] };
		case has_state:
			return { thing: [state, agent, site], value, values: states };
		case is_number:
			return { thing: [count, agent, 0], value: site };
		default:
			return { thing: code };
	}
}

export const whether_free = (
	asked: asked,
	agent: number,
	site: number,
): question => ask(asked, [is_free, agent, site], [agent]);

/** `states`: how many the site can have. */
export const whether_in_state = (
	asked: asked,
	agent: number,
	site: number,
	state: number,
	states: number,
): question => ask(asked, [has_state, agent, site, state], [agent], states);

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
	const counted = ask(asked, [count_units, first, site], [first]);
	const { meets } = counted;
	const kind = is_exact ? is_number : is_at_least;
	return [counted, ask(asked, [kind, meets, units], [meets])];
}
