/**
 * The last step from a model's text to its simulation: patterns are gathered, rules
 * become elementary ones, and whatever reads something is filed under it.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Random_state from "../dataStructures/random_state.ts";
import type * as Counter from "../simulation/counter.ts";
import type * as Data from "../simulation/data.ts";
import type * as Initial_state from "../simulation/initial_state.ts";
import * as Rule_interpreter from "../simulation/rule_interpreter.ts";
import * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_dag from "../site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Interventions from "../terms/interventions.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Compiled_effects from "./compiled_effects.ts";
import * as Compiled_rules from "./compiled_rules.ts";
import type * as LDuvov_compiler from "./lDuvov_compiler.ts";
import * as Scope from "./scope.ts";

export { compile_alg, compile_bool, rules_of_ast } from "./compiled_rules.ts";

// Interventions

function intervention(
	context: Compiled_rules.context,
	start_time: number,
	labelled: Compiled_effects.labelled,
	id: number,
	[
		{ alarm, condition, effect, repeat },
		range,
	]: Loc.annoted<LDuvov_compiler.intervention>,
): Interventions.perturbation {
	// Refuses an alarm of zero as well as a negative one, and blames the whole intervention by its
	// range.
	if (alarm !== undefined && Nbr.compare(alarm, Nbr.zero) <= 0)
		throw new ExceptionDefn.Malformed_Decl(
			"The time between two alarms has to be greater than 0",
			range,
		);
	// An alarm wakes an intervention by itself.
	const origin: Operator.rev_dep | undefined =
		alarm === undefined ? { kind: "MODIF", id } : undefined;
	// Without a condition an intervention is ready at once, except for an alarm that has no repeat
	// either: it waits until the time is greater than start_time. With a start at 0, the
	// comparison 0 > 0 is false at the first look and true at any later time.
	const compiled_condition = Compiled_rules.compile_bool(
		context,
		condition ??
			Loc.annot_with_dummy(
				alarm !== undefined && repeat === undefined
					? has_begun(start_time)
					: { kind: "True" },
			),
		origin,
	);
	const effects = Compiled_effects.effects_of_modifs(context, labelled, effect);
	// A missing repeat counts as false. needs_backtrack becomes true as soon as one of the effects
	// is of the listed kinds, whatever the others are.
	return {
		alarm,
		condition: compiled_condition,
		effect: effects,
		repeat: Compiled_rules.compile_bool(
			context,
			repeat ?? Loc.annot_with_dummy({ kind: "False" }),
		),
		needs_backtrack: effects.some(
			({ kind }) =>
				kind === "Iter_rule" || kind === "Update" || kind === "Stop",
		),
	};
}

/**
 * All interventions are looked at when a run starts. A single alarm is not to go
 * off then already.
 */
const has_begun = (start_time: number): LDuvov.bool_expr => ({
	kind: "Compare",
	op: "GREATER",
	left: Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
	right: Alg_expr.float(start_time),
});

// Initial states

export type initial_state = Initial_state.t;

/**
 * Turns each initial statement into a pair: how many copies, and a rule without a left side that
 * makes one copy. The order of the statements is kept, and the first quantity that depends on the
 * mixture throws.
 */
export function compile_inits(
	warn: Scope.warning,
	model: Model.t,
	init: readonly LDuvov_compiler.init_statement[],
): initial_state {
	const { signatures, counters_info } = model.domain;
	// These patterns are gathered in an environment of their own, since that of the model has been
	// finalized by the time compile gets here.
	const context: Compiled_rules.context = {
		warn,
		contact_map: model.contact_map,
		pre_env: Pattern_pre_env.empty(signatures, counters_info),
	};
	// Lets has_mix look through variables: a quantity that only names a variable is refused too if
	// the definition of that variable counts a pattern.
	const definition = (variable: number) =>
		Loc.value(NamedDecls.elt_val(model.algs, variable));
	return init.map(({ quantity, content }) => {
		const [, range] = quantity;
		if (
			Alg_expr.has_mix(
				Compiled_rules.compile_alg(context, quantity)[0],
				definition,
			)
		)
			throw new ExceptionDefn.Malformed_Decl(
				"An initial quantity can't depend on what the mixture holds",
				range,
			);
		const is_mixture = content.kind === "INIT_MIX";
		// For 100 copies of a mixture the rule creates one of them and the 100 stays outside. For
		// 100 of a token the rule itself carries the quantity in delta_tokens. The rate is zero in
		// both cases.
		const [rule] = Compiled_rules.rules_of_ast(context, 0, {
			mixture: [],
			created: is_mixture ? Loc.value(content.mixture) : [],
			delta_tokens: is_mixture
				? []
				: content.tokens.map(([token]) => [quantity, token]),
			rate: Alg_expr.const(Nbr.zero),
			unary_rate: undefined,
			edit_style: is_mixture,
		});
		// A token rule already holds its whole quantity, so it is applied once; using the quantity
		// here as well would turn 100 into 100 times 100.
		const copies: typeof quantity = is_mixture
			? quantity
			: Alg_expr.const(Nbr.one);
		return [Compiled_rules.compile_alg(context, copies), rule];
	});
}

