/**
 * Complexes as they leave the simulator: with names in place of numbers, so that
 * they can be shown and exchanged without the model.
 */

/** Where a site is: the line and the place of its agent, and its own place. */
export type coordinates = readonly [
	agent: readonly [line: number, place: number],
	site: number,
];

export type port_links =
	| { readonly kind: "Unspecified" }
	| { readonly kind: "Bound_somewhere" }
	/** No target at all: the site is free. */
	| { readonly kind: "Links"; readonly targets: readonly coordinates[] }
	| {
			readonly kind: "Bound_to_type";
			readonly site_name: string;
			readonly agent_type: string;
	  };

export type cc_port = {
	readonly port_links: port_links;
	/** `undefined`: not specified; an empty list: the site has no state. */
	readonly port_states: readonly string[] | undefined;
};

export type cc_site = {
	readonly site_name: string;
	readonly site_type:
		| { readonly kind: "Port"; readonly port: cc_port }
		| { readonly kind: "Counter"; readonly value: number };
};

export type cc_node = {
	readonly node_type: string;
	/** The agent's number in the mixture, where it was asked for. */
	readonly node_id: number | undefined;
	readonly node_sites: readonly cc_site[];
};

/** Lines of agents; one that comes from a mixture has a single line. */
export type connected_component = readonly (readonly (cc_node | undefined)[])[];
