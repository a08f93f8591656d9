/**
 * The slow twin of the symmetries: makes two sites of one agent change places in many
 * mixtures, and looks whether the same may happen next, and as often.
 */
import * as Random_state from "../core/dataStructures/random_state.ts";
import type * as Ast from "../core/grammar/ast.ts";
import * as All_states from "./all_states.ts";

export type exchange = {
	readonly type: string;
	readonly sites: readonly [string, string];
	readonly moved: "bonds" | "states" | "both";
};

/** Whether something is different after the exchange; what isn't found may still exist. */
export function is_told(
	compil: Ast.parsing_compil,
	exchange: exchange,
	mixtures: number,
): boolean {
	const rates = all_rates(compil);
	const random = Random_state.make(mixtures);
	for (let mixture = 0; mixture < mixtures; mixture++) {
		const state = random_state(compil, random);
		const events = named_events(compil, rates, state);
		for (const [place, { type }] of state.entries()) {
			if (type !== exchange.type) continue;
			const others = named_events(
				compil,
				rates,
				exchanged(state, place, exchange),
			);
			if (!is_same(total(events, String(place), exchange), total(others)))
				return true;
		}
		if (!is_same(total(events, "new 0", exchange), total(events))) return true;
	}
	return tells_initial_state(compil, exchange);
}

// Events, in which all agents have names

type event = {
	readonly rule: string;
	readonly rate: number;
	readonly next: All_states.state;
	readonly names: readonly string[];
};

/** All that may happen next. Agents that are new may have come in any order. */
function named_events(
	compil: Ast.parsing_compil,
	rates: readonly number[],
	start: All_states.state,
): readonly event[] {
	const events: event[] = [];
	All_states.explore(
		compil,
		() => {},
		(rule, before, next, origins) => {
			const old = origins.filter((origin) => origin < before.length);
			const created = origins.slice(old.length).map((_, i) => `new ${i}`);
			for (const names of permutations(created))
				events.push({
					// What interventions apply is no rule, whatever it does.
					rule: rates[rule] === undefined ? `applied ${rule}` : "",
					rate: rates[rule] ?? 1,
					next,
					names: [...old.map(String), ...names],
				});
		},
		{ most_states: 0, start },
	);
	return events;
}

/** How often each state is reached, with two sites of this agent exchanged in it. */
function total(
	events: readonly event[],
	agent?: string,
	exchange?: exchange,
): ReadonlyMap<string, number> {
	const total = new Map<string, number>();
	for (const { rule, rate, next, names } of events) {
		const place = names.indexOf(agent ?? "");
		const reached =
			exchange && next[place]?.type === exchange.type
				? exchanged(next, place, exchange)
				: next;
		const text = rule + print(reached, names);
		total.set(text, (total.get(text) ?? 0) + rate);
	}
	return total;
}

const is_same = (
	a: ReadonlyMap<string, number>,
	b: ReadonlyMap<string, number>,
): boolean =>
	a.size === b.size && [...a].every(([text, rate]) => b.get(text) === rate);

const permutations = <T>(all: readonly T[]): readonly (readonly T[])[] =>
	all.length === 0
		? [[]]
		: all.flatMap((first, i) =>
				permutations(all.toSpliced(i, 1)).map((rest) => [first, ...rest]),
			);

/** By rule; those of interventions have none. */
const all_rates = ({ rules }: Ast.parsing_compil): readonly number[] =>
	rules.flatMap(({ rule: [{ k_def, k_op }] }) =>
		[k_def, k_op].flatMap((rate) =>
			rate?.[0].kind === "Const" ? [Number(rate[0].value.value)] : [],
		),
	);

// States

function exchanged(
	state: All_states.state,
	place: number,
	{ sites: [x, y], moved }: exchange,
): All_states.state {
	const other = (site: string) => (site === x ? y : site === y ? x : site);
	const end = (agent: number, site: string) =>
		agent === place && moved !== "states" ? other(site) : site;
	return state.map((agent, i) => ({
		...agent,
		states: new Map(
			[...agent.states].map(([site, state]) => [
				site,
				i === place && moved !== "bonds"
					? (agent.states.get(other(site)) ?? state)
					: state,
			]),
		),
		links: new Map(
			[...agent.links].map(([site, [partner, its_site]]) => [
				end(i, site),
				[partner, end(partner, its_site)],
			]),
		),
	}));
}

const print = (state: All_states.state, names: readonly string[]): string =>
	state
		.map(({ type, states, links, counters }, place) =>
			[
				names[place],
				type,
				...states,
				...counters,
				...[...links]
					.map(([site, [agent, its_site]]) => [site, names[agent], its_site])
					.sort(),
			].join(),
		)
		.sort()
		.join("; ");

/** Agents in any state, some of them bound to each other in any way. */
function random_state(
	compil: Ast.parsing_compil,
	random: Random_state.t,
): All_states.state {
	const below = (bound: number) => Random_state.int(random, bound);
	const free: [agent: number, site: string][] = [];
	const state = Array.from({ length: 1 + below(4) }, (_, place) => {
		const declared = compil.signatures[below(compil.signatures.length)];
		const agent = {
			type: declared.kind === "Present" ? declared.name[0] : "",
			states: new Map<string, string>(),
			links: new Map<string, readonly [agent: number, site: string]>(),
			counters: new Map<string, number>(),
		};
		for (const site of declared.kind === "Present" ? declared.sites : [])
			if (site.kind === "Counter")
				agent.counters.set(site.counter.counter_sig_name[0], below(3));
			else {
				const { port_name, port_int } = site.port;
				free.push([place, port_name[0]]);
				if (port_int.length > 0)
					agent.states.set(
						port_name[0],
						port_int[below(port_int.length)][0] ?? "",
					);
			}
		return agent;
	});
	while (free.length > 1 && below(4) > 0) {
		const [one] = free.splice(below(free.length), 1);
		const [other] = free.splice(below(free.length), 1);
		state[one[0]].links.set(one[1], other);
		state[other[0]].links.set(other[1], one);
	}
	return state;
}

// The initial state

/** Whether there is more of a complex than of what the exchange makes of it. */
function tells_initial_state(
	compil: Ast.parsing_compil,
	exchange: exchange,
): boolean {
	/** By text: once for each order of the agents that gives this text. */
	const amounts = new Map<string, number>();
	const texts = (complex: All_states.state) =>
		permutations(complex.map((_, place) => String(place))).map((names) =>
			print(complex, names),
		);
	let start: All_states.state = [];
	All_states.explore({ ...compil, rules: [], perturbations: [] }, (state) => {
		start = state;
	});
	const complexes = all_complexes(start);
	for (const complex of complexes)
		for (const text of texts(complex))
			amounts.set(text, (amounts.get(text) ?? 0) + 1);
	return complexes.some((complex) => {
		const [text] = texts(complex);
		return complex.some(
			({ type }, place) =>
				type === exchange.type &&
				amounts.get(texts(exchanged(complex, place, exchange))[0]) !==
					amounts.get(text),
		);
	});
}

function all_complexes(state: All_states.state): readonly All_states.state[] {
	const seen = new Set<number>();
	return state.flatMap((_, place) => {
		if (seen.has(place)) return [];
		const places = new Set([place]);
		for (const one of places)
			for (const [partner] of state[one].links.values()) places.add(partner);
		for (const one of places) seen.add(one);
		return [All_states.reordered(state, [...places])];
	});
}
