/*
 * Follows the command line from the table of options to the values they set. Small tables made by
 * `option` show which ones `Superarg.check` refuses, how `Superarg.parse` calls the setters and
 * returns the words left over, and what the help prints. The real tables of the simulator are then
 * run through the same parser, once with their keys and once with the negated ones. The last test
 * reads a version from the names attached to an archive.
 */
import { expect, test } from "vitest";
import * as Common_args from "../core/cli/common_args.ts";
import * as Rorid_args from "../core/cli/rorid_args.ts";
import * as Run_cli_args from "../core/cli/run_cli_args.ts";
import * as Superarg from "../core/cli/superarg.ts";
import * as Version from "../core/cli/version.ts";
import { terminal } from "./terminal.ts";

const main = { name: "Main", number: 0 };
const other = { name: "Other", number: 1, level: "Expert" } as const;

/**
 * What is given in `rest` comes last in the object and so replaces the defaults. Passing undefined
 * as the kind gives a switch that does nothing.
 */
function option(
	key: string,
	kind: Superarg.kind = { kind: "Switch", set: () => {} },
	rest: Partial<Superarg.option> = {},
): Superarg.option {
	const help = `about ${key}`;
	return { key, kind, help, categories: [main], level: "Normal", ...rest };
}

const standing_for = (...words: string[]): Superarg.kind => ({
	kind: "Multiple",
	words,
	negated_words: [],
});

// A key claims its negated form as well, so `--fast` and `--no-fast` clash in either order.
// `--all` fails because no option of its table is called `--slow`.
test.each([
	[["--fast", "--no-fast"], undefined, "--no-fast is declared twice"],
	[["--no-fast", "--fast"], undefined, "--fast is declared twice"],
	[["--fast", "--fast"], undefined, "--fast is declared twice"],
	[["fast"], undefined, "fast does not begin with a dash"],
	[["-"], undefined, "- does not begin with a dash"],
	[["--all"], standing_for("--slow"), "--all stands for --slow"],
])("the table %j is refused", (keys, kind, message) => {
	const table = keys.map((key) => option(key, kind));
	expect(() => Superarg.check(table)).toThrow(message);
});

// The kind `Listed` lets a key appear again. The words "-x", "word" and "--" belong to no option
// of the table and still pass, unlike `--slow` above.
test("a table may list an option once more, and use words of other programs", () => {
	const table = [
		option("--fast"),
		option("--fast", { kind: "Listed" }),
		option("--all", standing_for("--fast", "--no-fast", "-x", "word", "--")),
	];
	expect(() => Superarg.check(table)).not.toThrow();
});

/** What the options among the words do, and the words that are left. */
function parse(...words: string[]) {
	// The setters add to this list as they are called, so it shows their order as well as their
	// arguments.
	const done: unknown[] = [];
	const note = (...what: unknown[]) => done.push(what);
	const table = [
		option("--fast", { kind: "Switch", set: (on) => note("fast", on) }),
		option("-size", {
			kind: "Values",
			names: ["W", "H"],
			set: (w, h) => note(w, h),
			unset: () => note("any size"),
		}),
		option("--best", {
			kind: "Multiple",
			words: ["-size", "1", "2", "--no-fast"],
			negated_words: ["--fast"],
		}),
	];
	const { host } = terminal({});
	const files = Superarg.parse(host, "", table, words);
	return { done, files };
}

// An option with values takes the next words whatever they look like: after `-size` the word
// `--fast` is a height, not a switch. `--best` acts as if its four words stood in its place, and
// `--no-best` as if `--fast` did. An unknown word such as `--bad` is left over like a file name.
test.each([
	[["a", "--fast", "b"], [["fast", true]], ["a", "b"]],
	[["--no-fast"], [["fast", false]], []],
	[["-size", "3", "--fast", "x"], [["3", "--fast"]], ["x"]],
	[["-no-size"], [["any size"]], []],
	[
		["--best", "x"],
		[
			["1", "2"],
			["fast", false],
		],
		["x"],
	],
	[["--no-best", "--bad"], [["fast", true]], ["--bad"]],
])("the words %j are followed in their order", (words, done, files) => {
	expect(parse(...words)).toEqual({ done, files });
});

test("what an option of the simulator sets, its negated key takes back", () => {
	const run = Run_cli_args.defaults();
	const args = Rorid_args.defaults();
	const { host } = terminal({});
	// Only keys with a single dash that aren't hidden take part.
	const options = [
		...Run_cli_args.options(run),
		...Rorid_args.options(host, Common_args.defaults(), args),
	].filter(({ key, level }) => level !== "Hidden" && /^-\w/.test(key));
	// Values with these names need a particular word; any other is given "3".
	const words = { UNIT: "event", LEVEL: "max", MODE: "batch" };
	const given = options.flatMap(({ key, kind }) => [
		key,
		...(kind.kind === "Values" ? kind.names : []).map(
			(name) => words[name as keyof typeof words] ?? "3",
		),
	]);
	expect(Superarg.parse(host, "", options, given)).toEqual([]);
	// Shows that the first pass did change something. If it hadn't, the defaults would be found
	// again below without any work by the negated keys.
	expect([run.batch, args.seed, args.sharing]).toEqual([
		true,
		3,
		"Max_sharing",
	]);
	const negated = options.map(({ key }) => Superarg.nokey(key));
	// The second pass works on the same `run` and `args`, which still hold what the first has set.
	expect(Superarg.parse(host, "", options, negated)).toEqual([]);
	expect(run).toEqual(Run_cli_args.defaults());
	// Without a name for the file there is none.
	expect(args).toEqual({ ...Rorid_args.defaults(), log_file: undefined });
});

test("the help shows what its reader can use, and fits on a screen", async () => {
	const table = [
		option("--second", undefined, {
			categories: [main, other],
		}),
		option("--first"),
		option("--rare", undefined, { level: "Expert" }),
		option("--never", undefined, { level: "Hidden" }),
	];
	const keys = (shown: Superarg.level) =>
		Superarg.print_help("title", shown, table).match(/^ {2}--\w+/gm);
	expect(keys("Normal")).toEqual(["  --second", "  --first"]);
	// Within a category the order of the table is kept. `--second` appears twice because it
	// belongs to both categories, and the other one is shown to experts only.
	expect(keys("Expert")).toEqual([
		"  --second",
		"  --first",
		"  --rare",
		"  --second",
	]);
	expect(Superarg.print_help("title", "Expert", table)).toMatch(
		/\(9 lines\)\n$/,
	);

	const { simulate, screen } = terminal({});
	for (const words of ["--help", "model --gui", "--no-expert"]) {
		expect(await simulate(words)).toBe(0);
		// The piece behind the last line break counts too, so a text that ends with one has at
		// most 24 lines.
		expect(screen.text.split("\n").length).toBeLessThanOrEqual(25);
		expect(screen.text).toContain("-l LIMIT");
		expect(screen.text).not.toContain("--backtrace");
	}
	await simulate("--expert");
	expect(screen.text).toContain("--backtrace");
});

// The first tag wins where there are several. The last row is the placeholder as it stands when
// git hasn't filled it in; then the built-in version is used.
test.each([
	["HEAD -> main, tag: v2.1, tag: v2.0, other", "v2.1"],
	["tag: v3", "v3"],
	["$Format:%D$", Version.version_string],
])("in the archive of %j the version is %s", (names, version) => {
	expect(Version.version_of(names)).toBe(version);
});
