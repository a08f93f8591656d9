/**
 * The options of a command line. A tool declares them in one table, from which
 * follow how they are read, how they are taken back and the help.
 */
import * as Failure from "../dataStructures/failure.ts";
import type * as Host from "../dataStructures/host.ts";
import * as List_util from "../dataStructures/list_util.ts";

/** Who an option is for, from everybody to nobody. */
export type level = "Normal" | "Expert" | "Developer" | "Hidden";

const rank: { readonly [name in level]: number } = {
	Normal: 0,
	Expert: 1,
	Developer: 2,
	Hidden: 3,
};

/** A group of the help. */
export type category = {
	readonly name: string;
	readonly number: number;
	readonly level?: level;
};

/** What an option does. */
export type kind =
	/** It only stands in the help. */
	| { readonly kind: "Listed" }
	| { readonly kind: "Switch"; readonly set: (on: boolean) => void }
	/** Takes the words that follow, one for each name. */
	| {
			readonly kind: "Values";
			readonly names: readonly string[];
			readonly set: (...values: string[]) => void;
			/** What the negated key does; without it there is none. */
			readonly unset?: () => void;
	  }
	/** Stands for other words. */
	| {
			readonly kind: "Multiple";
			readonly words: readonly string[];
			readonly negated_words: readonly string[];
	  };

export type option = {
	readonly key: string;
	readonly kind: kind;
	readonly help: string;
	/** Where the help shows it, in the order in which options are declared. */
	readonly categories: readonly category[];
	readonly level: level;
};

/** An option in the table of its category. Without a level it is for everybody. */
export type row = readonly [
	key: string,
	kind: kind,
	help: string,
	level?: level,
];

/** The options of a tool, by category. */
export const table = (
	...categories: readonly (readonly [category, ...row[]])[]
): readonly option[] =>
	categories.flatMap(([category, ...rows]) =>
		rows.map(([key, kind, help, level = "Normal"]) => ({
			key,
			kind,
			help,
			categories: [category],
			level,
		})),
	);

/** `--no-expert` takes back `--expert`, and `-no-log` takes back `-log`. */
export function nokey(key: string): string {
	if (key.length > 2 && key.startsWith("--")) return `--no-${key.slice(2)}`;
	if (key.length > 1 && key.startsWith("-")) return `-no-${key.slice(1)}`;
	throw new Failure.Failure(`${key} does not begin with a dash`);
}

/** Refuses a table in which a word has two meanings or, inside an option, none. */
export function check(options: readonly option[]): void {
	const words = new Set<string>();
	for (const { key, kind } of options) {
		const negated = nokey(key);
		if (kind.kind !== "Listed" && (words.has(key) || words.has(negated)))
			throw new Failure.Failure(`The option ${key} is declared twice`);
		words.add(key).add(negated);
	}
	for (const { key, kind } of options) {
		if (kind.kind !== "Multiple") continue;
		for (const word of [...kind.words, ...kind.negated_words])
			if (word.length > 2 && word.startsWith("--") && !words.has(word))
				throw new Failure.Failure(
					`The option ${key} stands for ${word}, which is no option`,
				);
	}
}

// Reading

/**
 * Does what the options among the words say, in their order, and answers the other
 * words. Whoever asks for help, or says nothing at all, gets the help instead, which
 * ends the program.
 */
export function parse(
	host: Pick<Host.t, "print">,
	title: string,
	options: readonly option[],
	given: readonly string[],
): readonly string[] {
	check(options);
	const asks_for_help =
		given.length === 0 ||
		given.includes("--help") ||
		given.includes("--gui") ||
		(given.length === 1 && /^--(no-)?expert$/.test(given[0]));
	if (asks_for_help) {
		const shown = given.includes("--expert") ? "Expert" : "Normal";
		host.print(print_help(title, shown, options));
		throw new Failure.Exit(0);
	}
	const leftover: string[] = [];
	const words = given.toReversed();
	for (let word = words.pop(); word !== undefined; word = words.pop()) {
		const meant = options.filter(
			({ key }) => key === word || nokey(key) === word,
		);
		if (meant.length === 0) leftover.push(word);
		for (const option of meant) follow(option, option.key !== word, words);
	}
	return leftover;
}

/** `words` are those behind the option, the next one last. */
function follow({ key, kind }: option, negated: boolean, words: string[]) {
	switch (kind.kind) {
		case "Listed":
			return;
		case "Switch":
			kind.set(!negated);
			return;
		case "Multiple":
			words.push(...(negated ? kind.negated_words : kind.words).toReversed());
			return;
		case "Values": {
			if (negated) {
				if (kind.unset === undefined)
					throw new Failure.Failure(`${key} can't be taken back`);
				kind.unset();
				return;
			}
			if (words.length < kind.names.length)
				throw new Failure.Failure(
					`Option '${key}' needs ${kind.names.join(" and ")}`,
				);
			const values = words.splice(words.length - kind.names.length);
			kind.set(...values.reverse());
		}
	}
}

// Help

const usage = [
	"",
	"Words that are no options are files, read in the order given.",
	"--no-NAME takes back --NAME, and -no-NAME takes back -NAME.",
	"--help shows this text, --help --expert shows every option.",
	"",
] as const;

/** The options up to a level, by category. The one for experts has more room. */
export function print_help(
	title: string,
	shown: level,
	options: readonly option[],
): string {
	const is_shown = (level: level): boolean => rank[level] <= rank[shown];
	const is_for_experts = shown !== "Normal";
	const lines: string[] = [title, ...usage];
	let count = usage.length;
	for (const [category, members] of by_category(options)) {
		const visible = members.filter(({ level }) => is_shown(level));
		if (visible.length === 0 || !is_shown(category.level ?? "Normal")) continue;
		lines.push(category.name);
		const rows = visible.map(({ key, kind, help }) => {
			const words = [key, ...(kind.kind === "Values" ? kind.names : [])];
			return [words.join(" "), help];
		});
		const width = Math.max(
			is_for_experts ? 18 : 15,
			...rows.map(([words]) => words.length),
		);
		for (const [words, help] of rows)
			lines.push(`  ${words.padEnd(width)}  ${help}`);
		count += visible.length;
		if (is_for_experts) lines.push("");
	}
	return `${lines.join("\n")}\n(${count} lines)\n`;
}

/** An option may stand in several categories. */
function by_category(
	options: readonly option[],
): readonly (readonly [category, readonly option[]])[] {
	const members = new Map<category, option[]>();
	for (const option of options)
		for (const category of option.categories)
			List_util.add_to_group(members, category, option);
	return [...members].sort(([a], [b]) => a.number - b.number);
}
