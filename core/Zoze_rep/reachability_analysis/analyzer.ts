/**
 * What can never happen. Facts about agents, their sites and bonds grow together until
 * no rule adds one. How many agents there are, and how fast rules are, is left out: what
 * has been found may happen, what hasn't never does.
 */
import type * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";
import * as Contact_map_domain from "./contact_map_domain.ts";
import * as Counters_domain from "./counters_domain.ts";
import * as Parallel_bonds from "./parallel_bonds.ts";
import * as Site_across_bonds_domain from "./site_across_bonds_domain.ts";
import * as Views_domain from "./views_domain.ts";

/**
 * A step is a mixture that the run begins with, a rule, or a site that is set free
 * because a rule removes or takes away its partner.
 */
type step = {
	readonly change: Cctolva_sig.change;
	/** The steps that follow it, as partners that it doesn't name are lost. */
	readonly releases: Set<number>;
	is_applied: boolean;
};

export type t = {
	readonly complex: Cctolva_sig.complex;
	readonly queue: Composite_domain.t;
	readonly steps: step[];
	/** By site, then by the value that it loses: the step that sets it free. */
	readonly released: readonly Map<number, number>[];
	/** By type: its fact, and whether there are such agents. */
	readonly types: readonly { readonly fact: number; is_there: boolean }[];
	readonly views: Views_domain.t;
	readonly contact_map: Contact_map_domain.t;
	readonly across_bonds: Site_across_bonds_domain.t;
	readonly parallel_bonds: Parallel_bonds.t;
	readonly counters: Counters_domain.t;
};

/**
 * Many sites that have to do with each other two by two may have more combinations than
 * there is room for. Then it begins anew, and looks at fewer sites together.
 */
export function analyse(
	complex: Cctolva_sig.complex,
	most_sites = Infinity,
): t {
	const queue = Composite_domain.create();
	const t: t = {
		complex,
		queue,
		steps: [],
		released: complex.handler.sites.map(() => new Map()),
		types: complex.handler.agents.map(() => ({
			fact: Composite_domain.new_fact(queue),
			is_there: false,
		})),
		views: Views_domain.create(queue, complex, most_sites),
		contact_map: Contact_map_domain.create(queue),
		across_bonds: Site_across_bonds_domain.create(queue, complex),
		parallel_bonds: Parallel_bonds.create(queue, complex.handler),
		counters: Counters_domain.create(queue, complex),
	};
	for (const change of [...complex.rules, ...complex.initial])
		add_step(t, change);
	Composite_domain.run(queue, (step) => {
		look_at(t, t.steps[step]);
		return t.views.unwieldy === 0;
	});
	return t.views.unwieldy === 0
		? t
		: analyse(complex, Math.floor(t.views.unwieldy / 2));
}

function add_step({ queue, steps }: t, change: Cctolva_sig.change): number {
	const step =
		steps.push({
			change,
			releases: new Set(),
			is_applied: false,
		}) - 1;
	queue.waiting.add(step);
	return step;
}

function look_at(t: t, step: step): void {
	const { change } = step;
	const values = may_occur(t, change);
	if (values === undefined) return;
	step.is_applied = true;
	change.agents.forEach((agent, place) => {
		const type = t.types[agent.type];
		if (!type.is_there) {
			type.is_there = true;
			Composite_domain.grow(t.queue, type.fact);
		}
		Views_domain.add(t.views, agent, values.found[place]);
	});
	Contact_map_domain.apply(t.contact_map, values);
	Site_across_bonds_domain.apply(t.across_bonds, values);
	Parallel_bonds.apply(t.parallel_bonds, values);
	Counters_domain.apply(t.counters, values);
	for (const { agent, site } of change.lost)
		for (const value of Communication.before(values, agent, site))
			if (value !== Handler.free) step.releases.add(release(t, site, value));
}

/**
 * What is known of the agents if the left side may be found somewhere. It is told sooner
 * with `others`, which `Communication.create` explains.
 */
export function may_occur(
	t: t,
	change: Cctolva_sig.change,
	others?: readonly Cctolva_sig.agent[],
): Communication.t | undefined {
	for (const { type, left } of change.agents) {
		if (left === undefined) continue;
		Composite_domain.read(t.queue, t.types[type].fact);
		if (!t.types[type].is_there) return undefined;
	}
	const values = Communication.create(t.views, change, others);
	return values &&
		Contact_map_domain.may_apply(t.contact_map, values) &&
		Parallel_bonds.may_apply(t.parallel_bonds, values) &&
		Site_across_bonds_domain.may_apply(t.across_bonds, values) &&
		Counters_domain.may_apply(t.counters, values)
		? values
		: undefined;
}

/** The step that frees the partner of a site with this value. */
function release(t: t, site: number, value: number): number {
	const { handler } = t.complex;
	const partner = Handler.partners(handler, site)[value - 1];
	const lost = Handler.bound_to(handler, partner, site);
	let step = t.released[partner].get(lost);
	if (step === undefined) {
		const state = (value: number): Cctolva_sig.state => ({
			from: value,
			to: value,
			partner: undefined,
			added: 0,
		});
		step = add_step(t, {
			agents: [
				{
					type: handler.sites[partner].agent_type,
					named: [partner],
					left: new Map([[partner, state(lost)]]),
					right: new Map([[partner, state(Handler.free)]]),
				},
			],
			made: [],
			kept: [],
			broken: [],
			lost: [],
		});
		t.released[partner].set(lost, step);
	}
	return step;
}

// Results

/** The rules that never apply, the last one first. */
export const dead_rules = ({
	complex,
	steps,
}: t): readonly Cctolva_sig.rule[] =>
	complex.rules.filter((_, rule) => !steps[rule].is_applied).reverse();

/** The types that never appear, the last one first. */
export const dead_agents = ({ types }: t): readonly number[] =>
	types.flatMap(({ is_there }, type) => (is_there ? [] : [type])).reverse();
