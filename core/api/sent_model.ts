/**
 * A model on its way to a tool: its syntax tree, or the files that add up to it. These are
 * ten times shorter, and a tool that keeps them reads only those that have changed.
 */
import * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Ast from "../grammar/ast.ts";
import * as Ast_json from "../grammar/ast_json.ts";
import * as Model_text from "../grammar/model_text.ts";

/** In their order. */
export const files: JsonUtil.codec<readonly Model_text.file[]> = JsonUtil.items(
	JsonUtil.open_record<Omit<Model_text.file, "content">>({
		name: JsonUtil.string,
		text: JsonUtil.string,
	}),
);

/** For one tool, which gets one version of a model after the other. */
export function codec(): JsonUtil.codec<Ast.parsing_compil> {
	let known: readonly Model_text.file[] = [];
	return {
		to_json: Ast_json.codec.to_json,
		of_json: (json) => {
			if (!Json.is_list(json)) return Ast_json.codec.of_json(json);
			known = files
				.of_json(json)
				.map(
					(file) =>
						known.find(
							({ name, text }) => name === file.name && text === file.text,
						) ?? file,
				);
			const { ast, messages } = Model_text.read(known);
			return Model_text.has_errors(messages)
				? Json.refuse("A file of the model has errors", messages[0].text)
				: ast;
		},
	};
}
