/** What the analyser finds, in sentences. */
import * as Public_data from "./public_data.ts";

/**
 * Turns the analyser's data into English sentences, one function for each sort of finding. Rules
 * are called by their quoted label, or by their own text where the label is empty.
 */
const name = ({ label, ast }: Public_data.rule): string =>
	label === "" ? ast : `'${label}'`;

export const dead_rule = (rule: Public_data.rule): string =>
	`${name(rule)} can never apply.`;

/**
 * Goes by the first letter alone, in either case: "an Actin", but "a Kinase".
 */
const article = (noun: string): string => (/^[aeiou]/i.test(noun) ? "an" : "a");

export const dead_agent = ({ ast }: Public_data.agent_kind): string =>
	`There is never ${article(ast)} ${ast}.`;

export function steps_without_return([
	rule,
	steps,
]: Public_data.separating_transition): string {
	// The first step serves as the example, so there has to be at least one: an empty list throws
	// here.
	const [[before, after]] = steps;
	return steps.length === 1
		? `${name(rule)} turns ${before} into ${after}, and nothing leads back.`
		: `${name(rule)} takes ${steps.length} steps that nothing leads back from, like ${before} to ${after}.`;
}

export const constraint = ({ hyp, refinement }: Public_data.lemma): string =>
	`Whenever ${Public_data.print_site_graph(hyp)}, then ${refinement.map(Public_data.print_site_graph).join(" or ")}`;
