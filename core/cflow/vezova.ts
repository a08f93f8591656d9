/** The story compressor as whoever has sent it messages sees it. */
import * as Story_json from "../api/story_json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";

/** Answers what serves a message, which is the text of all parts together. */
export function on_message(
	post: (text: string) => void,
): (message: readonly string[]) => void {
	const tell = (message: Story_json.message): void =>
		post(JsonUtil.string_of_write(message, Story_json.codec));
	return ([request]) => {
		if (!request.startsWith('["RUN"')) return;
		tell({ kind: "Phase", phase: "start", text: "The trace has come" });
		const text = "This version can't find stories yet";
		tell({ kind: "Phase", phase: "faillure", text });
	};
}
