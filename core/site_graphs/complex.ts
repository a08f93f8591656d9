/**
 * A complex taken out of the mixture. Its agents are numbered from 0 in the order
 * of a walk that starts at one of them and always takes the first bond that leads
 * to somebody new. As a site has one bond at most, the first agent settles the
 * whole order; so two complexes are of one species when they are equal, agent by
 * agent, for the right first agents. `first_agent` finds the same one in all
 * copies of a species.
 */
import * as List_util from "../dataStructures/list_util.ts";
import * as Union_find from "../dataStructures/union_find.ts";

export type t = {
	size: number;
	/** By agent; the arrays may be longer than what they hold. */
	types: Int32Array;
	/** The numbers that the agents have in the mixture. */
	ids: Int32Array;
	/** Where the sites of each agent begin, and behind the last one where they end. */
	starts: Int32Array;
	/** Three numbers for each site, as in the mixture: partner, its site, state. */
	sites: Int32Array;
};

/** A complex to write to again and again; its arrays grow as they have to. */
export const empty = (): t => ({
	size: 0,
	types: new Int32Array(8),
	ids: new Int32Array(8),
	starts: new Int32Array(8),
	sites: new Int32Array(64),
});

/** Appends an agent whose sites are still to be written. */
export function append(
	complex: t,
	type: number,
	id: number,
	arity: number,
): void {
	const place = complex.size++;
	if (place + 1 >= complex.types.length) {
		complex.types = List_util.with_room(complex.types, place + 2);
		complex.ids = List_util.with_room(complex.ids, place + 2);
		complex.starts = List_util.with_room(complex.starts, place + 2);
	}
	const end = complex.starts[place] + 3 * arity;
	complex.types[place] = type;
	complex.ids[place] = id;
	complex.starts[place + 1] = end;
	complex.sites = List_util.with_room(complex.sites, end);
}

/** A copy that takes no more room than it needs. */
export const copy = ({ size, types, ids, starts, sites }: t): t => ({
	size,
	types: types.slice(0, size),
	ids: ids.slice(0, size),
	starts: starts.slice(0, size + 1),
	sites: sites.slice(0, starts[size]),
});

/** Whether the agents are the same one by one, whatever their numbers in the mixture. */
export function equal(a: t, b: t): boolean {
	if (a.size !== b.size || a.starts[a.size] !== b.starts[b.size]) return false;
	for (let i = 0; i < a.size; i++) if (a.types[i] !== b.types[i]) return false;
	for (let i = a.starts[a.size] - 1; i >= 0; i--)
		if (a.sites[i] !== b.sites[i]) return false;
	return true;
}

const mix = (hash: number, value: number): number => {
	const mixed = Math.imul(hash ^ value, 0x9e3779b1);
	return mixed ^ (mixed >>> 15);
};

/** Equal complexes have equal hashes. */
export function hash({ size, types, starts, sites }: t): number {
	let hash = size;
	for (let i = 0; i < size; i++) hash = mix(hash, types[i]);
	for (let i = 0; i < starts[size]; i++) hash = mix(hash, sites[i]);
	return hash;
}

// Walking

type walk = {
	/** The agents in the order of the walk, and the place of each in it; -1 for none. */
	readonly order: Int32Array;
	readonly places: Int32Array;
};

const no_walk = ({ size }: t): walk => ({
	order: new Int32Array(size),
	places: new Int32Array(size).fill(-1),
});

/**
 * Walks from `start`, and compares what it sees with what a rival has seen. Answers
 * which of the two comes first, 0 for a rival who sees the same. A walk that comes
 * later is given up, and leaves nothing behind.
 */
function follow(complex: t, start: number, walk: walk, rival?: walk): number {
	const { starts, sites } = complex;
	const { order, places } = walk;
	const ahead = [start];
	let count = 0;
	let difference = rival === undefined ? -1 : 0;
	while (ahead.length > 0) {
		const agent = ahead.pop() as number;
		if (places[agent] !== -1) continue;
		places[agent] = count;
		order[count] = agent;
		if (rival !== undefined && difference === 0)
			difference = compare(complex, count, walk, rival);
		count++;
		if (difference > 0) {
			for (let i = 0; i < count; i++) places[order[i]] = -1;
			return difference;
		}
		for (let at = starts[agent + 1] - 3; at >= starts[agent]; at -= 3)
			if (sites[at] >= 0 && places[sites[at]] === -1) ahead.push(sites[at]);
	}
	return difference;
}

