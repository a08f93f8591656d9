/**
 * The tools of a project as local programs. They have more memory than a page may use, and
 * go on while the page is busy.
 */
import * as Mailbox from "../../core/api/mailbox.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Message_stream from "../../core/api/message_stream.ts";
import * as Switchman_client from "../../core/api/switchman_client.ts";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Analyser_tool from "./analyser_tool.ts";
import type * as Local_programs from "./local_programs.ts";
import * as Remote_tools from "./remote_tools.ts";
import * as Runtime_web_workers from "./runtime_web_workers.ts";
import * as Story_tool from "./story_tool.ts";

const programs = { simulator: "DuvovSwitchman" } as const;

/** `on_failed_start` is told why a program has ended before it has ever answered. */
export function processes(
	start_program: Local_programs.start,
	on_failed_start: (reason: string) => void,
	connect_analyser = Runtime_web_workers.connect_analyser_worker,
): Manager.t {
	const connect: Remote_tools.connect<keyof typeof programs> = (
		tool,
		receive,
		on_death,
	) => {
		let has_answered = false;
		const program = start_program(
			programs[tool],
			(piece) => {
				has_answered = true;
				receive(piece);
			},
			(reason) => (has_answered ? on_death(reason) : on_failed_start(reason)),
		);
		const messages_of = Message_stream.writer();
		return {
			post: (text) => {
				for (const message of messages_of(text)) program.write(message);
			},
			terminate: program.end,
		};
	};
	const mailboxes = {
		files: Mailbox.create(),
		simulator: Mailbox.create(),
	} satisfies Switchman_client.mailboxes;
	const stories = Story_tool.create(Runtime_web_workers.connect_story_worker);
	const analyser = Zado_dezira.client(connect_analyser);
	const { start, life } = Remote_tools.create(
		connect,
		Object.values(mailboxes),
		[stories, analyser],
	);
	const post = start(
		"simulator",
		Message_stream.reader((...message) =>
			Switchman_client.receive(mailboxes, ...message),
		),
	);
	const tools = Switchman_client.client(post, mailboxes);
	return {
		...stories,
		...tools,
		...Analyser_tool.follow(analyser, tools),
		...life,
	};
}
