/** Lists what the numbers of a model stand for. */
import * as Public_data from "../../api/public_data.ts";
import type * as Json from "../../dataStructures/json.ts";
import * as Handler from "./handler.ts";
import * as Site_graphs from "./site_graphs.ts";

/** Each line begins with what it is about. */
export function print_handler(handler: Handler.t, sink: Json.sink): void {
	// Writes the site inside its agent, as a pattern that says nothing of the other sites.
	const text = (site: number, said: Site_graphs.said): string =>
		Public_data.print_site_graph([
			Site_graphs.agent(handler, handler.sites[site].agent_type, [
				[site, said],
			]),
		]);
	handler.agents.forEach(({ name }, type) => {
		sink(`agents: ${type}: ${name}\n`);
	});
	// Each kind of line has its own pass, so that all sites are listed before the first state.
	handler.sites.forEach((_, site) => {
		sink(`sites: ${site}: ${text(site, Site_graphs.anything)}\n`);
	});
	handler.sites.forEach((_, site) => {
		for (let value = 0; value < Handler.values(handler, site); value++)
			sink(
				`states: ${site}: ${value}: ${text(site, Site_graphs.value(value))}\n`,
			);
	});
	handler.sites.forEach((_, site) => {
		Handler.partners(handler, site).forEach((partner, i) => {
			// Asks from the partner's point of view. `duals: 3: 1: 5: 2` says that value 1 of site
			// 3 is a bond to site 5, for which that same bond is value 2. The 1 is added because
			// value 0 is free.
			const value = Handler.bound_to(handler, partner, site);
			sink(`duals: ${site}: ${i + 1}: ${partner}: ${value}\n`);
		});
	});
}
