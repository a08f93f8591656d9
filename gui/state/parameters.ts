/** What a person chooses for the runs and the marks of a project. */
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../../core/dataStructures/nbr.ts";
import * as Storage from "./storage.ts";

export type t = {
	/** `undefined`: as the model says. */
	readonly plot_period: number | undefined;
	/** In model syntax; empty: as the model says. */
	readonly pause_condition: string;
	/** `undefined`: another one for each run, unless the model has one. */
	readonly seed: number | undefined;
	readonly store_trace: boolean;
	readonly show_dead_rules: boolean;
	readonly show_dead_agents: boolean;
	readonly show_non_weakly_reversible_transitions: boolean;
};

export const codec = JsonUtil.open_record<t>({
	plot_period: JsonUtil.option(JsonUtil.float),
	pause_condition: JsonUtil.string,
	seed: JsonUtil.option(JsonUtil.int),
	store_trace: JsonUtil.bool,
	show_dead_rules: JsonUtil.bool,
	show_dead_agents: JsonUtil.bool,
	show_non_weakly_reversible_transitions: JsonUtil.bool,
});

// Defaults for new projects

const plot_period = "tolvappPlotPeriod";
const pause_condition = "tolvappPauseCondition";
const seed = "tolvappDefaultSeed";
const switches = {
	store_trace: "tolvappStoreTrace",
	show_dead_rules: "tolvappShowDeadRules",
	show_dead_agents: "tolvappShowDeadAgents",
	show_non_weakly_reversible_transitions:
		"tolvappShowNonWeaklyReversibleTransitions",
};

/** Those that were stored last; what is missing or damaged is left to the model. */
export function stored(): t {
	const period = Storage.read_number(plot_period) ?? 0;
	const number = Storage.read_number(seed);
	const is_on = (key: string, is_on_at_first = false): boolean =>
		(Storage.read(key) ?? String(is_on_at_first)) === "true";
	return {
		plot_period: period > 0 ? period : undefined,
		pause_condition: Storage.read(pause_condition) ?? "",
		seed: Number.isSafeInteger(number) ? number : undefined,
		store_trace: is_on(switches.store_trace),
		show_dead_rules: is_on(switches.show_dead_rules, true),
		show_dead_agents: is_on(switches.show_dead_agents, true),
		show_non_weakly_reversible_transitions: is_on(
			switches.show_non_weakly_reversible_transitions,
		),
	};
}

export function store(parameters: t): void {
	const period = parameters.plot_period;
	Storage.write(
		plot_period,
		period === undefined ? undefined : Nbr.print(Nbr.F(period)),
	);
	Storage.write(pause_condition, parameters.pause_condition);
	Storage.write(seed, parameters.seed?.toString());
	for (const name of Object.keys(switches) as (keyof typeof switches)[])
		Storage.write(switches[name], String(parameters[name]));
}
