/**
 * The JSON form of a model as it was written. Ranges name their file by its place
 * in the list that leads the document.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Alg_expr_codec from "../terms/alg_expr_codec.ts";
import * as Interventions from "../terms/interventions.ts";
import * as LDuvov from "../terms/lDuvov.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Ast from "./ast.ts";

const incorrect = "Incorrect AST";

/**
 * Loc.document supplies the range codec and model_codec builds the whole tree around it. The same
 * codec is passed down as a parameter to everything that holds a place, so that each place is read
 * and written against one list of files.
 */
export const codec: JsonUtil.codec<Ast.parsing_compil> = Loc.document((range) =>
	model_codec(range),
);

/**
 * Builds the shared codecs once and hands them down. Expressions and conditions need the mixture
 * codec because they can contain patterns, and both use plain strings for the names in them.
 */
function model_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.parsing_compil> {
	// Pairs a value with its place in the text. It closes over the range given to model_codec, so
	// a codec wrapped here cannot end up with another list of files.
	const at = <T>(codec: JsonUtil.codec<T>) => Loc.annoted(codec, range);
	const name = at(JsonUtil.string);
	const mixture = mixture_codec(range);
	const expr = at(Alg_expr_codec.codec(mixture, JsonUtil.string, range));
	const condition = at(
		Alg_expr_codec.bool_codec(mixture, JsonUtil.string, range),
	);
	// One codec serves the list of rules and the rule inside an APPLY effect, so a change to the
	// form of a rule shows in both places.
	const rule = at(rule_codec(mixture, expr, name));
	// Labelled rules and initial statements are stored under the keys "first" and "second", not
	// under their field names. Those renamings are part of the format: without them, documents
	// that were already written would no longer be found to have the fields.
	return JsonUtil.record<Ast.parsing_compil>(incorrect, {
		filenames: Loc.filenames,
		signatures: JsonUtil.list(agent_codec(counter_sig_codec(range), range)),
		tokens: JsonUtil.list(name),
		variables: JsonUtil.list(JsonUtil.pair(name, expr)),
		rules: JsonUtil.list(
			JsonUtil.record<Ast.labelled_rule>(
				incorrect_rule,
				{ label: JsonUtil.option(name), rule },
				{ label: "first", rule: "second" },
			),
		),
		observables: JsonUtil.list(expr),
		init: JsonUtil.list(
			JsonUtil.record<Ast.init_statement>(
				invalid_initial_state,
				{ quantity: expr, content: initial_content(at(mixture), name) },
				{ quantity: "first", content: "second" },
			),
		),
		perturbations: JsonUtil.list(
			at(
				perturbation_codec(
					modif_codec({ at, mixture, name, expr, rule }),
					condition,
				),
			),
		),
		configurations: JsonUtil.list(JsonUtil.pair(name, JsonUtil.list(name))),
	});
}

const invalid_initial_state = "Invalid initial state";

/**
 * An initial statement sets up either a mixture or a list of tokens. The list has an error message
 * of its own, so a failure inside it is told apart from an unknown kind of content.
 */
const initial_content = (
	mixture: JsonUtil.codec<Loc.annoted<Ast.mixture>>,
	name: JsonUtil.codec<Loc.annoted<string>>,
) =>
	JsonUtil.variant<Ast.init_statement["content"]>(invalid_initial_state, {
		INIT_MIX: ["mixture", { mixture }],
		INIT_TOK: [
			"token",
			{
				tokens: JsonUtil.list(
					name,
					JsonUtil.exn_msg_cant_import_from_json("INIT_TOK"),
				),
			},
		],
	});

// Agents

const counter_test: JsonUtil.codec<Ast.counter_test> = {
	// CVAR and CEQ share the word "eq", and only the type of the value keeps them apart: a test
	// against the variable n becomes test "eq" with val "n", a test against 3 becomes test "eq"
	// with val 3.
	to_json: (test) => {
		const [word, value] =
			test.kind === "CVAR"
				? ["eq", test.name]
				: [counter_test_words[test.kind], test.value];
		return Json.object([
			["test", word],
			["val", value],
		]);
	},
	// Exactly two members are accepted, so an object with an additional one is refused. A string
	// value fits only "eq"; "gte" with a string matches neither the first check nor the loop and
	// reaches the refusal.
	of_json: (json) => {
		if (Json.is_object(json) && json.names.length === 2) {
			const word = Json.member(json, "test");
			const value = Json.member(json, "val");
			if (word === "eq" && typeof value === "string")
				return { kind: "CVAR", name: value };
			// A word and a number must both fit. "lte" with 4 passes over CEQ and CGTE and gives a
			// CLTE with value 4.
			for (const kind of ["CEQ", "CGTE", "CLTE"] as const)
				if (word === counter_test_words[kind] && typeof value === "number")
					return { kind, value };
		}
		return Json.refuse("Incorrect counter test", json);
	},
};

