/**
 * What one application of a rule relies on, does and causes, as small facts about
 * agents and sites. An abstract event speaks of the agents of a rule
 * (`Matching_agent`), a concrete one of agents of the mixture (`Agent`).
 */

export type site<agent> = { readonly agent: agent; readonly site: number };

/** A site of any agent of this type. */
export type binding_type = { readonly type: number; readonly site: number };

export type test<agent> =
	| { readonly kind: "AgentPresent"; readonly agent: agent }
	| {
			readonly kind: "HasState";
			readonly site: site<agent>;
			readonly state: number;
	  }
	| { readonly kind: "SiteFree"; readonly site: site<agent> }
	| { readonly kind: "SiteBound"; readonly site: site<agent> }
	| {
			readonly kind: "BoundToType";
			readonly site: site<agent>;
			readonly partner: binding_type;
	  }
	| {
			readonly kind: "BoundToSite";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  };

/** A site of a created agent with its state, if it has one. */
export type created_site = readonly [site: number, state: number | undefined];

export type action<agent> =
	| {
			readonly kind: "CreateAgent";
			readonly agent: agent;
			readonly sites: readonly created_site[];
	  }
	| {
			readonly kind: "SetState";
			readonly site: site<agent>;
			readonly state: number;
	  }
	| {
			readonly kind: "LinkSites";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	/** The same, where the event creates at least one of the two agents. */
	| {
			readonly kind: "LinkWithFresh";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	| { readonly kind: "FreeSite"; readonly site: site<agent> }
	| { readonly kind: "RemoveAgent"; readonly agent: agent };

/** What is known of a site's bond. */
export type binding_state<agent> =
	| { readonly kind: "AnyLink" }
	| { readonly kind: "NoLink" }
	| { readonly kind: "SomeLink" }
	| { readonly kind: "LinkOfType"; readonly partner: binding_type }
	| { readonly kind: "LinkToSite"; readonly partner: site<agent> };

export type event<agent> = {
	/** One list for each connected component that was matched. */
	readonly tests: readonly (readonly test<agent>[])[];
	readonly actions: readonly action<agent>[];
	/** Sites whose bond breaks while the partner is not named by the event. */
	readonly side_effects_src: readonly (readonly [
		site: site<agent>,
		bond: binding_state<agent>,
	])[];
	/** Those partners, free from now on. */
	readonly side_effects_dst: readonly site<agent>[];
	readonly connectivity_tests: readonly test<agent>[];
};
