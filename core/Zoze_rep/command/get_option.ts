/** What the static analyser can be told in a terminal. */
import type * as Public_data from "../../api/public_data.ts";
import * as Common_args from "../../cli/common_args.ts";
import * as Superarg from "../../cli/superarg.ts";
import * as Values from "../../cli/values.ts";
import * as Version from "../../cli/version.ts";
import type * as Host from "../../dataStructures/host.ts";
import type * as Json from "../../dataStructures/json.ts";
import type * as Ast from "../../grammar/ast.ts";
import * as Settings from "../reachability_analysis/settings.ts";
import type * as Witnesses from "../symmetries/witnesses.ts";

/**
 * Each of these heads one group in `options`. The numbers run from 0 to 8 in the order in which
 * the groups stand there; a new group needs a heading of its own.
 */
const actions = { name: "Actions", number: 0 };
const syntax = { name: "Syntax", number: 1 };
const output = { name: "Output", number: 2 };
const reachability = { name: "Reachability analysis", number: 3 };
const traces = { name: "Trace analysis", number: 4 };
const contact_map = { name: "Contact map", number: 5 };
const influence_map = { name: "Influence map", number: 6 };
const flow = { name: "Flow of information", number: 7 };
const debug = { name: "Debugging information", number: 8 };

/**
 * Another format also needs an ending and a way to be printed in graph_file.ts, and a word in
 * `formats`. The compiler asks for the ending, but not for the word. "gephi" is the one whose
 * files end differently: in .gexf.
 */
export type format = "html" | "dot" | "gephi" | "dim";

/**
 * The two words added here are those for which `settings` gives no log. They differ on the screen:
 * "low" shows the report there, "mute" doesn't.
 */
type level = "mute" | "low" | Settings.level;

/**
 * All choices of one run. Most members can be changed, because `defaults` fills the record first
 * and the options then work on it in place; the rest of the command only reads it.
 */
export type t = {
	// What is computed
	contact_map: boolean;
	/**
	 * The graph for the user, unlike `influences`, which makes the analyser write what it knows to
	 * the log.
	 */
	influence_map: boolean;
	/** What never happens, and what always holds. */
	reachability: boolean;
	/**
	 * The option for it is called --compute-separating-transitions.
	 */
	steps_without_return: boolean;
	potential_cycles: boolean;
	local_traces: boolean;
	ode_flow: boolean;
	/**
	 * `dump` writes it only if steps are logged too, so it needs at least the level "medium"
	 * there.
	 */
	stochastic_flow: boolean;
	symmetries: boolean;

	syntax_version: Ast.syntax_version;
	/**
	 * It also goes into the search for symmetric sites, so it can change which sites are told as
	 * alike.
	 */
	rate_convention: Witnesses.rate_convention;

	// Where it goes
	/** What can be said in words; `undefined` for the screen. */
	report_file: string | undefined;
	/**
	 * If it is `undefined`, `analyse` leaves the directory as it was when the files were created.
	 */
	directory: string | undefined;
	/** `undefined` for what the ending of each name says. */
	format: format | undefined;
	/** Nothing is asked: existing files are overwritten. */
	batch: boolean;
	/**
	 * The ending may be left out, as `Graph_file.place` sees to it. If no format is asked for,
	 * "contact" is written as html and "contact.dot" as dot.
	 */
	contact_map_file: string;
	/**
	 * Empty means that nothing is put before the name; "maps" makes "maps/contact" of "contact".
	 */
	contact_map_directory: string;
	influence_map_file: string;
	influence_map_directory: string;
	flow_file: string;
	local_traces_directory: string;
	/** `undefined` for the screen. */
	log_directory: string | undefined;

	// How it is computed
	/** How much is told of the analysis. */
	level: level;
	/**
	 * `Settings.t` can't be changed, so the mapped type takes `readonly` off its members for the
	 * options to set them. The member itself stays `readonly`: the options hold on to this very
	 * object, and another in its place would miss what they set. Its `log` doesn't matter, as
	 * `settings` puts its own over it.
	 */
	readonly domains: { -readonly [name in keyof Settings.t]: Settings.t[name] };
	/**
	 * The symmetric sites are looked for with this accuracy too, not only the contact map.
	 */
	contact_map_accuracy: Public_data.accuracy_level;
	/**
	 * It also decides how exact the influences are that `dump` writes.
	 */
	influence_map_accuracy: Public_data.accuracy_level;
	/**
	 * The legend of the traces depends on it: only with it are dashed arrows explained.
	 */
	use_macrotransitions: boolean;
	show_rule_names: boolean;

	// What the analyser knows itself
	names: boolean;
	model: boolean;
	quarks: boolean;
	influences: boolean;
	/**
	 * One line for each call of `find`, in seconds with three decimals, written to the log and so
	 * to the screen if there is no log directory.
	 */
	print_efficiency: boolean;
};

