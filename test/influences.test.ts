/** Which rules make or end instances of what, and what lies around one of them. */
import { expect, test } from "vitest";
import type * as Analyser_requests from "../core/api/analyser_requests.ts";
import * as Public_data from "../core/api/public_data.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import * as All_states from "./all_states.ts";
import { analyser } from "./analyser.ts";
import { small_models } from "./small_models.ts";

const accuracies = ["low", "medium", "high", "full"] as const;

type accuracy = (typeof accuracies)[number];

/** Each influence as `bind + test 0,0`, with the labels of both agents, `~0` for a lost partner. */
function print(map: Public_data.influence_map): readonly string[] {
	const name = ({ kind, id }: Public_data.short_node): string => {
		// Rules and variables are numbered apart, so one id may belong to a rule and to a
		// variable; the kind has to match first.
		for (const node of map.nodes) {
			if (node.kind !== kind) continue;
			const { rule_id, label } =
				node.kind === "rule" ? node.rule : node.variable;
			if (rule_id === id) return label;
		}
		return "?";
	};
	// In `kill - bind 0,1`, the B that kill removes as its agent 0 is agent 1 of bind. In `kill +
	// bind ~0,0`, the partner that this B leaves behind is agent 0 of bind.
	const place = ({ kind, agent }: Public_data.location) =>
		kind === "Direct" ? String(agent) : `~${agent}`;
	const half = (sign: string, influences: Public_data.influences) =>
		influences.flatMap(({ key: source, value }) =>
			value.map(({ key: target, value: pairs }) =>
				[
					name(source),
					sign,
					name(target),
					...pairs.map((pair) => pair.map(place).join()),
				].join(" "),
			),
		);
	return [...half("+", map.wakeup), ...half("-", map.inhibition)];
}

const whole_map = (
	results: Analyser_requests.results,
	accuracy: accuracy,
): Public_data.influence_map =>
	JsonUtil.read_of_string(
		results.get_influence_map_raw(accuracy),
		Public_data.whole_influence_map(Public_data.influences),
	).map;

const binding = `
	%agent: A(x, s{u p})
	%agent: B(x)
	'bind' A(x[./1]), B(x[./1]) @ 1
	'test' A(x[_], s{u/p}) @ 1
	'kill' B()- @ 1
	%init: 1 A(), B()`;

/**
 * dock takes S in u, and leave lets it go in p. Low accuracy does not use that and tells six
 * influences; from medium on, `dock + leave`, both hindrances and the pair 1,1 of `leave + dock`
 * are gone.
 */
const catalyst = `
	%agent: K(s)
	%agent: S(k, x{u p})
	'dock' K(s[./1]), S(k[./1], x{u}) @ 1
	'modify' K(s[1]), S(k[1], x{u/p}) @ 1
	'leave' K(s[1/.]), S(k[1/.], x{p}) @ 1
	%init: 1 K(), S()`;

/**
 * 'x' fires while y is still u, so it never completes 'both'; only high and full accuracy know
 * that. 'twice' is a calculation and not a bare pattern, and no influence on it is expected.
 */
const in_turn = `
	%agent: A(x{u p}, y{u p})
	'x' A(x{u/p}) @ 1
	'y' A(x{p}, y{u/p}) @ 1
	%obs: 'both' |A(x{p}, y{p})|
	%var: 'twice' 2 * |A(x{p})|
	%init: 1 A()`;

