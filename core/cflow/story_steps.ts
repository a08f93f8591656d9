/** Events of a story as steps of a trace. */
import type * as Agent from "../site_graphs/agent.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as Trace from "../trace/trace.ts";
import type * as Duvov_instantiation from "./duvov_instantiation.ts";
import * as Story_trace from "./story_trace.ts";

/**
 * Turns one event of a story into a step as a trace has it. An event is a row of pairs, each a
 * fact and a value, with the tests before the changes. The facts are traced back to agents and
 * sites, and the values decide which test or action is told. A link is stored at both of its ends
 * but told from one.
 */
const { absent, free, bound, cut_off, is_link } = Story_trace;

type test = Instantiation.test<Agent.t>;
type action = Instantiation.action<Agent.t>;
type site = Instantiation.site<Agent.t>;

/** The agents have the numbers that they have in this part of the run. */
export function step(
	{ times, event_numbers }: Duvov_instantiation.run,
	part: Story_trace.t,
	event: number,
): Trace.step {
	const { kind, text, rule } = Story_trace.label(part, event);
	const actions = actions_of_event(part, event);
	if (kind === "Init") return { kind: "InitialState", actions };
	const tests = [tests_of_event(part, event)];
	// The event is counted within the part, but times and event_numbers go by the events of the
	// whole run; origin leads from one to the other.
	const info = {
		story_id: 0,
		story_time: times[Story_trace.origin(part, event)],
		story_event: event_numbers[Story_trace.origin(part, event)],
		profiling_info: undefined,
	};
	if (kind === "Observation")
		return { kind: "Observation", name: text, tests, info };
	const what_happens = {
		tests,
		actions,
		side_effects_src: [],
		side_effects_dst: [],
		connectivity_tests: [],
	};
	return rule === undefined
		? { kind: "InterventionEvent", name: text, event: what_happens, info }
		: { kind: "RuleEvent", rule, event: what_happens, info };
}

/** The pairs of numbers up to the end. */
function* pairs({ events }: Story_trace.t, begin: number, end: number) {
	for (let at = begin; at < end; at += 2)
		yield [events.items[at], events.items[at + 1]] as const;
}

function agent(trace: Story_trace.t, id: number): Agent.t {
	return { id, type: trace.types[id] };
}

function site_of(trace: Story_trace.t, fact: number): site {
	const id = trace.owners[fact >> 1];
	// An agent's first fact stands for the agent itself, and two facts for each site follow. If
	// the first is 10, facts 11 and 12 give site 0, and 13 and 14 give site 1. Fact 10 itself
	// gives -1, so only the agent of the answer is of use then.
	const site = (fact - trace.first_facts[id] - 1) >> 1;
	return { agent: agent(trace, id), site };
}

const tests_of_event = (trace: Story_trace.t, event: number): readonly test[] =>
	[
		...pairs(
			trace,
			Story_trace.tests(trace, event),
			Story_trace.changes(trace, event),
		),
	].flatMap(([fact, asked]): readonly test[] => {
		const site = site_of(trace, fact);
		if (!is_link(fact))
			return fact === trace.first_facts[site.agent.id]
				? [{ kind: "AgentPresent", agent: site.agent }]
				: [{ kind: "HasState", site, state: asked - 1 }];
		if (asked === free) return [{ kind: "SiteFree", site }];
		if (asked === bound) return [{ kind: "SiteBound", site }];
		if (asked < bound) {
			// Type and site of the partner are packed into one number, counted downwards from
			// bound. With 5 types, bound - 14 gives number 13, which is type 3 and site 2.
			const number = bound - 1 - asked;
			const types = Signature.size(trace.signatures);
			const partner = {
				type: number % types,
				site: Math.floor(number / types),
			};
			return [{ kind: "BoundToType", site, partner }];
		}
		// The other end says the same.
		return fact < asked
			? [{ kind: "BoundToSite", site, partner: site_of(trace, asked) }]
			: [];
	});

function actions_of_event(
	trace: Story_trace.t,
	event: number,
): readonly action[] {
	// Filled while the changes are gone through, so an agent counts as fresh only for links that
	// come after its creation in the event.
	const created = new Set<number>();
	const changed = pairs(
		trace,
		Story_trace.changes(trace, event),
		Story_trace.end(trace, event),
	);
	return [...changed].flatMap(([fact, value]): readonly action[] => {
		if (fact < 0) {
			// Agent 0 is written as -1 and agent 3 as -4, which keeps agents apart from the facts
			// of sites, where 0 is possible.
			const one = agent(trace, -1 - fact);
			if (value === absent) return [{ kind: "RemoveAgent", agent: one }];
			created.add(one.id);
			return [{ kind: "CreateAgent", agent: one, sites: [] }];
		}
		const site = site_of(trace, fact);
		// States are stored one higher than their number: value 1 is state 0.
		if (!is_link(fact)) return [{ kind: "SetState", site, state: value - 1 }];
		if (value === free) return [{ kind: "FreeSite", site }];
		// Of the pairs 11, 31 and 31, 11 only the first makes a link; otherwise the step would
		// have it twice.
		if (value === cut_off || fact > value) return [];
		const partner = site_of(trace, value);
		const is_fresh =
			created.has(site.agent.id) || created.has(partner.agent.id);
		return [{ kind: is_fresh ? "LinkWithFresh" : "LinkSites", site, partner }];
	});
}
