/**
 * The bonds of a rule while its agents are read. The numbers that it tests and
 * those that it makes are two separate sides; on each, a number has to stand at
 * exactly two sites.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Mods from "../dataStructures/mods.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import * as Signature from "../site_graphs/signature.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import * as Malformed_rule from "./malformed_rule.ts";
import type * as Scope from "./scope.ts";

type bond_end = {
	readonly agent_type: number;
	readonly site: number;
	readonly range: Loc.t;
	/** What the rule does to the bond at this end. */
	readonly switching: LDuvov.switching;
	/** Where the bond is entered once both ends are known. */
	readonly ports: LDuvov.port[] | undefined;
};

/** By number: the first end, or that both were met. */
export type side = Map<number, bond_end | "complete">;

/**
 * Notes one end of a bond. The second end completes it: both sites learn of their
 * partner, and whether the rule keeps the bond, which it does as well where both
 * ends get the same new number.
 */
export function build_link(
	scope: Scope.t,
	side: side,
	bond: number,
	end: bond_end,
	warns_of_swaps = false,
): void {
	const first = side.get(bond);
	if (first === "complete")
		throw new ExceptionDefn.Malformed_Decl(
			`This is the third occurrence of bond ${bond} in the same mixture`,
			end.range,
		);
	side.set(bond, first === undefined ? end : "complete");
	if (first === undefined) return;

	const { signatures } = scope;
	const { agent_type, site } = end;
	if (
		!Signature.allowed_link(
			signatures,
			agent_type,
			site,
			first.agent_type,
			first.site,
		)
	)
		throw new ExceptionDefn.Malformed_Decl(
			`The signature forbids a bond from here to site ${title(scope, first)}`,
			end.range,
		);
	add_link_contact_map(
		scope.contact_map,
		[agent_type, site],
		[first.agent_type, first.site],
	);
	const ends = [
		[first, end],
		[end, first],
	];
	for (const [here, there] of ends)
		if (
			here.switching.kind === "Maintained" &&
			there.switching.kind !== "Maintained"
		)
			site_should_made_be_free(scope, bond, here);
	const is_kept =
		first.switching.kind === "Linked" &&
		end.switching.kind === "Linked" &&
		first.switching.bond === end.switching.bond;
	for (const [here, there] of ends) {
		if (warns_of_swaps && here.switching.kind === "Linked" && !is_kept)
			rule_induces_link_permutation(scope, here);
		if (here.ports)
			here.ports[here.site] = {
				link: [
					{
						kind: "Bond",
						bond,
						annotation: { site: there.site, agent_type: there.agent_type },
					},
					here.range,
				],
				switching: is_kept ? { kind: "Maintained" } : here.switching,
			};
	}
}

const title = (
	{ signatures }: Scope.t,
	{ agent_type, site }: bond_end,
): string =>
	`'${Signature.print_site(signatures, agent_type, site)}' of agent '${Signature.print_agent(signatures, agent_type)}'`;

const rule_induces_link_permutation = (scope: Scope.t, end: bond_end): void =>
	scope.warn(
		end.range,
		`The rule moves the bond of site ${title(scope, end)} from one partner to another`,
	);

const site_should_made_be_free = (
	{ signatures }: Scope.t,
	bond: number,
	{ agent_type, site, range }: bond_end,
): never =>
	Malformed_rule.raise_link_should_be_removed(
		bond,
		Signature.print_agent(signatures, agent_type),
		[Signature.print_site(signatures, agent_type, site), range],
	);

/** Refuses a bond of which only one end was met. */
export function final_rule_sanity(side: side): void {
	for (const [bond, end] of side)
		if (end !== "complete")
			Malformed_rule.raise_link_only_one_occurence(bond, end.range);
}

type place = Mods.pair<number>;

/** Leaves the map as it is if it has the bond. */
export function add_link_contact_map(
	contact_map: Contact_map.t | undefined,
	one: place,
	other: place,
): void {
	if (contact_map === undefined) return;
	for (const [[agent_type, site], partner] of [
		[one, other],
		[other, one],
	]) {
		const entry = contact_map[agent_type][site];
		const partners = Mods.Int2SetMap.Set.add(entry.partners, partner);
		if (partners !== entry.partners)
			contact_map[agent_type][site] = { ...entry, partners };
	}
}

/**
 * For text that is read against a compiled model: its patterns are ordered by the
 * bonds that were `known` then. `contact_map` has those of the text as well.
 */
export function refuse_new_links(
	known: Contact_map.t,
	contact_map: Contact_map.t,
	range: Loc.t = Loc.dummy,
): void {
	const is_known = contact_map.every((sites, agent) =>
		sites.every((entry, site) => entry === known[agent][site]),
	);
	if (!is_known)
		throw new ExceptionDefn.Malformed_Decl(
			"Creating new link type is forbidden",
			range,
		);
}
