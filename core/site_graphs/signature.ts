/**
 * The declared vocabulary of a model: agent types, their sites, the states and
 * partners that a site may have, and the bounds of counters. Everything is
 * numbered in the order of its declaration.
 *
 * Counters are chains of a hidden agent type, with a site towards the counted
 * site (before) and one towards the next agent of the chain (after). One agent
 * stands for the minimum, each further one for 1 more.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import * as Pp from "../dataStructures/pp.ts";

export type counter_info = {
	/** `undefined`: unbounded. */
	readonly min: number | undefined;
	readonly max: number | undefined;
	readonly default: number;
};

/** A site of an agent type. */
export type place = readonly [agent: number, site: number];

export type site_sig = {
	readonly internal_state: NamedDecls.t<undefined>;
	/** The sites that it may be bound to, in their order; `undefined`: any site. */
	readonly links: readonly place[] | undefined;
	readonly counter_info: counter_info | undefined;
};

/** The sites of one agent type. */
export type t = NamedDecls.t<site_sig>;

export type counter_agent_info = {
	readonly id: number;
	readonly arity: 2;
	readonly ports: readonly [before: number, after: number];
};

/** All agent types. */
export type s = {
	readonly agents: NamedDecls.t<t>;
	readonly counter_agent_info: counter_agent_info | undefined;
};

// Names that no model text can declare

/** The hidden agent type; the sites before and after it are the two named below. */
export const counter_agent_name = "counter unit";
export const counter_agent_ports = ["a", "b"] as const;

const inverted_counter_suffix = " opposite";

/** The name of the hidden twin that follows a counter in the opposite direction. */
export const inverted_counter_name = (counter_name: string): string =>
	counter_name + inverted_counter_suffix;

export const is_inverted_counter = (site_name: string): boolean =>
	site_name.endsWith(inverted_counter_suffix);

/** The counter that a hidden twin of this name follows. */
export const followed_counter_name = (site_name: string): string =>
	site_name.slice(0, -inverted_counter_suffix.length);

/** A model has counters when the counter agent is among its declarations. */
export function create(agents: NamedDecls.t<t>): s {
	const id = agents.finder.get(counter_agent_name);
	if (id === undefined) return { agents, counter_agent_info: undefined };
	const sites = NamedDecls.elt_val(agents, id);
	const [before, after] = counter_agent_ports.map((port) =>
		num_of_site(sites, undefined, Loc.annot_with_dummy(port)),
	);
	return {
		agents,
		counter_agent_info: { id, arity: 2, ports: [before, after] },
	};
}

// One agent type

export const num_of_site = (
	sites: t,
	agent_name: string | undefined,
	site_name: Loc.annoted<string>,
): number =>
	NamedDecls.elt_id(
		sites,
		site_name,
		agent_name === undefined
			? "site name"
			: `site name of agent '${agent_name}'`,
	);

export const site_of_num = (sites: t, site: number): string =>
	NamedDecls.elt_name(sites, site);

export const fold = <Acc>(
	sites: t,
	start: Acc,
	f: (acc: Acc, site: number, declaration: site_sig) => Acc,
): Acc =>
	sites.decls.reduce(
		(acc, [, declaration], site) => f(acc, site, declaration),
		start,
	);

export function num_of_internal_state(
	sites: t,
	site: number,
	state_name: Loc.annoted<string>,
): number {
	const declaration = sites.decls[site];
	if (declaration === undefined)
		throw new Failure.Not_found(`There is no site ${site}`);
	const [site_name, { internal_state }] = declaration;
	return NamedDecls.elt_id(
		internal_state,
		state_name,
		`internal state of site '${site_name}'`,
	);
}

export const site_has_counter = (
	sites: t,
	site: number,
): counter_info | undefined => NamedDecls.elt_val(sites, site).counter_info;

export const has_counter = (sites: t): boolean =>
	sites.decls.some(([, { counter_info }]) => counter_info !== undefined);

// All agent types

export const size = (signatures: s): number =>
	NamedDecls.size(signatures.agents);

export const get = (signatures: s, agent: number): t =>
	NamedDecls.elt_val(signatures.agents, agent);

export const arity = (signatures: s, agent: number): number =>
	get(signatures, agent).decls.length;

export const num_of_agent = (
	signatures: s,
	name: Loc.annoted<string>,
): number => NamedDecls.elt_id(signatures.agents, name, "agent name");

export const id_of_site = (
	signatures: s,
	agent_name: Loc.annoted<string>,
	site_name: Loc.annoted<string>,
): number =>
	num_of_site(
		get(signatures, num_of_agent(signatures, agent_name)),
		Loc.value(agent_name),
		site_name,
	);

const site_sig = (
	signatures: s,
	agent: number,
	site: number,
): site_sig | undefined => signatures.agents.decls[agent]?.[1].decls[site]?.[1];

