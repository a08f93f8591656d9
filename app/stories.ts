/** `npm run stories -- TRACE`: the story compressor in a terminal. */
import * as Story_command from "../core/cflow/story_command.ts";
import * as Terminal from "./terminal.ts";

await Terminal.start(Story_command.command);
