/** What holds in every state that the model can reach, as sentences. */
import { useEffect, useRef } from "preact/hooks";
import * as Public_data from "../../core/api/public_data.ts";
import type * as Project from "../state/project.ts";
import * as State_analysis from "../state/state_analysis.ts";
import * as State_error from "../state/state_error.ts";
import { Last_model } from "./last_model.tsx";
import { Long_list } from "./long_list.tsx";

/**
 * Follows the constraints and the nodes of the project, and lists the constraints by domain, each
 * as a sentence that can be pressed. The list is drawn only if at least one group has a
 * constraint; a group without any then says so. A click looks up the places of the first agent in
 * the condition and moves the focus to one of them, a further click to the next.
 */
export function Subtab_constraints({ project }: { project: Project.t }) {
	useEffect(() => State_analysis.follow_constraints(project), [project]);
	useEffect(() => State_analysis.follow_nodes(project), [project]);
	return (
		<Last_model
			project={project}
			finding={project.constraints.value}
			empty="What always holds of agents and their sites is listed here, once a model without mistakes has some at the start, as by %init: 100 A()."
		>
			{(groups) =>
				groups.some((group) => group.refinements_list.length > 0) && (
					<Constraints project={project} groups={groups} />
				)
			}
		</Last_model>
	);
}

function Constraints({
	project,
	groups,
}: {
	project: Project.t;
	groups: readonly Public_data.lemmas[];
}) {
	// Each click on a constraint leads on to the next rule that it is about.
	const last = useRef({ agent: "", click: 0 });
	const go_to_next_rule = (agent: string): void => {
		const places = State_analysis.places_of_agent(project, agent);
		// The count goes by agent, not by sentence: another sentence about the same agent goes on
		// where the last one stopped, and another agent begins at 0. With 3 places, four clicks
		// lead to places 0, 1, 2 and 0.
		const click = agent === last.current.agent ? last.current.click + 1 : 0;
		last.current = { agent, click };
		// Without places, the remainder would be NaN and there would be nothing to go to.
		if (places.length > 0)
			State_error.focus_range(project, places[click % places.length]);
	};
	return (
		<div class="findings">
			{groups.map(({ domain_name, refinements_list }) => (
				<section key={domain_name} aria-label={domain_name}>
					<h2>{domain_name}</h2>
					{refinements_list.length === 0 && <p class="place">None</p>}
					<Long_list items={refinements_list}>
						{(lemma) => (
							<button
								type="button"
								class="sentence"
								title={`Go to the next rule with ${lemma.hyp[0].agent}`}
								onClick={() => go_to_next_rule(lemma.hyp[0].agent)}
							>
								<Sentence {...lemma} />
							</button>
						)}
					</Long_list>
				</section>
			))}
		</div>
	);
}

/**
 * Several refinements are alternatives: with two of them it reads "Whenever A, then B or C".
 */
const Sentence = ({ hyp, refinement }: Public_data.lemma) => (
	<>
		Whenever <Pattern graph={hyp} />, then{" "}
		{refinement.map((graph, place) => (
			<span key={place} class="case">
				{place > 0 && " or "}
				<Pattern graph={graph} />
			</span>
		))}
	</>
);

const Pattern = ({ graph }: { graph: Public_data.site_graph }) => (
	<span class="code">{Public_data.print_site_graph(graph)}</span>
);
