/**
 * Patterns and the graph in which they are found, as text. Counters are shown by
 * their values in place of the chains behind them, unless `no_counters` asks to see
 * the chains.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Operator from "../dataStructures/operator.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Renaming from "../dataStructures/renaming.ts";
import * as Agent from "./agent.ts";
import * as Counters_info from "./counters_info.ts";
import * as Navigation from "./navigation.ts";
import * as Pattern from "./pattern.ts";
import * as Pattern_env from "./pattern_env.ts";
import * as Signature from "./signature.ts";

// Counters

type end = { readonly node: number; readonly site: number };

/**
 * Follows a chain from the site by which its first agent hangs on the counter.
 * A chain that does not end free stands for "at least" its value.
 */
function counter_value(
	signatures: Signature.s,
	minimum: number,
	{ nodes }: Pattern.cc,
	{ node, site }: end,
): { readonly value: number; readonly ends_free: boolean } {
	const [before, after] = Signature.get_counter_agent_info(signatures).ports;
	Failure.assert(site === before, "A chain is followed from its beginning");
	let end: Pattern.site["link"] | undefined;
	const units = Signature.chain(node, (unit) => {
		end = nodes.get(unit)?.[after].link;
		return end?.kind === "Bound" ? end.node : undefined;
	});
	if (end === undefined)
		throw new Failure.Failure("The chain of a counter has pending bonds");
	return { value: minimum + units.length - 1, ends_free: end.kind === "Free" };
}

// Patterns

/** The pattern as model text, on request with the numbers of its nodes. */
export const print_cc = (
	pattern: Pattern.cc,
	vocabulary: Counters_info.vocabulary,
	no_counters: boolean,
	with_ids = false,
): string =>
	print_agents(vocabulary, pattern, no_counters, {
		separator: Pp.comma,
		free: Marks.within(Marks.in_link, Marks.link.free),
		agent: (agent) => Agent.print(agent, vocabulary.signatures, with_ids),
		counter: (value, ends_free) =>
			(ends_free ? Marks.counter.equal : Marks.counter.at_least) + value,
	});

/** A shorter text, for a pattern that leaves nothing open: free sites are just named. */
export const print_cc_as_id = (
	pattern: Pattern.cc,
	vocabulary: Counters_info.vocabulary,
): string =>
	print_agents(vocabulary, pattern, false, {
		separator: Marks.separator,
		free: "",
		agent: (agent) => Agent.print(agent, vocabulary.signatures, false),
		counter: (value, ends_free) => {
			if (ends_free) return Marks.counter.equal + value;
			throw new Failure.Failure("Bonds of a counter should not be open");
		},
	});

type texts = {
	readonly separator: string;
	readonly free: string;
	readonly agent: (agent: Agent.t) => string;
	readonly counter: (value: number, ends_free: boolean) => string;
};

function print_agents(
	vocabulary: Counters_info.vocabulary,
	pattern: Pattern.cc,
	no_counters: boolean,
	texts: texts,
): string {
	const { signatures } = vocabulary;
	const bonds = new Map<string, number>();
	const bond = (here: end, there: end): number => {
		const known = bonds.get(`${there.node} ${there.site}`);
		if (known !== undefined) return known;
		bonds.set(`${here.node} ${here.site}`, bonds.size + 1);
		return bonds.size;
	};
	const hidden = (type: number): boolean =>
		!no_counters && Signature.is_counter_agent(signatures, type);

	const print_counter = (type: number, site: number, first: end): string => {
		const { counter_sig_name, counter_sig_visible } =
			Counters_info.get_counter_sig(vocabulary, type, site);
		const minimum = Counters_info.get_minimum(vocabulary, type, site);
		const { value, ends_free } = counter_value(
			signatures,
			minimum,
			pattern,
			first,
		);
		if (counter_sig_visible.kind === "From_original_ast")
			return (
				counter_sig_name[0] +
				Marks.within(Marks.in_state, texts.counter(value, ends_free))
			);
		// The hidden twin of a counter is there to answer "at most".
		const { from_sig_name, convert_value } = counter_sig_visible.conversion;
		const most = Counters_info.translate(convert_value, value);
		return (
			from_sig_name[0] +
			Marks.within(Marks.in_state, Marks.counter.at_most + most)
		);
	};
	const print_site = (agent: Agent.t, site: number): string => {
		const { link, state } = Pattern.sites_of(pattern, agent.id)[site];
		if (link.kind === "Bound" && hidden(Pattern.find_ty(pattern, link.node)))
			return print_counter(agent.type, site, link);
		return (
			(state === undefined
				? Agent.print_site(agent, signatures, site)
				: Agent.print_internal(agent, signatures, site, state)) +
			(link.kind === "Free" ? texts.free : "") +
			(link.kind === "Bound"
				? Marks.within(
						Marks.in_link,
						String(bond({ node: agent.id, site }, link)),
					)
				: "")
		);
	};
	return [...pattern.types]
		.sort(([a], [b]) => a - b)
		.filter(([, type]) => !hidden(type))
		.map(([id, type]) => {
			const agent = { id, type };
			const sites = Pattern.sites_of(pattern, id).flatMap(
				({ link, state }, site) =>
					link.kind === "Unspecified" && state === undefined
						? []
						: [print_site(agent, site)],
			);
			return (
				texts.agent(agent) +
				Marks.within(Marks.sites, sites.join(texts.separator))
			);
		})
		.join(texts.separator);
}

// The environment

/** The stored pattern; only its number where there is no environment to ask. */
export function print(
	env: Pattern_env.t | undefined,
	id: Pattern.id,
	no_counters: boolean,
	with_id = false,
): string {
	if (env === undefined) return String(id);
	const { content } = Pattern_env.get(env, id);
	return (
		(with_id ? Agent.print_id(id) : "") +
		print_cc(content, env, no_counters, with_id)
	);
}

/** Each pattern on a line, followed by the walks that lead on from it. */
export const print_env = (env: Pattern_env.t, no_counters = false): string =>
	env.dag
		.map(({ content, roots, deps, sons }, id) => {
			const readers =
				roots === undefined
					? ""
					: ` <- ${deps.map(Operator.print_rev_dep).join(Pp.comma)}`;
			const type_of = (node: number) => Pattern.find_ty(content, node);
			const walks = sons.map(
				({ nav, dst, inj }) =>
					`${Pp.line_break}  ${Navigation.print(nav, env.signatures, type_of)}` +
					` (${Renaming.print(inj)}) -> ${dst}`,
			);
			return print(env, id, no_counters, true) + readers + walks.join("");
		})
		.join(Pp.line_break);
