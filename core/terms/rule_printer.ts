/**
 * Rules as model text. Chains of hidden agents are shown as the counters that
 * they stand for, unless `no_counters` asks to see them.
 */
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Counters_info from "../site_graphs/counters_info.ts";
import * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Alg_expr from "./alg_expr.ts";
import * as LDuvov from "./lDuvov.ts";

/** What agents and sites are called, and whether the hidden ones are shown. */
type vocabulary = Counters_info.vocabulary & {
	readonly no_counters: boolean;
};

/** What variables and tokens are called. */
export type names = vocabulary & {
	readonly token: (token: number) => string;
	readonly variable: (variable: number) => string;
};

// Links and states

/** `link_types` shows the other end of a bond as a comment, which model text may have anywhere. */
const print_rule_link = (
	signatures: Signature.s,
	link_types: boolean,
	link: LDuvov.rule_link,
): string =>
	LDuvov.print_link(link, {
		port: (site, agent_type) =>
			Signature.print_site(signatures, agent_type, site),
		agent_type: (agent_type) => Signature.print_agent(signatures, agent_type),
		annotation: ({ agent_type, site }) =>
			link_types
				? Marks.within(
						Marks.comment,
						Signature.print_binding_type(signatures, agent_type, site),
					)
				: "",
	});

// Counters

type counter = {
	/** How many the tested chain says that the counter is above its minimum. */
	readonly above_min: number;
	readonly exact: boolean;
	readonly delta: number;
};

/** Finds what a rule says of the counter at a site. */
type counter_reader = (port: LDuvov.port) => counter | undefined;

const no_counter: counter_reader = () => undefined;

/** Follows chains bond by bond, from the counted site to their end. */
function counter_reader(
	signatures: Signature.s,
	mixture: LDuvov.rule_mixture,
	created: Raw_mixture.t,
): counter_reader {
	if (signatures.counter_agent_info === undefined) return no_counter;
	const {
		id,
		ports: [before, after],
	} = signatures.counter_agent_info;
	const tested = new Map<number, LDuvov.rule_agent>();
	for (const agent of mixture) {
		if (agent.ra_type !== id) continue;
		const [link] = agent.ra_ports[before].link;
		if (link.kind === "Bond") tested.set(link.bond, agent);
	}
	const added = Raw_mixture.counter_reader(created, signatures);
	return ({ link: [first], switching }) => {
		if (first.kind !== "Bond" || first.annotation.agent_type !== id)
			return undefined;
		const behind = (link: LDuvov.rule_link) =>
			link.kind === "Bond" ? tested.get(link.bond) : undefined;
		const units = Signature.chain(behind(first), ({ ra_ports }) =>
			behind(ra_ports[after].link[0]),
		);
		let delta = 0;
		if (switching.kind === "Linked") {
			const gone = units.filter(({ ra_erased }) => ra_erased).length;
			delta = (added(switching.bond) ?? -1) + 1 - gone;
		}
		const exact = units.at(-1)?.ra_ports[after].link[0].kind === "FREE";
		return { above_min: units.length - 1, exact, delta };
	};
}

type counter_texts = { readonly test: string; readonly change: string };

/**
 * What is said of a counter and of its hidden twin, in one test. Where nothing is said
 * beyond what the change asks for, it is "at most": only such tests make a model have
 * the twin.
 */
function counter_texts(
	vocabulary: vocabulary,
	agent: LDuvov.rule_agent,
	site: number,
	read: counter_reader,
): counter_texts | undefined {
	const { signatures } = vocabulary;
	const minimum = (site: number): number =>
		Counters_info.get_minimum(vocabulary, agent.ra_type, site);
	const base = read(agent.ra_ports[site]);
	const twin_site = Signature.inverted_counter(signatures, agent.ra_type, site);
	const twin =
		twin_site === undefined ? undefined : read(agent.ra_ports[twin_site]);
	const change = (delta: number) =>
		delta === 0 ? "" : Marks.counter.change + delta;
	if (
		twin_site !== undefined &&
		twin !== undefined &&
		!base?.exact &&
		(base === undefined || !says_more(base))
	)
		return {
			test: Marks.counter.at_most + -(twin.above_min + minimum(twin_site)),
			change: change(0 - twin.delta),
		};
	return (
		base && {
			test:
				(base.exact ? Marks.counter.equal : Marks.counter.at_least) +
				(base.above_min + minimum(site)),
			change: change(base.delta),
		}
	);
}

