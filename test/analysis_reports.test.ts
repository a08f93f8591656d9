/** How information flows in a model, and what the analyser itself knows of it. */
import { expect, test } from "vitest";
import type * as Json from "../core/dataStructures/json.ts";
import * as Settings from "../core/Zoze_rep/reachability_analysis/settings.ts";
import { analysed } from "./analyser.ts";

/**
 * A sink is given pieces that need not be whole lines, so they are joined before they are split.
 * The last piece is dropped: "a\nb\n" gives a, b and an empty text after the final break.
 */
function lines(print: (sink: Json.sink) => void): readonly string[] {
	let text = "";
	print((part) => {
		text += part;
	});
	return text.split("\n").slice(0, -1);
}

// In the expected lists, an entry names the first entry of its group. For A, entries 0 and 1 are
// states and bonds of x, 2 and 3 those of y, 4 and 5 those of z. The states of y and z are used
// together with those of x, so entries 2 and 4 read 0:x, while each bond stands for itself. C,
// with one site, is not listed.
test("sites that rules use together stand with the first of them", () => {
	const { reports } = analysed(`
%agent: A(x{u p}, y{u p}, z{u p})
%agent: B(x, y{u p})
%agent: C(x)
A(x{u/p}, y{u}) @ 1
A(x{p}), A(z{u/p}) @ 1
B(x[./1]), C(x[./1]) @ 1
B(y{u/p}), B(y{p}) @ 1
%init: 1 A(), B(), C()`);
	// Each name stands for states, then for bonds.
	expect(lines(reports.stochastic_flow)).toEqual([
		"agent_type:0:A",
		"site_type:[|0:x; 1:x; 0:x; 3:y; 0:x; 5:z|]",
		"agent_type:1:B",
		"site_type:[|0:x; 1:y; 2:y|]",
	]);
});

test("information flows from what a rule asks to what it changes", () => {
	const flow = (model: string): readonly string[] => {
		const { nodes, edges } = analysed(model).reports.ode_flow();
		// Edges name their ends by id only, and this finds the labels.
		const labels = new Map(
			nodes.map(({ id, directives }) => [id, directives.label]),
		);
		// A dashed edge crosses a bond from one agent to its partner, a solid one stays within an
		// agent.
		return edges.map(({ source, target, directives: { linestyle } }) => {
			const arrow = linestyle === "dashed" ? "..>" : "->";
			return `${labels.get(source)} ${arrow} ${labels.get(target)}`;
		});
	};
	// A, B and C are bound in a row, so that information can pass from one end to the other only
	// through both bonds of B.
	const chain = `
%agent: A(x, s{u p}, t{u p})
%agent: B(a, c, s{u p})
%agent: C(b, s{u p})
%init: 1 A(x[1]), B(a[1], c[2]), C(b[2])
`;
	// In the first case, s of A is asked and s of C changes, so the flow runs through x, a, c and
	// b. The second rule of that case asks nothing of other sites and adds no edge. In the last
	// case, A and C are not bound in the rule, and nothing flows.
	const cases: readonly (readonly [rules: string, flow: readonly string[]])[] =
		[
			// Along the bonds, and no further than to what changes.
			[
				`A(x[1], s{u}), B(a[1], c[2]), C(b[2], s{u/p}) @ 1
			A(t{u/p}) @ 1`,
				[
					"A(s{#}) -> A(x[#])",
					"B(a[#]) -> B(c[#])",
					"C(b[#]) -> C(s{#})",
					"A(x[#]) ..> B(a[#])",
					"B(c[#]) ..> C(b[#])",
				],
			],
			// The partner that isn't shown is set free.
			["A(x[_/.], s{u}) @ 1", ["A(s{#}) -> A(x[#])", "A(x[#]) ..> B(a[#])"]],
			// What is removed is gone with all its sites.
			["C(s{p})- @ 1", ["C(s{#}) -> C(b[#])", "C(b[#]) ..> B(c[#])"]],
			["A(s{u}), C(s{u/p}) @ 1", []],
		];
	// The rules are compared along with their flow so that a failure tells which case it belongs
	// to.
	for (const [rules, expected] of cases)
		expect([rules, flow(chain + rules)]).toEqual([rules, expected]);
});

