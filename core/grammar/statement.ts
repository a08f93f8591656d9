/** Reads the statements of a model, whichever syntax their sites are written in. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Alg_expr from "../terms/alg_expr.ts";
import type * as Configuration from "../terms/configuration.ts";
import type * as LDuvov from "../terms/lDuvov.ts";
import type * as Ast from "./ast.ts";
import * as Ast_mixture from "./ast_mixture.ts";
import type * as Cst from "./cst.ts";
import * as Expression from "./expression.ts";
import * as Mixture from "./mixture.ts";
import * as Reader from "./reader.ts";

/** `%obs:` both declares a variable and shows it. */
export const statement = (reader: Reader.t): readonly Cst.statement[] =>
	Reader.opened(reader, () => declaration_or_rule(reader));

/**
 * Every declaration opens with a mark of its own, and what has none is taken for a rule, so that
 * case must stay last. The result is a list because one statement can contribute to two lists of
 * the model.
 */
function declaration_or_rule(reader: Reader.t): readonly Cst.statement[] {
	const { statement } = Marks;
	if (Reader.accept(reader, statement.agent))
		return [{ list: "signatures", value: Mixture.signature(reader) }];
	if (Reader.accept(reader, statement.token))
		return [{ list: "tokens", value: Reader.name(reader, "a token") }];
	if (Reader.accept(reader, statement.variable))
		return [{ list: "variables", value: definition(reader) }];
	if (Reader.accept(reader, statement.plot))
		return [{ list: "observables", value: Expression.number(reader) }];
	if (Reader.accept(reader, statement.observable)) {
		const value = definition(reader);
		// The observable only refers to the variable by name, so the expression is stored once,
		// under "variables". The reference takes the place of the name.
		const [id, range] = value[0];
		return [
			{ list: "variables", value },
			{ list: "observables", value: [{ kind: "Alg_var", id }, range] },
		];
	}
	if (Reader.accept(reader, statement.initial))
		return [{ list: "init", value: initial_state(reader) }];
	if (Reader.accept(reader, statement.parameter))
		return [{ list: "configurations", value: configuration(reader) }];
	// Only looked at, not taken: intervention() steps over the mark itself, so that its range can
	// begin there.
	if (Reader.sees_mark(reader, statement.intervention))
		return [{ list: "perturbations", value: intervention(reader) }];
	return [{ list: "rules", value: labelled_rule(reader) }];
}

/**
 * Accepts the name in quotes or bare. $UPDATE reads its variable through this as well, so both
 * spellings work in either place.
 */
const variable = (reader: Reader.t): Loc.annoted<string> =>
	Reader.take(reader, "label") ?? Reader.name(reader, "a variable");

function definition(reader: Reader.t): Ast.parsing_compil["variables"][number] {
	// Read outside of Reader.within, because the message for the rest of the definition quotes
	// this name.
	const name = variable(reader);
	return Reader.within(
		reader,
		`Illegal definition of variable '${name[0]}'`,
		() => [name, value(reader)],
	);
}

/** One that is missing is not the label of the next rule. */
function value(reader: Reader.t): Loc.annoted<Ast.alg_expr> {
	// With `%var: 'k'` on one line and `'r' A() -> B()` on the next, 'r' would pass for the value
	// of 'k', and the error would turn up only later. All four conditions are needed: a label on
	// the line of the token before it, or one without an agent behind it, is still read as a
	// variable.
	const [{ line, kind }, agent] = [0, 1].map((n) => Reader.next(reader, n));
	if (
		kind === "label" &&
		line > Reader.next(reader, -1).line &&
		line === agent.line &&
		is_agent(reader, 1)
	)
		Reader.expected(reader, "an expression");
	return Expression.number(reader);
}

function initial_state(reader: Reader.t): Ast.init_statement {
	const quantity = Expression.number(reader);
	// Agents have to be told from tokens by looking ahead, since both begin with a name.
	if (is_agent(reader)) {
		const mixture = Mixture.annotated(reader);
		return { quantity, content: { kind: "INIT_MIX", mixture } };
	}
	// The first name is compulsory and gets its own message. More tokens may follow with the same
	// quantity, as in `%init: 10 a b`, until a name turns out to be an agent's.
	const tokens = [Reader.name(reader, "agents or a token")];
	while (Reader.sees(reader, "name") && !is_agent(reader))
		tokens.push(Reader.name(reader, "a token"));
	return { quantity, content: { kind: "INIT_TOK", tokens } };
}

