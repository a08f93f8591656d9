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
import * as Shell from "./shell.ts";
import * as Story_tool from "./story_tool.ts";

/** `on_failed_start` is told why the simulator has ended before it has ever answered. */
export function processes(
	start_program: Local_programs.start,
	on_failed_start: (reason: string) => void,
	connect_analyser = Runtime_web_workers.connect_analyser_worker,
): Manager.t {
	/** Starts a program that speaks in messages. It says them piece by piece. */
	const start_speaker = (...program: Parameters<Local_programs.start>) => {
		const { write, end } = start_program(...program);
		const messages_of = Message_stream.writer();
		return {
			post: (text: string): void => {
				for (const message of messages_of(text)) write(message);
			},
			terminate: end,
		};
	};
	const connect: Remote_tools.connect<"simulator"> = (_, receive, on_death) => {
		let has_answered = false;
		return start_speaker(
			"DuvovSwitchman",
			(piece) => {
				has_answered = true;
				receive(piece);
			},
			(reason) => (has_answered ? on_death(reason) : on_failed_start(reason)),
		);
	};
	const stories = Story_tool.create((receive, on_death) => {
		const read = Message_stream.reader(receive);
		const { post, terminate } = start_speaker("Vezova", read, on_death);
		return { post: (message) => post(message.join("")), terminate };
	});
	const mailboxes = {
		files: Mailbox.create(),
		simulator: Mailbox.create(),
	} satisfies Switchman_client.mailboxes;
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
	const tools = Switchman_client.client(post, mailboxes, Shell.take_file);
	return {
		...stories,
		...tools,
		...Analyser_tool.follow(analyser, tools),
		...life,
	};
}
