/** Small patterns, written for people. */
import type * as Public_data from "../../api/public_data.ts";
import * as Marks from "../../dataStructures/marks.ts";
import type * as Cctolva_sig from "./cctolva_sig.ts";
import * as Handler from "./handler.ts";

/**
 * What is said of a site: one of its values, the number of a bond, that it has some partner
 * or any value, or that it exists.
 */
export type said =
	| { readonly kind: "Value"; readonly value: number }
	| { readonly kind: "Bond"; readonly bond: number }
	| { readonly kind: "Bound" }
	| { readonly kind: "Anything" }
	| { readonly kind: "Nothing" }
	| {
			readonly kind: "Range";
			/**
			 * Both bounds belong to the range, and an infinite one is left out when written.
			 */
			readonly from: number;
			readonly to: number;
	  };

/** Sites come by name, and a site with states and bonds is one. */
export function agent(
	handler: Handler.t,
	type: number,
	sites: Iterable<readonly [site: number, said: said]>,
): Public_data.agent {
	// States and bonds of one site have separate numbers but share a name, so they meet in one
	// entry here.
	const states = new Map<string, Public_data.site_state>();
	// A map keeps the order of insertion, so sorting by number makes the result independent of the
	// caller's order. The spread makes a copy, which leaves the caller's list as it was.
	for (const [site, said] of [...sites].sort(([a], [b]) => a - b)) {
		const { name } = handler.sites[site];
		// `state` gives only the fields it speaks of, so what an earlier number said under the
		// same name is kept: a state and then a bond fill `prop` and `bind` of one site.
		states.set(name, {
			...(states.get(name) ?? unknown),
			...state(handler, site, said),
		});
	}
	return {
		agent: handler.agents[type].name,
		interface: [...states].map(([site, stateslist]) => ({ site, stateslist })),
	};
}

/** An agent whose sites have these values. */
export const with_values = (
	handler: Handler.t,
	type: number,
	values: readonly (readonly [site: number, value: number])[],
): Public_data.agent =>
	agent(
		handler,
		type,
		values.map(([site, one]) => [site, value(one)]),
	);

/** An agent as one side of a rule has it. */
export const with_side = (
	handler: Handler.t,
	type: number,
	side: Cctolva_sig.side,
): Public_data.agent =>
	agent(
		handler,
		type,
		[...side].map(([site, { from, to }]) => [
			site,
			handler.sites[site].kind === "Counter"
				? { kind: "Range", from, to }
				: from === to
					? value(from)
					: { kind: "Bound" },
		]),
	);

/**
 * Gives every entry all its fields, even those that nobody speaks of.
 */
const unknown: Public_data.site_state = {
	prop: undefined,
	bind: undefined,
	counter: undefined,
};

function state(
	handler: Handler.t,
	site: number,
	said: said,
): Partial<Public_data.site_state> {
	// Adds no field, but `agent` still lists the site by its name.
	if (said.kind === "Nothing") return {};
	if (said.kind === "Bond")
		return { bind: { kind: "Bond_id", bond: said.bond } };
	if (said.kind === "Range") {
		// Turns an infinite bound into `undefined`, so 2 to Infinity becomes `inf` 2 without a
		// `sup`.
		const finite = (bound: number) =>
			Number.isFinite(bound) ? bound : undefined;
		return { counter: { inf: finite(said.from), sup: finite(said.to) } };
	}
	const one = handler.sites[site];
	// Needs no look at the kind of the site, since only sites with bonds can be bound.
	if (said.kind === "Bound") return { bind: { kind: "Bound_to_unknown" } };
	if (said.kind === "Anything")
		switch (one.kind) {
			case "States":
				return { prop: Marks.any_state };
			case "Bonds":
				return { bind: { kind: "Wildcard" } };
			case "Counter":
				// Goes round once more with the declared bounds, so that infinite ones are dropped
				// in the same place.
				return state(handler, site, {
					kind: "Range",
					from: one.min,
					to: one.max,
				});
		}
	// Only a single value is left from here on. For states it is an index into the declared names.
	if (one.kind === "States") return { prop: one.states[said.value] };
	if (said.value === Handler.free) return { bind: { kind: "Free" } };
	// Free takes value 0, so value 1 is the first partner in the list. The test for free has to
	// come before, or the index would be -1.
	const partner =
		handler.sites[Handler.partners(handler, site)[said.value - 1]];
	return {
		bind: {
			kind: "Binding_type",
			agent: handler.agents[partner.agent_type].name,
			site: partner.name,
		},
	};
}

export const value = (value: number): said => ({ kind: "Value", value });

export const bond = (bond: number): said => ({ kind: "Bond", bond });

export const nothing: said = { kind: "Nothing" };

export const anything: said = { kind: "Anything" };