export function internal_states_number(
	signatures: s,
	agent: number,
	site: number,
): number {
	const declaration = site_sig(signatures, agent, site);
	if (declaration === undefined)
		throw new Failure.Not_found(`Agent type ${agent} has no site ${site}`);
	return NamedDecls.size(declaration.internal_state);
}

/** The first declared state; nothing for a site without states. */
export function default_internal_state(
	signatures: s,
	agent: number,
	site: number,
): number | undefined {
	const declaration = site_sig(signatures, agent, site);
	if (declaration === undefined)
		throw new Failure.Invalid_argument(
			"Signature.default_internal_state: there is no such site",
		);
	return NamedDecls.size(declaration.internal_state) === 0 ? undefined : 0;
}

/** Whether the signature lets the two sites be bound; the order does not matter. */
export function allowed_link(
	signatures: s,
	agent1: number,
	site1: number,
	agent2: number,
	site2: number,
): boolean {
	const first = site_sig(signatures, agent1, site1);
	const second = site_sig(signatures, agent2, site2);
	if (first === undefined || second === undefined)
		throw new Failure.Invalid_argument(
			"Signature.allowed_link: there is no such site",
		);
	return (
		first.links === undefined ||
		first.links.some(([agent, site]) => agent === agent2 && site === site2)
	);
}

// Counters

export const is_counter_agent = (signatures: s, agent: number): boolean =>
	signatures.counter_agent_info?.id === agent;

export const ports_if_counter_agent = (
	signatures: s,
	agent: number,
): readonly [before: number, after: number] | undefined =>
	is_counter_agent(signatures, agent)
		? signatures.counter_agent_info?.ports
		: undefined;

export const site_is_counter = (
	signatures: s,
	agent: number,
	site: number,
): boolean => site_has_counter(get(signatures, agent), site) !== undefined;

/** The site of the hidden twin of a counter, if it has one. */
export function inverted_counter(
	signatures: s,
	agent: number,
	site: number,
): number | undefined {
	const sites = get(signatures, agent);
	return sites.finder.get(inverted_counter_name(site_of_num(sites, site)));
}

export function get_counter_agent_info(signatures: s): counter_agent_info {
	if (signatures.counter_agent_info === undefined)
		throw new ExceptionDefn.Internal_Error("The model has no counters");
	return signatures.counter_agent_info;
}

/** The agents behind a counter; `next` finds the one that hangs on an agent. */
export function chain<unit>(
	first: unit | undefined,
	next: (unit: unit) => unit | undefined,
): readonly unit[] {
	const units: unit[] = [];
	for (let unit = first; unit !== undefined; unit = next(unit))
		units.push(unit);
	return units;
}

// Text

export const print_agent = (signatures: s, agent: number): string =>
	NamedDecls.elt_name(signatures.agents, agent);

export const print_site = (
	signatures: s,
	agent: number,
	site: number,
): string => site_of_num(get(signatures, agent), site);

export const print_internal_state = (
	signatures: s,
	agent: number,
	site: number,
	state: number,
): string =>
	NamedDecls.elt_name(
		NamedDecls.elt_val(get(signatures, agent), site).internal_state,
		state,
	);

/** `x{u}`, or `x` where no state is given */
export const print_site_internal_state = (
	signatures: s,
	agent: number,
	site: number,
	state: number | undefined,
): string =>
	print_site(signatures, agent, site) +
	Pp.option(state, (id) =>
		Marks.within(
			Marks.in_state,
			print_internal_state(signatures, agent, site, id),
		),
	);

/** `y.B`: a site of any agent of this type */
export const print_binding_type = (
	signatures: s,
	agent: number,
	site: number,
): string =>
	print_site(signatures, agent, site) +
	Marks.link.of +
	print_agent(signatures, agent);

export const print_counter = (
	signatures: s,
	agent: number,
	site: number,
): string => print_counter_info(site_has_counter(get(signatures, agent), site));

/** `{=0/+=5}` where the counter starts at its minimum, else `{=0:2/+=5}` */
export function print_counter_info(counter: counter_info | undefined): string {
	if (counter === undefined) return "";
	const { min, max } = counter;
	const starts_at_min = max !== undefined && min === counter.default;
	return Marks.within(
		Marks.in_state,
		print_min(min) +
			(starts_at_min ? "" : Marks.counter.default + counter.default) +
			print_max(max),
	);
}

export const print_min = (min: number | undefined): string =>
	Marks.counter.equal + (min ?? Marks.counter.no_minimum);

export const print_max = (max: number | undefined): string =>
	Marks.becomes +
	(max === undefined ? Marks.counter.no_maximum : Marks.counter.change + max);

/** The states that a site may take, and the sites that it may be bound to. */
export type choices = {
	readonly states: readonly number[];
	readonly partners: readonly place[];
};

