/*
 * Drives the command line program in a terminal held in memory. simulate takes one line of
 * arguments and gives the exit status, while the files are found in disk and the words in screen.
 * Runs in one terminal share its files, so a later run can repeat an earlier one from the
 * inputs.duvov that it left, load its package or start from its snapshot. Many tests rest on this
 * and compare the tables of two runs.
 */
import { expect, test } from "vitest";
import * as Models from "./models.ts";
import { terminal } from "./terminal.ts";

/**
 * The keys are the file names by which the command lines below call the models.
 */
const models = {
	"binding.duvov": Models.binding,
	"catalyst.duvov": Models.catalyst,
	"tokens.duvov": Models.tokens,
	"counters.duvov": Models.counters,
	"interventions.duvov": Models.interventions,
};

/** It asks for what no rule makes, and has much that a compiled model doesn't need. */
const wordy = `%agent: A(x, c{=0/+=2})
%agent: B(x)
%token: atp
%var: 'k' 0.5
%obs: 'twice k' 2 * 'k'
%plot: |B(x[1]), A(x[1], c{<=2})|
%plot: |A(c{<=1})| + |atp|
A(c{<=1/+=1}) | 0.5 atp @ 'k'
%init: 5 A(), B()
%init: 7.5 atp
%agent: C(never)
%mod: alarm 0.7 do $TRACK C(never[_]) [true]; repeat [true]
`;

test("a run leaves a plot and tells how it went", async () => {
	const { simulate, table, screen } = terminal(models);
	expect(await simulate("binding.duvov -l 20 -p 0.5 -seed 7")).toBe(0);
	const [header, ...rows] = table();
	expect(header).toEqual(["time", "AB", "freeA"]);
	// From 0 to 20 in steps of 0.5 there are 41 points, as both ends are included.
	expect(rows.map(([time]) => Number(time))).toEqual(
		Array.from({ length: 41 }, (_, i) => i / 2),
	);
	expect(rows[0]).toEqual(["0", "0", "100"]);
	// Each A is either bound to a B or free, so the two columns always add up to the 100 at the
	// start.
	for (const [, pairs, free] of rows)
		expect(Number(pairs) + Number(free)).toBe(100);
	expect(screen.errors).toBe("");
	expect(screen.text).toMatch(
		/The run reached its limit, time 20\.\nIt had \d+ events, \d+ a second\.\nThe seed was 7\. The plot is in data\.csv\.\n$/,
	);
});

test.each([
	["catalyst.duvov", "no rule can be applied any more.\nIt had 150 events"],
	["interventions.duvov", "An intervention stopped the run at time 18."],
	["stopped.duvov", "An intervention stopped the run at time 0."],
	[
		"binding.duvov -u event -l 30.9 -i 3 -p 2.5",
		"its limit of 30 events at time",
	],
])("%s: %s", async (line, outcome) => {
	// 'AB' is 0 before the first event, so this model is stopped at time 0 and the run still ends
	// well.
	const { simulate, screen } = terminal({
		...models,
		"stopped.duvov": `${Models.binding} %mod: 'AB' = 0 do $STOP;`,
	});
	expect(await simulate(line)).toBe(0);
	expect(screen.text).toContain(outcome);
});

