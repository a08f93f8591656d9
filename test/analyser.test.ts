/** What the analyser answers about a model, and to whom. */
import * as fs from "node:fs";
import { expect, test } from "vitest";
import * as Zado_dezira from "../core/api/zado_dezira.ts";
import type * as Json from "../core/dataStructures/json.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Ast_json from "../core/grammar/ast_json.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import type * as User_graph from "../core/site_graphs/user_graph.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import { analyser } from "./analyser.ts";
import * as Models from "./models.ts";
import { managers, turn } from "./tools_here.ts";

/** `A(x{u p}[y.B])` for each agent type. */
function print([line]: User_graph.connected_component): readonly string[] {
	// Positions in the line are the numbers by which links name an agent, so a node can't be
	// printed without the rest of its line.
	return line.map((node) => {
		const sites = node?.node_sites.map(({ site_name, site_type }) => {
			// Only a site of kind Counter is printed as a bare name. The counter n of C in the
			// test below comes out as n{}[], so the contact map hands it over as a port without
			// states or partners.
			if (site_type.kind === "Counter") return site_name;
			const { port_links, port_states } = site_type.port;
			// Links of another kind than a list have no partners to name and print as [].
			const partners =
				port_links.kind === "Links"
					? port_links.targets.map(([[, agent], site]) => {
							// The first number of the target's pair is skipped, the second picks
							// the partner in this line. A target [[0, 1], 0] in a line of A and B,
							// with x the first site of B, gives x.B.
							const partner = line[agent];
							return `${partner?.node_sites[site].site_name}.${partner?.node_type}`;
						})
					: [];
			return `${site_name}{${port_states?.join(" ")}}[${partners.join(" ")}]`;
		});
		return `${node?.node_type}(${sites?.join(", ")})`;
	});
}

test("the quick contact map has all that the model writes", () => {
	const { get_contact_map } = analyser(`
%agent: C(n{=0/+=2}, r[r.C x.A])
%agent: A(y{u p}[x.B], x[x.B r.C])
%agent: B(x[x.A y.A x.B])
%agent: D()
A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 1, 1
A(y[x.B], x[#/.]) @ 1
%init: 1 C(r[1]), C(r[1])
%mod: [T] > 3 do $ADD 1 A(x[1]), C(r[1]);
%obs: 'no' |B(x[1]), B(x[1])|
`);
	// No accuracy is asked for here, and the answer then is the low one.
	const { accuracy, map } = get_contact_map(undefined);
	expect(accuracy).toBe("low");
	expect(print(map)).toEqual([
		"A(x{}[x.B r.C], y{u p}[x.B])",
		"B(x{}[x.A y.A])",
		"C(n{}[], r{}[x.A r.C])",
		"D()",
	]);
});

