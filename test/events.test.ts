/*
 * Takes one hand-written rule event through its whole life: it is made concrete with agent numbers
 * of a mixture, matched back to the rule, renumbered, and written to JSON and read again. The
 * rule, its agents and the instance that maps them to 10, 20 and 30 are shared by most tests,
 * which leave them unchanged. The later tests do the same for transformations, the single facts
 * that an event makes true or false, and derive them from actions or from a complete pattern.
 * Expected values are mostly printed text, where the number in a comment before an agent is its
 * identity.
 */
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Agent from "../core/site_graphs/agent.ts";
import * as Instantiation from "../core/site_graphs/instantiation.ts";
import * as Instantiation_codec from "../core/site_graphs/instantiation_codec.ts";
import * as Instantiation_matching from "../core/site_graphs/instantiation_matching.ts";
import * as Matching_agent from "../core/site_graphs/matching_agent.ts";
import * as Pattern from "../core/site_graphs/pattern.ts";
import * as Transformation from "../core/terms/transformation.ts";
import { signatures } from "./site_graphs.ts";

const sigs = signatures("A(x{u p}, y{u p})", "B(x{u p}, y{u p})");
/**
 * Types and sites are numbered in the order of the signatures above. Both agents declare x before
 * y, so the same site numbers serve for A and B.
 */
const [A, B] = [0, 1];
const [x, y] = [0, 1];

// The rule A(x[1]), B(x[1], y[.]) -> A(x[.])-, B(x[2], y[.]), B(x[2])+
const existing = (
	type: number,
	id: number,
	component = 0,
): Matching_agent.t => ({ kind: "Existing", agent: { id, type }, component });
const a = existing(A, 0);
const b = existing(B, 1);
/**
 * Fresh agents are numbered apart from existing ones: this 0 does not clash with the 0 of a.
 */
const new_b: Matching_agent.t = { kind: "Fresh", type: B, id: 0 };
/**
 * The actions run from removal to creation here, and the y of a is a side effect because the rule
 * says nothing about it, though a link there goes when a is removed.
 */
const rule: Instantiation.event<Matching_agent.t> = {
	tests: [
		[
			{ kind: "AgentPresent", agent: a },
			{ kind: "AgentPresent", agent: b },
			{
				kind: "BoundToSite",
				site: { agent: a, site: x },
				partner: { agent: b, site: x },
			},
			{ kind: "SiteFree", site: { agent: b, site: y } },
		],
	],
	actions: [
		{ kind: "RemoveAgent", agent: a },
		{
			kind: "LinkWithFresh",
			site: { agent: b, site: x },
			partner: { agent: new_b, site: x },
		},
		{
			kind: "CreateAgent",
			agent: new_b,
			sites: [
				[x, 0],
				[y, undefined],
			],
		},
	],
	side_effects_src: [[{ agent: a, site: y }, { kind: "SomeLink" }]],
	side_effects_dst: [],
	connectivity_tests: [],
};

/**
 * Gives a 10, b 20 and the new agent 30. The fresh one needs a case of its own, since its id 0
 * would otherwise select the number of a.
 */
const instance: Matching_agent.instance = (agent) =>
	[10, 20, 30][agent.kind === "Fresh" ? 2 : agent.agent.id];

const print_test = (test: Instantiation.test<Agent.t>) =>
	Instantiation.print_concrete_test(test, sigs);
const print_action = (action: Instantiation.action<Agent.t>) =>
	Instantiation.print_concrete_action(action, sigs);

