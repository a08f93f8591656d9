/**
 * The story compressor of a project. It is started for the first run that somebody
 * launches, and after its death for the next one.
 */
import type * as Manager from "../../core/api/manager.ts";
import * as Story_client from "../../core/api/story_client.ts";

/** Starts it in some place. A message is the text of all its parts together. */
export type connect = (
	receive: (text: string) => void,
	on_death: (reason: string) => void,
) => {
	readonly post: (message: readonly string[]) => void;
	readonly terminate: () => void;
};

/**
 * In milliseconds. Stories may come by the thousand, and nobody sees each of them come. The
 * more there are, the longer it takes to show them.
 */
const pause = ({ stories }: Story_client.state): number =>
	50 + stories.size / 10;

export function create(
	connect: connect,
): Manager.stories & { readonly terminate: () => void } {
	let state = Story_client.initial_state();
	let connection: ReturnType<connect> | undefined;
	let is_closed = false;
	let listener = (_: Story_client.state): void => {};
	let timer: ReturnType<typeof setTimeout> | undefined;

	const change = (next: (state: Story_client.state) => typeof state): void => {
		state = next(state);
		timer ??= setTimeout(() => {
			timer = undefined;
			listener(state);
		}, pause(state));
	};
	const end = (): void => {
		connection?.terminate();
		connection = undefined;
	};
	const die = (problem: string): void => {
		end();
		change((state) => ({
			...state,
			computing: false,
			log: [`The story compressor has died. ${problem}`, ...state.log],
		}));
	};
	const receive = (text: string): void => {
		try {
			change((state) => Story_client.receive(state, text));
		} catch (error) {
			die(`Nobody understands what it says: ${error}`);
		}
	};
	return {
		...Story_client.client(
			() => !is_closed,
			(message) => {
				connection ??= connect(receive, die);
				connection.post(message);
			},
			change,
		),
		on_stories: (told) => {
			listener = told;
		},
		terminate: () => {
			is_closed = true;
			end();
			clearTimeout(timer);
			if (state.computing) listener({ ...state, computing: false });
		},
	};
}
