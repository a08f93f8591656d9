/*
 * Feeds short texts to the parser and compares the trees that come out, mostly without positions,
 * which would differ between two spellings of the same thing. The helpers wrap a fragment in the
 * smallest statement that can hold it, read that, and pick out the part of interest. Tables then
 * go through expressions, sites, counters, rules, declarations and effects. The last part turns to
 * faulty texts, where the place of the error counts as much as its message.
 */
import { expect, test } from "vitest";
import * as Loc from "../core/dataStructures/loc.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Klexer4 from "../core/grammar/klexer4.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Models from "./models.ts";
import { without_ranges } from "./without_ranges.ts";

/** What a text without errors adds to a model. */
function read(text: string, before = Ast.empty_compil): Ast.parsing_compil {
	const { statements, errors } = Kparser4.model(text, "");
	// Checked before anything is built, so that no test goes on to compare a model that was read
	// with errors.
	expect(errors).toEqual([]);
	return Cst.append_to_compil(before, statements);
}

/**
 * Borrows %plot: as a frame, since an observable can be any expression. Dropping the ranges lets
 * "a - b - c" equal "(a - b) - c", although their characters are at different places.
 */
const expression = (text: string) =>
	without_ranges(read(`%plot: ${text}`).observables[0]);

const effects = (text: string) =>
	without_ranges(Kparser4.standalone_effect_list(text));

/**
 * Cuts a text into its tokens, comments included. One token is fetched before the loop, so there
 * is always a last one to look at; the end token stops the loop and is then dropped, so an empty
 * text gives an empty list.
 */
const cut = (text: string) => {
	const lexer = Klexer4.make(text);
	const tokens = [Klexer4.token(lexer)];
	while (tokens.at(-1)?.kind !== "end") tokens.push(Klexer4.token(lexer));
	return tokens.slice(0, -1);
};

test.each(Object.entries(Models))(
	"the model %s reads the same with comments and line breaks all over",
	(_, text) => {
		const compil = read(text);
		// These models have one statement on each line, and each adds one entry to one list of the
		// model. The entries of all lists together must therefore be as many as the lines, which
		// shows that none was skipped.
		expect(Object.values(compil).flat()).toHaveLength(
			text.trim().split("\n").length,
		);
		const apart = cut(text).map((token) => `${token.text} /* "*/" */ // '\n\t`);
		expect(without_ranges(read(apart.join("")))).toEqual(
			without_ranges(compil),
		);
	},
);

// Expressions

test.each([
	["a - b - c", "(a - b) - c", "a - (b - c)"],
	["a + b * c", "a + (b * c)", "(a + b) * c"],
	["a / b [mod] c", "(a / b) [mod] c", "a / (b [mod] c)"],
	[
		"a [min] b + c [max] d",
		"(a [min] b) + (c [max] d)",
		"a [min] (b + c) [max] d",
	],
	["a ^ b ^ c", "a ^ (b ^ c)", "(a ^ b) ^ c"],
	["-a ^ b", "-(a ^ b)", "(-a) ^ b"],
	["a ^ -b * c", "(a ^ (-b)) * c", "a ^ (-(b * c))"],
	["[log] a ^ b", "([log] a) ^ b", "[log] (a ^ b)"],
	["-2 ^ 2", "-(2 ^ 2)", "(-2) ^ 2"],
	["- 2 * a", "(-2) * a", "-(2 * a)"],
	[
		"a < b || c = d && a != b ? a : b",
		"((a < b) || ((c = d) && (a != b))) ? a : b",
		"((a < b) || (c = d)) && (a != b) ? a : b",
	],
	[
		"[not] a < b && [true] ? a : b",
		"(([not] (a < b)) && [true]) ? a : b",
		"([not] (a < b && [true])) ? a : b",
	],
	[
		"a < b ? c > d ? 1 : 2 : a > c ? 3 : 4 + a",
		"a < b ? (c > d ? 1 : 2) : (a > c ? 3 : (4 + a))",
		"(a < b ? (c > d ? 1 : 2) : (a > c ? 3 : 4)) + a",
	],
	["1>|A()|||a<-1 ? a : b", "(1 > |A()|) || (a < -1) ? a : b", "a"],
])("%s is %s and not %s", (text, same, other) => {
	// Equality alone would also hold if the comparison saw no difference between trees, so a
	// second grouping has to come out unequal. The last row is about cutting: "|||" is the end of
	// |A()| followed by "||", and "<-1" is a comparison with -1, not an arrow.
	expect(expression(text)).toEqual(expression(same));
	expect(expression(text)).not.toEqual(expression(other));
});

