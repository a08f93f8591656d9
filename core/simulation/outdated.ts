/**
 * What has to be looked at again after a change. A pattern, a token or a variable
 * names only what reads it directly; a variable that is outdated passes the change
 * on to its own readers, once, and is computed again only when somebody reads it.
 */
import * as DepSet from "../dataStructures/depSet.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import type * as Pattern_env from "../site_graphs/pattern_env.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Shared_patterns from "./shared_patterns.ts";
import * as Waiting from "./waiting.ts";

/**
 * Four times the number of a variable, a rule, an intervention or a group of rules,
 * and its kind.
 */
type readers = Int32Array;

const alg = 0;
const rule = 1;
const group = 3;
const kinds: { readonly [kind in Operator.rev_dep["kind"]]: number } = {
	ALG: alg,
	RULE: rule,
	MODIF: 2,
};

const encode = (dependencies: DepSet.t): readers =>
	Int32Array.from(dependencies, ({ kind, id }) => 4 * id + kinds[kind]);

export type t = {
	/** By pattern, by token, by variable. */
	of_pattern: readonly readers[];
	readonly of_token: readonly readers[];
	readonly of_variable: readonly readers[];
	/** What reads the time or the number of events, by the time from which that matters. */
	readonly always_outdated: {
		readonly readers: readers;
		readonly not_before: Float64Array;
		/** So many of them have seen their time come. */
		length: number;
	};
	/** The rules and interventions for which it matters that time goes by. */
	readonly in_time: DepSet.t;
	/** By variable. */
	readonly variables: Uint8Array;
	readonly rules: Waiting.t;
	/**
	 * Two for each rule: whether the rate may have changed too, and not just the
	 * number of instances.
	 */
	readonly rates: Uint8Array;
	readonly interventions: Waiting.t;
	/** By intervention: whether it waits for its alarm alone, or is over. */
	readonly is_deaf: Uint8Array;
	/** Groups of rules that share a pattern. */
	readonly groups: Waiting.t;
	/** By group: rules that wait for an instance of that, by their place in the group. */
	readonly put_off: readonly Waiting.t[];
	/** Variables whose readers are being told. */
	readonly to_pass_on: { readonly items: Int32Array; length: number };
};

/** At first everything is outdated. */
export function create(
	model: Model.t,
	groups: readonly Shared_patterns.group[],
	of_pattern: t["of_pattern"],
	variables: Uint8Array,
): t {
	const dependencies = with_distances(model);
	const outdated: t = {
		of_pattern,
		of_token: dependencies.tokens_reverse_dependencies.map(encode),
		of_variable: dependencies.algs_reverse_dependencies.map(encode),
		always_outdated: by_time(model, dependencies),
		in_time: Alg_dependencies.readers_in_time(dependencies),
		variables,
		rules: Waiting.create(model.rules.length),
		rates: new Uint8Array(2 * model.rules.length).fill(1),
		interventions: Waiting.create(model.interventions.length),
		is_deaf: Uint8Array.from(model.interventions, ({ alarm }) =>
			Number(alarm !== undefined),
		),
		groups: Waiting.create(groups.length),
		put_off: groups.map(({ rules }) => Waiting.create(rules.length)),
		to_pass_on: { items: new Int32Array(variables.length), length: 0 },
	};
	model.rules.forEach((_, id) => {
		Waiting.add(outdated.rules, id);
	});
	return outdated;
}

function by_time(
	{ interventions }: Model.t,
	{ dependencies_in_time, dependencies_in_event }: Alg_dependencies.t,
): t["always_outdated"] {
	const readers = DepSet.union(dependencies_in_time, dependencies_in_event)
		.map((reader) => ({
			reader,
			time:
				reader.kind === "MODIF"
					? not_before(interventions[reader.id].condition)
					: Number.NEGATIVE_INFINITY,
		}))
		.sort((a, b) => (a.time < b.time ? -1 : Number(a.time > b.time)));
	return {
		readers: encode(readers.map(({ reader }) => reader)),
		not_before: Float64Array.from(readers, ({ time }) => time),
		length: 0,
	};
}

