/** What one rule or variable helps or hinders, and what helps or hinders it. */
import { useEffect, useRef } from "preact/hooks";
import * as Public_data from "../../core/api/public_data.ts";
import type * as Project from "../state/project.ts";
import * as State_analysis from "../state/state_analysis.ts";
import * as State_influences from "../state/state_influences.ts";
import { Accuracy } from "./accuracy.tsx";
import * as Arrow_keys from "./arrow_keys.ts";
import * as Downloads from "./downloads.ts";
import { Icon } from "./icon.tsx";
import { Last_model } from "./last_model.tsx";
import { Long_list } from "./long_list.tsx";
import { Switch } from "./switch.tsx";
import { Export_button } from "./widget_export.tsx";

/**
 * Shows the influences of one rule or variable, the origin, in two columns: what acts on it and
 * what it acts on. Pressing a neighbour makes that one the next origin, and the arrows above step
 * through the nodes. The answer can lag behind what is chosen: the title then names the origin of
 * the answer that is still shown, and an answer of another accuracy is marked as a result so far.
 * Without an origin no neighbours are drawn, and a hint tells how to get one.
 */
export function Subtab_influences({ project }: { project: Project.t }) {
	useEffect(() => State_influences.follow(project), [project]);
	const title = useRef<HTMLHeadingElement>(null);
	const view = project.influence_view.value;
	const change = (changed: Partial<Project.influence_view>): void => {
		project.influence_view.value = { ...view, ...changed };
	};
	// Without rules and variables there is nothing to step through or to save, so the arrows and
	// the export are disabled, and the hint below asks for a model first.
	const is_empty = State_analysis.nodes(project).length === 0;
	const origin = State_influences.origin(project);
	const finding = State_influences.finding(project);
	// Until the influences of the next one are known, those of the last one keep their title.
	const titled =
		origin && finding.answer?.kind === "Ok"
			? finding.answer.value.origin
			: origin;
	/** Who goes on with the keyboard comes to what belongs to the new origin. */
	const go_to = (node: Public_data.node, is_by_key: boolean): void => {
		State_influences.go_to(project, node, is_by_key);
		// The pressed button belongs to the list of the old origin and can vanish with it, which
		// would lose the focus. The heading stays; its tabIndex of -1 lets it take the focus from
		// here without being a stop for Tab.
		if (is_by_key) title.current?.focus();
	};
	return (
		<div class="view">
			<div class="row">
				<Accuracy
					levels={Public_data.influence_accuracy_levels}
					chosen={view.accuracy}
					choose={(accuracy) => change({ accuracy })}
				/>
				<Switch
					title="Shows the rule or variable in which the cursor stands"
					is_on={view.is_at_cursor}
					set={(is_on) => change({ is_at_cursor: is_on })}
				>
					Follow the cursor
				</Switch>
				<span class="rest" />
				<Export_button
					name={`${project.id}-influences`}
					disabled={is_empty}
					formats={[
						{
							suffix: "json",
							save: async (file) => {
								// The whole map is asked for only when someone saves it, as the
								// view needs no more than the surroundings of one node. If
								// undefined comes back, no file is saved.
								const parts = await State_influences.whole_map(project);
								if (parts !== undefined)
									Downloads.save_file(parts, "application/json", file);
							},
						},
					]}
				/>
			</div>
			<div class="row">
				{(["first", "previous", "next"] as const).map((step) => (
					<button
						key={step}
						type="button"
						class="quiet"
						aria-label={`${step[0].toUpperCase()}${step.slice(1)} rule or variable`}
						disabled={is_empty}
						onClick={() => State_influences.step(project, step)}
					>
						<Icon shape={step} />
					</button>
				))}
				<h2
					class="rest cut"
					title={titled && whole_name(titled)}
					tabIndex={-1}
					ref={title}
				>
					{titled && <Name node={titled} />}
				</h2>
			</div>
			<Last_model
				project={project}
				finding={finding}
				is_so_far={
					finding.answer?.kind === "Ok" &&
					finding.answer.value.accuracy !== view.accuracy
				}
				empty={
					is_empty
						? "What rules do to each other is listed here, once there is a model without mistakes that has some."
						: view.is_at_cursor
							? "Put the cursor on a rule or a variable to see what helps or hinders it."
							: "Go to a rule or a variable with the arrows, to see what helps or hinders it."
				}
			>
				{(map) => origin && <Neighbours map={map} go_to={go_to} />}
			</Last_model>
		</div>
	);
}

