/** The sites that nothing tells apart. */
import { expect, test } from "vitest";
import * as Model_text from "../core/grammar/model_text.ts";
import * as Symmetric_sites from "../core/Zoze_rep/export/symmetric_sites.ts";
import { analyser } from "./analyser.ts";
import { compile } from "./compile.ts";
import * as Exchanges from "./exchanges.ts";
import { small_model } from "./small_models.ts";

const symmetric_sites = (
	text: string,
	...settings: [accuracy?: "low" | "medium", rates?: 0 | 1 | 2]
) =>
	Symmetric_sites.get_symmetric_sites(
		analyser(text),
		compile(text),
		...settings,
	);

/**
 * The three rates are for a bond between two x, between x and y, and between two y.
 */
const both_bind = (xx: number, xy: number, yy: number) => `%agent: A(x, y)
	A(x[./1]), A(x[./1]) @ ${xx}
	A(x[./1]), A(y[./1]) @ ${xy}
	A(y[./1]), A(y[./1]) @ ${yy}`;

test("classes are printed by agent type, in the order of their declarations", () => {
	const print = (text: string) => Symmetric_sites.print(symmetric_sites(text));
	// With the default setting, equal rates tell x from y: two like sites can be matched in two
	// ways, so x with x is twice as fast as one x with one y. Rates of 0.005, 0.01 and 0.005 make
	// up for that.
	expect(print(both_bind(1, 1, 1))).toBe("");
	expect(
		print(`%agent: C(x)
			%agent: B(z{u p}, c{=0/+=3}, a{p u}, e{off}, d{off})
			${both_bind(0.005, 0.01, 0.005)}
			B(z{u/p}, c{=v/+=1}) @ 'v'
			B(a{u/p}, c{=v/+=1}) @ 'v'`),
	).toBe(`************
Agent: B
  -Equivalence classes of sites for internal states:
      {z,a}
      {e,d}
  -Equivalence classes of sites (both):
      {z,a}
      {e,d}
************
************
Agent: A
  -Equivalence classes of sites for bindings states:
      {x,y}
  -Equivalence classes of sites (both):
      {x,y}
************
`);
});

/** Each class with what its sites can exchange. */
const classes = (...model: Parameters<typeof symmetric_sites>): string =>
	symmetric_sites(...model)
		.flatMap((one) => [
			...one.over_binding_states.map((sites) => `bonds ${sites}`),
			...one.over_internal_states.map((sites) => `states ${sites}`),
			...one.over_full_states.map((sites) => `both ${sites}`),
		])
		.join("; ");

test("a rate counts for each way to apply the rule, unless the setting divides it", () => {
	// The left side of the first rule looks the same if its agents are swapped, but the rule
	// doesn't, as only one of them changes.
	const both_change = (two_ways: number, one_way: number) =>
		`%agent: A(x{u p}, y{u p})
		A(x{u/p}), A(x{u}) @ ${two_ways}
		A(x{u/p}), A(y{u}) @ ${one_way}
		A(y{u/p}), A(x{u}) @ ${one_way}
		A(y{u/p}), A(y{u}) @ ${two_ways}`;
	const bonds = "bonds x,y; both x,y";
	const states = "states x,y; both x,y";
	// The expected classes stand for the settings 0, 1 and 2. Setting 0 takes the rate for each
	// match, so 2 * 0.005 equals 0.01. Setting 1 divides by the symmetries of the left side, so a
	// rate of 2 in both_change becomes 1. Setting 2 divides only if the whole rule is symmetric,
	// as in both_bind, and leaves both_change alone.
	const cases = [
		[both_bind(0.005, 0.01, 0.005), bonds, "", ""],
		[both_bind(1, 1, 1), "", bonds, bonds],
		[both_change(1, 1), states, "", states],
		[both_change(2, 1), "", states, ""],
	];
	for (const [model, ...expected] of cases)
		expect(
			([0, 1, 2] as const).map((rates) => classes(model, "low", rates)),
		).toEqual(expected);
});

test("rates are the same however they are written", () => {
	const terms = Array.from({ length: 10_000 }, (_, i) => `0.${i}`);
	// Plain floating-point numbers would fail here in both directions: 0.1 + 0.2 differs from 0.3
	// there, while 1e300 + 1 equals 1e300. Labels of bonds are mere names, so 1 and 8 are the
	// same.
	const cases: readonly (readonly [string, string, is_same: boolean])[] = [
		["0.1 + 0.2", "0.3", true],
		["1 / 3 + 1 / 6", "0.5", true],
		["1e300 + 1", "1e300", false],
		["1e-10", "0", false],
		["2 * 'k' - 1", "'k' - (1 - 'k')", true],
		["'k' / 0", "'k' / 0", true],
		["'k' * 'l'", "'k' * 'k'", false],
		["'k' * (1 + 'l')", "'k' * ('l' + 1)", true],
		// A run may change the variable.
		["'k'", "1", false],
		["2 * |A()|", "|A()| + |A()|", true],
		["|A(z[1]), A(z[1])|", "|A(z[8]), A(z[8])|", true],
		["|A(z[.])|", "|A(z[_])|", false],
		["'k' > 1 ? 2 : inf", "'k' > 1 ? 2 : inf", true],
		["1 {2}", "1 {2}", true],
		["1 {2}", "1 {3}", false],
		["1 {2 : 3}", "1 {2 : 4}", false],
		["1 {1}", "1", false],
		[terms.join(" + "), terms.toReversed().join(" + "), true],
	];
	for (const [one, other, is_same] of cases) {
		// The two rules mirror each other except for their rates, so x and y form a class exactly
		// if the rates are taken as equal.
		const model = `%agent: A(x{u p}, y{u p}, z)
			%var: 'k' 1
			%var: 'l' 1
			A(x{u/p}), A(z[.]) @ ${one}
			A(y{u/p}), A(z[.]) @ ${other}`;
		// The start of the rate is compared along with the result, so a failure names its case
		// without printing 10,000 terms.
		expect([one.slice(0, 40), classes(model)]).toEqual([
			one.slice(0, 40),
			is_same ? "states x,y; both x,y" : "",
		]);
	}
});

