import { describe, expect, test } from "vitest";
import * as LDuvov_compiler from "../core/compiler/lDuvov_compiler.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Raw_mixture from "../core/site_graphs/raw_mixture.ts";
import type * as LDuvov from "../core/terms/lDuvov.ts";
import * as Rule_printer from "../core/terms/rule_printer.ts";
import {
	compile,
	type compiled,
	names,
	print_rules,
	rules,
} from "./compile.ts";

const agents = `%agent: A(x, y, c{=0/+=3})
%agent: B(x)
`;
/** A test that only the hidden twin of c can answer. */
const at_most = "%plot: |A(c{<=1})|\n";

/** The chains themselves, as the simulator gets them. */
const chains = (text: string): string => {
	const compiled = compile(agents + text);
	return Rule_printer.print_rule(
		names(compiled, true),
		true,
		rules(compiled)[0],
	);
};

test.each([
	[
		"A(c{=1/+=1}) @ 1",
		"A(c[2/1]), counter unit(a[2/2], b[3]), counter unit(a[3], b[.]), counter unit(a[1], b[2])+ @ 1",
	],
	[
		"A(c{>=1/+=-1}) @ 1",
		"A(c[1/2]), counter unit(a[1], b[2])-, counter unit(a[2/2]) @ 1",
	],
	[
		`${at_most}A(c{<=1}) @ 1`,
		"A(c opposite[1]), counter unit(a[1], b[2]), counter unit(a[2], b[3]), counter unit(a[3]) @ 1",
	],
	[
		`${at_most}A(c{=1/+=-1}) @ 1`,
		"A(c[1/2], c opposite[4/3]), counter unit(a[1], b[2])-, counter unit(a[2/2], b[.]), counter unit(a[4/4]), counter unit(a[3], b[4])+ @ 1",
	],
])("%s", (written, read) => {
	expect(chains(written)).toBe(read);
});

describe("bonds", () => {
	/** How often each number stands in what is tested, and in what is made. */
	const ends = ({ mixture, created }: LDuvov.rule) => {
		const tested = new Map<number, number>();
		const made = new Map<number, number>();
		const count = (side: Map<number, number>, bond: number) =>
			side.set(bond, (side.get(bond) ?? 0) + 1);
		for (const { ra_ports } of mixture)
			for (const { link, switching } of ra_ports) {
				if (link[0].kind === "Bond") count(tested, link[0].bond);
				if (switching.kind === "Linked") count(made, switching.bond);
			}
		for (const { sites } of created)
			for (const bond of sites) if (bond !== undefined) count(made, bond);
		return [...tested.values(), ...made.values()];
	};

	test.each([
		"A(x[7], c{=2/+=1}), B(x[7]), A(c{>=1/+=-1}, y[./9]), A(y[9], c{=1})+",
		"A(x[1/.], c{<=2})-, B(x[1/.]), A(x[2], y[3])+, B(x[2])+, B(x[3])+",
		"A(c{+=3}), A(c{+=-3}), A(c{=3})-",
	])("%s", (rule) => {
		for (const more of ["", at_most]) {
			const text = `${agents}${more}${rule} @ 1`;
			const counts = ends(rules(compile(text))[0]);
			expect(counts.length).toBeGreaterThan(6);
			expect(new Set(counts)).toEqual(new Set([2]));
		}
	});
});

const initial = (compiled: compiled) =>
	compiled.model.init.map(({ content }) =>
		content.kind === "INIT_MIX"
			? Raw_mixture.print(content.mixture[0], false, false, compiled.scope)
			: "",
	);

test("an initial complex keeps its bonds and its counters", () => {
	const written = "A(x[1], y[2], c{=1}), B(x[1]), B(x[2])";
	for (const more of ["", at_most]) {
		const compiled = compile(
			`${agents}${more}%init: 1 ${written}\n%init: 1 A()`,
		);
		expect(initial(compiled)).toEqual([written, "A(x[.], y[.], c{=0})"]);
	}
});

test("a counter that is increased whatever its value stops at its maximum", () => {
	expect(chains("A(c{+=1}) @ 1")).toBe(chains(`${at_most}A(c{<=2/+=1}) @ 1`));
});

test("a test for what a counter never shows is pointed out", () => {
	const { warnings } = compile(`%agent: M(c{=0/+=3})
%plot: |M(c{=4})| + |M(c{>=4})| + |M(c{<=-1})|
%plot: |M(c{=3})| + |M(c{>=-1})| + |M(c{<=4})|`);
	const warning = "The counter 'c' of agent 'M' only goes from 0 to 3";
	expect(warnings).toEqual([warning, warning, warning]);
});

describe("effects typed in a run", () => {
	const apply = (model: string, typed: string) => {
		const compiled = compile(agents + model);
		const [effect] = Kparser4.standalone_effect_list(typed);
		const translated = LDuvov_compiler.modif_expr_of_ast(
			compiled.scope,
			effect,
		);
		if (translated.kind !== "APPLY") throw new Error(typed);
		return Rule_printer.print_rule(
			names(compiled, true),
			true,
			translated.rule[0],
		);
	};

	test("change the hidden twin too", () => {
		expect(apply(at_most, "$APPLY 1 A(c{=1}) -> A(c{+=1})")).toBe(
			chains(`${at_most}A(c{=1/+=1}) @ 0`),
		);
	});

	test("can't ask for what the model doesn't keep", () => {
		expect(() => apply("", "$APPLY 1 A(c{<=1/+=1})")).toThrow(
			expect.objectContaining({
				message: expect.stringContaining("no such test"),
				range: expect.objectContaining({ from: { line: 1, chr: 13 } }),
			}),
		);
	});
});

test("a counter may go far", () => {
	const compiled = compile(
		`%agent: A(c{=0/+=100000})\n%plot: |A(c{<=3})|\nA(c{=100000/+=-1}) @ 1\n%init: 1 A(c{=50000})`,
	);
	expect(print_rules(compiled)).toEqual(["A(c{=100000/+=-1}) @ 1"]);
	expect(initial(compiled)).toEqual(["A(c{=50000})"]);
});
