/** The pieces that model text is cut into before it is read. */
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Spelling from "../dataStructures/spelling.ts";

/** The words that begin with a sign of their own, by what any other such word is. */
export const words = {
	unknown_directive: new Set<string>(Object.values(Marks.statement)),
	unknown_intervention: new Set<string>(Object.values(Marks.effect)),
	unknown_primitive: new Set<string>(
		[
			...Object.values(Marks.un_alg_op),
			...Object.values(Marks.bin_alg_op),
			...Object.values(Marks.state_alg_op),
			...Object.values(Marks.un_bool_op),
			...Object.values(Marks.constant),
			...Object.keys(Marks.synonym),
		].filter((word) => word.startsWith(Marks.in_link[0])),
	),
} as const;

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

/** Papers and web pages have signs for where a word may break, and text copied from them too. */
const invisible = /^[\p{Cc}\p{Cf}]$/u;

/** Nothing for what is a token. */
export const problem = ({ kind, text }: t): string | undefined =>
	Object.hasOwn(problems, kind)
		? problems[kind as problem] +
			(invisible.test(text) ? code(text) : text.replace(/^['"]/, ""))
		: undefined;

/** `U+00AD` */
const code = (character: string): string =>
	`U+${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0")}`;

/** Signs that text processors and papers put in the place of those on the keyboard. */
const typed: ReadonlyMap<string, string> = new Map(
	Object.entries({
		"'": "‘’‚`´",
		'"': "“”„«»",
		"-": "−–—",
		"*": "×·∙",
		"&&": "&",
		"->": "→⟶",
		"<->": "↔⇌⇄",
	}).flatMap(([plain, others]) =>
		[...others].map((sign) => [sign, plain] as const),
	),
);

/** Ends the message about what is no token: what may have been meant. */
export function remedy({ kind, text }: t): string {
	if (kind === "unknown_character") {
		if (invisible.test(text))
			return ". It came hidden in copied text: delete it";
		const plain = typed.get(text);
		return plain === undefined ? "" : `. It is typed as ${plain}`;
	}
	if (!Object.hasOwn(words, kind)) return "";
	const known = [...words[kind as keyof typeof words]];
	return Spelling.hint(text, known) || `. There are ${known.join(", ")}`;
}

/** `[T]` for `T`: the word of the language that was written without its brackets. */
export function with_brackets(name: string): string | undefined {
	const word = Marks.within(Marks.in_link, name);
	return words.unknown_primitive.has(word) ? word : undefined;
}
