/** Reads the sites of agents in the older syntax, declared or in mixtures. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Ast from "./ast.ts";
import * as Reader from "./reader.ts";
import * as Site4 from "./site4.ts";

const { state: state_mark, link: link_mark, any } = Marks.older;

/**
 * The mark after the name decides: a comparison or a change means a counter, read without braces
 * here. Everything else is a port, even a name with nothing behind it.
 */
export const site = (
	reader: Reader.t,
	name: Loc.annoted<string>,
): Ast.site<Ast.counter> =>
	sees_one_of(reader, Site4.counter_marks)
		? { kind: "Counter", counter: Site4.counter(reader, name) }
		: { kind: "Port", port: port(reader, name) };

const sees_one_of = (reader: Reader.t, marks: readonly string[]): boolean =>
	marks.some((mark) => Reader.sees_mark(reader, mark));

/**
 * The parts come in one fixed order: state, new state, link, new link. The caller has already
 * taken the name.
 */
function port(reader: Reader.t, port_name: Loc.annoted<string>): Ast.port {
	// An empty list means that no state was written, while one entry holding undefined means that
	// any state will do.
	const port_int = Reader.accept(reader, state_mark) ? [state(reader)] : [];
	// A '/' can begin a new state or a new link, so the token after it is checked before anything
	// is taken. Without a state mark there, the '/' is left for the link change below.
	const port_int_mod =
		Reader.sees_mark(reader, Marks.becomes) &&
		Reader.sees_mark(reader, state_mark, 1)
			? new_state(reader)
			: undefined;
	if ((port_int.length > 0 || port_int_mod) && !may_follow_state(reader))
		Reader.refuse(reader, "Issue after internal state");
	// There is exactly one entry here, even if no link was written, because link() then answers
	// with a kind placed at the site's name.
	const port_link = [link(reader, port_name)];
	const port_link_mod = Reader.accept(reader, Marks.becomes)
		? new_link(reader)
		: undefined;
	return { port_name, port_int, port_int_mod, port_link, port_link_mod };
}

function state(reader: Reader.t): Loc.annoted<string | undefined> {
	if (Reader.sees_mark(reader, any))
		return [undefined, Reader.take_range(reader)];
	return Reader.name(reader, "a state");
}

function new_state(reader: Reader.t): Loc.annoted<string> {
	// Steps over the '/' and the state mark, which port() has already seen. Called without that
	// check, this would skip unrelated tokens.
	reader.at += 2;
	return Reader.name(reader, "the new state");
}

const may_follow_state = (reader: Reader.t): boolean =>
	Reader.sees(reader, "name") ||
	sees_one_of(reader, [
		link_mark,
		any,
		Marks.becomes,
		Marks.separator,
		Marks.sites[1],
	]);

/** Without a mark nothing is tested, but what the rule binds has to be free. */
function link(
	reader: Reader.t,
	[, place]: Loc.annoted<string>,
): Loc.annoted<Ast.link> {
	if (Reader.sees_mark(reader, any))
		return [{ kind: "ANY" }, Reader.take_range(reader)];
	if (!Reader.accept(reader, link_mark)) {
		// Looks two tokens ahead and takes nothing, as port() still has to read the change. `x/1`
		// gives FREE, whereas `x` and `x/.` give ANY_FREE.
		const is_bound_now =
			Reader.sees_mark(reader, Marks.becomes) &&
			Reader.sees(reader, "integer", 1);
		return [{ kind: is_bound_now ? "FREE" : "ANY_FREE" }, place];
	}
	if (Reader.sees_mark(reader, Marks.link.free))
		return [{ kind: "FREE" }, Reader.take_range(reader)];
	if (Reader.sees_mark(reader, Marks.link.some))
		return [{ kind: "SOME" }, Reader.take_range(reader)];
	if (Reader.sees(reader, "name")) return Site4.link_type(reader);
	if (!Reader.sees(reader, "integer"))
		Reader.refuse(reader, "Invalid link state");
	const [bond, range] = Reader.integer(reader, "the number of a bond");
	return [{ kind: "Bond", bond, annotation: undefined }, range];
}

/**
 * The '/' is already taken. Unlike the tested link, a new one can only be free or a numbered bond.
 */
function new_link(reader: Reader.t): Ast.link_mod {
	if (Reader.accept(reader, Marks.link.free)) return { kind: "Free" };
	if (!Reader.sees(reader, "integer"))
		Reader.refuse(reader, "Incorrect link modification");
	return {
		kind: "Bind",
		bond: Reader.integer(reader, "the number of a bond"),
	};
}

// Declarations

export function declared_site(
	reader: Reader.t,
	name: Loc.annoted<string>,
): Ast.site<Ast.counter_sig> {
	// '/' is among the marks so that `c/+=5` goes to the counter reader. That one finds no test
	// and answers with the message on malformed counters, instead of the site passing for a port
	// without states.
	if (sees_one_of(reader, [...Site4.counter_marks, Marks.becomes]))
		return { kind: "Counter", counter: counter_signature(reader, name) };
	const port_int: Loc.annoted<string>[] = [];
	const port_link: Loc.annoted<Ast.link>[] = [];
	// Each state needs its own mark, and the states all precede the links. Neither is required, so
	// a bare name gives two empty lists.
	while (Reader.accept(reader, state_mark))
		port_int.push(Reader.name(reader, "a state"));
	while (Reader.accept(reader, link_mark))
		port_link.push(Site4.link_type(reader));
	return {
		kind: "Port",
		port: {
			port_name: name,
			port_int,
			port_int_mod: undefined,
			port_link,
			port_link_mod: undefined,
		},
	};
}

const malformed_counter = {
	message:
		"Malformed counter signature, I was expecting something of the form 'c=0/+=5'",
};

/** `c=0/+=5` */
function counter_signature(
	reader: Reader.t,
	counter_sig_name: Loc.annoted<string>,
): Ast.counter_sig {
	// One token back is the counter's name, so the range of an error covers the name too. This
	// relies on the name being the last token taken.
	const start = reader.at - 1;
	const [test, counter_sig_max] = Reader.within(
		reader,
		malformed_counter,
		() => {
			const test = Site4.counter_test(reader);
			Reader.expect(reader, Marks.becomes);
			Reader.expect(reader, Marks.counter.change);
			return [test, Reader.integer(reader, "the greatest value")] as const;
		},
	);
	// Only a plain number can be the start value. Both a missing test and one such as `>=0` or
	// `=n` get through the reading above and are stopped here.
	if (test?.[0].kind !== "CEQ")
		throw new ExceptionDefn.Syntax_Error(
			malformed_counter.message,
			Reader.range_from(reader, start),
		);
	// For `c=0/+=5` the 0 becomes both the least value and the default, and 5 the greatest.
	const { value } = test[0];
	return {
		counter_sig_name,
		counter_sig_min: [value, test[1]],
		counter_sig_max,
		counter_sig_visible: { kind: "From_original_ast" },
		counter_sig_default: value,
	};
}
