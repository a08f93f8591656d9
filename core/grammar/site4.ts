/** Reads the sites of agents in the newer syntax, declared or in mixtures. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Ast from "./ast.ts";
import * as Reader from "./reader.ts";

/**
 * A counter is recognised by the brace together with the mark behind it, since a state opens with
 * the same brace. Nothing is taken until that is settled.
 */
export const site = (
	reader: Reader.t,
	name: Loc.annoted<string>,
): Ast.site<Ast.counter> =>
	opens_with(reader, counter_marks)
		? {
				kind: "Counter",
				counter: in_braces(reader, () => counter(reader, name)),
			}
		: { kind: "Port", port: port(reader, name, state, link) };

/**
 * Shares port() with site() and differs in the two readers it hands over, which accept lists of
 * states and partners instead of tests and changes.
 */
export const declared_site = (
	reader: Reader.t,
	name: Loc.annoted<string>,
): Ast.site<Ast.counter_sig> =>
	opens_with(reader, counter_signature_marks)
		? {
				kind: "Counter",
				counter: in_braces(reader, () => counter_signature(reader, name)),
			}
		: {
				kind: "Port",
				port: port(reader, name, declared_states, declared_links),
			};

/** Whether the braces that come next begin with one of these marks. */
const opens_with = (reader: Reader.t, marks: readonly string[]): boolean =>
	Reader.sees_mark(reader, Marks.in_state[0]) &&
	marks.some((mark) => Reader.sees_mark(reader, mark, 1));

/**
 * `read` starts right behind the opening brace and has to stop right before the closing one, or
 * the second expect fails.
 */
function in_braces<T>(reader: Reader.t, read: () => T): T {
	const [open, close] = Marks.in_state;
	Reader.expect(reader, open);
	const content = read();
	Reader.expect(reader, close);
	return content;
}

/**
 * Each half holds what is tested and what it becomes, so one reader can return both and port()
 * only has to join the halves.
 */
type states = Pick<Ast.port, "port_int" | "port_int_mod">;
type links = Pick<Ast.port, "port_link" | "port_link_mod">;

/** States and links may come in either order. */
function port(
	reader: Reader.t,
	port_name: Loc.annoted<string>,
	read_states: (reader: Reader.t) => states,
	read_links: (reader: Reader.t) => links,
): Ast.port {
	let states: states | undefined;
	let links: links | undefined;
	// Takes at most one pair of braces and one pair of brackets. A second pair of either kind ends
	// the loop unread and is left to the caller. Even `{}` counts as read, because the readers
	// return an object and not undefined.
	for (;;)
		if (!states && Reader.accept(reader, Marks.in_state[0])) {
			states = read_states(reader);
			Reader.expect(reader, Marks.in_state[1]);
		} else if (!links && Reader.accept(reader, Marks.in_link[0])) {
			links = read_links(reader);
			Reader.expect(reader, Marks.in_link[1]);
		} else break;
	refuse_word_as_link(reader);
	// A part that was not written gives an empty list and no change, so `x` and `x[]` come out
	// alike.
	return {
		port_name,
		port_int: states?.port_int ?? [],
		port_int_mod: states?.port_int_mod,
		port_link: links?.port_link ?? [],
		port_link_mod: links?.port_link_mod,
	};
}

/** `x[y]` looks like `[log]` and is one token. */
function refuse_word_as_link(reader: Reader.t): void {
	// Only a longer token than the bare bracket is refused. For `[y]` the slice drops both
	// brackets, and the message proposes {y}.
	const { text } = Reader.next(reader);
	if (text.startsWith(Marks.in_link[0]) && text !== Marks.in_link[0])
		throw new ExceptionDefn.Syntax_Error(
			Reader.expectation(
				reader,
				`a link such as [.], [1], [_] or [site.Agent]. States stand in braces: {${text.slice(1, -1)}}`,
			),
			Reader.range_of_next(reader),
		);
}

/**
 * Both parts are optional: `{u/p}` tests u and sets p, `{/p}` sets p without a test, and `{}` does
 * neither. The braces themselves belong to port().
 */
