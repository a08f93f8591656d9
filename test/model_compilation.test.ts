import { expect, test } from "vitest";
import * as Eval from "../core/grammar/eval.ts";
import * as Dezad_uzizovo from "../core/terms/dezad_uzizovo.ts";
import { compile } from "./compile.ts";

const agents = `%agent: A(x, y{u p})
%agent: B(x, z)
%agent: C(x)
%token: t
%init: 1 A(x[1]), B(x[1])
%init: 1 A(x[1]), C(x[1])
%init: 1 B(z[1]), B(z[1])
`;

async function compiled(text: string, settings: Partial<Eval.settings> = {}) {
	const warnings: string[] = [];
	const outputs: Eval.settings["outputs"] = (output) => {
		if (output.kind === "Warning") warnings.push(output.message);
	};
	const result = await Eval.compile(
		{ outputs, ...settings },
		compile(agents + text),
	);
	const { model } = result;
	return {
		...result,
		warnings,
		rules: model.rules.map((rule) =>
			Dezad_uzizovo.decompiled_rule(false, true, model, rule),
		),
	};
}

test("a rule with open bonds becomes one rule for each partner that there can be", async () => {
	const cases: readonly (readonly [string, ...string[]])[] = [
		["A(x[1], y{u/p}), B(x[1])", "A(x[1], y{u/p}), B(x[1])"],
		["A(x[_], y{u/p})", "A(x[1], y{u/p}), B(x[1])", "A(x[1], y{u/p}), C(x[1])"],
		["A(x[x.C/.])", "A(x[1/.]), C(x[1/.])"],
		["A(x[_])-", "A(x[1])-, B(x[1/.])", "A(x[1])-, C(x[1/.])"],
		// Nothing is ever bound to y.
		["A(y{u/p}[_])"],
		["A(y{u/p}[.])", "A(y{u/p})"],
		["A(x[#/.], y[#/.])", "A(x[#/.])"],
		// The partner may be an agent that the rule names anyway.
		[
			"C(x[_]), A(y{u/p})",
			"C(x[1]), A(x[1], y{u/p})",
			"C(x[1]), A(x[1]), A(y{u/p})",
		],
		["C(x[_/.]), A()-", "C(x[1/.]), A(x[1])-", "C(x[1/.]), A(x[1/.]), A()-"],
		["C(x[_]), A(x[#/.])", "C(x[1]), A(x[1]), A(x[#/.])"],
		// Two open bonds may be one.
		[
			"B(z[_]), B(z[_])",
			"B(z[1]), B(z[1])",
			"B(z[1]), B(z[1]), B(z[2]), B(z[2])",
		],
	];
	for (const [rule, ...expected] of cases) {
		const { rules } = await compiled(`${rule} @ 1`);
		expect(rules, rule).toEqual(expected.map((text) => `${text} @ 1`));
	}
});
