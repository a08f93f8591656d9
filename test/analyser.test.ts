/** What the analyser answers about a model. */
import { expect, test } from "vitest";
import type * as User_graph from "../core/site_graphs/user_graph.ts";
import * as Requests from "../core/Zoze_rep/export/requests.ts";
import { analyser } from "./analyser.ts";

/** `A(x{u p}[y.B])` for each agent type. */
function print([line]: User_graph.connected_component): readonly string[] {
	return line.map((node) => {
		const sites = node?.node_sites.map(({ site_name, site_type }) => {
			if (site_type.kind === "Counter") return site_name;
			const { port_links, port_states } = site_type.port;
			const partners =
				port_links.kind === "Links"
					? port_links.targets.map(([[, agent], site]) => {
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
	const { accuracy, map } = get_contact_map(undefined);
	expect(accuracy).toBe("low");
	expect(print(map)).toEqual([
		"A(x{}[x.B r.C], y{u p}[x.B])",
		"B(x{}[x.A y.A])",
		"C(n{}[], r{}[x.A r.C])",
		"D()",
	]);
});

test("requests are answered by their number, anything else is ignored", () => {
	const state = Requests.create();
	const cases = [
		[
			'{"data":["contact map",null],"id":3}',
			'{"id":3,"code":"SUCCESS","data":{"contact map":{"accuracy":"low","map":[[]]}}}',
		],
		['{"id":4,"data":["contact map","huge"]}', /^{"id":4,"code":"ERROR",/],
		['{"id":5,"data":["what"]}', /"ERROR".*can't do/],
		['{"id":6,"data":["initialise",3]}', /"ERROR"/],
		['{"id":7,"data":["node positions"]}', /"SUCCESS","data":\[\]/],
		['{"id":"8","data":["node positions"]}', undefined],
		['{"id":9,"data":["node positions"],"more":1}', undefined],
		["what", undefined],
	] as const;
	for (const [request, answer] of cases) {
		const text = Requests.answer_message(state, request);
		if (answer instanceof RegExp) expect(text).toMatch(answer);
		else expect(text).toBe(answer);
	}
});