/** A name alone is a token's. */
const is_agent = (reader: Reader.t, ahead = 0): boolean =>
	Reader.sees(reader, "name", ahead)
		? Reader.sees_mark(reader, Marks.sites[0], ahead + 1)
		: Reader.sees_mark(reader, Marks.agent.absent, ahead);

/**
 * Takes the name of the setting and at least one value. Further strings are added as long as they
 * follow, without a separator.
 */
function configuration(reader: Reader.t): Configuration.declaration {
	const string = (what: string) =>
		Reader.take(reader, "string") ?? Reader.expected(reader, what);
	const name = string('the name of a setting, as in "seed"');
	const values = [string('a value, as in "1"')];
	while (Reader.sees(reader, "string")) values.push(string("a value"));
	return [name, values];
}

// Rules

function labelled_rule(reader: Reader.t): Ast.labelled_rule {
	const label = Reader.take(reader, "label");
	// A rule need not begin with agents: its left side may consist of tokens only, or be empty so
	// that the arrow comes first.
	const begins =
		Mixture.begins(reader) ||
		[Marks.rule.tokens, Marks.rule.arrow, Marks.rule.two_way].some((mark) =>
			Reader.sees_mark(reader, mark),
		);
	// A label directly followed by '@' passes too, and gives a rule that changes nothing. Without
	// a label, a lone '@' is refused.
	if (!begins && !(label && Reader.sees_mark(reader, Marks.rule.rate)))
		Reader.expected(
			reader,
			label ? "a rule" : "a rule, or a declaration such as '%agent:'",
		);
	// Comes after the label, so the range of the rule covers the changes and the rates but not the
	// label.
	const start = reader.at;
	const rule = rule_with_rates(reader);
	return { label, rule: [rule, Reader.range_from(reader, start)] };
}

function rule_with_rates(reader: Reader.t): Ast.rule {
	const { rewrite, bidirectional } = changes(reader, true);
	if (!Reader.sees_mark(reader, Marks.rule.rate)) {
		const rates = "'@' and the rate";
		// If no arrow has been read, one could still have come here, so the message offers it next
		// to the rate.
		const what = rewrite.kind === "Edit" ? `'->', or ${rates}` : rates;
		// A syntax may bring its own wording. The general message is built only if it has none.
		const { missing_rate = Reader.expectation(reader, what) } = reader.syntax;
		Reader.refuse(reader, missing_rate);
	}
	return Reader.opened(reader, () => {
		Reader.expect(reader, Marks.rule.rate);
		const [k_def, k_un] = rate(reader);
		// The arrow decides how many rates there are: '<->' demands a comma and a second one,
		// while '->' and rules without an arrow refuse the comma.
		if (bidirectional)
			Reader.expect(
				reader,
				Marks.separator,
				"',' and the rate of the way back",
			);
		else if (Reader.sees_mark(reader, Marks.separator))
			Reader.expected(reader, "no second rate: only rules with '<->' have one");
		// Destructuring the empty list leaves both rates of the way back undefined.
		const [k_op, k_op_un] = bidirectional ? rate(reader) : [];
		return { rewrite, bidirectional, k_def, k_un, k_op, k_op_un };
	});
}

/**
 * For rules that an effect applies. How often they apply is given by `times` in the effect, so no
 * rate is read and k_def is the constant 0.
 */
const without_rates = (rewrite: Ast.rewrite): Ast.rule => ({
	rewrite,
	bidirectional: false,
	k_def: Alg_expr.int(0),
	k_un: undefined,
	k_op: undefined,
	k_op_un: undefined,
});