/** For those who can't see all of it. */
const whole_name = (node: Public_data.node): string =>
	node.kind === "rule"
		? `${node.rule.label} ${node.rule.ast}`
		: node.variable.label;

/** In one line: its name, and as much of what it does as has room. */
function Name({ node }: { node: Public_data.node }) {
	if (node.kind === "variable")
		return (
			<>
				{node.variable.label} <span class="place">variable</span>
			</>
		);
	// The label can be empty. Then the text of the rule is all there is to read, and it goes
	// without the class that it has beside a label.
	const { label, ast } = node.rule;
	return (
		<>
			{label} <span class={label === "" ? "code" : "code place"}>{ast}</span>
		</>
	);
}

function Neighbours({
	map,
	go_to,
}: {
	map: Public_data.local_influence_map;
	go_to: (node: Public_data.node, is_by_key: boolean) => void;
}) {
	// The names are seen from the origin: `_on` holds what it helps or hinders, `_by` what helps
	// or hinders it.
	const { positive_on, negative_on, positive_by, negative_by } =
		State_influences.sphere(map);
	// A group without nodes loses its heading, and the sentence in `none` appears only if all
	// groups of the column are empty. With nothing in "Hindered by" and 3 nodes in "Helped by",
	// only the latter is shown, with a 3 beside it.
	const column = (
		name: string,
		none: string,
		groups: readonly (readonly [
			title: string,
			look: string,
			nodes: readonly Public_data.node[],
		])[],
	) => (
		<section aria-label={name}>
			{groups.every(([, , nodes]) => nodes.length === 0) && (
				<p class="place">{none}</p>
			)}
			{groups.map(
				([title, look, nodes]) =>
					nodes.length > 0 && (
						<div key={title}>
							<h3 class={look}>
								{title} <span class="place">{nodes.length}</span>
							</h3>
							<List name={title} nodes={nodes} go_to={go_to} />
						</div>
					),
			)}
		</section>
	);
	return (
		<div class="neighbours">
			{column("Influenced by", "Nothing helps or hinders it.", [
				["Hindered by", "hinders", negative_by],
				["Helped by", "helps", positive_by],
			])}
			{column("Influences", "It helps and hinders nothing.", [
				["Hinders", "hinders", negative_on],
				["Helps", "helps", positive_on],
			])}
		</div>
	);
}

/**
 * The list is a single stop for Tab: only its first button can be reached that way, the others by
 * the keys that Arrow_keys follows. The buttons are looked up at each key press, so that those are
 * meant that are in the list at that moment.
 */
const List = ({
	name,
	nodes,
	go_to,
}: {
	name: string;
	nodes: readonly Public_data.node[];
	go_to: (node: Public_data.node, is_by_key: boolean) => void;
}) => (
	<Long_list
		aria-label={name}
		items={nodes}
		onKeyDown={(event) =>
			Arrow_keys.follow(event, [
				...event.currentTarget.querySelectorAll("button"),
			])
		}
	>
		{(node, i) => (
			<button
				type="button"
				class="bare"
				title={whole_name(node)}
				tabIndex={i === 0 ? 0 : -1}
				// A key presses it without a place.
				onClick={({ detail }) => go_to(node, detail === 0)}
			>
				<Name node={node} />
			</button>
		)}
	</Long_list>
);
