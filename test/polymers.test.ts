/** Which bonds the analyser finds to form chains without end. */
import { expect, test } from "vitest";
import type * as Analyser_requests from "../core/api/analyser_requests.ts";
import type * as Public_data from "../core/api/public_data.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import * as All_states from "./all_states.ts";
import { analyser } from "./analyser.ts";

/** Of the contact map, and of what may follow what. */
const accuracies: readonly Parameters<
	Analyser_requests.results["get_polymers"]
>[] = [
	["low", "low"],
	["low", "medium"],
	["medium", "low"],
	["high", "full"],
];

/** Each chain as its links, `A.l-A.r`. */
const print = ({ map }: Public_data.polymers): readonly string[] =>
	map.map((links) =>
		links
			.map((ends) =>
				ends.map(({ agent, site_name }) => `${agent}.${site_name}`).join("-"),
			)
			.join(" "),
	);

test("bonds that can follow one another without end are told in both directions", () => {
	const chain = ["A.l-A.r", "A.r-A.l"];
	/** The chains at each accuracy; where there is one list, it's the same at all. */
	const cases: readonly (readonly [
		rules: string,
		...chains: (readonly string[])[],
	])[] = [
		["A(r[./1]), A(l[./1]) @ 1", chain],
		// No A is ever bound twice.
		["A(l[.], r[./1]), A(l[./1], r[.]) @ 1", chain, [], chain, []],
		// Two agents that hold each other with both hands.
		["A(l[./1], r[./2]), A(r[./1], l[./2]) @ 1", chain, [], chain, []],
		// A rule that never applies.
		["A(r[./1]), A(l[./1]), B(t[_]) @ 1", chain, [], [], []],
		["A(r[./1]), A(r[./1]) @ 1", []],
		["A(r[./1]), A(r[./1]) @ 1\nA(l[./1]), A(l[./1]) @ 1", ["A.l-A.l A.r-A.r"]],
		[
			"A(r[./1]), A(l[./1]) @ 1\nA(l[./1]), B(t[./1]) @ 1\nA(r[./1]), B(u[./1]) @ 1",
			["A.l-A.r A.l-B.t B.u-A.r", "A.r-A.l A.r-B.u B.t-A.l"],
		],
	];
	for (const [rules, ...chains] of cases) {
		const { get_polymers } = analyser(
			`%agent: B(u, t)\n%agent: A(r, l)\n%init: 1 B(), A()\n${rules}`,
		);
		expect([
			rules,
			...accuracies.map((one) => print(get_polymers(...one))),
		]).toEqual([rules, ...accuracies.map((_, i) => chains[i] ?? chains[0])]);
	}
});

/** Agents that bind and let go in many ways, if only their other sites are as they should. */
function chaining_model(seed: number): string {
	const state = Random_state.make(seed);
	const one_of = <T>(values: readonly T[]) =>
		values[Random_state.int(state, values.length)];
	const agent = (bond: string): string => {
		const [site, other] = one_of(["xy", "xz", "yx", "yz", "zx", "zy"]);
		const test = one_of(["[.]", "[_]", "[_/.]", "[y.A]", "{u}", "{u/p}", ""]);
		return `${one_of(["A", "A", "B"])}(${site}[${bond}], ${other}${test})`;
	};
	const rules = Array.from({ length: one_of([2, 3, 4, 5]) }, () => {
		const bond = one_of(["./1", "./1", "./1", "1/.", "1"]);
		return `${agent(bond)}, ${agent(bond)} @ 1`;
	});
	return [
		"%agent: A(x{u p}, y{u p}, z{u p})",
		"%agent: B(x{u p}, y{u p}, z{u p})",
		`%init: ${one_of([2, 3, 4])} A()`,
		`%init: ${one_of([1, 2])} B()`,
		...rules,
	].join("\n");
}

/** By link: those that have followed it, through three agents side by side. */
type followers = Map<string, Set<string>>;

function add_followers(followers: followers, state: All_states.state): void {
	state.forEach(({ type, links }, middle) => {
		for (const [site, [agent, end]] of links)
			for (const [next_site, [next_agent, next_end]] of links) {
				if (new Set([agent, middle, next_agent]).size < 3) continue;
				const link = `${state[agent].type}.${end}-${type}.${site}`;
				const next = `${type}.${next_site}-${state[next_agent].type}.${next_end}`;
				followers.set(link, (followers.get(link) ?? new Set()).add(next));
			}
	});
}

/** By link: all those that chains have led to from there. */
function reached(followers: followers): ReadonlyMap<string, Set<string>> {
	const reached = new Map<string, Set<string>>();
	for (const [link, next] of followers) {
		const links = new Set(next);
		for (const one of links)
			for (const next of followers.get(one) ?? []) links.add(next);
		reached.set(link, links);
	}
	return reached;
}

test("no chain that can grow is missing", () => {
	let found = 0;
	for (let seed = 0; seed < 300; seed++) {
		const text = chaining_model(seed);
		const { ast } = Model_text.read([{ name: "model", text }]);
		const followers: followers = new Map();
		All_states.explore(ast, (state) => add_followers(followers, state));
		const all = reached(followers);
		const together = [...all].flatMap(([link, others]) =>
			[...others]
				.filter((other) => all.get(other)?.has(link))
				.map((other) => [link, other]),
		);
		found += together.length;
		const { get_polymers } = analyser(text);
		for (const accuracy of accuracies) {
			const polymers = print(get_polymers(...accuracy)).map((polymer) =>
				polymer.split(" "),
			);
			const missing = together.filter(
				(pair) =>
					!polymers.some((links) => pair.every((link) => links.includes(link))),
			);
			expect([text, accuracy, missing]).toEqual([text, accuracy, []]);
		}
	}
	expect(found).toBeGreaterThan(200);
});
