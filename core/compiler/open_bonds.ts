/**
 * A pattern may leave open which agent a site is bound to: `x[_]`, `x[y.B]`. Here
 * it becomes several patterns that leave nothing open, one for each agent that the
 * partner can be. Every place in a mixture that the first one fits is a place for
 * exactly one of them.
 */
import * as Loc from "../dataStructures/loc.ts";
import * as Mods from "../dataStructures/mods.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import * as LDuvov from "../terms/lDuvov.ts";

/** A bond that has its number at one end, while the other end is still sought. */
type pending_bond = {
	readonly bond: number;
	readonly origin: LDuvov.partner;
	readonly partner: LDuvov.partner;
	/** What becomes of the partner's site. */
	readonly switching: LDuvov.switching;
};

type alternative = {
	readonly mixture: LDuvov.rule_mixture;
	readonly pending: readonly pending_bond[];
};

/**
 * All the ways to complete the mixture. Its own agents keep their places, those
 * that are added stand behind them. There is no way at all if the model never
 * binds one of the open sites.
 */
export function complete(
	contact_map: Contact_map.t,
	mixture: LDuvov.rule_mixture,
): readonly LDuvov.rule_mixture[] {
	const complete: LDuvov.rule_mixture[] = [];
	const unfinished = with_numbered_bonds(
		contact_map,
		mixture.map((agent) => without_idle_sites(contact_map, agent)),
	).reverse();
	for (;;) {
		const next = unfinished.pop();
		if (next === undefined) return complete;
		const bond = next.pending.at(-1);
		if (bond === undefined) complete.push(next.mixture);
		else {
			const others = next.pending.slice(0, -1);
			unfinished.push(
				...add_one_implicit_info(contact_map, bond, {
					mixture: next.mixture,
					pending: others,
				}).reverse(),
			);
		}
	}
}

export const ports_from_contact_map = (
	contact_map: Contact_map.t,
	agent_type: number,
	site: number,
): readonly LDuvov.partner[] =>
	Mods.Int2SetMap.Set.elements(contact_map[agent_type][site].partners).map(
		([agent_type, site]) => ({ site, agent_type }),
	);

/** A site that nothing ever binds needs neither be tested free nor made free. */
function without_idle_sites(
	contact_map: Contact_map.t,
	agent: LDuvov.rule_agent,
): LDuvov.rule_agent {
	let changed: LDuvov.rule_agent | undefined;
	agent.ra_ports.forEach(({ link: [link, range], switching }, site) => {
		const is_idle =
			link.kind === "FREE"
				? switching.kind !== "Linked"
				: (link.kind === "ANY" || link.kind === "ANY_FREE") &&
					switching.kind === "Freed";
		if (
			!is_idle ||
			ports_from_contact_map(contact_map, agent.ra_type, site).length > 0
		)
			return;
		changed ??= LDuvov.copy_rule_agent(agent);
		changed.ra_ports[site] = {
			link: [{ kind: "ANY" }, range],
			switching: switching.kind === "Freed" ? LDuvov.maintained : switching,
		};
	});
	return changed ?? agent;
}

const bound = (
	bond: number,
	annotation: LDuvov.partner,
	switching: LDuvov.switching,
): LDuvov.port => ({
	link: Loc.annot_with_dummy({ kind: "Bond", bond, annotation }),
	switching,
});

function with_port(
	mixture: LDuvov.rule_mixture,
	place: number,
	site: number,
	port: LDuvov.port,
): LDuvov.rule_mixture {
	const agent = LDuvov.copy_rule_agent(mixture[place]);
	agent.ra_ports[site] = port;
	return mixture.with(place, agent);
}

/** Gives each open bond a number, once for every kind of partner. */
function with_numbered_bonds(
	contact_map: Contact_map.t,
	mixture: LDuvov.rule_mixture,
): alternative[] {
	let alternatives: alternative[] = [{ mixture, pending: [] }];
	let next_bond = LDuvov.max_link_id(mixture) + 1;
	mixture.forEach(({ ra_type, ra_ports }, place) => {
		ra_ports.forEach(({ link: [link], switching }, site) => {
			if (link.kind !== "SOME" && link.kind !== "Bond_type") return;
			const partners =
				link.kind === "SOME"
					? ports_from_contact_map(contact_map, ra_type, site)
					: [{ site: link.site, agent_type: link.agent_type }];
			const bond = next_bond++;
			const end = {
				bond,
				origin: { site, agent_type: ra_type },
				switching:
					switching.kind === "Maintained"
						? switching
						: ({ kind: "Freed" } as const),
			};
			alternatives = alternatives.flatMap(({ mixture, pending }) =>
				partners.map((partner) => ({
					mixture: with_port(
						mixture,
						place,
						site,
						bound(bond, partner, switching),
					),
					pending: [...pending, { ...end, partner }],
				})),
			);
		});
	});
	return alternatives;
}

/** The partner is an agent that the mixture has already, or one more. */
function add_one_implicit_info(
	contact_map: Contact_map.t,
	{ bond, origin, partner, switching }: pending_bond,
	{ mixture, pending }: alternative,
): alternative[] {
	const found: alternative[] = [];
	mixture.forEach(({ ra_type, ra_ports }, place) => {
		if (ra_type !== partner.agent_type) return;
		const port = ra_ports[partner.site];
		const [link] = port.link;
		const add = (port: LDuvov.port, pending: readonly pending_bond[]) =>
			found.push({
				mixture: with_port(mixture, place, partner.site, port),
				pending,
			});
		if (link.kind === "ANY" || link.kind === "ANY_FREE") {
			if (port.switching.kind === "Maintained")
				add(bound(bond, origin, switching), pending);
			else if (switching.kind === "Freed")
				// The rule breaks the bond at both ends.
				add(bound(bond, origin, port.switching), pending);
		} else if (link.kind === "Bond" && is_same_end(link.annotation, origin)) {
			// This site is open as well, and each can be the partner of the other.
			const other = pending.find(({ bond }) => bond === link.bond);
			if (other?.switching.kind === switching.kind)
				add(
					bound(bond, origin, port.switching),
					pending.filter((one) => one !== other),
				);
		}
	});
	const one_more: LDuvov.rule_agent = {
		ra_type: partner.agent_type,
		ra_erased: false,
		ra_ports: contact_map[partner.agent_type].map((_, site) =>
			site === partner.site
				? bound(bond, origin, switching)
				: {
						link: Loc.annot_with_dummy({ kind: "ANY" }),
						switching: LDuvov.maintained,
					},
		),
		ra_ints: contact_map[partner.agent_type].map(() => ({ kind: "Any_state" })),
	};
	found.push({ mixture: [...mixture, one_more], pending });
	return found;
}

const is_same_end = (a: LDuvov.partner, b: LDuvov.partner): boolean =>
	a.site === b.site && a.agent_type === b.agent_type;
