/*
 * Holds the older syntax against the newer one: `read` parses a text with either reader, insists
 * on a parse without errors and strips what may differ, so that two equivalent texts must give
 * equal trees. One simulation then checks what an unwritten bond means when rules are applied. The
 * remaining tests read the older syntax alone and look at its failures: where an error or warning
 * lies, how its message begins, and what the command line prints before it gives up.
 */
import { expect, test } from "vitest";
import * as Model_file from "../core/cli/model_file.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as DuvovParser from "../core/grammar/duvovParser.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Models from "./models.ts";
import { terminal } from "./terminal.ts";
import { without_ranges } from "./without_ranges.ts";

/**
 * An error in either text fails here, with the text itself as the message, so two readers that
 * both fail can't pass for equal.
 */
function read(reader: Cst.reader, text: string): unknown {
	const { statements, errors } = reader(text, "model");
	expect(errors, text).toEqual([]);
	return without_silence(
		without_ranges(Cst.append_to_compil(Ast.empty_compil, statements)),
	);
}

/** The newer syntax has nothing to say of a bond where the older one has no mark. */
function without_silence(tree: unknown): unknown {
	// Only items of arrays are dropped, in both trees alike. The comparison therefore can't tell
	// an `ANY_FREE` item from none at all; the simulation below covers the meaning of the
	// unwritten bond.
	if (Array.isArray(tree))
		return tree
			.filter((item) => item?.kind !== "ANY_FREE")
			.map(without_silence);
	// `typeof null` is "object", so null needs its own check: `Object.entries(null)` would throw.
	if (typeof tree !== "object" || tree === null) return tree;
	return Object.fromEntries(
		Object.entries(tree).map(([name, value]) => [name, without_silence(value)]),
	);
}

/** The known models as they were written before. */
const models: { readonly [name in keyof typeof Models]: string } = {
	binding: `%agent: A(x)
%agent: B(x)
%var: 'AB' |A(x!1), B(x!1)|
%var: 'freeA' |A(x!.)|
%plot: 'AB'
%plot: 'freeA'
'bind' A(x!.), B(x!.) <-> A(x!1), B(x!1) @ 0.01 , 1
%init: 100 A(x!.)
%init: 100 B(x!.)`,
	catalyst: `%agent: K(s)
%agent: S(k,x~u~p)
%plot: |S(x~p)|
%plot: |K(s!_)|
'dock' K(s!.),S(k!.,x~u) -> K(s!1),S(k!1,x~u) @ 0.02
'modify' K(s!1),S(k!1,x~u/~p) @ 1
'leave' K(s!1/.),S(k!1/.,x~p) @ 10
%init: 10 K(s!.)
%init: 50 S(k!.,x~u)`,
	tokens: `%token: atp
%token: adp
%token: ph
%agent: P(x~u~p)
%var: 'k' 0.01
%plot: |atp|
%plot: |adp|
%plot: |ph|
'charge' P(x~u) | 1 atp -> P(x~p) | 1 adp @ 'k' * |atp|
'release' P(x~p/~u) | 1 ph @ 1
%init: 20 P(x~u)
%init: 30 atp`,
	counters: `%agent: M(c=0/+=3, x~u~p)
%plot: |M(c>=2)|
%plot: |M(c<=1)|
%plot: |M(c=3, x~p)|
'step' M(c=v/+=1) @ 1 + 'v'
'done' M(c=3, x~u/~p) @ 1
%init: 20 M(c=0, x~u)`,
	interventions: `%agent: A(x~u~p)
%var: 'on' 1
%plot: |A(x~p)|
%plot: |A()|
'flip' A(x~u/~p) @ 'on'
'flop' A(x~p/~u) @ 1
%init: 100 A(x~u)
%mod: alarm 5 do $SNAPSHOT "snap"; repeat [true]
%mod: alarm 8 do $ADD 50 A(x~u);
%mod: alarm 14 do $UPDATE 'on' 0;
%mod: alarm 18 do $STOP "end";`,
};

test.each(Object.entries(Models))("the model %s is the same", (name, newer) => {
	// `Object.entries` gives plain strings as names, hence the cast. The mapped type of `models`
	// demands an older text for each export of `Models`, so a model added there has to be written
	// here too.
	const older = models[name as keyof typeof Models];
	expect(read(DuvovParser.model, older)).toEqual(read(Kparser4.model, newer));
});

