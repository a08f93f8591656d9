/** What is told to people who work with files: graphs, and lists of all that is known. */
import type * as Public_data from "../../api/public_data.ts";
import type * as Json from "../../dataStructures/json.ts";
import type * as Graph_loggers_sig from "../../logging/graph_loggers_sig.ts";

export type titled_graph = {
	/** Like `A(x, y)`. */
	readonly title: string;
	/** The title in characters that every file name may have, without an extension. */
	readonly file_name: string;
	readonly graph: Graph_loggers_sig.graph;
};

export type settings_of_traces = {
	/** Leaves out sites that a step neither needs nor disturbs, so that far fewer steps remain. */
	readonly use_macrotransitions: boolean;
	readonly show_rule_names: boolean;
};

/** Each of a list's lines ends with a line feed. */
export type t = {
	/**
	 * What becomes of the agents of each type, through each group of sites that rules use
	 * together. `warn` gets a sentence for each graph that would be too large to look at.
	 */
	readonly local_traces: (
		settings: settings_of_traces,
		warn: (sentence: string) => void,
	) => readonly titled_graph[];
	/** Which sites of an agent the rules use together. */
	readonly stochastic_flow: (sink: Json.sink) => void;
	/** Which sites have a say in what becomes of which others. */
	readonly ode_flow: () => Graph_loggers_sig.graph;
	/** The names that the analysis has numbered, and what may be bound to what. */
	readonly names: (sink: Json.sink) => void;
	/** The rules, variables and mixtures as the analysis sees them. */
	readonly model: (sink: Json.sink) => void;
	/** What each rule and variable tests, and what rules change. */
	readonly quarks: (sink: Json.sink) => void;
	/** What influences what, and through which agents. */
	readonly influences: (
		accuracy: Public_data.accuracy_level,
		sink: Json.sink,
	) => void;
};