/** What a rule does, in either notation. */
function changes(
	reader: Reader.t,
	may_be_two_way: boolean,
): { readonly rewrite: Ast.rewrite; readonly bidirectional: boolean } {
	const [lhs, rm_token] = side(reader);
	// If two ways are not allowed, '<->' is not even tried. It stays unread, and the left side
	// alone is returned as an edit.
	const bidirectional =
		may_be_two_way && Reader.accept(reader, Marks.rule.two_way);
	if (!bidirectional && !Reader.accept(reader, Marks.rule.arrow)) {
		// Without an arrow there is just one side, so its tokens are the changes themselves. With
		// an arrow, those on the left are removed and those on the right added.
		const rewrite = { kind: "Edit", mix: lhs, delta_token: rm_token } as const;
		return { rewrite, bidirectional };
	}
	const [rhs, add_token] = side(reader);
	const rewrite = { kind: "Arrow", lhs, rm_token, rhs, add_token } as const;
	return { rewrite, bidirectional };
}

function side(
	reader: Reader.t,
): readonly [Ast.mixture, readonly Ast.token_change[]] {
	// A side may lack agents, tokens or both, and then yields empty lists instead of an error.
	const mixture = Mixture.begins(reader) ? Mixture.mixture(reader) : [];
	const tokens: Ast.token_change[] = [];
	if (!Reader.accept(reader, Marks.rule.tokens)) return [mixture, tokens];
	const { between_token_changes, malformed_token_change } = reader.syntax;
	// After the bar at least one token has to follow. What separates several of them depends on
	// the syntax, so the mark comes from the reader.
	do tokens.push(token_change(reader));
	while (Reader.accept(reader, between_token_changes));
	// What the other syntax has between them.
	if (
		Reader.sees_mark(reader, Marks.separator) ||
		Reader.sees_mark(reader, Marks.older.between_token_changes)
	)
		Reader.refuse(reader, malformed_token_change);
	return [mixture, tokens];
}

function token_change(reader: Reader.t): Ast.token_change {
	const amount = Expression.number(reader);
	const token =
		Reader.take(reader, "name") ??
		Reader.refuse(reader, reader.syntax.malformed_token_change);
	return [amount, token];
}

/**
 * The rate in braces is optional, and so is the distance inside them. Without braces the second
 * part is undefined. The first rate goes through value(), so a label opening the next rule is not
 * mistaken for a missing rate.
 */
function rate(
	reader: Reader.t,
): readonly [Ast.rate, LDuvov.unary_rate<Ast.rate> | undefined] {
	const [open, close] = Marks.unary_rate;
	const binary = value(reader);
	if (!Reader.accept(reader, open)) return [binary, undefined];
	const rate = Expression.number(reader);
	const max_distance = Reader.accept(reader, Marks.rule.distance)
		? Expression.number(reader)
		: undefined;
	Reader.expect(reader, close);
	return [binary, { rate, max_distance }];
}

// Interventions

function intervention(reader: Reader.t): Loc.annoted<Ast.perturbation> {
	const {
		alarm: alarm_word,
		do: do_word,
		repeat: repeat_word,
	} = Marks.intervention;
	// `start` gets the position before the increment, so the range includes the mark that the
	// caller has seen but not taken.
	const start = reader.at++;
	// Only a literal number will do for the alarm, not an expression.
	const alarm = Reader.accept(reader, alarm_word)
		? (Reader.number(reader) ??
			Reader.expected(reader, "the time from one alarm to the next"))
		: undefined;
	const { set, until } = Marks.older;
	// The condition may be left out. An effect is checked for as well, so if the word before it is
	// missing, the next expect reports that, and the '$' is not read as a faulty condition.
	const condition =
		Reader.sees_mark(reader, do_word) ||
		Reader.sees_mark(reader, set) ||
		begins_effect(reader)
			? undefined
			: Expression.condition(reader);
	if (!Reader.accept(reader, set)) Reader.expect(reader, do_word);
	const effect = effects(reader);
	// One of the two endings may follow, not both. `until` says when to stop and `repeat` when to
	// go on, so `until [T] > 10` is kept as the repeat condition NOT ([T] > 10).
	const repeat = Reader.accept(reader, repeat_word)
		? Expression.condition(reader)
		: Reader.accept(reader, until)
			? opposite(Expression.condition(reader))
			: undefined;
	return [
		{ alarm, condition, effect, repeat },
		Reader.range_from(reader, start),
	];
}

