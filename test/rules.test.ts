/*
 * Compiles short rule texts and checks how they are read, printed, refused and stored as JSON. A
 * text goes behind a shared block of declarations into compile, and the compiled rules then go to
 * a printer or to the JSON codec. Printed texts are compiled again, so that printer and parser
 * check one another. Texts that must fail carry marks around the place to be reported, from which
 * the expected range is computed.
 */
import { describe, expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as LDuvov from "../core/terms/lDuvov.ts";
import * as Rule_printer from "../core/terms/rule_printer.ts";
import { compile, names, print_rules, rules } from "./compile.ts";
import * as Models from "./models.ts";
import { without_ranges } from "./without_ranges.ts";

/**
 * The block ends in a line break, so a text appended to it stands on a line of its own, the sixth.
 * The cases below depend on the bounds: c runs from 0 to 5 and d from 1 to 4, which is why a bare
 * change d{+=1} reads as d{<=3/+=1}.
 */
const agents = `%agent: A(x{u p}, y)
%agent: B(x{u p}, y)
%agent: M(c{=0/+=5}, d{=1/+=4})
%token: t
%var: 'k' 2
`;

// What a rule is, in the notation with the changes inside the agents.
const notations: readonly (readonly [written: string, read: string])[] = [
	["A(x{u}) -> A(x{p}) @ 1", "A(x{u/p}) @ 1"],
	["A(x{#}) -> A(x{p}) @ 1", "A(x{#/p}) @ 1"],
	["A(y[.]), B(y[.]) -> A(y[3]), B(y[3]) @ 1", "A(y[./3]), B(y[./3]) @ 1"],
	["A(y[_]) -> A(y[.]) @ 1", "A(y[_/.]) @ 1"],
	["A() -> A(y[.]) @ 1", "A(y[#/.]) @ 1"],
	["A(y[x.B], x{u}) -> A(y[x.B], x{p}) @ 1", "A(x{u/p}, y[x.B]) @ 1"],
	// A bond that both ends keep, under whatever number
	["A(y[1]), B(y[1]) -> A(y[2]), B(y[2]) @ 1", "A(y[1]), B(y[1]) @ 1"],
	["A(y[1]), B(y[1]) -> A(y[.]), . @ 1", "A(y[1/.]), B(y[1])- @ 1"],
	["A(y[1/.])-, B(y[1/.]) @ 1", "A(y[1])-, B(y[1/.]) @ 1"],
	["A(x{u}), . -> A(x{u}), B(x{p}) @ 1", "A(x{u}), B(x{p}[.], y[.])+ @ 1"],
	[
		"A(y[./1]), A()+, B(y[1])+ @ 1 {2 : 3}",
		"A(y[./1]), A(x{u}[.], y[.])+, B(x{u}[.], y[1])+ @ 1 {2 : 3}",
	],
	["A() | 1 t -> A() | 'k' t @ |t|", "A() | -(1) t, 'k' t @ |t|"],
	["M(c{=2}) -> M(c{+=-2}) @ 1", "M(c{=2/+=-2}) @ 1"],
	["M(c{<=1}, d{>=2}) -> M(c{+=3}) @ 1", "M(c{<=1/+=3}, d{>=2}) @ 1"],
	["M() -> M(d{+=1}) @ 1", "M(d{<=3/+=1}) @ 1"],
	["M(c{+=-2}) @ 1", "M(c{>=2/+=-2}) @ 1"],
	["M(c{>=1/+=-3}) @ 1", "M(c{>=3/+=-3}) @ 1"],
	["M(c{=1})-, M(c{=3})+ @ 1", "M(c{=1})-, M(c{=3}, d{=1})+ @ 1"],
];

describe("rules", () => {
	test.each(notations)("%s", (written, read) => {
		const compiled = compile(agents + written);
		expect(print_rules(compiled)).toEqual([read]);
		// The expected reading is itself a model text. Compiling it must give the same rule again,
		// apart from positions, or the printed notation would say something else than what was
		// written.
		const again = compile(agents + read);
		expect(without_ranges(rules(again).map(essence))).toEqual(
			without_ranges(rules(compiled).map(essence)),
		);
	});

	/** The notation itself may differ. */
	const essence = ({ mixture, created, delta_tokens }: LDuvov.rule) => ({
		mixture,
		created,
		tokens: delta_tokens.map(([, token]) => token),
	});

	// Bond numbers and the order of agents may come out differently here, so the printed text is
	// not compared with the written one. Both are compiled and compared in the notation without an
	// arrow.
	test.each([
		["A(x{u}, y[.]), B(y[.]) -> A(x{p}, y[1]), B(y[1])"],
		[
			"A(y[1]), B(y[1]), A(y[.]), A(y[.]) -> A(y[3]), B(y[3]), A(y[1]), A(y[1])",
		],
		["A(y[1]), B(y[1]), . -> ., B(y[2]), A(x{u}, y[2])"],
		["M(c{<=2}) -> M(c{+=1})"],
	])("%s prints with its arrow", (written) => {
		const print = (text: string) => {
			const compiled = compile(`${agents}${text} @ 1`);
			return Rule_printer.print_rule(
				names(compiled),
				false,
				rules(compiled)[0],
			);
		};
		const printed = print(written);
		expect(printed).toContain("->");
		expect(print_rules(compile(`${agents}${printed} @ 1`))).toEqual(
			print_rules(compile(`${agents}${written} @ 1`)),
		);
	});

	// The way back swaps the sides, so the B created by the first rule is removed by the second.
	// The test of the counter has to move along with its change: at least 1, plus 2, is at least
	// 3, hence c{>=3} before 2 is taken away.
	test("a two-way rule is two, and the way back undoes the way there", () => {
		const compiled = compile(
			`${agents}'r' A(x{u}, y[.]), ., M(c{>=1}) | 2 t <-> A(x{p}, y[1]), B(y[1]), M(c{+=2}) | 1 t @ 3 {4}, 5`,
		);
		expect(print_rules(compiled)).toEqual([
			"A(x{u/p}, y[./1]), M(c{>=1/+=2}), B(x{u}[.], y[1])+ | -(2) t, 1 t @ 3 {4}",
			"A(x{p/u}, y[1/.]), B(y[1])-, M(c{>=3/+=-2}) | -(1) t, 2 t @ 5",
		]);
		expect(compiled.model.rules.map(({ label }) => label?.[0])).toEqual([
			"r",
			"r_rev",
		]);
	});

	test("a named counter value stands for one rule for each value", () => {
		expect(print_rules(compile(Models.counters))).toEqual([
			"M(c{=0/+=1}) @ 1 + 0",
			"M(c{=1/+=1}) @ 1 + 1",
			"M(c{=2/+=1}) @ 1 + 2",
			"M(c{=3}, x{u/p}) @ 1",
		]);
		// A name stands for the values from which the change stays inside the bounds. Taking 4
		// from c allows 4 and 5, adding 2 to d allows 1 and 2, which makes 2 times 2 rules. The
		// values also replace the names in both rates.
		const two = compile(`${agents}M(c{=v/+=-4}, d{=w/+=2}) @ v * w {w}`);
		expect(print_rules(two)).toEqual([
			"M(c{=4/+=-4}, d{=1/+=2}) @ 4 * 1 {1}",
			"M(c{=4/+=-4}, d{=2/+=2}) @ 4 * 2 {2}",
			"M(c{=5/+=-4}, d{=1/+=2}) @ 5 * 1 {1}",
			"M(c{=5/+=-4}, d{=2/+=2}) @ 5 * 2 {2}",
		]);
	});

	// Agents are paired by position up to the first difference in names. The first A is changed;
	// then B stands against A, so from there on the left-hand agents are removed and the
	// right-hand one is created, although both sides have a second A.
	test("in the older syntax agents stay as long as both sides name the same", () => {
		const { warnings, ...compiled } = compile(
			`${agents}A(y[1]), B(y[1]), A(y) -> A(x{p}, y[.]), A(y) @ 1`,
			{ syntax_version: "V3" },
		);
		expect(print_rules({ warnings, ...compiled })).toEqual([
			"A(x{#/p}, y[1/.]), B(y[1])-, A()-, A(x{u}[.], y[.])+ @ 1",
		]);
		expect(warnings).toEqual([
			"The rule removes agent 'A' and creates another one instead of changing it",
			"The internal state of site 'x' of agent 'A' is only given on the right-hand side",
		]);
	});

	// The partner counts, not the number. In the first rule the four agents all end with another
	// partner, hence 4 warnings. In the second the numbers are swapped but the pairs stay. The
	// last one writes its changes inside the agents, where a move is explicit.
	test("a bond that moves beside an arrow is worth a warning", () => {
		const exchange = "A(y[1]), B(y[1]), A(y[2]), B(y[2])";
		const warnings = (rule: string) => compile(agents + rule).warnings.length;
		expect(
			warnings(`${exchange} -> A(y[1]), B(y[2]), A(y[2]), B(y[1]) @ 1`),
		).toBe(4);
		expect(
			warnings(`${exchange} -> A(y[2]), B(y[2]), A(y[1]), B(y[1]) @ 1`),
		).toBe(0);
		expect(warnings("A(y[1/2]), B(y[1/.]), A(y[./2]) @ 1")).toBe(0);
	});
});

describe("refused at their place", () => {
	test.each([
		// Which agents and sites stand against each other
		["A(x{u}) -> A(x{p}), «B»() @ 1", "Nothing stands against"],
		["A(), B() -> A(), «A»() @ 1", "stands in the place of"],
		["A(«x»{u}) -> A() @ 1", "right-hand side"],
		["A(x{u}) -> A(«x») @ 1", "internal state"],
		["A(x) -> A(«x»{p}) @ 1", "left-hand side"],
		["A(y[1]), B(y[1]) -> A(«y»), B(y[.]) @ 1", "bond of site"],
		["A(«y»[./1]) -> A(y[.]) @ 1", "beside an arrow"],
		["«A»()- -> . @ 1", "beside an arrow"],
		// Bonds
		["A(y[1]), B(y[1]) -> A(y[.]), B(y[«1»]) @ 1", "only one end"],
		["A(y[1/.]), B(y[«1»]) @ 1", "should be made free"],
		["A(y[«1»]), B(y[1])- @ 1", "should be made free"],
		["A(y[«1»]), B() @ 1", "only one end"],
		["A(y[1]), B(y[1]), A(y[«1»]) @ 1", "third occurrence of bond 1"],
		["A(y[«.»/.]) @ 1", "free already"],
		// Agents that are created, removed or only counted
		["A(«y»[_])+ @ 1", "where the agent is created"],
		["A(«x»{#})+ @ 1", "where the agent is created"],
		["A(«x»{u/p})- @ 1", "removed"],
		["A() @ |A(«x»{u/p})|", "in a pattern"],
		["A() @ |«A»()+|", "by a pattern"],
		["%init: 1 A(), «.»", "absent agent"],
		["%init: 1 A(y[«1»]), B()", "only one end"],
		// Names
		["«C»() @ 1", "not a declared agent"],
		["A(«z») @ 1", "not a declared site"],
		["A(x{«q»}) @ 1", "not a declared internal state"],
		["A(y, «y») @ 1", "more than once"],
		["A(y[.], «y»[.]) -> A(y[.]) @ 1", "more than once"],
		["A() | 1 «q» @ 1", "not a declared token"],
		["A() @ 1 + «q»", "not a declared variable"],
		["%mod: [true] do $UPDATE «q» 1;", "not a declared variable"],
		// Counters
		["M(«c»[.]) @ 1", "declared and used differently"],
		["M(c{«=1»/+=-2}) @ 1", "beyond its bounds"],
		["M(c{«=5»/+=1}) @ 1", "beyond its bounds"],
		["M(c{«=-1»}) @ 1", "never below 0"],
		["M(«c»{>=1})+ @ 1", "where the agent is created"],
		["%init: 1 M(c{«=6»})", "beyond the bounds"],
		["M(c{=1/+=«1»})- @ 1", "removed"],
		["M(«c»{+=1}) -> M() @ 1", "a change on the left-hand side"],
		["M(c{=1}) -> M(«c»{=2}) @ 1", "a test on the right-hand side"],
		["M(c{=v}), M(c{=v}) @ «v»", "more than one counter"],
		["%plot: |M(c{«=v»})|", "only be given a name in a rule"],
	])("%s", (marked, message) => {
		// Taking out the marks leaves the start where it is and moves the end back by one. In the
		// first case « is at 20 and » at 22, so B is expected from 20 to 21. A text therefore
		// needs exactly one pair of marks.
		const before = marked.indexOf("«");
		const after = marked.indexOf("»") - 1;
		const line = agents.split("\n").length;
		expect(() => compile(agents + marked.replace(/[«»]/g, ""))).toThrow(
			expect.objectContaining({
				message: expect.stringContaining(message),
				range: {
					file: "model",
					from: { line, chr: before },
					to: { line, chr: after },
				},
			}),
		);
	});
});

describe("rules as JSON", () => {
	const codec = LDuvov.rule_codec();
	const { mixture } = rules(compile(`${agents}A(y[1]), B(y[1]) @ 1`))[0];
	const json = JsonUtil.string_of_write(mixture, LDuvov.rule_mixture_codec());

	test.each(Object.entries(Models))("the rules of %s", (_, text) => {
		for (const rule of rules(compile(text))) {
			const written = JsonUtil.string_of_write(rule, codec);
			const read = JsonUtil.read_of_string(written, codec);
			expect(JsonUtil.string_of_write(read, codec)).toBe(written);
			// A rule stored without this field must be read like one where it is null. Where the
			// fragment does not occur, the text stays as it is and the plain reading is repeated.
			const without_unary = written.replace(',"unary_rate":null', "");
			expect(JsonUtil.read_of_string(without_unary, codec)).toEqual(read);
		}
	});

	test("a list of two is never a bond", () => {
		const link = (text: string) =>
			JsonUtil.read_of_string(
				json.replace("[1,1,1]", text),
				LDuvov.rule_mixture_codec(),
			)[0].ra_ports[1].link[0];
		expect(json).toContain("[1,1,1]");
		// The length of the list decides what it means: two numbers are a site and an agent type,
		// three are a bond number followed by a site and an agent type. A single number is
		// refused.
		expect(link("[5,2]")).toEqual({
			kind: "Bond_type",
			site: 5,
			agent_type: 2,
		});
		expect(link("[5,2,0]")).toEqual({
			kind: "Bond",
			bond: 5,
			annotation: { site: 2, agent_type: 0 },
		});
		expect(() => link("[7]")).toThrow("Invalid rule agent");
	});

	test.each([
		['"erased":false', '"erased":"false"'],
		['"erased":false', '"erased":false,"more":0'],
		['"states":[null,null]', '"states":null'],
	])("%s is not %s", (right, wrong) => {
		expect(json).toContain(right);
		expect(() =>
			JsonUtil.read_of_string(
				json.replace(right, wrong),
				LDuvov.rule_mixture_codec(),
			),
		).toThrow(expect.objectContaining({ name: "Json.Type_error" }));
	});
});
