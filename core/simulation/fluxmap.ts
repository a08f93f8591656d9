/**
 * How much the events of each rule changed the activity of every other rule over
 * a stretch of a run. Index 0 stands for the interventions, the others for the
 * rules of the model text.
 */
import type * as Primitives from "../terms/primitives.ts";

/** A map while it is being recorded. */
export type flux = {
	readonly din_kind: Primitives.din_kind;
	readonly din_start: number;
	readonly din_hits: Int32Array;
	/** Row by row: what the events of rule i did to rule j stands at i * n + j. */
	readonly din_fluxs: Float64Array;
};

export type t = flux & {
	readonly din_rules: readonly string[];
	readonly din_end: number;
};
