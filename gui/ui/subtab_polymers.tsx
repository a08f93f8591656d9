/** Which agents can form chains without end, and by which bonds. */
import { useEffect } from "preact/hooks";
import * as Public_data from "../../core/api/public_data.ts";
import * as Chains from "../../core/drawing/chains.ts";
import type * as Project from "../state/project.ts";
import * as State_analysis from "../state/state_analysis.ts";
import { Accuracy } from "./accuracy.tsx";
import { Last_model } from "./last_model.tsx";

/**
 * Connects the accuracy choices, the finding and the list of chains. The chosen accuracies live in
 * `polymer_view`, while an answer carries the accuracies it was reached with. As soon as one of
 * the two pairs differs, `Last_model` is told that the answer holds only so far.
 */
export function Subtab_polymers({ project }: { project: Project.t }) {
	// The arrow has no braces, so whatever `follow_polymers` returns reaches Preact as the cleanup
	// of the effect. It runs again only for another project, not when an accuracy changes.
	useEffect(() => State_analysis.follow_polymers(project), [project]);
	const view = project.polymer_view.value;
	// Writes a new object instead of changing the old one, since a signal tells its readers only
	// when its value is another one.
	const change = (changed: Partial<Project.polymer_view>): void => {
		project.polymer_view.value = { ...view, ...changed };
	};
	const levels = Public_data.polymer_accuracy_levels;
	const finding = project.polymers.value;
	const { answer } = finding;
	return (
		<div class="view">
			<div class="row">
				<Accuracy
					label="Accuracy of bonds"
					levels={levels}
					chosen={view.accuracy_cm}
					choose={(accuracy_cm) => change({ accuracy_cm })}
				/>
				<Accuracy
					label="of chains"
					levels={levels}
					chosen={view.accuracy_scc}
					choose={(accuracy_scc) => change({ accuracy_scc })}
				/>
			</div>
			<Last_model
				project={project}
				finding={finding}
				is_so_far={
					answer?.kind === "Ok" &&
					(answer.value.accuracy_cm !== view.accuracy_cm ||
						answer.value.accuracy_scc !== view.accuracy_scc)
				}
				empty="Chains of agents that can grow without end are listed here, once there is a model without mistakes."
			>
				{(polymers) => <List chains={Chains.make(polymers)} />}
			</Last_model>
		</div>
	);
}

/**
 * Bonds are keyed by their own text, so that text must not occur twice within one chain.
 */
const List = ({ chains }: { chains: readonly Chains.chain[] }) =>
	chains.length === 0 ? (
		<p class="empty">
			No chain of agents can grow without end: every complex of this model has a
			largest size. Otherwise, the bonds of such chains would be listed here.
		</p>
	) : (
		<div class="findings">
			<p>By these bonds, agents may go on binding to each other without end.</p>
			{chains.map(({ agents, bonds }, place) => (
				<section key={place} aria-label={`Chain ${place + 1}`}>
					<h2>{agents.join(", ")}</h2>
					<ul>
						{bonds.map((bond) => (
							<li key={bond} class="code">
								{bond}
							</li>
						))}
					</ul>
				</section>
			))}
		</div>
	);
