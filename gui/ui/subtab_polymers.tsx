/** Which agents can form chains without end, and by which bonds. */
import { useEffect } from "preact/hooks";
import * as Public_data from "../../core/api/public_data.ts";
import type * as Project from "../state/project.ts";
import * as State_analysis from "../state/state_analysis.ts";
import { Accuracy } from "./accuracy.tsx";
import { Last_model } from "./last_model.tsx";

export function Subtab_polymers({ project }: { project: Project.t }) {
	useEffect(() => State_analysis.follow_polymers(project), [project]);
	const view = project.polymer_view.value;
	const change = (changed: Partial<Project.polymer_view>): void => {
		project.polymer_view.value = { ...view, ...changed };
	};
	const levels = Public_data.polymer_accuracy_levels;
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
				finding={project.polymers.value}
				empty="Chains of agents that can grow without end are listed here, once there is a model without mistakes."
			>
				{(polymers) => <Chains chains={chains(polymers)} />}
			</Last_model>
		</div>
	);
}

type bond = readonly [Public_data.end, Public_data.end];

/** `r.Ligand`, as in a model. */
const end_name = ({ agent, site_name }: Public_data.end): string =>
	`${site_name}.${agent}`;

/** The bonds of each chain. Whoever reads it from its other end sees the same chain. */
function chains({ map }: Public_data.polymers): readonly (readonly bond[])[] {
	const known = new Map<string, readonly bond[]>();
	for (const links of map) {
		const bonds = new Map<string, bond>();
		for (const link of links) {
			const name = link.map(end_name).sort().join(" ");
			if (!bonds.has(name)) bonds.set(name, link);
		}
		const name = [...bonds.keys()].sort().join();
		if (!known.has(name)) known.set(name, [...bonds.values()]);
	}
	return [...known.values()];
}

const Chains = ({ chains }: { chains: readonly (readonly bond[])[] }) =>
	chains.length === 0 ? (
		<p class="empty">
			No chain of agents can grow without end, so every complex of this model
			has a largest size.
		</p>
	) : (
		<div class="constraints">
			<p class="place">
				Agents may go on binding to each other without end by these bonds.
			</p>
			{chains.map((bonds, place) => {
				const agents = new Set(bonds.flat().map(({ agent }) => agent));
				return (
					<section key={place} aria-label={`Chain ${place + 1}`}>
						<h2>{[...agents].join(", ")}</h2>
						<ul>
							{bonds.map((bond) => {
								const name = bond.map(end_name).join(" – ");
								return (
									<li key={name} class="code">
										{name}
									</li>
								);
							})}
						</ul>
					</section>
				);
			})}
		</div>
	);
