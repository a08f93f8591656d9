/**
 * The slow twin of the analyser: goes through the states that a small model can reach,
 * one by one, with agents that have names and no numbers.
 */
import type * as Public_data from "../core/api/public_data.ts";
import * as Arrow_notation from "../core/compiler/arrow_notation.ts";
import * as Rule_compiler from "../core/compiler/rule_compiler.ts";
import type * as Ast from "../core/grammar/ast.ts";

/**
 * An agent has no name of its own: it is known by its place in the state, and links tell places. A
 * bond stands at both of its ends. `free` and `create` change both together, and `has_bonds`
 * counts on that when it looks from one end only.
 */
type agent = {
	readonly type: string;
	readonly states: Map<string, string>;
	/** By site: the partner's place and site. */
	readonly links: Map<string, readonly [agent: number, site: string]>;
	readonly counters: Map<string, number>;
};

/**
 * Callers compare a state with the one before it, so `apply` works on copies of the maps. Whoever
 * takes agents out or moves them shifts places, and has to go through `reordered`, which adapts
 * the links.
 */
export type state = readonly agent[];

/**
 * `found` and `pattern` run in parallel: entry i of either is the agent at entry i of the places
 * that `embeddings` finds. `created` is kept apart, since those agents have no place until the
 * rule has been applied.
 */
type rule = {
	readonly found: readonly Ast.present_agent[];
	readonly created: readonly Ast.present_agent[];
	readonly pattern: Public_data.site_graph;
};

/**
 * `places` has the agents that the rule has found, `origins` where each agent of the new
 * state was before, or a number behind those if it wasn't there.
 */
type event = (
	rule: number,
	before: state,
	after: state,
	origins: readonly number[],
	places: readonly number[],
) => void;

/**
 * Shows each state to `visit`, and answers which rules have been applied. Ends early once
 * there are too many states, and leaves out those with too many agents.
 */
export function explore(
	compil: Ast.parsing_compil,
	visit: (state: state) => void,
	visit_event: event = () => {},
	{ most_states = 400, most_agents = 6, start = initial_state(compil) } = {},
): { readonly applied: ReadonlySet<number>; readonly is_complete: boolean } {
	// The index in this list is the rule's number in `applied`, in the events and in what
	// `influences` tells.
	const rules = all_rules(compil);
	const applied = new Set<number>();
	const seen = new Set([key(start)]);
	const waiting: state[] = [start];
	let is_complete = true;
	// The loop also reaches what is pushed onto `waiting` while it runs, so it goes on, breadth
	// first, until no new state turns up.
	for (const state of waiting) {
		visit(state);
		rules.forEach((rule, id) => {
			for (const places of embeddings(rule.pattern, state)) {
				// This and the event come before the checks below, so a rule counts as applied
				// even if all it leads to is known already or too large.
				applied.add(id);
				const { next, origins } = apply(compil, rule, state, places);
				visit_event(id, state, next, origins, places);
				const text = key(next);
				if (seen.has(text)) continue;
				// The size is tested before the state is added, so with the default of 400 up to
				// 401 states are visited. After that the waiting ones are still worked off, and
				// their events told, but no state is added.
				if (next.length > most_agents || seen.size > most_states) {
					is_complete = false;
					continue;
				}
				seen.add(text);
				waiting.push(next);
			}
		});
	}
	return { applied, is_complete };
}

export function initial_state(compil: Ast.parsing_compil): state {
	const start: agent[] = [];
	// Mixtures without a constant quantity are passed over. Each copy has a `create` and so a map
	// of bonds of its own; with a common one, bond 1 of the first copy would get mixed up with
	// bond 1 of the second.
	for (const { quantity, content } of compil.init)
		if (content.kind === "INIT_MIX" && quantity[0].kind === "Const")
			for (let copy = 0; copy < Number(quantity[0].value.value); copy++)
				create(compil, start, content.mixture[0].flat() as Ast.present_agent[]);
	return start;
}

