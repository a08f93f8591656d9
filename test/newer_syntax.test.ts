import { expect, test } from "vitest";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Parser4 from "../core/grammar/parser4.ts";
import * as Models from "./models.ts";

test.each(Object.entries(Models))("the model %s reads well", (name, text) => {
	const { statements, errors } = Parser4.model(text, name);
	expect(errors).toEqual([]);
	const compil = Cst.append_to_compil(statements, Ast.empty_compil);
	expect(Object.values(compil).flat()).toHaveLength(
		text.trim().split("\n").length,
	);
});
