/**
 * Two sites of an agent are bound to two different sites of one type: do they lead to one
 * agent there, or to two? The same bonds as the other end sees them are a fact of their own.
 */
import type * as Public_data from "../../api/public_data.ts";
import * as List_algebra from "../abstract_domains/list_algebra.ts";
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";

/** From a site of the agent to one of a partner. */
type link = readonly [site: number, partner: number];

type seen = {
	readonly links: readonly [link, link];
	readonly fact: number;
	/** What both links together have led to. */
	one: boolean;
	two: boolean;
};

export type t = {
	readonly queue: Composite_domain.t;
	readonly handler: Handler.t;
	/** By the sites of both links; of those that somebody has asked about. */
	readonly seen: Map<string, seen>;
};

export const create = (queue: Composite_domain.t, handler: Handler.t): t => ({
	queue,
	handler,
	seen: new Map(),
});

function entry({ queue, seen }: t, first: link, second: link): seen {
	const links =
		first[0] < second[0]
			? ([first, second] as const)
			: ([second, first] as const);
	const key = links.join();
	let entry = seen.get(key);
	if (entry === undefined) {
		const fact = Composite_domain.new_fact(queue);
		entry = { links, fact, one: false, two: false };
		seen.set(key, entry);
	}
	return entry;
}

/** Two bonds to the same site always lead to two agents. */
const always_two = { one: false, two: true } as const;

function led_to(
	t: t,
	first: link,
	second: link,
): Readonly<Pick<seen, "one" | "two">> {
	if (first[1] === second[1]) return always_two;
	const known = entry(t, first, second);
	Composite_domain.read(t.queue, known.fact);
	return known;
}

function add(t: t, first: link, second: link, number: "one" | "two"): void {
	if (first[1] === second[1]) return;
	const known = entry(t, first, second);
	if (known[number]) return;
	known[number] = true;
	Composite_domain.grow(t.queue, known.fact);
}

// Rules

/** The bonds that a side of an agent shows, each to one of the rule's agents. */
function shown(
	side: Cctolva_sig.side | undefined,
): readonly (readonly [site: number, partner: Cctolva_sig.end])[] {
	const shown: (readonly [number, Cctolva_sig.end])[] = [];
	for (const [site, { partner }] of side ?? [])
		if (partner) shown.push([site, partner]);
	return shown;
}

/** All that two bonds of one agent to one type say on a side of the rule. */
function visit_shown(
	{ handler }: t,
	side: Cctolva_sig.side | undefined,
	visit: (first: link, second: link, number: "one" | "two") => void,
): void {
	const bonds = shown(side);
	const type = ({ site }: Cctolva_sig.end) => handler.sites[site].agent_type;
	bonds.forEach(([site, partner], i) => {
		for (const [other_site, other] of bonds.slice(i + 1))
			if (type(partner) === type(other))
				visit(
					[site, partner.site],
					[other_site, other.site],
					partner.agent === other.agent ? "one" : "two",
				);
	});
}

export function may_apply(t: t, { change }: Communication.t): boolean {
	let may_apply = true;
	for (const { left } of change.agents)
		visit_shown(t, left, (first, second, number) => {
			may_apply &&= led_to(t, first, second)[number];
		});
	return may_apply;
}

export function apply(t: t, values: Communication.t): void {
	const { agents, made } = values.change;
	for (const { right } of agents)
		visit_shown(t, right, (...bonds) => add(t, ...bonds));
	for (const [one, other] of made) {
		add_beside_old_bonds(t, values, one, other);
		add_beside_old_bonds(t, values, other, one);
	}
}

/** The agent that gets a new bond may have others, which the rule doesn't show. */
function add_beside_old_bonds(
	t: t,
	values: Communication.t,
	here: Cctolva_sig.end,
	there: Cctolva_sig.end,
): void {
	const { handler } = t;
	const { type, left, right } = values.change.agents[here.agent];
	const partner = values.change.agents[there.agent];
	if (left === undefined) return;
	const is_hidden = (agent: Cctolva_sig.agent, site: number): boolean => {
		const state = agent.left?.get(site);
		return state === agent.right?.get(site) && state?.partner === undefined;
	};
	const added: link = [here.site, there.site];
	const kept = shown(left).filter(
		([site, { site: other }]) =>
			left.get(site) === right?.get(site) &&
			handler.sites[other].agent_type === partner.type,
	);
	for (const site of handler.agents[type].sites) {
		if (
			handler.sites[site].kind !== "Bonds" ||
			site === here.site ||
			!is_hidden(values.change.agents[here.agent], site)
		)
			continue;
		for (const value of Communication.before(values, here.agent, site)) {
			if (value === Handler.free) continue;
			const end = Handler.partners(handler, site)[value - 1];
			if (handler.sites[end].agent_type !== partner.type) continue;
			const old: link = [site, end];
			let one =
				is_hidden(partner, end) &&
				Communication.before(values, there.agent, end).includes(
					Handler.bound_to(handler, end, site),
				);
			let two = true;
			// Bonds that the rule shows and keeps tell where the hidden one may lead.
			for (const [site, other] of kept) {
				const beside = led_to(t, [site, other.site], old);
				if (other.agent === there.agent) {
					one &&= beside.one;
					two &&= beside.two;
				} else {
					one &&= beside.two;
					two &&= beside.one || beside.two;
				}
			}
			if (one) add(t, added, old, "one");
			if (two) add(t, added, old, "two");
		}
	}
}

// Results

/**
 * Bonds that always lead to one agent, and those that always lead to two. Nothing is told
 * where it may be the agent itself.
 */
export function relations(
	{ handler, seen }: t,
	may_join_itself: (site: number, other: number) => boolean,
): readonly Public_data.lemma[] {
	const agent = (
		site: number,
		sites: readonly (readonly [number, Site_graphs.said])[],
	) => Site_graphs.agent(handler, handler.sites[site].agent_type, sites);
	return [...seen.values()]
		.filter(
			({ one, two, links }) =>
				one !== two && !links.some((link) => may_join_itself(...link)),
		)
		.sort((a, b) => List_algebra.compare(a.links.flat(), b.links.flat()))
		.map(({ links: [[x, y], [z, w]], one }) => {
			const value = (site: number, partner: number) =>
				Site_graphs.value(Handler.bound_to(handler, site, partner));
			const first = Site_graphs.bond(1);
			const second = Site_graphs.bond(2);
			return {
				hyp: [
					agent(x, [
						[x, value(x, y)],
						[z, value(z, w)],
					]),
				],
				refinement: [
					[
						agent(x, [
							[x, first],
							[z, second],
						]),
						...(one
							? [
									agent(y, [
										[y, first],
										[w, second],
									]),
								]
							: [agent(y, [[y, first]]), agent(w, [[w, second]])]),
					],
				],
			};
		});
}
