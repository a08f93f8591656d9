/*
 * Compiles short models and looks at what comes out: the list of variables, the printed rules, the
 * contact map and the messages of errors. Nothing is simulated. Most tests put the shared agent
 * declarations in front of their text, so A has the sites x and y, and B has only x.
 */
import { expect, test } from "vitest";
import * as LDuvov_compiler from "../core/compiler/lDuvov_compiler.ts";
import * as Mods from "../core/dataStructures/mods.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import { compile, names, print_rules } from "./compile.ts";

const agents = `%agent: A(x{u p}, y)
%agent: B(x)
`;

test("variables use those before them, and may be given other values", () => {
	const text = `${agents}%var: 'a' 2\n%var: 'b' 'a' * 3\n%mod: [T] > 1 do $UPDATE 'b' 1;`;
	// Compiles the same text with the given values in place of the definitions, and keeps only the
	// definitions in their order.
	const definitions = (overwrites: LDuvov_compiler.overwrites) =>
		compile(text, { overwrites }).model.variables.map(
			([, [definition]]) => definition,
		);
	expect(definitions([["a", Nbr.F(5)]])[0]).toEqual({
		kind: "Const",
		value: Nbr.F(5),
	});
	// Variables are named by their index: 'b' is the second, so 1.
	expect(compile(text).updated_variables).toEqual([1]);
	for (const [overwrites, message] of [
		[["a", "a"], "'a' is given another value more than once"],
		[["q"], "no variable 'q'"],
	] as const)
		expect(() =>
			definitions(overwrites.map((name) => [name, Nbr.one])),
		).toThrow(message);
	// 'c' may use neither itself nor 'd', which comes later.
	for (const name of ["c", "d"])
		expect(() => compile(`%var: 'c' '${name}'\n%var: 'd' 1`)).toThrow(
			`'${name}' is not yet defined here`,
		);
});

test("a rate that counts agents becomes a variable behind all others", () => {
	const compiled = compile(
		`${agents}%var: 'rate_of_rule_1' |A()|\nA(y[1]), B(x[1]) @ 'rate_of_rule_1' + |B()| {2 * |A()| : |B()|}\n%token: t\nA() @ |t|`,
	);
	// The model already has a 'rate_of_rule_1', so the new variable gets an underscore behind its
	// name. The second rule counts a token and no agents, and its rate stays where it is.
	expect(print_rules(compiled)).toEqual([
		"A(y[1]), B(x[1]) @ 'rate_of_rule_1_' {'unary_rate_of_rule_1' : 'distance_of_rule_1'}",
		"A() @ |t|",
	]);
	expect(compiled.model.variables.map(([[name]]) => name)).toEqual([
		"rate_of_rule_1",
		"rate_of_rule_1_",
		"unary_rate_of_rule_1",
		"distance_of_rule_1",
	]);
});

/** The partners of each site, as `A.y-B.x`. */
function bonds({ scope }: ReturnType<typeof compile>): readonly string[] {
	const { signatures, contact_map } = scope;
	const site = (agent: number, site: number) => {
		const [name, sites] = signatures.agents.decls[agent];
		return `${name}.${sites.decls[site][0]}`;
	};
	// Goes through the map from every site, so a bond between two different sites is listed once
	// from either end.
	return contact_map.flatMap((sites, agent) =>
		sites.flatMap(({ partners }, place) =>
			Mods.Int2SetMap.Set.elements(partners).map(
				(partner) => `${site(agent, place)}-${site(...partner)}`,
			),
		),
	);
}

test("the contact map holds the bonds of rules and initial states", () => {
	const compiled = compile(
		`${agents}A(y[./1]), B(x[./1]) @ 1\n%init: 1 A(x[1]), A(x[1])\n%plot: |A(x[1]), B(x[1])|`,
	);
	// A.x-A.x comes from the initial state and the other two from the rule. The bond in the plot
	// adds nothing: it only asks.
	expect(bonds(compiled)).toEqual(["A.x-A.x", "A.y-B.x", "B.x-A.y"]);

	// Whoever types an effect sees by the entries whether a bond was new.
	const entries = compiled.scope.contact_map.flat();
	const type = (text: string) => {
		// The outer lists are copied but their entries are shared. An entry that is still the same
		// object afterwards was not replaced, which is what the comparison by identity relies on.
		const contact_map = compiled.scope.contact_map.map((sites) => [...sites]);
		for (const effect of Kparser4.standalone_effect_list(text))
			LDuvov_compiler.modif_expr_of_ast(
				{ ...compiled.scope, contact_map },
				effect,
			);
		return contact_map.flat().every((entry, i) => entry === entries[i]);
	};
	// The rule has already made A.y-B.x known, while a bond between two y of A is new.
	expect(type("$ADD 1 A(y[1]), B(x[1]); $DEL 1 A()")).toBe(true);
	expect(type("$ADD 1 A(y[1]), A(y[1])")).toBe(false);
});

test("where partners are declared, other bonds are refused", () => {
	const declared = "%agent: A(x[y.B], y)\n%agent: B(y[x.A])\n";
	expect(compile(`${declared}A(x[1]), B(y[1]) @ 1`).warnings).toEqual([]);
	expect(() => compile(`${declared}A(y[1]), B(y[1]) @ 1`)).toThrow(
		"forbids a bond from here to site 'y' of agent 'A'",
	);
	// A names B's y as a partner, but B's y names nobody. The error points at the y within the
	// brackets: lines count from 1 and characters from 0.
	expect(() => compile("%agent: A(x[y.B])\n%agent: B(y)")).toThrow(
		expect.objectContaining({
			message: expect.stringContaining("not the other way round"),
			range: expect.objectContaining({ from: { line: 1, chr: 12 } }),
		}),
	);
	expect(() => compile("%agent: A(x[x.A])\n%agent: B(y)\n%agent: A()")).toThrow(
		"already declared",
	);
});

test("a long sum is no danger to the stack", () => {
	// A walk that calls itself once for each term would go 100,000 calls deep. The sum is used in
	// a plot and in a rate, so both ways through the compiler meet it.
	const sum = Array(100_000).fill("'k' * |A()|").join(" + ");
	const compiled = compile(`${agents}%var: 'k' 1\n%plot: ${sum}\nA() @ ${sum}`);
	// 'k' has index 0, so the variable made for the rate comes right behind it.
	expect(names(compiled).variable(1)).toBe("'rate_of_rule_1'");
});
