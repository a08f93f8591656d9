/**
 * Rules with an arrow, written as the edit notation would write them: as one list
 * of agents with the changes inside. Everything behind this step knows one notation
 * only.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Ast_mixture from "../grammar/ast_mixture.ts";
import * as Malformed_rule from "./malformed_rule.ts";
import type * as Scope from "./scope.ts";

type pair = readonly [before: Ast.agent, after: Ast.agent];

export function edit_of_arrow(
	reading: Scope.reading,
	lhs: Ast.mixture,
	rhs: Ast.mixture,
): Ast.mixture {
	const left = lhs.flat();
	const right = rhs.flat();
	for (const agent of [...left, ...right]) check_unmodified(agent);
	const pairs =
		reading.syntax_version === "V3"
			? pairs_by_name(left, right)
			: pairs_by_place(left, right);
	warn_of_replacements(reading, pairs);
	const agents: Ast.agent[] = [];
	for (const [before, after] of pairs)
		if (before.kind === "Present")
			agents.push(
				after.kind === "Present"
					? changed_agent(reading, before, after)
					: { ...before, mod: "Erase" },
			);
		else if (after.kind === "Present") agents.push({ ...after, mod: "Create" });
	return [agents];
}

/** The marks of changes belong to the other notation. */
function check_unmodified(agent: Ast.agent): void {
	if (agent.kind === "Absent") return;
	const [name, range] = agent.name;
	if (agent.mod !== "NoMod")
		throw new ExceptionDefn.Malformed_Decl(
			`Agent '${name}' can't be marked as created or removed beside an arrow`,
			range,
		);
	for (const site of agent.sites)
		if (site.kind === "Port") {
			const { port_name, port_link_mod, port_int_mod } = site.port;
			const range = Loc.range_of(port_name);
			const where = "inside an agent beside an arrow";
			Malformed_rule.forbid_modification(where, range, port_link_mod);
			Malformed_rule.forbid_modification(where, range, port_int_mod);
		}
}

// Who stands against whom

const nobody = (range: Loc.t): Ast.agent => ({ kind: "Absent", range });

/** In the newer syntax the n-th agent stands against the n-th. */
function pairs_by_place(
	left: readonly Ast.agent[],
	right: readonly Ast.agent[],
): readonly pair[] {
	const [longer, other_side] =
		left.length > right.length ? [left, "right"] : [right, "left"];
	const alone = longer[Math.min(left.length, right.length)];
	if (alone !== undefined)
		throw new ExceptionDefn.Malformed_Decl(
			`Nothing stands against ${title(alone)} on the ${other_side}-hand side; '.' marks the place of an agent that is created or removed`,
			range_of_agent(alone),
		);
	return left.map((before, i) => {
		const after = right[i];
		if (
			before.kind === "Present" &&
			after.kind === "Present" &&
			before.name[0] !== after.name[0]
		)
			throw new ExceptionDefn.Malformed_Decl(
				`On the right-hand side ${title(after)} stands in the place of ${title(before)}`,
				range_of_agent(after),
			);
		return [before, after];
	});
}

const title = (agent: Ast.agent): string =>
	agent.kind === "Present" ? `agent '${agent.name[0]}'` : "'.'";

const range_of_agent = (agent: Ast.agent): Loc.t =>
	agent.kind === "Present" ? Loc.range_of(agent.name) : agent.range;

/**
 * In the older syntax agents stay as long as both sides name the same ones; all
 * that follow are removed, and created anew.
 */
function pairs_by_name(
	left: readonly Ast.agent[],
	right: readonly Ast.agent[],
): readonly pair[] {
	for (const agent of [...left, ...right])
		if (agent.kind === "Absent")
			throw new ExceptionDefn.Malformed_Decl(
				`The older syntax has no mark for absent agents: agents behind the last common one are created or removed`,
				agent.range,
			);
	const name = (agent: Ast.agent | undefined) =>
		agent?.kind === "Present" ? agent.name[0] : undefined;
	let common = 0;
	while (common < left.length && name(left[common]) === name(right[common]))
		common++;
	return [
		...left.slice(0, common).map((agent, i): pair => [agent, right[i]]),
		...left
			.slice(common)
			.map((agent): pair => [agent, nobody(range_of_agent(agent))]),
		...right
			.slice(common)
			.map((agent): pair => [nobody(range_of_agent(agent)), agent]),
	];
}