test("the analyser lists what it knows of a model", () => {
	const { reports } = analysed(`
%agent: A(x, c{=0/+=3})
%agent: B(a{u p})
'bind' A(x[./1], c{+=1}), B(a[./1]) @ 1
'mark' A(x[1]), B(a{u/p}[1]) @ 1
'gone' B()- @ 1
%obs: 'pairs' |A(x[_])|
%var: 'half' 0.5
%init: 1 A(), B()`);
	// The numbers given here are used in the lines below them. Sites stand in the order of their
	// names, c before x, and the a of B counts twice, for its states and for its bond. The dual 1:
	// 1: 3: 1 says that site 1 in state 1, A(x[a.B]), is the other end of site 3 in state 1.
	expect(lines(reports.names)).toEqual([
		"agents: 0: A",
		"agents: 1: B",
		"sites: 0: A(c{0..3})",
		"sites: 1: A(x[#])",
		"sites: 2: B(a{#})",
		"sites: 3: B(a[#])",
		"states: 1: 0: A(x[.])",
		"states: 1: 1: A(x[a.B])",
		"states: 2: 0: B(a{u})",
		"states: 2: 1: B(a{p})",
		"states: 3: 0: B(a[.])",
		"states: 3: 1: B(a[x.A])",
		"duals: 1: 1: 3: 1",
		"duals: 3: 1: 1: 1",
	]);
	// The counter ends at 3, so 'bind' can add 1 only from 0..2 and leaves 1..3. Removing a B that
	// may be bound frees a partner that the rule doesn't show, which is the half unbinding.
	expect(lines(reports.model)).toEqual([
		"variables: 0: pairs: |A(x[_])|",
		"variables: 0: pairs: left-hand side: 0: A(x[a.B])",
		"variables: 1: half: 0.5",
		"rules: 0: bind: left-hand side: 0: A(c{0..2}, x[.])",
		"rules: 0: bind: right-hand side: 0: A(c{1..3}, x[a.B])",
		"rules: 0: bind: left-hand side: 1: B(a[.])",
		"rules: 0: bind: right-hand side: 1: B(a[x.A])",
		"rules: 0: bind: binding: 0.x - 1.a",
		"rules: 0: bind: counter: 0.c: +1",
		"rules: 1: mark: left-hand side: 0: A(x[a.B])",
		"rules: 1: mark: left-hand side: 1: B(a{u}[x.A])",
		"rules: 1: mark: right-hand side: 1: B(a{p}[x.A])",
		"rules: 1: mark: bond: 0.x - 1.a",
		"rules: 2: gone: left-hand side: 0: B()",
		"rules: 2: gone: half unbinding: 0.a",
		"rules: 2: gone: deletion: 0",
		"initial states: 0: right-hand side: 0: A(c{0..0}, x[.])",
		"initial states: 0: right-hand side: 1: B(a{u}[.])",
		"initial states: 0: creation: 0",
		"initial states: 0: creation: 1",
	]);
	// Only a selection is checked, in whatever order it comes. In the last line, 'gone' frees x of
	// an A that it never mentions.
	expect(lines(reports.quarks)).toEqual(
		expect.arrayContaining([
			"agent_test: B: gone: 0",
			"site_test: A(x[a.B]): pairs: 0",
			"site_modif_plus: B(a{p}): mark: 1",
			"site_modif_minus: B(a{u}): mark: 1",
			"agent_modif_minus: B: gone: 0",
			"site_modif_plus: A(x[.]): gone: side effect of 0",
		]),
	);
	// Numbers are positions of agents in the two rules: 'bind' makes the bond that 'mark' asks of
	// its agents 0 and 1. 'mark' takes away the a{u} that it needs itself, but no rule is listed
	// with itself.
	expect(lines((sink) => reports.influences("low", sink))).toEqual([
		"wake_up: bind -> mark: 0 -> 0, 1 -> 1",
		"wake_up: bind -> pairs: 0 -> 0",
		"wake_up: gone -> bind: side effect of 0 -> 0",
		"inhibition: gone -> bind: 0 -> 1",
		"inhibition: gone -> mark: side effect of 0 -> 0, 0 -> 1",
		"inhibition: gone -> pairs: side effect of 0 -> 0",
	]);
});

test("the analyser tells of its steps as much as is asked for", () => {
	const told = (level: Settings.level): readonly string[] => {
		const lines: string[] = [];
		// Each line goes to the list as it is written, and the answer about dead rules is not
		// looked at.
		const log = { level, write: (line: string) => lines.push(line) };
		const model = `
%agent: A(s{u p q})
'first' A(s{u/p}) @ 1
'never' A(s{q/p}) @ 1
%init: 1 A()`;
		analysed(model, { ...Settings.whole, log }).results.get_dead_rules();
		return lines;
	};
	// A starts in u and 'first' brings it to p. Nothing brings it to q, so 'never' doesn't apply
	// and is not mentioned at this level.
	expect(told("medium")).toEqual([
		"initial mixture 1 applies",
		"first applies",
	]);
	// One level up, the rule that waits is told too, but not yet the attempts to apply it.
	const high = told("high");
	expect(high).toContain("never waits");
	expect(high).not.toContain("\tApplying never:");
	const full = told("full");
	expect(full.slice(full.indexOf("\tApplying never:")).slice(0, 2)).toEqual([
		"\tApplying never:",
		"\t\tthe precondition is not satisfied yet",
	]);
});