/** The same with so many times as much of everything. */
export function rescaled(
	factor: number,
	initial_state: initial_state,
): initial_state {
	const times_factor = (quantity: Loc.annoted<Primitives.alg_expr>) =>
		Alg_expr.mult(quantity, Alg_expr.float(factor));
	return initial_state.map(([copies, rule]) => {
		// Only one side of the pair may be multiplied. With a factor of 2, 100 copies of a mixture
		// become 200 copies, but a token statement stays at one copy whose quantity goes from 100
		// to 200; scaling both would give 400.
		if (rule.delta_tokens.length === 0) return [times_factor(copies), rule];
		const delta_tokens = rule.delta_tokens.map(
			([quantity, token]) => [times_factor(quantity), token] as const,
		);
		return [copies, { ...rule, delta_tokens }];
	});
}

export type started = {
	readonly graph: Rule_interpreter.t;
	readonly state: State_interpreter.t;
	/** Whether an intervention has ended the run before it began. */
	readonly is_stopped: boolean;
};

/** A run at its first instant. */
export async function build_initial_state(
	{ pause, outputs }: Pick<settings, "pause" | "outputs">,
	{ model, initial_state }: Pick<compiled, "model" | "initial_state">,
	counter: Counter.t,
	random_state: Random_state.t,
	{ with_trace = false, with_delta_activities = false } = {},
): Promise<started> {
	// The graph and the state are made for the same model and counter, and initialize then fills
	// them together. They have to exist before the try, because the catch block hands both to
	// end_of_simulation.
	const graph = Rule_interpreter.empty(
		with_trace,
		random_state,
		model,
		counter,
	);
	const state = State_interpreter.empty(with_delta_activities, counter, model);
	try {
		const is_stopped = await State_interpreter.initialize(
			pause,
			outputs,
			graph,
			state,
			initial_state,
		);
		return { graph, state, is_stopped };
	} catch (error) {
		// Nobody else could give out what has been recorded.
		State_interpreter.end_of_simulation(outputs, graph, state);
		throw error;
	}
}

// Whole models

export type settings = {
	readonly outputs: Data.outputs;
	/** Lets other work go first. */
	readonly pause: () => Promise<void>;
	/**
	 * Handed on to Pattern_dag.finalize when the patterns are ordered.
	 */
	readonly sharing: Pattern.sharing_level;
	/** Whether to tell how mixtures with open bonds were completed. */
	readonly compile_mode_on: boolean;
	/** The time at which the run is going to start. */
	readonly start_time: number;
	/** In place of the initial state of the model. */
	readonly overwrite_init:
		| readonly LDuvov_compiler.init_statement[]
		| undefined;
	readonly rescale_init: number | undefined;
};

/**
 * With these defaults, logs and warnings are dropped, and pause only yields to work that is
 * already queued as a microtask.
 */
export const default_settings: settings = {
	outputs: () => {},
	pause: async () => {},
	sharing: "Compatible_patterns",
	compile_mode_on: false,
	start_time: 0,
	overwrite_init: undefined,
	rescale_init: undefined,
};

export type compiled = {
	readonly model: Model.t;
	/** Whether an intervention follows stories or species. */
	readonly has_tracking: boolean;
	readonly initial_state: initial_state;
};

/**
 * Compiles in a fixed order: variables, rules, interventions, observables, then the patterns that
 * they gathered, and last the initial state, which needs the finished model. Between the stages it
 * awaits pause, so that a long compilation can give way.
 */