test("higher accuracy leaves out what can't happen, and nothing else", () => {
	// Each case names the accuracies that must give exactly this list, in this order: first what
	// helps, then what hinders.
	const cases: readonly (readonly [
		model: string,
		accuracies: readonly accuracy[],
		influences: readonly string[],
	])[] = [
		[
			binding,
			accuracies,
			[
				"bind + test 0,0",
				"kill + bind ~0,0",
				"kill - bind 0,1",
				"kill - test ~0,0",
			],
		],
		[
			catalyst,
			["low"],
			[
				"dock + modify 0,0 1,1",
				"dock + leave 0,0 1,1",
				"modify + leave 1,1",
				"leave + dock 0,0 1,1",
				"modify - dock 1,1",
				"leave - modify 0,0 1,1",
			],
		],
		// Whoever is docked is in u, whoever leaves is in p.
		[
			catalyst,
			["medium", "high"],
			["dock + modify 0,0 1,1", "modify + leave 1,1", "leave + dock 0,0"],
		],
		[in_turn, ["low", "medium"], ["x + y 0,0", "x + both 0,0", "y + both 0,0"]],
		// y is never p while x is u.
		[in_turn, ["high", "full"], ["x + y 0,0", "y + both 0,0"]],
		// The partners of the second rule are the two agents of the first.
		[
			`%agent: A(x, y, s{u p})
			'a' A(y[1], s{u/p}), A(x[1], s{p}) @ 1
			'b' A(y[1]), A(x[1], s{p}) @ 1
			%init: 1 A(x[1], y[2], s{p}), A(x[2], y[1], s{u})`,
			accuracies,
			["a + a 0,1", "a + b 0,1"],
		],
		// A partner of the same kind is another one only for whoever names it.
		[
			`%agent: A(x)
			%agent: B(y, t{u p})
			'swap' A(x[1/2]), B(y[1/.]), B(y[./2]) @ 1
			%obs: 'marked' |A(x[1]), B(y[1], t{p})|
			%obs: 'some' |A(x[_])|
			%obs: 'kind' |A(x[y.B])|
			%init: 1 A(x[1]), B(y[1])
			%init: 1 B(t{p})`,
			accuracies,
			["swap + swap 1,2 2,1", "swap + marked 0,0 2,1", "swap - marked 0,0 1,1"],
		],
		// A counter that can't go up any more can do so once it has gone down.
		[
			`%agent: M(c{=0/+=2})
			'up' M(c{+=1}) @ 1
			'down' M(c{+=-1}) @ 1
			%obs: 'some' |M(c{>=1})|
			%init: 1 M()`,
			accuracies,
			["up + down 0,0", "up + some 0,0", "down + up 0,0", "down - some 0,0"],
		],
		// What nothing ever binds influences nobody.
		[
			`%agent: A(x, s{u p})
			'mark' A(s{u/p}) @ 1
			%obs: 'bound' |A(x[1], s{p}), A(x[1])|
			%init: 1 A()`,
			accuracies,
			[],
		],
	];
	for (const [model, accuracies, influences] of cases) {
		const results = analyser(model);
		for (const accuracy of accuracies)
			expect(print(whole_map(results, accuracy))).toEqual(influences);
	}
});

test("no influence that happens is missing, at any accuracy", () => {
	let happened = 0;
	for (const { text, ast, results } of small_models(150)) {
		// This set is the measure for all four accuracies. An influence that is told but not in
		// the set is allowed here; one that is in the set but not told is a failure.
		const influences = All_states.influences(ast);
		happened += influences.size;
		const missing = accuracies.map((accuracy) => {
			const { nodes, wakeup, inhibition } = whole_map(results, accuracy);
			const rules = nodes.filter(({ kind }) => kind === "rule").length;
			// Variables are numbered on after the rules: with three rules, variable 0 has place 3.
			const place = ({ kind, id }: Public_data.short_node) =>
				kind === "rule" ? id : rules + id;
			const told = new Set(
				(
					[
						["+", wakeup],
						["-", inhibition],
					] as const
				).flatMap(([sign, half]) =>
					half.flatMap(({ key, value }) =>
						value.map((target) => `${place(key)} ${sign} ${place(target.key)}`),
					),
				),
			);
			return [...influences].filter((one) => !told.has(one));
		});
		// The text is compared with itself so that a failure shows which model it is about.
		expect([text, ...missing]).toEqual([text, [], [], [], []]);
	}
	// If the small models had hardly any influences, the loop above would pass without having
	// checked much.
	expect(happened).toBeGreaterThan(300);
});

test("a neighbourhood has all within some steps, and what they do to each other", () => {
	// Each rule makes what the next one needs.
	const results = analyser(`
		%agent: A(x{a b c d e})
		'1' A(x{a/b}) @ 1
		'2' A(x{b/c}) @ 1
		'3' A(x{c/d}) @ 1
		'4' A(x{d/e}) @ 1
		%obs: 'end' |A(x{e})|
		%init: 1 A()`);
	// Ids count from 0 but labels from '1', so id 1 is the rule '2'. One step in total reaches '1'
	// and '3'. Two steps forward and none back reach '3' and '4', which leaves out `1 + 2`.
	const cases: readonly (readonly [
		origin: number,
		bounds: readonly [
			fwd: number | undefined,
			bwd: number | undefined,
			total: number | undefined,
		],
		influences: readonly string[],
	])[] = [
		[1, [undefined, undefined, 1], ["1 + 2 0,0", "2 + 3 0,0"]],
		[1, [undefined, undefined, 0], []],
		[1, [2, 0, undefined], ["2 + 3 0,0", "3 + 4 0,0"]],
		[1, [1, 1, undefined], ["1 + 2 0,0", "2 + 3 0,0"]],
	];
	for (const [id, bounds, influences] of cases) {
		const { origin, map } = results.get_local_influence_map(
			undefined,
			...bounds,
			{ kind: "rule", id },
		);
		expect(origin).toMatchObject({ rule: { rule_id: id } });
		expect(print(map)).toEqual(influences);
	}
	// Without an origin and without bounds, the answer is the whole map.
	const all = results.get_local_influence_map(
		"low",
		undefined,
		undefined,
		undefined,
		undefined,
	);
	expect(all.map).toEqual(whole_map(results, "low"));
});

