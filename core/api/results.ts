/** What a run has reported so far, kept for whoever asks. */
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Tools from "../dataStructures/tools.ts";
import * as Data from "../simulation/data.ts";
import type * as Fluxmap from "../simulation/fluxmap.ts";
import * as User_graph from "../site_graphs/user_graph.ts";
import type * as Api_types_j from "./api_types_j.ts";
import * as Long_plot from "./long_plot.ts";

/** How much of a run may be kept. */
export type room = {
	/** In the plot. */
	readonly numbers: number;
	/** Of everything else. */
	readonly bytes: number;
};

export type t = {
	readonly room: room;
	readonly plot: Long_plot.t;
	/** By name, as JSON text, which takes less room than a snapshot itself. */
	readonly snapshots: Map<string, string>;
	/** The oldest first; no two have one name. */
	readonly flux_maps: { readonly name: string; readonly map: Fluxmap.t }[];
	/** By the name of a file: what interventions have printed to it, species too. */
	readonly file_lines: Map<string, string[]>;
	readonly log: string[];
	/** Takes in what the log would get while somebody wants it for himself. */
	apart: string[] | undefined;
	/** The steps of the trace as JSON. */
	readonly trace: string[];
	/** About so many bytes are kept besides the plot. */
	bytes: number;
};

export const create = (
	legend: readonly string[],
	room: room = room_in_page,
): t => ({
	room,
	plot: Long_plot.create(legend),
	snapshots: new Map(),
	flux_maps: [],
	file_lines: new Map(),
	log: [],
	apart: undefined,
	trace: [],
	bytes: 0,
});

/** Takes in whatever the run reports. */
export const sink =
	(results: t): Data.outputs =>
	(output) => {
		switch (output.kind) {
			case "Plot":
				Long_plot.add(results.plot, output.line);
				return;
			case "TraceSteps":
				keep(results, results.trace, output.json);
				return;
			case "Print": {
				const { file_line_name: name, file_line_text: text } = output;
				if (name === undefined) log(results, text);
				else add_line(results, name, text);
				return;
			}
			case "Species": {
				const species = User_graph.print_cc(output.species);
				const line = `${Nbr.short_text(output.time)}\t${species}`;
				add_line(results, output.file, line);
				return;
			}
			case "Snapshot": {
				const { file, snapshot } = output;
				const name = Tools.find_available_name(
					file,
					(name) => results.snapshots.has(name),
					String(snapshot.snapshot_event),
				);
				const json = JsonUtil.string_of_write(snapshot, Data.snapshot_codec);
				results.snapshots.set(name, json);
				results.bytes += json.length + bytes_of_text;
				return;
			}
			case "DIN":
				results.flux_maps.push({
					name: flux_map_name(results, output.file),
					map: output.flux_map,
				});
				results.bytes += output.flux_map.din_fluxs.byteLength;
				return;
			case "Log":
				log(results, output.text);
				return;
			case "Warning":
				log(results, Data.print_warning(output.range, output.message));
				return;
			case "DeltaActivities":
				throw new Failure.Assertion_failure("Nobody has asked for activities");
		}
	};

/** That of the next flux map for this file. */
export const flux_map_name = (
	{ flux_maps }: t,
	file: string,
	taken: ReadonlySet<string> = new Set(),
): string =>
	Tools.find_available_name(
		file || "flux",
		(name) => taken.has(name) || flux_maps.some((one) => one.name === name),
	);

export const log = (results: t, text: string): void =>
	keep(results, results.apart ?? results.log, text);

/** Does something, and keeps what that prints out of the log. */
export function apart<R>(
	results: t,
	work: () => R,
): { readonly result: R; readonly printed: string } {
	const printed: string[] = [];
	results.apart = printed;
	try {
		return { result: work(), printed: printed.join("\n") };
	} finally {
		results.apart = undefined;
	}
}

/** A text takes some room besides its characters. */
const bytes_of_text = 32;

function keep(results: t, list: string[], text: string): void {
	list.push(text);
	results.bytes += text.length + bytes_of_text;
}

function add_line(results: t, name: string, line: string): void {
	let lines = results.file_lines.get(name);
	if (lines === undefined) {
		lines = [];
		results.file_lines.set(name, lines);
	}
	keep(results, lines, line);
}

/** How much there is of each kind. */
export const count = (results: t): Api_types_j.simulation_info_output => ({
	simulation_output_plot: results.plot.length,
	simulation_output_dins: results.flux_maps.length,
	simulation_output_file_lines: results.file_lines.size,
	simulation_output_snapshots: results.snapshots.size,
	simulation_output_inputs: undefined,
	simulation_output_log_messages: results.log.length,
});

/** Somebody reads at most so many lines on a screen; the archive has all of them. */
const most_lines = 10_000;

export const latest = (lines: readonly string[]): readonly string[] =>
	lines.length <= most_lines
		? lines.slice()
		: [
				`(${lines.length - most_lines} lines come before these)`,
				...lines.slice(-most_lines),
			];

/** All of them as a file holds them, in pieces. What comes meanwhile is left out. */
export function* text(
	lines: readonly string[],
	length = lines.length,
): Generator<string> {
	const at_once = 10_000;
	for (let start = 0; start < length; start += at_once)
		yield `${lines.slice(start, Math.min(length, start + at_once)).join("\n")}\n`;
}

// What has grown too large for any run

/** A worker has room for about twice as much. */
export const room_in_page: room = { numbers: 20_000_000, bytes: 1_000_000_000 };

/** Why the run can't go on, if its results fill the memory. */
export function full({ plot, bytes, room }: t): string | undefined {
	if (Long_plot.numbers(plot) >= room.numbers)
		return `The plot has grown to ${room.numbers / 1e6} million numbers, as many as the memory may hold. To see more of this run, start it again with a longer time between two points.`;
	if (bytes >= room.bytes)
		return `The trace and the other outputs have grown to ${room.bytes / 1e9} GB, as much as the memory may hold. To see more of this run, start it again without a trace, or with fewer outputs.`;
	return undefined;
}
