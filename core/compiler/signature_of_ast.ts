/** The declared agents of a model, with the hidden ones that its counters need. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Mods from "../dataStructures/mods.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Counters_info from "../site_graphs/counters_info.ts";
import * as Signature from "../site_graphs/signature.ts";
import * as Bonds from "./bonds.ts";
import * as Mistakes from "./mistakes.ts";

/** A site and its agent, as a declaration names them. */
type partner = readonly [site: Loc.annoted<string>, agent: Loc.annoted<string>];

/** A site whose partners are still names. */
type site_with_partners = Omit<Signature.site_sig, "links"> & {
	/**
	 * Kept as names because a partner may be declared further down; `partner_of` resolves them
	 * once all agents are known.
	 */
	readonly partners: readonly partner[];
};

type agents_with_partners = NamedDecls.t<NamedDecls.t<site_with_partners>>;

type declarations = {
	readonly signatures: Signature.s;
	readonly counters_info: Counters_info.t;
	/** With all states of each site, and the bonds of counters. */
	readonly contact_map: Contact_map.t;
};

/**
 * Works in stages: sites are read on their own, then all agents are gathered, and only then are
 * partners looked up, since two agents may name each other.
 */
export function declare(
	mistakes: Mistakes.t,
	agents: readonly Ast.agent_sig[],
): declarations {
	const written = Mistakes.each(mistakes, agents, (agent) => {
		if (agent.kind === "Present") return agent;
		throw new ExceptionDefn.Malformed_Decl(
			"Nobody can be declared: an agent is missing here",
			agent.range,
		);
	});
	// The written sites are kept beside the declarations because `counters_info` needs the full
	// counters, which a `site_with_partners` no longer holds.
	const declared = Mistakes.each(
		mistakes,
		Mistakes.distinct(mistakes, written, ({ name }) => name),
		({ name, sites }) => ({
			name,
			written: sites,
			sites: NamedDecls.create(sites.map(declared_site)),
		}),
		({ name: [name] }) => name,
	);
	// Every counter site with its agent, as partners for the hidden agent. An empty list means
	// that the model has no counters and needs no such agent.
	const counted = declared.flatMap(({ name, written }) =>
		written.flatMap((site): partner[] =>
			site.kind === "Counter" ? [[site.counter.counter_sig_name, name]] : [],
		),
	);
	const all = declared.map(({ name, sites }) => [name, sites] as const);
	// The hidden agent goes last, so that declared agents keep their indices, on which the lookup
	// in `declared` below relies. Partners are enforced as soon as a single site in the model
	// names one.
	const signatures = Signature.create(
		agent_sigs_of_agent_sigs_with_(
			mistakes,
			NamedDecls.create(
				counted.length === 0 ? all : [...all, counter_agent(counted)],
			),
			written.some(({ sites }) => sites.some(names_partners)),
		),
	);
	const counters_info = signatures.agents.decls.map(([, sites], agent) =>
		sites.decls.map((_, site) => {
			// The hidden agent lies past the end of `declared`, so its sites give undefined, just
			// as ordinary ports do.
			const one = declared[agent]?.written[site];
			return one?.kind === "Counter" ? one.counter : undefined;
		}),
	);
	return {
		signatures,
		counters_info,
		contact_map: first_contact_map(signatures),
	};
}

// Sites

const names_partners = (site: Ast.site<Ast.counter_sig>): boolean =>
	site.kind === "Port" &&
	site.port.port_link.some(([link]) => link.kind === "Bond_type");

const no_states = NamedDecls.create<undefined>([]);

/**
 * The two ports of the hidden agent, written as partners. The names depend on their order in
 * `counter_agent_ports`.
 */
const [before, after] = Signature.counter_agent_ports.map((port) => {
	const end: partner = [
		Loc.annot_with_dummy(port),
		Loc.annot_with_dummy(Signature.counter_agent_name),
	];
	return end;
});

/** The agent that chains of counters are made of. */
function counter_agent(counted: readonly partner[]) {
	const port = (partners: readonly partner[]): site_with_partners => ({
		internal_state: no_states,
		partners,
		counter_info: undefined,
	});
	// The first port accepts any counter, or the second port of another such agent; the second
	// accepts only a first port. This lets a chain hang from a counter, and since `declared_site`
	// gives each counter the first port as partner, the bonds are named from both ends as
	// `partner_of` demands.
	const sites = NamedDecls.create([
		[before[0], port([...counted, after])],
		[after[0], port([before])],
	]);
	return [before[1], sites] as const;
}

