/** The compiled forms of expressions and rules. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Instantiation from "../site_graphs/instantiation.ts";
import * as Instantiation_codec from "../site_graphs/instantiation_codec.ts";
import * as Matching_agent from "../site_graphs/matching_agent.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Alg_expr from "./alg_expr.ts";
import * as Alg_expr_codec from "./alg_expr_codec.ts";
import * as LDuvov from "./lDuvov.ts";
import * as Transformation from "./transformation.ts";

export type pattern_count = {
	/** As it stands in the model. */
	readonly written: LDuvov.rule_mixture;
	/** Their numbers of instances add up. */
	readonly combinations: readonly (readonly Pattern.id[])[];
};

export const equal_pattern_counts = (
	{ combinations: a }: pattern_count,
	{ combinations: b }: pattern_count,
): boolean =>
	a.length === b.length &&
	a.every(
		(patterns, i) =>
			patterns.length === b[i].length &&
			patterns.every((pattern, j) => pattern === b[i][j]),
	);

export type alg_expr = Alg_expr.t<pattern_count, number>;
export type bool_expr = Alg_expr.bool<pattern_count, number>;

export type elementary_rule = {
	readonly rate: Loc.annoted<alg_expr>;
	/**
	 * The rate where both patterns already lie in one complex, and how many bonds
	 * may be between them.
	 */
	readonly unary_rate:
		| LDuvov.unary_rate<Loc.annoted<alg_expr>, alg_expr>
		| undefined;
	readonly connected_components: readonly Pattern.id[];
	readonly removed: readonly Transformation.t<Matching_agent.t>[];
	readonly inserted: readonly Transformation.t<Matching_agent.t>[];
	readonly delta_tokens: readonly (readonly [
		quantity: Loc.annoted<alg_expr>,
		token: number,
	])[];
	/** The rule of the model text that this one comes from, from 1; 0 for none. */
	readonly syntactic_rule: number;
	/** Made when it is asked for: it is long, and most runs never need it. */
	readonly instantiations: () => Instantiation.event<Matching_agent.t>;
};

/** A piece of a text that is put together while the simulation runs. */
export type print_piece<mix, id> =
	| { readonly kind: "Text_piece"; readonly text: Loc.annoted<string> }
	| {
			readonly kind: "Expr_piece";
			readonly expr: Alg_expr.annoted<mix, id>;
	  };

export type print_expr = readonly print_piece<pattern_count, number>[];

export type din_kind = "ABSOLUTE" | "RELATIVE" | "PROBABILITY";

// The expressions inside

/** Those of a rule but for the maximal distance, which is computed as it stands. */
export const expressions_of_rule = ({
	rate,
	unary_rate,
	delta_tokens,
}: elementary_rule): readonly Loc.annoted<alg_expr>[] => [
	rate,
	...(unary_rate === undefined ? [] : [unary_rate.rate]),
	...delta_tokens.map(([quantity]) => quantity),
];

export type map_expr = (expr: Loc.annoted<alg_expr>) => Loc.annoted<alg_expr>;

/** Changes the same ones; token changes come first and the rate last. */
export function map_expr_rule(
	rule: elementary_rule,
	f: map_expr,
): elementary_rule {
	const delta_tokens = rule.delta_tokens.map(
		([quantity, token]) => [f(quantity), token] as const,
	);
	const unary_rate = rule.unary_rate && {
		...rule.unary_rate,
		rate: f(rule.unary_rate.rate),
	};
	return { ...rule, rate: f(rule.rate), unary_rate, delta_tokens };
}

export const expressions_of_print = (
	pieces: print_expr,
): readonly Loc.annoted<alg_expr>[] =>
	pieces.flatMap((piece) => (piece.kind === "Expr_piece" ? [piece.expr] : []));