/**
 * The declarations of the agents, one a line: `%agent: A(x{u p}[y.B], c{=0/+=5})`. The
 * agents and sites behind counters are hidden, unless `no_counters` asks to see them as
 * if they were any others.
 */
export function print_declarations(
	signatures: s,
	no_counters: boolean,
	choices: (agent: number, site: number) => choices,
): string {
	const print_declared = (agent: number, site: number): string => {
		const name = print_site(signatures, agent, site);
		if (!no_counters && site_is_counter(signatures, agent, site))
			return name + print_counter(signatures, agent, site);
		const { states, partners } = choices(agent, site);
		const state_names = states.map((state) =>
			print_internal_state(signatures, agent, site, state),
		);
		const partner_names = partners.map((partner) =>
			print_binding_type(signatures, ...partner),
		);
		return (
			name +
			Marks.within_unless_empty(Marks.in_state, state_names.join(Pp.space)) +
			Marks.within_unless_empty(Marks.in_link, partner_names.join(Pp.space))
		);
	};
	return signatures.agents.decls
		.flatMap(([agent_name, sites], agent) => {
			if (!no_counters && is_counter_agent(signatures, agent)) return [];
			const printed = sites.decls.flatMap(([site_name], site) =>
				!no_counters && is_inverted_counter(site_name)
					? []
					: [print_declared(agent, site)],
			);
			return (
				`${Marks.statement.agent} ${agent_name}` +
				Marks.within(Marks.sites, printed.join(Pp.comma))
			);
		})
		.join(Pp.line_break);
}

/** The declarations as they were written. */
export const print = (signatures: s): string =>
	print_declarations(signatures, false, (agent, site) => {
		const { internal_state, links } = NamedDecls.elt_val(
			get(signatures, agent),
			site,
		);
		return { states: [...internal_state.decls.keys()], partners: links ?? [] };
	});

// JSON

const not_a_signature = JsonUtil.exn_msg_cant_import_from_json("signature");

/** Older files hold the words "true" and "false". */
const allowed: JsonUtil.codec<boolean> = {
	to_json: JsonUtil.bool.to_json,
	of_json: (json) =>
		(typeof json === "string" ? JsonUtil.bool_word : JsonUtil.bool).of_json(
			json,
		),
};

/**
 * In files, the bonds of a site are truth values: for its own agent type and each
 * later one, a row with one for each site. Bonds to earlier types stand there.
 */
type written_site = Omit<site_sig, "links"> & {
	readonly links: readonly (readonly boolean[])[] | undefined;
};

type written = NamedDecls.t<NamedDecls.t<written_site>>;

const with_links = <A extends object, B>(
	agents: NamedDecls.t<NamedDecls.t<A>>,
	links: (declared: A, agent: number, site: number) => B,
): NamedDecls.t<NamedDecls.t<Omit<A, "links"> & { readonly links: B }>> => ({
	finder: agents.finder,
	decls: agents.decls.map(([agent_name, { finder, decls }], agent) => [
		agent_name,
		{
			finder,
			decls: decls.map(([name, declared], site) => [
				name,
				{ ...declared, links: links(declared, agent, site) },
			]),
		},
	]),
});

const to_written = ({ agents }: s): written =>
	with_links(agents, ({ links }, agent) => {
		if (links === undefined) return undefined;
		const rows = agents.decls
			.slice(agent)
			.map(([, sites]) => sites.decls.map(() => false));
		for (const [partner, site] of links)
			if (partner >= agent) rows[partner - agent][site] = true;
		return rows;
	});

function of_written(agents: written): s {
	const found = agents.decls.map(([, sites]) =>
		sites.decls.map((): place[] => []),
	);
	agents.decls.forEach(([, sites], agent) => {
		sites.decls.forEach(([, { links = [] }], site) => {
			links.forEach((row, later) => {
				row.forEach((is_allowed, end) => {
					if (!is_allowed) return;
					found[agent][site].push([agent + later, end]);
					if (later > 0) found[agent + later][end].push([agent, site]);
				});
			});
		});
	});
	return create(
		with_links(agents, ({ links }, agent, site) =>
			links === undefined ? undefined : found[agent][site],
		),
	);
}

const site_codec = JsonUtil.record<written_site>(not_a_signature, {
	internal_state: NamedDecls.codec(JsonUtil.unit),
	links: JsonUtil.option(JsonUtil.list(JsonUtil.list(allowed))),
	counter_info: JsonUtil.option(
		JsonUtil.record<counter_info>(not_a_signature, {
			min: JsonUtil.option(JsonUtil.int),
			max: JsonUtil.option(JsonUtil.int),
			default: JsonUtil.int,
		}),
	),
});

export const codec: JsonUtil.codec<s> = JsonUtil.map(
	NamedDecls.codec(NamedDecls.codec(site_codec)),
	to_written,
	of_written,
);
