/**
 * What a run began with, as one model file: run again, it gives the same run.
 */
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Raw_mixture from "../site_graphs/raw_mixture.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import * as Decompiler from "../terms/decompiler.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import * as Model from "../terms/model.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Configuration from "./configuration.ts";
import type * as State_interpreter from "./state_interpreter.ts";

export const print_initial_inputs = (
	uuid: number | undefined,
	conf: Configuration.t,
	model: Model.t,
	initial_state: State_interpreter.initial_state,
): string => {
	const run = Pp.option(
		(uuid) => `${Marks.line_comment} Run ${uuid}${Pp.line_break}`,
		uuid,
	);
	const init = initial_state.flatMap(([copies, rule]) =>
		statements(model, copies, rule),
	);
	return [
		run + Configuration.print(conf),
		Dezad_uzizovo.env_duvov(false, model),
		init.map((line) => line + Pp.line_break).join(""),
	].join(Pp.line_break);
};

function statements(
	model: Model.t,
	copies: Primitives.alg_expr,
	rule: Primitives.elementary_rule,
): readonly string[] {
	const { domain, counters_info } = model;
	const { created } = Decompiler.ltolva_of_elementary_rule(domain, rule);
	const statement = (quantity: Primitives.alg_expr, what: string): string =>
		Pp.words(
			Marks.statement.initial,
			Dezad_uzizovo.alg_expr(false, model, quantity),
			what,
		);
	const agents = Raw_mixture.print(
		false,
		false,
		domain.signatures,
		counters_info,
		created,
	);
	return [
		...(created.length > 0 ? [statement(copies, agents)] : []),
		...rule.delta_tokens.map(([amount, token]) =>
			statement(
				Alg_expr.mult([copies, amount[1]], amount)[0],
				Model.print_token(model, token),
			),
		),
	];
}
