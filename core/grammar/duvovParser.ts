/** Reads models in the older syntax. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Cst from "./cst.ts";
import * as DuvovLexer from "./duvovLexer.ts";
import * as Reader from "./reader.ts";
import * as Site3 from "./site3.ts";
import * as Slips from "./slips.ts";
import * as Statement from "./statement.ts";
import * as Token from "./token.ts";

const { statement, effect, rule } = Marks;

const malformed_effect = (mark: string): readonly [string, string] => [
	mark,
	`Malformed perturbation instruction, I was expecting '${mark} alg_expression duvov_expression'`,
];

const syntax: Reader.syntax = {
	site: Site3.site,
	declared_site: Site3.declared_site,
	between_token_changes: Marks.older.between_token_changes,
	malformed_token_change:
		"Malformed token expression, I was expecting a_0 t_0 + ... + a_n t_n, " +
		"where t_i are tokens and a_i any algebraic formula",
	missing_rate: "missing rule rate",
	messages: new Map([
		[
			statement.agent,
			"Malformed agent signature, I was expecting something of the form '%agent: A(x,y~u~v,z)'",
		],
		[statement.initial, "Malformed initial condition"],
		[
			statement.plot,
			"Malformed plot instruction, an algebraic expression is expected",
		],
		malformed_effect(effect.add),
		malformed_effect(effect.remove),
		[rule.rate, "rule rate expected"],
	]),
	slips: Slips.of_older,
	problem,
};

/**
 * Describes what is wrong with a single token, or gives undefined when it can stand. The kinds
 * that this syntax words in its own way are handled here, and the others go on to Token.problem.
 */
function problem(token: Token.t): string | undefined {
	const { kind, text } = token;
	// The name in a message is the first run of word characters, without the marks around it; a
	// token with no such character gives an empty name.
	const name = /\w+/.exec(text)?.[0] ?? "";
	switch (kind) {
		case "unknown_directive":
			return `Instruction "${name}" not recognized`;
		case "unknown_intervention":
			return `Perturbation effect "${name}" not recognized`;
		case "unknown_primitive":
			return `Symbol "${name}" is not defined`;
		case "unknown_character":
			return `invalid use of character ${text}`;
		case "integer":
			// Only whole numbers that fit in 32 signed bits pass, because `| 0` wraps the others:
			// 2147483647 stays as it is, while 2147483648 becomes -2147483648 and no longer equals
			// itself.
			return (Number(text) | 0) === Number(text)
				? undefined
				: `${text} is a incorrect integer`;
		default:
			return Token.problem(token);
	}
}

/** Each line is a statement. The first error ends the reading. */
export const model: Cst.reader = (text, file) => {
	const lexer = DuvovLexer.make(text);
	const statements: Cst.statement[] = [];
	const errors: ExceptionDefn.Syntax_Error[] = [];
	try {
		// The token at the end of a line doesn't move the lexer, so it is begin_line that steps
		// over the line break. Statements of earlier lines are kept when a later one throws.
		while (DuvovLexer.begin_line(lexer)) statements.push(...line(lexer, file));
	} catch (error) {
		// Anything but a syntax error is a failure of the program and not of the model, so it goes
		// on to the caller.
		if (!(error instanceof ExceptionDefn.Syntax_Error)) throw error;
		errors.push(error);
	}
	const warnings = lexer.unclosed && [
		new ExceptionDefn.Syntax_Error(
			"The closing quote is missing: the rest of the file belongs to this text",
			Token.range(lexer.unclosed, file),
		),
	];
	const is_complete = errors.length === 0;
	return { statements, errors, warnings, is_complete };
};

function line(lexer: DuvovLexer.t, file: string): readonly Cst.statement[] {
	const reader = Reader.make(syntax, file, () => DuvovLexer.token(lexer));
	reader.construct = "Syntax error";
	try {
		const statements = Statement.statement(reader);
		// A statement may be complete while tokens are left in its line; without this check they
		// would be read as the start of another statement.
		if (!Reader.is_at_end(reader)) Reader.expected(reader, "a new line");
		return statements;
	} catch (error) {
		// The hint is added only if the line ended too early and the next one begins with neither
		// % nor a quote. goes_on moves the lexer, so it is asked last, and nothing may be read
		// after it.
		if (
			!(error instanceof ExceptionDefn.Syntax_Error) ||
			!Reader.is_at_end(reader) ||
			!DuvovLexer.goes_on(lexer)
		)
			throw error;
		throw new ExceptionDefn.Syntax_Error(
			`${error.message}. A line that goes on in the next one ends with a \\`,
			error.range,
		);
	}
}
