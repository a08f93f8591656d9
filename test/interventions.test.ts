/*
 * Builds one intervention with twelve kinds of effect and sends it through its JSON codec, through
 * the functions that visit and replace its expressions, and through the one that collects its
 * patterns. The counts in it bear the numbers 1 to 14, each once and each on the source line of
 * the same number, so an expression that is skipped, doubled or swapped shows in a list of
 * numbers. Patterns that belong to effects themselves, outside expressions, are numbered from 100
 * on. Broken JSON is made by changing the members of the good one.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import type * as Matching_agent from "../core/site_graphs/matching_agent.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import * as Interventions from "../core/terms/interventions.ts";
import type * as LDuvov from "../core/terms/lDuvov.ts";
import * as Primitives from "../core/terms/primitives.ts";

/** The count of one pattern, standing in the line of its number. */
const count = (pattern: number): Loc.annoted<Primitives.alg_expr> => [
	{
		kind: "Pattern_count",
		mix: { written: [], combinations: [[pattern]] },
	},
	{ file: "f", from: { line: pattern, chr: 0 }, to: { line: pattern, chr: 1 } },
];
/**
 * Only the left side holds a pattern, so extracting the patterns of a condition gives one number,
 * such as 14 for the repeat condition.
 */
const more_than = (pattern: number): Loc.annoted<Primitives.bool_expr> =>
	Loc.annot_with_dummy({
		kind: "Compare",
		op: "GREATER",
		left: count(pattern),
		right: Loc.annot_with_dummy({ kind: "Const", value: Nbr.one }),
	});
const named_by = (pattern: number): Primitives.print_expr => [
	{ kind: "Text_piece", text: Loc.annot_with_dummy("file-") },
	{ kind: "Expr_piece", expr: count(pattern) },
];

const agent: Matching_agent.t = {
	kind: "Existing",
	agent: { id: 0, type: 0 },
	component: 0,
};
const tests = [[{ kind: "AgentPresent" as const, agent }]];

/**
 * Each part that a rule can lack is undefined or an empty list here, which leaves three members to
 * be written.
 */
const smallest: Primitives.elementary_rule = {
	rate: count(3),
	unary_rate: undefined,
	connected_components: [],
	removed: [],
	inserted: [],
	delta_tokens: [],
	syntactic_rule: 1,
	// This is a function, so a rule that was read holds another function object than the one
	// written. The equality tester below compares what the two return.
	instantiations: () => ({
		tests: [],
		actions: [],
		side_effects_src: [],
		side_effects_dst: [],
		connectivity_tests: [],
	}),
};
/**
 * Adds the expressions 3, 4 and 5 to the run of numbers, as rate, unary rate and token change, and
 * the patterns 100 and 101.
 */
const rule: Primitives.elementary_rule = {
	...smallest,
	unary_rate: {
		rate: count(4),
		max_distance: { kind: "Const", value: Nbr.I(7) },
	},
	connected_components: [100, 101],
	removed: [{ kind: "Agent", agent }],
	delta_tokens: [[count(5), 0]],
};

const written: LDuvov.rule = {
	mixture: [],
	created: [],
	delta_tokens: [],
	rate: Alg_expr.int(0),
	unary_rate: undefined,
	edit_style: true,
};

const intervention: Interventions.perturbation = {
	alarm: Nbr.F(5),
	condition: more_than(1),
	effect: [
		{ kind: "Iter_rule", times: count(2), written, readings: [rule] },
		{ kind: "Plot_entry" },
		{ kind: "Update", variable: 0, value: count(6) },
		{ kind: "Snapshot", raw: true, file: named_by(7) },
		{ kind: "Stop", file: [] },
		{ kind: "Cflow_on", name: "story", patterns: [102], tests },
		{ kind: "Flux_on", din_kind: "PROBABILITY", file: named_by(8) },
		{ kind: "Flux_off", file: named_by(9) },
		{ kind: "Cflow_off", name: undefined, patterns: [103] },
		{ kind: "Print", file: named_by(11), text: named_by(10) },
		{ kind: "Species_on", file: named_by(12), patterns: [104], tests },
		{ kind: "Species_off", file: named_by(13) },
	],
	repeat: more_than(14),
	needs_backtrack: true,
};

/**
 * The file "f" has number 1 in the map and stands at index 1 of the list, so writing and reading
 * agree on it. The counts all lie in this file.
 */
