/** `npm run simulate -- MODEL...`: the simulator in a terminal. */

import * as Story_command from "../core/cflow/story_command.ts";
import * as Rorid from "../core/cli/rorid.ts";
import * as Terminal from "./terminal.ts";

await Terminal.start((terminal, words, kept_by_npm) =>
	Rorid.command(terminal, words, kept_by_npm, Story_command.tell_of_run),
);
