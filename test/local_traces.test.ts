/** What becomes of the agents of a type, as graphs. */
import { expect, test } from "vitest";
import type * as Graph_loggers_sig from "../core/logging/graph_loggers_sig.ts";
import * as Export from "../core/Zoze_rep/export/export.ts";
import * as All_states from "./all_states.ts";
import { analysed } from "./analyser.ts";
import { small_models } from "./small_models.ts";

/** Each edge with the labels of its ends, like `A -rule-> B`. */
function edges({ nodes, edges }: Graph_loggers_sig.graph): readonly string[] {
	const labels = new Map(
		nodes.map(({ id, directives }) => [id, directives.label]),
	);
	return edges.map(({ source, target, directives: { label, linestyle } }) => {
		// Dashed edges are drawn without a rule, and so become a plain dotted arrow.
		const arrow = linestyle === "dashed" ? "..>" : `-${label ?? ""}->`;
		return `${labels.get(source)} ${arrow} ${labels.get(target)}`;
	});
}

/**
 * Given as the receiver of warnings where none should come, so that a warning ends the test with
 * its own text.
 */
const unexpected = (sentence: string): never => {
	throw new Error(sentence);
};

const whole = { use_macrotransitions: false, show_rule_names: true };
const macro = { use_macrotransitions: true, show_rule_names: true };

test("a local trace leads agents of a type from their beginnings to their ends", () => {
	const traces = analysed(`
%agent: K(s)
%agent: S(k, x{u p}, y{u p})
'bind' K(s[./1]), S(k[./1]) @ 1
'mark' K(s[1]), S(k[1], x{u/p}) @ 1
'gone' K()- @ 1
'new' S(x{p})+ @ 1
'fade' S(k[.], x{p})- @ 1
%init: 1 K(), S()`).reports.local_traces(whole, unexpected);
	// The site y of S is in no title: no rule tests or changes it.
	expect(traces.map(({ title, file_name }) => [title, file_name])).toEqual([
		["K(s[#])", "K_s_1"],
		["S(k[#], x{#})", "S_k_x_2"],
	]);
	// Only a bound S can be marked, and removing K frees its partner, so 'gone' leads back to the
	// free states. An S ends by 'fade' only when it is free and x is p.
	expect(edges(traces[1].graph)).toEqual([
		"S(k[.], x{u}) -bind-> S(k[s.K], x{u})",
		"S(k[.], x{p}) -bind-> S(k[s.K], x{p})",
		"S(k[s.K], x{u}) -mark-> S(k[s.K], x{p})",
		"S(k[s.K], x{u}) -gone-> S(k[.], x{u})",
		"S(k[s.K], x{p}) -gone-> S(k[.], x{p})",
		"beginning -new-> S(k[.], x{p})",
		"beginning -initial mixture-> S(k[.], x{u})",
		"S(k[.], x{p}) -fade-> end",
	]);
});

/** Sites that change freely once z is on. */
const free_sites = (names: readonly string[]): string => `
%agent: P(${names.map((name) => `${name}{u p}`)}, z{off on})
'on' P(${names.map((name) => `${name}{u}`)}, z{off/on}) @ 1
${names.map((name) => `'${name}' P(${name}{u/p}, z{on}) @ 1\n`).join("")}
%init: 1 P()`;

test("macrotransitions don't combine steps that have nothing to do with each other", () => {
	const [{ graph }] = analysed(free_sites(["a", "b"])).reports.local_traces(
		macro,
		unexpected,
	);
	// Once z is on, a and b change independently, so the graph splits into one part for each.
	// Dotted arrows lead from the full state to the parts, in place of a square of all four
	// combinations.
	expect(edges(graph)).toEqual([
		"P(a{u}, b{u}, z{off}) -on-> P(a{u}, b{u}, z{on})",
		"P(a{u}, z{on}) -a-> P(a{p}, z{on})",
		"P(b{u}, z{on}) -b-> P(b{p}, z{on})",
		"beginning -initial mixture-> P(a{u}, b{u}, z{off})",
		"P(a{u}, b{u}, z{on}) ..> P(a{u}, z{on})",
		"P(a{u}, b{u}, z{on}) ..> P(b{u}, z{on})",
	]);
	const many = analysed(free_sites([..."abcdefghijklmnopqrst"])).reports;
	const sentences: string[] = [];
	const warn = (sentence: string) => sentences.push(sentence);
	// Twenty sites with two states each would make over a million combinations, so the trace is
	// given up with a warning.
	expect(many.local_traces(whole, warn)).toEqual([]);
	expect(sentences).toEqual([
		expect.stringMatching(/^P\(a.*\) can be in more than 500 states/),
	]);
	// The beginning, the state with z off and the full state with z on make 3 nodes, and each of
	// the 20 sites adds 2.
	expect(many.local_traces(macro, unexpected)[0].graph.nodes).toHaveLength(43);
});