/**
 * CVAR has no entry, as it borrows the word of CEQ. The table is looked up only when a test is
 * converted, which is why it can stand below the codec that uses it.
 */
const counter_test_words = { CEQ: "eq", CGTE: "gte", CLTE: "lte" } as const;

const not_a_counter = "Not an AST counter";

/**
 * The test is optional but the change is a plain number, so a counter that is only tested carries
 * a change of 0.
 */
const counter_codec = (range: JsonUtil.codec<Loc.t>) =>
	JsonUtil.record<Ast.counter>(not_a_counter, {
		counter_name: Loc.annoted(JsonUtil.string, range),
		counter_test: JsonUtil.option(Loc.annoted(counter_test, range)),
		counter_delta: Loc.annoted(JsonUtil.int, range),
	});

/** Where the counter comes from is not written: a model that is read wrote it. */
function counter_sig_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.counter_sig> {
	// There are two layers of absence. The outer option is a bound that was not written at all;
	// the inner one is a bound that has a place in the text but no number.
	const bound = JsonUtil.option(
		Loc.annoted(JsonUtil.option(JsonUtil.int), range),
	);
	// The visibility field is left out of the record type, and the reading direction has to put it
	// back to make a complete signature. The bounds and the default also go by shorter keys in the
	// JSON.
	return JsonUtil.map(
		JsonUtil.record<Omit<Ast.counter_sig, "counter_sig_visible">>(
			not_a_counter,
			{
				counter_sig_name: Loc.annoted(JsonUtil.string, range),
				counter_sig_min: bound,
				counter_sig_max: bound,
				counter_sig_default: JsonUtil.int,
			},
			{
				counter_sig_min: "counter_min",
				counter_sig_max: "counter_max",
				counter_sig_default: "counter_default",
			},
		),
		(counter: Ast.counter_sig) => counter,
		(counter): Ast.counter_sig => ({
			...counter,
			counter_sig_visible: { kind: "From_original_ast" },
		}),
	);
}

const not_a_port = "Not an AST port";

function port_codec(range: JsonUtil.codec<Loc.t>): JsonUtil.codec<Ast.port> {
	const name = Loc.annoted(JsonUtil.string, range);
	// A state may be present without a name. Such an entry means any state, which differs from an
	// empty list of states.
	const state = Loc.annoted(JsonUtil.option(JsonUtil.string), range);
	// Bonds in a written model carry no annotation, but the link codec wants a codec for one. An
	// empty tuple fills that position in the JSON and turns back into undefined.
	const no_annotation = JsonUtil.map(
		JsonUtil.tuple<readonly []>("Incorrect link"),
		(_: undefined) => [] as const,
		() => undefined,
	);
	const link = LDuvov.link_codec(name, name, no_annotation);
	// In the JSON the states and their modification sit together in one object, once for internal
	// states and once for links. Ast.port keeps the four fields side by side, so the map below
	// regroups them in both directions.
	type parts<item, mod> = {
		readonly state: readonly item[];
		readonly mod: mod | undefined;
	};
	type port = {
		readonly port_name: Loc.annoted<string>;
		readonly port_int: parts<
			Loc.annoted<string | undefined>,
			Loc.annoted<string>
		>;
		readonly port_link: parts<Loc.annoted<Ast.link>, Ast.link_mod>;
	};
	// What a null stands for in either group: no states and no modification.
	const nothing = { state: [], mod: undefined };
	// The key port_name has to stay at the top level of the object, because site_codec recognises
	// a port by it.
	return JsonUtil.map(
		JsonUtil.compact_record<port>(not_a_port, ["port_name"], {
			port_name: name,
			port_int: or_null(
				nothing,
				JsonUtil.compact_record<port["port_int"]>(not_a_port, [], {
					state: JsonUtil.list(state),
					mod: JsonUtil.option(name),
				}),
			),
			port_link: or_null(
				nothing,
				JsonUtil.compact_record<port["port_link"]>(not_a_port, [], {
					state: JsonUtil.list(Loc.annoted(link, range)),
					mod: JsonUtil.option(link_mod_codec(range)),
				}),
			),
		}),
		(port: Ast.port) => ({
			port_name: port.port_name,
			port_int: { state: port.port_int, mod: port.port_int_mod },
			port_link: { state: port.port_link, mod: port.port_link_mod },
		}),
		({ port_name, port_int, port_link }) => ({
			port_name,
			port_int: port_int.state,
			port_int_mod: port_int.mod,
			port_link: port_link.state,
			port_link_mod: port_link.mod,
		}),
	);
}

