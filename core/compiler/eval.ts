/**
 * The last step from a model's text to its simulation: patterns are gathered, rules
 * become elementary ones, and whatever reads something is filed under it.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as NamedDecls from "../dataStructures/namedDecls.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Pattern_dag from "../site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../site_graphs/pattern_pre_env.ts";
import * as Alg_dependencies from "../terms/alg_dependencies.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import type * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Compiled_interventions from "./compiled_interventions.ts";
import * as Compiled_rules from "./compiled_rules.ts";
import type * as LDuvov_compiler from "./lDuvov_compiler.ts";
import * as Mistakes from "./mistakes.ts";
import * as Scope from "./scope.ts";

export type settings = {
	readonly outputs?: Scope.outputs;
	/** Lets other work go first. */
	readonly pause?: () => Promise<void>;
	readonly sharing?: Pattern.sharing_level;
	/** Whether to tell how mixtures with open bonds were completed. */
	readonly compile_mode_on?: boolean;
	/** The time at which the run is going to start. */
	readonly start_time?: number;
	/** In place of the initial state of the model. */
	readonly overwrite_init?:
		| readonly LDuvov_compiler.init_statement[]
		| undefined;
	/**
	 * A factor for the initial quantities, such as 2 for twice as much of everything.
	 */
	readonly rescale_init?: number | undefined;
};

export type compiled = {
	readonly model: Model.t;
	/** Whether an intervention follows stories or species. */
	readonly has_tracking: boolean;
	/**
	 * Kept outside the model: each entry pairs a number of copies with a rule that creates the
	 * content.
	 */
	readonly initial_state: Model.initial_state;
};

/**
 * One such object goes through all the steps, so the patterns of variables, rules, interventions
 * and observables gather in a single `pre_env`.
 */
type context = Compiled_rules.context & { readonly mistakes: Mistakes.t };

/**
 * The order of the steps matters: each relies on what the ones before it left in `context` and
 * `dependencies`. `pause` is awaited between steps and after each batch of rules, so a long
 * compilation doesn't block its caller throughout.
 */
export async function compile(
	{
		outputs = () => {},
		pause = async () => {},
		sharing = "Compatible_patterns",
		compile_mode_on = false,
		start_time = 0,
		overwrite_init,
		rescale_init,
	}: settings,
	{ scope, tokens, model, mistakes }: LDuvov_compiler.compiled,
): Promise<compiled> {
	const log = (text: string) => outputs({ kind: "Log", text });
	const { contact_map, signatures, counters_info } = scope;
	const context: context = {
		mistakes,
		contact_map,
		pre_env: Pattern_pre_env.empty(signatures, counters_info),
		warn: Scope.once(Scope.reported(outputs)),
		report: compile_mode_on ? log : undefined,
	};

	log("Compiling the variables");
	// The variables come first because the table of dependencies is built from them; rules and
	// interventions then add themselves as readers to that same table.
	const algs = compile_variables(context, model.variables);
	const dependencies = Alg_dependencies.setup_alg_vars_rev_dep(
		tokens,
		algs.decls,
	);
	await pause();

	log("Compiling the rules");
	const rules = await compile_rules(context, dependencies, model.rules, pause);

	log("Compiling the interventions");
	const interventions = compile_interventions(
		context,
		dependencies,
		model,
		start_time,
	);
	await pause();

	log("Compiling the observables");
	// Copied into a new array, since the time may have to be put in front of it below.
	const observables = [
		...Mistakes.each(mistakes, model.observables, (expr) =>
			Compiled_rules.compile_alg(context, expr),
		),
	];
	// Compiled even if another state takes its place, because `replaced` keeps the entries with
	// bonds and mistakes in them still have to be told.
	const own_state = compile_inits(context, algs, model.init);
	const initial_state =
		overwrite_init === undefined
			? own_state
			: replaced(own_state, compile_inits(context, algs, overwrite_init));
	// The steps above note mistakes and go on, with 0 in place of a wrong variable. This has to
	// stand before the ordering of the patterns, so that no model is finished from such partial
	// results.
	Mistakes.refuse(mistakes, model.filenames);
	// A plot always has something that moves on.
	if (
		!observables.some((expr) =>
			Alg_dependencies.has_progress_dep(dependencies, false, expr),
		)
	)
		observables.unshift(
			Loc.annot_with_dummy({ kind: "State", op: "TIME_VAR" }),
		);
	await pause();

	log("Ordering the patterns");
	// Has to follow the last step that adds patterns to `pre_env`: a pattern compiled later would
	// be missing from the domain.
	const { env, statistics } = Pattern_dag.finalize(
		context.pre_env,
		sharing,
		contact_map,
	);
	log(
		`${statistics.sub_observables} patterns were added to find the others, in ${statistics.navigation_steps} steps`,
	);
	// `ast_rules` are the rules before they are split and `rules` the elementary ones, so an index
	// into one list is no index into the other.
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

	// Rescaling comes last, so that the factor also reaches a state given by `overwrite_init`.
	return {
		model: compiled,
		has_tracking: interventions.some(({ effect }) =>
			effect.some(({ kind }) => kind === "Cflow_on" || kind === "Species_on"),
		),
		initial_state: rescaled(initial_state, rescale_init),
	};
}

/**
 * A definition that fails becomes 0 instead of being left out: other expressions refer to
 * variables by their position, and a gap would shift the ids of all that follow.
 */
const compile_variables = (
	context: context,
	variables: LDuvov_compiler.model["variables"],
): Model.t["algs"] =>
	NamedDecls.create(
		variables.map(([name, definition], id) => [
			name,
			Mistakes.attempt<Loc.annoted<Primitives.alg_expr>>(
				context.mistakes,
				definition,
				() =>
					Compiled_rules.compile_alg(context, definition, { kind: "ALG", id }),
				Alg_expr.int(0),
			),
		]),
	);

