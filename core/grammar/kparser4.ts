/** Reads model text in the newer syntax: whole models, and what is typed in a run. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Ast from "./ast.ts";
import type * as Cst from "./cst.ts";
import * as Expression from "./expression.ts";
import * as Klexer4 from "./klexer4.ts";
import * as Reader from "./reader.ts";
import * as Site4 from "./site4.ts";
import * as Slips from "./slips.ts";
import * as Statement from "./statement.ts";
import * as Token from "./token.ts";

const syntax: Reader.syntax = {
	site: Site4.site,
	declared_site: Site4.declared_site,
	between_token_changes: Marks.separator,
	malformed_token_change:
		"Malformed token expression, I was expecting a_0 t_0, ... , a_n t_n " +
		"where t_i are tokens and a_i any algebraic formula",
	messages: new Map(),
	slips: Slips.of_newer,
	problem: Token.problem,
};

/**
 * Reads a whole model. After an error it goes on with the next line, to find the
 * others; the statements are those behind the last error.
 */
export const model: Cst.reader = (text, file) => {
	const reader = reader_of(text, file);
	const errors: ExceptionDefn.Syntax_Error[] = [];
	let statements: Cst.statement[] = [];
	while (!Reader.is_at_end(reader)) {
		Reader.begin_statement(reader);
		try {
			statements.push(...statement(reader));
		} catch (error) {
			if (!(error instanceof ExceptionDefn.Syntax_Error)) throw error;
			errors.push(error);
			statements = [];
			Reader.skip_line(reader, error);
		}
	}
	return { statements, errors };
};

function statement(reader: Reader.t): readonly Cst.statement[] {
	try {
		return Statement.statement(reader);
	} catch (error) {
		if (error instanceof ExceptionDefn.Syntax_Error) Reader.refuse_rest(reader);
		throw error;
	}
}

function reader_of(text: string, file: string): Reader.t {
	const lexer = Klexer4.make(text);
	return Reader.make(syntax, file, () => Klexer4.token(lexer));
}

/** The effects of an intervention that is typed while a simulation is paused. */
export const standalone_effect_list = (
	text: string,
): readonly Ast.modif_expr[] =>
	whole(text, Statement.effects, [before_effects]);

/** What stands before them in a model, for the advice about a mistake. */
const before_effects: Token.t = {
	kind: "mark",
	text: `${Marks.statement.intervention} ${Marks.intervention.do}`,
	line: 1,
	chr: -9,
};

/** The condition under which a simulation that goes on is to pause again. */
export const standalone_bool_expr = (
	text: string,
): Loc.annoted<Ast.bool_expr> => whole(text, Expression.condition);

function whole<T>(
	text: string,
	read: (reader: Reader.t) => T,
	behind: readonly Token.t[] = [],
): T {
	const reader = { ...reader_of(text, ""), behind };
	const result = read(reader);
	if (!Reader.is_at_end(reader)) Reader.expected(reader, "nothing more");
	return result;
}
