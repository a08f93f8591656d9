/** A walk over a pattern, bond by bond, that can be followed in a mixture. */
import type * as Agent from "./agent.ts";

export type source =
	/** An agent that the walk already knows. */
	| { readonly kind: "Existing"; readonly id: number }
	/** An agent that this step introduces. */
	| { readonly kind: "Fresh"; readonly agent: Agent.t };

export type port = { readonly source: source; readonly site: number };

/** What the port must show. */
export type arrow =
	| { readonly kind: "ToNothing" }
	| { readonly kind: "ToNode"; readonly port: port }
	| { readonly kind: "ToInternal"; readonly state: number };

export type step = { readonly port: port; readonly arrow: arrow };

export type t = readonly step[];
