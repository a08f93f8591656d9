/**
 * One open project: its model files, its run, what there is to say about them, and how
 * the person looks at them. Each part that changes by itself is a signal. The page reads
 * them all; only the `State_` modules write them.
 */
import {
	computed,
	type ReadonlySignal,
	type Signal,
	signal,
} from "@preact/signals";
import type * as Api_types_j from "../../core/api/api_types_j.ts";
import type * as Manager from "../../core/api/manager.ts";
import type * as Loc from "../../core/dataStructures/loc.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import type * as Counter from "../../core/simulation/counter.ts";
import type * as Plot from "../../core/simulation/plot.ts";
import * as Latest from "./latest.ts";
import type * as Parameters from "./parameters.ts";

/** The same object for as long as the file is open. Its text is never anywhere else. */
export type file = {
	/** No other file of the project has it. */
	readonly name: string;
	readonly text: Signal<string>;
	/** The text that was last handed over to the person, or came from them. */
	readonly saved_text: Signal<string | undefined>;
	readonly is_unsaved: ReadonlySignal<boolean>;
	readonly is_in_model: Signal<boolean>;
	readonly cursor: Signal<Loc.position>;
};

/** What messages are about. An answer replaces those of its own origin. */
export type origin = "intervention" | "run" | "files" | "draft" | "model";

/** Where the person types what the tools read. */
export type field = "editor" | "pause_condition" | "intervention";

export type run = {
	readonly state:
		| "Idle"
		| "Starting"
		| "Running"
		| "Paused"
		| "Ended"
		| "Failed";
	/** Why it doesn't go on, as a sentence. */
	readonly reason: string | undefined;
	/** Whether it was the person who has paused it. */
	readonly is_interrupted: boolean;
	/** While an intervention takes place. */
	readonly is_being_changed: boolean;
	readonly seed: number | undefined;
	readonly has_trace: boolean;
	/** It pauses once this holds. */
	readonly pause_condition: string;
	/** What the simulator said last. It stays until the next run. */
	readonly info: Api_types_j.simulation_info | undefined;
	readonly efficiency: Counter.efficiency | undefined;
	readonly events_per_second: number | undefined;
};

export const no_run: run = {
	state: "Idle",
	reason: undefined,
	is_interrupted: false,
	is_being_changed: false,
	seed: undefined,
	has_trace: false,
	pause_condition: "",
	info: undefined,
	efficiency: undefined,
	events_per_second: undefined,
};

/** How the plot is drawn. */
export type plot_view = {
	/** The name of the observable that lies across; `undefined`: the time. */
	readonly across: string | undefined;
	readonly is_x_logarithmic: boolean;
	readonly is_y_logarithmic: boolean;
	/** By the name of the curve; the others are lines. */
	readonly curves: ReadonlyMap<string, "marks" | "both" | "hidden">;
};

/** The views of a project, by the names of their tabs. */
export type tab = "Editor" | "Plot";

export type t = {
	/** Its name; no other open project has it. */
	readonly id: string;

	// The model
	readonly files: Signal<readonly file[]>;
	readonly current_file: Signal<file | undefined>;
	/** What the model says of its runs, as of the last time that it had no mistake. */
	readonly model: Signal<Api_types_j.simulation_model>;
	/** While the present text is being read and compiled. */
	readonly is_compiling: Signal<boolean>;

	// Messages
	readonly messages: Signal<{
		readonly [about in origin]: readonly Result_util.message[];
	}>;
	/** The place of the current message among all of them. */
	readonly message_index: Signal<number>;
	/** What this field is to select next, with the focus in it; it takes this away then. */
	readonly to_select: Signal<
		{ readonly field: field; readonly range: Loc.t } | undefined
	>;

	// The run
	readonly parameters: Signal<Parameters.t>;
	readonly run: Signal<run>;
	/** The texts that the run was started with. */
	readonly run_texts: Signal<readonly string[] | undefined>;
	/** Whether the model has been changed since. */
	readonly is_run_outdated: ReadonlySignal<boolean>;
	/** What was typed for Continue, since the run has paused. */
	readonly next_pause_condition: Signal<string>;
	/** What was typed to be done to the run. */
	readonly intervention: Signal<string>;

	// The view
	readonly tab: Signal<tab>;
	/** The newest picture of the run. */
	readonly plot: Signal<Plot.t | undefined>;
	/** Which points of it the person wants to see. */
	readonly plot_limit: Signal<Api_types_j.plot_limit>;
	/** Of these, the plot itself alone takes care. */
	readonly plot_view: Signal<plot_view>;

	/** For the `State_` modules alone. */
	readonly tools: tools;
};

