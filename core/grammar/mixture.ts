/** Reads agents, declared or in mixtures. */
import type * as Loc from "../dataStructures/loc.ts";
import * as Marks from "../dataStructures/marks.ts";
import type * as Ast from "./ast.ts";
import * as Reader from "./reader.ts";

/** Whether an agent, or the mark for nobody, comes next. */
export const begins = (reader: Reader.t): boolean =>
	Reader.sees(reader, "name") || Reader.sees_mark(reader, Marks.agent.absent);

/**
 * Needs at least one agent: a separator with none behind it is refused. The agents come back as a
 * single group inside the outer list.
 */
export function mixture(reader: Reader.t): Ast.mixture {
	const agents: Ast.agent[] = [];
	do agents.push(agent(reader));
	while (Reader.accept(reader, Marks.separator));
	return [agents];
}

/**
 * The start is noted before reading; as a mixture takes at least one token, the range can't end
 * before it begins.
 */
export function annotated(reader: Reader.t): Loc.annoted<Ast.mixture> {
	const start = reader.at;
	const agents = mixture(reader);
	return [agents, Reader.range_from(reader, start)];
}

function agent(reader: Reader.t): Ast.agent {
	if (Reader.sees_mark(reader, Marks.agent.absent))
		return { kind: "Absent", range: Reader.take_range(reader) };
	// The sites come first, so a mark of creation or removal is looked for only behind the closing
	// mark.
	const { name, sites } = name_and_sites(reader, reader.syntax.site);
	const mod = Reader.accept(reader, Marks.agent.created)
		? "Create"
		: Reader.accept(reader, Marks.agent.removed)
			? "Erase"
			: "NoMod";
	return { kind: "Present", name, sites, mod };
}

/** An agent as it is declared. */
export const signature = (reader: Reader.t): Ast.agent_sig => ({
	kind: "Present",
	...name_and_sites(reader, reader.syntax.declared_site),
	mod: "NoMod",
});

function name_and_sites<site>(
	reader: Reader.t,
	read_site: (reader: Reader.t, name: Loc.annoted<string>) => site,
): { readonly name: Loc.annoted<string>; readonly sites: readonly site[] } {
	const name = Reader.name(reader, "an agent");
	const sites: site[] = [];
	// Entered only once the name is read, since the message quotes it; a missing name is reported
	// under the construct around the agent.
	Reader.within(reader, `Malformed agent '${name[0]}'`, () => {
		const [open, close] = Marks.sites;
		Reader.expect(reader, open);
		// At the end of the text this stops too, as the missing name throws.
		while (!Reader.accept(reader, close)) {
			const site_name = Reader.name(reader, `a site or '${close}'`);
			sites.push(
				Reader.within(reader, "Malformed site expression", () =>
					read_site(reader, site_name),
				),
			);
			// The separator may be left out or trail: `A(x y)`, `A(x, y)` and `A(x, y,)` give the
			// same two sites, but `A(, x)` is refused.
			Reader.accept(reader, Marks.separator);
		}
	});
	return { name, sites };
}
