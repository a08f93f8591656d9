/** Stories the slow way: events are played one by one, and all parts of a past are tried. */
import type * as Agent from "../core/site_graphs/agent.ts";
import type * as Instantiation from "../core/site_graphs/instantiation.ts";
import * as Trace from "../core/trace/trace.ts";

type action = Instantiation.action<Agent.t>;
type site = Instantiation.site<Agent.t>;

export type event = {
	readonly tests: readonly Instantiation.test<Agent.t>[];
	readonly actions: readonly action[];
};

/** Each agent gets a number of its own, and each complex of an initial state its event. */
export function events_of(steps: readonly Trace.step[]): event[] {
	const events: event[] = [];
	let numbers = new Map<number, number>();
	let agents = 0;
	for (const step of steps) {
		// Ids of the trace can be used again, so the numbering from before the step is kept. If a
		// step removes agent 3 and creates another 3, the tests and the removal mean the old one,
		// the other actions the new one.
		const before = numbers;
		numbers = new Map(before);
		const [actions] = Trace.actions_of_step(step);
		for (const { id } of Trace.created_agents_of_actions(actions))
			numbers.set(id, agents++);
		const event = {
			tests: Trace.tests_of_step(step).map((test) => renumber(test, before)),
			actions: actions.map((action) =>
				renumber(action, action.kind === "RemoveAgent" ? before : numbers),
			),
		};
		if (step.kind !== "InitialState") events.push(event);
		else
			for (const actions of complexes(event.actions))
				events.push({ tests: [], actions });
	}
	return events;
}

/**
 * The reviver sees each property at any depth, so whatever is called "id" is replaced, and nothing
 * else may bear that name.
 */
const renumber = <T>(fact: T, numbers: ReadonlyMap<number, number>): T =>
	JSON.parse(JSON.stringify(fact), (name, value) =>
		name === "id" ? numbers.get(value) : value,
	);

const agents_of = (action: action): readonly number[] =>
	"agent" in action
		? [action.agent.id]
		: [action.site, ...("partner" in action ? [action.partner] : [])].map(
				({ agent }) => agent.id,
			);

/**
 * Creating 1, creating 2 and linking them gives first two groups, then one with all three actions.
 * The merged group takes the place of the first one touched, and keeps creations ahead of the
 * links that need them.
 */
function complexes(actions: readonly action[]): readonly (readonly action[])[] {
	let groups: action[][] = [];
	for (const action of actions) {
		const agents = agents_of(action);
		const is_touched = (group: action[]) =>
			group.flatMap(agents_of).some((one) => agents.includes(one));
		const first = groups.findIndex(is_touched);
		const merged = [...groups.filter(is_touched).flat(), action];
		groups = groups
			.map((group, i) => (i === first ? merged : group))
			.filter((group) => group === merged || !is_touched(group));
		if (first < 0) groups.push(merged);
	}
	return groups;
}

// Playing

/** `7` is there, `7.2` is `free` or bound to `8.1`, and `7.2{}` is a state. */
type mixture = Map<string, string>;

const link = ({ agent, site }: site): string => `${agent.id}.${site}`;

const agent_of = (fact: string): string => fact.split(".")[0];

