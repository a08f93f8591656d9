/**
 * The counters of a model as they were declared, and those that the compiler adds
 * to answer "at most" questions.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Signature from "./signature.ts";

/** `undefined` inside: written as unbounded. */
type bound = Loc.annoted<number | undefined>;

/** How the hidden twin of a counter follows it: n, or -n. */
type translate_int = "identity" | "opposite";

type conversion_info = {
	readonly from_sig_name: Loc.annoted<string>;
	readonly convert_value: translate_int;
	readonly convert_delta: translate_int;
};

export type counter_sig = {
	readonly counter_sig_name: Loc.annoted<string>;
	/** `undefined`: no bound was written. */
	readonly counter_sig_min: bound | undefined;
	readonly counter_sig_max: bound | undefined;
	readonly counter_sig_visible:
		| { readonly kind: "From_original_ast" }
		| {
				readonly kind: "From_clte_elimination";
				readonly conversion: conversion_info;
		  };
	readonly counter_sig_default: number;
};

/** By agent type, then by site. */
export type t = (counter_sig | undefined)[][];

/** What agents, sites and counters are called. */
export type vocabulary = {
	readonly signatures: Signature.s;
	readonly counters_info: t;
};

export const translate = (conversion: translate_int, n: number): number =>
	conversion === "identity" ? n : 0 - n;

/** The bounds of the twin, still with the values of the counter that it follows. */
export const translate_bounds = <T>(
	conversion: translate_int,
	[min, max]: readonly [min: T, max: T],
): readonly [min: T, max: T] =>
	conversion === "identity" ? [min, max] : [max, min];

export function get_conversion_info(counter: counter_sig): conversion_info {
	const { counter_sig_visible: origin, counter_sig_name } = counter;
	if (origin.kind === "From_clte_elimination") return origin.conversion;
	const [name, range] = counter_sig_name;
	throw new ExceptionDefn.Internal_Error(
		`Counter '${name}' follows no other counter`,
		range,
	);
}

/** The counters as the signature alone knows them, without their places in a text. */
export const of_signature = (signatures: Signature.s): t =>
	signatures.agents.decls.map(([, sites]) =>
		sites.decls.map(([name, { counter_info }]) =>
			counter_info === undefined
				? undefined
				: of_counter_info(name, counter_info),
		),
	);

function of_counter_info(
	name: string,
	counter: Signature.counter_info,
): counter_sig {
	return {
		counter_sig_name: Loc.annot_with_dummy(name),
		counter_sig_min: Loc.annot_with_dummy(counter.min),
		counter_sig_max: Loc.annot_with_dummy(counter.max),
		counter_sig_visible: Signature.is_inverted_counter(name)
			? {
					kind: "From_clte_elimination",
					conversion: {
						from_sig_name: Loc.annot_with_dummy(
							Signature.followed_counter_name(name),
						),
						convert_value: "opposite",
						convert_delta: "opposite",
					},
				}
			: { kind: "From_original_ast" },
		counter_sig_default: counter.default,
	};
}

/** What the table says or, where it says nothing, the signature. */
export function get_counter_sig(
	{ signatures, counters_info }: vocabulary,
	agent: number,
	site: number,
): counter_sig {
	const declared = counters_info[agent]?.[site];
	if (declared !== undefined) return declared;
	const name = Signature.print_site(signatures, agent, site);
	const info = Signature.site_has_counter(
		Signature.get(signatures, agent),
		site,
	);
	if (info !== undefined) return of_counter_info(name, info);
	throw new ExceptionDefn.Internal_Error(
		`Site '${name}' of agent '${Signature.print_agent(signatures, agent)}' is no counter`,
	);
}

/** The value of a counter whose chain has one agent; 0 where no minimum is known. */
export const get_minimum = (
	vocabulary: vocabulary,
	agent: number,
	site: number,
): number => get_counter_sig(vocabulary, agent, site).counter_sig_min?.[0] ?? 0;

// Text

/**
 * `A(c{=0:2/+=5}) B()`, without the hidden twins; with `no_counters`, the hidden
 * agent and no counter at all.
 */
export function print_duvov(
	no_counters: boolean,
	{ signatures, counters_info }: vocabulary,
): string {
	const agents: string[] = [];
	counters_info.forEach((sites, agent) => {
		if (!no_counters && Signature.is_counter_agent(signatures, agent)) return;
		const printed = sites.flatMap((counter, site) =>
			counter === undefined ||
			counter.counter_sig_visible.kind !== "From_original_ast" ||
			no_counters ||
			!Signature.site_is_counter(signatures, agent, site)
				? []
				: [
						Signature.print_site(signatures, agent, site) +
							print_counter_sig(counter),
					],
		);
		agents.push(
			Signature.print_agent(signatures, agent) +
				Marks.within(Marks.sites, printed.join(Pp.comma)),
		);
	});
	return agents.join(Pp.space);
}

/** `{=0:2/+=5}`; a bound that was not written is not printed. */
const print_counter_sig = (counter: counter_sig): string =>
	Marks.within(
		Marks.in_state,
		print_bound(Signature.print_min, counter.counter_sig_min) +
			Marks.counter.default +
			counter.counter_sig_default +
			print_bound(Signature.print_max, counter.counter_sig_max),
	);

const print_bound = (
	print: (value: number | undefined) => string,
	bound: bound | undefined,
): string => (bound === undefined ? "" : print(Loc.value(bound)));

// JSON

const not_conversion_info = JsonUtil.exn_msg_cant_import_from_json(
	"conversion information of a counter",
);

const conversion = JsonUtil.enumeration<translate_int>(not_conversion_info, {
	identity: "identity",
	opposite: "opposite",
});

/** Ranges name their file by its number in the table, as `Loc.compact` says. */
export function codec(
	table?: Loc.file_table,
	names?: readonly string[],
): JsonUtil.codec<t> {
	const range = Loc.compact(table, names);
	const name = Loc.annoted(JsonUtil.string, range);
	const bound = JsonUtil.option(
		Loc.annoted(JsonUtil.option(JsonUtil.int), range),
	);
	const counter = JsonUtil.record<counter_sig>(not_conversion_info, {
		counter_sig_name: name,
		counter_sig_min: bound,
		counter_sig_max: bound,
		counter_sig_visible: origin(
			JsonUtil.record<conversion_info>(not_conversion_info, {
				from_sig_name: name,
				convert_value: conversion,
				convert_delta: conversion,
			}),
		),
		counter_sig_default: JsonUtil.int,
	});
	return JsonUtil.map(
		JsonUtil.list(
			JsonUtil.list(
				JsonUtil.option(JsonUtil.refused_whole(not_conversion_info, counter)),
			),
		),
		(counters) => counters,
		(counters) => counters.map((sites) => [...sites]),
	);
}

/** An object whose one member tells where the counter comes from. */
const origin = (
	conversion_info: JsonUtil.codec<conversion_info>,
): JsonUtil.codec<counter_sig["counter_sig_visible"]> => ({
	to_json: (value) =>
		Json.object([
			value.kind === "From_original_ast"
				? ["from_original_ast", null]
				: ["from_clte_elimination", conversion_info.to_json(value.conversion)],
		]),
	of_json: (json) => {
		if (Json.is_object(json) && json.names.length === 1) {
			const [[name, value]] = Json.members(json);
			if (name === "from_original_ast" && value === null)
				return { kind: "From_original_ast" };
			if (name === "from_clte_elimination")
				return {
					kind: "From_clte_elimination",
					conversion: conversion_info.of_json(value),
				};
		}
		return Json.refuse(not_conversion_info, json);
	},
});