test.each([
	["2147483647", Nbr.I(2147483647)],
	["-2147483648", Nbr.I(-2147483648)],
	["0x1F", Nbr.I(31)],
	["-0xff", Nbr.I(-255)],
	["2147483648", Nbr.I64(2147483648n)],
	["-9223372036854775808", Nbr.I64(-(2n ** 63n))],
	["9223372036854775808", Nbr.F(2 ** 63)],
	["1.", Nbr.F(1)],
	["-1.5e-07", Nbr.F(-1.5e-7)],
	["1e+12", Nbr.F(1e12)],
	[".5", Nbr.F(0.5)],
	["-INF", Nbr.F(-Infinity)],
	// biome-ignore lint/suspicious/noApproximativeNumericConstant: as it is written
	["[pi]", Nbr.F(3.14159265)],
])("%s is one number", (text, value) => {
	expect(expression(text)).toEqual({ kind: "Const", value });
});

// A minus is drawn into a number only when it stands right before the digits; the parentheses in
// -(2) keep it an operation. Spelling matters as well: INF is a number, whereas Inf is read as a
// variable.
test.each([
	["-(2)", { kind: "Unary", op: "UMINUS" }],
	["'k 1'", { kind: "Alg_var", id: "k 1" }],
	["Inf", { kind: "Alg_var", id: "Inf" }],
	["|atp|", { kind: "Token_value", id: "atp" }],
	["[E+]", { kind: "State", op: "EVENT_VAR" }],
	["[E-]", { kind: "State", op: "NULL_EVENT_VAR" }],
])("%s is no constant", (text, value) => {
	expect(expression(text)).toMatchObject(value);
});

test("neither long sums nor deep parentheses overflow the stack", () => {
	const terms = Array.from({ length: 100_000 }, (_, i) => `k${i}`);
	const found: string[] = [];
	let [sum] = read(`%plot: ${terms.join(" + ")}`).observables[0];
	// The sum leans to the left, so the right side is a single term and the rest hangs on the
	// left. Going down collects k99999 first and k1 last; k0 is what remains when no Binary is
	// left, and is added after the loop.
	for (; sum.kind === "Binary"; [sum] = sum.left)
		if (sum.right[0].kind === "Alg_var") found.push(sum.right[0].id);
	if (sum.kind === "Alg_var") found.push(sum.id);
	// Two long strings are compared to a plain true or false, so a failure does not print a
	// hundred thousand names.
	expect(found.reverse().join(" ") === terms.join(" ")).toBe(true);
	// Parentheses leave nothing in the tree, so this must equal the bare 1.
	const deep = "(".repeat(100_000) + 1 + ")".repeat(100_000);
	expect(expression(deep)).toEqual(expression("1"));
});

// Agents and rules

const bond = (bond: number) => ({ kind: "Bond", bond });
/**
 * Shared by two rows, because the state and the link of a site may be written in either order with
 * the same result.
 */
const both_parts = {
	port_int: ["u"],
	port_int_mod: "p",
	port_link: [bond(1)],
	port_link_mod: { kind: "Free" },
};

