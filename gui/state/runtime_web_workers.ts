/** The tools of a project, put together behind the one type that the page knows. */
import * as Api_common from "../../core/api/api_common.ts";
import type * as Api_types_j from "../../core/api/api_types_j.ts";
import * as Dazuz_urazor from "../../core/api/dazuz_urazor.ts";
import * as Mailbox from "../../core/api/mailbox.ts";
import type * as Manager from "../../core/api/manager.ts";
import * as Vezuz_adodezi from "../../core/api/vezuz_adodezi.ts";
import * as Zado_dezira from "../../core/api/zado_dezira.ts";
import * as Zazuru_davevu from "../../core/api/zazuru_davevu.ts";
import * as Zuravo_dev from "../../core/api/zuravo_dev.ts";
import type * as LDuvov_compiler from "../../core/compiler/lDuvov_compiler.ts";
import * as JsonUtil from "../../core/dataStructures/jsonUtil.ts";
import * as Ast_json from "../../core/grammar/ast_json.ts";
import type * as Pattern from "../../core/site_graphs/pattern.ts";
import * as Requests from "../../core/Zoze_rep/export/requests.ts";
import * as Turns from "../turns.ts";

const closed = "The project has been closed";

// In workers

type receive = (text: string, beside?: unknown) => void;

/** Starts a tool in another place. What it sends is a text, with a value beside some. */
export type connect = (
	tool: "simulator" | "model handler" | "analyser",
	receive: receive,
	on_death: (reason: string) => void,
) => {
	readonly post: (text: string) => void;
	readonly terminate: () => void;
};

const connect_worker: connect = (tool, receive, on_death) => {
	const worker =
		tool === "simulator"
			? new Worker(new URL("../rorid_worker.ts", import.meta.url), {
					type: "module",
				})
			: tool === "analyser"
				? new Worker(new URL("../zoze_worker.ts", import.meta.url), {
						type: "module",
					})
				: new Worker(new URL("../zidara_worker.ts", import.meta.url), {
						type: "module",
					});
	worker.onmessage = ({ data: [text, beside] }) => receive(text, beside);
	// An error without a message comes from a program that can't be loaded.
	worker.onerror = ({ message = "It can't be started" }) => on_death(message);
	worker.onmessageerror = () => on_death("An answer has got lost");
	return {
		post: (text) => worker.postMessage(text),
		terminate: () => worker.terminate(),
	};
};

/** Each tool has a place of its own, so that the page never waits for them. */
export function web_workers(connect = connect_worker): Manager.t {
	const files: Zazuru_davevu.mailbox = Mailbox.create();
	const simulator: Dazuz_urazor.mailbox = Mailbox.create();
	const analyser = Zado_dezira.client((...listeners) =>
		connect("analyser", ...listeners),
	);
	const connections: ReturnType<connect>[] = [];
	let tell_death: (reason: string) => void;
	const death = new Promise<string>((resolve) => {
		tell_death = resolve;
	});
	const is_running = (): boolean => simulator.end === undefined;
	const end = (reason: string): void => {
		Mailbox.close(files, reason);
		Mailbox.close(simulator, reason);
		analyser.terminate(reason);
		for (const { terminate } of connections) terminate();
	};
	/** Answers how to send it something. */
	const start = (
		tool: Parameters<connect>[0],
		receive: receive,
	): ((text: string) => void) => {
		const die = (problem: string): void => {
			if (!is_running()) return;
			const reason = `The ${tool} has died. ${problem}`;
			end(reason);
			tell_death(reason);
		};
		const receive_or_die: receive = (...message) => {
			try {
				receive(...message);
			} catch (error) {
				die(`Nobody understands what it says: ${error}`);
			}
		};
		const connection = connect(tool, receive_or_die, die);
		connections.push(connection);
		return connection.post;
	};
	const post_file_request = start("model handler", (text) =>
		Zazuru_davevu.receive(files, text),
	);
	const post_request = start("simulator", (...message) =>
		Dazuz_urazor.receive(simulator, ...message),
	);
	return {
		...project(
			Zazuru_davevu.client(post_file_request, files),
			Dazuz_urazor.client(post_request, simulator),
			analyser,
		),
		is_running,
		is_computing: () =>
			Mailbox.is_computing(files) ||
			Mailbox.is_computing(simulator) ||
			analyser.is_computing(),
		terminate: () => end(closed),
		on_death: (listener) => {
			death.then(listener);
		},
	};
}

// In the page

/** For places without workers. `pause` lets the page go first. */
export function embedded(pause = Turns.between_events()): Manager.t {
	const mailbox: Zazuru_davevu.mailbox = Mailbox.create();
	const handle = Zuravo_dev.on_message(pause, (text) =>
		Zazuru_davevu.receive(mailbox, text),
	);
	const simulator = Vezuz_adodezi.manager(pause);
	const analyser = Zado_dezira.client((receive) => {
		const state = Requests.create();
		const serve = async (text: string) => {
			await pause();
			const answer = Requests.answer_message(state, text);
			if (answer !== undefined) receive(answer);
		};
		return { post: serve, terminate: () => {} };
	});
	return {
		...project(
			Zazuru_davevu.client(handle, mailbox),
			{
				...simulator,
				simulation_load: (project) =>
					simulator.simulation_load({
						...project,
						ast: JsonUtil.read_of_string(project.ast, Ast_json.codec),
					}),
			},
			analyser,
		),
		is_running: () => true,
		is_computing: () =>
			Mailbox.is_computing(mailbox) || analyser.is_computing(),
		terminate: () => {
			Mailbox.close(mailbox, closed);
			analyser.terminate(closed);
			simulator.simulation_delete();
		},
		on_death: () => {},
	};
}

// From the files to the simulator

/** A call of `project_parse`, by what it is going to answer. */
type reading = { answer: Manager.answer<Api_types_j.simulation_model> };

function project(
	files: Zazuru_davevu.t,
	simulator: Vezuz_adodezi.t<string>,
	{ initialise, ...analyser }: Zado_dezira.t,
): Omit<Manager.t, "is_running" | "is_computing" | "terminate" | "on_death"> {
	let latest: reading = {
		answer: Promise.resolve(
			Api_common.error_result("There is no model to run yet"),
		),
	};
	/** The one that a start waits for: it goes on although a newer one has come. */
	let awaited = latest;

	const read = async (
		reading: reading,
		sharing: Pattern.sharing_level,
		overwritten: LDuvov_compiler.overwrites,
	): Manager.answer<Api_types_j.simulation_model> => {
		const is_wanted = () => reading === latest || reading === awaited;
		const ast = await files.secret_project_parse();
		// Otherwise the start would find this model in the place of its own.
		if (reading !== awaited) await awaited.answer;
		if (!is_wanted()) return latest.answer;
		const compiled = await Api_common.on_ok_then(ast, (ast) =>
			simulator.simulation_load({
				pattern_sharing: sharing,
				ast,
				variable_overwritten: overwritten,
			}),
		);
		if (reading === latest && ast.kind === "Ok" && compiled.kind === "Ok")
			initialise(ast.value);
		return is_wanted() ? compiled : latest.answer;
	};

	return {
		...files,
		...simulator,
		...analyser,
		project_parse: (sharing, overwritten) => {
			const reading = { ...latest };
			latest = reading;
			reading.answer = read(reading, sharing, overwritten);
			return reading.answer;
		},
		simulation_start: async (parameter) => {
			awaited = latest;
			return Api_common.on_ok_then(await awaited.answer, () =>
				simulator.simulation_start(parameter),
			);
		},
	};
}
