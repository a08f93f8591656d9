/**
 * Which agent of the mixture stands for which agent of a rule, found out from the
 * two events alone: from what each says of its agents.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Agent from "./agent.ts";
import type * as Instantiation from "./instantiation.ts";
import * as Matching_agent from "./matching_agent.ts";

/** The number in the mixture of each agent of the rule, by `Matching_agent.get_id`. */
export function matching_abstract_concrete(
	abstract_event: Instantiation.event<Matching_agent.t>,
	concrete_event: Instantiation.event<Agent.t>,
): ReadonlyMap<number, number> {
	const wanted = by_agent(abstract_event, Matching_agent.get_id);
	const free = by_agent(concrete_event, ({ id }) => id);
	const matching = new Map<number, number>();
	for (const [id, { tests, actions }] of wanted) {
		const found = [...free].find(
			([, candidate]) =>
				match_quarks(tests, candidate.tests) &&
				match_quarks(actions, candidate.actions),
		);
		if (found === undefined)
			throw new ExceptionDefn.Internal_Error(
				"The event is no instance of the rule's event",
			);
		matching.set(id, found[0]);
		free.delete(found[0]);
	}
	return matching;
}

type said<A> = {
	readonly tests: Instantiation.test<A>[];
	readonly actions: Instantiation.action<A>[];
};

/** What is about two agents counts for the first one. */
function by_agent<A>(
	{ tests, actions }: Instantiation.event<A>,
	get_id: (agent: A) => number,
): Map<number, said<A>> {
	const agents = new Map<number, said<A>>();
	const of = (fact: Instantiation.test<A> | Instantiation.action<A>) => {
		const id = get_id("agent" in fact ? fact.agent : fact.site.agent);
		const said = agents.get(id) ?? { tests: [], actions: [] };
		agents.set(id, said);
		return said;
	};
	for (const test of tests.flat()) of(test).tests.push(test);
	for (const action of actions) of(action).actions.push(action);
	return agents;
}

/** Whether each of one list has its like in the other, and none there is left over. */
function match_quarks(
	abstract_quarks: readonly quark<Matching_agent.t>[],
	concrete_quarks: readonly quark<Agent.t>[],
): boolean {
	let rest = concrete_quarks;
	for (const quark of abstract_quarks) {
		const others = rest.filter((candidate) => !match_quark(quark, candidate));
		if (others.length === rest.length) return false;
		rest = others;
	}
	return rest.length === 0;
}

/** What tests and actions are made of. */
type quark<A> = {
	readonly kind: string;
	readonly agent?: A;
	readonly site?: place<A>;
	readonly partner?: place<A>;
	readonly state?: number;
	readonly sites?: readonly Instantiation.created_site[];
};

type place<A> = Instantiation.site<A> | Instantiation.binding_type;

/** Whether they say the same, of agents of the same types. */
function match_quark(a: quark<Matching_agent.t>, b: quark<Agent.t>): boolean {
	return (
		a.kind === b.kind &&
		a.state === b.state &&
		(!a.agent || Matching_agent.get_type(a.agent) === b.agent?.type) &&
		match_places(a.site, b.site) &&
		match_places(a.partner, b.partner) &&
		match_created_sites(a.sites, b.sites)
	);
}

const match_places = (
	a: place<Matching_agent.t> | undefined,
	b: place<Agent.t> | undefined,
): boolean =>
	a === undefined ||
	b === undefined ||
	(a.site === b.site &&
		("type" in a ? a.type : Matching_agent.get_type(a.agent)) ===
			("type" in b ? b.type : b.agent.type));

const match_created_sites = (
	a: readonly Instantiation.created_site[] = [],
	b: readonly Instantiation.created_site[] = [],
): boolean =>
	a.length === b.length &&
	a.every(([site, state], i) => site === b[i][0] && state === b[i][1]);