export async function compile(
	settings: Partial<settings>,
	{ scope, tokens, model }: LDuvov_compiler.compiled,
): Promise<compiled> {
	// A setting that is given as undefined replaces its default here, so leave a key out to keep
	// the default. An empty overwrite_init is not undefined: it stands in for the statements of
	// the model and leaves the run with no initial state.
	const {
		outputs,
		pause,
		sharing,
		compile_mode_on,
		start_time,
		overwrite_init = model.init,
		rescale_init,
	} = { ...default_settings, ...settings };
	const log = (text: string) => outputs({ kind: "Log", text });
	const { contact_map, signatures, counters_info } = scope;
	// One context serves all the stages up to the ordering of the patterns, so that variables,
	// rules, interventions and observables share one pre_env.
	const context: Compiled_rules.context = {
		contact_map,
		pre_env: Pattern_pre_env.empty(signatures, counters_info),
		warn: Scope.once((range, message) =>
			outputs({ kind: "Warning", range, message }),
		),
		report: compile_mode_on ? log : undefined,
	};

	log("Compiling the variables");
	// The id of a variable is its place in model.variables. The lookup for tracked labels below
	// relies on this when it uses an id from algs.finder as an index into that list.
	const algs = NamedDecls.create(
		model.variables.map(([name, definition], id) => [
			name,
			Compiled_rules.compile_alg(context, definition, { kind: "ALG", id }),
		]),
	);
	// Starts from what the variables read; rules and interventions are added to the same object
	// below, so it has to exist before them.
	const dependencies = Alg_dependencies.setup_alg_vars_rev_dep(
		tokens,
		algs.decls,
	);
	await pause();

	log("Compiling the rules");
	const rules: Primitives.elementary_rule[] = [];
	// One written rule may give several elementary ones, or none. Written rules are numbered from
	// 1, while 0 is what compile_inits passes for its own rules. If the first rule gives three
	// elementary ones, they get the ids 0, 1 and 2, and the second is compiled with 3 as its
	// starting count.
	model.rules.forEach(({ rule: [rule] }, i) => {
		for (const one of Compiled_rules.rules_of_ast(
			context,
			i + 1,
			rule,
			rules.length,
		)) {
			// Has to be taken before the push: until then the length is the index that this rule
			// is about to get. Both of its rates are filed under that id.
			const reader: Operator.rev_dep = { kind: "RULE", id: rules.length };
			if (one.unary_rate !== undefined)
				Alg_dependencies.add_dep(dependencies, reader, one.unary_rate.rate);
			Alg_dependencies.add_dep(dependencies, reader, one.rate);
			rules.push(one);
		}
	});
	await pause();

	log("Compiling the interventions");
	// A label may also name a variable, but only one whose definition is directly a pattern count
	// gives a pattern; a sum of two counts gives none.
	const tracked = Compiled_effects.find_labelled(model.rules, (label) => {
		const id = algs.finder.get(label);
		const definition = id === undefined ? id : model.variables[id][1][0];
		return definition?.kind === "Pattern_count" ? [definition.mix] : [];
	});
	const interventions = model.perturbations.map((one, id) => {
		const compiled = intervention(context, start_time, tracked, id, one);
		// Follows the same split as the origin in intervention: without an alarm, the intervention
		// has to be found again through what its condition reads.
		if (compiled.alarm === undefined)
			Alg_dependencies.add_dep(
				dependencies,
				{ kind: "MODIF", id },
				compiled.condition,
			);
		return compiled;
	});
	await pause();

	log("Compiling the observables");
	// Without observables, or with none that progresses, the check below finds nothing and puts
	// the time in front. It needs the dependencies of the variables to be complete.
	const observables = model.observables.map((expr) =>
		Compiled_rules.compile_alg(context, expr),
	);
	// A plot always has something that moves on.
	if (
		!observables.some((expr) =>
			Alg_dependencies.has_progress_dep(false, dependencies, expr),
		)
	)
		observables.unshift(
			Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
		);
	await pause();

	log("Ordering the patterns");
	// Comes after everything that compiles expressions with this context, since a pattern added to
	// pre_env later would be absent from the finished env.
	const { env, statistics } = Pattern_dag.finalize(
		context.pre_env,
		sharing,
		contact_map,
	);
	log(
		`${statistics.sub_observables} patterns were added to find the others, in ${statistics.navigation_steps} steps`,
	);
	const compiled: Model.t = {
		filenames: model.filenames,
		domain: env,
		tokens,
		algs,
		observables,
		ast_rules: model.rules,
		rules,
		interventions,
		...dependencies,
		contact_map,
	};
	await pause();

	// Uses the algs and the domain of the model just built, which is why it can't be done along
	// with the variables.
	const initial_state = compile_inits(context.warn, compiled, overwrite_init);
	return {
		model: compiled,
		has_tracking: interventions.some(({ effect }) =>
			effect.some(({ kind }) => kind === "Cflow_on" || kind === "Species_on"),
		),
		initial_state:
			rescale_init === undefined
				? initial_state
				: rescaled(rescale_init, initial_state),
	};
}
