/** Compiled models as whoever writes equations about them sees them. */
import { expect, test } from "vitest";
import type * as Renaming from "../core/dataStructures/renaming.ts";
import * as Pattern from "../core/site_graphs/pattern.ts";
import * as Pattern_env from "../core/site_graphs/pattern_env.ts";
import * as Alg_expr from "../core/terms/alg_expr.ts";
import * as Symmetric_sites from "../core/Zoze_rep/export/symmetric_sites.ts";
import * as Pattern_group_action from "../core/Zoze_rep/symmetries/pattern_group_action.ts";
import * as Patterns_extra from "../core/Zoze_rep/symmetries/patterns_extra.ts";
import * as Symmetry_interface from "../core/Zoze_rep/symmetries/symmetry_interface.ts";
import { analyser } from "./analyser.ts";
import { compile } from "./compile.ts";
import { compiled } from "./run.ts";

const symmetric_sites = (text: string) =>
	Symmetric_sites.get_symmetric_sites(analyser(text), compile(text));

/**
 * Compiles the text once for the rules and once for the symmetries, so both speak of the same
 * model. Without rates, get_compil receives undefined as its convention.
 */
const view = async (text: string, rates?: 0 | 1 | 2) =>
	Symmetry_interface.get_compil(
		await compiled(text),
		symmetric_sites(text),
		rates,
	);

test("a rule has a name and a divisor for each rate that is not 0", async () => {
	// The rate in braces is the one within a complex. 'pair' has both rates and so two names,
	// while 'ring' has 0 outside and 'far' 0 inside, which leaves one name each. 'idle' has no
	// rate but 0 and gives no row at all.
	const text = `%agent: A(x, y{u p}, c{=0/+=2})
		%var: 'k' 2
		%plot: |A(y{p})| / 'k'
		%plot: |A(c{>=1})|
		'pair' A(x[./1]), A(x[./1]) @ 'k' {1}
		'ring' A(x[./1]), A(x[./1]) @ 0 {1}
		'far' A(x[./1]), A(x[./1]) @ 1 {0}
		'open' A(x[_]), A(y{u/p}) @ 1 {2}
		A(y{u/p}), A(y{u}) @ 1
		'idle' A(c{+=1}) @ 0`;
	const names = [
		"pair",
		"pair (within a complex)",
		"ring (within a complex)",
		"far",
		// The second agent may be the partner of the first one.
		"open (within a complex)",
		"open",
		"open (within a complex)",
		"A(y{u/p}), A(y{u})",
	];
	// Divisors match the names above by position. The two agents of 'pair' ask for the same, so
	// exchanging them gives the same left side and a divisor of 2. The agents of 'open' ask for
	// different things, hence 1.
	const cases = [
		[0, [1n, 1n, 1n, 1n, 1n, 1n, 1n, 1n]],
		[1, [2n, 2n, 2n, 2n, 1n, 1n, 1n, 2n]],
		// Only one of the last two agents changes.
		[2, [2n, 2n, 2n, 2n, 1n, 1n, 1n, 1n]],
	] as const;
	for (const [rate_convention, divisors] of cases) {
		const compil = await view(text, rate_convention);
		// One row for each rule and each of its modes. The divisor is asked of the rule alone, so
		// both modes of 'pair' carry the same one.
		expect(
			compil.model.rules.flatMap((rule) =>
				Symmetry_interface.valid_modes(rule).map((mode) => [
					Symmetry_interface.rate_name(compil, rule, mode),
					Symmetry_interface.divide_rule_rate_by(compil, rule),
				]),
			),
		).toEqual(names.map((name, i) => [name, divisors[i]]));
	}
	const compil = await view(text);
	expect(Symmetry_interface.string_of_var_id(compil, 0)).toBe("k");
	expect(Symmetry_interface.get_obs_titles(compil)).toEqual([
		"[T]",
		"|A(y{p})| / k",
		"|A(c{>=1})|",
	]);
});

// Sites that nothing tells apart

