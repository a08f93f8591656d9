/** Rules, patterns and initial mixtures in one form, in which sites can be exchanged. */
import * as Loc from "../../dataStructures/loc.ts";
import type * as Raw_mixture from "../../site_graphs/raw_mixture.ts";
import * as Signature from "../../site_graphs/signature.ts";
import * as LDuvov from "../../terms/lDuvov.ts";

export type agent = {
	readonly type: number;
	readonly role: "found" | "removed" | "created";
	/**
	 * By site: the state that is asked for and the new one, with their names, since two
	 * sites may list theirs in another order. `undefined` where nothing is said.
	 */
	readonly states: readonly (string | undefined)[];
	/** By site. The partners that are noted with bonds don't follow an exchange. */
	readonly ports: readonly LDuvov.port[];
};

export type t = readonly agent[];

export const of_rule = (
	signatures: Signature.s,
	{ mixture, created }: Pick<LDuvov.rule, "mixture" | "created">,
): t => [
	...of_mixture(signatures, mixture),
	...of_created(signatures, created),
];

export const of_mixture = (
	signatures: Signature.s,
	mixture: LDuvov.rule_mixture,
): t =>
	mixture.map(({ ra_type: type, ra_erased, ra_ports, ra_ints }) => ({
		type,
		role: ra_erased ? "removed" : "found",
		states: ra_ints.map((state, site) => {
			const name = (state: number) =>
				Signature.print_internal_state(signatures, type, site, state);
			const before = "from" in state ? name(state.from) : "";
			const after = "to" in state ? name(state.to) : before;
			return before === after ? before || undefined : `${before}/${after}`;
		}),
		ports: ra_ports,
	}));

export const of_created = (
	signatures: Signature.s,
	mixture: Raw_mixture.t,
): t =>
	mixture.map(({ type, sites, internals }) => ({
		type,
		role: "created",
		states: internals.map((state, site) =>
			state === undefined
				? undefined
				: Signature.print_internal_state(signatures, type, site, state),
		),
		ports: Array.from(sites, (bond) => ({
			link: Loc.annot_with_dummy({ kind: "ANY" }),
			switching:
				bond === undefined ? { kind: "Freed" } : { kind: "Linked", bond },
		})),
	}));

/** What has to be there for a rule to apply. */
export const tested = (agents: t): t =>
	agents.flatMap(
		(agent): t =>
			agent.role === "created"
				? []
				: [
						{
							...agent,
							role: "found",
							states: agent.states.map(
								(state) => state?.replace(/\/.*/, "") || undefined,
							),
							ports: agent.ports.map(({ link }) => ({
								link,
								switching: LDuvov.maintained,
							})),
						},
					],
	);

/** Back from `of_mixture`, for agents of which nothing is changed. */
export const to_mixture = (
	signatures: Signature.s,
	agents: t,
): LDuvov.rule_mixture =>
	agents.map(({ type, states, ports }) => ({
		ra_type: type,
		ra_erased: false,
		ra_ports: [...ports],
		ra_ints: states.map((name, site) => {
			if (name === undefined) return { kind: "Any_state" };
			const state = Signature.num_of_internal_state(
				Signature.get(signatures, type),
				site,
				Loc.annot_with_dummy(name),
			);
			return { kind: "Val_changed", from: state, to: state };
		}),
	}));