test("an event of a rule is told of the agents of one of its instances", () => {
	const event = Instantiation.concretize_event(rule, instance);
	expect(event.tests.map((tests) => tests.map(print_test))).toEqual([
		["/*10*/A()", "/*20*/B()", "/*10*/A(x[1]), /*20*/B(x[1])", "/*20*/B(y[.])"],
	]);
	// The actions come out in reverse order: the agent is created before it is linked, and the
	// removal is last. The tests above keep their order.
	expect(event.actions.map(print_action)).toEqual([
		"/*30*/B(x{u}, y)+",
		"/*20*/B(x[/1]), /*30*/B(x[/1])",
		"/*10*/A()-",
	]);
	// Matching recovers the instance from the two events alone, keyed by the number that get_id
	// gives each agent of the rule.
	expect(
		Object.fromEntries(
			Instantiation_matching.matching_abstract_concrete(rule, event),
		),
	).toEqual({
		[Matching_agent.get_id(a)]: 10,
		[Matching_agent.get_id(b)]: 20,
		[Matching_agent.get_id(new_b)]: 30,
	});
	// With the first test left out, the two events no longer correspond one to one, and this has
	// to be an error rather than a partial match.
	expect(() =>
		Instantiation_matching.matching_abstract_concrete(rule, {
			...event,
			tests: [event.tests[0].slice(1)],
		}),
	).toThrow("no instance");
});

test("an action on an agent that is not created yet has no instance", () => {
	const before: Matching_agent.instance = (agent) =>
		agent.kind === "Fresh" ? undefined : instance(agent);
	// The link and the creation both mention the new agent, so neither has an instance yet. The
	// removal concerns a alone and can already be made concrete.
	const found = rule.actions.map((action) =>
		Instantiation.try_concretize_action(action, before),
	);
	expect(found).toEqual([
		{ kind: "RemoveAgent", agent: { id: 10, type: A } },
		undefined,
		undefined,
	]);
	// The variant without try throws where the other returns undefined.
	expect(() =>
		Instantiation.concretize_action(rule.actions[1], before),
	).toThrow("No agent of the mixture");
});

test("the agents of one rule have different numbers", () => {
	const ids = new Set<number>();
	for (let i = 0; i < 10; i++) {
		ids.add(Matching_agent.get_id({ kind: "Fresh", type: A, id: i }));
		for (let component = 0; component < 10; component++)
			ids.add(Matching_agent.get_id(existing(A, i, component)));
	}
	// Ten fresh agents and ten existing ones in each of ten components make 10 + 10 * 10 = 110
	// numbers, none of them shared.
	expect(ids.size).toBe(110);
});

test("agents that are removed keep their old number, others take the new one", () => {
	// Gives the removed a and the new B the same number 10, as when the number of a removed agent
	// is used again. Renumbering then has to tell the two apart by their role.
	const event = Instantiation.concretize_event(rule, (agent) =>
		agent === b ? 20 : 10,
	);
	// The first function renames the removed agent and the second the others, so 10 becomes 1 for
	// a and 2 for the new B. Undefined keeps a number, as for 20.
	const renumbered = Instantiation.subst_map2_agent_in_concrete_e(
		event,
		(id) => (id === 10 ? 1 : undefined),
		(id) => (id === 10 ? 2 : undefined),
	);
	expect(renumbered.actions.map(print_action)).toEqual([
		"/*2*/B(x{u}, y)+",
		"/*20*/B(x[/1]), /*2*/B(x[/1])",
		"/*1*/A()-",
	]);
	expect(print_test(renumbered.tests[0][0])).toBe("/*1*/A()");
	// A test in which no number changes is passed on as the same object.
	expect(renumbered.tests[0][3]).toBe(event.tests[0][3]);
	expect(renumbered.side_effects_src[0][0].agent.id).toBe(1);
});

/**
 * The tree form serves rules, whose agents are existing or fresh, and the compact form serves
 * concrete agents. The event codec gets another name because event is used for values below.
 */
const { event: event_codec, ...tree } = Instantiation_codec.tree(
	Matching_agent.codec,
);
const compact = Instantiation_codec.compact(Agent.codec);