const says_more = ({ above_min, delta }: counter): boolean =>
	above_min > Math.max(0, -delta);

// Agents

/** How one notation writes a site. */
type site_texts = {
	readonly state: (
		state: LDuvov.rule_internal,
		state_name: (state: number) => string,
	) => string;
	readonly link: (port: LDuvov.port) => string;
	readonly counter: (texts: counter_texts) => string;
};

function print_agent(
	vocabulary: vocabulary,
	agent: LDuvov.rule_agent,
	read: counter_reader,
	texts: site_texts,
): string {
	const { signatures, no_counters } = vocabulary;
	const sites: string[] = [];
	agent.ra_ports.forEach((port, site) => {
		const name = Signature.print_site(signatures, agent.ra_type, site);
		if (
			!no_counters &&
			Signature.site_is_counter(signatures, agent.ra_type, site)
		) {
			if (Signature.is_inverted_counter(name)) return;
			const counter = counter_texts(vocabulary, agent, site, read);
			const text = counter && texts.counter(counter);
			if (text) sites.push(name + Marks.within(Marks.in_state, text));
			return;
		}
		const state = agent.ra_ints[site];
		if (says_nothing(port, state)) return;
		const state_name = (state: number) =>
			Signature.print_internal_state(signatures, agent.ra_type, site, state);
		sites.push(
			name +
				Marks.within_unless_empty(
					Marks.in_state,
					texts.state(state, state_name),
				) +
				Marks.within_unless_empty(Marks.in_link, texts.link(port)),
		);
	});
	return (
		Signature.print_agent(signatures, agent.ra_type) +
		Marks.within(Marks.sites, sites.join(Pp.comma))
	);
}

const is_left_alone = ({ switching }: LDuvov.port): boolean =>
	switching.kind === "Maintained" || switching.kind === "Erased";

const says_nothing = (
	port: LDuvov.port,
	state: LDuvov.rule_internal,
): boolean =>
	port.link[0].kind === "ANY" &&
	is_left_alone(port) &&
	(state.kind === "Any_state" || state.kind === "Any_erased");

/** What the rule finds at a site; "any" only where it changes. */
const print_tested_link = (
	signatures: Signature.s,
	link_types: boolean,
	port: LDuvov.port,
): string =>
	port.link[0].kind === "ANY" && is_left_alone(port)
		? ""
		: print_rule_link(signatures, link_types, port.link[0]);

const print_tested_state = (
	state: LDuvov.rule_internal,
	state_name: (state: number) => string,
): string => {
	const from = LDuvov.tested_state(state);
	if (from !== undefined) return state_name(from);
	return state.kind === "Any_changed" ? Marks.any_state : "";
};

const is_shown = (
	{ signatures, no_counters }: vocabulary,
	agent_type: number,
): boolean =>
	no_counters || !Signature.is_counter_agent(signatures, agent_type);

/** The edit notation: changes stand inside the agents, and new agents at the end. */
export function print_rule_mixture(
	mixture: LDuvov.rule_mixture,
	created: Raw_mixture.t,
	vocabulary: vocabulary,
	link_types: boolean,
): string {
	const { signatures, no_counters } = vocabulary;
	const read = counter_reader(signatures, mixture, created);
	const agents = mixture
		.filter(({ ra_type }) => is_shown(vocabulary, ra_type))
		.map((agent) => {
			const text = print_agent(vocabulary, agent, read, {
				state: (state, state_name) => {
					const tested = print_tested_state(state, state_name);
					return "to" in state && state.to !== LDuvov.tested_state(state)
						? tested + Marks.becomes + state_name(state.to)
						: tested;
				},
				link: (port) => {
					const tested = print_tested_link(signatures, link_types, port);
					if (is_left_alone(port)) return tested;
					const { switching } = port;
					const new_link =
						switching.kind === "Linked" ? switching.bond : Marks.link.free;
					return tested + Marks.becomes + new_link;
				},
				counter: ({ test, change }) =>
					change === "" ? test : test + Marks.becomes + change,
			});
			return agent.ra_erased ? text + Marks.agent.removed : text;
		});
	return [
		...agents,
		...Raw_mixture.print_agents(created, no_counters, true, vocabulary),
	].join(Pp.comma);
}

