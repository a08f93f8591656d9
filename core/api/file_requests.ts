/** What can be asked of the worker that keeps the model files, and its answers. */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Ast_json from "../grammar/ast_json.ts";
import * as Kfiles from "../grammar/kfiles.ts";
import * as Sent_model from "./sent_model.ts";

/**
 * Defines the messages between the page's side and the worker as a union told apart by `kind`. A
 * request is written and read with `codec`; its `kind` then picks from `answers` the codec for the
 * value that comes back. A new kind needs a place in all three, and the `satisfies` at the end
 * makes the compiler complain if its answer is forgotten.
 */
export type t =
	| { readonly kind: "FileCatalog" }
	| {
			readonly kind: "FileCreate";
			readonly position: number;
			readonly id: string;
			readonly content: string;
	  }
	| { readonly kind: "FileDelete"; readonly id: string }
	| { readonly kind: "FileGet"; readonly id: string }
	| {
			readonly kind: "FileMove";
			readonly position: number;
			readonly id: string;
	  }
	| {
			readonly kind: "FileUpdate";
			readonly id: string;
			readonly content: string;
	  }
	| {
			readonly kind: "ProjectOverwrite";
			readonly id: string;
			/**
			 * A model that is already parsed, not text. It travels in the same form as the answer
			 * to "ProjectParse".
			 */
			readonly compil: Ast.parsing_compil;
	  }
	| { readonly kind: "ProjectParse" }
	/** The same for whoever can read the files alone, once they have no errors. */
	| { readonly kind: "ProjectFiles" };

/**
 * These three are named like the fields they describe, so that the table below can list them in
 * short form.
 */
const id = JsonUtil.string;
const content = JsonUtil.string;
const position = JsonUtil.int;

/**
 * Each pair holds the kind as it is written and the codecs of its fields; kinds without arguments
 * have an empty record.
 */
export const codec: JsonUtil.codec<t> = JsonUtil.variant<t>(
	"Incorrect arguments of a directive",
	{
		FileCatalog: ["FileCatalog", {}],
		FileCreate: ["FileCreate", { position, id, content }],
		FileDelete: ["FileDelete", { id }],
		FileGet: ["FileGet", { id }],
		FileMove: ["FileMove", { position, id }],
		FileUpdate: ["FileUpdate", { id, content }],
		ProjectOverwrite: ["ProjectOverwrite", { id, compil: Ast_json.codec }],
		ProjectParse: ["ProjectParse", {}],
		ProjectFiles: ["ProjectFiles", {}],
	},
);

/** The values that are answered, by what was asked. */
export const answers = {
	FileCatalog: JsonUtil.list(Kfiles.catalog_item_codec),
	FileCreate: JsonUtil.unit,
	FileDelete: JsonUtil.unit,
	FileGet: JsonUtil.tuple<readonly [content: string, position: number]>(
		"Incorrect file",
		content,
		position,
	),
	FileMove: JsonUtil.unit,
	FileUpdate: JsonUtil.unit,
	ProjectOverwrite: JsonUtil.unit,
	ProjectParse: Ast_json.codec,
	ProjectFiles: Sent_model.files,
} satisfies { readonly [kind in t["kind"]]: unknown };