function state(reader: Reader.t): states {
	const port_int: Loc.annoted<string | undefined>[] = [];
	const tested = Reader.take(reader, "name");
	if (tested) port_int.push(tested);
	else if (Reader.sees_mark(reader, Marks.any_state))
		port_int.push([undefined, Reader.take_range(reader)]);
	const port_int_mod = Reader.accept(reader, Marks.becomes)
		? Reader.name(reader, "the new state")
		: undefined;
	return { port_int, port_int_mod };
}

/**
 * `[1/.]` tests bond 1 and frees the site, while `[/2]` tests nothing and binds it. Once the '/'
 * is taken, a change has to follow.
 */
function link(reader: Reader.t): links {
	const port_link = tested_link(reader);
	if (!Reader.accept(reader, Marks.becomes))
		return { port_link, port_link_mod: undefined };
	return Reader.within(reader, "incomplete link modification", () => {
		if (Reader.accept(reader, Marks.link.free))
			return { port_link, port_link_mod: { kind: "Free" } };
		const bond = bond_number(reader, "'.' or the number of a bond");
		return { port_link, port_link_mod: { kind: "Bind", bond } };
	});
}

/**
 * These objects are handed out as they are, so sites with the same plain link share one and nobody
 * may modify it.
 */
const plain_links: ReadonlyMap<string, Ast.link> = new Map([
	[Marks.link.free, { kind: "FREE" }],
	[Marks.link.some, { kind: "SOME" }],
	[Marks.link.any, { kind: "ANY" }],
]);

function tested_link(reader: Reader.t): readonly Loc.annoted<Ast.link>[] {
	const { kind, text } = Reader.next(reader);
	if (kind === "name") return [link_type(reader)];
	// Nothing is tested if the change or the closing bracket comes at once. The token stays, as
	// link() or port() takes it next.
	if (text === Marks.becomes || text === Marks.in_link[1]) return [];
	const plain = plain_links.get(text);
	if (plain) return [[plain, Reader.take_range(reader)]];
	// All other forms are ruled out by now, so the message can list everything that might have
	// stood here.
	const [bond, range] = bond_number(
		reader,
		"'.', '_', '#', the number of a bond or site.Agent",
	);
	return [[{ kind: "Bond", bond, annotation: undefined }, range]];
}

const bond_number = (reader: Reader.t, what: string): Loc.annoted<number> =>
	Reader.sees(reader, "integer")
		? Reader.integer(reader, what)
		: Reader.expected(reader, what);

/** `y.B` */
export function link_type(reader: Reader.t): Loc.annoted<Ast.link> {
	// Kept before the site is read, so that the range spans all of `y.B` and not just the agent.
	const start = reader.at;
	const site = Reader.name(reader, "a site");
	Reader.expect(reader, Marks.link.of, "'.' and the name of an agent");
	const agent_type = Reader.name(reader, "the name of an agent");
	return [
		{ kind: "Bond_type", site, agent_type },
		Reader.range_from(reader, start),
	];
}

function declared_states(reader: Reader.t): states {
	const port_int: Loc.annoted<string>[] = [];
	// Only the closing brace ends the list, and port() takes it. States follow each other without
	// a separator, and `{}` declares none.
	while (!Reader.sees_mark(reader, Marks.in_state[1]))
		port_int.push(Reader.name(reader, "a state or '}', as in {u p}"));
	return { port_int, port_int_mod: undefined };
}

/**
 * A declaration names possible partners, so only the form site.Agent is accepted, not numbers or
 * plain links such as '.'.
 */
function declared_links(reader: Reader.t): links {
	const port_link: Loc.annoted<Ast.link>[] = [];
	while (!Reader.sees_mark(reader, Marks.in_link[1]))
		port_link.push(
			Reader.sees(reader, "name")
				? link_type(reader)
				: Reader.expected(reader, "a partner such as site.Agent, or ']'"),
		);
	return { port_link, port_link_mod: undefined };
}

// Counters

export const counter_marks = [
	Marks.counter.equal,
	Marks.counter.at_least,
	Marks.counter.at_most,
	Marks.counter.change,
];

/** What stands between the braces of `c{=2/+=1}`. */
export function counter(
	reader: Reader.t,
	counter_name: Loc.annoted<string>,
): Ast.counter {
	const test = counter_test(reader);
	// Without a test the change is compulsory, as in `{+=1}`. After a test it is read only if a
	// '/' follows: `{=2/+=1}` gives a change of 1, and `{=2}` one of 0, placed at the counter's
	// name.
	const changes = !test || Reader.accept(reader, Marks.becomes);
	if (changes)
		Reader.expect(reader, Marks.counter.change, "a change such as +=1");
	const counter_delta: Loc.annoted<number> = changes
		? Reader.integer(reader, "the change of the counter")
		: [0, counter_name[1]];
	return { counter_name, counter_test: test, counter_delta };
}

