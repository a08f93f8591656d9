/** What interventions do to a run, and what they make it tell. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import * as Loc from "../dataStructures/loc.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Matching from "../site_graphs/matching.ts";
import type * as Pattern from "../site_graphs/pattern.ts";
import * as Dezad_uzizovo from "../terms/dezad_uzizovo.ts";
import type * as Interventions from "../terms/interventions.ts";
import type * as Primitives from "../terms/primitives.ts";
import type * as Trace from "../trace/trace.ts";
import * as Graph_state from "./graph_state.ts";
import * as Plot_line from "./plot_line.ts";
import * as Recordings from "./recordings.ts";
import * as Root_sets from "./root_sets.ts";
import * as Rule_interpreter from "./rule_interpreter.ts";
import * as Tracking from "./tracking.ts";

/**
 * To be called before effects that come only once. Agents are then drawn in the order
 * of their numbers, not in one that depends on which patterns the run has known from
 * its start: so a typed effect is the same when the run is repeated with it.
 */
export function prepare(
	{ roots }: Graph_state.t,
	effects: readonly Interventions.modification[],
): void {
	for (const effect of effects)
		if (effect.kind === "Iter_rule")
			for (const { connected_components } of effect.readings)
				for (const pattern of connected_components)
					Root_sets.sort(roots.roots_of_patterns, pattern);
}

/** `name` tells where the effect comes from. Answers whether it stops the run. */
export function do_modification(
	graph: Graph_state.t,
	effect: Interventions.modification,
	name: string,
): boolean {
	const { model, counter } = graph;
	const text = (pieces: Primitives.print_expr): string =>
		Graph_state.value_text(graph, pieces);
	switch (effect.kind) {
		case "Plot_entry":
			Plot_line.output(graph, counter.time);
			break;
		case "Iter_rule":
			apply_times(graph, effect, name);
			break;
		case "Update":
			Graph_state.overwrite_var(
				graph,
				effect.variable,
				Loc.value(effect.value),
			);
			record(graph);
			break;
		case "Snapshot":
			graph.outputs({
				kind: "Snapshot",
				file: text(effect.file) || "snap",
				snapshot: Graph_state.snapshot(graph, effect.raw),
			});
			break;
		case "Stop":
			if (effect.file.length > 0)
				graph.outputs({
					kind: "Print",
					file_line_name: text(effect.file),
					file_line_text: `Stopped at time ${Nbr.short_text(counter.time)}, after ${Pp.counted(counter.events, "event")}`,
				});
			return true;
		case "Cflow_on":
			add_tracked(graph, {
				...effect,
				name: effect.name ?? Dezad_uzizovo.patterns(model, effect.patterns),
			});
			break;
		case "Cflow_off":
			remove_tracked(graph, effect.patterns, effect.name);
			break;
		case "Species_on":
			add_tracked_species(graph, { ...effect, name: text(effect.file) });
			break;
		case "Species_off":
			remove_tracked_species(graph, text(effect.file));
			break;
		case "Flux_on":
			Recordings.begin_flux_map(graph, text(effect.file), effect.din_kind);
			break;
		case "Flux_off":
			Recordings.end_flux_map(graph, text(effect.file));
			break;
		case "Print":
			graph.outputs({
				kind: "Print",
				file_line_name: text(effect.file) || undefined,
				file_line_text: text(effect.text),
			});
	}
	return false;
}

function apply_times(
	graph: Graph_state.t,
	{
		times,
		readings,
	}: Extract<Interventions.modification, { readonly kind: "Iter_rule" }>,
	name: string,
): void {
	const origin: Trace.event_kind = { kind: "Intervention", name };
	const count = Nbr.to_count(Graph_state.value_alg(graph, Loc.value(times)));
	if (
		count > Rule_interpreter.most_copies &&
		readings[0].connected_components.length === 0
	)
		throw new ExceptionDefn.Malformed_Decl(
			`What needs nothing can't be done ${Number.isFinite(count) ? "so often" : "without end"}`,
			Loc.range_of(times),
		);
	for (let i = 1; i <= count; i++)
		// Where there is no instance now there is none later on.
		if (!Rule_interpreter.force_rule(graph, readings, origin, i - 1)) break;
	record(graph);
}

/** For a recording, a change from outside is an event like those of the rules. */
function record(graph: Graph_state.t): void {
	if (!Recordings.is_idle(graph))
		Recordings.update(graph, Recordings.interventions);
}

// Tracking

/** Stories can only be told of runs that keep a trace. */
function add_tracked(graph: Graph_state.t, entry: Tracking.entry): void {
	const { tracked_patterns } = graph.tracking;
	if (tracked_patterns !== undefined) {
		Tracking.add(tracked_patterns, entry);
		watch(graph);
	} else
		graph.outputs({
			kind: "Warning",
			range: undefined,
			message: `"${entry.name}" can't be tracked: this run keeps no trace`,
		});
}

/** Without a name, the observables with these patterns are no longer tracked. */
function remove_tracked(
	graph: Graph_state.t,
	patterns: readonly Pattern.id[],
	name: string | undefined,
): void {
	const { tracked_patterns } = graph.tracking;
	if (tracked_patterns === undefined) return;
	if (name === undefined)
		Tracking.remove_by_patterns(tracked_patterns, patterns);
	else Tracking.remove_by_name(tracked_patterns, name);
	watch(graph);
}

function add_tracked_species(
	graph: Graph_state.t,
	entry: Tracking.entry,
): void {
	Tracking.add(graph.tracking.tracked_species, entry);
	watch(graph);
}

function remove_tracked_species(graph: Graph_state.t, file: string): void {
	Tracking.remove_by_name(graph.tracking.tracked_species, file);
	watch(graph);
}

/** Events keep a list of what they make only while somebody wants to see it. */
function watch(graph: Graph_state.t): void {
	graph.gained = Tracking.is_idle(graph.tracking)
		? undefined
		: Matching.nothing_found();
}