function warn_of_replacements(
	{ warn }: Scope.reading,
	pairs: readonly pair[],
): void {
	const created = pairs.flatMap(([before, after]) =>
		before.kind === "Absent" && after.kind === "Present" ? [after] : [],
	);
	if (created.length === 0) return;
	for (const [agent, after] of pairs) {
		if (agent.kind === "Absent" || after.kind === "Present") continue;
		const [name, range] = agent.name;
		const is_replaced = created.some(
			(other) =>
				other.name[0] === name &&
				Ast_mixture.no_more_site_on_right(agent.sites, other.sites),
		);
		if (is_replaced)
			warn(
				range,
				`The rule removes agent '${name}' and creates another one instead of changing it`,
			);
	}
}

// What becomes of an agent

function changed_agent(
	reading: Scope.reading,
	before: Ast.present_agent,
	after: Ast.present_agent,
): Ast.agent {
	const agent_name = before.name[0];
	const unmatched = new Map<string, Ast.port>();
	for (const site of after.sites) {
		if (site.kind === "Counter") continue;
		const { port_name } = site.port;
		if (unmatched.has(port_name[0]))
			Malformed_rule.raise_several_occurence_of_sit(agent_name, port_name);
		unmatched.set(port_name[0], site.port);
	}
	const sites: Ast.site<Ast.counter>[] = [];
	const matched = new Set<string>();
	for (const site of before.sites) {
		if (site.kind === "Counter") continue;
		const { port } = site;
		const [name] = port.port_name;
		if (matched.has(name))
			Malformed_rule.raise_several_occurence_of_sit(agent_name, port.port_name);
		matched.add(name);
		const right = unmatched.get(name);
		if (right === undefined)
			Malformed_rule.raise_site_is_missing("right", agent_name, port.port_name);
		unmatched.delete(name);
		sites.push({
			kind: "Port",
			port: changed_port(reading, agent_name, port, right),
		});
	}
	for (const right of unmatched.values()) {
		const silent = { ...right, port_int: [], port_link: [] };
		sites.push({
			kind: "Port",
			port: changed_port(reading, agent_name, silent, right),
		});
	}
	for (const counter of changed_counters(agent_name, before, after))
		sites.push({ kind: "Counter", counter });
	return { ...before, sites };
}

function changed_port(
	reading: Scope.reading,
	agent_name: string,
	left: Ast.port,
	right: Ast.port,
): Ast.port {
	const port_int_mod = new_state(reading, agent_name, left, right);
	const port_link_mod = new_link(agent_name, left, right);
	const port_link =
		port_link_mod?.kind === "Bind"
			? left.port_link.map((link) => Loc.map_annot(link, without_silence))
			: left.port_link;
	return { ...left, port_int_mod, port_link, port_link_mod };
}

/** The older syntax writes nothing at a site that has to be free to be bound. */
const without_silence = (link: Ast.link): Ast.link =>
	link.kind === "ANY_FREE" ? { kind: "FREE" } : link;

function new_state(
	{ warn, syntax_version }: Scope.reading,
	agent_name: string,
	{ port_int: left }: Ast.port,
	{ port_int: right, port_name }: Ast.port,
): Loc.annoted<string> | undefined {
	const surplus = left[1] ?? right[1];
	if (surplus) Malformed_rule.raise_several_internal_states(surplus[1]);
	const [before] = left;
	const [after] = right;
	if (!before && !after) return undefined;
	if (!before && !(after[0] !== undefined && syntax_version === "V3"))
		Malformed_rule.raise_not_enough_specified(
			"internal",
			"left",
			agent_name,
			port_name,
		);
	if (after?.[0] !== undefined) {
		if (!before)
			warn(
				port_name[1],
				`The internal state of site '${port_name[0]}' of agent '${agent_name}' is only given on the right-hand side`,
			);
		return [after[0], after[1]];
	}
	if (!after || before[0] !== undefined)
		Malformed_rule.raise_not_enough_specified(
			"internal",
			"right",
			agent_name,
			port_name,
		);
	return undefined;
}

const says_nothing = (link: Ast.link | undefined): boolean =>
	link === undefined || link.kind === "ANY" || link.kind === "ANY_FREE";

