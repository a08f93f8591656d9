import * as Loc from "../core/dataStructures/loc.ts";
import * as Marks from "../core/dataStructures/marks.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import type * as Ast from "../core/grammar/ast.ts";

/** Makes any model that could have been written, sensible or not. */
export function random_model(seed: number): Ast.parsing_compil {
	const state = Random_state.make(seed);
	const below = (bound: number) => Random_state.int(state, bound);
	const maybe = <T>(make: () => T) => (below(2) === 0 ? undefined : make());
	const one_of = <T>(values: readonly T[]) => values[below(values.length)];
	const some = <T>(make: () => T, least = 0) =>
		Array.from({ length: least + below(3) }, make);
	const placed = <T>(value: T) => Loc.annot_with_dummy(value);
	const key = <T extends object>(marks: T) =>
		one_of(Object.keys(marks)) as keyof T & string;

	const name = () => placed(one_of(["a", "B", "_c2", "until", "log"]));
	const label = () => placed(one_of(["k", "a rule", "3 > 2", '"']));
	const text = () => placed(one_of(["out.json", "", "it's"]));
	const integer = () => placed(below(9) - 4);

	const number = (): Nbr.t =>
		one_of([
			Nbr.I(below(20) - 10),
			Nbr.I64(2n ** 40n),
			Nbr.F(below(100) - 50),
			Nbr.F(1 / (1 + below(9))),
			Nbr.F(1e-30 * below(9)),
			Nbr.F(-Infinity),
		]);

	/** Seldom deeper than a few operations. */
	const expr = (): Loc.annoted<Ast.alg_expr> => {
		const kinds = ["Binary", "Unary", "If", "State", "Const", "Const"] as const;
		const leaves = ["Alg_var", "Token_value", "Pattern_count"] as const;
		const kind = one_of([...kinds, ...leaves]);
		switch (kind) {
			case "Binary":
				return placed({
					kind,
					op: key(Marks.bin_alg_op),
					left: expr(),
					right: expr(),
				});
			case "Unary":
				return placed({ kind, op: key(Marks.un_alg_op), operand: expr() });
			case "If":
				return placed({
					kind,
					condition: condition(),
					yes: expr(),
					no: expr(),
				});
			case "State":
				return placed({ kind, op: key(Marks.state_alg_op) });
			case "Const":
				return placed({ kind, value: number() });
			case "Alg_var":
				return placed({ kind, id: label()[0] });
			case "Token_value":
				return placed({ kind, id: name()[0] });
			case "Pattern_count":
				return placed({ kind, mix: mixture()[0] });
		}
	};

	const condition = (): Loc.annoted<Ast.bool_expr> => {
		const kinds = ["Binary_bool", "Unary_bool", "Compare", "True"] as const;
		const kind = one_of([...kinds, "Compare", "False"] as const);
		if (kind === "Binary_bool")
			return placed({
				kind,
				op: key(Marks.bin_bool_op),
				left: condition(),
				right: condition(),
			});
		if (kind === "Unary_bool")
			return placed({ kind, op: "NOT", operand: condition() });
		if (kind === "Compare")
			return placed({
				kind,
				op: key(Marks.compare_op),
				left: expr(),
				right: expr(),
			});
		return placed({ kind });
	};

	const link = (): Loc.annoted<Ast.link> =>
		placed(
			one_of<Ast.link>([
				{ kind: "FREE" },
				{ kind: "SOME" },
				{ kind: "ANY" },
				{ kind: "Bond", bond: below(5), annotation: undefined },
				{ kind: "Bond_type", site: name(), agent_type: name() },
			]),
		);

	const port = (): Ast.site<never> => ({
		kind: "Port",
		port: {
			port_name: name(),
			port_int: one_of([[], [name()], [placed(undefined)]]),
			port_int_mod: maybe(name),
			port_link: one_of([[], [link()]]),
			port_link_mod: maybe(() =>
				one_of<Ast.link_mod>([
					{ kind: "Free" },
					{ kind: "Bind", bond: placed(below(5)) },
				]),
			),
		},
	});

	const counter = (): Ast.site<Ast.counter> => {
		const kind = one_of(["CEQ", "CGTE", "CLTE"] as const);
		const test = one_of<Ast.counter_test>([
			{ kind, value: below(9) - 4 },
			{ kind: "CVAR", name: name()[0] },
		]);
		return {
			kind: "Counter",
			counter: {
				counter_name: name(),
				counter_test: maybe(() => placed(test)),
				counter_delta: integer(),
			},
		};
	};

	const agent = (): Ast.agent =>
		below(5) === 0
			? { kind: "Absent", range: Loc.dummy }
			: {
					kind: "Present",
					name: name(),
					sites: some(() => (below(3) === 0 ? counter() : port())),
					mod: one_of(["NoMod", "NoMod", "Create", "Erase"]),
				};

	const mixture = (): Loc.annoted<Ast.mixture> => placed([some(agent, 1)]);

	const declared_port = (): Ast.site<Ast.counter_sig> => ({
		kind: "Port",
		port: {
			port_name: name(),
			port_int: some(name),
			port_int_mod: undefined,
			port_link: some(() =>
				placed({ kind: "Bond_type", site: name(), agent_type: name() }),
			),
			port_link_mod: undefined,
		},
	});

	const declared_counter = (): Ast.site<Ast.counter_sig> => {
		const bound = () => placed(maybe(() => below(9) - 4));
		return {
			kind: "Counter",
			counter: {
				counter_sig_name: name(),
				counter_sig_min: maybe(bound),
				counter_sig_max: maybe(bound),
				counter_sig_visible: { kind: "From_original_ast" },
				counter_sig_default: below(9) - 4,
			},
		};
	};

	const token_change = (): Ast.token_change => [expr(), name()];

	const rewrite = (): Ast.rewrite => {
		const side = () => (below(4) === 0 ? [] : mixture()[0]);
		return below(2) === 0
			? { kind: "Edit", mix: mixture()[0], delta_token: some(token_change) }
			: {
					kind: "Arrow",
					lhs: side(),
					rm_token: some(token_change),
					rhs: side(),
					add_token: some(token_change),
				};
	};

	const rule = (): Loc.annoted<Ast.rule> => {
		const unary = () => ({ rate: expr(), max_distance: maybe(expr) });
		const changes = rewrite();
		const bidirectional = changes.kind === "Arrow" && below(2) === 0;
		return placed({
			rewrite: changes,
			bidirectional,
			k_def: expr(),
			k_un: maybe(unary),
			k_op: bidirectional ? expr() : undefined,
			k_op_un: bidirectional ? maybe(unary) : undefined,
		});
	};

	const applied_rule = (): Loc.annoted<Ast.rule> =>
		placed({
			rewrite: rewrite(),
			bidirectional: false,
			k_def: placed({ kind: "Const", value: Nbr.zero }),
			k_un: undefined,
			k_op: undefined,
			k_op_un: undefined,
		});

	const print_expr = (): Ast.print_expr =>
		some(
			() =>
				below(2) === 0
					? { kind: "Text_piece", text: text() }
					: { kind: "Expr_piece", expr: expr() },
			1,
		);

	const modif = (): Ast.modif_expr => {
		const on = below(2) === 0;
		const no_file = one_of([[], print_expr()]);
		return one_of<() => Ast.modif_expr>([
			() => ({ kind: "PLOTENTRY" }),
			() => ({ kind: "APPLY", times: expr(), rule: applied_rule() }),
			() => ({ kind: "UPDATE", variable: label(), value: expr() }),
			() => ({ kind: "STOP", file: no_file }),
			() => ({ kind: "SNAPSHOT", raw: on, file: no_file }),
			() => ({ kind: "PRINT", file: no_file, text: print_expr() }),
			() => ({ kind: "CFLOWLABEL", on, label: label() }),
			() => ({ kind: "CFLOW", on, mixture: mixture() }),
			() => ({
				kind: "DIN",
				din_kind: one_of(["ABSOLUTE", "RELATIVE", "PROBABILITY"]),
				file: print_expr(),
			}),
			() => ({ kind: "DINOFF", file: print_expr() }),
			() => ({
				kind: "SPECIES_OF",
				on,
				file: print_expr(),
				mixture: mixture(),
			}),
		])();
	};

	return {
		filenames: [],
		variables: some(() => [label(), expr()]),
		signatures: some(() => ({
			kind: "Present",
			name: name(),
			sites: some(() =>
				below(3) === 0 ? declared_counter() : declared_port(),
			),
			mod: "NoMod",
		})),
		rules: some(() => ({ label: maybe(label), rule: rule() })),
		observables: some(expr),
		init: some(() => ({
			quantity: expr(),
			content: one_of<Ast.init_statement["content"]>([
				{ kind: "INIT_MIX", mixture: mixture() },
				{ kind: "INIT_TOK", tokens: some(name, 1) },
			]),
		})),
		perturbations: some(() =>
			placed({
				alarm: maybe(() => one_of([Nbr.I(5), Nbr.F(0.25)])),
				condition: maybe(condition),
				effect: some(modif, 1),
				repeat: maybe(condition),
			}),
		),
		configurations: some(() => [text(), some(text, 1)]),
		tokens: some(name),
	};
}