/** Whatever x does, y does as well. */
const alike = `%agent: A(x{u p}, y{u p})
	%agent: B(z)
	%agent: C(c{=0/+=3})
	A(x[./1]), A(x[./1]) @ 1
	A(x[./1]), A(y[./1]) @ 1
	A(y[./1]), A(x[./1]) @ 1
	A(y[./1]), A(y[./1]) @ 1
	A(x[./1]), B(z[./1]) @ 1
	A(y[./1]), B(z[./1]) @ 1
	A(x[z.B/.]) @ 1
	A(y[z.B/.]) @ 1
	A(x{u/p}) @ 1
	A(y{u/p}) @ 1
	A(x{p}, y{p})- @ 1
	C(c{+=1}) @ 1
`;

test("a pattern that an exchange changes tells the sites apart", () => {
	// The three answers are for exchanging bonds alone, states alone, and both together. In the
	// pair A(x{u}, y{p}), A(x{p}, y{u}), exchanging the states of both agents would give the pair
	// back, but exchanging those of one agent does not, hence false.
	const patterns = [
		["A()", true, true, true],
		["A(x[1]), A(x[1])", false, true, false],
		["A(x[.], y[.])", true, true, true],
		["A(x{u}, y{u})", true, true, true],
		["A(x{u}, y{p})", true, false, false],
		["A(x{u}, y{p}), A(x{p}, y{u})", true, false, false],
		["A(x{u}[.], y{p}[.])", true, false, false],
		["A(x{u}[.], y{u}[_])", false, true, false],
	] as const;
	for (const [pattern, ...expected] of patterns) {
		// The rules of this model treat x and y alike, so a difference between them can come from
		// the plotted pattern alone.
		const text = `${alike}%plot: |${pattern}|`;
		const { scope, model } = compile(text);
		const [mixture] = model.observables.flatMap(Alg_expr.extract_cc);
		// Type 0 is A, the first agent declared, and sites 0 and 1 are its x and y. Another order
		// in the declarations would need other numbers here.
		const is_invariant = (states: boolean, bonds: boolean) =>
			Pattern_group_action.is_pattern_invariant(
				Patterns_extra.of_mixture(scope.signatures, mixture),
				{ agent_type: 0, sites: [0, 1], states, bonds },
			);
		const [found] = symmetric_sites(text);
		expect([
			pattern,
			is_invariant(false, true),
			is_invariant(true, false),
			is_invariant(true, true),
		]).toEqual([pattern, ...expected]);
		// The analysis of the whole model has to agree with the test of the single pattern: a list
		// that is not empty means that the sites may still be exchanged in that way.
		expect([
			pattern,
			found.over_binding_states.length > 0,
			found.over_internal_states.length > 0,
			found.over_full_states.length > 0,
		]).toEqual([pattern, ...expected]);
	}
});

test("all that exchanges make of a species is one class, with one representative", async () => {
	// After the initial species come the members of its class, each with its weight. In the pair
	// of A, each agent can hold the bond at x or y, which makes four combinations. Two of them are
	// the same species, so the weights are 2, 1 and 1.
	const cases = [
		["B()", "1 B(z[.])"],
		["C(c{=2})", "1 C(c{=2})"],
		["A(x{u}, y{p})", "1 A(x{p}[.], y{u}[.])", "1 A(x{u}[.], y{p}[.])"],
		// Either A may be turned round, which gives the first one in two ways.
		[
			"A(x[1]), A(x[1])",
			"2 A(x{u}[1], y{u}[.]), A(x{u}[.], y{u}[1])",
			"1 A(x{u}[.], y{u}[1]), A(x{u}[.], y{u}[1])",
			"1 A(x{u}[1], y{u}[.]), A(x{u}[1], y{u}[.])",
		],
		[
			"A(x{p}[1]), B(z[1])",
			"1 A(x{p}[.], y{u}[1]), B(z[1])",
			"1 A(x{p}[1], y{u}[.]), B(z[1])",
			"1 A(x{u}[.], y{p}[1]), B(z[1])",
			"1 A(x{u}[1], y{p}[.]), B(z[1])",
		],
	];
	for (const [init, ...expected] of cases) {
		// The amount 0 does not matter: the species is listed all the same.
		const compil = await view(`${alike}%init: 0 ${init}`);
		const [species] = Symmetry_interface.species_of_initial_state(compil);
		const members = Symmetry_interface.equiv_class_of_pattern(compil, species);
		expect(
			members.map(
				({ pattern, weight }) =>
					`${weight} ${Symmetry_interface.print_chemical_species(compil, pattern)}`,
			),
		).toEqual(expected);
		// toBe asks for the very same object, so the first member has to be the representative
		// itself and not an equal copy.
		for (const { pattern } of members)
			expect(Symmetry_interface.get_representative(compil, pattern)).toBe(
				members[0].pattern,
			);
	}
});