function all_rules(compil: Ast.parsing_compil): readonly rule[] {
	const written = [
		...compil.rules.map(({ rule: [rule] }) => rule),
		...compil.perturbations.flatMap(([{ effect }]) =>
			effect.flatMap((one) => (one.kind === "APPLY" ? [one.rule[0]] : [])),
		),
	];
	// A reversible rule takes two numbers in a row. If the second of three rules is reversible,
	// they are 0, then 1 and 2 for its two directions, then 3.
	return written.flatMap(({ rewrite, bidirectional }) => {
		const { mixture } = Rule_compiler.change_of_rewrite(
			{ warn: () => {}, syntax_version: "V4" },
			rewrite,
		);
		return bidirectional
			? [rule(compil, mixture), rule(compil, Arrow_notation.backwards(mixture))]
			: [rule(compil, mixture)];
	});
}

function rule(compil: Ast.parsing_compil, mixture: Ast.mixture): rule {
	const agents = mixture
		.flat()
		.filter((agent): agent is Ast.present_agent => agent.kind === "Present");
	// Agents that the rule erases are among these, as they have to be there first.
	const found = agents.filter(({ mod }) => mod !== "Create");
	return {
		found,
		created: agents.filter(({ mod }) => mod === "Create"),
		pattern: found.map((agent) => ({
			agent: agent.name[0],
			interface: agent.sites.map((site) => tested(compil, agent, site)),
		})),
	};
}

// Tests

function tested(
	compil: Ast.parsing_compil,
	agent: Ast.present_agent,
	site: Ast.site<Ast.counter>,
): Public_data.agent["interface"][number] {
	if (site.kind === "Counter") {
		const { counter_name, counter_test, counter_delta } = site.counter;
		const { min, max } = declared_counter(
			compil,
			agent.name[0],
			counter_name[0],
		);
		// The counter has to stay within its bounds after the change, so the change narrows the
		// range as a test does. With bounds 0 and 3 and a change of -1, `inf` is max(0, 1, 0) = 1
		// and `sup` is min(3, 4, 3) = 3. With CGTE 2 as well, `inf` is 2.
		const test = counter_test?.[0];
		// Without a test, or with CVAR, `low` and `high` are both false, and this 0 is not used.
		const value = test === undefined || test.kind === "CVAR" ? 0 : test.value;
		const low = test?.kind === "CEQ" || test?.kind === "CGTE";
		const high = test?.kind === "CEQ" || test?.kind === "CLTE";
		const counter = {
			inf: Math.max(min, min - counter_delta[0], low ? value : min),
			sup: Math.min(max, max - counter_delta[0], high ? value : max),
		};
		return {
			site: counter_name[0],
			stateslist: { prop: undefined, bind: undefined, counter },
		};
	}
	const { port_name, port_int, port_link } = site.port;
	return {
		site: port_name[0],
		stateslist: {
			prop: port_int[0]?.[0],
			bind: tested_link(port_link[0]?.[0]),
			counter: undefined,
		},
	};
}

function tested_link(
	link: Ast.link | undefined,
): Public_data.binding_state | undefined {
	if (link?.kind === "FREE") return { kind: "Free" };
	if (link?.kind === "SOME") return { kind: "Bound_to_unknown" };
	if (link?.kind === "Bond") return { kind: "Bond_id", bond: link.bond };
	if (link?.kind === "Bond_type")
		return {
			kind: "Binding_type",
			agent: link.agent_type[0],
			site: link.site[0],
		};
	// Nothing is asked of the link then, and both `fits` and `has_bonds` let the site pass.
	return undefined;
}

/** All ways to find the pattern; its first agents may have their places already. */
function embeddings(
	pattern: Public_data.site_graph,
	state: state,
	first: readonly number[] = [],
): readonly (readonly number[])[] {
	// There is one way to place no agents. So an empty pattern is found once in each state, and a
	// rule that only creates agents can apply.
	let found: (readonly number[])[] = [[]];
	pattern.forEach(({ agent, interface: sites }, i) => {
		// Each round extends every partial way by one agent at a place that isn't taken yet. The
		// pattern A, A in a state of two A gives both [0, 1] and [1, 0].
		found = found.flatMap((places) =>
			state.flatMap((one, place) =>
				one.type === agent &&
				!places.includes(place) &&
				(first[i] ?? place) === place &&
				sites.every(({ site, stateslist }) => fits(one, site, stateslist))
					? [[...places, place]]
					: [],
			),
		);
	});
	// Bonds have to wait until all agents have places, since a partner may come later in the
	// pattern.
	return found.filter((places) => has_bonds(pattern, state, places));
}

