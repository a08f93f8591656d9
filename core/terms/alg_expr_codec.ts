/** Expressions as JSON: every operation is a list that its name leads. */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Operator from "../dataStructures/operator.ts";
import * as Tree from "../dataStructures/tree.ts";
import * as Alg_expr from "./alg_expr.ts";

/**
 * Writes expressions and conditions as nested JSON lists and reads them back. Writing folds from
 * the leaves up and pairs each finished operand with its range before the node above takes it in.
 * Reading goes down first, opening one list at a time into a head and its operands, and then puts
 * the nodes together on the way up. The JSON does not say whether a part is a number or a
 * condition, so the two codecs tell the reader what the outermost node is, and each opened head
 * settles it for its operands.
 */
const tag = {
	Alg_var: "VAR",
	Pattern_count: "MIX",
	Token_value: "TOKEN",
	If: "IF",
	Token_derivative: "D_TOKEN",
	Pattern_derivative: "D_MIX",
} as const;

/** How the parts of an expression are written that are no expressions. */
type codecs<mix, id> = {
	readonly mix: JsonUtil.codec<mix>;
	readonly id: JsonUtil.codec<id>;
	readonly range: JsonUtil.codec<Loc.t>;
};

/** The form of numbers. The range's codec is for those of the operands. */
export const codec = <mix, id>(
	mix: JsonUtil.codec<mix>,
	id: JsonUtil.codec<id>,
	range: JsonUtil.codec<Loc.t> = Loc.compact(),
): JsonUtil.codec<Alg_expr.t<mix, id>> => ({
	to_json: (expr) => write({ mix, id, range }, expr),
	of_json: (json) =>
		read({ mix, id, range }, json, false) as Alg_expr.t<mix, id>,
});

/** The form of conditions. */
export const bool_codec = <mix, id>(
	mix: JsonUtil.codec<mix>,
	id: JsonUtil.codec<id>,
	range: JsonUtil.codec<Loc.t> = Loc.compact(),
): JsonUtil.codec<Alg_expr.bool<mix, id>> => ({
	to_json: (expr) => write({ mix, id, range }, expr),
	of_json: (json) =>
		read({ mix, id, range }, json, true) as Alg_expr.bool<mix, id>,
});

function write<mix, id>(
	codecs: codecs<mix, id>,
	expr: Alg_expr.either<mix, id>,
): Json.t {
	// Operands are written together with their range. The outermost node has only a dummy range,
	// which the final [0] drops, so whoever calls the codec keeps the place of the whole
	// expression.
	const place = Loc.annoted(JsonUtil.json, codecs.range);
	return Alg_expr.fold<mix, id, Loc.annoted<Json.t>>(
		Loc.annot_with_dummy(expr) as Alg_expr.annoted_either<mix, id>,
		([node, range], operands) => [
			write_node(codecs, node, operands.map(place.to_json)),
			range,
		],
	)[0];
}

function write_node<mix, id>(
	{ mix, id }: codecs<mix, id>,
	node: Alg_expr.either<mix, id>,
	operands: readonly Json.t[],
): Json.t {
	switch (node.kind) {
		case "Binary":
			return [Operator.bin_alg_op_codec.to_json(node.op), ...operands];
		case "Unary":
			return [Operator.un_alg_op_codec.to_json(node.op), ...operands];
		case "State":
			return Operator.state_alg_op_codec.to_json(node.op);
		case "Const":
			return Nbr.codec.to_json(node.value);
		case "Alg_var":
		case "Token_value":
		case "Token_derivative":
			// The name comes last, after the operand if there is one: a variable gives ["VAR",
			// id], a derivative by a token ["D_TOKEN", operand, id]. The reader relies on these
			// lengths as well as on the tags.
			return [tag[node.kind], ...operands, id.to_json(node.id)];
		case "Pattern_count":
		case "Pattern_derivative":
			return [tag[node.kind], ...operands, mix.to_json(node.mix)];
		case "If":
			return [tag.If, ...operands];
		case "True":
		case "False":
			return node.kind === "True";
		case "Binary_bool":
			return [Operator.bin_bool_op_codec.to_json(node.op), ...operands];
		case "Unary_bool":
			return [Operator.un_bool_op_codec.to_json(node.op), ...operands];
		case "Compare":
			return [Operator.compare_op_codec.to_json(node.op), ...operands];
	}
}

type unread = {
	readonly json: Json.t;
	readonly range: Loc.t;
	readonly is_condition: boolean;
	/**
	 * Missing until the node is opened; the step that joins the operands needs it.
	 */
	head?: Alg_expr.head;
};