const opposite = (
	operand: Loc.annoted<Ast.bool_expr>,
): Loc.annoted<Ast.bool_expr> =>
	Loc.copy_annot(operand, { kind: "Unary_bool", op: "NOT", operand });

/**
 * Accepts any '$' word, known or not. An unknown one thus gets as far as effect(), where
 * set_token() reports it.
 */
const begins_effect = (reader: Reader.t): boolean =>
	Reader.next(reader).text.startsWith("$");

/** At least one effect; a name that no agent has begins the setting of a token. */
export function effects(reader: Reader.t): readonly Ast.modif_expr[] {
	const effects: Ast.modif_expr[] = [];
	do {
		effects.push(Reader.opened(reader, () => effect(reader)));
		// The result is ignored because the mark is optional between effects and after the last
		// one.
		Reader.accept(reader, Marks.end_of_effect);
	} while (
		begins_effect(reader) ||
		(Reader.sees(reader, "name") && !is_agent(reader))
	);
	return effects;
}

function effect(reader: Reader.t): Ast.modif_expr {
	const { effect } = Marks;
	if (Reader.accept(reader, effect.add))
		return apply_to_mixture(reader, "Create");
	if (Reader.accept(reader, effect.remove))
		return apply_to_mixture(reader, "Erase");
	if (Reader.accept(reader, effect.apply)) {
		const times = Expression.number(reader);
		// Taken after the count, so the range covers only the rule that is applied.
		const start = reader.at;
		// Passing false rules out '<->'. A rate is not read here either, so an '@' would be left
		// over for whatever reads next.
		const rule = without_rates(changes(reader, false).rewrite);
		return {
			kind: "APPLY",
			times,
			rule: [rule, Reader.range_from(reader, start)],
		};
	}
	// Properties are evaluated in the order they are written, and each call moves the reader on.
	// Swapping `variable` and `value` would therefore change the syntax; the same holds for the
	// other effects below.
	if (Reader.accept(reader, effect.update))
		return {
			kind: "UPDATE",
			variable: variable(reader),
			value: Expression.number(reader),
		};
	if (Reader.accept(reader, effect.plot_entry)) return { kind: "PLOTENTRY" };
	if (Reader.accept(reader, effect.snapshot))
		return {
			kind: "SNAPSHOT",
			file: optional_text(reader),
			raw: Reader.accept(reader, Marks.constant.true),
		};
	if (Reader.accept(reader, effect.stop))
		return { kind: "STOP", file: optional_text(reader) };
	// Both marks give the same effect. Without a target the list for `file` is empty.
	if (
		Reader.accept(reader, effect.print) ||
		Reader.accept(reader, effect.print_to_file)
	)
		return {
			kind: "PRINT",
			text: text(reader),
			file: Reader.accept(reader, Marks.to_file) ? text(reader) : [],
		};
	if (Reader.accept(reader, effect.track)) return track(reader);
	if (Reader.accept(reader, effect.flux_map)) return flux_map(reader);
	if (Reader.accept(reader, effect.species)) {
		const mixture = Mixture.annotated(reader);
		const on = on_or_off(reader);
		// The mark before the file name is optional here, but the name is not.
		Reader.accept(reader, Marks.to_file);
		return { kind: "SPECIES_OF", on, file: text(reader), mixture };
	}
	// No '$' word has matched, so this is the setting of a token or a mistake, and set_token()
	// tells them apart.
	return set_token(reader);
}

function apply_to_mixture(
	reader: Reader.t,
	mod: Ast.agent_mod,
): Ast.modif_expr {
	// `$ADD 10 A()` becomes a rule applied 10 times, whose only content is A() marked with
	// "Create". Adding and erasing differ in this mark alone.
	const times = Expression.number(reader);
	const [mixture, range] = Mixture.annotated(reader);
	const rewrite = {
		kind: "Edit",
		mix: Ast_mixture.marked(mod, mixture),
		delta_token: [],
	} as const;
	return { kind: "APPLY", times, rule: [without_rates(rewrite), range] };
}