/**
 * Judges what an agent shows by itself. Of a bond it sees only whether the site is bound; to whom
 * is left to `has_bonds` and `passes`.
 */
function fits(
	{ states, links, counters }: agent,
	site: string,
	{ prop, bind, counter }: Public_data.site_state,
): boolean {
	const link = links.get(site);
	const value = counters.get(site) ?? 0;
	return (
		(prop === undefined || states.get(site) === prop) &&
		(bind === undefined || (bind.kind === "Free") === (link === undefined)) &&
		(counter === undefined ||
			((counter.inf ?? value) <= value && value <= (counter.sup ?? value)))
	);
}

function has_bonds(
	pattern: Public_data.site_graph,
	state: state,
	places: readonly number[],
): boolean {
	// The first end of a bond is only noted. At the second one, the link has to lead to the place
	// and site that were noted. A bond number with a single end asks no more than `fits` has
	// checked.
	const ends = new Map<number, readonly [agent: number, site: string]>();
	return pattern.every(({ interface: sites }, i) =>
		sites.every(({ site, stateslist: { bind } }) => {
			const link = state[places[i]].links.get(site);
			if (bind?.kind === "Binding_type")
				return (
					link && state[link[0]].type === bind.agent && link[1] === bind.site
				);
			if (bind?.kind !== "Bond_id") return true;
			const other = ends.get(bind.bond);
			ends.set(bind.bond, [places[i], site]);
			return !other || (other[0] === link?.[0] && other[1] === link[1]);
		}),
	);
}

/** Whether all that fits the hypothesis fits one of the refinements. */
export const holds = (
	{ hyp, refinement }: Public_data.lemma,
	state: state,
): boolean =>
	embeddings(hyp, state).every((places) =>
		refinement.some((one) => embeddings(one, state, places).length > 0),
	);

// Changes

function apply(
	compil: Ast.parsing_compil,
	{ found, created }: rule,
	state: state,
	places: readonly number[],
): { readonly next: state; readonly origins: readonly number[] } {
	const next = state.map(({ type, states, links, counters }) => ({
		type,
		states: new Map(states),
		links: new Map(links),
		counters: new Map(counters),
	}));
	// Cuts a bond at both ends. A site that is free already stays as it is.
	const free = (place: number, site: string): void => {
		const partner = next[place].links.get(site);
		if (partner) next[partner[0]].links.delete(partner[1]);
		next[place].links.delete(site);
	};
	// The new ends are only gathered here, and `create` ties them once all agents have let go of
	// their old bonds. If a bond were tied at its first end, `free` would cut it again on coming
	// to the second.
	const bonds: bonds = new Map();
	found.forEach(({ mod, sites }, i) => {
		const place = places[i];
		const agent = next[place];
		// Its partners have to be freed before it is taken out, or their links would lead to -1
		// after `reordered`.
		if (mod === "Erase")
			for (const site of [...agent.links.keys()]) free(place, site);
		for (const site of sites)
			if (site.kind === "Counter") {
				const { counter_name, counter_delta } = site.counter;
				const value = agent.counters.get(counter_name[0]) ?? 0;
				agent.counters.set(counter_name[0], value + counter_delta[0]);
			} else {
				const { port_name, port_int_mod, port_link_mod } = site.port;
				if (port_int_mod) agent.states.set(port_name[0], port_int_mod[0]);
				if (port_link_mod) free(place, port_name[0]);
				if (port_link_mod?.kind === "Bind")
					add_end(bonds, port_link_mod.bond[0], [place, port_name[0]]);
			}
	});
	// New agents go behind all others, so `places` stays valid. They share `bonds` with the found
	// ones, which is how the two get tied to each other.
	create(compil, next, created, bonds);
	const removed = new Set(places.filter((_, i) => found[i].mod === "Erase"));
	// If the second of three agents is erased and one is created, this gives [0, 2, 3]. The 3 is
	// not below the former number of agents, which tells that the agent is new.
	const origins = next.flatMap((_, place) =>
		removed.has(place) ? [] : [place],
	);
	return { next: reordered(next, origins), origins };
}