test.each([
	[
		"A(x!_, y!1, z!b.B, w?, v!., u) @ 1",
		"A(x[_], y[1], z[b.B], w[#], v[.], u) @ 1",
	],
	["A(x~u!1, y~?, z~?!_) @ 1", "A(x{u}[1], y{#}, z{#}[_]) @ 1"],
	["A(x/1, y!1/., z!1/2, w?/3) @ 1", "A(x[./1], y[1/.], z[1/2], w[#/3]) @ 1"],
	[
		"A(x~u/~v!1/., y/~v, z~?/~v/1) @ 1",
		"A(x{u/v}[1/.], y{/v}, z{#/v}[./1]) @ 1",
	],
	[
		"A(c>=1/+=-2, d<=3, e+=1, f=n) @ 1",
		"A(c{>=1/+=-2}, d{<=3}, e{+=1}, f{=n}) @ 1",
	],
	[
		"%agent: A(x~u~v!b.B!x.A c=-1/+=5)",
		"%agent: A(x{u v}[b.B x.A], c{=-1/+=5})",
	],
	["A()+, B()- | 1 a + 2 * 'k' b @ 1", "A()+, B()- | 1 a, 2 * 'k' b @ 1"],
	["| 1 + 2 a + 3 b -> C(x) @ 1 {2 : 3}", "| 1 + 2 a, 3 b -> C(x) @ 1 {2 : 3}"],
	[
		"%mod: [T] > 1 set a <- 2; $DEL 1 A(x) until 'k' = 3",
		"%mod: [T] > 1 do a <- 2; $DEL 1 A(x) repeat [not] 'k' = 3",
	],
	[
		`%mod: do $DIN "f" "absolute" [true] $TRACK A(x) [true] $PRINT ("a" . [E]) > "b"`,
		`%mod: do $DIN "f" "absolute" [true] $TRACK A(x) [true] $PRINT ("a" . [E]) > "b"`,
	],
	[
		'/* a /* b */ "*/\n" */ %token: t // c\r\n\n\t%def: "s\nt" \\\n"1"',
		'%token: t %def: "st" "1"',
	],
])("%s means %s", (older, newer) => {
	expect(read(DuvovParser.model, older)).toEqual(read(Kparser4.model, newer));
});

// There are 2 bound and 3 free S. The first rule leaves the bond alone, so it applies to all 5,
// bound or not. The second one binds x and needs it free: of the 3 free S one pair can be joined,
// however often it is asked for, which leaves 1 free S and both T still bound.
test("only a rule that binds a site needs it free where nothing is written", async () => {
	const { simulate, table } = terminal({
		model: `%agent: S(x~u~p)
%agent: T(x)
%init: 2 S(x!1), T(x!1)
%init: 3 S(x)
%mod: do $APPLY 5 S(x~u) -> S(x~p)
%mod: do $APPLY 9 S(x), S(x) -> S(x!1), S(x!1)
%plot: |S(x~p)|
%plot: |S(x!.)|
%plot: |T(x!_)|
`,
	});
	await simulate("model -syntax 3 -l 1");
	// The first cell of the row belongs to none of the three plots, so it is cut off.
	expect(table()[1].slice(1)).toEqual(["5", "1", "2"]);
});

/**
 * These need only be the beginnings of the messages, since the test compares no more than their
 * length.
 */
const malformed_signature =
	"Malformed agent signature, I was expecting something of the form '%agent: A(x,y~u~v,z)'";
const malformed_counter =
	"Malformed counter signature, I was expecting something of the form 'c=0/+=5'";
const malformed_tokens =
	"Malformed token expression, I was expecting a_0 t_0 + ... + a_n t_n, where t_i are tokens and a_i any algebraic formula";
const malformed_addition =
	"Malformed perturbation instruction, I was expecting '$ADD alg_expression duvov_expression'";
const malformed_plot =
	"Malformed plot instruction, an algebraic expression is expected";

