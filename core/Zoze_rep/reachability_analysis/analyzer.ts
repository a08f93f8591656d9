/**
 * What can never happen. Facts about agents, their sites and bonds grow together until
 * no rule adds one. How many agents there are, and how fast rules are, is left out: what
 * has been found may happen, what hasn't never does.
 */
import * as Public_data from "../../api/public_data.ts";
import * as Intervalles from "../abstract_domains/intervalles.ts";
import * as Matrix_interval_product from "../abstract_domains/matrix_interval_product.ts";
import * as Octagon from "../abstract_domains/octagon.ts";
import * as Cctolva_sig from "../frontend/cctolva_sig.ts";
import * as Handler from "../frontend/handler.ts";
import * as Site_graphs from "../frontend/site_graphs.ts";
import * as Communication from "./communication.ts";
import * as Composite_domain from "./composite_domain.ts";
import * as Contact_map_domain from "./contact_map_domain.ts";
import * as Counters_domain from "./counters_domain.ts";
import * as Parallel_bonds from "./parallel_bonds.ts";
import * as Settings from "./settings.ts";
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
	readonly settings: Settings.t;
	readonly queue: Composite_domain.t;
	/** The rules, the mixtures, then the sites that are set free. */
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
	settings: Settings.t = Settings.whole,
	most_sites = settings.views ? Infinity : 1,
): t {
	const queue = Composite_domain.create((step) =>
		log(t, "high", () => `${step_name(t, step)} waits`),
	);
	const t: t = {
		complex,
		settings,
		queue,
		steps: [],
		released: complex.handler.sites.map(() => new Map()),
		types: complex.handler.agents.map(() => ({
			fact: Composite_domain.new_fact(queue),
			is_there: false,
		})),
		views: Views_domain.create(queue, complex, most_sites),
		contact_map: Contact_map_domain.create(queue),
		across_bonds: Site_across_bonds_domain.create(
			queue,
			// Without rules, there are no sites that belong together.
			settings.sites_across_bonds ? complex : { ...complex, rules: [] },
		),
		parallel_bonds: Parallel_bonds.create(queue, complex.handler),
		counters: counters(queue, complex, settings),
	};
	for (const change of [...complex.rules, ...complex.initial])
		add_step(t, change);
	Composite_domain.run(queue, (step) => {
		look_at(t, step);
		return t.views.unwieldy === 0;
	});
	if (t.views.unwieldy === 0) return t;
	const fewer = Math.floor(t.views.unwieldy / 2);
	log(t, "medium", () => `Begins anew, with ${fewer} sites together at most`);
	return analyse(complex, settings, fewer);
}

function counters(
	queue: Composite_domain.t,
	complex: Cctolva_sig.complex,
	settings: Settings.t,
): Counters_domain.t {
	switch (settings.counters) {
		case "mi":
			return Counters_domain.make(queue, complex, Matrix_interval_product);
		case "non-rel":
			return Counters_domain.make(queue, complex, Intervalles);
		case "oct":
			return Counters_domain.make(queue, complex, Octagon);
	}
}

function add_step({ queue, steps }: t, change: Cctolva_sig.change): number {
	const step =
		steps.push({
			change,
			releases: new Set(),
			is_applied: false,
		}) - 1;
	Composite_domain.wait(queue, step);
	return step;
}

function look_at(t: t, number: number): void {
	const step = t.steps[number];
	const { change } = step;
	log(t, "full", () => `\tApplying ${step_name(t, number)}:`);
	const values = may_occur(t, change);
	const answer = values === undefined ? "not satisfied yet" : "satisfied";
	log(t, "full", () => `\t\tthe precondition is ${answer}`);
	if (values === undefined) return;
	if (!step.is_applied)
		log(t, "medium", () => `${step_name(t, number)} applies`);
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
	if (t.settings.double_bonds) Parallel_bonds.apply(t.parallel_bonds, values);
	t.counters.apply(values);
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
		(t.settings.contact_map === "static" ||
			Contact_map_domain.may_apply(t.contact_map, values)) &&
		(!t.settings.double_bonds ||
			Parallel_bonds.may_apply(t.parallel_bonds, values)) &&
		Site_across_bonds_domain.may_apply(t.across_bonds, values) &&
		t.counters.may_apply(values)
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

// What is told of the work

function log({ settings }: t, level: Settings.level, line: () => string): void {
	if (settings.log && Settings.tells(settings.log, level))
		settings.log.write(line());
}

function step_name({ complex, steps }: t, step: number): string {
	const { handler, rules, initial } = complex;
	if (step < rules.length) return Cctolva_sig.name_of_rule(rules[step]);
	const mixture = step - rules.length;
	if (mixture < initial.length) return `initial mixture ${mixture + 1}`;
	const [{ type, left }] = steps[step].change.agents;
	const sites = [...(left ?? [])].map(
		([site, { from }]) => [site, from] as const,
	);
	const freed = Site_graphs.with_values(handler, type, sites);
	return `${Public_data.print_site_graph([freed])} set free`;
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
