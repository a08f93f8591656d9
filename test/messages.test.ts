/** What the page and its tools send each other, and what becomes of it when one fails. */
import { expect, test } from "vitest";
import * as Api_types_j from "../core/api/api_types_j.ts";
import * as Dazuz_urazor from "../core/api/dazuz_urazor.ts";
import * as Mailbox from "../core/api/mailbox.ts";
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import * as Zovoz_adu from "../core/api/zovoz_adu.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Nbr from "../core/dataStructures/nbr.ts";
import * as Result_util from "../core/dataStructures/result_util.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";
import * as Runtime_web_workers from "../gui/state/runtime_web_workers.ts";
import { connect_here, turn } from "./tools_here.ts";

/**
 * Matches a failed result that holds exactly one error, since toMatchObject compares the length of
 * arrays. Further fields of the result, such as a status, may be there and are ignored.
 */
const error = (text: string | RegExp) => ({
	kind: "Error",
	error: [{ severity: "error", text: expect.stringMatching(text) }],
});

test("requests are numbered texts, and each answer reaches whoever asked", async () => {
	const posted: string[] = [];
	const mailbox: Dazuz_urazor.mailbox = Mailbox.create();
	const simulator = Dazuz_urazor.client((text) => posted.push(text), mailbox);
	const receive = (text: string, beside?: unknown) =>
		Dazuz_urazor.receive(mailbox, text, beside);
	// The fields left undefined have to be posted as null, as the third expected text shows.
	const limit = { offset: 3, nb_points: undefined, thinned_to: undefined };
	const answers = [
		simulator.simulation_pause(),
		simulator.simulation_continue(""),
		simulator.simulation_detail_plot(limit),
		simulator.simulation_catalog_din(),
		simulator.simulation_detail_log_message(),
	];
	expect(posted).toEqual([
		'{"id":1,"data":"SimulationPause"}',
		'{"id":2,"data":["SimulationContinue",""]}',
		'{"id":3,"data":["SimulationDetailPlot",{"offset":3,"nb_points":null,"thinned_to":null}]}',
		'{"id":4,"data":"SimulationCatalogDIN"}',
		'{"id":5,"data":"SimulationDetailLogMessage"}',
	]);
	const plot = { plot_legend: [], plot_series: [[1, undefined]] };
	// This answer is well formed but of another kind than request 5, so whoever asked gets an
	// error that names SimulationDetailLogMessage instead of a catalog.
	receive('{"id":5,"data":["Ok",["SimulationCatalogDIN",[]],200]}');
	// The order of the keys doesn't matter, and a key that nobody knows, here "new", is passed
	// over.
	receive('{"data":["Ok",["SimulationCatalogDIN",["a"]],200],"id":4,"new":{}}');
	// The plot travels beside the text: the text says only which kind of answer it is, and the
	// result is made of the second argument.
	receive('{"id":3,"data":["Ok","SimulationDetailPlot",200]}', plot);
	receive('{"id":2,"data":["Error",[{"severity":"error","text":"no"}],409]}');
	receive('{"id":1,"data":["Ok","SimulationPause",200]}');
	// Request 1 was answered one line before. A second answer finds nobody waiting, and must
	// neither throw nor upset the count behind is_computing.
	receive('{"id":1,"data":["Ok","SimulationPause",200]}');
	// The answers came in the order 5 to 1, yet each promise holds its own, because the id decides
	// and not the order of arrival.
	expect(await Promise.all(answers)).toMatchObject([
		Result_util.ok(undefined),
		{ ...error("no"), status: "Conflict" },
		Result_util.ok(plot),
		Result_util.ok(["a"]),
		error("SimulationDetailLogMessage"),
	]);
	expect(Mailbox.is_computing(mailbox)).toBe(false);
});