test("whatever speaks of one site only tells it from the other", () => {
	// Each case is added to a model that treats x and y alike. A rule that speaks of x alone does
	// no harm at rate 0, or if a twin for y has the same rate and tokens. With "%init: 3 A(x{p})",
	// y starts as p as well, so both sites agree. A() and A(x{p}, y{u}) mirror each other, so they
	// have to come in equal numbers.
	const cases: readonly (readonly [added: string, is_told: boolean])[] = [
		["", false],
		["A(x{p/u}) @ 0", false],
		["A(x{p/u}) @ 1", true],
		["A(x{p/u}) | 1 t @ 1 \n A(y{p/u}) | 1 t @ 1", false],
		["A(x{p/u}) | 1 t @ 1 \n A(y{p/u}) | 2 t @ 1", true],
		["%plot: |A()|", false],
		["%plot: |A(x{p})|", true],
		// The first state of x is u, and that of y is p.
		["%init: 3 A()", true],
		["%init: 3 A(x{p})", false],
		["%init: 3 A() \n %init: 3 A(x{p}, y{u})", false],
		["%init: 3 A() \n %init: 4 A(x{p}, y{u})", true],
		["A()+ @ 1", true],
		["%mod: alarm 1 do $ADD 1 A();", true],
		["%mod: alarm 1 do $ADD 1 A(x{p});", false],
		["%mod: alarm 1 do $ADD |A(x{p})| A(x{p});", true],
		["%mod: alarm 1 do $DEL 1 A(x{p});", true],
		["%mod: |A(x{p})| > 3 do $STOP;", true],
		["%mod: alarm 1 do $UPDATE 'k' |A(x{p})|;", true],
		['%mod: alarm 1 do $PRINT ("x: " . |A(x{p})|);', true],
		["%mod: alarm 1 do $TRACK 'x' [true];", true],
		["%mod: alarm 1 do $TRACK A(x{p}) [true];", true],
		['%mod: alarm 1 do $SPECIES_OF A(x{p}) [true] "file";', true],
	];
	for (const [added, is_told] of cases) {
		const model = `%agent: A(x{u p}, y{p u})
			%token: t
			%var: 'k' 1
			'x' A(x{u/p}) @ 'k'
			'y' A(y{u/p}) @ 'k'
			${added}`;
		expect([added, classes(model)]).toEqual([
			added,
			is_told ? "" : "states x,y; both x,y",
		]);
	}
});

// A class for bonds and states together doesn't imply one for either of them alone, as the first
// case shows.
test("bonds and states are told apart by themselves", () => {
	const cases = [
		// Without its state, the site that binds is another one.
		[
			`%agent: A(x{u}, y{u})
			%agent: B(z)
			A(x{u}[./1]), B(z[./1]) @ 1
			A(y{u}[./1]), B(z[./1]) @ 1`,
			"both x,y",
		],
		// A partner that isn't in the list is spoken of, too.
		[
			`%agent: A(x, s{u p})
			%agent: B(y, z)
			A(x[./1]), B(y[./1]) @ 1
			A(x[./1]), B(z[./1]) @ 1
			A(x[y.B], s{u/p}) @ 1`,
			"",
		],
		// All x at once could change places with all y, one alone could not.
		[
			`%agent: A(x, y)
			A(x[./1]), A(x[./1]) @ 1
			A(y[./1]), A(y[./1]) @ 1`,
			"",
		],
		// Three sites, two of which are alike.
		[
			`%agent: A(x{u p}, y{u p}, z{u p})
			A(x{u/p}) @ 2
			A(y{u/p}) @ 1
			A(z{u/p}) @ 1`,
			"states y,z; both y,z",
		],
	];
	for (const [model, expected] of cases) expect(classes(model)).toBe(expected);
});

// Claims of the analysis on generated models are held against a separate check, which gets the
// syntax tree and the exchange.
test("no exchange that is said to make no difference makes one", () => {
	let claims = 0;
	for (let seed = 0; seed < 300; seed++) {
		const text = small_model(seed, seed % 4 === 0, true);
		// Some generated models aren't valid; compiling first sorts them out, so that a later
		// error is a real failure.
		try {
			compile(text);
		} catch {
			continue;
		}
		const { ast } = Model_text.read([{ name: "model", text }]);
		for (const { agent: type, ...found } of symmetric_sites(
			text,
			seed % 2 === 0 ? "low" : "medium",
		))
			for (const [moved, classes] of [
				["bonds", found.over_binding_states],
				["states", found.over_internal_states],
				["both", found.over_full_states],
			] as const)
				for (const [one, other] of classes) {
					claims++;
					const exchange = { type, sites: [one, other], moved } as const;
					// The model and the exchange stand on both sides only to be printed when the
					// check fails.
					expect([
						text,
						exchange,
						Exchanges.is_told(ast, exchange, 30),
					]).toEqual([text, exchange, false]);
				}
	}
	// If nearly all models were skipped or had no classes, the loop would pass without having
	// checked anything.
	expect(claims).toBeGreaterThan(30);
});
