/**
 * What a run began with, as one model file: run again, it gives the same run.
 */
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import * as Configuration from "../terms/configuration.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Interventions from "../terms/interventions.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Counter from "./counter.ts";
import type * as Graph_state from "./graph_state.ts";

/** The observables are those of the model text, as plots name them. */
export const print_initial_inputs = (
	model: Model.t,
	initial_state: Model.initial_state,
	observables: readonly string[],
	conf: Configuration.t,
	uuid: number | undefined,
): string => {
	const run = Pp.option(
		uuid,
		(uuid) => `${Marks.line_comment} Run ${uuid}${Pp.line_break}`,
	);
	const init = initial_state.flatMap(([copies, rule]) =>
		statements(model, copies, rule),
	);
	return [
		run + Configuration.print(conf),
		Dezad_uzizovo.env_duvov(model, observables),
		init.map((line) => line + Pp.line_break).join(""),
	].join(Pp.line_break);
};

function statements(
	model: Model.t,
	copies: Loc.annoted<Primitives.alg_expr>,
	rule: Primitives.elementary_rule,
): readonly string[] {
	const agents = Dezad_uzizovo.created_agents(model, rule);
	const statement = (
		[quantity]: Loc.annoted<Primitives.alg_expr>,
		what: string,
	): string =>
		Pp.words(
			Marks.statement.initial,
			Dezad_uzizovo.alg_expr(model, quantity),
			what,
		);
	return [
		...(agents !== "" ? [statement(copies, agents)] : []),
		...rule.delta_tokens.map(([amount, token]) =>
			statement(
				is_one(copies) ? amount : Alg_expr.mult(copies, amount),
				Model.print_token(model, token),
			),
		),
	];
}

const is_one = ([copies]: Loc.annoted<Primitives.alg_expr>): boolean =>
	copies.kind === "Const" && Nbr.is_equal(copies.value, Nbr.one);

/** What the user has done at the present moment, as statements that do it again. */
export function print_modifications(
	{ counter, model }: Graph_state.t,
	modifications: readonly Interventions.modification[],
): string {
	if (modifications.length === 0) return "";
	const effects = Dezad_uzizovo.effects(model, modifications);
	return note(counter, counter.time, effects);
}

export function note(
	{ init_time, events }: Counter.t,
	time: number,
	effects: string,
): string {
	const text = Nbr.short_text(time, 15);
	// Alarms come at multiples of a time, which can't name one of a run from before 0.
	const moment =
		init_time < 0
			? `${Marks.state_alg_op.TIME_VAR} ${Marks.compare_op.GREATER} ${text}`
			: `${Marks.intervention.alarm} ${text}`;
	return (
		Pp.words(
			Marks.statement.intervention,
			moment,
			Marks.intervention.do,
			effects,
			Marks.line_comment,
			`after event ${events}`,
		) + Pp.line_break
	);
}
