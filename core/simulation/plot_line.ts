/** The lines of a plot: the time, then the value of each observable. */
import * as Nbr from "../dataStructures/nbr.ts";
import * as Model from "../terms/model.ts";
import * as Counter from "./counter.ts";
import * as Graph_state from "./graph_state.ts";

/** A model without observables has no plot. */
export function output(graph: Graph_state.t, time: number): void {
	const plotted = Model.plotted(graph.model.observables);
	if (plotted.length === 0) return;
	const values = Graph_state.at_time(graph, time, () =>
		plotted.map(([expr]) => Graph_state.value_alg(graph, expr)),
	);
	graph.outputs({ kind: "Plot", line: [Nbr.F(time), ...values] });
}

/** The line of the first instant. A plot without columns has neither this nor any other. */
export function begin(graph: Graph_state.t): void {
	output(graph, graph.counter.time);
	if (Model.plotted(graph.model.observables).length === 0)
		graph.counter.next_point = Number.POSITIVE_INFINITY;
}

/** All lines that are due up to this time, with the mixture as it is. */
export function fill(graph: Graph_state.t, until: number): void {
	for (;;) {
		const time = Counter.next_due(graph.counter, until);
		if (time === undefined) return;
		output(graph, time);
	}
}

/**
 * Goes on to the next regular line, for a mixture that will not change any more:
 * otherwise the plot would not show where the run has led to.
 */
export function output_last(graph: Graph_state.t): void {
	const { counter } = graph;
	const { time, init_time, plot_period } = counter;
	if (plot_period.kind !== "DT") return;
	const last_time = () => init_time + counter.last_point * plot_period.time;
	if (last_time() <= time) fill(graph, time + plot_period.time);
	counter.time = Math.max(time, last_time());
}
