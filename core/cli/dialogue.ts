/** What the user says to a paused run. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Host from "../dataStructures/host.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Kparser4 from "../grammar/kparser4.ts";
import * as Evaluator from "../simulation/evaluator.ts";
import type * as State_interpreter from "../simulation/state_interpreter.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Model_file from "./model_file.ts";
import * as Named_files from "./named_files.ts";
import * as Outputs from "./outputs.ts";

type answer =
	| { readonly kind: "End" }
	/** The run pauses again once the condition holds. */
	| {
			readonly kind: "Go_on";
			readonly until: Primitives.bool_expr | undefined;
	  };

const help = `Type effects ($UPDATE 'k' 2; $SNAPSHOT "now"), a condition to run on until it
holds ([T] > 20), an empty line to run on, or "quit".
`;

/** Does the effects that the user types, until the run is to go on or to end. */
export async function ask(
	host: Host.with_files,
	outputs: Outputs.t,
	run: State_interpreter.t,
): Promise<answer> {
	const { graph } = run;
	const { counter } = graph;
	const time = Nbr.short_text(counter.time, 6);
	host.print_error(
		`The run pauses at time ${time}, after ${Pp.counted(counter.events, "event")}.\n${help}`,
	);
	for (;;) {
		Outputs.flush(outputs);
		const line = (await host.read_line("> "))?.trim() ?? "quit";
		if (line === "") return { kind: "Go_on", until: undefined };
		if (line === "quit") return { kind: "End" };
		try {
			if (!is_effect(line)) {
				const condition = Kparser4.standalone_bool_expr(line);
				const until = Evaluator.get_pause_criteria(run, condition);
				return { kind: "Go_on", until };
			}
			const typed = Kparser4.standalone_effect_list(line);
			// What a run has been told has to be told again when it is repeated.
			Named_files.check_effects(outputs.files, typed);
			const { effects, is_stopped } = Evaluator.do_interactive_directives(
				run,
				typed,
			);
			Outputs.input_modifications(outputs, graph, effects);
			if (is_stopped) return { kind: "End" };
		} catch (error) {
			const texts = {
				read_file: (name: string) =>
					name === "" ? line : host.read_file(name),
			};
			for (const one of ExceptionDefn.all_of(error)) {
				if (!ExceptionDefn.is_located(one)) throw error;
				host.print_error(
					Loc.is_dummy(one.range)
						? `${one.message}\n`
						: Model_file.print_error_in_file(texts, one),
				);
			}
		}
	}
}

/** Only effects begin with a dollar sign or set something. */
const is_effect = (line: string): boolean =>
	line.startsWith("$") || line.includes("<-");
