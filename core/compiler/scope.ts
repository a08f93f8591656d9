/**
 * What the names in a piece of model text refer to, and what is noted while it is
 * translated. A whole model makes its scope first; effects and conditions typed in
 * a run are read in that of the running model.
 */
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";
import type * as Contact_map from "../site_graphs/contact_map.ts";
import type * as Counters_info from "../site_graphs/counters_info.ts";
import type * as Signature from "../site_graphs/signature.ts";
import type * as Model from "../terms/model.ts";

export type warning = (range: Loc.t, message: string) => void;

/** What the compiler reports. */
type output =
	| { readonly kind: "Log"; readonly text: string }
	| {
			readonly kind: "Warning";
			readonly range: Loc.t | undefined;
			readonly message: string;
	  };

export type outputs = (output: output) => void;

/** Warnings go where a run reports everything else. */
export const reported =
	(outputs: outputs): warning =>
	(range, message) =>
		outputs({ kind: "Warning", range, message });

/** A rule may be compiled many times over; what there is to say of it is said once. */
export function once(warn: warning): warning {
	const said = new Set<string>();
	return (range, message) => {
		const warning = Loc.print(range) + message;
		if (!said.has(warning)) warn(range, message);
		said.add(warning);
	};
}

/** All that matters while names are not yet looked up. */
export type reading = {
	readonly warn: warning;
	readonly syntax_version: Ast.syntax_version;
};

export type t = reading & {
	readonly signatures: Signature.s;
	readonly counters_info: Counters_info.t;
	/** Every bond that is met is entered here; patterns leave none. */
	readonly contact_map: Contact_map.t | undefined;
	readonly tokens: ReadonlyMap<string, number>;
	readonly variables: ReadonlyMap<string, number>;
	/** Of a model that runs, whose rates somebody may want to change. */
	readonly is_rule?: (label: string) => boolean;
};

/** For text that is read against a compiled model, whose own bonds stay as they are. */
export const of_model = (
	warn: warning,
	syntax_version: Ast.syntax_version,
	{ domain, contact_map, tokens, algs, ast_rules }: Model.t,
): t & { readonly contact_map: Contact_map.t } => ({
	warn,
	syntax_version,
	signatures: domain.signatures,
	counters_info: domain.counters_info,
	contact_map: contact_map.map((sites) => [...sites]),
	tokens: tokens.finder,
	variables: algs.finder,
	is_rule: (name) => ast_rules.some(({ label }) => label?.[0] === name),
});