// An empty port_int means that no state is mentioned, whereas {#} gives a list holding one
// undefined. In {/p} the list is empty and yet there is a new state: the site is changed without
// being tested.
test.each<[string, object]>([
	["x", { port_int: [], port_int_mod: undefined, port_link: [] }],
	["x{u/p}[1/.]", both_parts],
	["x[1/.]{u/p}", both_parts],
	[
		"x{#}[#/2]",
		{
			port_int: [undefined],
			port_link: [{ kind: "ANY" }],
			port_link_mod: { kind: "Bind", bond: 2 },
		},
	],
	[
		"x{/p}[_]",
		{ port_int: [], port_int_mod: "p", port_link: [{ kind: "SOME" }] },
	],
	[
		"x[y.B]",
		{ port_link: [{ kind: "Bond_type", site: "y", agent_type: "B" }] },
	],
])("the site %s", (text, port) => {
	const tree = without_ranges(read(`%plot: |A(${text})|`).observables[0]);
	// The name comes first and the row is spread over it, so a row lists just the fields it is
	// about; toMatchObject ignores the others.
	const site = { kind: "Port", port: { port_name: "x", ...port } };
	expect(tree).toMatchObject({ mix: [[{ name: "A", sites: [site] }]] });
});

// Test and change are independent parts. Without a change the delta is 0, and with a change alone
// the test is undefined. A name in place of the number, as in =v, does not compare but gives the
// value a name.
test.each([
	["=-2", { kind: "CEQ", value: -2 }, 0],
	["=v/+=1", { kind: "CVAR", name: "v" }, 1],
	[">=2/+=-1", { kind: "CGTE", value: 2 }, -1],
	["<=2", { kind: "CLTE", value: 2 }, 0],
	["+=3", undefined, 3],
])("the counter c{%s}", (text, counter_test, counter_delta) => {
	const tree = without_ranges(read(`%plot: |A(c{${text}})|`).observables[0]);
	const counter = { counter_name: "c", counter_test, counter_delta };
	expect(tree).toMatchObject({
		mix: [[{ sites: [{ kind: "Counter", counter }] }]],
	});
});

// The starting value may follow either bound, so =1/+=5:2 and =1:2/+=5 mean the same. If it is
// missing, the lower bound is taken, 1 in the first row, or 0 where that bound is infinite or left
// out.
test.each([
	["=1/+=5", 1, 5, 1],
	["=1/+=5:2", 1, 5, 2],
	["=1:2/+=5", 1, 5, 2],
	["=-oo/+oo", undefined, undefined, 0],
	["=-oo:3/+=-1", undefined, -1, 3],
	["/+=5", undefined, 5, 0],
])("the declared counter c{%s}", (text, least, greatest, at_first) => {
	const tree = without_ranges(read(`%agent: A(c{${text}})`).signatures);
	const counter = {
		counter_sig_min: least,
		counter_sig_max: greatest,
		counter_sig_default: at_first,
	};
	expect(tree).toMatchObject([{ sites: [{ kind: "Counter", counter }] }]);
});

// Without ranges both cases look alike, as the table above shows. This test keeps them: an
// infinite bound is undefined paired with a position, while one left out is undefined by itself.
test("a bound may be left out, or written as infinite", () => {
	const [agent] = read("%agent: A(c{=-oo/+oo}, c{:0})").signatures;
	const [infinite, left_out] = agent.kind === "Present" ? agent.sites : [];
	expect(infinite).toMatchObject({
		counter: { counter_sig_min: [undefined, {}] },
	});
	expect(left_out).toMatchObject({ counter: { counter_sig_min: undefined } });
});

test("a declaration lists the states and the partners of a site", () => {
	// A partner is written site first, so y.B is the site y of an agent B. The empty braces after
	// y give an empty list of states.
	const text = "%agent: A(x{u p}[y.B z.C], y[x.A]{})";
	const partner = (site: string, agent_type: string) => ({
		kind: "Bond_type",
		site,
		agent_type,
	});
	expect(without_ranges(read(text).signatures)).toMatchObject([
		{
			sites: [
				{
					port: {
						port_int: ["u", "p"],
						port_link: [partner("y", "B"), partner("z", "C")],
					},
				},
				{ port: { port_int: [], port_link: [partner("x", "A")] } },
			],
		},
	]);
});