/** Null stands for this value. */
const or_null = <T>(value: T, codec: JsonUtil.codec<T>): JsonUtil.codec<T> => ({
	to_json: codec.to_json,
	// Null is accepted on reading only. Writing goes straight to the inner codec, so this wrapper
	// never turns an empty group into null.
	of_json: (json) => (json === null ? value : codec.of_json(json)),
});

/**
 * A freed link is the bare string "FREE", without a place. Anything else goes to the annotated
 * integer codec, which has to refuse what is not a bond number.
 */
function link_mod_codec(
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.link_mod> {
	const bond = Loc.annoted(JsonUtil.int, range);
	return {
		to_json: (mod) => (mod.kind === "Free" ? "FREE" : bond.to_json(mod.bond)),
		of_json: (json) =>
			json === "FREE"
				? { kind: "Free" }
				: { kind: "Bind", bond: bond.of_json(json) },
	};
}

/**
 * The JSON of a site has no tag. On reading, an object with a port_name is a port, and everything
 * else, even a value that is no object, is left to the counter codec to accept or refuse. The
 * counter type is a parameter so that signatures and mixtures can share the code.
 */
function site_codec<counter>(
	counter: JsonUtil.codec<counter>,
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.site<counter>> {
	const port = port_codec(range);
	return {
		to_json: (site) =>
			site.kind === "Port"
				? port.to_json(site.port)
				: counter.to_json(site.counter),
		of_json: (json) =>
			Json.is_object(json) && Json.member(json, "port_name") !== undefined
				? { kind: "Port", port: port.of_json(json) }
				: { kind: "Counter", counter: counter.of_json(json) },
	};
}

/**
 * The words do not all follow the names: Create is written "created", while Erase is "erase".
 */
const agent_mod = JsonUtil.enumeration<Ast.agent_mod>(
	"Incorrect agent modification",
	{ NoMod: "no_mod", Erase: "erase", Create: "created" },
);

function agent_codec<counter>(
	counter: JsonUtil.codec<counter>,
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.parametric_agent<counter>> {
	// The kind is not stored, since null against an object already tells an absent agent from a
	// present one. of_json adds it again.
	type present = Omit<
		Extract<Ast.parametric_agent<counter>, { readonly kind: "Present" }>,
		"kind"
	>;
	const present = JsonUtil.compact_record<present>(
		"Not an AST agent",
		["name"],
		{
			name: Loc.annoted(JsonUtil.string, range),
			sites: JsonUtil.list(site_codec(counter, range)),
			mod: agent_mod,
		},
		{ sites: "sig" },
	);
	return {
		to_json: (agent) =>
			agent.kind === "Absent" ? null : present.to_json(agent),
		// Null has no room for a place, so an absent agent comes back with the dummy range
		// whatever range it had when it was written.
		of_json: (json) =>
			json === null
				? { kind: "Absent", range: Loc.dummy }
				: { kind: "Present", ...present.of_json(json) },
	};
}

/**
 * The nested lists keep the grouping of agents. Agents here carry counters with a test and a
 * change, whereas the signatures of the model use the same agent codec with counter bounds.
 */
const mixture_codec = (
	range: JsonUtil.codec<Loc.t>,
): JsonUtil.codec<Ast.mixture> =>
	JsonUtil.list(JsonUtil.list(agent_codec(counter_codec(range), range)));

// Rules

const incorrect_rule = "Incorrect AST rule";

function rule_codec(
	mixture: JsonUtil.codec<Ast.mixture>,
	expr: JsonUtil.codec<Ast.rate>,
	name: JsonUtil.codec<Loc.annoted<string>>,
): JsonUtil.codec<Ast.rule> {
	// Each change is the amount first, then the token it applies to. Both notations use this
	// order.
	const tokens = JsonUtil.list(JsonUtil.pair(expr, name));
	const unary = LDuvov.unary_rate_codec(incorrect_rule, expr, expr);
	const edit = JsonUtil.record<Ast.edit_notation>(incorrect_rule, {
		mix: mixture,
		delta_token: tokens,
	});
	const arrow = JsonUtil.record<Ast.arrow_notation>(incorrect_rule, {
		lhs: mixture,
		rm_token: tokens,
		rhs: mixture,
		add_token: tokens,
	});
	// The variant codec wants each notation whole under a single field, while Ast.rewrite spreads
	// its fields next to the kind. This type is the step between the two.
	type tagged =
		| { readonly kind: "Edit"; readonly notation: Ast.edit_notation }
		| { readonly kind: "Arrow"; readonly notation: Ast.arrow_notation };
	// On writing, the entire rewrite becomes the notation; on reading, its fields are spread back
	// beside the kind. An Arrow with lhs and rhs thus passes through as an Arrow whose notation
	// holds them.
	return JsonUtil.record<Ast.rule>(incorrect_rule, {
		rewrite: JsonUtil.map(
			JsonUtil.variant<tagged>(incorrect_rule, {
				Edit: ["edit", { notation: edit }],
				Arrow: ["arrow", { notation: arrow }],
			}),
			(rewrite: Ast.rewrite): tagged =>
				rewrite.kind === "Edit"
					? { kind: "Edit", notation: rewrite }
					: { kind: "Arrow", notation: rewrite },
			(tagged): Ast.rewrite =>
				tagged.kind === "Edit"
					? { kind: "Edit", ...tagged.notation }
					: { kind: "Arrow", ...tagged.notation },
		),
		bidirectional: JsonUtil.bool,
		k_def: expr,
		k_un: unary,
		k_op: JsonUtil.option(expr),
		k_op_un: unary,
	});
}

// Interventions

const perturbation_codec = (
	modif: JsonUtil.codec<Ast.modif_expr>,
	condition: JsonUtil.codec<Loc.annoted<Ast.bool_expr>>,
): JsonUtil.codec<Ast.perturbation> =>
	JsonUtil.row<Ast.perturbation>("Not a perturbation", {
		alarm: JsonUtil.option(Nbr.codec),
		condition: JsonUtil.option(condition),
		effect: JsonUtil.list(modif),
		repeat: JsonUtil.option(condition),
	});

const incorrect_modification = "Incorrect AST modification";

/** The two snapshots have a tag each. */
type tagged_modif =
	| Exclude<Ast.modif_expr, { readonly kind: "SNAPSHOT" }>
	| { readonly kind: "SNAPSHOT"; readonly file: Ast.print_expr }
	| { readonly kind: "RAW_SNAPSHOT"; readonly file: Ast.print_expr };

/**
 * Takes the codecs that model_codec has already built instead of making its own, so names,
 * expressions and rules inside an effect have the same form as elsewhere in the model.
 */
function modif_codec({
	at,
	mixture,
	name,
	expr,
	rule,
}: {
	readonly at: <T>(codec: JsonUtil.codec<T>) => JsonUtil.codec<Loc.annoted<T>>;
	/**
	 * This is the one codec passed without a place. CFLOW and SPECIES_OF therefore wrap it with
	 * at, while the other fields are used as they come.
	 */
	readonly mixture: JsonUtil.codec<Ast.mixture>;
	readonly name: JsonUtil.codec<Loc.annoted<string>>;
	readonly expr: JsonUtil.codec<Loc.annoted<Ast.alg_expr>>;
	readonly rule: JsonUtil.codec<Loc.annoted<Ast.rule>>;
}): JsonUtil.codec<Ast.modif_expr> {
	// A printed text is a list of literal and computed pieces. File names have the same form, and
	// PRINT uses it twice, for its target and for its content.
	const text: JsonUtil.codec<Ast.print_expr> = JsonUtil.list(
		JsonUtil.variant<Primitives.print_piece<Ast.mixture, string>>(
			incorrect_modification,
			{
				Text_piece: ["text", { text: name }],
				Expr_piece: ["expr", { expr }],
			},
		),
	);
	const on = JsonUtil.bool;
	// A SNAPSHOT with raw set is written under the tag RAW_SNAPSHOT, and one without it under
	// SNAPSHOT. Reading derives raw from the tag alone, so both tags end as the single kind
	// SNAPSHOT. Other effects pass through untouched.
	return JsonUtil.map(
		JsonUtil.variant<tagged_modif>(incorrect_modification, {
			PLOTENTRY: ["PLOTENTRY", {}],
			APPLY: ["APPLY", { times: expr, rule }],
			UPDATE: ["UPDATE", { variable: name, value: expr }],
			STOP: ["STOP", { file: text }],
			SNAPSHOT: ["SNAPSHOT", { file: text }],
			RAW_SNAPSHOT: ["RAW_SNAPSHOT", { file: text }],
			PRINT: ["PRINT", { file: text, text }],
			CFLOWLABEL: ["CFLOWLABEL", { on, label: name }],
			CFLOW: ["CFLOW", { on, mixture: at(mixture) }],
			DIN: ["DIN", { din_kind: Interventions.din_kind_codec, file: text }],
			DINOFF: ["DINOFF", { file: text }],
			SPECIES_OF: ["SPECIES_OF", { on, file: text, mixture: at(mixture) }],
		}),
		(modif: Ast.modif_expr): tagged_modif =>
			modif.kind === "SNAPSHOT" && modif.raw
				? { kind: "RAW_SNAPSHOT", file: modif.file }
				: modif,
		(modif): Ast.modif_expr =>
			modif.kind === "SNAPSHOT" || modif.kind === "RAW_SNAPSHOT"
				? {
						kind: "SNAPSHOT",
						raw: modif.kind === "RAW_SNAPSHOT",
						file: modif.file,
					}
				: modif,
	);
}
