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
import type * as Public_data from "../../core/api/public_data.ts";
import * as Story_client from "../../core/api/story_client.ts";
import type * as Loc from "../../core/dataStructures/loc.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import * as Flux_layout from "../../core/drawing/flux_layout.ts";
import type * as Mixture from "../../core/drawing/mixture.ts";
import type * as Snapshot_layout from "../../core/drawing/snapshot_layout.ts";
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
export type origin =
	| "intervention"
	| "run"
	| "files"
	| "draft"
	| "model"
	| "analysis"
	| "dead rules"
	| "dead agents"
	| "steps without return";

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
	/** Whether it was the person who has ended it. Nothing brings it back then. */
	readonly is_stopped: boolean;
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
	is_stopped: false,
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

/** How a snapshot is drawn. */
export type snapshot_view = {
	readonly is_text: boolean;
	readonly measure: Snapshot_layout.measure;
	/** Species that have all of these kinds of agents stand out. */
	readonly marked: ReadonlySet<string>;
	/** So many of the largest species are left out, to see smaller ones. */
	readonly skipped: number;
	/** The one that is looked at by itself. */
	readonly species: Mixture.species | undefined;
};

/** How the contact map is made and looked at. */
export type contact_map_view = {
	readonly accuracy: Public_data.accuracy_level;
	/** Whether chains are followed from bond to bond, to find those that close. */
	readonly is_by_bond: boolean;
	/** Whether the bonds that a chain can go on with stand out, too. */
	readonly with_next: boolean;
};

/** Whose influences are looked at. */
export type influence_view = {
	readonly accuracy: Public_data.accuracy_level;
	/** Whether it is the rule or variable at the cursor. */
	readonly is_at_cursor: boolean;
	/** As of the model in which the person has come to it. */
	readonly origin: Public_data.node | undefined;
};

/** How exactly the analyser looks for chains without end. */
export type polymer_view = {
	/** Of the bonds that they are made of. */
	readonly accuracy_cm: Public_data.accuracy_level;
	/** Of what can follow what. */
	readonly accuracy_scc: Public_data.accuracy_level;
};

/** Which stories are to be found, and how they are looked at. */
export type story_view = {
	readonly modes: Story_client.modes;
	/** The one that the person wants to see, if they have said so. */
	readonly chosen: number | undefined;
	/** Whether it is drawn however large it is. */
	readonly is_drawn_anyway: boolean;
};

/** The views of a project, by the names of their tabs. */
export type tab = "Editor" | "Plot" | keyof contents | "Stories" | "About";

/** What is known of the model beside its text, by the names of the tabs there. */
export type panel = "Contact map" | "Influences" | "Constraints" | "Polymers";

/** What the analyser says of the last model without mistakes. */
export type finding<Value> = {
	/** It stays until the next one is there. */
	readonly answer: Result_util.t<Value> | undefined;
	/** While the analyser is at work on it. */
	readonly is_awaited: boolean;
};

const not_asked = { answer: undefined, is_awaited: false };

/** What a run leaves besides its plot, by the view that shows one at a time. */
export type contents = {
	readonly Snapshots: Mixture.t;
	readonly "Influences of the run": Flux_layout.map;
	readonly Outputs: readonly string[];
};

export type results = {
	readonly [kind in keyof contents]: {
		readonly names: readonly string[];
		readonly current:
			| { readonly name: string; readonly content: contents[kind] }
			| undefined;
	};
};

const none = { names: [], current: undefined };

