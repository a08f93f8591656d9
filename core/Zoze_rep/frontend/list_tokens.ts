/** Numbers all that a model names, and finds out what may be bound to what. */
import * as List_util from "../../dataStructures/list_util.ts";
import type * as Loc from "../../dataStructures/loc.ts";
import * as Exception from "../../error_handlers/exception.ts";
import type * as Ast from "../../grammar/ast.ts";
import type * as Cctolva_sig from "./cctolva_sig.ts";
import * as Handler from "./handler.ts";

/**
 * A site may have the partners that some mixture writes for it, `x[y.B]` included. Those
 * that are only declared don't count.
 */
export function scan(
	context: Exception.context,
	signatures: readonly Ast.agent_sig[],
	mixtures: readonly Ast.mixture[],
): Handler.t {
	// Here each site with bonds has an empty partner list, which the return statement fills once
	// all mixtures are read.
	const handler = scan_declarations(signatures);
	// Sets, because many mixtures may write the same pair, which must count as one partner.
	const partners = handler.sites.map(() => new Set<number>());
	// Both directions are kept, so that each site is in the list of its partner. Handler.bound_to
	// relies on this: for a partner that isn't in the list it gives 0, the value of a free site.
	const add = (one: number, other: number): void => {
		partners[one].add(other);
		partners[other].add(one);
	};
	for (const mixture of mixtures) {
		// An unknown name is only warned of. The scan goes on, because links and partner_of_link
		// pass over what has no number.
		check_names(context, handler, mixture);
		const { left, right } = bonds(handler, mixture);
		// A bond number written once has a single end, so other is undefined and no partner is
		// learnt from it.
		for (const [one, other] of [...left.values(), ...right.values()])
			if (other !== undefined) add(one.site, other.site);
		for (const { site, link } of links(handler, mixture)) {
			const partner = partner_of_link(handler, link);
			if (partner !== undefined) add(site, partner);
		}
	}
	// The place in the sorted list fixes the value of a bound site, whatever the order of the
	// mixtures. With partners 7 and 3 the list is [3, 7], so value 1 means bound to 3 and value 2
	// bound to 7.
	return {
		...handler,
		sites: handler.sites.map((site, i) =>
			site.kind === "Bonds"
				? { ...site, partners: [...partners[i]].sort((a, b) => a - b) }
				: site,
		),
	};
}

/** A model that compiles names nothing that it does not declare. */
function check_names(
	context: Exception.context,
	handler: Handler.t,
	mixture: Ast.mixture,
): void {
	const check = (
		agent: Loc.annoted<string>,
		sites: readonly Loc.annoted<string>[],
	): void => {
		const type = Handler.agent_type(handler, agent);
		if (type === undefined) {
			Exception.warn(context, `Agent '${agent[0]}' is not declared`, agent[1]);
			return;
		}
		for (const [site, range] of sites)
			if (!handler.agents[type].by_name.has(site))
				Exception.warn(
					context,
					`Agent '${agent[0]}' has no site '${site}'`,
					range,
				);
	};
	for (const agent of mixture.flat()) {
		if (agent.kind === "Absent") continue;
		check(
			agent.name,
			agent.sites.map((site) =>
				site.kind === "Port" ? site.port.port_name : site.counter.counter_name,
			),
		);
		// A link like x[y.B] names an agent and a site too, so it is checked as if it were an
		// agent B with the one site y.
		for (const site of agent.sites)
			for (const [link] of site.kind === "Port" ? site.port.port_link : [])
				if (link.kind === "Bond_type") check(link.agent_type, [link.site]);
	}
}

// Declarations

