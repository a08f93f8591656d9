/*
 * Builds small signatures by hand and checks how they are stored, printed and queried. The helpers
 * turn plain records into numbered declarations, and the tests then address agents, sites and
 * states by those numbers. One signature serves the tests on bonds and names; the last test makes
 * its own, with a counter and its inverted twin.
 */
import { expect, test } from "vitest";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Loc from "../core/dataStructures/loc.ts";
import * as NamedDecls from "../core/dataStructures/namedDecls.ts";
import * as Counters_info from "../core/site_graphs/counters_info.ts";
import * as Signature from "../core/site_graphs/signature.ts";

/**
 * The place in the record becomes the number of the declaration, so the order of the entries
 * matters: below, A is agent 0, B is 1 and the counter agent is 2. Positions in a source text are
 * dummies.
 */
const named = <T>(declarations: { [name: string]: T }): NamedDecls.t<T> =>
	NamedDecls.create(
		Object.entries(declarations).map(([name, value]) => [
			Loc.annot_with_dummy(name),
			value,
		]),
	);

const site = (
	states: string,
	links?: readonly Signature.place[],
	counter_info?: Signature.counter_info,
): Signature.site_sig => ({
	internal_state: named(
		Object.fromEntries([...states].map((state) => [state, undefined])),
	),
	links,
	counter_info,
});

const counter = (min: number | undefined, max: number | undefined, start = 0) =>
	site("", undefined, { min, max, default: start });

const [before, after] = Signature.counter_agent_ports;
/**
 * A link is a pair of agent and site: [1, 0] is site z of B. Bonds are entered at both ends, as
 * with x listing y and y listing x.
 */
const sigs = Signature.create(
	named({
		A: named({
			x: site("up", [
				[0, 1],
				[1, 0],
			]),
			y: site("", [
				[0, 0],
				[0, 1],
			]),
		}),
		B: named({
			z: site("", [
				[0, 0],
				[1, 0],
			]),
		}),
		[Signature.counter_agent_name]: named({
			[before]: site(""),
			[after]: site(""),
		}),
	}),
);

test("a signature survives JSON, its counter agent included", () => {
	const text = JsonUtil.string_of_write(sigs, Signature.codec);
	const read = JsonUtil.read_of_string(text, Signature.codec);
	expect(read).toEqual(sigs);
	expect(Signature.ports_if_counter_agent(read, 2)).toEqual([0, 1]);
	expect(Signature.ports_if_counter_agent(read, 1)).toBeUndefined();
	// Truth values written as quoted words must be read like plain ones.
	const words = text
		.replaceAll("true", '"true"')
		.replaceAll("false", '"false"');
	expect(JsonUtil.read_of_string(words, Signature.codec)).toEqual(sigs);
});

test("which sites may be bound does not depend on their order", () => {
	const allowed: string[] = [];
	const ends = [
		[0, 0],
		[0, 1],
		[1, 0],
	];
	// The nine ordered pairs are each asked in both directions. The order of the two ends must not
	// change the answer, so 0.0-0.1 and 0.1-0.0 both appear in the list.
	for (const [a, x] of ends)
		for (const [b, y] of ends) {
			const answer = Signature.allowed_link(sigs, a, x, b, y);
			expect(Signature.allowed_link(sigs, b, y, a, x)).toBe(answer);
			if (answer) allowed.push(`${a}.${x}-${b}.${y}`);
		}
	expect(allowed).toEqual([
		"0.0-0.1",
		"0.0-1.0",
		"0.1-0.0",
		"0.1-0.1",
		"1.0-0.0",
		"1.0-1.0",
	]);
	expect(() => Signature.allowed_link(sigs, 0, 0, 1, 1)).toThrow(
		"there is no such site",
	);
});

test("declarations are printed as the model writes them", () => {
	expect(Signature.print(sigs)).toBe(
		"%agent: A(x{u p}[y.A z.B], y[x.A y.A])\n%agent: B(z[x.A z.B])",
	);
	expect(Signature.print_site_internal_state(sigs, 0, 0, 1)).toBe("x{p}");
	// The start value is left out where it equals the lower bound and both bounds are given: 0 to
	// 10 from 0 has none, from 3 it prints 0:3. With an open bound it is printed even when it is
	// 0.
	const counters: [Signature.site_sig, string][] = [
		[counter(0, 10), "{=0/+=10}"],
		[counter(0, 10, 3), "{=0:3/+=10}"],
		[counter(0, undefined), "{=0:0/+oo}"],
		[counter(undefined, 5, 2), "{=-oo:2/+=5}"],
	];
	for (const [{ counter_info }, text] of counters)
		expect(Signature.print_counter_info(counter_info)).toBe(text);
});

test("names and numbers that are not declared are refused", () => {
	const name = Loc.annot_with_dummy("q");
	expect(() => Signature.id_of_site(sigs, ["A", Loc.dummy], name)).toThrow(
		"'q' is not a declared site name of agent 'A'",
	);
	expect(() =>
		Signature.num_of_internal_state(Signature.get(sigs, 0), 0, name),
	).toThrow("'q' is not a declared internal state of site 'x'");
	expect(() => Signature.internal_states_number(sigs, 0, 2)).toThrow(
		expect.objectContaining({ name: "Not_found" }),
	);
	expect(Signature.default_internal_state(sigs, 0, 0)).toBe(0);
	expect(Signature.default_internal_state(sigs, 0, 1)).toBeUndefined();
	expect(() => Signature.default_internal_state(sigs, 0, 2)).toThrow(
		expect.objectContaining({ name: "Invalid_argument" }),
	);
});

test("counters keep their bounds and their origin", () => {
	const twin = Signature.inverted_counter_name("c");
	const counted = Signature.create(
		named({
			A: named({ x: site(""), c: counter(0, 5), [twin]: counter(-5, 0) }),
		}),
	);
	const range = { ...Loc.dummy, file: "m.duvov", to: { line: 0, chr: 3 } };
	const counters = Counters_info.of_signature(counted);
	// Replaces the entry derived for site c, so that open bounds and a real range also go through
	// JSON. The codec needs the file name in both of its tables to translate the range.
	counters[0][1] = {
		counter_sig_name: ["c", range],
		counter_sig_min: undefined,
		counter_sig_max: [undefined, range],
		counter_sig_visible: { kind: "From_original_ast" },
		counter_sig_default: 2,
	};
	const vocabulary = { signatures: counted, counters_info: counters };
	const codec = Counters_info.codec(new Map([["m.duvov", 0]]), ["m.duvov"]);
	const text = JsonUtil.string_of_write(counters, codec);
	expect(JsonUtil.read_of_string(text, codec)).toEqual(counters);
	expect(() =>
		JsonUtil.read_of_string(text.replace('"opposite"', '"half"'), codec),
	).toThrow("conversion information");

	expect(Counters_info.print_duvov(false, vocabulary)).toBe("A(c{:2/+oo})");
	// Without stored entries the information is derived from the signature. Site 2 is the twin,
	// which follows c with the opposite sign, so 3 becomes -3.
	const follows = Counters_info.get_conversion_info(
		Counters_info.get_counter_sig({ ...vocabulary, counters_info: [] }, 0, 2),
	);
	expect(follows.from_sig_name[0]).toBe("c");
	expect(Counters_info.translate(follows.convert_value, 3)).toBe(-3);
	expect(() => Counters_info.get_counter_sig(vocabulary, 0, 0)).toThrow(
		"Site 'x' of agent 'A' is no counter",
	);
});