const no_results: results = {
	Snapshots: none,
	"Influences of the run": none,
	Outputs: none,
};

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
	/** The texts that the messages about the model are about. */
	readonly read_texts: Signal<readonly string[] | undefined>;
	/** Whether these are the present ones. */
	readonly is_read: ReadonlySignal<boolean>;

	// Messages
	readonly messages: Signal<{
		readonly [about in origin]: readonly Result_util.message[];
	}>;
	/** The place of the current message among all of them. */
	readonly message_index: Signal<number>;
	/** What this field is to select next; it takes this away then. */
	readonly to_select: Signal<
		| {
				readonly field: field;
				readonly range: Loc.t;
				/** Whether the focus stays where it is. */
				readonly is_aside?: boolean;
		  }
		| undefined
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

	/** While the person waits for something that it has left. */
	readonly is_handing_over: Signal<boolean>;

	// The view
	readonly tab: Signal<tab>;
	readonly panel: Signal<panel>;
	/** Whether the editor has the place of the panels, too. */
	readonly is_editor_wide: Signal<boolean>;
	readonly contact_map: Signal<finding<Public_data.contact_map>>;
	readonly contact_map_view: Signal<contact_map_view>;
	/** What one rule or variable helps or hinders, and what helps or hinders it. */
	readonly influences: Signal<finding<Public_data.local_influence_map>>;
	readonly influence_view: Signal<influence_view>;
	/** What always holds. */
	readonly constraints: Signal<finding<readonly Public_data.lemmas[]>>;
	readonly polymers: Signal<finding<Public_data.polymers>>;
	readonly polymer_view: Signal<polymer_view>;
	/** All rules, then all variables, and where they stand. */
	readonly nodes: Signal<finding<readonly Loc.annoted<Public_data.node>[]>>;
	/** The newest picture of the run. */
	readonly plot: Signal<Plot.t | undefined>;
	/** Which points of it the person wants to see. */
	readonly plot_limit: Signal<Api_types_j.plot_limit>;
	/** What has been looked at of everything else that the run has left. */
	readonly results: Signal<results>;
	/** Which one of each kind the person wants to see, if they have said so. */
	readonly chosen_results: Signal<{
		readonly [kind in keyof contents]?: string | undefined;
	}>;
	/** How many there were of each kind when the person last looked. */
	readonly seen_results: Signal<{ readonly [kind in keyof contents]?: number }>;
	readonly stories: Signal<Story_client.state>;
	/** The texts of the run that they are about. Each run has a list of its own. */
	readonly story_texts: Signal<readonly string[] | undefined>;
	/** Of these, the views themselves take care. */
	readonly plot_view: Signal<plot_view>;
	readonly snapshot_view: Signal<snapshot_view>;
	readonly flux_view: Signal<Flux_layout.view>;
	readonly story_view: Signal<story_view>;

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

export function create(id: string, parameters: Parameters.t): t {
	const files = signal<readonly file[]>([]);
	const read_texts = signal<readonly string[] | undefined>(undefined);
	const run_texts = signal<readonly string[] | undefined>(undefined);
	const are_present = (texts: readonly string[]): boolean => {
		const present = model_texts(files.value);
		return (
			present.length === texts.length &&
			present.every((text, k) => text === texts[k])
		);
	};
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
		read_texts,
		is_read: computed(
			() => read_texts.value !== undefined && are_present(read_texts.value),
		),
		messages: signal({
			intervention: [],
			run: [],
			files: [],
			draft: [],
			model: [],
			analysis: [],
			"dead rules": [],
			"dead agents": [],
			"steps without return": [],
		}),
		message_index: signal(0),
		to_select: signal(undefined),
		parameters: signal(parameters),
		run: signal(no_run),
		run_texts,
		is_run_outdated: computed(
			() => run_texts.value !== undefined && !are_present(run_texts.value),
		),
		next_pause_condition: signal(""),
		intervention: signal(""),
		is_handing_over: signal(false),
		tab: signal("Editor"),
		panel: signal("Contact map"),
		is_editor_wide: signal(false),
		contact_map: signal(not_asked),
		contact_map_view: signal({
			accuracy: "medium",
			is_by_bond: false,
			with_next: true,
		}),
		influences: signal(not_asked),
		influence_view: signal({
			accuracy: "medium",
			is_at_cursor: true,
			origin: undefined,
		}),
		constraints: signal(not_asked),
		polymers: signal(not_asked),
		polymer_view: signal({ accuracy_cm: "medium", accuracy_scc: "medium" }),
		nodes: signal(not_asked),
		plot: signal(undefined),
		plot_limit: signal(whole_run),
		results: signal(no_results),
		chosen_results: signal({}),
		seen_results: signal({}),
		stories: signal(Story_client.initial_state()),
		story_texts: signal(undefined),
		plot_view: signal({
			across: undefined,
			is_x_logarithmic: false,
			is_y_logarithmic: false,
			curves: new Map(),
		}),
		snapshot_view: signal({
			is_text: false,
			measure: "copies",
			marked: new Set<string>(),
			skipped: 0,
			species: undefined,
		}),
		flux_view: signal(Flux_layout.first_view),
		story_view: signal({
			modes: { causal: true, weak: true, strong: true },
			chosen: undefined,
			is_drawn_anyway: false,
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

/** A new run begins with none, and all that it leaves is new. */
export function forget_results(project: t): void {
	project.plot.value = undefined;
	project.results.value = no_results;
	project.seen_results.value = {};
	project.chosen_results.value = {
		...project.chosen_results.peek(),
		Snapshots: undefined,
	};
	project.snapshot_view.value = {
		...project.snapshot_view.peek(),
		skipped: 0,
		species: undefined,
	};
}
