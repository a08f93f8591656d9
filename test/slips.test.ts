/*
 * Feeds model texts with a slip in them to the parsers and the compiler, and checks the advice
 * that their messages end with. In the tables for whole models, « and » mark the place where the
 * error must be shown. The marks are taken out before reading and put back from the reported
 * range, so that one comparison covers both place and advice. The tables for effects typed in a
 * run and for undeclared names check the message alone.
 */
import { expect, test } from "vitest";
import type * as Cst from "../core/grammar/cst.ts";
import * as DuvovParser from "../core/grammar/duvovParser.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import { compile } from "./compile.ts";

/** The message's last sentence, with the text around the place that it is shown at. */
function advice(reader: Cst.reader, text: string): readonly [string, string] {
	// A correct declaration follows the slip, so a single error also shows that the reader finds
	// its way again afterwards. Being added at the end, it moves no position in the text.
	const { errors } = reader(`${text}\n%token: last`, "");
	expect(errors).toHaveLength(1);
	const [{ message, range }] = errors;
	const lines = text.split("\n");
	const at = ({ line, chr }: { line: number; chr: number }) =>
		lines.slice(0, line - 1).join(" ").length + (line > 1 ? 1 : 0) + chr;
	const [from, to] = [at(range.from), at(range.to)];
	// A range without width comes out as «», as in `%agent: A«»`.
	const marked = `${text.slice(0, from)}«${text.slice(from, to)}»${text.slice(to)}`;
	// Needs a sentence before the advice: without any ". " the index would be -1 + 2 = 1, and the
	// first character would be lost. The advice itself can't contain a full stop followed by a
	// space either.
	return [marked, message.slice(message.lastIndexOf(". ") + 2)];
}

const unmarked = (marked: string) => marked.replace(/[«»]/g, "");

// Each row has the marked text and the advice. The same sign can call for different advice,
// depending on what is around it, as the rows with a long minus show.
test.each([
	// Declarations
	["«%agent» A(x)", "Did you mean '%agent:'?"],
	["«%Agents:» A(x)", "Did you mean '%agent:'?"],
	["agent«:» A(x)", "Did you mean '%agent:'?"],
	["%agent: MAP«-»kinase(x)", "A name has no '-' in it: MAP_kinase"],
	["%agent: «14»-3-3(x)", "A name begins with a letter"],
	["%agent: «'A'»(x)", "The name of an agent has no quotes"],
	["%agent: «do»(x)", "'do' is a word of the language and can't be a name"],
	["%agent: A«»", "An agent without sites is written as A()"],
	["%agent: A «x»", "Sites stand in parentheses: A(x)"],
	["%agent: A(x)«,» B(x)", "Each has a '%agent:' of its own"],
	["%token: atp «adp»", "Each has a '%token:' of its own"],
	["«#» agents", "A comment begins with //"],
	["%agent: A(x) «#» an agent", "A comment begins with //"],
	["%agent: Erk1«/»2(x)", "A name has no '/' in it: Erk1_2"],
	["%agent: A(x«~»u~p)", "States and counters stand in braces: {u}, {=3}"],
	["%agent: A(x[u «p»])", "States stand in braces: {u}"],
	[
		"%agent: A(n{«0»/5})",
		"A state's name begins with a letter; a counter is declared as in {=0/+=5}",
	],
	// Rules
	["bind «A»(x) @ 1", "A label stands in single quotes: 'bind'"],
	['«"bind"» A(x) @ 1', "A label stands in single quotes: 'bind'"],
	["«‘»bind’ A(x) @ 1", "It is typed as '"],
	["A(x) «B»(x) @ 1", "Agents are separated by commas"],
	["A(x) + «B»(x) @ 1", "Agents are separated by commas"],
	["A(x[1])«.»B(x[1]) @ 1", "Agents are separated by commas"],
	["%init: 1 A(x[1]) «B»(x[1])", "Agents are separated by commas"],
	["A(), «2» B() -> . @ 1", "Two agents are written as A(), A()"],
	["'make' «0» -> A() @ 1", "'.' stands for nobody"],
	["A() «=»> B() @ 1", "The arrows are -> and <->"],
	["A() «→» B() @ 1", "It is typed as ->"],
	["A() «<»--> B() @ 1, 1", "The arrows are -> and <->"],
	[
		"A(), atp «->» A() @ 1",
		"An agent without sites is written as atp(), a token behind a bar: | 1 atp",
	],
	["A() | atp «@» 1", "The amount of a token comes first: 1 atp"],
	["A(x{u«->»p}) @ 1", "A change of state is written as {u/p}"],
	[
		"A(n{«3»/+=1}) @ 1",
		"A counter is tested as in {=3}, and changed as in {+=1}",
	],
	["A(x«!»1) @ 1", "Bonds stand in brackets: [.], [1]"],
	// Numbers
	["%var: 'k' «=» 1", "The value needs no '='"],
	["%var: k-cat «1»", "With a '-' in it, a name needs quotes: 'k-cat'"],
	["%var: 'k' 0«,»5", "A number has no comma in it"],
	["%var: 'k' 5«uM»", "A number has no unit"],
	["%var: 'k' 2 «×» 10−3", "A power of ten is written as 1e-3"],
	["%var: 'k' 2 * 10«−»3", "A power of ten is written as 1e-3, a minus as -"],
	["%var: 'k' 2«e»−3", "The minus is typed as -"],
	["%agent: Ki«\u00ad»nase(x)", "It came hidden in copied text: delete it"],
	["%var: 'k' «exp»(2)", "Functions have brackets: [exp] 2"],
	["%var: 'k' «max»(1, 2)", "It stands between two numbers: 1 [max] 2"],
	["%var: 'k' 2 *«*» 3", "A power is written as 2 ^ 3"],
	["%var: 'k' «A»()", "Agents are counted as in |A()|"],
	['A() @ «"k"» * 2', "A name stands in single quotes: 'k'"],
	["%init: «A»() 100", "How many there are comes first: 1 A()"],
	["%plot: 'all' «|»A()|", "What has a name is plotted by %obs:"],
	["%plot: |A() + «B»()|", "Each is counted by itself: |A()| + |B()|"],
	// Interventions
	["%mod: alarm 1 do «$add» 1 A()", "Did you mean '$ADD'?"],
	["%mod: alarm 1 do ADD «1» A()", "An effect begins with a '$': $ADD"],
	["%mod: alarm 1 do $STOP «'end'»", 'A text stands in double quotes: "end"'],
	["%mod: alarm 1 do «'k'» <- 2", "A variable is changed by $UPDATE 'k'"],
])("%s: %s", (marked, expected) => {
	expect(advice(Kparser4.model, unmarked(marked))).toEqual([marked, expected]);
});

