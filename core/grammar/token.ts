/** The pieces that model text is cut into before it is read. */
import type * as Loc from "../dataStructures/loc.ts";

/** What the text may hold that is no token, and how the modeller is told. */
export const problems = {
	unterminated_label: "Unterminated label: ",
	unterminated_string: "Unterminated string: ",
	unterminated_string_in_comment: "Unterminated string in comment: ",
	unterminated_comment: "Unterminated comment: ",
	unknown_directive: "Unknown directive: ",
	unknown_primitive: "Unknown primitive: ",
	unknown_intervention: "Unknown intervention: ",
	unknown_character: "Unknown character: ",
} as const;

export type problem = keyof typeof problems;

export type kind =
	/** A word or sign of the language itself. */
	| "mark"
	| "name"
	/** Between single quotes. */
	| "label"
	/** Between double quotes. */
	| "string"
	| "integer"
	| "real"
	| "comment"
	| "end"
	| problem;

export type t = {
	readonly kind: kind;
	/** As it stands in the model. Only a comment goes on over several lines. */
	readonly text: string;
	readonly line: number;
	readonly chr: number;
	/** Where it ends, if that is not as many characters further as its text has. */
	readonly to?: Loc.position;
};

export const range = ({ text, line, chr, to }: t, file: string): Loc.t => ({
	file,
	from: { line, chr },
	to: to ?? { line, chr: chr + text.length },
});

/** Whether nothing, not even a blank, stands between the two. */
export const is_joined = (first: t, second: t): boolean =>
	first.line === second.line && first.chr + first.text.length === second.chr;

/** Nothing for what is a token. */
export const problem = ({ kind, text }: t): string | undefined =>
	Object.hasOwn(problems, kind)
		? problems[kind as problem] + text.replace(/^['"]/, "")
		: undefined;
