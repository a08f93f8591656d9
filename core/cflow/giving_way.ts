/**
 * Stories get shorter where one agent takes the part of another of its type, too. The
 * other one gives way: nobody has to make it any more.
 */
import * as Blackboard from "./blackboard.ts";
import * as Blackboard_generation from "./blackboard_generation.ts";
import * as Generic_branch_and_cut_solver from "./generic_branch_and_cut_solver.ts";
import * as Story_trace from "./story_trace.ts";

const { free, is_link } = Story_trace;

/** Compared with looking at an event. */
const cost_of_replacing = 1 / 4;

/** Who gives way, and to whom. */
type replacements = ReadonlyMap<number, number>;

/** What is known of a story while agents in it are tried. */
type cast = {
	readonly story: Story_trace.t;
	/** By event: the agents that it tests or changes. */
	readonly agents: readonly (readonly number[])[];
	/** By agent: the event that creates it. */
	readonly creators: Int32Array;
	/** By link: the agents that it is bound to in the course of the story, in their order. */
	readonly partners: ReadonlyMap<number, ReadonlySet<number>>;
};

/**
 * A shorter story of the last event, in which one agent and perhaps its partners have
 * given way; nothing if there is none, or if the budget is used up.
 */
export function shorten(
	story: Story_trace.t,
	budget: Generic_branch_and_cut_solver.budget,
): Story_trace.t | undefined {
	const { types, events } = story;
	const cast: cast = {
		story,
		agents: Array.from({ length: events.size }, (_, event) =>
			agents_of(story, event),
		),
		creators: Blackboard_generation.init(story).creators,
		partners: partners_by_link(story),
	};
	for (let agent = story.agents - 1; agent >= 0; agent--)
		for (let other = 0; other < story.agents; other++) {
			if (agent === other || types[agent] !== types[other]) continue;
			if (is_observed(cast, agent)) continue;
			if (budget.left <= 0) return undefined;
			budget.left -= events.size * cost_of_replacing;
			const rest = without(cast, replacements(cast, agent, other));
			const shorter = shortest(rest, budget);
			if (shorter !== undefined && shorter.events.size < events.size)
				return shorter;
		}
	return undefined;
}

/** Otherwise it would explain everything that there was one from the start. */
const is_observed = ({ agents }: cast, agent: number): boolean =>
	agents[agents.length - 1].includes(agent);

/** The shortest story of the last event that the others make possible. */
function shortest(
	trace: Story_trace.t,
	budget: Generic_branch_and_cut_solver.budget,
): Story_trace.t | undefined {
	const { size } = trace.events;
	const outcome = Generic_branch_and_cut_solver.compress(
		Blackboard.create(Blackboard_generation.init(trace)),
		Int32Array.from({ length: size }, (_, event) => event),
		budget,
	);
	return outcome.kind === "Found"
		? Story_trace.select(trace, outcome.events)
		: undefined;
}

function agents_of(story: Story_trace.t, event: number): readonly number[] {
	const agents = new Set<number>();
	const { items } = story.events;
	let at = Story_trace.tests(story, event);
	for (; at < Story_trace.end(story, event); at += 2)
		agents.add(items[at] < 0 ? -1 - items[at] : story.owners[items[at] >> 1]);
	return [...agents];
}

function partners_by_link(story: Story_trace.t): cast["partners"] {
	const partners = new Map<number, Set<number>>();
	const { items } = story.events;
	for (let event = 0; event < story.events.size; event++) {
		let at = Story_trace.changes(story, event);
		for (; at < Story_trace.end(story, event); at += 2) {
			const link = items[at];
			if (!is_link(link) || items[at + 1] <= free) continue;
			const known = partners.get(link) ?? new Set();
			partners.set(link, known.add(story.owners[items[at + 1] >> 1]));
		}
	}
	return partners;
}

/**
 * The partners of the two agents go along, the first with the first and so on. Nobody
 * gives way to two others, or to somebody who does so as well.
 */
function replacements(cast: cast, agent: number, other: number): replacements {
	const { first_facts, types } = cast.story;
	const replaced = new Map([[agent, other]]);
	const stand_ins = new Set([other]);
	for (const [from, to] of replaced) {
		const first = first_facts[from];
		for (let link = first + 1; link < first_facts[from + 1]; link += 2) {
			const theirs = cast.partners.get(link) ?? [];
			const others = [
				...(cast.partners.get(link - first + first_facts[to]) ?? []),
			];
			if (others.length === 0) continue;
			[...theirs].forEach((partner, i) => {
				const stand_in = others[Math.min(i, others.length - 1)];
				if (
					partner === stand_in ||
					types[partner] !== types[stand_in] ||
					is_observed(cast, partner) ||
					stand_ins.has(partner) ||
					replaced.has(partner) ||
					replaced.has(stand_in)
				)
					return;
				replaced.set(partner, stand_in);
				stand_ins.add(stand_in);
			});
		}
	}
	return replaced;
}

/**
 * The other events: not those that create somebody who gives way, and not those in which
 * one agent would have to take two parts.
 */
function without(
	{ story, agents, creators }: cast,
	replaced: replacements,
): Story_trace.t {
	const stand_ins = Int32Array.from({ length: story.agents }, (_, one) => one);
	const left_out = new Set<number>();
	for (const [agent, other] of replaced) {
		stand_ins[agent] = other;
		left_out.add(creators[agent]);
	}
	const rest: number[] = [];
	agents.forEach((agents, event) => {
		const is_possible = agents.every(
			(agent) =>
				stand_ins[agent] === agent ||
				agents.every(
					(one) => one === agent || stand_ins[one] !== stand_ins[agent],
				),
		);
		if (is_possible && !left_out.has(event)) rest.push(event);
	});
	return Story_trace.select(story, rest, stand_ins);
}