test.each([
	["add 5 A()", "An effect begins with a '$': $add"],
	["5 A()", "Agents come by $ADD 1 A(), and go by $DEL 1 A()"],
	["$ADD 5 A", "An agent without sites is written as A()"],
	["k = 5", "A variable is changed by $UPDATE k 2, a token by k <- 2"],
])("typed in a run, %s: %s", (text, expected) => {
	// A string given to `toThrow` only has to occur in the message, so other words may stand
	// around it.
	expect(() => Kparser4.standalone_effect_list(text)).toThrow(expected);
});

test("an unknown effect is answered with those that there are", () => {
	const [, known] = advice(Kparser4.model, "%mod: do $INJECT 1 A()");
	// Only the first two effects and the last are fixed, so the list may grow in between.
	expect(known).toMatch(/^There are \$ADD, \$DEL, .*\$SPECIES_OF$/);
});

test("a rule without its rate doesn't take the next label for one", () => {
	const { errors } = Kparser4.model("A() -> . @\n'r' A() -> . @ 1", "");
	// The first line has 10 characters, so the error stands right behind its @. Being the only
	// error, it shows that 'r' was still read as the label of the second rule.
	expect(errors.map(({ range }) => range.from)).toEqual([{ line: 1, chr: 10 }]);
});

const goes_on = "A line that goes on in the next one ends with a \\";

// The titles use %j for the text, which shows its line breaks as \n.
test.each([
	["A(x) ->«»\n A(x!1) @ 1", goes_on],
	["A(x) -> A(x!1)«»\n@ 1", goes_on],
	["%agent: A(x,«»\n y)", goes_on],
	["%agent: «set»(x)", "'set' is a word of the language and can't be a name"],
	["%token: «until»", "'until' is a word of the language and can't be a name"],
	["bind «A»(x) @ 1", "A label stands in single quotes: 'bind'"],
])("in the older syntax, %j: %s", (marked, expected) => {
	expect(advice(DuvovParser.model, unmarked(marked))).toEqual([
		marked,
		expected,
	]);
});

/**
 * Ends with a line break, so that the statement added to it starts a line of its own.
 */
const declarations = `%agent: Kinase(site, state{raw done})
%token: atp
%var: 'kcat' 1
`;

test.each([
	["Kinsae() @ 1", "Did you mean 'Kinase'?"],
	["Kinase(sites) @ 1", "Did you mean 'site'?"],
	["Kinase(state{doen}) @ 1", "Did you mean 'done'?"],
	["Kinase() | 1 ATP @ 1", "Did you mean 'atp'?"],
	["Kinase() @ 'kat'", "Did you mean 'kcat'?"],
	["Kinase() @ [log] T", "Did you mean '[T]'?"],
	["Kinase() @ atp", "but a token: |atp| is its amount"],
	["%init: 1 Kinase", "but an agent: Kinase()"],
	["Kinase() @ k", "'k' is not a declared variable"],
])("%s: %s", (statement, advice) => {
	// Characters that could mean something in a pattern get a backslash: `[T]` becomes `\[T\]`.
	// The $ at the end demands that nothing follows the advice, so for `k` no similar name may be
	// suggested.
	expect(() => compile(declarations + statement)).toThrow(
		new RegExp(`${advice.replace(/[^\w' ]/g, "\\$&")}$`),
	);
});
