/** What there is to say about a project, one message at a time or all in a list. */
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import type * as Project from "../state/project.ts";
import * as State_error from "../state/state_error.ts";
import { Icon } from "./icon.tsx";
import { Popover } from "./popover.tsx";

type message = Result_util.message;

/**
 * Being an error is asked first, so it wins over the severity. Whatever is neither an error nor a
 * warning gets an empty class and so no look of its own.
 */
const look = (message: message): string =>
	State_error.is_error(message)
		? "bad"
		: message.severity === "warning"
			? "warning"
			: "";

/**
 * The order of the two names in the array is the ranking, not the order of the messages: looks of
 * "", "warning" and "bad" give "bad". An empty list gives "".
 */
const worst_look = (messages: readonly message[]): string => {
	const looks = messages.map(look);
	return ["bad", "warning"].find((look) => looks.includes(look)) ?? "";
};

/** What is typed outside of files has no name. */
const Place = ({ range }: message) =>
	range?.file ? (
		<span class="place">
			<span class="cut">{range.file}</span> {range.from.line}:
			{range.from.chr + 1}
		</span>
	) : null;

/** A click on it goes to what it is about. */
const Message = ({
	project,
	message,
	on_click,
}: {
	project: Project.t;
	message: message;
	on_click?: () => void;
}) => (
	<button
		type="button"
		class="message"
		title={message.text}
		onClick={() => {
			// Closing the popover gives the focus back to the button that opened it. It comes
			// first, so that a jump that moves the focus has the last word. The message in the
			// line itself has no list to close.
			on_click?.();
			State_error.go_to(project, message);
		}}
	>
		<span class={`dot ${look(message)}`} />
		<Place {...message} />{" "}
		<span class={`cut ${look(message)}`}>{message.text}</span>
	</button>
);

/**
 * Shows the current message, and the steps and the full list only if there are at least two. "No
 * mistakes" waits for is_read, so that it isn't claimed before the model has been read.
 */
export function Message_line({ project }: { project: Project.t }) {
	const messages = State_error.errors(project);
	// Counts from 0, while the label counts from 1: index 0 among three messages reads "1 of 3".
	const index = State_error.current_index(project);
	// Undefined if there are no messages, which is what leads to the other branch below.
	const current = messages[index];
	return (
		<div class="row">
			<div class="rest" role="status">
				{current ? (
					<Message project={project} message={current} />
				) : (
					project.is_read.value && <span class="place">No mistakes</span>
				)}
			</div>
			{project.is_compiling.value && (
				<span class="late">Reading the model…</span>
			)}
			{project.is_handing_over.value && (
				<span class="late">Collecting the results…</span>
			)}
			{messages.length > 1 && (
				<>
					<Step project={project} by={-1} />
					<Popover
						name="All messages"
						label={
							<span class={worst_look(messages)}>
								{index + 1} of {messages.length}
							</span>
						}
					>
						{(close) =>
							messages.map((message, place) => (
								<Message
									key={place}
									project={project}
									message={message}
									on_click={close}
								/>
							))
						}
					</Popover>
					<Step project={project} by={1} />
				</>
			)}
		</div>
	);
}

/**
 * Moves the current message through the state, so the line shows the new one when it is drawn
 * again. The button holds just an icon, hence the aria-label.
 */
const Step = ({ project, by }: { project: Project.t; by: 1 | -1 }) => (
	<button
		type="button"
		class="quiet"
		aria-label={by === 1 ? "Next message" : "Previous message"}
		onClick={() => State_error.step(project, by)}
	>
		<Icon shape={by === 1 ? "next" : "previous"} />
	</button>
);