test("an event passes through both of its JSON forms", () => {
	const text = JsonUtil.string_of_write(rule, event_codec);
	expect(JsonUtil.read_of_string(text, event_codec)).toEqual(rule);
	const event = Instantiation.concretize_event(rule, instance);
	const trace = JsonUtil.string_of_write(event, compact.event);
	// The creation of agent 30 of type 1: tag 0, then the agent, then its sites. Site 0 has state
	// 0, and site 1 has none, written as null.
	expect(trace).toContain("[0,[30,1],[[0,0],[1,null]]]");
	expect(JsonUtil.read_of_string(trace, compact.event)).toEqual(event);
	// The new agent has type 1 and number 0, and the tree form puts the type under "id" and the
	// number under "type". A site without a state is [1] here and not [1,null].
	expect(JsonUtil.string_of_write(rule.actions[2], tree.action)).toBe(
		'[0,{"Fresh":{"id":1,"type":0}},[[0,0],[1]]]',
	);
});

/**
 * A site in the compact form: the agent as number and type, then the number of the site.
 */
const place = [[10, A], x];
// Each input departs from a valid shape in one respect, such as a creation without its list of
// sites, a site entry with three parts, or an event with four parts instead of five.
test.each([
	["Wrong test", compact.test, [6, place]],
	["Wrong test", compact.test, [2, place, place]],
	["Not a binding type", compact.test, [4, place, [1]]],
	["Wrong action", compact.action, [0, [10, A]]],
	["Invalid action information", compact.action, [0, [10, A], [[0, 1, 2]]]],
	["Incorrect event", compact.event, [[], [], [], []]],
	["Incorrect event", compact.event, [[], [], [[place]], [], []]],
	[
		"Incorrect binding state",
		compact.event,
		[[], [], [[place, [0, 1]]], [], []],
	],
])("%s: %#", (message, codec, json) => {
	expect(() => codec.of_json(json)).toThrow(message);
});

// These stay texts because 1.0 and 1 are the same number in JavaScript, while the reader refuses
// 1.0 as an integer. The first case has the right fields in the wrong order.
test.each([
	'{"Fresh":{"type":0,"id":1}}',
	'{"Fresh":{"id":0,"type":1.0}}',
	'{"Existing":[]}',
	'{"Existing":[{"agent":[0,1]}]}',
	'{"Agent":[0,1]}',
])("%s is no agent of a rule", (text) => {
	expect(() => JsonUtil.read_of_string(text, Matching_agent.codec)).toThrow(
		"Invalid agent",
	);
});

const at = (agent: Matching_agent.t, site: number) => ({ agent, site });
const transformations: Transformation.t<Matching_agent.t>[] = [
	{ kind: "Agent", agent: a },
	{ kind: "Freed", site: at(a, x) },
	{ kind: "Linked", site: at(a, x), partner: at(new_b, y) },
	{ kind: "NegativeWhatEver", site: at(b, x) },
	{ kind: "PositiveInternalized", site: at(b, x), state: 1 },
	{ kind: "NegativeInternalized", site: at(b, x) },
];

test("transformations pass through JSON and differ from one another", () => {
	for (const one of transformations) {
		const text = JsonUtil.string_of_write(one, Transformation.codec);
		const copy = JsonUtil.read_of_string(text, Transformation.codec);
		// The copy must equal its source and nothing else in the list. This covers the round trip
		// and also shows that entries with the same agent and site but another kind stay
		// different.
		expect(
			transformations.filter((other) =>
				Transformation.equal(copy, other, Matching_agent.equal),
			),
		).toEqual([one]);
	}
	const back: (typeof transformations)[number] = {
		kind: "Linked",
		site: at(new_b, y),
		partner: at(a, x),
	};
	// A bond has no direction: it is equal with its two ends exchanged.
	expect(
		Transformation.equal(back, transformations[2], Matching_agent.equal),
	).toBe(true);
	expect(() =>
		Transformation.codec.of_json(Json.object([["Freed", [1, 2, 3]]])),
	).toThrow("Incorrect transformation");
});

test("renaming leaves alone what it does not change", () => {
	const swap = (node: number) => 1 - node;
	const rename = (component: number) =>
		transformations.map((one) => Transformation.rename(one, component, swap));
	// All existing agents here are in component 0, so renaming in component 1 changes nothing and
	// returns the same objects. In component 0, a goes from 0 to 1, and the fresh agent keeps its
	// number.
	expect(rename(1)).toEqual(transformations);
	expect(rename(1)[2]).toBe(transformations[2]);
	expect(Transformation.print(rename(0)[2], sigs)).toBe(
		"/*1*/A/*in 0*/(x[1]), B/*new 0*/(y[1])",
	);
});