const agent = (name: string, mod = "NoMod") => ({ kind: "Present", name, mod });
const variable = (id: string) => ({ kind: "Alg_var", id });

// An edit rule keeps one mixture and marks its agents, - for Erase and + for Create, while an
// arrow rule keeps two sides in which a dot holds the place of an absent agent. In {a > 1 ? b : c
// : d} the first colon belongs to the condition, so the second one starts the distance.
test.each([
	[
		"'r' A()-, B()+ | k atp, 2 adp @ 1",
		{
			label: "r",
			rule: {
				rewrite: {
					kind: "Edit",
					mix: [[agent("A", "Erase"), agent("B", "Create")]],
					delta_token: [
						[variable("k"), "atp"],
						[{ value: Nbr.I(2) }, "adp"],
					],
				},
				bidirectional: false,
				k_un: undefined,
			},
		},
	],
	[
		"A(), . -> . , A() @ k {ku}",
		{
			label: undefined,
			rule: {
				rewrite: {
					kind: "Arrow",
					lhs: [[agent("A"), { kind: "Absent" }]],
					rhs: [[{ kind: "Absent" }, agent("A")]],
				},
				k_un: { rate: variable("ku"), max_distance: undefined },
			},
		},
	],
	[
		"| 1 atp <-> A() @ k {a > 1 ? b : c : d}, kr {ku : d}",
		{
			rule: {
				rewrite: { lhs: [], rm_token: [[{}, "atp"]], add_token: [] },
				bidirectional: true,
				k_def: variable("k"),
				k_un: { rate: { kind: "If" }, max_distance: variable("d") },
				k_op: variable("kr"),
				k_op_un: { rate: variable("ku"), max_distance: variable("d") },
			},
		},
	],
])("the rule %s", (text, rule) => {
	expect(without_ranges(read(text).rules)).toMatchObject([rule]);
});

// Declarations

test("tokens at the start are told from the agents of the next rule", () => {
	// Line breaks do not separate statements, so the parenthesis after A is what tells: a name
	// followed by one, even across a space, is an agent and starts the rule, and adp is the last
	// token.
	const { init, rules } = read("%init: 2 * k atp adp\nA (x) @ 1\n%init: 1 A()");
	expect(rules).toHaveLength(1);
	expect(without_ranges(init)).toMatchObject([
		{ content: { kind: "INIT_TOK", tokens: ["atp", "adp"] } },
		{ content: { kind: "INIT_MIX", mixture: [[agent("A")]] } },
	]);
});

test("each statement is added to its list, those of earlier files in front", () => {
	// The %obs line fills two lists, with a variable o and an observable that refers to it. That
	// is why three variables come out, although %var: occurs just twice in the two texts.
	const last = read('%var: z 1\n%obs: \'o\' 2\n%plot: 3\n%def: "seed" "1" "2"');
	// Passing the first model as the start puts the new entries in front, so a precedes z and o.
	const all = read("%var: a 4\n%token: t\n%plot: z", last);
	expect(without_ranges(all)).toMatchObject({
		variables: [
			["a", {}],
			["z", {}],
			["o", {}],
		],
		observables: [variable("z"), variable("o"), { value: Nbr.I(3) }],
		configurations: [["seed", ["1", "2"]]],
		tokens: ["t"],
	});
});

// Interventions

test("an intervention has an alarm, a condition, effects and a repetition", () => {
	// No semicolon stands between $STOP and repeat, so repeat must not be taken for the name of a
	// file; the empty list shows that none was read. Setting a token, as in atp <- 1, becomes an
	// APPLY.
	const text =
		"%mod: alarm 2.5 'n' > 3 do $PLOTENTRY atp <- 1; $STOP repeat [false]";
	const [[intervention]] = read(text).perturbations;
	expect(without_ranges(intervention)).toMatchObject({
		alarm: Nbr.F(2.5),
		condition: { kind: "Compare" },
		effect: [
			{ kind: "PLOTENTRY" },
			{ kind: "APPLY" },
			{ kind: "STOP", file: [] },
		],
		repeat: { kind: "False" },
	});
});

