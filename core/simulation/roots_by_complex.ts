/**
 * The instances of patterns complex by complex, for rules that act within one
 * complex. A complex has the name that the mixture gives it, and an instance that of
 * the agent under its root.
 *
 * When a complex changes, only those rules are told that have a pattern in what comes
 * or goes: bonds elsewhere cost nothing, however many such rules there are.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Paged_records from "../dataStructures/paged_records.ts";
import * as Random_state from "../dataStructures/random_state.ts";
import * as Edges from "../site_graphs/edges.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_env from "../site_graphs/pattern_env.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Waiting from "./waiting.ts";

/**
 * The roots of one pattern and complex form a ring, so that two complexes are merged in
 * a few steps however many roots they have.
 */
export type t = {
	readonly records: Paged_records.t;
	/** The patterns of these rules, and by agent type those with such a root. */
	readonly patterns: readonly Pattern.id[];
	readonly patterns_of_type: readonly (readonly Pattern.id[])[];
	/** By pattern: the rules that need it, or nothing. */
	readonly readers: readonly (readonly number[] | undefined)[];
	/** Those for which the number of bonds between the patterns matters. */
	readonly rules_with_distance: readonly number[];
	/** These rules may have other pairs than before in these complexes. */
	readonly changed_rules: Waiting.t;
	readonly changed_complexes: Waiting.t;
	/** Patterns that are being sought in a part of a complex. */
	readonly found: Waiting.t;
};

// A record tells of the complex that is called so how many roots it has, and the
// record of one of them.
const count = 0;
const some_root = 1;
// And of the agent that is called so, if it is a root, its neighbours on the ring.
const next = 2;
const previous = 3;

export function empty(
	env: Pattern_env.t,
	rules: readonly Primitives.elementary_rule[],
): t {
	const rules_of = new Map<Pattern.id, number[]>();
	rules.forEach(({ unary_rate, connected_components }, rule) => {
		if (unary_rate === undefined) return;
		for (const pattern of new Set(connected_components))
			List_util.add_to_group(rules_of, pattern, rule);
	});
	const patterns = [...rules_of.keys()];
	const patterns_of_type = env.single_agents.map((): Pattern.id[] => []);
	for (const pattern of patterns) {
		const { roots } = Pattern_env.get(env, pattern);
		if (roots !== undefined) patterns_of_type[roots.type].push(pattern);
	}
	return {
		records: Paged_records.create(env.dag.length),
		patterns,
		patterns_of_type,
		readers: env.dag.map((_, pattern) => rules_of.get(pattern)),
		rules_with_distance: [...rules.keys()].filter(
			(rule) => rules[rule].unary_rate?.max_distance !== undefined,
		),
		changed_rules: Waiting.create(rules.length),
		changed_complexes: Waiting.create(0),
		found: Waiting.create(env.dag.length),
	};
}

// Reading

export const number = (
	{ records }: t,
	pattern: Pattern.id,
	complex: number,
): number =>
	records.table[Paged_records.find(records, pattern, complex) + count];

/** How many pairs of a root of each pattern there are. */
export function pairs(
	{ records }: t,
	one: Pattern.id,
	other: Pattern.id,
	complex: number,
): number {
	const { table } = records;
	const first = Paged_records.find(records, one, complex);
	const second = Paged_records.find(records, other, complex);
	const pairs = table[first + count] * table[second + count];
	// Most complexes are a single agent, which can't be bound to itself.
	return pairs === 1 &&
		Paged_records.id(records, table[first + some_root]) ===
			Paged_records.id(records, table[second + some_root])
		? 0
		: pairs;
}

/** Each root of the pattern in this complex is equally likely. There has to be one. */
export function random(
	{ records }: t,
	random_state: Random_state.t,
	pattern: Pattern.id,
	complex: number,
): number {
	const { table } = records;
	const record = Paged_records.find(records, pattern, complex);
	let root = table[record + some_root];
	const size = table[record + count];
	for (let steps = Random_state.int(random_state, size); steps > 0; steps--)
		root = table[root + next];
	return Paged_records.id(records, root);
}

export function list(
	{ records }: t,
	pattern: Pattern.id,
	complex: number,
): readonly number[] {
	const { table } = records;
	const record = Paged_records.find(records, pattern, complex);
	const found: number[] = [];
	let root = table[record + some_root];
	while (found.length < table[record + count]) {
		found.push(Paged_records.id(records, root));
		root = table[root + next];
	}
	return found;
}

// Changing

function tell(
	{ readers, changed_rules, changed_complexes }: t,
	pattern: Pattern.id,
	complex: number,
): void {
	const rules = readers[pattern] ?? [];
	for (let i = 0; i < rules.length; i++) Waiting.add(changed_rules, rules[i]);
	Waiting.add(changed_complexes, complex);
}

/** A new instance. An agent on its own makes no pair, and most are. */
export function add(
	all: t,
	edges: Edges.t,
	pattern: Pattern.id,
	agent: number,
): void {
	const complex = Edges.get_connected_component(edges, agent);
	enter(all, pattern, Paged_records.open(all.records, pattern, agent), complex);
	if (Edges.component_size(edges, complex) > 1) tell(all, pattern, complex);
}

