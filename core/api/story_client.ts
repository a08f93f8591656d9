/**
 * The stories of a run, for whoever has them made in another place. The story compressor
 * sends one message after the other; `receive` makes of them what the page knows.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Result_util from "../dataStructures/result_util.ts";
import type * as Graph_loggers_sig from "../logging/graph_loggers_sig.ts";
import * as Api_common from "./api_common.ts";
import * as Story_json from "./story_json.ts";

export type modes = {
	readonly causal: boolean;
	readonly weak: boolean;
	readonly strong: boolean;
};

export type story = {
	/** In which of them it was found. */
	readonly modes: modes;
	/** For each time that it was found, what it explains. More are added to the same list. */
	readonly infos: (readonly Story_json.info[])[];
	/** The number of its events. */
	readonly size: number;
	/** Without nodes if the story is large and nobody has asked for all of it. */
	readonly graph: Graph_loggers_sig.graph;
};

export type state = {
	readonly computing: boolean;
	readonly progress: Story_json.progress_bar | undefined;
	/** The latest line comes first. */
	readonly log: readonly string[];
	/** By their numbers. The next state has the same map: there may be thousands of them. */
	readonly stories: Map<number, story>;
	/** Until the run that was launched begins, messages are those of an older one. */
	readonly awaits_start: boolean;
};

export const initial_state = (): state => ({
	computing: false,
	progress: undefined,
	log: [],
	stories: new Map(),
	awaits_start: false,
});

type answer = Promise<Result_util.t<undefined>>;

export type t = {
	/** Which stories the next run makes. */
	readonly config_story_computation: (modes: modes) => answer;
	/** Begins a run, and drops one that is at work. The trace is given in parts. */
	readonly raw_launch_story_computation: (trace: readonly string[]) => answer;
	/** Has the whole graph of a large story sent. */
	readonly ask_for_graph: (story: number) => answer;
};

/**
 * `post` sends a message, which is the text of all parts together. `change` replaces what
 * the page knows by what the function makes of it.
 */
export function client(
	is_running: () => boolean,
	post: (message: readonly string[]) => void,
	change: (next: (state: state) => state) => void,
): t {
	const send = async (message: readonly string[]): answer => {
		if (!is_running()) return Api_common.error_result("Vezova agent is dead");
		post(message);
		return Result_util.ok(undefined);
	};
	return {
		config_story_computation: ({ causal, weak, strong }) => {
			const asked = JSON.stringify({ none: causal, weak, strong });
			return send([`["CONFIG",${asked}]`]);
		},
		raw_launch_story_computation: (trace) => {
			if (is_running())
				change(() => ({
					...initial_state(),
					computing: true,
					awaits_start: true,
				}));
			return send(['["RUN", ', ...trace, "]"]);
		},
		ask_for_graph: (story) => send([`["GRAPH",${story}]`]),
	};
}

export const receive = (state: state, text: string): state =>
	update(state, JsonUtil.read_of_string(text, Story_json.codec));

/** What is known after this message. */
function update(state: state, message: Story_json.message): state {
	if (message.kind === "Phase" && message.phase === "start")
		return { ...initial_state(), computing: true, log: [message.text] };
	if (state.awaits_start) return state;
	switch (message.kind) {
		case "Phase":
			return {
				...state,
				computing: state.computing && message.phase === "inprogress",
				log: [message.text, ...state.log],
			};
		case "Progress":
			return { ...state, progress: message.progress };
		case "Story":
			add(state.stories, message.compression);
			return { ...state };
		case "Graph": {
			const { id, graph } = message;
			state.stories.set(id, { ...known(state.stories, id), graph });
			return { ...state };
		}
	}
}

function add(
	stories: Map<number, story>,
	{ log_info, story_mode, story }: Story_json.one_compression,
): void {
	const earlier: story =
		story.kind === "Same_as"
			? known(stories, story.id)
			: { ...story, modes: no_modes, infos: [] };
	const { infos, size, graph } = earlier;
	infos.push(log_info);
	stories.set(story.id, {
		modes: { ...earlier.modes, [mode_names[story_mode]]: true },
		infos,
		size,
		graph,
	});
}

const no_modes: modes = { causal: false, weak: false, strong: false };

const mode_names: { readonly [mode in Story_json.story_mode]: keyof modes } = {
	Causal: "causal",
	Weak: "weak",
	Strong: "strong",
};

function known(stories: ReadonlyMap<number, story>, id: number): story {
	const story = stories.get(id);
	Failure.assert(story !== undefined, `there is a story ${id}`);
	return story;
}

/** `CAUSAL, STRONG` */
export const print_compression_modes = (modes: modes): string =>
	Object.values(mode_names)
		.filter((mode) => modes[mode])
		.map((mode) => mode.toUpperCase())
		.join(Pp.comma);
