/**
 * How fast models of different kinds run, with the program as users have it: a
 * process of its own for each run, from the model text to the files that it leaves.
 */
import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { time_per_event } from "./binding_loop.ts";
import { show } from "./measure.ts";
import * as Models from "./models.ts";

type figures = {
	/** Of a productive event, in nanoseconds. */
	readonly event: number;
	/** Until the first event, in seconds. */
	readonly start: number;
	/** At most, in megabytes. */
	readonly memory: number;
};

/**
 * The path is relative, so the benchmark has to be started in the directory that holds `build`,
 * after the program has been built.
 */
const program = "build/simulate.js";

/** Makes the program tell its memory when it ends. */
const telling_memory = `data:text/javascript,
	process.on("exit", () => console.log("kilobytes", process.resourceUsage().maxRSS))`;

function run(model: string, options: readonly string[]): figures {
	const directory = mkdtempSync(join(tmpdir(), "bench-"));
	const file = join(directory, "model.duvov");
	writeFileSync(file, model);
	const start = performance.now();
	// The import is loaded before the program, so its exit handler is in place in time and the
	// memory is printed after the summary, in the order that the pattern below expects.
	const { stdout, stderr } = spawnSync(
		process.execPath,
		["--import", telling_memory, program, file, "-d", directory, ...options],
		{ encoding: "utf8" },
	);
	const seconds = (performance.now() - start) / 1000;
	// The directory goes before the output is checked, so a run that fails in the program leaves
	// no files behind either.
	rmSync(directory, { recursive: true });
	const summary = /had (\d+) events, (\d+) a second[\s\S]*kilobytes (\d+)/;
	// The whole match comes first and is skipped. Without a match all three are undefined, and the
	// test below throws, as it does for a run of 0 events.
	const [, events, speed, kilobytes] = (summary.exec(stdout) ?? []).map(Number);
	if (!(events > 0)) throw new Error(`The run has failed.\n${stdout}${stderr}`);
	// The start is what remains of the whole time without the events: 1,000,000 events at
	// 2,000,000 a second take 0.5 s, so a process of 0.8 s has 0.3 s left. Anything done after the
	// last event counts there too.
	return {
		event: 1e9 / speed,
		start: seconds - events / speed,
		memory: kilobytes / 1000,
	};
}

/** The best of several: the machine may have other work. */
const best = <T>(measure: () => T, figure: (result: T) => number): T =>
	[1, 2, 3].map(measure).sort((a, b) => figure(a) - figure(b))[0];

/** Answers the time of an event. */
function measure(name: string, model: string, ...options: string[]): number {
	console.log(name);
	// The run with the fastest events is chosen as a whole, so its start and memory needn't be the
	// least of the three.
	const figures = best(
		() => run(model, ["-seed", "1", ...options]),
		({ event }) => event,
	);
	show(1e9 / figures.event, 0, "events a second");
	show(figures.event, 0, "ns an event");
	show(figures.start, 2, "s until it starts");
	show(figures.memory, 0, "MB of memory");
	return figures.event;
}

const binding = measure(
	"Reversible binding, 10,000 of each",
	Models.binding(10_000),
	...["-l", "500"],
);
const loop = best(() => time_per_event(10_000, 10_000_000), Number);
show(loop, 0, "ns an event in a loop written for this reaction alone");
show(binding / loop, 1, "times as long as that loop");

// The limit rises as the agents get fewer: 1,000 times 5,000 is as much as 10,000 times 500.
measure(
	"Reversible binding, 1,000 of each",
	Models.binding(1_000),
	...["-l", "5000"],
);
measure(
	"Reversible binding, 1,000,000 of each",
	Models.binding(1_000_000),
	...["-l", "3"],
);

const few = measure(
	"A cascade of 10 rules",
	Models.cascade(1, 10_000),
	...["-l", "100"],
);
const many = measure(
	"A cascade of 1,000 rules",
	Models.cascade(100, 10_000),
	...["-l", "100"],
);
// Both runs differ only in the first argument of the cascade, so a ratio near 1 means that more
// rules don't slow an event down.
show(many / few, 2, "times as long as with 10 rules");

measure("A polymer", Models.polymer(10_000), "-l", "20");
measure("A scaffold with five sites", Models.scaffold(10_000), "-l", "40");
measure(
	"The scaffold with 20 observables, a plot point every 50 events",
	Models.observed_scaffold(10_000),
	...["-l", "20", "-p", "0.001"],
);
measure(
	"Reversible binding with a trace",
	Models.binding(10_000),
	...["-l", "50", "-trace", "trace.json"],
);

/** One line: a small and a large model side by side, and their ratio. */
function compare(
	what: string,
	model: (size: number) => string,
	[small, large]: readonly [number, number],
	figure: "event" | "start",
): void {
	// Time per event needs a long run to be steady, while the start needs only a few events, as
	// their time is subtracted anyway. Limit and plot period are both counted in events, so one
	// period spans the whole run.
	const events = figure === "event" ? "500000" : "1000";
	const options = ["-seed", "1", "-u", "event", "-l", events, "-p", events];
	// Here the best run is the one with the least of the chosen figure, which `Number` passes
	// through unchanged.
	const [before, after] = [small, large].map((size) =>
		best(() => run(model(size), options)[figure], Number),
	);
	const unit = figure === "event" ? "ns an event" : "s until it starts";
	const shown = [before, after].map((value) =>
		value.toFixed(figure === "event" ? 0 : 2).padStart(7),
	);
	// 1.0 means no growth. For sizes 10 and 1000, a cost in proportion to the size would show as
	// 100.0.
	const times = (after / before).toFixed(1).padStart(5);
	console.log(
		`${shown.join("")} ${unit}, ${times} times: ${what}, ${small} and ${large}`,
	);
}

console.log("What grows with a model");
compare("substrates of one enzyme", Models.enzyme, [10, 1000], "event");
compare("rates within complexes", Models.rates_within, [10, 1000], "event");
compare(
	"sites with a rule for all they show",
	Models.contexts,
	[1, 4],
	"event",
);
compare("values of a counter", Models.counter, [10, 1000], "event");
compare("interventions at certain times", Models.timed, [10, 1000], "event");
// The larger chain is 4 times as long, so a start that grew with the square of the length would
// show as about 16.
compare("agents in one pattern", Models.chain, [50, 200], "start");
compare("values of a counter", Models.counter, [10, 1000], "start");