type bonds = Map<number, (readonly [agent: number, site: string])[]>;

const add_end = (
	bonds: bonds,
	bond: number,
	end: readonly [number, string],
): void => {
	bonds.set(bond, [...(bonds.get(bond) ?? []), end]);
};

function create(
	compil: Ast.parsing_compil,
	state: agent[],
	agents: readonly Ast.present_agent[],
	bonds: bonds = new Map(),
): void {
	for (const { name, sites } of agents) {
		const agent: agent = {
			type: name[0],
			states: new Map(),
			links: new Map(),
			counters: new Map(),
		};
		// Declared sites go in first, and a map keeps the position of a key that is set again. So
		// agents of one type list their values in the same order, which `key` needs to compare
		// them.
		for (const site of declaration(compil, name[0]))
			if (site.kind === "Counter")
				agent.counters.set(
					site.counter.counter_sig_name[0],
					site.counter.counter_sig_default,
				);
			else if (site.port.port_int.length > 0)
				agent.states.set(
					site.port.port_name[0],
					site.port.port_int[0][0] ?? "",
				);
		for (const site of sites)
			if (site.kind === "Port") {
				const { port_name, port_int, port_link } = site.port;
				if (port_int[0]?.[0]) agent.states.set(port_name[0], port_int[0][0]);
				const link = port_link[0]?.[0];
				if (link?.kind === "Bond")
					add_end(bonds, link.bond, [state.length, port_name[0]]);
			} else if (site.counter.counter_test?.[0].kind === "CEQ")
				agent.counters.set(
					site.counter.counter_name[0],
					site.counter.counter_test[0].value,
				);
		state.push(agent);
	}
	// A partner may be later in the list, so this waits until all agents are in the state. Each
	// bond needs two ends here.
	for (const [one, other] of bonds.values()) {
		state[one[0]].links.set(one[1], other);
		state[other[0]].links.set(other[1], one);
	}
}

const declaration = (compil: Ast.parsing_compil, type: string) =>
	compil.signatures.flatMap((agent) =>
		agent.kind === "Present" && agent.name[0] === type ? agent.sites : [],
	);

/**
 * A bound that isn't declared is open. A counter that isn't declared at all has the range 0 to 0:
 * with a change of 1, `tested` makes that 0 to -1, which no value fits.
 */
function declared_counter(
	compil: Ast.parsing_compil,
	type: string,
	name: string,
): { readonly min: number; readonly max: number } {
	for (const site of declaration(compil, type))
		if (site.kind === "Counter" && site.counter.counter_sig_name[0] === name)
			return {
				min: site.counter.counter_sig_min?.[0] ?? -Infinity,
				max: site.counter.counter_sig_max?.[0] ?? Infinity,
			};
	return { min: 0, max: 0 };
}

// Equal states

/** The agents in this order. */
export function reordered(state: state, order: readonly number[]): state {
	// From the former place to the new one. With the order [0, 2], agent 2 moves to 1, and links
	// to 2 lead to 1. The other maps are shared with the given state, not copied.
	const places = new Map(order.map((place, i) => [place, i]));
	return order.map((place) => ({
		...state[place],
		links: new Map(
			[...state[place].links].map(([site, [partner, other]]) => [
				site,
				[places.get(partner) ?? -1, other],
			]),
		),
	}));
}