test("what an event takes away and what it brings", () => {
	// 10 is bound to 20 at x, 20 to 40 at y.
	const [ten, twenty, forty] = [
		{ id: 10, type: A },
		{ id: 20, type: B },
		{ id: 40, type: A },
	];
	// The y of 10 is bound to the x of 20, and the y of 20 to the x of 40.
	const bonds = [
		[
			{ agent: ten, site: y },
			{ agent: twenty, site: x },
		],
		[
			{ agent: twenty, site: y },
			{ agent: forty, site: x },
		],
	];
	// Agents are compared as objects, so the actions below have to use the same ten and twenty. A
	// site that is not in the list counts as free.
	const link_destination = ({ agent, site }: Instantiation.site<Agent.t>) => {
		for (const [first, second] of bonds) {
			if (first.agent === agent && first.site === site) return second;
			if (second.agent === agent && second.site === site) return first;
		}
		return undefined;
	};
	const fresh = { id: 50, type: B };
	const actions: Instantiation.action<Agent.t>[] = [
		{ kind: "CreateAgent", agent: fresh, sites: [] },
		{ kind: "SetState", site: { agent: twenty, site: x }, state: 1 },
		{
			kind: "LinkWithFresh",
			site: { agent: twenty, site: x },
			partner: { agent: fresh, site: y },
		},
		{ kind: "RemoveAgent", agent: ten },
	];
	// The printer expects agents of a rule, so each concrete agent is wrapped as an existing one
	// of component 0, and that mark is then cut from the text.
	const short = (one: Transformation.t<Agent.t>) =>
		Transformation.print(
			Transformation.map_agent(one, (agent) => ({
				kind: "Existing",
				agent,
				component: 0,
			})),
			sigs,
		).replaceAll("/*in 0*/", "");
	// Linking the x of 20 to the new agent breaks its old bond with 10. The removal of 10 does not
	// list that bond again, but just its free x and the agent itself.
	expect(
		Transformation.negative_transformations_of_ac(
			sigs,
			link_destination,
			actions,
		).map(short),
	).toEqual([
		"/*20*/B(x{#})",
		"/*10*/A(y[1]), /*20*/B(x[1])",
		"/*10*/A(x[.])",
		"/*10*/A()",
	]);
	// The new agent was created without a list of sites, yet its x is reported free, as no action
	// binds it. The site of 40 comes from the side effects passed in.
	expect(
		Transformation.positive_transformations_of_ac(
			sigs,
			[{ agent: forty, site: x }],
			actions,
		).map(short),
	).toEqual([
		"/*50*/B()",
		"/*20*/B(x{p})",
		"/*20*/B(x[1]), /*50*/B(y[1])",
		"/*50*/B(x[.])",
		"/*40*/A(x[.])",
	]);
});

test("a pattern that says everything can be made out of nothing", () => {
	const bound = (node: number, site: number, state?: number) => ({
		link: { kind: "Bound" as const, node, site },
		state,
	});
	const free = { link: { kind: "Free" as const }, state: undefined };
	// Node 0 is an A bound to node 1, and node 2 is a B whose two sites are bound to each other.
	// The map starts with node 2, but the result follows the node numbers.
	const made = Transformation.fully_specified_pattern_to_pos(
		Pattern.create(
			[
				[0, [0]],
				[1, [1, 2]],
			],
			new Map([
				[2, [bound(2, 1), bound(2, 0)]],
				[0, [bound(1, 0, 1), free]],
				[1, [bound(0, 0), free]],
			]),
		),
	);
	// Each bond appears once, at its second end: node 0 lists none, node 1 the one they share, and
	// node 2 a single one for its two sites.
	expect(made.map(({ kind }) => kind)).toEqual([
		...["Agent", "PositiveInternalized", "Freed"],
		...["Agent", "Linked", "Freed"],
		...["Agent", "Linked"],
	]);
});