function scan_declarations(signatures: readonly Ast.agent_sig[]): Handler.t {
	const sites: Handler.site[] = [];
	// push returns the new length, so one less is the number of the site just added: 0 for the
	// first.
	const add = (site: Handler.site): number => sites.push(site) - 1;
	const agents: Handler.agent_type[] = [];
	for (const agent of signatures) {
		if (agent.kind === "Absent") continue;
		const agent_type = agents.length;
		const first = sites.length;
		const by_name = new Map<string, Handler.named_site>();
		// Sorting makes the numbers independent of the order of declaration. If A is the first
		// agent, with y and then x{u p}, the states of x get 0, its bonds 1 and the bonds of y 2.
		const declared = agent.sites
			.map((site) => [name_of(site), site] as const)
			.sort(([a], [b]) => (a < b ? -1 : 1));
		for (const [name, site] of declared)
			if (site.kind === "Counter") {
				const { counter_sig_min, counter_sig_max, counter_sig_default } =
					site.counter;
				const counter = add({
					agent_type,
					name,
					kind: "Counter",
					min: counter_sig_min?.[0] ?? -Infinity,
					max: counter_sig_max?.[0] ?? Infinity,
					default: counter_sig_default,
				});
				by_name.set(name, { states: undefined, bonds: undefined, counter });
			} else {
				const states = site.port.port_int.flatMap(([state]) => state ?? []);
				// The fields are evaluated in this order, which numbers the states before the
				// bonds. A port without states still gets a site for its bonds.
				by_name.set(name, {
					states:
						states.length === 0
							? undefined
							: add({ agent_type, name, kind: "States", states }),
					bonds: add({ agent_type, name, kind: "Bonds", partners: [] }),
					counter: undefined,
				});
			}
		const [name, position] = agent.name;
		// The sites of an agent are added without a break, so they are the numbers from first up
		// to the end of the list.
		const own_sites = Array.from(
			{ length: sites.length - first },
			(_, i) => first + i,
		);
		agents.push({ name, position, sites: own_sites, by_name });
	}
	return {
		agents,
		agent_by_name: new Map(agents.map(({ name }, type) => [name, type])),
		sites,
	};
}

const name_of = (site: Ast.site<Ast.counter_sig>): string =>
	(site.kind === "Port"
		? site.port.port_name
		: site.counter.counter_sig_name)[0];

// Bonds

type ends = ReadonlyMap<number, readonly Cctolva_sig.end[]>;

/** By number: both ends of the bonds that a mixture finds, and of those that it leaves. */
export function bonds(
	handler: Handler.t,
	mixture: Ast.mixture,
): { readonly left: ends; readonly right: ends } {
	// Two maps, since a number may stand for one bond before the rule and for another one after
	// it. The link of a created agent goes to the right, that of any other to the left; a kept
	// bond without a Bind is thus found on the left only.
	const left = new Map<number, Cctolva_sig.end[]>();
	const right = new Map<number, Cctolva_sig.end[]>();
	for (const { agent, site, link, mod, is_created } of links(
		handler,
		mixture,
	)) {
		const end = { agent, site };
		if (link?.kind === "Bond")
			List_util.add_to_group(is_created ? right : left, link.bond, end);
		if (mod?.kind === "Bind") List_util.add_to_group(right, mod.bond[0], end);
	}
	return { left, right };
}

type written_link = Cctolva_sig.end & {
	readonly link: Ast.link | undefined;
	readonly mod: Ast.link_mod | undefined;
	readonly is_created: boolean;
};

/**
 * The place counts agents of declared types across the whole mixture. Absent and undeclared ones
 * take no place, but an agent without sites does.
 */
function* links(
	handler: Handler.t,
	mixture: Ast.mixture,
): Generator<written_link> {
	let place = 0;
	for (const agent of mixture.flat()) {
		if (agent.kind === "Absent") continue;
		const type = Handler.agent_type(handler, agent.name);
		if (type === undefined) continue;
		for (const one of agent.sites) {
			if (one.kind === "Counter") continue;
			const { port_name, port_link, port_link_mod: mod } = one.port;
			const site = Handler.site(handler, type, port_name).bonds;
			if (site === undefined) continue;
			const is_created = agent.mod === "Create";
			// Of several links written for a port only the first is passed on; without any, link
			// is undefined.
			yield { agent: place, site, link: port_link[0]?.[0], mod, is_created };
		}
		place++;
	}
}

/** The partner in `x[y.B]`. */
export function partner_of_link(
	handler: Handler.t,
	link: Ast.link | undefined,
): number | undefined {
	// Undefined stands for another kind of link as well as for an undeclared name.
	if (link?.kind !== "Bond_type") return undefined;
	const type = Handler.agent_type(handler, link.agent_type);
	return type === undefined
		? undefined
		: Handler.site(handler, type, link.site).bonds;
}
