/**
 * Everything that a run reports. The engine writes no file and talks to nobody:
 * it hands each of these values to its caller, who decides where it goes.
 */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as User_graph from "../site_graphs/user_graph.ts";
import type * as Fluxmap from "./fluxmap.ts";

/**
 * A `Print` output is this record with a `kind` added, so a line for a named file and a line for
 * the log travel the same way.
 */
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

export type t =
	| {
			readonly kind: "DIN";
			readonly file: string;
			readonly flux_map: Fluxmap.t;
	  }
	| {
			readonly kind: "DeltaActivities";
			readonly changes: readonly Fluxmap.change[];
	  }
	/** The time, then each observable. */
	| { readonly kind: "Plot"; readonly line: readonly Nbr.t[] }
	| ({ readonly kind: "Print" } & file_line)
	/** The next steps of the trace as their JSON stands there, with commas between them. */
	| { readonly kind: "TraceSteps"; readonly json: string }
	| {
			readonly kind: "Snapshot";
			/**
			 * The "Snapshot" effect puts "snap" here when its own file expression comes out empty.
			 */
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
			/**
			 * `undefined` when no place in the model is to blame, as when tracking is asked of a
			 * run that keeps no trace.
			 */
			readonly range: Loc.t | undefined;
			readonly message: string;
	  };

/**
 * Called in the midst of effects, and no answer is looked at.
 */
export type outputs = (output: t) => void;

// Warnings

export const print_warning = (
	range: Loc.t | undefined,
	message: string,
): string => {
	const warning = `Warning: ${message}`;
	// A dummy range counts as none, so the message is then printed without a place.
	return range === undefined || Loc.is_dummy(range)
		? warning
		: Loc.print_annoted([warning, range], (text) => text);
};

// Snapshots

type species = snapshot["snapshot_agents"][number];
/**
 * Taken from the snapshot type itself, so that a change to the pair there shows up as a type error
 * in the codec.
 */
type token = snapshot["snapshot_tokens"][number];

/**
 * The defaults -1 and NaN can't be confused with a genuine event 0 at time 0. Each pair keeps the
 * order of its tuple: copies before species, name before quantity.
 */
export const snapshot_codec: JsonUtil.codec<snapshot> =
	JsonUtil.record_with_defaults<snapshot>(
		"Not a correct snapshot",
		{
			snapshot_event: -1,
			snapshot_time: Number.NaN,
			snapshot_agents: [],
			snapshot_tokens: [],
		},
		{
			snapshot_event: JsonUtil.int,
			snapshot_time: JsonUtil.float,
			snapshot_agents: JsonUtil.list(
				JsonUtil.compact_pair<species[0], species[1]>(
					JsonUtil.int,
					User_graph.codec,
				),
			),
			snapshot_tokens: JsonUtil.list(
				JsonUtil.compact_pair<token[0], token[1]>(JsonUtil.string, Nbr.codec),
			),
		},
	);

/** As the initial state of a run that goes on from there. */
export function print_snapshot(
	snapshot: snapshot,
	sink: Json.sink,
	uuid?: number,
): void {
	const { statement, line_comment, text } = Marks;
	const line = (...words: readonly string[]): void =>
		sink(words.join(Pp.space) + Pp.line_break);
	line(line_comment, `Snapshot after event ${snapshot.snapshot_event}`);
	// Compared with `undefined` because a run numbered 0 must be named too.
	if (uuid !== undefined) line(line_comment, `Run ${uuid}`);
	// `String` gives digits that read back as the very same number, so the new run begins exactly
	// at the time of the snapshot.
	line(
		statement.parameter,
		Marks.within(text, "initial_time"),
		Marks.within(text, String(snapshot.snapshot_time)),
	);
	for (const [copies, species] of snapshot.snapshot_agents) {
		// A species is a list of lists of agents: lists of 2, 1 and 3 agents add up to 6.
		const agents = species.reduce((sum, line) => sum + line.length, 0);
		const size = Marks.within(Marks.comment, Pp.counted(agents, "agent"));
		line(statement.initial, String(copies), size, User_graph.print_cc(species));
	}
	// The quantity goes before the name, the reverse of the stored pair, to match the agents'
	// lines.
	for (const [name, quantity] of snapshot.snapshot_tokens)
		line(statement.initial, Nbr.print_operand(quantity).text, name);
}

/**
 * Writes a Graphviz graph with a cluster for each species and a lone node for each token.
 */
export function print_dot_snapshot(
	snapshot: snapshot,
	sink: Json.sink,
	uuid?: number,
): void {
	const line = (text: string): void => sink(text + Pp.line_break);
	line(`// Snapshot after event ${snapshot.snapshot_event}`);
	line("graph snapshot {");
	if (uuid !== undefined) line(`  comment="Run ${uuid}";`);
	snapshot.snapshot_agents.forEach(([copies, species], i) => {
		// Graphviz draws a box only around subgraphs whose name begins with "cluster"; the index
		// keeps two species from sharing one.
		line(`subgraph cluster${i} {`);
		line(`  label="${Pp.counted(copies, "copy", "copies")}";`);
		line(User_graph.print_dot_cc(species, i));
		line("}");
	});
	// Nodes are named by position, and the token's own name appears only in the label.
	snapshot.snapshot_tokens.forEach(([name, quantity], i) => {
		line(`token_${i} [label="${name}: ${Nbr.print(quantity)}"];`);
	});
	line("}");
}
