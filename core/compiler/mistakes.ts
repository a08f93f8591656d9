/**
 * What is wrong with a text. Each statement tells its first mistake, and the next one
 * is looked at all the same. Whoever has gone through the whole text refuses it with
 * all of them.
 */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Ast from "../grammar/ast.ts";

export type t = {
	readonly found: ExceptionDefn.located[];
	/**
	 * Names whose declaration is wrong. They count as declared, and what their use
	 * makes wrong isn't told again.
	 */
	readonly doubtful: Set<string>;
};

export const none = (): t => ({ found: [], doubtful: new Set() });

/**
 * How a rule counts among the names. Only interventions ask for rules: a site or a state
 * that is called like one has nothing to do with it.
 */
export const rule_name = (label: string): string => `rule ${label}`;

/**
 * What `compile` makes of a statement, or else what stands in its place. The statement
 * may have been meant to declare a name.
 */
export function attempt<R>(
	mistakes: t,
	statement: unknown,
	compile: () => R,
	otherwise: R,
	declared_name?: string,
): R {
	try {
		return compile();
	} catch (error) {
		note(mistakes, error, statement, declared_name);
		return otherwise;
	}
}

function note(
	{ found, doubtful }: t,
	error: unknown,
	statement: unknown,
	name: string | undefined,
): void {
	if (!ExceptionDefn.is_in_text(error)) throw error;
	const is_known = found.some(
		({ message, range }) =>
			message === error.message && Loc.equal(range, error.range),
	);
	if (!is_known && !mentions(statement, doubtful)) found.push(error);
	if (name !== undefined) doubtful.add(name);
}

/** Whether one of the names stands anywhere in the syntax tree. */
function mentions(tree: unknown, names: ReadonlySet<string>): boolean {
	if (names.size === 0) return false;
	const rest = [tree];
	for (const node of rest) {
		if (typeof node === "string" && names.has(node)) return true;
		if (typeof node !== "object" || node === null) continue;
		for (const part of Object.values(node)) rest.push(part);
		if (asks_for_rule(node)) rest.push(rule_name(node.label[0]));
	}
	return false;
}

const asks_for_rule = (
	node: object,
): node is Extract<Ast.modif_expr, { kind: "CFLOWLABEL" }> =>
	"kind" in node && node.kind === "CFLOWLABEL";

/** The results for the statements without a mistake. */
export function each<S, R>(
	mistakes: t,
	statements: readonly S[],
	compile: (statement: S, place: number) => R,
	declared_name: (statement: S) => string | undefined = () => undefined,
): readonly R[] {
	const compiled: R[] = [];
	statements.forEach((statement, place) => {
		attempt(
			mistakes,
			statement,
			() => {
				compiled.push(compile(statement, place));
			},
			undefined,
			declared_name(statement),
		);
	});
	return compiled;
}

/**
 * The declarations without those of a name that was declared before. It is doubtful
 * then which of them is meant by its use.
 */
export function distinct<D>(
	mistakes: t,
	declarations: readonly D[],
	name: (declaration: D) => Loc.annoted<string>,
): readonly D[] {
	const known = new Map<string, Loc.t>();
	const repeated: string[] = [];
	const first = each(mistakes, declarations, (declaration) => {
		const [text, range] = name(declaration);
		const former = known.get(text);
		if (former !== undefined) {
			repeated.push(text);
			const file = former.file === range.file ? "" : ` of ${former.file}`;
			throw new ExceptionDefn.Malformed_Decl(
				`'${text}' is already declared in line ${former.from.line}${file}`,
				range,
			);
		}
		known.set(text, range);
		return declaration;
	});
	for (const text of repeated) mistakes.doubtful.add(text);
	return first;
}

/** Throws what has been found, in the order of the text. */
export function refuse({ found }: t, files: readonly string[] = []): void {
	if (found.length === 0) return;
	const place = ({ range: { file, from } }: ExceptionDefn.located) =>
		[files.indexOf(file), from.line, from.chr] as const;
	found.sort((a, b) => {
		const [x, y] = [place(a), place(b)];
		return x[0] - y[0] || x[1] - y[1] || x[2] - y[2];
	});
	throw found.length === 1 ? found[0] : new ExceptionDefn.Mistakes(found);
}
