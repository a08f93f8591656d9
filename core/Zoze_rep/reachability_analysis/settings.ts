/** How much the analysis looks at, and how much it tells of its work. */

/** Whatever is switched off, less is found to be impossible. */
export type t = {
	/** How the sites of one agent depend on each other; else each is looked at by itself. */
	readonly views: boolean;
	/** Whether two bonds lead to one agent or to two. */
	readonly double_bonds: boolean;
	/** How the sites of bound agents depend on each other. */
	readonly sites_across_bonds: boolean;
	/** Static: whatever is written somewhere may be bound. */
	readonly contact_map: "static" | "dynamic";
	/** Equations between counters, ranges alone, or octagons. */
	readonly counters: "mi" | "non-rel" | "oct";
	readonly log: log | undefined;
};

export type log = {
	/**
	 * Medium tells which rules are applied, high also which ones wait to be looked at, full
	 * each look at one of them.
	 */
	readonly level: "medium" | "high" | "full";
	readonly write: (line: string) => void;
};

/** What the window asks for. */
export const whole: t = {
	views: true,
	double_bonds: true,
	sites_across_bonds: true,
	contact_map: "dynamic",
	counters: "mi",
	log: undefined,
};