test("the progress of a run fits into the terminal", async () => {
	const { simulate, screen } = terminal(models, { patience: 3 });
	await simulate("binding.duvov -l 1e6");
	// The three messages differ in the room that they take: the first has no bar, the second fills
	// 40 characters exactly, and the third has a longer bar but stays within 80.
	const [least, narrow, wide] = screen.progress;
	expect(least).toMatch(/^\d+%, \d+ events/);
	expect(narrow).toMatch(/^\[#* *\] \d+%, \d+ events, \d+ \w+ left$/);
	expect(narrow).toHaveLength(40);
	expect(wide).toMatch(/^\[#* {10,}\] \d+%, \d+ events, \d+ \w+ left$/);
	expect(wide.length).toBeLessThanOrEqual(80);
	// Without a limit there is nothing to take a percentage of, so time and events are told
	// instead.
	await simulate("binding.duvov -mode batch");
	expect(screen.progress[1]).toMatch(/^time [\d.]+, \d+ events$/);
	expect(screen.progress[2]).toContain("; Ctrl-C ends the run");
});

test("null events are told with their causes", async () => {
	const { simulate, screen } = terminal({
		model: `%agent: A(x)
			A(x[.]), A(x[.]) <-> A(x[1]), A(x[1]) @ 1, 1
			%init: 5 A()`,
	});
	await simulate("model -l 100");
	// The back reference demands that the one cause accounts for all null events, whatever their
	// number is.
	expect(screen.text).toMatch(
		/ and (\d+) null events: \1 times one agent was drawn twice\.\nThe seed was \d+\.\n$/,
	);
});

test("with the event as unit, a point comes every so many events", async () => {
	const { simulate, table } = terminal({
		model: "%agent: A(x{u p}) %plot: [E] A(x{u/p}) @ 1 %init: 100 A(x{u})",
	});
	// The limit of 10.9 counts as 10 and the period of 2.5 as 3. From 2 on this gives 2, 5 and 8,
	// and 11 would be too late.
	await simulate("model -u event -i 2 -l 10.9 -p 2.5");
	const events = ["[E]", "2", "5", "8"];
	expect(table().map(([, events]) => events)).toEqual(events);
	// The record holds the unit, the limits and the period, so none of them is given again.
	await simulate("inputs.duvov -o again.csv");
	expect(table("again.csv")).toEqual(table());
});

// Files

test.each(Object.entries({ ...models, wordy }))(
	"the inputs that a run of %s leaves repeat it",
	async (_, model) => {
		const { simulate, disk } = terminal({ model });
		expect(await simulate("model -l 18 -mode batch -o first.csv")).toBe(0);
		// Only the output gets another name. Seed, limit and model all have to come from the
		// record.
		expect(await simulate("inputs.duvov -o second.csv")).toBe(0);
		expect(disk.get("second.csv")).toBe(disk.get("first.csv"));
	},
);

test("what the user does to a run is done again when it is repeated", async () => {
	const model = `%agent: A(x, s{u p})
		%agent: B(x)
		%plot: |A(s{p})|
		%plot: |A(x[_])|
		%plot: [E-]
		A(x[.]), A(x[.]) <-> A(x[1]), A(x[1]) @ 0.1, 1
		A(s{u/p}) @ 1 + [sin] [T]
		A(s{p/u}) @ 1
		%init: 20 A()
		%mod: alarm 1 do $ADD 1 A(); repeat [true]`;
	// The second and third answers are mistakes. They are reported, and the run takes the next
	// answer as if nothing had been typed.
	const answers = [
		"$ADD 5 A(s{p})",
		"$NOTHING",
		"$ADD 1 A(x[1]), B(x[1])",
		"$TRACK B(x[_]) [true]",
		// Then the latest draw has come to nothing.
		"[E-] > 20",
		'$DEL 5 A(x[1], s{p}), A(x[1]); $SNAPSHOT "now.json"',
		"$APPLY 3 A(s{u/p})",
		"$ADD 9 A(); $ADD 1/0 A()",
		"[T] > 30",
		"quit",
	];
	const { simulate, disk, table, screen } = terminal({ model }, { answers });
	expect(await simulate("model -mode interactive -o typed.csv")).toBe(0);
	expect(screen.errors).toContain("$NOTHING\n^^^^^^^^\nUnknown intervention");
	expect(screen.errors).toContain("Creating new link type is forbidden");
	expect(disk.has("now.json")).toBe(true);
	expect(await simulate("inputs.duvov -o again.csv")).toBe(0);
	// One header and the points from 0 to 30, where the last pause ends.
	expect(table("typed.csv")).toHaveLength(32);
	expect(table("again.csv")).toEqual(table("typed.csv"));
});

test("a run with hidden agents on show can be repeated, too", async () => {
	const { simulate, table } = terminal(
		{ model: "%agent: A(c{=0/+=3}) %plot: |A(c{=2})|" },
		{ answers: ["$ADD 5 A(c{=2})", "[T] > 2"] },
	);
	await simulate("model --debug -mode interactive -l 5");
	// The repetition switches off what the first run had on, and the counters still have to come
	// out the same.
	expect(await simulate("inputs.duvov --no-debug -o again.csv")).toBe(0);
	expect(table("again.csv")).toEqual(table());
	expect(table().at(-1)?.[1]).toBe("5");
});

test("what a typed effect makes impossible is shown in the model", async () => {
	const model = "%agent: A(x)\n%var: 'k' 1\nA()- @ 'k'\n%init: 9 A()";
	const { simulate, screen } = terminal(
		{ model },
		{ answers: ["$UPDATE 'k' -1", ""] },
	);
	expect(await simulate("model -mode interactive")).toBe(0);
	expect(screen.errors).toContain("line 3, characters 7-10:\nA()- @ 'k'\n");
	expect(screen.text).toContain("It had 9 events");
});

test("a run that is interrupted leaves its files in order", async () => {
	const { simulate, screen, table, disk } = terminal(models, { patience: 5 });
	expect(await simulate("binding.duvov -trace t.json")).toBe(0);
	expect(screen.text).toContain("The run was interrupted at time");
	const rows = table();
	expect(rows.length).toBeGreaterThan(1);
	// Each row has all its columns, so none was cut off in the middle.
	for (const row of rows) expect(row).toHaveLength(3);
	// The trace is closed even though the run ends early, which keeps it readable.
	expect(disk.get("t.json")?.endsWith("]}")).toBe(true);
	// The place of the interruption is recorded as an alarm that stops the run, so that a
	// repetition ends there too.
	expect(disk.get("inputs.duvov")).toMatch(
		/%mod: alarm [\d.]+ do \$STOP; \/\/ after event \d+\n$/,
	);
});

test("a run that is interrupted before it begins does not begin", async () => {
	const { simulate, screen, disk } = terminal(models, { patience: 2 });
	// An interruption between the reading of the model and the first event still leaves a run with
	// its files and status 0.
	expect(await simulate("binding.duvov")).toBe(0);
	expect(screen.text).toContain("The run was interrupted at time 0.\nIt had 0");
	const { simulate: start } = terminal(models, { patience: 0 });
	// Interrupted before that, the program ends with 130, which is 128 plus the number of the
	// interrupt signal.
	expect(await start("binding.duvov")).toBe(130);
	// This looks at the files of the first terminal, with the single point at time 0.
	expect(disk.get("data.csv")).toBe("time,AB,freeA\n0,0,100\n");
});

test("snapshots are files of their own, from which a run can start", async () => {
	const { simulate, disk, table } = terminal(models);
	await simulate("interventions.duvov -mode batch");
	const snapshots = [...disk.keys()].filter((name) => name.startsWith("snap"));
	expect(snapshots).toHaveLength(4);
	expect(snapshots[0]).toBe("snap.duvov");
	// The last of the four snapshots becomes the initial mixture of the same model.
	const line = `interventions.duvov -mode batch -mixture ${snapshots[3]} -l 16`;
	expect(await simulate(line)).toBe(0);
	// The plot goes on at the time of the snapshot and not at 0.
	expect(table()[1].slice(0, 1)).toEqual(["15"]);
	expect(table()[1][2]).toBe("150");
});

test("a model in the older syntax can start from its snapshots too", async () => {
	const { simulate, table } = terminal({
		model: `%agent: A(x~u~p)
%plot: |A(x~p)|
%init: 7 A(x~p)
%mod: alarm 2 do $SNAPSHOT "snap"`,
	});
	expect(await simulate("model -syntax 3 -l 2")).toBe(0);
	// The snapshot is read with the same syntax option as the model, so it has to be written in
	// the older syntax too.
	const again = "model -syntax 3 -l 3 -mixture snap.duvov -mode batch";
	expect(await simulate(again)).toBe(0);
	expect(table()[1]).toEqual(["2", "7"]);
});

test("nothing is overwritten unless the user says so", async () => {
	const files = { ...models, "data.csv": "old", "inputs.duvov": "old" };
	const line = "catalyst.duvov";
	const silent = terminal(files);
	// Nobody is there to answer the question, so the program gives up with status 2.
	expect(await silent.simulate(line)).toBe(2);
	expect(silent.screen.errors).toContain("data.csv is there already");
	// Only a proper Yes is taken. This spelling counts as a refusal and ends with status 1, with
	// the old plot untouched.
	const careful = terminal(files, { answers: ["yEs"] });
	expect(await careful.simulate(line)).toBe(1);
	expect(careful.disk.get("data.csv")).toBe("old");
	const willing = terminal(files, { answers: ["Yes"] });
	expect(await willing.simulate(line)).toBe(0);
	expect(willing.disk.get("inputs.duvov")).not.toBe("old");
	const elsewhere = terminal(files);
	// With another name for the plot there is nothing to ask. The record is not worth a question:
	// it moves to inputs~0.duvov, and the old one stays. The ending .tsv puts tabs between the
	// columns.
	expect(await elsewhere.simulate(`${line} -o new.tsv`)).toBe(0);
	expect(elsewhere.disk.get("new.tsv")).toMatch(/^time\t\|S\(x\{p\}\)\|\t/);
	expect(elsewhere.disk.get("inputs.duvov")).toBe("old");
	expect(elsewhere.disk.has("inputs~0.duvov")).toBe(true);
});

test("a run leaves the files that it has read as they are", async () => {
	const { simulate, disk } = terminal({ "a/inputs.duvov": Models.binding });
	const line = "a/inputs.duvov -l 1 -mode batch -o";
	// The record would be called a/inputs.duvov here, which is the model that is being read, so it
	// gets another name.
	expect(await simulate(`${line} a/data.csv`)).toBe(0);
	expect(disk.get("a/inputs.duvov")).toBe(Models.binding);
	// The record stands beside the plot.
	expect(disk.get("a/inputs~0.duvov")).toContain('%def: "seed"');
	// Another spelling of the path leads to the same file and is refused as well.
	expect(await simulate(`${line} a/../a/inputs.duvov`)).toBe(2);
	expect(disk.get("a/inputs.duvov")).toBe(Models.binding);
});

test("what a model names stays in the output directory", async () => {
	// The names in the first three lines leave the directory: one begins at the root, one at a
	// drive, and one climbs higher than it went down. The last line holds names that look odd but
	// stay inside, and it brings no complaint.
	const model = `%agent: A() %init: 1 A()
%def: "plot_file" "/p.csv"
%mod: do $PRINT "x" > "C:\\x";
%mod: do $SNAPSHOT ("a/../../" . [T]);
%mod: do $SNAPSHOT ""; $DIN "a/../b" [true]; $SPECIES_OF A() [true] > "...";`;
	const { simulate, disk, screen } = terminal(
		{ model, harmless: "%agent: A() %init: 1 A()" },
		{ answers: ['$SNAPSHOT "../now"', "quit"] },
	);
	// The plot on the command line is the user's own choice and may lie anywhere. Only the three
	// places in the model are reported, all of them before the run begins.
	expect(await simulate("model -d out -o /plot.csv")).toBe(3);
	expect(screen.errors.match(/line \d.*/g)).toEqual([
		"line 2, characters 18-26:",
		"line 3, characters 22-28:",
		"line 4, characters 20-36:",
	]);
	// A typed effect is held to the same rule while the run is going on.
	await simulate("harmless -mode interactive -d out");
	expect(screen.errors).toContain('"../now" leads out');
	expect([...disk.keys()]).toEqual(["model", "harmless", "out/inputs.duvov"]);
});

test("no two outputs share a file, and the plot has the first choice", async () => {
	const { simulate, disk } = terminal({
		model: `%agent: A() %obs: 'n' |A()| %init: 1 A()
			%mod: [E] = 0 do $PRINT "1" > "x.csv"; $SPECIES_OF A() [true] > "x.csv";
			%mod: alarm 1 do $PRINT "2" > "x.csv"; $DIN "flux" [true]; repeat [true]
			. -> A() @ 1`,
	});
	const line = "model -l 3 -p 1 -seed 1 -mode batch --no-log";
	expect(await simulate(`${line} -o x.csv`)).toBe(0);
	expect(disk.get("x.csv")).toMatch(/^time,n\n0,1\n1,/);
	// Both prints name x.csv and share one file, numbered because the plot has taken the name. The
	// alarm goes off at 0, 1, 2 and 3, hence four lines with 2. The species count as another kind
	// of output and get x~1.csv.
	expect(disk.get("x~0.csv")).toBe("1\n2\n2\n2\n2\n");
	expect(disk.get("x~1.csv")).toContain("A()");
	// A recording that is switched on once more goes on.
	expect([...disk.keys()].slice(4)).toEqual(["flux.json"]);
	// Here both names come from the user and mean one file, so the program refuses instead of
	// choosing another name.
	expect(await simulate(`${line} -o y.csv -trace ./y.csv`)).toBe(2);
});

test("the changes of activities are written where the model wants them", async () => {
	const { simulate, disk } = terminal({
		model: `%agent: A(x{u p}) %def: "activities_file" "changes"
			'flip' A(x{u/p}) @ 2 %init: 2 A(x{u})`,
	});
	await simulate("model");
	// Two A in u at rate 2 give an activity of 4, the first flip lowers it to 2 and the second to
	// 0. The leading 1 is the place of 'flip' in the list of rules.
	expect(JSON.parse(disk.get("changes") ?? "")).toEqual({
		rules: ["Interventions", "flip"],
		changes: [[[1, 4, 2]], [[1, 2, 0]]],
	});
});

test.each([
	["data", /^$/],
	["data.tsv", /^$/],
	["data.pdf", /^Warning: data.pdf will be a table/],
])("a plot in %s is a table, which may need a word", async (file, errors) => {
	const { simulate, screen, disk } = terminal(models);
	await simulate(`binding.duvov -l 1 -o ${file}`);
	expect(disk.get(file)).toMatch(/^time[,\t]AB/);
	expect(screen.errors).toMatch(errors);
});

test("a model that plots nothing leaves no plot", async () => {
	const { simulate, disk } = terminal({ model: "%agent: A(x) %init: 1 A()" });
	// No record is asked for either, so not a single file is added.
	await simulate("model --no-log -d out");
	expect([...disk.keys()]).toEqual(["model"]);
});

test("prints, species and flux maps go to the files that they name", async () => {
	const { simulate, disk, screen } = terminal({
		model: `${Models.catalyst}
			%mod: [E] = 0 do $SPECIES_OF K(s[_]) [true] > "bound"; $DIN "flux.dot" [true];
			%mod: alarm 1 do $PRINTF ("at " . [T]) > "log"; $PRINT "here"; repeat [T] < 3`,
	});
	await simulate("model -d out -seed 1");
	// The alarm repeats as long as [T] is below 3. At 3 it prints once more and is then finished.
	expect(disk.get("out/log")).toBe("at 0.\nat 1.\nat 2.\nat 3.\n");
	expect(screen.text.match(/^here$/gm)).toHaveLength(4);
	expect(disk.get("out/bound")).toMatch(
		/^[\d.]+\t.*K\(s\[1\]\), .*S\(k\[1\], x/,
	);
	// The recording is never switched off by the model, so the map is written at the end, along
	// with a warning.
	expect(disk.get("out/flux.dot")).toContain('"dock" -> "modify"');
	expect(screen.errors).toContain('"flux.dot" was still being recorded');
});

test.each(["snap", "flux", "log", "bound", "data"])(
	"a run goes on when %s can't be written, and loses no other file",
	async (full) => {
		// The test names are beginnings of these names: flux stands for flux.html and snap for
		// snap.duvov.
		const files = ["snap.duvov", "flux.html", "log", "bound", "trace", "data"];
		const { simulate, disk, screen } = terminal(
			{
				model: `${Models.catalyst}
					%mod: [E] = 0 do $SPECIES_OF K(s[_]) [true] > "bound"; $DIN "flux.html" [true];
					%mod: alarm 0.1 do $PRINTF "now" > "log"; $SNAPSHOT; repeat [true]`,
			},
			{ full },
		);
		const line = "model -l 1 -seed 1 -mode batch -trace trace -o data";
		// The run reaches its limit in spite of the failure, but the status tells that an output
		// is missing.
		expect(await simulate(line)).toBe(2);
		expect(screen.errors).toMatch(/^Warning: \w+(\.\w+)? can't be written$/m);
		expect(screen.text).toContain("The run reached its limit, time 1.");
		// Exactly the file that can't be written is absent or empty. Its name is passed along so
		// that a failure shows it.
		for (const file of files)
			expect(!disk.get(file), file).toBe(file.startsWith(full));
		if (full !== "trace") JSON.parse(disk.get("trace") ?? "");
	},
);

// Packages

test("a saved package runs like its model, with other values if they are given", async () => {
	const { simulate, disk } = terminal(models);
	const saved = "interventions.duvov -seed 3 -make-sim sim -mode batch";
	// This run writes its plot and saves the package as well, so both plots come from the same
	// model and seed.
	expect(await simulate(`${saved} -o model.csv`)).toBe(0);
	const loaded = "-load-sim sim -seed 3 -mode batch";
	expect(await simulate(`${loaded} -o package.csv`)).toBe(0);
	expect(disk.get("package.csv")).toBe(disk.get("model.csv"));
	// An option given to the package has to act as it does on the model. The last check of the
	// three makes sure that the value 5 changes anything at all.
	await simulate(`interventions.duvov -seed 3 -var on 5 -mode batch -o a.csv`);
	await simulate(`${loaded} -var on 5 -o b.csv`);
	expect(disk.get("b.csv")).toBe(disk.get("a.csv"));
	expect(disk.get("b.csv")).not.toBe(disk.get("model.csv"));
	await simulate("interventions.duvov -seed 3 -rescale 2 -mode batch -o a.csv");
	await simulate(`${loaded} -rescale 2 -o b.csv`);
	expect(disk.get("b.csv")).toBe(disk.get("a.csv"));
	// A single alarm doesn't go off before the run begins.
	await simulate(`interventions.duvov -i 12 -seed 3 -mode batch -o a.csv`);
	await simulate(`${loaded} -i 12 -o b.csv`);
	expect(disk.get("b.csv")).toBe(disk.get("a.csv"));
});

test("a package makes model files superfluous, and has to be one", async () => {
	const { simulate, screen } = terminal(models);
	await simulate("catalyst.duvov -make-sim sim");
	// The model file named here doesn't exist. It isn't read, so it costs only a warning.
	expect(await simulate("nothing -load-sim sim -mode batch")).toBe(0);
	expect(screen.errors.match(/Warning/g)).toHaveLength(1);
	expect(await simulate("-load-sim binding.duvov")).toBe(1);
	expect(screen.errors).toContain("binding.duvov is no simulation package");
	expect(await simulate("-load-sim nothing")).toBe(1);
	// The exact match shows that errors holds the words of the latest run alone.
	expect(screen.errors).toBe("no nothing\n");
});

test("a package starts from another mixture, but learns no new bonds", async () => {
	const { simulate, screen, table } = terminal({
		...models,
		"known.duvov": "%init: 7 A(x[1]), B(x[1])",
		"unknown.duvov": "%init: 1 A()\n%init: 7 A(x[1]), A(x[1])",
	});
	await simulate("binding.duvov -make-sim sim -l 1 -mode batch");
	const loaded = "-load-sim sim -l 1 -mode batch -mixture";
	// The mixture takes the place of the initial agents of the package: 7 bound pairs and no free
	// A, instead of 100 free ones.
	expect(await simulate(`${loaded} known.duvov`)).toBe(0);
	expect(table()[1]).toEqual(["0", "7", "0"]);
	expect(await simulate(`${loaded} unknown.duvov`)).toBe(3);
	expect(screen.errors).toMatch(
		/line 2, .*\n.*\n.*\nCreating new link type is forbidden/,
	);
});

// Mistakes

test.each([
	["-limit 3", 2, "There is no option -limit"],
	["-l", 2, "Option '-l' needs LIMIT"],
	["-l soon", 2, '"soon" is not a valid value'],
	["-p 0", 2, "PERIOD: it has to be above 0"],
	["-mode foo", 2, "Unrecognized mode (batch or interactive): foo"],
	["-var on", 2, "Option '-var' needs NAME and VALUE"],
	["-u hour", 2, "Unrecognized unit: hour"],
	["-e 7", 2, "Option '-e' has been replace by '-u event -l 7'"],
	["-l 3 -i 5", 2, "can't begin at time 5 and end at time 3"],
	["-l 3 -i 5 -u event", 2, "can't begin at event 5 and end at event 3"],
	["-sharing all", 2, "Unrecognized sharing level: all"],
	["-var off 3", 3, "no variable 'off'"],
	["-d binding.duvov", 1, "binding.duvov is a file"],
	["missing", 2, "no missing"],
])(
	"with %s the program ends with status %i",
	async (words, status, message) => {
		const { simulate, screen } = terminal(models);
		// A good model comes first, so that only the added words can be at fault. Status 2 stands
		// for most slips in the options, while a variable that the model lacks gives 3.
		expect(await simulate(`interventions.duvov ${words}`)).toBe(status);
		expect(screen.errors).toContain(message);
	},
);

test("all files are read before the program ends, and the older syntax is known", async () => {
	const { simulate, screen } = terminal({
		older: "%agent: A(x~u~p)",
		newer: "%agent: B(x{u p})",
		wrong: "%agent: C(x{u~p})",
		unclosed: "%plot: 'k",
	});
	// The mistake in one file doesn't keep the others from being read, so three files are reported
	// at once. newer has no mistake and is not among them.
	expect(await simulate("older newer wrong unclosed")).toBe(3);
	expect(screen.errors.match(/^File "\w+"/gm)).toEqual([
		'File "unclosed"',
		'File "wrong"',
		'File "older"',
	]);
	// Only a file that can be read in the older syntax gets this hint. wrong mixes both ways to
	// write states and fits neither.
	expect(screen.errors).toContain(
		'older is in the older syntax, which needs "-',
	);
	expect(screen.errors).not.toMatch(/(wrong|unclosed) is in/);
	// With the older syntax chosen, the roles change and newer becomes the file with the hint.
	expect(await simulate("older newer -syntax 3")).toBe(3);
	expect(screen.errors).toContain("newer is in the newer syntax");
});

test.each([
	["%init: 1/0 A()", 3, "can't begin with inf copies of A(x{u}[.])\n"],
	["%init: 1e9 A()", 3, "can't begin with 1000000000 copies of A(x{u}[.])\n"],
	["%mod: do $ADD 1/0 A();", 3, "without end"],
	[". -> A() @ 1/0", 0, "^^^\nWarning: This rule needs nothing"],
])("%s does not keep the program busy for ever", async (line, status, text) => {
	const model = `%agent: A(x{u p}) ${line}`;
	const { simulate, screen } = terminal({ model });
	// 1/0 is infinite. As an amount it is refused before the run, like the finite but huge 1e9,
	// while as a rate it brings only a warning and the run still ends.
	expect(await simulate("model -l 1")).toBe(status);
	expect(screen.errors).toContain(text);
});

test("a plot of nothing is refused", async () => {
	const { simulate, screen } = terminal({ model: "%agent: A() %init: 1 A()" });
	// A plot is asked for by name here, so its absence is an error. Without -o, such a model
	// simply leaves no plot.
	expect(await simulate("model -o x.svg")).toBe(2);
	expect(screen.errors).toContain("There is nothing to plot in x.svg");
});

test("a mark of the encoding shifts no place", async () => {
	// The text begins with a byte order mark, and the mistake after it is still counted from
	// character 0.
	const { simulate, screen } = terminal({ model: "\ufeff%agent A()" });
	expect(await simulate("model")).toBe(3);
	expect(screen.errors).toContain("line 1, characters 0-");
});

test("an error that shows only in the run has its place", async () => {
	const { simulate, screen, disk } = terminal({
		model: `%agent: A(x{u p}) %plot: [T] %var: 'n' 9
A(x{u/p}) @ 2 - [T]
A(x{p/u}) @ 1
%init: 'n' A()`,
	});
	// The rate 2 - [T] falls below 0 after time 2, so the model compiles and fails only on the
	// way. The package is saved all the same and is loaded below.
	expect(await simulate("model -p 1 -make-sim sim")).toBe(3);
	expect(screen.errors).toContain(
		'File "model", line 2, characters 12-19:\nA(x{u/p}) @ 2 - [T]\n            ^^^^^^^\n',
	);
	const amount = 'File "model", line 4, characters 7-10:\n';
	const message = "A run can't begin with -2 copies of A(x{u}[.])\n";
	// The -2 is taken as the value of n and not as an option. The amount is wrong from the start,
	// and the place points into the model from which the package was made.
	expect(await simulate("-load-sim sim -var n -2 -mode batch")).toBe(3);
	expect(screen.errors).toBe(
		`\n${amount}%init: 'n' A()\n       ^^^\n${message}`,
	);
	// A saved package can be run without its model.
	disk.delete("model");
	expect(await simulate("-load-sim sim -var n -2 -mode batch")).toBe(3);
	expect(screen.errors).toBe(`\n${amount}${message}`);
});
