/** What the steps of making stories are given. */
import type * as Story_json from "../api/story_json.ts";
import type * as Exception from "../error_handlers/exception.ts";

export type context = Exception.context & {
	/** Tells whoever has asked for the stories. */
	readonly send_message: (message: Story_json.message) => void;
	/** Lets others go first. Fails if nobody wants these stories any more. */
	readonly pause: () => Promise<void>;
};
