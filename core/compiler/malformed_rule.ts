/** The refusals of rules and mixtures that make no sense, each at its place. */
import * as ExceptionDefn from "../dataStructures/exceptionDefn.ts";
import type * as Loc from "../dataStructures/loc.ts";

/**
 * The return type `never` lets callers go on as if the bad case were gone: `state[0] ??
 * unclear("internal")` in rule_agents.ts has a plain string for that reason.
 */
function refuse(message: string, range: Loc.t): never {
	throw new ExceptionDefn.Malformed_Decl(message, range);
}

/**
 * The keys are also the type of the `status` argument. A new one needs an entry in `remedies` too,
 * which is looked up by the same key.
 */
const statuses = {
	linking: "bond",
	internal: "internal state",
	counter: "value",
} as const;

const sides = {
	left: "on the left-hand side of the rule",
	right: "on the right-hand side of the rule",
	created: "where the agent is created",
} as const;

/** What can be written on the left, behind the name of the site. */
const remedies = {
	linking: "[.] if it is free",
	internal: "{#} if any will do",
	counter: "{=0}",
} as const;

/**
 * With "linking", "left", agent A and site x the text reads: The bond of site 'x' of agent 'A' is
 * missing on the left-hand side of the rule: x[.] if it is free.
 */
export function raise_not_enough_specified(
	status: keyof typeof statuses,
	side: keyof typeof sides,
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): never {
	// The remedies are notation for the left, so on the two other sides the message ends without
	// one.
	const remedy = side === "left" ? `: ${site_name}${remedies[status]}` : "";
	refuse(
		`The ${statuses[status]} of site '${site_name}' of agent '${agent_name}' is missing ${sides[side]}${remedy}`,
		range,
	);
}

export function raise_site_is_missing(
	side: keyof typeof sides,
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): never {
	refuse(
		`Site '${site_name}' of agent '${agent_name}' is missing ${sides[side]}`,
		range,
	);
}

export function raise_several_occurence_of_sit(
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): never {
	refuse(
		`Site '${site_name}' occurs more than once in agent '${agent_name}'`,
		range,
	);
}

export function raise_counter_misused(
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): never {
	refuse(
		`Site '${site_name}' of agent '${agent_name}' is declared and used differently: as a counter here, as a port there`,
		range,
	);
}

export function raise_several_internal_states(range: Loc.t): never {
	refuse("A site has one internal state at a time", range);
}

export function raise_link_only_one_occurence(
	bond: number,
	range: Loc.t,
): never {
	refuse(`Bond ${bond} has only one end`, range);
}

export function raise_link_should_be_removed(
	bond: number,
	agent_name: string,
	[site_name, range]: Loc.annoted<string>,
): never {
	refuse(
		`Bond ${bond} should be made free at site '${site_name}' of agent '${agent_name}' too, since its other end will be free`,
		range,
	);
}

/** `where` ends the message: "in a pattern". */
export function forbid_modification(
	where: string,
	range: Loc.t,
	modification: unknown,
): void {
	// Just `undefined` stands for no change, null would be refused. Without a change this returns,
	// and the caller goes on.
	if (modification !== undefined)
		refuse(`Nothing can be changed ${where}`, range);
}