/** What an agent like `A x{u} y[.] ` becomes along the edges of a rule, one after the other. */
function successors(
	agent: string,
	edges: readonly string[],
	rule: string | undefined,
): ReadonlySet<string> {
	// The loop below also reaches what is added to the set while it runs, so edges of the rule are
	// followed one after another. An agent found twice is not added again, which lets the loop
	// end.
	const found = new Set([agent]);
	for (const one of found)
		for (const edge of edges) {
			// An edge of another rule, or a dotted one, doesn't contain this arrow and leaves the
			// second part undefined.
			const [before, after] = edge.split(` -${rule}-> `);
			if (after === undefined || !All_states.agent_fits(one, before)) continue;
			const sites = All_states.parts(after.slice(after.indexOf("(") + 1, -1));
			found.add(
				sites.reduce((agent, site) => {
					// The name with its bracket finds the site to replace. For `x{p}` in `A x{u}
					// y[.] ` that is `x{`, found at place 2, and everything up to the next space
					// gives way, which makes `A x{p} y[.] `. The space at the end of an agent
					// closes its last site.
					const [start] = /^\w+./.exec(site) ?? [""];
					const place = agent.indexOf(` ${start}`) + 1;
					return (
						agent.slice(0, place) +
						site +
						agent.slice(agent.indexOf(" ", place))
					);
				}, one),
			);
		}
	return found;
}

test("whatever happens to an agent is in its local traces", () => {
	let found = 0;
	for (const { text, ast, results } of small_models(150)) {
		const { reports } = Export.create(() => ast);
		// Steps name their rule by number, edges by label or, without a label, by the text of the
		// rule. Variables get an empty name to keep the numbers in place.
		const names = results
			.get_pos_of_rules_and_vars()
			.map(([node]) =>
				node.kind === "rule" ? node.rule.label || node.rule.ast : "",
			);
		const steps = All_states.agent_steps(ast);
		for (const settings of [whole, macro])
			for (const { title, graph } of reports.local_traces(
				settings,
				unexpected,
			)) {
				// The title `S(k[#], x{#})` gives the type S and the beginnings `k[` and `x{`,
				// which are enough to recognise the parts of an agent that the trace shows.
				const [type, sites] = title.slice(0, -1).split("(");
				const shown = All_states.parts(sites).map((site) => site.split("#")[0]);
				const all = edges(graph);
				const missing = steps.filter(({ rule, from, to }) => {
					// The space keeps a type from matching another whose name begins with it.
					if (!from.startsWith(`${type} `)) return false;
					const changed = to
						.split(" ")
						.filter(
							(part) =>
								!from.includes(` ${part} `) &&
								shown.some((site) => part.startsWith(site)),
						);
					if (changed.length > 0) found++;
					// One successor must show all changes of the step together; changes spread
					// over several would not do. A step that changes nothing shown passes, as the
					// agent itself is among the successors.
					return ![...successors(from, all, names[rule])].some((agent) =>
						changed.every((part) => agent.includes(` ${part} `)),
					);
				});
				// The model, title and settings are the same on both sides and are there to be
				// seen when the test fails.
				expect([text, title, settings, missing]).toEqual([
					text,
					title,
					settings,
					[],
				]);
			}
	}
	// Without enough steps that change a shown site, the checks above would pass for want of
	// anything to check.
	expect(found).toBeGreaterThan(150);
});