/** What the event reads and writes, unless it is impossible. */
function play(mixture: mixture, { tests, actions }: event) {
	const reads = new Set<string>();
	const writes = new Set<string>();
	const read = (fact: string) => {
		reads.add(fact);
		return mixture.get(fact);
	};
	const write = (fact: string, value: string) => {
		writes.add(fact);
		mixture.set(fact, value);
	};
	// Both ends of a bond are freed together, or the old partner would still point here. Both
	// count as read, so whoever made the bond becomes a cause.
	const cut = (site: string) => {
		const partner = mixture.get(site) ?? "free";
		if (partner === "free") return;
		read(site);
		read(partner);
		write(partner, "free");
		write(site, "free");
	};
	// Tests only read, so an impossible event leaves the mixture as it was.
	const is_possible = tests.every((test) => {
		if (test.kind === "AgentPresent")
			return read(`${test.agent.id}`) !== undefined;
		// Without this, a site of a missing agent would pass for free, since a site with no entry
		// counts as free.
		if (!mixture.has(`${test.site.agent.id}`)) return false;
		if (test.kind === "HasState")
			return read(`${link(test.site)}{}`) === `${test.state}`;
		const partner = read(link(test.site)) ?? "free";
		switch (test.kind) {
			case "SiteFree":
				return partner === "free";
			case "SiteBound":
				return partner !== "free";
			case "BoundToSite":
				// The result isn't needed, but the other end has to be noted as read.
				read(link(test.partner));
				return partner === link(test.partner);
			default:
				return (
					partner.endsWith(`.${test.partner.site}`) &&
					mixture.get(agent_of(partner)) === `${test.partner.type}`
				);
		}
	});
	if (!is_possible) return undefined;
	for (const action of actions) {
		switch (action.kind) {
			case "CreateAgent":
				write(`${action.agent.id}`, `${action.agent.type}`);
				for (const [site, state] of action.sites)
					if (state !== undefined)
						write(`${action.agent.id}.${site}{}`, `${state}`);
				break;
			case "SetState":
				write(`${link(action.site)}{}`, `${action.state}`);
				break;
			case "FreeSite":
				// The cut does nothing on a free site, so the write that follows makes sure the
				// event is noted as a writer in either case.
				cut(link(action.site));
				write(link(action.site), "free");
				break;
			case "LinkSites":
			case "LinkWithFresh":
				cut(link(action.site));
				cut(link(action.partner));
				write(link(action.site), link(action.partner));
				write(link(action.partner), link(action.site));
				break;
			case "RemoveAgent": {
				const agent = `${action.agent.id}`;
				// The names are copied first, as the mixture is changed while they are gone
				// through.
				const facts = [...mixture.keys()].filter(
					(fact) => agent_of(fact) === agent,
				);
				for (const fact of facts)
					if (!fact.endsWith("}") && fact !== agent) cut(fact);
				for (const fact of facts) mixture.delete(fact);
				// The agent's entry is gone, but its removal still has to be known as a write.
				writes.add(agent);
			}
		}
	}
	return { reads, writes };
}

/** Whether each event is possible when its turn comes. */
export function replays(events: readonly event[]): boolean {
	const mixture: mixture = new Map();
	return events.every((event) => play(mixture, event) !== undefined);
}

/** By event: the last writers of what it reads. Who creates or removes an agent writes all of it. */
export function causes(
	events: readonly event[],
): readonly ReadonlySet<number>[] {
	const mixture: mixture = new Map();
	const writers = new Map<string, number>();
	return events.map((event, i) => {
		const played = play(mixture, event);
		if (played === undefined) throw new Error(`event ${i} can't be replayed`);
		const { reads, writes } = played;
		// If event 0 creates agent 7 and nobody has touched 7.2, a reader of 7.2 depends on event
		// 0. Once event 3 has written 7.2, it depends on 3.
		const causes = [...reads].map((fact) =>
			Math.max(writers.get(fact) ?? -1, writers.get(agent_of(fact)) ?? -1),
		);
		// Writers are updated only after the causes were taken, so no event is its own cause.
		for (const fact of writes) writers.set(fact, i);
		return new Set(causes.filter((cause) => cause >= 0));
	});
}

export function past(
	all_causes: readonly ReadonlySet<number>[],
	event: number,
): readonly number[] {
	const found = new Set([event]);
	// A set also visits what is added during the loop, so this reaches the causes of causes until
	// nothing new turns up.
	for (const one of found)
		for (const cause of all_causes[one]) found.add(cause);
	return [...found].sort((a, b) => a - b);
}

/** Of all parts of the past that can be replayed, the one without the latest events. */
export function weak(
	events: readonly event[],
	past: readonly number[],
): readonly number[] {
	// The highest bit stands for the last event of the past, which is thus in each part. With
	// three events, the parts 4 to 7 choose the third alone, first and third, second and third,
	// then all. Counting upwards puts off the later events as long as possible. The past has to be
	// short: ten events already make 512 parts.
	const last = 2 ** (past.length - 1);
	for (let part = last; part < 2 * last; part++) {
		const chosen = past.filter((_, i) => (part >> i) & 1);
		if (replays(chosen.map((event) => events[event]))) return chosen;
	}
	throw new Error("the past itself can't be replayed");
}