export const map_expr_print = <mix, id, new_mix, new_id>(
	pieces: readonly print_piece<mix, id>[],
	f: (expr: Alg_expr.annoted<mix, id>) => Alg_expr.annoted<new_mix, new_id>,
): readonly print_piece<new_mix, new_id>[] =>
	pieces.map((piece) =>
		piece.kind === "Expr_piece" ? { ...piece, expr: f(piece.expr) } : piece,
	);

/** `"snap"`, or `("snap-" . [E] . ".json")` */
export function print_print_expr<mix, id>(
	pieces: readonly print_piece<mix, id>[],
	print_expr: (expr: Alg_expr.t<mix, id>) => string,
): string {
	const texts = pieces.map((piece) =>
		piece.kind === "Text_piece"
			? Marks.within(Marks.text, Loc.value(piece.text))
			: print_expr(Loc.value(piece.expr)),
	);
	return pieces.every(({ kind }) => kind === "Text_piece") && texts.length < 2
		? texts.join("")
		: Marks.within(
				Marks.in_expression,
				texts.join(` ${Marks.between_pieces} `),
			);
}

/** Every pattern that the expression counts, in no particular order. */
export const extract_connected_components = (
	expr: Alg_expr.annoted_either<pattern_count, number>,
): readonly Pattern.id[] =>
	Alg_expr.extract_cc(expr).flatMap(({ combinations }) => combinations.flat());

// JSON. Ranges name their file by its place in a list that stands beside the rules.

const pattern_count = (
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<pattern_count> =>
	JsonUtil.record<pattern_count>("Incorrect number of agents", {
		written: LDuvov.rule_mixture_codec(range),
		combinations: JsonUtil.list(JsonUtil.list(JsonUtil.int)),
	});

export const alg_expr_codec = (
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<alg_expr> =>
	Alg_expr_codec.codec(pattern_count(range), JsonUtil.int, range);

export const bool_expr_codec = (
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<bool_expr> =>
	Alg_expr_codec.bool_codec(pattern_count(range), JsonUtil.int, range);

const expression = "A";

export function print_expr_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<print_expr> {
	const text = Loc.annoted(JsonUtil.string, range);
	const expr = Loc.annoted(alg_expr_codec(range), range);
	return JsonUtil.list({
		to_json: (piece) =>
			piece.kind === "Text_piece"
				? text.to_json(piece.text)
				: Json.object([[expression, expr.to_json(piece.expr)]]),
		of_json: (json) => {
			const inner =
				Json.is_object(json) && json.names.length === 1
					? Json.member(json, expression)
					: undefined;
			try {
				return inner === undefined
					? { kind: "Text_piece", text: text.of_json(json) }
					: { kind: "Expr_piece", expr: expr.of_json(inner) };
			} catch (error) {
				if (!(error instanceof Json.Type_error)) throw error;
				return Json.refuse("Incorrect print expression", inner ?? json);
			}
		},
	});
}

const transformations = JsonUtil.list(Transformation.codec);

/** Members that say nothing are left out. */
export function rule_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<elementary_rule> {
	const plain_expr = alg_expr_codec(range);
	const expr = Loc.annoted(plain_expr, range);
	return JsonUtil.compact_record<elementary_rule>(
		"Not a correct elementary rule",
		["rate", "syntactic_rule", "instantiations"],
		{
			rate: expr,
			unary_rate: LDuvov.unary_rate_codec(
				"Not a correct unary rate",
				expr,
				plain_expr,
			),
			connected_components: JsonUtil.list(JsonUtil.int),
			removed: transformations,
			inserted: transformations,
			delta_tokens: JsonUtil.list(
				JsonUtil.pair(expr, JsonUtil.int, { lab1: "quantity", lab2: "token" }),
			),
			syntactic_rule: JsonUtil.int,
			instantiations: JsonUtil.map(
				Instantiation_codec.tree(Matching_agent.codec).event,
				(instantiations) => instantiations(),
				(event) => () => event,
			),
		},
	);
}
