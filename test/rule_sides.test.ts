/*
 * Checks what is worked out from the agents of a rule or model: the left and right side of edit
 * notation, the declarations a model implies, the comparison of sites, and bonds as a graph. Texts
 * are parsed into syntax trees, handed to the function under test, and often printed again, so
 * that the expected results can be written as model text.
 */
import { expect, test } from "vitest";
import * as Ast from "../core/grammar/ast.ts";
import * as Ast_infer from "../core/grammar/ast_infer.ts";
import * as Ast_mixture from "../core/grammar/ast_mixture.ts";
import * as Ast_print from "../core/grammar/ast_print.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";

const read = (text: string): Ast.parsing_compil =>
	Cst.append_to_compil(
		Ast.empty_compil,
		Kparser4.model(text, "model").statements,
	);

/** The agents of a rule in edit notation. */
function mixture(text: string): Ast.mixture {
	// The rate is added because agents alone would not be read as a rule.
	const { rewrite } = read(`${text} @ 1`).rules[0].rule[0];
	return rewrite.kind === "Edit" ? rewrite.mix : [];
}

// In x{u/v}[./1] the part before each slash goes left and the part after it right. A removed agent
// leaves "." on the right, an added one leaves "." on the left, so that both sides keep the same
// places.
test.each([
	["A(x{u/v}[./1], y{u}[_])", "A(y{u}[_], x{u}[.])", "A(y{u}[_], x{v}[1])"],
	["A(x[1/.], y[#/2])", "A(y[#], x[1])", "A(y[2], x[.])"],
	["A(c{=2/+=1})", "A(c{=2})", "A(c{+=1})"],
	["A(x[1])-, ., B(y{u}, x[1])+", "A(x[1]), .", "., B(y{u}, x[1])"],
])("%s finds %s and leaves %s", (both, left, right) => {
	const [before, after] = Ast_mixture.split_mixture(mixture(both));
	const k_def = read(`%plot: 1`).observables[0];
	// An empty rule lends the remaining fields that printing needs. Only its rate and its agents
	// are replaced.
	const rule = read("-> @ 1").rules[0].rule[0];
	const rewrite = {
		kind: "Arrow",
		lhs: before,
		rm_token: [],
		rhs: after,
		add_token: [],
	} as const;
	expect(Ast_print.print_ast_rule({ ...rule, k_def, rewrite })).toBe(
		`${left} -> ${right} @ 1`,
	);
});

test("an agent that the rule removes is missed where its name stands", () => {
	const [, right] = Ast_mixture.split_mixture(mixture("A(), B()-"));
	// Characters count from 0 and the end is exclusive: in "A(), B()-" the B is character 5.
	const { from, to } = { from: { line: 1, chr: 5 }, to: { line: 1, chr: 6 } };
	expect(right[0][1]).toEqual({
		kind: "Absent",
		range: { file: "model", from, to },
	});
});

test("what a model makes and changes is declared for it", () => {
	const model = read(`%agent: A(x{u}[y.B])
%init: 1 A(x{v}, c{=2}), C(x{#}[1])
%init: 1 atp
A(x{u/w}[1], z[1]) | 1 adp @ 1
C() -> D() | 1 lost @ 1
C() -> C(), E() | 1 ph @ 1
C() <-> F() @ 1, 1
%mod: do $ADD 1 G(c{=1/+=3}) $TRACK H() [true]
%plot: |I()|`);
	const { signatures, tokens } = Ast_infer.infer_agent_signatures(model);
	expect(
		Ast_print.print_parsing_compil_duvov({
			...Ast.empty_compil,
			signatures,
			tokens,
		}),
	).toBe(`%agent: A(x{w v u}[y.B], c{=2/+=0}, z)
%agent: C(x)
%agent: F()
%agent: G(c{=1/+=3})
%token: atp
%token: adp
`);
});

test("sites are compared by name, counters aside", () => {
	const [[left, right, other]] = mixture("A(x), A(x{u}, c{=1}), A(y)");
	const sites = (agent: Ast.agent) =>
		agent.kind === "Present" ? agent.sites : [];
	const compare = (to: Ast.agent) =>
		Ast_mixture.no_more_site_on_right(sites(left), sites(to));
	// The state u and the counter c do not count as more, since the site x is on both sides. In
	// the next line y is missing on the left.
	expect(compare(right)).toBe(true);
	expect(compare(other)).toBe(false);
});

// The "." between the agents keeps place 1, so the second A is at place 2. Bond 2 joins x of the
// first to y of the second, and bond 1 joins y to x.
test("bonds join the sites that bear one number", () => {
	const ends = Ast_mixture.mixture_to_user_graph(
		mixture("A(x[2], y{u}[1]), ., A(x[1], y[2], z{#}[_], c{=3})"),
	);
	const port = (
		site_name: string,
		port_links: unknown,
		port_states: readonly string[] | undefined = [],
	) => ({
		site_name,
		site_type: { kind: "Port", port: { port_links, port_states } },
	});
	// The target is written as group 0, then the place of the agent in it, then the index of the
	// site, which follows the order in the text.
	const to = (place: number, site: number) => ({
		kind: "Links",
		targets: [[[0, place], site]],
	});
	expect(ends[0][1]).toBeUndefined();
	expect(ends[0][0]?.node_sites).toEqual([
		port("x", to(2, 1)),
		port("y", to(2, 0), ["u"]),
	]);
	expect(ends[0][2]?.node_sites).toEqual([
		port("x", to(0, 1)),
		port("y", to(0, 0)),
		{ ...port("z", { kind: "Bound_somewhere" }), site_type: expect.anything() },
		{ site_name: "c", site_type: { kind: "Counter", value: 3 } },
	]);
	// A bond number that occurs once has no other end, and is refused.
	expect(() => Ast_mixture.mixture_to_user_graph(mixture("A(x[1])"))).toThrow();
});
