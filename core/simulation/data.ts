/**
 * Everything that a run reports. The engine writes no file and talks to nobody:
 * it hands each of these values to its caller, who decides where it goes.
 */
import type * as Loc from "../dataStructures/loc.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as User_graph from "../site_graphs/user_graph.ts";
import type * as Fluxmap from "./fluxmap.ts";
import type * as Trace from "./trace.ts";

export type file_line = {
	/** `undefined`: the log. */
	readonly file_line_name: string | undefined;
	readonly file_line_text: string;
};

export type snapshot = {
	readonly snapshot_event: number;
	readonly snapshot_time: number;
	/** Each species with its number of copies. */
	readonly snapshot_agents: readonly (readonly [
		copies: number,
		species: User_graph.connected_component,
	])[];
	readonly snapshot_tokens: readonly (readonly [
		name: string,
		quantity: Nbr.t,
	])[];
};

/** How one event changed the activity of one rule of the model text. */
export type delta_activity = {
	readonly syntactic_rule: number;
	readonly before: number;
	readonly after: number;
};

export type t =
	| {
			readonly kind: "DIN";
			readonly file: string;
			readonly flux_map: Fluxmap.t;
	  }
	| {
			readonly kind: "DeltaActivities";
			readonly changes: readonly delta_activity[];
	  }
	/** The time, then each observable. */
	| { readonly kind: "Plot"; readonly line: readonly Nbr.t[] }
	| ({ readonly kind: "Print" } & file_line)
	| { readonly kind: "TraceStep"; readonly step: Trace.step }
	| {
			readonly kind: "Snapshot";
			readonly file: string;
			readonly snapshot: snapshot;
	  }
	| { readonly kind: "Log"; readonly text: string }
	| {
			readonly kind: "Species";
			readonly file: string;
			readonly time: number;
			readonly species: User_graph.connected_component;
	  }
	| {
			readonly kind: "Warning";
			readonly range: Loc.t | undefined;
			readonly message: string;
	  };

export type outputs = (output: t) => void;