/** The arrow notation: what is there before, and what is there after. */
function print_sides(vocabulary: vocabulary, rule: LDuvov.rule): string {
	const { signatures, no_counters } = vocabulary;
	const read = counter_reader(signatures, rule.mixture, rule.created);
	const agents = rule.mixture.filter(({ ra_type }) =>
		is_shown(vocabulary, ra_type),
	);
	const left = agents.map((agent) =>
		print_agent(vocabulary, agent, read, {
			state: print_tested_state,
			link: (port) => print_tested_link(signatures, false, port),
			counter: ({ test }) => test,
		}),
	);
	const kept_bond = renumbering(rule);
	const right = agents.map((agent) =>
		agent.ra_erased
			? Marks.agent.absent
			: print_agent(vocabulary, agent, read, {
					state: (state, state_name) =>
						"to" in state ? state_name(state.to) : "",
					link: (port) => {
						const { link, switching } = port;
						if (switching.kind === "Linked") return String(switching.bond);
						if (switching.kind === "Freed") return Marks.link.free;
						return link[0].kind === "Bond"
							? String(kept_bond(link[0].bond))
							: print_tested_link(signatures, false, port);
					},
					counter: ({ change }) => change,
				}),
	);
	const created = Raw_mixture.print_agents(
		rule.created,
		no_counters,
		false,
		vocabulary,
	);
	const nobody = created.map(() => Marks.agent.absent);
	return Pp.words(
		[...left, ...nobody].join(Pp.comma),
		Marks.rule.arrow,
		[...right, ...created].join(Pp.comma),
	);
}

/**
 * Kept bonds and new ones have numbers of their own, and may have the same. Where
 * they stand on one side of an arrow, the kept ones give way.
 */
function renumbering({
	mixture,
	created,
}: LDuvov.rule): (bond: number) => number {
	const taken = new Set<number>();
	let max = LDuvov.max_link_id(mixture);
	for (const { ra_ports } of mixture)
		for (const { switching } of ra_ports)
			if (switching.kind === "Linked") taken.add(switching.bond);
	for (const { sites } of created)
		for (const bond of sites)
			if (bond !== undefined) {
				taken.add(bond);
				max = Math.max(max, bond);
			}
	return (bond) => (taken.has(bond) ? bond + max : bond);
}

// Rules

export const print_expr = (
	names: names,
	expr: LDuvov.alg_expr | LDuvov.bool_expr,
): string =>
	Alg_expr.print(expr, {
		pattern_count: (mixture) =>
			print_rule_mixture(mixture, [], names, false) || Marks.agent.absent,
		token: names.token,
		variable: names.variable,
	});

/** `| 1 atp, 2 adp`; nothing for a rule that changes no token */
export function print_delta_tokens(
	names: names,
	{ delta_tokens }: LDuvov.rule,
): string {
	if (delta_tokens.length === 0) return "";
	const changes = delta_tokens.map(
		([quantity, token]) =>
			`${print_expr(names, Loc.value(quantity))} ${names.token(token)}`,
	);
	return `${Marks.rule.tokens} ${changes.join(Pp.comma)}`;
}

/** `@ 'k' {'u' : 3}` */
export const print_rates = (
	names: names,
	{ rate, unary_rate }: LDuvov.rule,
): string =>
	`${Marks.rule.rate} ${print_rates_one_dir(rate, unary_rate, ([expr]) =>
		print_expr(names, expr),
	)}`;

/** The rates of one direction, without the mark in front. */
export const print_rates_one_dir = <rate>(
	rate: NoInfer<rate>,
	unary_rate: LDuvov.unary_rate<rate> | undefined,
	print: (rate: rate) => string,
): string =>
	print(rate) +
	Pp.option(
		unary_rate,
		({ rate, max_distance }) =>
			Marks.within(
				Marks.unary_rate,
				print(rate) +
					Pp.option(max_distance, print, ` ${Marks.rule.distance} `),
			),
		Pp.space,
	);

/** With its rates (`full`) a rule is always written in the edit notation. */
export function print_rule(
	names: names,
	full: boolean,
	rule: LDuvov.rule,
): string {
	return Pp.words(
		full || rule.edit_style
			? print_rule_mixture(rule.mixture, rule.created, names, false)
			: print_sides(names, rule),
		print_delta_tokens(names, rule),
		full ? print_rates(names, rule) : "",
	);
}