function new_link(
	agent_name: string,
	{ port_link: left }: Ast.port,
	{ port_link: right, port_name }: Ast.port,
): Ast.link_mod | undefined {
	const before = left[0]?.[0];
	const after = right[0]?.[0];
	if (right.length < 2) {
		if (after?.kind === "Bond")
			return { kind: "Bind", bond: [after.bond, right[0][1]] };
		if (says_nothing(before) && says_nothing(after)) return undefined;
		if (after?.kind === "FREE" || after?.kind === "ANY_FREE")
			return before?.kind === "FREE" ? undefined : { kind: "Free" };
		if (before && after && is_same_partner(before, after)) return undefined;
	}
	return Malformed_rule.raise_not_enough_specified(
		"linking",
		"right",
		agent_name,
		port_name,
	);
}

const is_same_partner = (a: Ast.link, b: Ast.link): boolean =>
	(a.kind === "SOME" && b.kind === "SOME") ||
	(a.kind === "Bond_type" &&
		b.kind === "Bond_type" &&
		a.site[0] === b.site[0] &&
		a.agent_type[0] === b.agent_type[0]);

/** The tests stand on the left, the changes on the right. */
function changed_counters(
	agent_name: string,
	before: Ast.present_agent,
	after: Ast.present_agent,
): readonly Ast.counter[] {
	const changes = new Map<string, Ast.counter>();
	for (const counter of counters(after)) {
		const { counter_name, counter_test } = counter;
		if (counter_test)
			refuse_counter(
				counter,
				"a test on the right-hand side; only its change stands there, as in {+=1}, and nothing if it stays as it is",
			);
		if (changes.has(counter_name[0]))
			Malformed_rule.raise_several_occurence_of_sit(agent_name, counter_name);
		changes.set(counter_name[0], counter);
	}
	const changed = counters(before).map((counter) => {
		const [name] = counter.counter_name;
		if (counter.counter_delta[0] !== 0)
			refuse_counter(counter, "a change on the left-hand side");
		const change = changes.get(name);
		changes.delete(name);
		return change === undefined
			? counter
			: { ...counter, counter_delta: change.counter_delta };
	});
	return [...changed, ...changes.values()];
}

const counters = ({ sites }: Ast.present_agent): readonly Ast.counter[] =>
	sites.flatMap((site) => (site.kind === "Counter" ? [site.counter] : []));

function refuse_counter(
	{ counter_name: [name, range] }: Ast.counter,
	fault: string,
): never {
	throw new ExceptionDefn.Malformed_Decl(
		`Counter '${name}' has ${fault}`,
		range,
	);
}

// The way back

/** The rule in edit notation that undoes what this one does. */
export const backwards = (mixture: Ast.mixture): Ast.mixture =>
	mixture.map((group) =>
		group.map((agent) => {
			if (agent.kind === "Absent") return agent;
			if (agent.mod === "Create") return { ...agent, mod: "Erase" };
			if (agent.mod === "Erase") return { ...agent, mod: "Create" };
			return {
				...agent,
				sites: agent.sites.map(
					(site): Ast.site<Ast.counter> =>
						site.kind === "Port"
							? { kind: "Port", port: port_backwards(agent.name[0], site.port) }
							: { kind: "Counter", counter: counter_backwards(site.counter) },
				),
			};
		}),
	);

function port_backwards(agent_name: string, port: Ast.port): Ast.port {
	const { port_int, port_int_mod, port_link, port_link_mod } = port;
	const unclear = (status: "internal" | "linking"): never =>
		Malformed_rule.raise_not_enough_specified(
			status,
			"left",
			agent_name,
			port.port_name,
		);
	let back = port;
	if (port_int_mod) {
		const [state, range] = port_int[0] ?? unclear("internal");
		back = {
			...back,
			port_int: [port_int_mod],
			port_int_mod: [state ?? unclear("internal"), range],
		};
	}
	if (port_link_mod) {
		const [link, range] = port_link[0] ?? unclear("linking");
		back = {
			...back,
			port_link: [Ast_mixture.link_after(port_link_mod, range)],
			port_link_mod:
				link.kind === "Bond"
					? { kind: "Bind", bond: [link.bond, range] }
					: link.kind === "FREE"
						? { kind: "Free" }
						: unclear("linking"),
		};
	}
	return back;
}

/** What was tested before the change holds, moved by the change, after it. */
function counter_backwards(counter: Ast.counter): Ast.counter {
	const { counter_test, counter_delta } = counter;
	const [delta] = counter_delta;
	return {
		...counter,
		counter_test:
			counter_test &&
			Loc.map_annot(counter_test, (test) =>
				test.kind === "CVAR" ? test : { ...test, value: test.value + delta },
			),
		counter_delta: Loc.copy_annot(counter_delta, 0 - delta),
	};
}
