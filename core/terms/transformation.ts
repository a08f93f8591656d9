/** One elementary effect of a rule on the mixture: something goes, or comes. */
import type * as Instantiation from "../site_graphs/instantiation.ts";

type site<agent> = Instantiation.site<agent>;

export type t<agent> =
	| { readonly kind: "Agent"; readonly agent: agent }
	| { readonly kind: "Freed"; readonly site: site<agent> }
	| {
			readonly kind: "Linked";
			readonly site: site<agent>;
			readonly partner: site<agent>;
	  }
	/** Whatever the site was bound to. */
	| { readonly kind: "NegativeWhatEver"; readonly site: site<agent> }
	| {
			readonly kind: "PositiveInternalized";
			readonly site: site<agent>;
			readonly state: number;
	  }
	/** Whatever state the site was in. */
	| { readonly kind: "NegativeInternalized"; readonly site: site<agent> };
