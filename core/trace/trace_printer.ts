/** The steps of a trace as text. Without a model, numbers stand for the names. */
import * as Marks from "../dataStructures/marks.ts";
import * as Pp from "../dataStructures/pp.ts";
import * as Agent from "../site_graphs/agent.ts";
import * as Instantiation from "../site_graphs/instantiation.ts";
import * as Model from "../terms/model.ts";
import * as Trace from "./trace.ts";

type model = Model.t | undefined;

/**
 * Types are neither sorted nor merged: two agents of one type give its name twice.
 */
const agent_types = (model: model, types: readonly number[]): string =>
	types.map((type) => Model.print_agent(model, type)).join(Pp.comma);

export function print_event_kind(model: model, kind: Trace.event_kind): string {
	switch (kind.kind) {
		case "Rule":
			return Model.print_rule(model, kind.rule);
		case "Init":
			return `initial ${agent_types(model, kind.agent_types)}`;
		case "Intervention":
			// Without a model the word `intervention` marks the bare name, in the same way as for
			// observations in `print_label_of_step`.
			return model === undefined ? `intervention ${kind.name}` : kind.name;
	}
}

/** How a node of a story looks in a graph. */
export function print_event_kind_dot_annot(
	model: Model.t,
	kind: Trace.event_kind,
): string {
	// The array for `Init` has no third item, so `colour` is undefined there and the node gets no
	// `fillcolor`.
	const [label, shape, colour] =
		kind.kind === "Rule"
			? [Model.print_rule(model, kind.rule), "invhouse", "lightblue"]
			: kind.kind === "Init"
				? [agent_types(model, kind.agent_types), "house"]
				: [kind.name, "invhouse", "green"];
	const fill = colour === undefined ? "" : `, fillcolor="${colour}"`;
	// The label stands without quotes, unlike the shape, so any quoting it needs is up to
	// `Pp.dot_text`.
	return `[label=${Pp.dot_text(label)}, shape="${shape}", style="filled"${fill}]`;
}

/** `compact` leaves it at the name. */
export function print_event(
	model: model,
	kind: Trace.event_kind,
	event: Instantiation.event<Agent.t>,
	compact: boolean,
): string {
	const name = print_event_kind(model, kind);
	if (compact) return name;
	const signatures = model?.domain.signatures;
	// The connectivity tests join as one last group. The groups are flattened below, so the text
	// doesn't show where one ends.
	const tests = [...event.tests, event.connectivity_tests].map((group) =>
		group.map((test) => Instantiation.print_concrete_test(test, signatures)),
	);
	const actions = event.actions.map((action) =>
		Instantiation.print_concrete_action(action, signatures),
	);
	// Each entry pairs a site with what it was bound to, printed as agent, site and then the bond
	// in link brackets.
	const broken = event.side_effects_src.map(
		([{ agent, site }, bond]) =>
			Agent.print(agent, signatures, true) +
			Marks.link.of +
			Agent.print_site(agent, signatures, site) +
			Marks.within(
				Marks.in_link,
				Instantiation.print_concrete_binding_state(bond, signatures),
			),
	);
	// The order is fixed: name, tests, actions, broken bonds. Tests and actions both stand in
	// state brackets, so only their place tells them apart.
	return Pp.words(
		name,
		Marks.within(Marks.in_state, tests.flat().join(Pp.space)),
		Marks.within(Marks.in_state, actions.join(Pp.space)),
		broken.join(Pp.comma),
	);
}

/** Nothing for steps in which nothing happens. */
export function print_step(
	model: model,
	step: Trace.step,
	compact = false,
): string {
	const signatures = model?.domain.signatures;
	switch (step.kind) {
		// Callers that join steps have to expect the empty string from these two kinds.
		case "Substitution":
		case "EmptyStep":
			return "";
		case "RuleEvent":
		case "InterventionEvent":
			return print_event(model, event_kind(step), step.event, compact);
		case "InitialState":
			return compact
				? "initial state"
				: Pp.words(
						"initial state",
						...step.actions.map((one) =>
							Instantiation.print_concrete_action(one, signatures),
						),
					);
		case "Observation": {
			const tests = step.tests
				.flat()
				.map((test) => Instantiation.print_concrete_test(test, signatures));
			// The name stays in the compact form too; only the tests are dropped.
			return Pp.words(`observation ${step.name}`, ...(compact ? [] : tests));
		}
	}
}

/**
 * Drops the event and the information of the step. `print_step` above can use this constant
 * because it is called only once the module has been loaded.
 */
const event_kind = (
	step: Extract<Trace.step, { kind: "RuleEvent" | "InterventionEvent" }>,
): Trace.event_kind =>
	step.kind === "RuleEvent"
		? { kind: "Rule", rule: step.rule }
		: { kind: "Intervention", name: step.name };

/** A few words that tell the step from others. */
export function print_label_of_step(model: model, step: Trace.step): string {
	switch (step.kind) {
		case "Substitution":
		case "EmptyStep":
			return "";
		case "RuleEvent":
		case "InterventionEvent":
			return print_event_kind(model, event_kind(step));
		// Gives the same text as `print_event_kind` does for an `Init` with these types. Only
		// `CreateAgent` actions count, so creating agents of types 0, 0 and 1 lists three names,
		// whatever their states and bonds.
		case "InitialState": {
			const created = Trace.created_agents_of_actions(step.actions);
			const types = created.map(({ type }) => type);
			return `initial ${agent_types(model, types)}`;
		}
		case "Observation":
			return model === undefined ? `observation ${step.name}` : step.name;
	}
}