const piece = (text: string) => ({ kind: "Text_piece", text });
/**
 * File names are lists of pieces, like printed texts, so a plain name is a list with one piece and
 * a missing name is an empty list.
 */
const f = [piece("f")];
const mixture = [[agent("A")]];

// Several effects are turned into rules. $ADD applies a rule that creates its agents, with rate
// zero, n times. Setting a token applies once a rule that adds the difference: atp <- 3 adds 3 -
// |atp|, so with 10 atp the change is -7. In "1. . 2" the first dot belongs to the number and the
// second separates two pieces.
test.each([
	[
		"$ADD n A(), B()",
		{
			kind: "APPLY",
			times: variable("n"),
			rule: {
				rewrite: { mix: [[agent("A", "Create"), agent("B", "Create")]] },
				k_def: { value: Nbr.zero },
			},
		},
	],
	["$DEL 1 A()", { rule: { rewrite: { mix: [[agent("A", "Erase")]] } } }],
	["$APPLY 2 A() -> .", { rule: { rewrite: { kind: "Arrow", lhs: mixture } } }],
	[
		"atp <- 3",
		{
			kind: "APPLY",
			times: { value: Nbr.one },
			rule: {
				rewrite: {
					kind: "Edit",
					mix: [],
					delta_token: [
						[
							{
								op: "MINUS",
								left: { value: Nbr.I(3) },
								right: { kind: "Token_value", id: "atp" },
							},
							"atp",
						],
					],
				},
			},
		},
	],
	["$UPDATE k 2", { kind: "UPDATE", variable: "k" }],
	['$SNAPSHOT "f"', { kind: "SNAPSHOT", raw: false, file: f }],
	["$SNAPSHOT [true]", { kind: "SNAPSHOT", raw: true, file: [] }],
	[
		'$PRINT ("t" . [T] + 1. . 2) > "f"',
		{
			kind: "PRINT",
			text: [
				piece("t"),
				{ kind: "Expr_piece", expr: { op: "SUM" } },
				{ kind: "Expr_piece", expr: { value: Nbr.I(2) } },
			],
			file: f,
		},
	],
	['$PRINTF "f"', { kind: "PRINT", text: f, file: [] }],
	["$TRACK 'r' [true]", { kind: "CFLOWLABEL", on: true, label: "r" }],
	["$TRACK A() [false]", { kind: "CFLOW", on: false, mixture }],
	[
		'$DIN "f" "absolute" [true]',
		{ kind: "DIN", din_kind: "ABSOLUTE", file: f },
	],
	['$DIN "f" [true]', { kind: "DIN", din_kind: "RELATIVE" }],
	['$DIN "f" [false]', { kind: "DINOFF", file: f }],
	[
		'$SPECIES_OF A() [true] > "f"',
		{ kind: "SPECIES_OF", on: true, file: f, mixture },
	],
])("the effect %s", (text, effect) => {
	expect(effects(text)).toMatchObject([effect]);
	// Many effects end in an optional part, such as a file or [true]. Writing the effect twice
	// checks that the first stops at the semicolon and the second is read like the first.
	expect(effects(`${text}; ${text}`)).toMatchObject([effect, effect]);
});

test("a condition can stand alone, and nothing may follow it", () => {
	// The opening parenthesis could begin a condition or a number, and what follows decides: here
	// it encloses just [T], the left side of the comparison.
	const [condition] = Kparser4.standalone_bool_expr("([T]) > 5");
	expect(condition).toMatchObject({ kind: "Compare", op: "GREATER" });
	// In turn: nothing at all, a number instead of a condition, a word too many, and a comparison
	// without its right side.
	for (const text of ["", "[T]", "[T] > 5 do", "[T] > "])
		expect(() => Kparser4.standalone_bool_expr(text)).toThrow(
			"I was expecting",
		);
});

// Errors

const errors = (text: string) =>
	Kparser4.model(text, "f").errors.map(
		({ message, range }) => `${Loc.to_string(range)} ${message}`,
	);