function declared_site(
	site: Ast.site<Ast.counter_sig>,
): readonly [name: Loc.annoted<string>, declaration: site_with_partners] {
	// A counter has no states and just one possible partner, the first port of the hidden agent.
	// Bounds that were not written stay undefined.
	if (site.kind === "Counter") {
		const { counter_sig_name, counter_sig_min, counter_sig_max } = site.counter;
		const counter_info = {
			min: counter_sig_min?.[0],
			max: counter_sig_max?.[0],
			default: site.counter.counter_sig_default,
		};
		return [
			counter_sig_name,
			{ internal_state: no_states, partners: [before], counter_info },
		];
	}
	const { port_name, port_int, port_link } = site.port;
	const internal_state = NamedDecls.create(
		port_int.map(([name, range]) => {
			// A state in a declaration must have a name; its position in the list becomes its id.
			if (name !== undefined) return [[name, range], undefined] as const;
			throw new ExceptionDefn.Malformed_Decl(
				`Site '${port_name[0]}' is declared with a state that has no name`,
				range,
			);
		}),
	);
	// Only links that name a site and an agent give a partner. A numbered bond or a bond to
	// somebody unspecified is refused, and other links add nothing.
	const partners = port_link.flatMap(([link, range]): partner[] => {
		if (link.kind === "Bond_type") return [[link.site, link.agent_type]];
		if (link.kind === "SOME" || link.kind === "Bond")
			throw new ExceptionDefn.Malformed_Decl(
				`Site '${port_name[0]}' is declared with a bond in place of the sites that it may be bound to`,
				range,
			);
		return [];
	});
	return [port_name, { internal_state, partners, counter_info: undefined }];
}

// Partners

/**
 * Looks the names of partners up. Both ends of a bond have to name each other.
 * Without `build_contact_map` every bond is allowed, whatever is named.
 */
export const agent_sigs_of_agent_sigs_with_ = (
	mistakes: Mistakes.t,
	agents: agents_with_partners,
	build_contact_map: boolean,
): NamedDecls.t<Signature.t> => ({
	finder: agents.finder,
	decls: agents.decls.map(([agent_name, { finder, decls }]) => [
		agent_name,
		{
			finder,
			decls: decls.map(([site_name, { partners, ...declared }]) => {
				const look_up = (partner: partner): Signature.place =>
					partner_of(agents, agent_name, site_name, partner);
				// Sorted by agent and then by site, so the order of writing doesn't matter: [1,0],
				// [0,2], [0,1] become [0,1], [0,2], [1,0]. An empty list differs from undefined:
				// it allows no bond, while undefined allows all.
				const links = build_contact_map
					? Mistakes.each(mistakes, partners, look_up).toSorted(
							([a, x], [b, y]) => a - b || x - y,
						)
					: undefined;
				return [site_name, { ...declared, links }];
			}),
		},
	]),
});

function partner_of(
	agents: agents_with_partners,
	agent_name: string,
	site_name: string,
	[partner_site, partner_agent]: partner,
): Signature.place {
	// The agent has to be found first, because the site is looked up among that agent's sites.
	const agent = NamedDecls.elt_id(agents, partner_agent, "agent name");
	const sites = NamedDecls.elt_val(agents, agent);
	const site = NamedDecls.elt_id(
		sites,
		partner_site,
		`site name of agent '${partner_agent[0]}'`,
	);
	// Compared by name, as the other side isn't resolved either. If x of A names y of B, then y of
	// B must list x of A. A site that names itself passes, since it finds itself in its own list.
	const is_mutual = NamedDecls.elt_val(sites, site).partners.some(
		([site, agent]) => site[0] === site_name && agent[0] === agent_name,
	);
	if (!is_mutual)
		throw new ExceptionDefn.Malformed_Decl(
			`Site '${site_name}' of agent '${agent_name}' may be bound to site '${partner_site[0]}' of agent '${partner_agent[0]}', but not the other way round`,
			partner_site[1],
		);
	return [agent, site];
}

// Contact map

function first_contact_map(signatures: Signature.s): Contact_map.t {
	const { IntSetMap, Int2SetMap } = Mods;
	// Every declared state is entered by its index, so three states give the set of 0, 1 and 2.
	// Partners start empty even where the declaration names some; only the bonds of counters are
	// added below.
	const contact_map = signatures.agents.decls.map(([, sites]) =>
		sites.decls.map(([, { internal_state }]) => ({
			states: internal_state.decls.reduce(
				(states, _, state) => IntSetMap.Set.add(states, state),
				IntSetMap.Set.empty,
			),
			partners: Int2SetMap.Set.empty,
		})),
	);
	// Without counters there is no hidden agent and no bond to enter.
	if (signatures.counter_agent_info === undefined) return contact_map;
	const {
		id,
		ports: [before, after],
	} = signatures.counter_agent_info;
	// The calls write into `contact_map` itself. Each counter is linked to the first port of the
	// hidden agent.
	signatures.agents.decls.forEach(([, sites], agent) => {
		sites.decls.forEach(([, { counter_info }], site) => {
			if (counter_info !== undefined)
				Bonds.add_link_contact_map(contact_map, [agent, site], [id, before]);
		});
	});
	// The link between two hidden agents, second port to first, by which chains grow longer than
	// one.
	Bonds.add_link_contact_map(contact_map, [id, after], [id, before]);
	return contact_map;
}
