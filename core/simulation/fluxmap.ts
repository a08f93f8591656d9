/**
 * How much the events of each rule changed the activity of every other rule over
 * a stretch of a run. Index 0 stands for the interventions, the others for the
 * rules of the model text.
 */
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Counter from "./counter.ts";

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

export function create_flux(
	model: Model.t,
	counter: Counter.t,
	din_kind: Primitives.din_kind,
): flux {
	const rules = model.ast_rules.length + 1;
	return {
		din_kind,
		din_start: counter.time,
		din_hits: new Int32Array(rules),
		din_fluxs: new Float64Array(rules * rules),
	};
}

/** The rule has fired once more. */
export function incr_flux_hit(rule: number, { din_hits }: flux): void {
	din_hits[rule]++;
}

/** An event of one rule has changed another by this much. */
export function incr_flux_flux(
	rule: number,
	other: number,
	change: number,
	{ din_hits, din_fluxs }: flux,
): void {
	din_fluxs[rule * din_hits.length + other] += change;
}

/** Ends the recording. All but absolute maps then tell what one event does. */
export function stop_flux(model: Model.t, counter: Counter.t, flux: flux): t {
	const { din_kind, din_hits, din_fluxs } = flux;
	if (din_kind !== "ABSOLUTE")
		din_hits.forEach((hits, rule) => {
			if (hits === 0) return;
			const first = rule * din_hits.length;
			for (let i = first; i < first + din_hits.length; i++)
				din_fluxs[i] /= hits;
		});
	return {
		...flux,
		din_rules: Array.from(din_hits, (_, rule) =>
			Model.print_ast_rule(model, rule),
		),
		din_end: counter.time,
	};
}