const missing = "I was expecting";

// The middle column counts characters from 0, the end excluded. Something missing at the end of
// the text gets an empty range: "A() <-> B() @ 1" has 15 characters, hence 15-15. The emoji takes
// two places, as in the length of a JavaScript string, which puts the star at 15.
test.each([
	[
		"%agent: A(x, {u})",
		"13-14",
		`Malformed agent 'A', ${missing} a site or ')'`,
	],
	["A(x{u p}) @ 1", "6-7", `Malformed site expression, ${missing} '}'`],
	["A(x[1/]) @ 1", "6-7", `incomplete link modification, ${missing} '.' or`],
	[
		"A(x[y]) @ 1",
		"3-6",
		`Malformed site expression, ${missing} a link such as`,
	],
	["A(x[99999999999]) @ 1", "4-15", "Malformed site expression"],
	["A() @ 1, 2", "7-8", `${missing} no second rate`],
	["A() <-> B() @ 1", "15-15", `${missing} ',' and the rate of the way back`],
	["A() | atp -> B() @ 1", "10-12", "Malformed token expression, I was"],
	["%var: '🧬' 1 + * 2", "15-16", "Illegal definition of variable '🧬', I was"],
	["%plot: A(x)", "7-8", `${missing} an expression. Agents are counted`],
	[
		"%plot: (1 > 2) + 1",
		"7-14",
		`${missing} a number, and this is a condition`,
	],
	["%plot: |A()| >= 2 ? 1 : 0", "13-15", "Only counters have '>='. Instead"],
	[
		"%plot: 1 ? 2 : 3",
		"7-8",
		`${missing} a condition as in [T] > 5, and this is a number`,
	],
	[
		"%mod: 1 = 1 do atp = 3",
		"19-20",
		"Malformed intervention instruction, I was",
	],
	['%mod: do $DIN "f" "all" [true]', "18-23", "Incorrect DIN expression"],
	['%mod: do $DIN "f" "relative" [false]', "18-28", "Incorrect DIN expression"],
	["%var: 'a b", "6-10", "Unterminated label: a b"],
	['%def: "a b', "6-10", "Unterminated string: a b"],
	['/* "a */ %plot: 1 */', "3-20", "Unterminated string in comment: a */"],
	["/* /* */ %plot: 1", "0-2", "Unterminated comment: /*"],
	["%agnet: A()", "0-7", "Unknown directive: %agnet:"],
	["%plot: [ln] 2", "7-11", "Unknown primitive: [ln]"],
	["%mod: do $HALT", "9-14", "Unknown intervention: $HALT"],
	["%plot: “a”", "7-8", "Unknown character: “"],
])("%s: characters %s, %s", (text, characters, message) => {
	const found = errors(`%token: t\n${text}\n%token: u`);
	expect(found).toHaveLength(1);
	expect(found[0]).toContain(`f:2:${characters} ${message}`);
});

test("after an error, reading goes on with the next statement", () => {
	const text = `%token: t
%token: u
%var: 'a'
A(x) @ 1
%plot: 1`;
	const { statements, errors } = Kparser4.model(text, "");
	expect(errors.map(({ range }) => range.from.line)).toEqual([3]);
	expect(statements.map(({ list }) => list)).toEqual(["rules", "observables"]);
});

test("each faulty statement gives one error, however many lines it has", () => {
	const text = `%agent: A(x
%agent: B(x)
%mod: [T] > do
	$ADD 1 A();
	$STOP "end"
	repeat [true]
A(x) B(x)
	-> B(x), A(x)
	@ 1
)
= 1
%plot: 1 > 2
A() @ 1`;
	expect(errors(text).map((error) => error.split(":")[1])).toEqual([
		"1",
		"3",
		"7",
		"11",
		"12",
	]);
});

test("a comment is one token, with the comments inside it", () => {
	const text = '/* a /* b */ "*/" \n */';
	expect(cut(`${text} // c`).map((token) => token.text)).toEqual([
		text,
		"// c",
	]);
});