/**
 * A function and not a constant, as the record is changed later: each call must give a new one.
 * `domains` is copied for the same reason, or an option would change `Settings.whole` for
 * everyone. The help in `options` repeats many of these values in brackets, so both must be
 * changed together.
 */
export const defaults = (): t => ({
	contact_map: true,
	influence_map: true,
	reachability: true,
	steps_without_return: false,
	potential_cycles: true,
	local_traces: false,
	ode_flow: false,
	stochastic_flow: false,
	symmetries: false,

	syntax_version: "V4",
	rate_convention: 0,

	report_file: undefined,
	directory: undefined,
	format: undefined,
	batch: false,
	contact_map_file: "contact",
	contact_map_directory: "",
	influence_map_file: "influence",
	influence_map_directory: "",
	flow_file: "flow",
	local_traces_directory: "traces",
	log_directory: undefined,

	level: "low",
	domains: { ...Settings.whole },
	contact_map_accuracy: "medium",
	influence_map_accuracy: "medium",
	use_macrotransitions: false,
	show_rule_names: true,

	names: false,
	model: false,
	quarks: false,
	influences: false,
	print_efficiency: false,
});

/** The steps of the analysis are written if the user wants to see them. */
export const settings = (
	{ level, domains }: t,
	write: Json.sink,
): Settings.t => ({
	...domains,
	log:
		level === "mute" || level === "low"
			? undefined
			: { level, write: (line) => write(`${line}\n`) },
});

// Words

const formats = new Map<string, format>([
	["html", "html"],
	["dot", "dot"],
	["gephi", "gephi"],
	["gexf", "gephi"],
	["dim", "dim"],
]);

const syntax_versions = new Map<string, Ast.syntax_version>([
	["3", "V3"],
	["v3", "V3"],
	["4", "V4"],
	["v4", "V4"],
]);

/**
 * Several words may mean one level: "none" is "mute" and "complete" is "full". From "medium" on,
 * `settings` makes a log of the steps.
 */
const levels = new Map<string, level>([
	["mute", "mute"],
	["none", "mute"],
	["low", "low"],
	["medium", "medium"],
	["high", "high"],
	["full", "full"],
	["complete", "full"],
]);

const accuracies = new Map<string, Public_data.accuracy_level>([
	["low", "low"],
	["medium", "medium"],
	["high", "high"],
	["full", "full"],
	["complete", "full"],
]);

const contact_maps = new Map<string, Settings.t["contact_map"]>([
	["static", "static"],
	["dynamic", "dynamic"],
]);

/**
 * Without `as const` each entry would be a list of strings and not a pair, and the `Map` wouldn't
 * accept it. All spellings lead to one of three values: "nr" and "non_relational" both give
 * "non-rel".
 */
const counters = new Map<string, Settings.t["counters"]>([
	["mi", "mi"],
	...["non-rel", "non_rel", "non-relational", "non_relational", "nr"].map(
		(word) => [word, "non-rel"] as const,
	),
	...["oct", "octagon", "octo"].map((word) => [word, "oct"] as const),
]);

/**
 * Words come as text but the convention is a number, so "1" becomes 1 here.
 */
const rate_conventions = new Map<string, Witnesses.rate_convention>([
	["0", 0],
	["1", 1],
	["2", 2],
]);

// Options