/** A rule that adds what the token lacks of its new value, applied once. */
function set_token(reader: Reader.t): Ast.modif_expr {
	const token = Reader.take(reader, "name");
	if (!token) return Reader.expected(reader, "an effect such as '$ADD'");
	const [id, place] = token;
	if (!Reader.accept_joined(reader, Marks.set_token))
		Reader.refuse(
			reader,
			"Malformed intervention instruction, I was expecting 'ID <- alg_expression'",
		);
	const start = reader.at;
	const value = Expression.number(reader);
	const range = Reader.range_from(reader, start);
	// The change is the new value minus the present amount. With `a <- 5`, 2 are added if there
	// are 3, and the change is -2 if there are 7.
	const missing: Ast.alg_expr = {
		kind: "Binary",
		op: "MINUS",
		left: value,
		right: [{ kind: "Token_value", id }, place],
	};
	// One change of one token: the amount with the range of the written value, then the token with
	// its own place.
	const delta_token = [[[missing, range], token]] as const;
	const rewrite = { kind: "Edit", mix: [], delta_token } as const;
	return {
		kind: "APPLY",
		times: Alg_expr.int(1),
		rule: [without_rates(rewrite), range],
	};
}

function track(reader: Reader.t): Ast.modif_expr {
	const label = Reader.take(reader, "label");
	// A label selects a rule by name. Without one, agents have to follow, and both forms end with
	// the switch.
	if (label) return { kind: "CFLOWLABEL", label, on: on_or_off(reader) };
	if (!Mixture.begins(reader))
		Reader.expected(reader, "the label of a rule, or agents");
	const mixture = Mixture.annotated(reader);
	return { kind: "CFLOW", mixture, on: on_or_off(reader) };
}

const din_kinds = Marks.meanings(Marks.din_kind);

function flux_map(reader: Reader.t): Ast.modif_expr {
	const file = text(reader);
	const written = Reader.take(reader, "string");
	const on = on_or_off(reader);
	// The kind may be left out: switching on then means "RELATIVE", and switching off needs no
	// kind at all.
	if (!written)
		return on
			? { kind: "DIN", din_kind: "RELATIVE", file }
			: { kind: "DINOFF", file };
	const din_kind = din_kinds.get(written[0]);
	// An unknown kind and a known one followed by '[false]' both end in the error below, placed at
	// the kind.
	if (din_kind && on) return { kind: "DIN", din_kind, file };
	throw new ExceptionDefn.Syntax_Error("Incorrect DIN expression", written[1]);
}

/**
 * Returns false only if '[false]' was really there. Leaving the switch out is an error and does
 * not mean off.
 */
function on_or_off(reader: Reader.t): boolean {
	const on = Reader.accept(reader, Marks.constant.true);
	if (!on) Reader.expect(reader, Marks.constant.false, "'[true]' or '[false]'");
	return on;
}

// Texts

const optional_text = (reader: Reader.t): Ast.print_expr =>
	Reader.sees(reader, "string") ||
	Reader.sees_mark(reader, Marks.in_expression[0])
		? text(reader)
		: [];

/** A string, or several pieces in parentheses. */
function text(reader: Reader.t): Ast.print_expr {
	const [open, close] = Marks.in_expression;
	const string = Reader.take(reader, "string");
	// A single string needs no parentheses and still gives a list, so callers handle one form
	// only.
	if (string) return [{ kind: "Text_piece", text: string }];
	Reader.expect(reader, open, `a text, as in "name" or ("name" . [E])`);
	const pieces: Ast.print_expr[number][] = [];
	// At least one piece is required, so `()` fails in the expression reader. Whatever is not a
	// string is read as an expression, which lets strings and numbers mix as in `("name" . [E])`.
	do {
		const text = Reader.take(reader, "string");
		pieces.push(
			text
				? { kind: "Text_piece", text }
				: { kind: "Expr_piece", expr: Expression.number(reader) },
		);
	} while (Reader.accept(reader, Marks.between_pieces));
	Reader.expect(reader, close, `'${Marks.between_pieces}' or '${close}'`);
	return pieces;
}