test("all nodes stand in a ring, and one that is gone disturbs nobody", () => {
	const state = Requests.create();
	const ask = (...request: Json.t[]) => Requests.answer(state, request);
	const initialise = (text: string) => {
		const { ast } = Model_text.read([{ name: "model", text }]);
		ask("initialise", Ast_json.codec.to_json(ast));
	};
	const node = (kind: string, id: number) => Json.object([[kind, id]]);
	initialise("");
	// An empty model has no node to go to. That is an answer of null and not an error, even from a
	// rule that doesn't exist.
	for (const tag of ["default node", "next node", "previous node"])
		expect(ask(tag, node("rule", 3))).toEqual({ code: "SUCCESS", data: null });
	// A neighbourhood needs a node in its middle, so for the same empty model this is an error.
	expect(ask("local influence map", null, null, 1, null).code).toBe("ERROR");

	initialise(`
		%agent: A(x{u p})
		'r' A(x{u}) <-> A(x{p}) @ 1, 1
		%obs: 'o' |A(x{p})|`);
	// Takes the first label in the text of the answer, or undefined if there is none.
	const label = (answer: Requests.answer) =>
		/"label":"(\w+)"/.exec(Json.to_string(answer.data))?.[1];
	// The ring is r, r_rev, o and then r again. null stands for the default node, so the next one
	// from null is r_rev and not r.
	const cases: readonly (readonly [tag: string, from: Json.t, to: string])[] = [
		["default node", null, "r"],
		["next node", null, "r_rev"],
		["next node", node("rule", 1), "o"],
		["next node", node("variable", 0), "r"],
		["previous node", node("rule", 0), "o"],
		["previous node", node("variable", 0), "r_rev"],
	];
	for (const [tag, from, to] of cases) expect(label(ask(tag, from))).toBe(to);
	// The model has only the rules 0 and 1. Other than in the empty model, asking from a node that
	// isn't there is an error, with or without an accuracy.
	const gone = node("rule", 2);
	expect(ask("next node", gone).code).toBe("ERROR");
	for (const accuracy of [[], ["high"]])
		expect(
			ask("local influence map", ...accuracy, null, null, 1, gone),
		).toEqual({
			code: "ERROR",
			data: [expect.objectContaining({})],
		});
	// Without an accuracy, the steps come first.
	const answer = ask("local influence map", 0, null, 1, node("rule", 1));
	// Matched as text, which also fixes the order of the keys. The bound given as null comes back
	// as null, and the accuracy that was left out is low.
	expect(Json.to_string(answer.data)).toMatch(
		/^{"influence map":{"accuracy":"low","total":1,"fwd":0,"bwd":null,"origin":{"rule":{"rule_id":1,/,
	);
	expect(Json.to_string(ask("influence nodes", "full").data)).toMatch(
		/^{"nodes of influence map":{"accuracy":"full","map":{"nodes":\[{"rule":/,
	);
});

test("a thousand rules that meet at one site are no trouble", () => {
	// Each <-> counts as two rules, so 500 of them make the thousand. All the bindings need the
	// one site x of A, so whatever frees it matters to 500 rules at once.
	const partners = Array.from(
		{ length: 500 },
		(_, i) => `%agent: B${i}(y)
			A(x[.]), B${i}(y[.]) <-> A(x[1]), B${i}(y[1]) @ 1, 1
			%init: 1 B${i}()`,
	);
	const results = analyser(
		`%agent: A(x)\n%init: 1 A()\n${partners.join("\n")}`,
	);
	for (const accuracy of accuracies) {
		// Rule 1 is the way back of the first <->, as the two directions are numbered one after
		// the other.
		const { map } = results.get_local_influence_map(
			accuracy,
			undefined,
			undefined,
			1,
			{ kind: "rule", id: 1 },
		);
		// A bond that opens lets all others form; only its own one has to form before.
		expect(map.wakeup.map(({ value }) => value.length)).toEqual([1, 500]);
		expect(map.inhibition).toEqual([]);
	}
});
