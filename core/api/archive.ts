/** Everything that a run has left behind, in one archive. */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Tools from "../dataStructures/tools.ts";
import * as Model_text from "../grammar/model_text.ts";
import * as Data from "../simulation/data.ts";
import * as Fluxmap from "../simulation/fluxmap.ts";
import * as Duvov_facade from "./duvov_facade.ts";
import * as Fakezip from "./fakezip.ts";
import * as Long_plot from "./long_plot.ts";
import * as Results from "./results.ts";

/** Others go first after each piece of text; what the run adds meanwhile may be left out. */
export async function of_run(
	run: Duvov_facade.t,
	pause: Duvov_facade.pause,
): Promise<Uint8Array<ArrayBuffer>> {
	const { plot, snapshots, file_lines, log } = run.results;
	const archive = Fakezip.open_out("outputs");
	// Names that entries already have. A model may write a file called "log.txt" itself; the later
	// of the two then gets another name.
	const taken = new Set<string>();
	const encoder = new TextEncoder();
	const add = async (name: string, pieces: Iterable<string>): Promise<void> => {
		// Stripping comes before the comparison, so names that differ only in what is dropped
		// still collide: "../out/a.csv" and "out/a.csv" both become "out/a.csv". Where nothing is
		// left, as with "..", the name is "output".
		const free = Tools.find_available_name(inside(name), (file) =>
			taken.has(file),
		);
		taken.add(free);
		const entry = Fakezip.add_entry_generator(archive, free);
		for (const piece of pieces) {
			entry.add(encoder.encode(piece));
			// The entry is still open during this pause, so every call of `add` has to be awaited
			// before the next, or their bytes would mix.
			await pause();
		}
		entry.finish();
	};

	await add("log.txt", Results.text(log));
	await add(`inputs${Model_text.extension}`, [Duvov_facade.inputs(run)]);
	if (plot.length > 0) await add("plot.csv", Long_plot.text(plot, "csv"));
	// The loop goes over a copy, since the run may add files during the pauses.
	for (const [name, text] of [...file_lines])
		await add(name, Results.text(text));
	for (const [name, json] of [...snapshots]) {
		const base = without_extension(name);
		await add(`${base}.json`, [json]);
		const snapshot = JsonUtil.read_of_string(json, Data.snapshot_codec);
		await add(
			base + Model_text.extension,
			written((sink) => Data.print_snapshot(snapshot, sink)),
		);
	}
	for (const [name, map] of Duvov_facade.flux_maps(run))
		await add(
			`${without_extension(name)}.json`,
			written((sink) => JsonUtil.write(map(), Fluxmap.codec, sink)),
		);
	return Fakezip.close_out(archive);
}

const without_extension = (name: string): string =>
	Tools.chop_suffix_or_extension(name, Model_text.extension);

/** Models may name any file; in the archive it can't lead out of it. */
const inside = (name: string): string =>
	name
		.split(/[/\\]/)
		.filter((part) => !/^(\.*|[A-Za-z]:)$/.test(part))
		.join("/") || "output";

/**
 * Nothing pauses while the pieces are gathered, so the run can't change halfway through what is
 * printed.
 */
function written(write: (sink: Json.sink) => void): readonly string[] {
	const pieces: string[] = [];
	write((text) => pieces.push(text));
	return pieces;
}
