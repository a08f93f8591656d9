/**
 * How long it takes to make patterns ready for a run, and then to find those that a
 * changed site has a part in. The patterns test some of five sites of one agent, so
 * that every change concerns many of them.
 */
import * as Edges from "../core/site_graphs/edges.ts";
import * as Matching from "../core/site_graphs/matching.ts";
import * as Pattern_dag from "../core/site_graphs/pattern_dag.ts";
import * as Pattern_pre_env from "../core/site_graphs/pattern_pre_env.ts";
import { below as draws, signatures } from "../test/site_graphs.ts";
import { contacts, make, read_sketch } from "../test/sketches.ts";
import { time_of_one, timed } from "./measure.ts";

const sigs = signatures("S(a{u p}, b{u p}, c{u p}, d{u p}, e{u p})", "P(s)");
const agents = 1000;
const below = draws(1);

/** Like `S(a{p}, c[.], d[1]), P(s[1])`. */
function random_pattern(): string {
	let partners = "";
	const sites = ["a", "b", "c", "d", "e"].flatMap((site, bond) => {
		const said = below(8);
		if (said === 2) partners += `, P(s[${bond}])`;
		return (
			[[`${site}{u}`], [`${site}{p}`], [`${site}[${bond}]`], [`${site}[.]`]][
				said
			] ?? []
		);
	});
	return `S(${sites.join(", ")})${partners}`;
}

/** States are set and bonds made and broken; each change is looked at twice. */
function observations(matcher: Matching.t, edges: Edges.t): number {
	const found = Matching.nothing_found();
	const { observables_from_internal, observables_from_link } = Matching;
	for (let i = 0; i < 100_000; i++) {
		const agent = below(agents);
		const site = below(5);
		found.length = 0;
		if (below(2) === 0) {
			observables_from_internal(matcher, edges, agent, site, found);
			const state = 1 - Edges.state(edges, agent, site);
			Edges.add_internal(edges, agent, site, state);
			observables_from_internal(matcher, edges, agent, site, found);
			continue;
		}
		observables_from_link(matcher, edges, agent, site, found);
		const partner = agents + 5 * agent + site;
		if (Edges.partner(edges, agent, site) === partner) {
			Edges.remove_link(edges, agent, site, partner, 0);
			Edges.add_free(edges, agent, site);
			Edges.add_free(edges, partner, 0);
		} else Edges.add_link(edges, agent, site, partner, 0);
		observables_from_link(matcher, edges, agent, site, found);
	}
	return 200_000;
}

for (const patterns of [20, 200, 2000])
	for (const level of [
		"No_sharing",
		"Compatible_patterns",
		"Max_sharing",
	] as const) {
		const pre_env = Pattern_pre_env.empty(sigs, []);
		for (let i = 0; i < patterns; i++)
			make(pre_env, read_sketch(sigs, random_pattern()));
		const [{ env, statistics }, finalize] = timed(() =>
			Pattern_dag.finalize(pre_env, level, contacts(sigs)),
		);
		const [matcher, compile] = timed(() => Matching.compile(env));

		const edges = Edges.empty(false);
		for (let id = 0; id < 6 * agents; id++) {
			const type = id < agents ? 0 : 1;
			Edges.add_agent(edges, undefined, sigs, type);
			for (let site = 0; site < (type === 0 ? 5 : 1); site++) {
				Edges.add_free(edges, id, site);
				if (type === 0) Edges.add_internal(edges, id, site, 0);
			}
		}
		const time = time_of_one(() => observations(matcher, edges));
		console.log(
			`${patterns} patterns, ${level}: ${time.toFixed(0)} ns an observation; ` +
				`${finalize} + ${compile} ms to make ready, ` +
				`${statistics.sub_observables} patterns beside them`,
		);
	}