/**
 * Returns undefined and takes nothing if no test mark comes next. The older syntax uses this as
 * well, so it must not count on braces.
 */
export function counter_test(
	reader: Reader.t,
): Loc.annoted<Ast.counter_test> | undefined {
	const start = reader.at;
	const test = test_value(reader);
	return test && [test, Reader.range_from(reader, start)];
}

function test_value(reader: Reader.t): Ast.counter_test | undefined {
	// Drops the number's own range, because counter_test() puts one range around the mark and the
	// value.
	const value = (what: string) => Reader.integer(reader, what)[0];
	if (Reader.accept(reader, Marks.counter.at_least))
		return { kind: "CGTE", value: value("an integer") };
	if (Reader.accept(reader, Marks.counter.at_most))
		return { kind: "CLTE", value: value("an integer") };
	if (!Reader.accept(reader, Marks.counter.equal)) return undefined;
	// Only equality takes a name: `=n` gives CVAR, `=2` gives CEQ. The other two comparisons
	// insist on an integer.
	const name = Reader.take(reader, "name");
	return name
		? { kind: "CVAR", name: name[0] }
		: { kind: "CEQ", value: value("an integer or a name for the value") };
}

/**
 * Any of the three may come first, as each part of a signature can be left out. A bare '+=' is not
 * among them, so `{+=5}` is read as declared states.
 */
const counter_signature_marks = [
	Marks.counter.equal,
	Marks.counter.default,
	Marks.becomes,
];

function counter_signature(
	reader: Reader.t,
	counter_sig_name: Loc.annoted<string>,
): Ast.counter_sig {
	// Undefined means that no bound was written. An explicit -oo gives a pair with undefined
	// inside, which `??` lets through, so the integer is only tried when there is no infinity.
	const counter_sig_min = Reader.accept(reader, Marks.counter.equal)
		? (unbounded(reader, Marks.counter.no_minimum) ??
			Reader.integer(reader, "the least value or -oo"))
		: undefined;
	let written_default = default_value(reader);
	const counter_sig_max = Reader.accept(reader, Marks.becomes)
		? (unbounded(reader, Marks.counter.no_maximum) ?? greatest_value(reader))
		: undefined;
	// The default may stand before or after the greatest value, but only once. A default of 0
	// already counts as written, since `??=` looks for undefined and not for falsy values.
	written_default ??= default_value(reader);
	// For `{=0/+=5}` this gives the bounds 0 and 5 and the default 0, taken from the least value.
	// If that is -oo or missing too, the default is 0.
	return {
		counter_sig_name,
		counter_sig_min,
		counter_sig_max,
		counter_sig_visible: { kind: "From_original_ast" },
		counter_sig_default: written_default ?? counter_sig_min?.[0] ?? 0,
	};
}

/**
 * The caller has tried '+oo' before, so here only '+=' can be right, though the message names
 * both.
 */
function greatest_value(reader: Reader.t): Loc.annoted<number> {
	const what = "'+=' and the greatest value, or '+oo'";
	Reader.expect(reader, Marks.counter.change, what);
	return Reader.integer(reader, "the greatest value");
}

const default_value = (reader: Reader.t): number | undefined =>
	Reader.accept(reader, Marks.counter.default)
		? Reader.integer(reader, "the value of a new agent")[0]
		: undefined;

/** `-oo` and `+oo` are a sign and a name. */
function unbounded(
	reader: Reader.t,
	[sign, ...word]: string,
): Loc.annoted<undefined> | undefined {
	// Both tokens are compared before either is taken. With `-5` the sign fits but the word does
	// not, so the position is unchanged and the integer reader still finds the sign.
	const start = reader.at;
	const infinity = Reader.next(reader, 1);
	if (
		!Reader.sees_mark(reader, sign) ||
		infinity.text !== word.join("") ||
		infinity.kind !== "name"
	)
		return undefined;
	reader.at += 2;
	return [undefined, Reader.range_from(reader, start)];
}