function enter(
	{ records }: t,
	pattern: Pattern.id,
	root: number,
	complex: number,
): void {
	const record = Paged_records.open(records, pattern, complex);
	const { table } = records;
	const before = table[record + some_root] || root;
	const after = before === root ? root : table[before + next];
	table[before + next] = root;
	table[root + previous] = before;
	table[root + next] = after;
	table[after + previous] = root;
	table[record + some_root] = root;
	table[record + count]++;
}

/** An instance that is lost. */
export function remove(
	all: t,
	edges: Edges.t,
	pattern: Pattern.id,
	agent: number,
): void {
	const { records } = all;
	const complex = Edges.get_connected_component(edges, agent);
	leave(
		records.table,
		Paged_records.find(records, pattern, agent),
		Paged_records.find(records, pattern, complex),
	);
	if (Edges.component_size(edges, complex) > 1) tell(all, pattern, complex);
}

function leave(table: Int32Array, root: number, record: number): void {
	const after = table[root + next];
	const before = table[root + previous];
	table[before + next] = after;
	table[after + previous] = before;
	table[root + next] = 0;
	table[record + some_root] = after === root ? 0 : after;
	table[record + count]--;
}

/** Looking for patterns agent by agent takes longer than trying so many. */
const few = 8;

/** The patterns that may have a root among the agents that have come to another complex. */
function patterns_of_last_part(
	{ records, patterns, patterns_of_type, found }: t,
	edges: Edges.t,
): readonly Pattern.id[] {
	if (patterns.length <= few) return patterns;
	const agents = Edges.last_part(edges);
	const size = Edges.last_part_size(edges);
	for (let i = 0; i < size; i++)
		for (const pattern of patterns_of_type[Edges.sort(edges, agents[i])])
			if (
				records.table[Paged_records.find(records, pattern, agents[i]) + next] >
				0
			)
				Waiting.add(found, pattern);
	const present = [...found.items.subarray(0, found.length)];
	Waiting.clear(found);
	return present;
}

/** The roots of the absorbed complex go over to the other. */
export function merge(
	all: t,
	edges: Edges.t,
	kept: number,
	absorbed: number,
): void {
	for (const pattern of patterns_of_last_part(all, edges))
		merge_roots(all, pattern, kept, absorbed);
}

function merge_roots(
	all: t,
	pattern: Pattern.id,
	kept: number,
	absorbed: number,
): void {
	const { records } = all;
	const source = Paged_records.find(records, pattern, absorbed);
	if (records.table[source + count] === 0) return;
	const target = Paged_records.open(records, pattern, kept);
	const { table } = records;
	const one = table[source + some_root];
	const another = table[target + some_root];
	if (another === 0) table[target + some_root] = one;
	else {
		const after_one = table[one + next];
		const after_another = table[another + next];
		table[one + next] = after_another;
		table[after_another + previous] = one;
		table[another + next] = after_one;
		table[after_one + previous] = another;
	}
	table[target + count] += table[source + count];
	table[source + some_root] = 0;
	table[source + count] = 0;
	tell(all, pattern, kept);
	tell(all, pattern, absorbed);
}

/** The roots in the part that has just split off from a complex go over to it. */
export function split(
	all: t,
	edges: Edges.t,
	former: number,
	part: number,
): void {
	for (const pattern of patterns_of_last_part(all, edges))
		split_roots(all, edges, pattern, former, part);
}

/**
 * They are sought among the roots of the complex or the agents of the part, whichever
 * are fewer.
 */
function split_roots(
	all: t,
	edges: Edges.t,
	pattern: Pattern.id,
	former: number,
	part: number,
): void {
	const { records } = all;
	const record = Paged_records.find(records, pattern, former);
	const roots = records.table[record + count];
	if (roots === 0) return;
	const size = Edges.last_part_size(edges);
	if (roots > size) {
		const agents = Edges.last_part(edges);
		for (let i = 0; i < size; i++) {
			const root = Paged_records.find(records, pattern, agents[i]);
			if (records.table[root + next] > 0)
				move(all, pattern, root, record, part);
		}
	} else {
		let root = records.table[record + some_root];
		for (let left = roots; left > 0; left--) {
			const following = records.table[root + next];
			const agent = Paged_records.id(records, root);
			if (Edges.get_connected_component(edges, agent) === part)
				move(all, pattern, root, record, part);
			root = following;
		}
	}
	if (records.table[record + count] === roots) return;
	tell(all, pattern, former);
	tell(all, pattern, part);
}

function move(
	all: t,
	pattern: Pattern.id,
	root: number,
	former: number,
	part: number,
): void {
	leave(all.records.table, root, former);
	enter(all, pattern, root, part);
}

/** Ways within the complex have become longer or shorter. */
export function change_distances(
	{ rules_with_distance, changed_rules, changed_complexes }: t,
	complex: number,
): void {
	if (rules_with_distance.length === 0) return;
	for (const rule of rules_with_distance) Waiting.add(changed_rules, rule);
	Waiting.add(changed_complexes, complex);
}