const range = Loc.compact(new Map([["f", 1]]), ["", "f"]);
const codec = Interventions.perturbation_codec(range);
const rule_codec = Primitives.rule_codec(range);

/** The events of rules are equal if they tell the same when they are asked. */
expect.addEqualityTesters([
	function (a, b) {
		// Returning undefined leaves the pair to the usual comparison; false would make two equal
		// values of another kind differ.
		if (typeof a !== "function" || typeof b !== "function") return undefined;
		return this.equals(a(), b());
	},
]);

test("every effect of an intervention passes through JSON", () => {
	// The first trip goes through text, the second stops at the JSON value and covers an
	// intervention without an alarm or effects.
	const text = JsonUtil.string_of_write(intervention, codec);
	expect(JsonUtil.read_of_string(text, codec)).toEqual(intervention);
	const idle = { ...intervention, alarm: undefined, effect: [] };
	expect(codec.of_json(codec.to_json(idle))).toEqual(idle);
});

test("a rule is written without what it does not have", () => {
	const json = rule_codec.to_json(smallest) as Json.members;
	expect(json.names).toEqual(["rate", "syntactic_rule", "instantiations"]);
	expect(rule_codec.of_json(json)).toEqual(smallest);
	// The first member is "rate", as the names above show, so the slice takes away something that
	// a rule must have.
	expect(() =>
		rule_codec.of_json(Json.object(Json.members(json).slice(1))),
	).toThrow("Not a correct elementary rule");
});

// Each row holds a piece of the expected error message and a change to the good members: one too
// many, the first one left out, a string in place of a boolean, and an argument given to an effect
// that has none.
test.each<[string, (members: readonly Json.member[]) => Json.member[]]>([
	["Invalid perturbation", (members) => [...members, ["sixth", 0]]],
	["Invalid perturbation", (members) => members.slice(1)],
	[
		"boolean",
		(members) => [...members.slice(0, 4), ["needs_backtrack", "true"]],
	],
	[
		"Invalid modification",
		(members) =>
			members.map(([name, value]) => [
				name,
				name === "effect" ? [["Plot_entry", 1]] : value,
			]),
	],
])("%s: %#", (message, change) => {
	const members = Json.members(codec.to_json(intervention) as Json.members);
	expect(() => codec.of_json(Json.object(change(members)))).toThrow(message);
});

const one_to_fourteen = Array.from({ length: 14 }, (_, i) => i + 1);

test("all expressions of an intervention are visited and changed", () => {
	const visited = Interventions.expressions_of_perturbation(intervention);
	// The order counts here: the condition comes first, the effects follow, and the repeat
	// condition is last. Print has 10 in its text and 11 in its file name, so its text must be
	// visited before its file.
	expect(visited.flatMap(Primitives.extract_connected_components)).toEqual(
		one_to_fourteen,
	);
	const lines: number[] = [];
	// The first function gets the algebraic expressions, the second the conditions. As the second
	// returns its argument as it is, the counts 1 and 14 inside the conditions are neither
	// reported nor changed.
	const changed = Interventions.map_expr_perturbation(
		intervention,
		([, range]) => {
			lines.push(range.from.line);
			return count(range.from.line + 50);
		},
		(condition) => condition,
	);
	// Sorted, because only the set of visited expressions matters here, not the order in which
	// they are replaced.
	expect(lines.toSorted((a, b) => a - b)).toEqual(one_to_fourteen.slice(1, -1));
	// The two ends are the untouched conditions. Between them each count has moved by 50, so 2 has
	// become 52 and 13 has become 63, still in the order of visiting.
	expect(
		Interventions.expressions_of_perturbation(changed)
			.slice(1, -1)
			.flatMap(Primitives.extract_connected_components),
	).toEqual(one_to_fourteen.slice(1, -1).map((pattern) => pattern + 50));
});

test("the patterns that effects need are those in expressions and their own", () => {
	const needed = intervention.effect.flatMap(
		Interventions.extract_connected_components_m,
	);
	// The rule brings 100 and 101, Cflow_on 102, Cflow_off 103 and Species_on 104. Each number
	// must come exactly once, since sorting keeps duplicates.
	expect(needed.toSorted((a, b) => a - b)).toEqual([
		...one_to_fourteen.slice(1, -1),
		...[100, 101, 102, 103, 104],
	]);
});
