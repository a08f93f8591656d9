/*
 * Takes models along two round trips, from text to model and back to text, and from model to JSON
 * and back, and compares what returns with what was sent. Fixed texts, the small models and random
 * ones go through the same helpers. The tests at the end pin the JSON form itself and the messages
 * given when it is damaged.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";
import * as Ast_print from "../core/grammar/ast_print.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Models from "./models.ts";
import { random_model } from "./random_model.ts";
import { without_ranges } from "./without_ranges.ts";

/**
 * The file names are put in by hand, since appending statements adds none. Having "other" in front
 * makes the place of a file matter: JSON lists an empty name first, so positions in "model" carry
 * the number 2.
 */
function read(text: string): Ast.parsing_compil {
	const { statements, errors } = Kparser4.model(text, "model");
	expect(errors).toEqual([]);
	return Cst.append_to_compil(
		{
			...Ast.empty_compil,
			filenames: ["other", "model"],
		},
		statements,
	);
}

const print = Ast_print.print_parsing_compil_duvov;
const to_json = (model: Ast.parsing_compil): string =>
	JsonUtil.string_of_write(model, Ast_json.codec);
const of_json = (text: string): Ast.parsing_compil =>
	JsonUtil.read_of_string(text, Ast_json.codec);

test("a model is printed as one would write it", () => {
	const text = `%def: "seed" "1"
%agent: A(x{u p}[y.B x.A], c{=0/+=5}, d{=-oo/+oo:2}, e{=0/+=5:3})
%agent: B(y)
%token: atp
%var: 'k' (1 + 'n') * 2 - -3
%plot: |A(x{#}[_]), B()| > 0 && [T] < 1.5 ? |atp| : 0.1234567890123456
'r' A(x[.], c{=2}), . <-> A(x[1], c{+=-1}), B(y[1]) | 1 atp, 2 adp @ 1 {2 : 3}, 4 {5}
A(x{u/p}[1/.], c{>=1/+=2}), B(y[1/.])- | 1 atp @ 1
-> B() @ 1
%mod: alarm 5 [T] > 5 do $SNAPSHOT ("a" . [E]) [true]; $STOP; repeat [true]
%init: 10 A(x{u})
%init: 3 atp adp
`;
	expect(print(read(text))).toBe(text);
	expect(print(Ast.empty_compil)).toBe("");
});

test.each(Object.entries(Models))(
	"the model %s is the same after it was printed or sent as JSON",
	(_, text) => {
		const model = read(text);
		// Printing lays the text out afresh, so positions may move and are left out of the
		// comparison. JSON stores them, which is why the next check compares the whole model.
		expect(without_ranges(read(print(model)))).toEqual(without_ranges(model));
		expect(of_json(to_json(model))).toEqual(model);
	},
);

test("whatever can be written is read back", () => {
	for (let seed = 0; seed < 200; seed++) {
		const model = random_model(seed);
		const text = print(model);
		// The text is passed as a message, so a failure shows the model that caused it. The names
		// are replaced because read always sets these two.
		expect(without_ranges(read(text)), text).toEqual(
			without_ranges({ ...model, filenames: ["other", "model"] }),
		);
		expect(of_json(to_json(model)), text).toEqual(model);
	}
});

// Such a sum is a tree about as deep as it has terms, so a walk that called itself for each term
// would run out of stack. Parsing, printing and both directions of the codec are put to this.
test("a sum of a hundred thousand terms is no danger to the stack", () => {
	const text = `%plot: ${Array(100_000).fill("1").join(" + ")}\n`;
	const model = read(text);
	expect(print(model)).toBe(text);
	const { codec } = Ast_json;
	expect(print(codec.of_json(codec.to_json(model)))).toBe(text);
});

test("a model has its stored form in JSON", () => {
	// Characters count from 0 and the end is excluded: in "%agent: A(x", A is 8 to 9 and x is 10
	// to 11.
	const at = (from: number, to: number) =>
		`"loc":{"file":2,"bline":1,"bchr":${from},"echr":${to}}`;
	const nothing =
		'"tokens":[],"variables":[],"rules":[],"observables":[],"init":[],"perturbations":[],"configurations":[]';
	// The bound left out before the slash is a bare null, while the infinite one is a null with a
	// position, 20 to 23.
	expect(to_json(read("%agent: A(x,y{u},c{/+oo})"))).toBe(
		`{"filenames":["","other","model"],"signatures":[{"name":{"val":"A",${at(8, 9)}},"sig":[` +
			`{"port_name":{"val":"x",${at(10, 11)}}},` +
			`{"port_name":{"val":"y",${at(12, 13)}},"port_int":{"state":[{"val":"u",${at(14, 15)}}]}},` +
			`{"counter_sig_name":{"val":"c",${at(17, 18)}},"counter_min":null,` +
			`"counter_max":{"val":null,${at(20, 23)}},"counter_default":0}],"mod":"no_mod"}],${nothing}}`,
	);
	expect(of_json(`{"filenames":[""],"signatures":[],${nothing}}`)).toEqual(
		Ast.empty_compil,
	);
});

test.each([
	['"test":"gte"', '"test":"gt"', "counter test"],
	['"val":7', '"val":"v"', "counter test"],
	['"name":{"val":"A"', '"type":{"val":"A"', "Not an AST agent"],
	['"mod":"no_mod"', '"mod":null', "agent modification"],
	['"counter_delta"', '"delta"', "counter"],
	['"state":[{"val":"SOME"', '"states":[{"val":"SOME"', "port"],
	['["edit"', '["both"', "Incorrect AST rule"],
	['"tokens":[],', "", "Incorrect AST"],
	['["token"', '["amount"', "initial state"],
	["[null,null,[[", "[null,[[", "perturbation"],
	['"STOP"', '"HALT"', "modification"],
])("with %s written as %s a model is refused", (right, wrong, message) => {
	// This one line holds a counter with test and change, a link, an edit rule, a token amount and
	// an intervention, so that the fragments of the table occur in its JSON.
	const model = read("A(c{>=7/+=1}, x[_]) @ 1 %init: 1 atp %mod: do $STOP");
	const json = to_json(model);
	// Without this check, a fragment that no longer occurs would leave the JSON unchanged and the
	// row would test nothing.
	expect(json).toContain(right);
	expect(() => of_json(json.replace(right, wrong))).toThrow(message);
});