// The cases share one state and run in order. Node positions are an empty list before any model is
// given, but an error once the number 3 has been handed over as a model. A number in quotes, a
// further key or text that is no JSON gets no reply at all.
test("requests are answered by their number, anything else is ignored", () => {
	const state = Requests.create();
	const cases = [
		[
			'{"data":["contact map",null],"id":3}',
			'{"id":3,"code":"SUCCESS","data":{"contact map":{"accuracy":"low","map":[[]]}}}',
		],
		['{"id":4,"data":["contact map","huge"]}', /^{"id":4,"code":"ERROR",/],
		['{"id":5,"data":["what"]}', /"ERROR".*can't do/],
		['{"id":6,"data":["node positions"]}', /"SUCCESS","data":\[\]/],
		// What is no model is told to whoever asks about it.
		['{"id":7,"data":["initialise",3]}', /"SUCCESS","data":null/],
		['{"id":7,"data":["node positions"]}', /"ERROR"/],
		['{"id":"8","data":["node positions"]}', undefined],
		['{"id":9,"data":["node positions"],"more":1}', undefined],
		["what", undefined],
	] as const;
	for (const [request, answer] of cases) {
		// An ignored request gives undefined, which is compared like any other exact answer.
		const text = Requests.answer_message(state, request);
		if (answer instanceof RegExp) expect(text).toMatch(answer);
		else expect(text).toBe(answer);
	}
});

test("a model that names what it doesn't declare has no result", () => {
	// The text is read without the compile step that the helper analyser takes first, since this
	// model has two mistakes: the site y and the agent B are not declared. Each request has to
	// report both, hence the length 2.
	const { ast } = Model_text.read([
		{ name: "model", text: "%agent: A(x)\nA(y[.]), B() @ 1" },
	]);
	const state = Requests.create();
	// The rest parameter gathers tag and values into the one array that a request consists of.
	const ask = (...request: Json.t[]) => Requests.answer(state, request);
	ask("initialise", Ast_json.codec.to_json(ast));
	for (const tag of ["contact map", "dead rules"])
		expect(ask(tag)).toMatchObject({
			code: "ERROR",
			data: expect.objectContaining({ length: 2 }),
		});
	// An error lasts no longer than its model: after an empty one, the same state answers with
	// success.
	ask("initialise", Ast_json.codec.to_json(Ast.empty_compil));
	expect(ask("dead rules")).toMatchObject({ code: "SUCCESS" });
});

test("every model has an answer to every request, and keeps it", () => {
	// The path is relative to the directory in which the tests are started, and each entry has to
	// be a readable file.
	const examples = fs
		.readdirSync("examples")
		.map((name) => fs.readFileSync(`examples/${name}`, "utf8"));
	const models = Object.values(Models).filter((one) => typeof one === "string");
	for (const text of [...examples, ...models]) {
		const results = analyser(text);
		// Calls each method once, in the order of the results. Those that end in _node get no
		// value, the others an accuracy. A refused request throws in the helper, which fails the
		// test.
		const all = () =>
			Object.entries(results).map(([method, result]) =>
				(result as (accuracy?: string) => unknown)(
					method.endsWith("_node") ? undefined : "medium",
				),
			);
		// The second round asks the same state again after the first is complete, so an answer
		// that changed what is stored would show as a difference.
		expect(all()).toEqual(all());
	}
});

// The analyser of a project

test.each(managers)(
	"a model that compiles is analysed, %s",
	async (_, start) => {
		const manager = start();
		expect(await manager.get_dead_rules()).toMatchObject({ kind: "Error" });
		await manager.file_create(
			0,
			"model",
			"%agent: A(x{u p})\n'r' A(x{p/u}) @ 1",
		);
		await manager.project_parse("Compatible_patterns", []);
		const result = await manager.get_dead_rules();
		expect(result).toMatchObject({
			value: [
				{ label: "r", ast: "A(x{p/u})", position: { from: { line: 2 } } },
			],
		});
		// The state v is not declared, so this text gives no new model, and the result of the
		// previous one has to remain.
		await manager.file_update("model", "%agent: A(x{u p})\nA(x{v}) @ 1");
		await manager.project_parse("Compatible_patterns", []);
		expect(await manager.get_dead_rules()).toEqual(result);
		manager.terminate();
		// A question that comes after the end is answered with an error instead of being left
		// open.
		expect(await manager.get_dead_rules()).toMatchObject({ kind: "Error" });
	},
);

test("an analyser that is overtaken or fails is replaced with the next model", async () => {
	const started: {
		readonly posted: string[];
		readonly receive: (text: string) => void;
		readonly die: (reason: string) => void;
		is_ended: boolean;
	}[] = [];
	// Stands in for whatever runs the analyser: each start adds one record to the list, through
	// which the test reads what was posted and plays the answers or the death of that worker.
	const client = Zado_dezira.client((receive, die) => {
		// The record in the list and the functions given to the client have to share this one
		// object, or is_ended would never be seen to change.
		const own = { posted: [] as string[], receive, die, is_ended: false };
		started.push(own);
		return {
			post: (text) => own.posted.push(text),
			terminate: () => {
				own.is_ended = true;
			},
		};
	});
	// The model is JSON text already and is put into the request as it is. Numbers begin at 1.
	client.initialise('{"a":1}');
	const [first] = started;
	expect(first.posted).toEqual(['{"id":1,"data":["initialise",{"a":1}]}']);
	first.receive('{"id":1,"code":"SUCCESS","data":null}');
	// The client takes in the answer before the next model comes. The worker is then idle and is
	// used again, so only one is ever started up to here.
	await turn();
	client.initialise("{}");
	first.receive('{"id":2,"code":"SUCCESS","data":null}');
	await turn();
	expect(started.length).toBe(1);

	const waiting = client.get_contact_map("medium");
	expect(first.posted[2]).toBe('{"id":3,"data":["contact map","medium"]}');
	// The contact map is still unanswered when this model arrives. The first worker is ended, a
	// second is started, and the waiting question resolves as overtaken.
	client.initialise("{}");
	expect(Zado_dezira.is_overtaken(await waiting)).toBe(true);
	expect(started.map(({ is_ended }) => is_ended)).toEqual([true, false]);

	const [, second] = started;
	const lost = client.get_dead_agents();
	// A death settles the open question with its reason as an error, which is not the same as
	// being overtaken.
	second.die("out of memory");
	expect(await lost).toMatchObject({
		error: [{ text: expect.stringMatching("out of memory") }],
	});
	expect(Zado_dezira.is_overtaken(await client.get_dead_agents())).toBe(false);
	// The dead worker is replaced only now that there is a model for a new one. Its requests are
	// numbered from 1 again, so the question after the model has number 2.
	client.initialise("{}");
	const refused = client.get_dead_agents();
	started[2].receive(
		'{"id":2,"code":"ERROR","data":[{"severity":"error","text":"no"}]}',
	);
	expect(await refused).toMatchObject({ error: [{ text: "no" }] });
	// A whole influence map is only handed on.
	const whole = client.get_influence_map_raw("high");
	// Parsing and writing this anew would give {"a":1.5}. The spaces and the last 0 show that the
	// text has not been touched.
	started[2].receive('{"id":3,"code":"SUCCESS","data":{ "a": 1.50 }}');
	expect(await whole).toMatchObject({ value: '{ "a": 1.50 }' });
});
