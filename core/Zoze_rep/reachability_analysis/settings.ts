/** How much the analysis looks at, and how much it tells of its work. */

/** Whatever is switched off, less is found to be impossible. */
export type t = {
	/** How the sites of one agent depend on each other; else each is looked at by itself. */
	readonly views: boolean;
	/** Whether two bonds lead to one agent or to two. */
	readonly double_bonds: boolean;
	/** How the sites of bound agents depend on each other. */
	readonly sites_across_bonds: boolean;
	/** Static: any bond that is written somewhere may join two agents, or two sites of one. */
	readonly contact_map: "static" | "dynamic";
	/** Equations between counters, ranges alone, or octagons. */
	readonly counters: "mi" | "non-rel" | "oct";
	readonly log: log | undefined;
};

/**
 * Medium tells which rules are applied, high also which ones wait to be looked at, full
 * each look at one of them.
 */
export type level = "medium" | "high" | "full";

export type log = {
	readonly level: level;
	readonly write: (line: string) => void;
};

const levels: readonly level[] = ["medium", "high", "full"];

export const tells = (log: log, level: level): boolean =>
	levels.indexOf(level) <= levels.indexOf(log.level);

/** What the window asks for. */
export const whole: t = {
	views: true,
	double_bonds: true,
	sites_across_bonds: true,
	contact_map: "dynamic",
	counters: "mi",
	log: undefined,
};