/** Compares the agents at one place of two walks, by what the walks know up to there. */
function compare(
	{ types, starts, sites }: t,
	place: number,
	a: walk,
	b: walk,
): number {
	const agent_a = a.order[place];
	const agent_b = b.order[place];
	if (types[agent_a] !== types[agent_b]) return types[agent_a] - types[agent_b];
	const offset = starts[agent_b] - starts[agent_a];
	for (let at = starts[agent_a]; at < starts[agent_a + 1]; at += 3) {
		const other = at + offset;
		const difference =
			seen(a, place, sites[at]) - seen(b, place, sites[other]) ||
			sites[at + 1] - sites[other + 1] ||
			sites[at + 2] - sites[other + 2];
		if (difference !== 0) return difference;
	}
	return 0;
}

/** The place of a partner if the walk has passed it, one number for all later ones. */
function seen({ places }: walk, now: number, partner: number): number {
	if (partner < 0) return partner;
	const place = places[partner];
	return place === -1 || place > now ? places.length : place;
}

/** Writes the complex anew, numbered by the walk from `start`. */
export function renumber(complex: t, start: number, target: t): void {
	const walk = no_walk(complex);
	follow(complex, start, walk);
	target.size = 0;
	for (const agent of walk.order) {
		let from = complex.starts[agent];
		const end = complex.starts[agent + 1];
		let to = target.starts[target.size];
		append(target, complex.types[agent], complex.ids[agent], (end - from) / 3);
		for (; from < end; from += 3, to += 3) {
			const partner = complex.sites[from];
			target.sites[to] = partner < 0 ? partner : walk.places[partner];
			target.sites[to + 1] = complex.sites[from + 1];
			target.sites[to + 2] = complex.sites[from + 2];
		}
	}
}

// The first agent

/**
 * An agent that is the first one of its species: one of the rarest kind whose walk
 * comes before, or is the same as, that of all others.
 *
 * Two walks that see the same are a symmetry of the complex. Agents that the known
 * symmetries lead to one another need only one walk, and each new symmetry at least
 * halves the number of such groups: a ring of equal agents takes a few walks.
 */
export function first_agent(complex: t): number {
	const candidates = rarest_agents(complex);
	if (candidates.length === 1) return candidates[0];
	const groups = Union_find.create(complex.size);
	const is_done = new Uint8Array(complex.size);
	let best = no_walk(complex);
	let walk = no_walk(complex);
	follow(complex, candidates[0], best);
	is_done[candidates[0]] = 1;
	for (const candidate of candidates) {
		const group = Union_find.find(groups, candidate);
		if (is_done[group] === 1) continue;
		is_done[group] = 1;
		const difference = follow(complex, candidate, walk, best);
		if (difference > 0) continue;
		if (difference < 0) [best, walk] = [walk, best];
		else
			for (let i = 0; i < complex.size; i++) {
				const a = Union_find.find(groups, best.order[i]);
				const b = Union_find.find(groups, walk.order[i]);
				groups[a] = b;
				is_done[b] |= is_done[a];
			}
		walk.places.fill(-1);
	}
	return best.order[0];
}

/**
 * Agents are of one kind while they and their surroundings look the same. The
 * surroundings widen as long as that is cheaper than trying all agents of the
 * rarest kind.
 */
function rarest_agents({ size, types, starts, sites }: t): readonly number[] {
	if (size === 1) return [0];
	let kinds = new Int32Array(size);
	for (let agent = 0; agent < size; agent++) {
		let kind = types[agent];
		for (let at = starts[agent]; at < starts[agent + 1]; at += 3)
			kind = mix(
				mix(kind, sites[at] < 0 ? sites[at] : sites[at + 1]),
				sites[at + 2],
			);
		kinds[agent] = kind;
	}
	let rarest = rarest_kind(kinds);
	for (let radius = 1; rarest.agents > radius + 1; radius++) {
		const wider = new Int32Array(size);
		for (let agent = 0; agent < size; agent++) {
			let kind = kinds[agent];
			for (let at = starts[agent]; at < starts[agent + 1]; at += 3)
				if (sites[at] >= 0) kind = mix(kind, kinds[sites[at]]);
			wider[agent] = kind;
		}
		const next = rarest_kind(wider);
		if (next.kinds === rarest.kinds) break;
		kinds = wider;
		rarest = next;
	}
	const agents: number[] = [];
	for (let agent = 0; agent < size; agent++)
		if (kinds[agent] === rarest.kind) agents.push(agent);
	return agents;
}

/** The kind with the fewest agents, their number, and how many kinds there are. */
function rarest_kind(of_agents: Int32Array) {
	const sorted = of_agents.slice().sort();
	const rarest = { kind: 0, agents: sorted.length + 1, kinds: 0 };
	for (let first = 0, next = 1; first < sorted.length; next++) {
		if (sorted[next] === sorted[first]) continue;
		if (next - first < rarest.agents) {
			rarest.kind = sorted[first];
			rarest.agents = next - first;
		}
		rarest.kinds++;
		first = next;
	}
	return rarest;
}
