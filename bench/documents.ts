/**
 * How long a model of 10,000 rules about 1,000 agent types takes to be read, compiled,
 * written as JSON and read back, beside the language's own JSON.
 */

import * as Eval from "../core/compiler/eval.ts";
import * as LDuvov_compiler from "../core/compiler/lDuvov_compiler.ts";
import * as Json from "../core/dataStructures/json.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Model from "../core/terms/model.ts";
import { cascade } from "./models.ts";

/**
 * Awaiting the result lets work that answers at once and work that answers with a promise be timed
 * alike, and handing it on lets each step work on what the one before has made.
 */
async function measure<T>(what: string, run: () => T | Promise<T>): Promise<T> {
	const start = performance.now();
	const result = await run();
	console.log(`${what}: ${(performance.now() - start).toFixed(0)} ms`);
	return result;
}

/**
 * 1000 types share 10,000 agents, so the model starts with 10 of each; its rules are ten per type.
 */
const { statements } = await measure("model text read", () =>
	Kparser4.model(cascade(1000, 10_000), "bench"),
);
const { model } = await measure("compiled", () =>
	Eval.compile(
		{},
		LDuvov_compiler.compil_of_ast(
			Cst.append_to_compil(Ast.empty_compil, statements),
			() => {},
			"V4",
			[],
		),
	),
);
const written = await measure("made into JSON", () =>
	Model.codec.to_json(model),
);
const text = await measure("written", () => Json.to_string(written));
// The length counts UTF-16 units, which are as many as bytes only while the text is plain ASCII.
console.log(`${(text.length / 1e6).toFixed(0)} MB`);
/**
 * Parses the very text that Json.of_string gets below, so that the two times can be compared.
 */
const plain = await measure("read by JSON.parse", () => JSON.parse(text));
await measure("written by JSON.stringify", () => JSON.stringify(plain));
const read = await measure("read", () => Json.of_string(text));
await measure("made into a model", () => Model.codec.of_json(read));