// Each row has a faulty line, the piece of it that the error must point at, and the start of the
// message. An empty piece stands for the end of the line.
test.each([
	["%agent: A[x]", "[x]", 'Symbol "x" is not defined'],
	["%agent: A{x}", "{", malformed_signature],
	["%agent: A(x, c/+=5)", "c/+=5", malformed_counter],
	["%agent: A(x, c=n/+=-5, y)", "c=n/+=-5", malformed_counter],
	["%init: 3", "", "Malformed initial condition"],
	["%plot: @ 2", "@", malformed_plot],
	[
		"%var: 'k' )",
		")",
		"Illegal definition of variable 'k', I was expecting an expression",
	],
	["%token: until", "until", "Syntax error, I was expecting a token"],
	["%token: a b", "b", "Syntax error, I was expecting a new line"],
	["A(x) -> A(x)", "", "missing rule rate"],
	["A(x) <-> A(x) @ 1", "", "rule rate expected"],
	["A(x) | 2 -> A(x) @ 1", "->", malformed_tokens],
	["A(x", "", "Malformed agent 'A', I was expecting a site or ')'"],
	["A(x §) @ 1", "§", "invalid use of character §"],
	["A(x~u.) @ 1", ".", "Issue after internal state"],
	["A(x!?) @ 1", "?", "Invalid link state"],
	["A(x!1/_) @ 1", "_", "Incorrect link modification"],
	["A(x!99999999999) @ 1", "99999999999", "99999999999 is a incorrect integer"],
	["%mod: do $ADD 5;", ";", malformed_addition],
	[
		'%mod: do $DIN "f" "relative" [false]',
		'"relative"',
		"Incorrect DIN expression",
	],
	["%foo: 1", "%foo:", 'Instruction "foo" not recognized'],
	["%token: b /* c", "/*", "Unterminated comment: /*"],
	["%mod: do $FOO 1", "$FOO", 'Perturbation effect "FOO" not recognized'],
])("in %s the place of %j is shown", (line, offending, message) => {
	const text = `%token: a\n${line}\n%agent: ?`;
	const { errors, is_complete } = DuvovParser.model(text, "model");
	expect(is_complete).toBe(false);
	expect(errors).toHaveLength(1);
	const [{ message: found, range }] = errors;
	expect(found.slice(0, message.length)).toBe(message);
	expect([range.from.line, range.to.line]).toEqual([2, 2]);
	// `chr` counts from 0 and the end is exclusive, as `slice` has it: in "%token: a b" the range
	// of b is 10 to 11.
	expect(line.slice(range.from.chr, range.to.chr)).toBe(offending);
	// Any range without width gives an empty slice, so its position needs a check of its own: for
	// "A(x" it has to be 3.
	if (offending === "") expect(range.to.chr).toBe(line.length);
});

test("a text without its closing quote goes on to the end, with a warning", () => {
	const text = '%token: a\n%def: "n" "v\n%token: b\n';
	const { statements, errors, warnings } = DuvovParser.model(text, "model");
	expect(errors).toEqual([]);
	// The line breaks are left out, and what looks like a declaration of b has become part of the
	// value.
	expect(without_ranges(statements)).toEqual([
		{ list: "tokens", value: "a" },
		{ list: "configurations", value: ["n", ["v%token: b"]] },
	]);
	const from = { line: 2, chr: 10 };
	const range = { file: "model", from, to: { line: 4, chr: 0 } };
	expect(warnings).toEqual([expect.objectContaining({ range })]);
});

// An undefined status stands for success. In the second row the quote is never closed: the first
// line is printed, but "done" isn't.
test.each([
	["%token: a", "Parsing f...\ndone\n", undefined],
	["%token: 'a", "Parsing f...\n", 3],
])("a file that holds %s prints %j", (text, printed, status) => {
	let output = "";
	const host = {
		read_file: () => text,
		print: (text: string) => {
			output += text;
		},
		print_error: () => {},
	};
	// `toThrow` needs a function to call. Either branch below calls it once, so `output` holds the
	// text of a single run.
	const compile = () => Model_file.compile(host, Ast.empty_compil, "f", "V3");
	if (status === undefined) expect(compile().filenames).toEqual(["f"]);
	else expect(compile).toThrow(expect.objectContaining({ status }));
	// This holds for both branches: what was printed before the error counts as well.
	expect(output).toBe(printed);
});