/** Nearly always the same for states that differ in the order of their agents only. */
function key(state: state): string {
	const contents = state.map(({ type, states, counters }) =>
		[type, ...states.values(), ...counters.values()].join(),
	);
	// Equal texts get the same rank, that of the first among them: b, a, b gives 1, 0, 1.
	const ranks = (texts: readonly string[]): readonly number[] => {
		const sorted = [...texts].sort();
		return texts.map((text) => sorted.indexOf(text));
	};
	let rank = ranks(contents);
	// Each round tells agents apart by the ranks of their partners, so three rounds see
	// differences up to three bonds away. Agents that are still equal keep the order they have in
	// the state. One state may thus get two keys and be visited twice.
	for (let round = 0; round < 3; round++)
		rank = ranks(
			state.map(({ links }, place) => {
				const partners = [...links].map(
					([site, [partner, other]]) => site + other + rank[partner],
				);
				// The own rank stays in front, so that agents once told apart remain so. The
				// partners are sorted because a map lists links in the order they were made.
				return `${rank[place]} ${partners.sort()}`;
			}),
		);
	const order = state
		.map((_, place) => place)
		.sort((a, b) => rank[a] - rank[b]);
	return JSON.stringify(
		reordered(state, order).map(({ links }, i) => [
			contents[order[i]],
			[...links].sort(([a], [b]) => (a < b ? -1 : 1)),
		]),
	);
}

// Steps

/** What an event makes of one agent, told like `A x{u} y[.] `. */
export type agent_step = {
	readonly rule: number;
	readonly from: string;
	readonly to: string;
};

export function agent_steps(compil: Ast.parsing_compil): readonly agent_step[] {
	const steps = new Map<string, agent_step>();
	explore(
		compil,
		() => {},
		(rule, before, after, origins) => {
			origins.forEach((origin, place) => {
				// A new agent has nothing to be compared with, and an erased one isn't among the
				// origins. So neither makes a step.
				if (origin >= before.length) return;
				const [from, to] = [
					[before, origin] as const,
					[after, place] as const,
				].map(([state, place]) => {
					const sites = sites_of_agent(compil, state, place);
					// The space behind the last site is needed: `agent_fits` looks for ` x{u} `
					// with a space on both sides, so that it doesn't match the end of a longer
					// site name.
					return `${state[place].type} ${sites.join(" ")} `;
				});
				if (from !== to) steps.set(`${rule} ${from} ${to}`, { rule, from, to });
			});
		},
	);
	return [...steps.values()];
}

