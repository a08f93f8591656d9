/**
 * The agents that a rule speaks of before it is applied: one that its left side
 * matches, or one that it creates.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Json from "../dataStructures/json.ts";
import type * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Agent from "./agent.ts";
import type * as Signature from "./signature.ts";

export type t =
	/** The node of a pattern; `component` is the pattern's place in the rule. */
	| {
			readonly kind: "Existing";
			readonly agent: Agent.t;
			readonly component: number;
	  }
	/** An agent of this type, numbered within the rule. */
	| { readonly kind: "Fresh"; readonly type: number; readonly id: number };

export const get_type = (agent: t): number =>
	agent.kind === "Existing" ? agent.agent.type : agent.type;

export const equal = (a: t, b: t): boolean =>
	a.kind === "Existing"
		? b.kind === "Existing" &&
			a.component === b.component &&
			Agent.equal(a.agent, b.agent)
		: b.kind === "Fresh" && a.id === b.id && a.type === b.type;

/** A number for each agent of a rule. Two patterns of it may share node numbers. */
export function get_id(agent: t): number {
	if (agent.kind === "Fresh") return 2 * agent.id + 1;
	const diagonal = agent.agent.id + agent.component;
	return diagonal * (diagonal + 1) + 2 * agent.component;
}

/** Renumbers the nodes of one pattern; an agent that stays the same is returned itself. */
export function rename(
	agent: t,
	component: number,
	renumber: (node: number) => number,
): t {
	if (agent.kind === "Fresh" || agent.component !== component) return agent;
	const { id, type } = agent.agent;
	const renamed = renumber(id);
	return renamed === id
		? agent
		: { kind: "Existing", agent: { id: renamed, type }, component };
}

/**
 * The number in the mixture of each agent of one instance of a rule, and of the
 * agents created there; nothing for those that are not created yet.
 */
export type instance = (agent: t) => number | undefined;

/** The agent of the mixture. */
export function concretize(agent: t, instance: instance): Agent.t {
	const id = instance(agent);
	if (id === undefined)
		throw new Failure.Not_found(
			`No agent of the mixture stands for ${print(agent, undefined)}`,
		);
	return { id, type: get_type(agent) };
}

// Text

export const print = (agent: t, signatures: Signature.s | undefined): string =>
	agent.kind === "Existing"
		? Agent.print(agent.agent, signatures, true) +
			Marks.within(Marks.comment, `in ${agent.component}`)
		: Agent.print(agent, signatures, false) +
			Marks.within(Marks.comment, `new ${agent.id}`);

export const print_site = (
	agent: t,
	signatures: Signature.s | undefined,
	site: number,
): string => Agent.print_site(pattern_agent(agent), signatures, site);

export const print_internal = (
	agent: t,
	signatures: Signature.s | undefined,
	site: number,
	state: number,
): string =>
	Agent.print_internal(pattern_agent(agent), signatures, site, state);

const pattern_agent = (agent: t): Agent.t =>
	agent.kind === "Existing" ? agent.agent : agent;

// JSON

/** The members of an object that has just these, in this order. */
function values(
	json: Json.t,
	...names: readonly string[]
): readonly Json.t[] | undefined {
	const is_so =
		Json.is_object(json) &&
		json.names.length === names.length &&
		json.names.every((name, i) => name === names[i]);
	return is_so ? json.values : undefined;
}

export const codec: JsonUtil.codec<t> = {
	to_json: (agent) => {
		if (agent.kind === "Existing")
			return Json.object([
				[
					"Existing",
					[
						Json.object([["agent", Agent.codec.to_json(agent.agent)]]),
						Json.object([["type", agent.component]]),
					],
				],
			]);
		const { type, id } = agent;
		return Json.object([
			[
				"Fresh",
				// The names are those of the stored form, whatever they say.
				Json.object([
					["id", type],
					["type", id],
				]),
			],
		]);
	},
	of_json: (json) => {
		const refuse = (value: Json.t) => Json.refuse("Invalid agent", value);
		const [fresh] = values(json, "Fresh") ?? [];
		if (fresh !== undefined) {
			const [type, id] = values(fresh, "id", "type") ?? refuse(fresh);
			if (typeof type !== "number" || typeof id !== "number")
				return refuse(fresh);
			return { kind: "Fresh", type, id };
		}
		const [existing] = values(json, "Existing") ?? refuse(json);
		if (!Json.is_list(existing) || existing.length !== 2)
			return refuse(existing);
		const [agent] = values(existing[0], "agent") ?? refuse(existing);
		const [component] = values(existing[1], "type") ?? refuse(existing);
		if (typeof component !== "number") return refuse(existing);
		return { kind: "Existing", agent: Agent.codec.of_json(agent), component };
	},
};