/** The members that may have such a value. */
type names_of<value> = {
	/**
	 * It asks whether the member can take any such value, not whether its own values are of that
	 * type. So `names_of<string>` has `report_file`, which may be a string or `undefined`, but not
	 * `syntax_version`: the other way round, "V4" would pass as a string and any text could be put
	 * there. Names that don't fit become `never` and vanish from the union.
	 */
	[name in keyof t]: value extends t[name] ? name : never;
}[keyof t];

/**
 * Nothing is read from the command line here: this only ties each option to a member of `args`.
 * The caller must look at that same record afterwards, not at a copy.
 */
export function options(
	terminal: Pick<Host.t, "print">,
	common: Common_args.t,
	args: t,
): readonly Superarg.option[] {
	const { domains } = args;
	// The type of `name` lets the compiler refuse a member that isn't on or off, such as
	// `flag("format")`.
	const flag = (name: names_of<boolean>) =>
		Values.flag(Values.member(args, name));
	// Only these three domains are switched on or off; `contact_map` and `counters` are choices
	// between kinds and have their own entries below.
	const domain = (name: "views" | "double_bonds" | "sites_across_bonds") =>
		Values.flag(Values.member(domains, name));
	const text = (what: string, name: names_of<string>) =>
		Values.text(what, Values.member(args, name));
	// Both maps take the same words and give the same message, so they can't drift apart.
	const accuracy = (name: names_of<Public_data.accuracy_level>) =>
		Values.choice(
			"LEVEL",
			Values.member(args, name),
			accuracies,
			"Unrecognized accuracy (low, medium or high): ",
		);
	// Each group is a heading and its options: the name, how its value is read, the help and, for
	// some, "Expert". The brackets at the end of a help text tell what holds without the option
	// and are written by hand. For -format they say html although the default is `undefined`,
	// because `Graph_file.place` falls back on it when the name has no ending that it knows.
	return Superarg.table(
		[
			actions,
			[
				"--compute-reachability-analysis",
				flag("reachability"),
				"What never happens, and what always holds (on)",
			],
			[
				"--compute-potential-cycles",
				flag("potential_cycles"),
				"Which chains of agents can grow without end (on)",
			],
			[
				"--compute-contact-map",
				flag("contact_map"),
				"What can bind to what (on)",
			],
			[
				"--compute-influence-map",
				flag("influence_map"),
				"Which rules help or hinder each other (on)",
			],
			[
				"--compute-separating-transitions",
				flag("steps_without_return"),
				"Steps from which nothing leads back",
			],
			[
				"--compute-local-traces",
				flag("local_traces"),
				"What becomes of the agents of each type, as graphs",
			],
			[
				"--compute-ODE-flow-of-information",
				flag("ode_flow"),
				"Which sites have a say in what becomes of which others",
			],
			[
				"--compute-stochastic-flow-of-information",
				flag("stochastic_flow"),
				"Which sites of an agent the rules use together",
			],
			[
				"--compute-symmetries",
				flag("symmetries"),
				"Sites that nothing tells apart",
			],
		],
		[
			syntax,
			[
				"-syntax",
				Values.choice(
					"VERSION",
					Values.member(args, "syntax_version"),
					syntax_versions,
					"Unrecognized syntax (V3 or V4): ",
				),
				"V3 for models in the older syntax (V4)",
			],
			[
				"--rate-convention",
				Values.choice(
					"NUMBER",
					Values.member(args, "rate_convention"),
					rate_conventions,
					"Unrecognized convention for rates (0, 1 or 2): ",
				),
				"By how many ways to look the same rates are divided: 0 none, 1 those of what is tested, 2 those of the rule (0)",
				"Expert",
			],
		],
		[
			output,
			[
				"-o",
				text("FILE", "report_file"),
				"All that is told in words, as text or .json (the screen)",
			],
			["-d", text("DIRECTORY", "directory"), "Where all files go"],
			[
				"-format",
				Values.choice(
					"FORMAT",
					Values.member(args, "format"),
					formats,
					"Unrecognized format (html, dot, gephi or dim): ",
				),
				"Of graphs: html for a browser; dot, gephi or dim for other programs (html)",
			],
			[
				"-mode",
				Values.choice(
					"MODE",
					Values.member(args, "batch"),
					new Map([["batch", true]]),
					"Unrecognized mode (batch): ",
				),
				"batch: ask nothing and overwrite files",
			],
			Common_args.show_version(terminal, Version.version_zoze_full_name),
		],
		[
			reachability,
			[
				"--views-domain",
				domain("views"),
				"How the sites of one agent depend on each other (on)",
				"Expert",
			],
			[
				"--double-bonds-domain",
				domain("double_bonds"),
				"Whether two bonds lead to one agent or to two (on)",
				"Expert",
			],
			[
				"--sites-across-bonds-domain",
				domain("sites_across_bonds"),
				"enable the analysis of the relation among the states of sites in connected agents (on)",
				"Expert",
			],
			[
				"--contact-map-domain",
				Values.choice(
					"KIND",
					Values.member(domains, "contact_map"),
					contact_maps,
					"Unrecognized kind of contact map (static or dynamic): ",
				),
				"static: any bond that is written somewhere; dynamic: only those that can form (dynamic)",
				"Expert",
			],
			[
				"--counters-domain",
				Values.choice(
					"KIND",
					Values.member(domains, "counters"),
					counters,
					"Unrecognized way to follow counters (mi, non-rel or oct): ",
				),
				"mi: equations between counters; non-rel: a range for each; oct: also sums and differences (mi)",
				"Expert",
			],
		],
		[
			traces,
			[
				"--output-local-traces-directory",
				text("DIRECTORY", "local_traces_directory"),
				"Where the graphs go (traces)",
			],
			[
				"--use-macrotransitions-in-local-traces",
				flag("use_macrotransitions"),
				"Leave out sites that a step neither needs nor disturbs",
			],
			[
				"--show-rule-names-in-local-traces",
				flag("show_rule_names"),
				"Write the rule beside each step (on)",
				"Expert",
			],
		],
		[
			contact_map,
			[
				"--output-contact-map",
				text("FILE", "contact_map_file"),
				"A .html, .dot, .gexf or .dim file (contact.html)",
			],
			[
				"--output-contact-map-directory",
				text("DIRECTORY", "contact_map_directory"),
				"Where it goes",
				"Expert",
			],
			[
				"--contact-map-accuracy-level",
				accuracy("contact_map_accuracy"),
				"low: all that the model writes; medium: only what can happen (medium)",
			],
		],
		[
			influence_map,
			[
				"--output-influence-map",
				text("FILE", "influence_map_file"),
				"A .html, .dot, .gexf or .dim file (influence.html)",
			],
			[
				"--output-influence-map-directory",
				text("DIRECTORY", "influence_map_directory"),
				"Where it goes",
				"Expert",
			],
			[
				"--influence-map-accuracy-level",
				accuracy("influence_map_accuracy"),
				"low, medium or high: the higher, the less is there that can't happen (medium)",
			],
		],
		[
			flow,
			[
				"--output-flow-of-information",
				text("FILE", "flow_file"),
				"A .html, .dot, .gexf or .dim file (flow.html)",
			],
		],
		[
			debug,
			[
				"--verbosity-level",
				Values.choice(
					"LEVEL",
					Values.member(args, "level"),
					levels,
					"Unrecognized level (Mute, Low, Medium, High or Full): ",
				),
				"Mute: No information displayed; Low: Show analysis result only; Medium: Also show which rules are applied; High: Also show which rules are put in the working list; Full: dump debugging information (Low)",
				"Expert",
			],
			[
				"--dump-names",
				flag("names"),
				"The names that the analysis has numbered",
				"Expert",
			],
			[
				"--dump-model",
				flag("model"),
				"The model as the analysis sees it",
				"Expert",
			],
			[
				"--dump-quarks",
				flag("quarks"),
				"What rules and variables test, and what rules change",
				"Expert",
			],
			[
				"--dump-influences",
				flag("influences"),
				"What influences what, and through which agents",
				"Expert",
			],
			[
				"--print-efficiency",
				flag("print_efficiency"),
				"How long each step has taken",
				"Expert",
			],
			[
				"--output-log-directory",
				text("DIRECTORY", "log_directory"),
				"Where log.txt goes, with all of this (the screen)",
				"Expert",
			],
			Common_args.show_backtrace(common),
		],
	);
}