/** What can come out when these species meet, and in how many ways. */
function outcomes(
	compil: Symmetry_interface.t,
	species: readonly Pattern.cc[],
	met: Set<Pattern.cc>,
): ReadonlyMap<string, number> {
	// The keys leave out the rule. What a rule about x does to one species may be done by its twin
	// about y to another, and the sums must still agree.
	const ways = new Map<string, number>();
	for (const rule of compil.model.rules)
		for (const found of places(compil, rule.connected_components, species)) {
			const { edges, instance } = Symmetry_interface.disjoint_union_sigs(
				compil,
				found,
			);
			// This changes edges in place, so the products can be read from it only afterwards.
			Symmetry_interface.apply_sigs(compil, rule, instance, edges);
			const made = Symmetry_interface.connected_components_of_mixture(
				compil,
				edges,
			);
			// Each product is replaced by the representative of its class, and the names are
			// sorted. Products that differ by an exchange or by their order thus share one key.
			const text = made
				.map((one) =>
					Symmetry_interface.print_chemical_species(
						compil,
						Symmetry_interface.get_representative(compil, one),
					),
				)
				.sort()
				.join(" + ");
			ways.set(text, (ways.get(text) ?? 0) + 1);
			// The products themselves go in, not their representatives, so that other members of a
			// class are visited as well.
			for (const one of made) met.add(one);
		}
	return ways;
}

type place = {
	readonly species: Pattern.cc;
	readonly embedding: Renaming.t;
};

/** All ways to find each pattern in a species of its own. */
const places = (
	compil: Symmetry_interface.t,
	[first, ...patterns]: readonly Pattern.id[],
	species: readonly Pattern.cc[],
): readonly (readonly place[])[] =>
	first === undefined
		? species.length === 0
			? [[]]
			: []
		: species.flatMap((one, i) => {
				const { content } = Pattern_env.get(compil.model.domain, first);
				// Removes one position and not all equal species, so a species given twice can
				// serve two patterns. As the recursion accepts an end without patterns only when
				// no species is left, each species is used exactly once.
				const others = places(compil, patterns, species.toSpliced(i, 1));
				return Pattern.embeddings(content, one).flatMap((embedding) =>
					others.map((rest) => [{ species: one, embedding }, ...rest]),
				);
			});

test("the same becomes of all species of a class, as often", async () => {
	const compil = await view(`${alike}%init: 1 A() %init: 1 B()`);
	const met = new Set(Symmetry_interface.species_of_initial_state(compil));
	let compared = 0;
	// The loop also visits the species that come out.
	for (const one of met) {
		// Chains of A grow without end through x and y. Larger species are not followed up, or the
		// set would keep growing while the loop walks through it.
		if (Pattern.size_of_cc(one) > 2) continue;
		const [first, ...others] = Symmetry_interface.equiv_class_of_pattern(
			compil,
			one,
		);
		const partners = [...met].slice(0, 3).map((partner) => [partner]);
		// The empty list stands for a species on its own, the others for a meeting with one of at
		// most three species met so far.
		for (const around of [[], ...partners]) {
			const expected = outcomes(compil, [first.pattern, ...around], met);
			for (const { pattern } of others) {
				expect(outcomes(compil, [pattern, ...around], met)).toEqual(expected);
				compared++;
			}
		}
	}
	// Classes with one member compare nothing, so without this count the test could pass with
	// hardly a comparison made.
	expect(compared).toBeGreaterThan(100);
});
