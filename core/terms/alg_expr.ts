/**
 * Numbers and conditions that a model computes: rates, variables, observables,
 * amounts. What a pattern count counts (`mix`) and how variables and tokens are
 * named (`id`) changes on the way from model text to the compiled model; the
 * expressions stay the same.
 *
 * A sum may have a hundred thousand terms and nests to the left: whatever walks
 * an expression does it in a loop.
 */
import type * as Loc from "../dataStructures/loc.ts";
import type * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";

export type t<mix, id> =
	| {
			readonly kind: "Binary";
			readonly op: Operator.bin_alg_op;
			readonly left: annoted<mix, id>;
			readonly right: annoted<mix, id>;
	  }
	| {
			readonly kind: "Unary";
			readonly op: Operator.un_alg_op;
			readonly operand: annoted<mix, id>;
	  }
	| { readonly kind: "State"; readonly op: Operator.state_alg_op }
	| { readonly kind: "Alg_var"; readonly id: id }
	| { readonly kind: "Pattern_count"; readonly mix: mix }
	| { readonly kind: "Token_value"; readonly id: id }
	| { readonly kind: "Const"; readonly value: Nbr.t }
	| {
			readonly kind: "If";
			readonly condition: annoted_bool<mix, id>;
			readonly yes: annoted<mix, id>;
			readonly no: annoted<mix, id>;
	  }
	| {
			readonly kind: "Token_derivative";
			readonly operand: annoted<mix, id>;
			readonly id: id;
	  }
	| {
			readonly kind: "Pattern_derivative";
			readonly operand: annoted<mix, id>;
			readonly mix: mix;
	  };

export type bool<mix, id> =
	| { readonly kind: "True" }
	| { readonly kind: "False" }
	| {
			readonly kind: "Binary_bool";
			readonly op: Operator.bin_bool_op;
			readonly left: annoted_bool<mix, id>;
			readonly right: annoted_bool<mix, id>;
	  }
	| {
			readonly kind: "Unary_bool";
			readonly op: Operator.un_bool_op;
			readonly operand: annoted_bool<mix, id>;
	  }
	| {
			readonly kind: "Compare";
			readonly op: Operator.compare_op;
			readonly left: annoted<mix, id>;
			readonly right: annoted<mix, id>;
	  };

export type annoted<mix, id> = Loc.annoted<t<mix, id>>;

export type annoted_bool<mix, id> = Loc.annoted<bool<mix, id>>;