/** What the tools of a project are doing. */
export type tools = {
	/** Absent until somebody needs it, and after its death. */
	manager: Manager.t | undefined;
	/** The manager's copy of the files that are in the model, by name. */
	readonly copy: Map<
		string,
		{ readonly position: number; readonly text: string | undefined }
	>;
	/** No file of that copy has had this place or one behind it. */
	free_place: number;
	/** The answer for the files of that copy: whether they have no mistake. */
	compilation: Promise<boolean> | undefined;
	readonly compilations: Latest.t;
	/** Runs out when the person has paused typing. */
	typing_pause: ReturnType<typeof setTimeout> | undefined;
	/** What is done to the run, and the looks at it. */
	readonly commands: Latest.t;
};

/** All of the run, in as many points as a screen can show. */
export const whole_run: Api_types_j.plot_limit = {
	offset: undefined,
	nb_points: undefined,
	thinned_to: 1000,
};

/** A file that the person has in the same form. */
export function create_file(name: string, text: string): file {
	const file = {
		name,
		text: signal(text),
		saved_text: signal<string | undefined>(text),
		is_in_model: signal(true),
		cursor: signal({ line: 1, chr: 0 }),
	};
	return {
		...file,
		is_unsaved: computed(() => file.text.value !== file.saved_text.value),
	};
}

/** The name, unless it is taken: `model.duvov`, or else `model-2.duvov` and so on. */
export function free_name(name: string, taken: readonly string[]): string {
	const [, stem, ending = ""] = /^(.+?)(\.[^.]*)?$/s.exec(name) ?? ["", name];
	let free = name;
	for (let number = 2; taken.includes(free); number++)
		free = `${stem}-${number}${ending}`;
	return free;
}

/** Those that make up the model, in the order in which they are read. */
export const model_files = (files: readonly file[]): readonly file[] =>
	files.filter(({ is_in_model }) => is_in_model.value);

export const model_texts = (files: readonly file[]): readonly string[] =>
	model_files(files).map(({ text }) => text.value);

/** Whether the model still consists of these texts. */
export function has_texts(
	files: readonly file[],
	texts: readonly string[],
): boolean {
	const present = model_texts(files);
	return (
		present.length === texts.length &&
		present.every((text, k) => text === texts[k])
	);
}

export function create(id: string, parameters: Parameters.t): t {
	const files = signal<readonly file[]>([]);
	const run_texts = signal<readonly string[] | undefined>(undefined);
	return {
		id,
		files,
		current_file: signal(undefined),
		model: signal({
			warnings: [],
			plot_period: undefined,
			pause_condition: undefined,
			seed: undefined,
		}),
		is_compiling: signal(false),
		messages: signal({
			intervention: [],
			run: [],
			files: [],
			draft: [],
			model: [],
		}),
		message_index: signal(0),
		to_select: signal(undefined),
		parameters: signal(parameters),
		run: signal(no_run),
		run_texts,
		is_run_outdated: computed(
			() =>
				run_texts.value !== undefined &&
				!has_texts(files.value, run_texts.value),
		),
		next_pause_condition: signal(""),
		intervention: signal(""),
		tab: signal("Editor"),
		plot: signal(undefined),
		plot_limit: signal(whole_run),
		plot_view: signal({
			across: undefined,
			is_x_logarithmic: false,
			is_y_logarithmic: false,
			curves: new Map(),
		}),
		tools: {
			manager: undefined,
			copy: new Map(),
			free_place: 0,
			compilation: undefined,
			compilations: Latest.create(),
			typing_pause: undefined,
			commands: Latest.create(),
		},
	};
}