function read<mix, id>(
	codecs: codecs<mix, id>,
	json: Json.t,
	is_condition: boolean,
): Alg_expr.either<mix, id> {
	const place = Loc.annoted(JsonUtil.json, codecs.range);
	return Tree.bottom_up<unread, Alg_expr.annoted_either<mix, id>>(
		{ json, range: Loc.dummy, is_condition },
		(node) => {
			const [head, numbers, conditions] = node.is_condition
				? read_condition_head(node.json)
				: read_number_head(codecs, node.json);
			// Kept on the node because the joining step below gets the same object and does not
			// look at the JSON again.
			node.head = head;
			const operand = (is_condition: boolean) => (annoted: Json.t) => {
				const [json, range] = place.of_json(annoted);
				return { json, range, is_condition };
			};
			// Conditions go first because complete takes operands by position, which for an If
			// means condition, yes, no. In the other forms at least one of the two lists is empty.
			return [...conditions.map(operand(true)), ...numbers.map(operand(false))];
		},
		({ head, range }, operands) =>
			[
				Alg_expr.complete(head as Alg_expr.head, operands),
				range,
			] as Alg_expr.annoted_either<mix, id>,
	)[0];
}

/** What a node does, and which parts of it are numbers and which conditions. */
type opened = readonly [
	head: Alg_expr.head,
	numbers: readonly Json.t[],
	conditions: readonly Json.t[],
];

function read_number_head<mix, id>(
	{ mix, id }: codecs<mix, id>,
	json: Json.t,
): opened {
	// A leaf is a whole node already; with no operands, complete hands it back as it is.
	const leaf = (leaf: Alg_expr.t<mix, id>): opened => [leaf, [], []];
	// Text that reads as a number is a constant and is left to the next test; other text is taken
	// for the name of a state.
	if (typeof json === "string" && Nbr.of_text(json) === undefined)
		return leaf({
			kind: "State",
			op: Operator.state_alg_op_codec.of_json(json),
		});
	if (!Json.is_list(json))
		return leaf({ kind: "Const", value: Nbr.codec.of_json(json) });
	const [name, first, second, third] = json;
	if (json.length === 2) {
		if (name === tag.Alg_var)
			return leaf({ kind: "Alg_var", id: id.of_json(first) });
		if (name === tag.Token_value)
			return leaf({ kind: "Token_value", id: id.of_json(first) });
		if (name === tag.Pattern_count)
			return leaf({ kind: "Pattern_count", mix: mix.of_json(first) });
		// A name that is no tag goes to the codec of the operators, so the tags have to be tested
		// before this.
		const op = Operator.un_alg_op_codec.of_json(name);
		return [{ kind: "Unary", op }, [first], []];
	}
	if (json.length === 3) {
		if (name === tag.Token_derivative)
			return [
				{ kind: "Token_derivative", id: id.of_json(second) },
				[first],
				[],
			];
		if (name === tag.Pattern_derivative)
			return [
				{ kind: "Pattern_derivative", mix: mix.of_json(second) },
				[first],
				[],
			];
		const op = Operator.bin_alg_op_codec.of_json(name);
		return [{ kind: "Binary", op }, [first, second], []];
	}
	// The condition is written first but returned in the last place of the tuple, which is how
	// read knows to open it as a condition.
	if (json.length === 4 && name === tag.If)
		return [{ kind: "If" }, [second, third], [first]];
	// Reached by lists of fewer than two or more than four items, and by lists of four that "IF"
	// does not lead.
	return Json.refuse("Incorrect algebraic expression", json);
}

function read_condition_head(json: Json.t): opened {
	if (typeof json === "boolean")
		return [{ kind: json ? "True" : "False" }, [], []];
	if (Json.is_list(json)) {
		const [op, ...operands] = json;
		if (operands.length === 1 && is_one_of(Marks.un_bool_op, op))
			return [{ kind: "Unary_bool", op }, [], operands];
		if (operands.length === 2 && is_one_of(Marks.bin_bool_op, op))
			return [{ kind: "Binary_bool", op }, [], operands];
		// A comparison has as many operands as a binary condition; only the operator shows that
		// they are numbers.
		if (operands.length === 2 && is_one_of(Marks.compare_op, op))
			return [{ kind: "Compare", op }, operands, []];
	}
	return Json.refuse("Incorrect boolean expression", json);
}

/**
 * Own keys only: a name such as "toString", which objects inherit, does not pass for an operator.
 */
const is_one_of = (operators: object, name: Json.t): name is string =>
	typeof name === "string" && Object.hasOwn(operators, name);
