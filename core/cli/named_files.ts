/**
 * The files that a model names. Models come from other people: what they name stays in
 * the output directory, and only the user may write elsewhere.
 */
import * as Mistakes from "../compiler/mistakes.ts";
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Failure from "../dataStructures/failure.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Duvov_files from "./duvov_files.ts";
import type * as Sim_package from "./sim_package.ts";

const refusal = (name: string): string =>
	`"${name}" leads out of the output directory, where only the command line may name files`;

/** Fails before anything is written if the model names a file elsewhere. */
export function check_model(
	files: Duvov_files.t,
	{ configurations, model }: Sim_package.t,
): void {
	const names = configurations.flatMap(([[parameter], values]) =>
		parameter.endsWith("_file") ? values : [],
	);
	const effects = model.interventions.flatMap(({ effect }) => effect);
	check(files, [...names, ...names_in(effects)]);
}

type effect<mix, id> = {
	readonly kind: string;
	readonly file?: readonly Primitives.print_piece<mix, id>[];
};

export const check_effects = <mix, id>(
	files: Duvov_files.t,
	effects: readonly effect<mix, id>[],
): void => check(files, names_in(effects));

/**
 * What is yet to be computed is a number, which leads nowhere. An empty name leaves the
 * choice to the program.
 */
const names_in = <mix, id>(
	effects: readonly effect<mix, id>[],
): readonly Loc.annoted<string>[] =>
	effects.flatMap(({ file = [] }) => {
		const pieces = file.map(
			(piece): Loc.annoted<string> =>
				piece.kind === "Text_piece"
					? piece.text
					: Loc.copy_annot(piece.expr, "…"),
		);
		const name = pieces.map(Loc.value).join("");
		return name === ""
			? []
			: [[name, pieces.map(Loc.range_of).reduce(Loc.merge)]];
	});

function check(
	files: Duvov_files.t,
	names: readonly Loc.annoted<string>[],
): void {
	const mistakes = Mistakes.none();
	Mistakes.each(mistakes, names, ([name, range]) => {
		if (Duvov_files.leads_out(files, name))
			throw new ExceptionDefn.Malformed_Decl(refusal(name), range);
	});
	Mistakes.refuse(mistakes);
}

/** The same during the run, when links may lead elsewhere than at its beginning. */
export function check_name(files: Duvov_files.t, name: string): void {
	if (Duvov_files.leads_out(files, name))
		throw new Failure.Failure(refusal(name));
}