/** The parts of `x{u}[.], y{p}` */
export const parts = (sites: string): readonly string[] =>
	sites
		.split(", ")
		.flatMap((site) =>
			site.replace(/^(\w+)(\{[\w#]+\})(\[)/, "$1$2, $1$3").split(", "),
		);

/** Whether an agent of a step is one like `A(x{u}, y[.])`. */
export function agent_fits(agent: string, pattern: string): boolean {
	// `A(x{u}, y[.])` becomes `A` and `x{u}, y[.]`, and `A()` leaves an empty text, which fits
	// each agent of that type.
	const [name, sites] = pattern.slice(0, -1).split("(");
	return (
		agent.startsWith(`${name} `) &&
		(sites === "" || parts(sites).every((part) => agent.includes(` ${part} `)))
	);
}

/** Which of the steps happen to some agent, and have others behind them that lead back. */
export function returns(
	compil: Ast.parsing_compil,
	told: readonly Public_data.separating_transition[],
): { readonly returning: readonly string[]; readonly happened: number } {
	const successors = new Map<string, Set<string>>();
	const candidates: [from: string, to: string, step: string][] = [];
	for (const { rule, from, to } of agent_steps(compil)) {
		successors.set(from, (successors.get(from) ?? new Set()).add(to));
		for (const [{ rule_id }, steps] of told)
			if (rule_id === rule)
				for (const step of steps)
					if (agent_fits(from, step[0]) && agent_fits(to, step[1]))
						candidates.push([from, to, `${rule}: ${step.join()}`]);
	}
	// This has to wait until `successors` is complete, as the way back may use steps of any rule.
	// The inner loop also goes through what it adds to `reached`, until nothing new can be
	// reached.
	const returning = candidates.flatMap(([from, to, step]) => {
		const reached = new Set([to]);
		for (const one of reached)
			for (const next of successors.get(one) ?? []) reached.add(next);
		return reached.has(from) ? [step] : [];
	});
	return { returning, happened: candidates.length };
}

/** What can be said of each site of one agent: `x{u}`, and `y[.]` or `y[x.B]`. */
function sites_of_agent(
	compil: Ast.parsing_compil,
	state: state,
	place: number,
): readonly string[] {
	const { type, states, links } = state[place];
	return declaration(compil, type).flatMap((site) => {
		// An event that changes nothing but counters is therefore no step.
		if (site.kind === "Counter") return [];
		const [name] = site.port.port_name;
		const link = links.get(name);
		const partner = link ? `${link[1]}.${state[link[0]].type}` : ".";
		const value = states.get(name);
		return [`${name}[${partner}]`, ...(value ? [`${name}{${value}}`] : [])];
	});
}

// Influences

/**
 * What events do to the instances of rules and variables: `0 + 2` if one of rule 0 makes an
 * instance of node 2, `0 - 2` if it ends one. The agents that the rule has found don't count
 * at their own places in it.
 */
export function influences(compil: Ast.parsing_compil): ReadonlySet<string> {
	// The rules come first, in the order of `explore`, so that source and target are numbered
	// alike. Variables that count no pattern keep an empty entry, or the numbers behind them would
	// shift.
	const patterns = [
		...all_rules(compil).map(({ pattern }) => pattern),
		...compil.variables.map(([, [definition]]) =>
			definition.kind === "Pattern_count"
				? rule(compil, definition.mix).pattern
				: undefined,
		),
	];
	const found = new Set<string>();
	explore(
		compil,
		() => {},
		(source, before, after, origins, found_agents) => {
			const places_after = new Map(origins.map((origin, i) => [origin, i]));
			patterns.forEach((pattern, target) => {
				if (pattern === undefined) return;
				/** In one of the states there is an instance, is there one in the other, too? */
				const compare = (
					sign: string,
					state: state,
					other: state,
					place_there: (place: number) => number | undefined,
					place_before: (place: number) => number | undefined,
				): void => {
					const name = `${source} ${sign} ${target}`;
					if (found.has(name)) return;
					for (const places of embeddings(pattern, state)) {
						const others = places.map(place_there);
						// An instance counts if one of its agents lacks something in the other
						// state. If a rule is compared with itself, the agent that it found as
						// number i is left out as number i of the pattern, but counts at another
						// number.
						const matters = places.some(
							(place, i) =>
								!passes(pattern, i, other, others) &&
								(source !== target || place_before(place) !== found_agents[i]),
						);
						if (matters) found.add(name);
					}
				};
				// New agents have no place in the state before, and `passes` answers false for
				// them.
				const origin = (place: number) =>
					origins[place] < before.length ? origins[place] : undefined;
				compare("+", after, before, origin, origin);
				compare(
					"-",
					before,
					after,
					(place) => places_after.get(place),
					(place) => place,
				);
			});
		},
		{ most_states: 60 },
	);
	// Only what happened within the 60 states is here, so a name that is missing may belong to an
	// event further on.
	return found;
}

/** Whether one agent of a pattern has all that is asked of it. */
function passes(
	pattern: Public_data.site_graph,
	i: number,
	state: state,
	places: readonly (number | undefined)[],
): boolean {
	const place = places[i];
	if (place === undefined) return false;
	return pattern[i].interface.every(({ site, stateslist }) => {
		if (!fits(state[place], site, stateslist)) return false;
		const { bind } = stateslist;
		const link = state[place].links.get(site);
		if (bind?.kind === "Binding_type")
			return (
				link !== undefined &&
				state[link[0]].type === bind.agent &&
				link[1] === bind.site
			);
		// The other end of the bond is looked up in the whole pattern, so the answer doesn't
		// depend on which agent is asked first, unlike in `has_bonds`. The last condition but two
		// keeps an end from being taken for its own partner.
		return (
			bind?.kind !== "Bond_id" ||
			pattern.some((other, j) =>
				other.interface.some(
					(end) =>
						end.stateslist.bind?.kind === "Bond_id" &&
						end.stateslist.bind.bond === bind.bond &&
						(i !== j || end.site !== site) &&
						link?.[0] === places[j] &&
						link?.[1] === end.site,
				),
			)
		);
	});
}