test("whatever is asked of the simulator is answered", async () => {
	const posted: string[] = [];
	// A working manager with two methods spoiled: one throws before it gives a promise, the other
	// succeeds with an infinite plot_period, which can't be written into the answer. Both have to
	// end as an answer with an error.
	const failing = {
		...Vezuz_adodezi.manager(turn),
		simulation_parameter: () => {
			throw new Error("spoiled");
		},
		simulation_load: async () =>
			Result_util.ok({
				warnings: [],
				plot_period: Number.POSITIVE_INFINITY,
				pause_condition: undefined,
				seed: undefined,
			}),
	};
	const handle = Zovoz_adu.on_message(failing, (text) => posted.push(text));
	const empty = JsonUtil.string_of_write(
		{
			pattern_sharing: "No_sharing",
			ast: Ast.empty_compil,
			variable_overwritten: [["k", Nbr.F(2)]],
		},
		Api_types_j.project_parse_codec(Ast_json.codec),
	);
	// Each case is the data of a request and what its answer has to mention. The last one lacks
	// its closing quote, so the whole message is no JSON, and still the answer has to carry the id
	// 7.
	const cases = [
		['"SimulationInfo"', /There is no run.*404/],
		['"SimulationNothing"', /SimulationNothing/],
		['["SimulationContinue"]', /"Error"/],
		['["SimulationDetailPlot",{"offset":null}]', /thinned_to/],
		['"SimulationParameter"', /spoiled/],
		[`["SimulationLoad",${empty}]`, /infinite/],
		['"SimulationInfo', /"Error"/],
	] as const;
	for (const [data, expected] of cases) {
		await handle(`{"id":7,"data":${data}}`);
		// Taking the answer out leaves the list empty, so a request without an answer can't pass
		// on that of the case before.
		const answer = posted.pop();
		expect(answer, data).toMatch(/^{"id":7,"data":\["Error",/);
		expect(answer, data).toMatch(expected);
	}
});

test("if a tool dies, everybody is told", async () => {
	// Connecting is wrapped only to get hold of the function by which each tool reports its death.
	const kill: ((reason: string) => void)[] = [];
	const manager = Runtime_web_workers.web_workers((tool, receive, die) => {
		kill.push(die);
		return connect_here(tool, receive, die);
	});
	const deaths: string[] = [];
	manager.on_death((reason) => deaths.push(reason));
	// These requests are still open when the tools die; simulation_pause below is asked
	// afterwards. Both sorts have to end with the same error rather than wait for good.
	const waiting = [
		manager.file_catalog(),
		manager.project_parse("Compatible_patterns", []),
		manager.simulation_info(),
	];
	expect(manager.is_computing()).toBe(true);
	for (const die of kill) die("out of memory");
	const dead = /has died.*out of memory/;
	for (const answer of [...waiting, manager.simulation_pause()])
		expect(await answer).toMatchObject(error(dead));
	expect(manager.is_running()).toBe(false);
	expect(manager.is_computing()).toBe(false);
	// Every tool was killed, but the listener hears of it once.
	expect(deaths).toEqual([expect.stringMatching(dead)]);
});

test("a tool that says what nobody understands is as good as dead; a closed one is none", async () => {
	// The first text is no JSON, the second has an id but no data. Either one makes the manager
	// give up, and the open request fails as if the tool had died.
	for (const answer of ["", '{"id":1}']) {
		let receive: (text: string) => void = () => {};
		const manager = Runtime_web_workers.web_workers((_, receive_here) => {
			receive = receive_here;
			return { post: () => {}, terminate: () => {} };
		});
		const info = manager.simulation_info();
		receive(answer);
		expect(await info).toMatchObject(error("has died"));
	}
	const closed = Runtime_web_workers.web_workers(connect_here);
	closed.on_death(() => expect.unreachable());
	const info = closed.simulation_info();
	closed.terminate();
	expect(await info).toMatchObject(error("closed"));
	// One more wait after the answer, so that a death told late would still reach the listener,
	// which fails when it is called.
	await turn();
});
