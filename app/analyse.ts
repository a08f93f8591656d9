/** `npm run analyse -- MODEL...`: the static analyser in a terminal. */
import * as Analyse_command from "../core/Zoze_rep/command/analyse_command.ts";
import * as Terminal from "./terminal.ts";

await Terminal.start(Analyse_command.command);