/** Others wait for so many: some tens of milliseconds. */
const rules_at_once = 200;

/** Notes in `dependencies` what their rates read, as do the interventions below. */
async function compile_rules(
	context: context,
	dependencies: Alg_dependencies.growing,
	written: LDuvov_compiler.model["rules"],
	pause: () => Promise<void>,
): Promise<readonly Primitives.elementary_rule[]> {
	const rules: Primitives.elementary_rule[] = [];
	const compile_rule = (rule: LDuvov.rule, number: number): void => {
		// The present length is handed over as the id that the first of the resulting rules will
		// have.
		for (const one of Compiled_rules.rules_of_ast(
			context,
			number,
			rule,
			rules.length,
		)) {
			// The id is the index that `one` is about to take, so it has to be read before the
			// push. If five rules are in the list and a written rule gives two, they get the ids 5
			// and 6.
			const reader: Operator.rev_dep = { kind: "RULE", id: rules.length };
			if (one.unary_rate !== undefined)
				Alg_dependencies.add_dep(dependencies, reader, one.unary_rate.rate);
			Alg_dependencies.add_dep(dependencies, reader, one.rate);
			rules.push(one);
		}
	};
	// With 450 rules the batches hold 200, 200 and 50, with a pause after each.
	for (let done = 0; done < written.length; done += rules_at_once) {
		const next = written.slice(done, done + rules_at_once);
		// The number counts from 1 over the whole model and not within the batch: the first rule
		// of the second batch gets 200 + 0 + 1 = 201.
		Mistakes.each(context.mistakes, next, ({ rule: [rule] }, i) =>
			compile_rule(rule, done + i + 1),
		);
		await pause();
	}
	return rules;
}

function compile_interventions(
	context: context,
	dependencies: Alg_dependencies.growing,
	{ rules, variables, perturbations }: LDuvov_compiler.model,
	start_time: number,
): Model.t["interventions"] {
	const counted = new Map(
		variables.map(([[name], [definition]]) => [name, definition]),
	);
	// Besides rules, a label can name a variable, but only one that is defined as a bare pattern
	// count. A larger expression, such as twice a count, yields no mixture to follow.
	const tracked = Compiled_interventions.find_labelled(rules, (label) => {
		const definition = counted.get(label);
		return definition?.kind === "Pattern_count" ? [definition.mix] : [];
	});
	return Mistakes.each(context.mistakes, perturbations, (one, id) => {
		const compiled = Compiled_interventions.compile(
			context,
			start_time,
			tracked,
			id,
			one,
		);
		// With an alarm, the intervention isn't filed under what its condition reads, so a change
		// of those values doesn't lead to it through `dependencies`.
		if (compiled.alarm === undefined)
			Alg_dependencies.add_dep(
				dependencies,
				{ kind: "MODIF", id },
				compiled.condition,
			);
		return compiled;
	});
}

// Initial states

export function compile_inits(
	{ mistakes, ...known }: context,
	algs: Model.t["algs"],
	init: readonly LDuvov_compiler.init_statement[],
): Model.initial_state {
	const { signatures, counters_info } = known.pre_env;
	// Its patterns are only looked for once, and never in a run.
	const context: Compiled_rules.context = {
		...known,
		pre_env: Pattern_pre_env.empty(signatures, counters_info),
		report: undefined,
	};
	// Lets the test below look through variables: a quantity 'k' is refused as well if the
	// definition of k counts a pattern.
	const definition = (variable: number) =>
		Loc.value(NamedDecls.elt_val(algs, variable));
	return Mistakes.each(mistakes, init, ({ quantity, content }) => {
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
		// The content is put as a rule that tests nothing and has rate zero, so initial states
		// share the form of elementary rules. Its number 0 is taken by no rule of the model, as
		// those start at 1.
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
		// The quantity is used in one place only. For a mixture, 100 becomes 100 copies of the
		// rule; for tokens it is already the change within the rule, which is then applied once.
		const copies: typeof quantity = is_mixture
			? quantity
			: Alg_expr.const(Nbr.one);
		return [Compiled_rules.compile_alg(context, copies), rule];
	});
}

/**
 * The second state in the place of the first, whose bonds stay, in no copies: what a
 * model can bind is known from all that it has.
 */
export const replaced = (
	initial_state: Model.initial_state,
	other: Model.initial_state,
): Model.initial_state => [
	...initial_state
		.filter(([, { inserted }]) =>
			inserted.some(({ kind }) => kind === "Linked"),
		)
		.map(([, rule]): Model.initial_state[number] => [Alg_expr.int(0), rule]),
	...other,
];

/** The same with so many times as much of everything, if there is a factor. */
export function rescaled(
	initial_state: Model.initial_state,
	factor: number | undefined,
): Model.initial_state {
	if (factor === undefined) return initial_state;
	const times_factor = (quantity: Loc.annoted<Primitives.alg_expr>) =>
		Alg_expr.mult(quantity, Alg_expr.float(factor));
	return initial_state.map(([copies, rule]) => {
		// Scales whichever place holds the quantity. With factor 2, 100 copies of a mixture become
		// 200, while a token rule stays at one copy and its change goes from 100 to 200. Scaling
		// both would give four times the tokens.
		if (rule.delta_tokens.length === 0) return [times_factor(copies), rule];
		const delta_tokens = rule.delta_tokens.map(
			([quantity, token]) => [times_factor(quantity), token] as const,
		);
		return [copies, { ...rule, delta_tokens }];
	});
}