/** Up to this time the condition doesn't hold, whatever happens. */
function not_before(condition: Loc.annoted<Primitives.bool_expr>): number {
	const parts = [condition];
	let time = Number.NEGATIVE_INFINITY;
	// The loop also visits what is added on the way.
	for (const [part] of parts)
		if (part.kind === "Binary_bool" && part.op === "AND")
			parts.push(part.left, part.right);
		else if (
			part.kind === "Compare" &&
			part.op === "GREATER" &&
			part.left[0].kind === "State" &&
			part.left[0].op === "TIME_VAR" &&
			part.right[0].kind === "Const" &&
			Number(part.right[0].value.value) > time
		)
			time = Number(part.right[0].value.value);
	return time;
}

/** The model files its rules under what their rates read, but not their distances. */
function with_distances(model: Model.t): Alg_dependencies.t {
	const dependencies: Alg_dependencies.growing = {
		dependencies_in_time: [...model.dependencies_in_time],
		dependencies_in_event: [...model.dependencies_in_event],
		tokens_reverse_dependencies: model.tokens_reverse_dependencies.map(
			(readers) => [...readers],
		),
		algs_reverse_dependencies: model.algs_reverse_dependencies.map(
			(readers) => [...readers],
		),
	};
	model.rules.forEach(({ unary_rate }, id) => {
		if (unary_rate?.max_distance !== undefined)
			Alg_dependencies.add_dep(
				dependencies,
				{ kind: "RULE", id },
				Loc.annot_with_dummy(unary_rate.max_distance),
			);
	});
	return dependencies;
}

/** By pattern. A group stands for all its rules. */
export function of_patterns(
	env: Pattern_env.t,
	groups: readonly Shared_patterns.group[],
): readonly readers[] {
	const readers = env.dag.map(({ deps }) => encode(deps));
	groups.forEach(({ pattern, rules }, id) => {
		const members = new Set(rules.map((member) => 4 * member + rule));
		readers[pattern] = Int32Array.from([
			...readers[pattern].filter((reader) => !members.has(reader)),
			4 * id + group,
		]);
	});
	return readers;
}

/** Whatever reads at least one of these patterns, by kind and number. */
export const readers_of_patterns = (
	of_pattern: t["of_pattern"],
	patterns: readonly Pattern.id[],
): readers =>
	Int32Array.from(
		new Set(patterns.flatMap((pattern) => [...of_pattern[pattern]])),
	).sort((a, b) => (a & 3) - (b & 3) || a - b);

/** The instances of the pattern have changed. */
export const pattern = (outdated: t, id: number): void =>
	tell(outdated, outdated.of_pattern[id], false);

export const token = (outdated: t, id: number): void =>
	tell(outdated, outdated.of_token[id], true);

/** The variable has another definition. */
export function variable(outdated: t, id: number): void {
	outdated.variables[id] = 1;
	tell(outdated, outdated.of_variable[id], true);
}

/** The clock has moved to this time, or there was an event. */
export function progress(outdated: t, time: number): void {
	const { always_outdated } = outdated;
	const { readers, not_before } = always_outdated;
	while (time > not_before[always_outdated.length]) always_outdated.length++;
	for (let i = 0; i < always_outdated.length; i++)
		note(outdated, readers[i], true);
}

function tell(outdated: t, readers: readers, changes_rates: boolean): void {
	for (let i = 0; i < readers.length; i++)
		note(outdated, readers[i], changes_rates);
}

/** One reader of something that has changed; of a rule, perhaps not just the instances. */
export function note(
	outdated: t,
	reader: number,
	changes_rates: boolean,
): void {
	const id = reader >> 2;
	switch (reader & 3) {
		case rule:
			if (changes_rates) {
				outdated.rates[2 * id] = 1;
				outdated.rates[2 * id + 1] = 1;
			}
			Waiting.add(outdated.rules, id);
			break;
		case alg:
			if (outdated.variables[id] === 0) pass_on(outdated, id);
			break;
		case group:
			Waiting.add(outdated.groups, id);
			break;
		default:
			if (outdated.is_deaf[id] === 0) Waiting.add(outdated.interventions, id);
	}
}

/** Tells the readers of a variable, then those of the variables among them. */
function pass_on(outdated: t, variable: number): void {
	const { variables, to_pass_on, of_variable } = outdated;
	variables[variable] = 1;
	to_pass_on.items[to_pass_on.length++] = variable;
	// Only the first call goes through the list, which grows on the way.
	if (to_pass_on.length > 1) return;
	for (let i = 0; i < to_pass_on.length; i++)
		tell(outdated, of_variable[to_pass_on.items[i]], true);
	to_pass_on.length = 0;
}
