/**
 * Texts by which rules are known again: two have the same exactly if they differ only in
 * the order of their agents and in the numbers of their bonds.
 */
import * as List_util from "../../dataStructures/list_util.ts";
import * as LDuvov from "../../terms/lDuvov.ts";
import type * as Patterns_extra from "./patterns_extra.ts";

export type form = {
	readonly text: string;
	/** In how many ways the agents can change places without any difference. */
	readonly sides: bigint;
};

export function cannonic_form(agents: Patterns_extra.t): form {
	const copies = new Map<string, number>();
	let sides = 1n;
	for (const { text, turns } of groups(agents)) {
		const count = (copies.get(text) ?? 0) + 1;
		copies.set(text, count);
		sides *= BigInt(count) * BigInt(turns);
	}
	const texts = [...copies].map(([text, count]) => `${count} ${text}`);
	return { text: texts.sort().join(), sides };
}

/** Agents that hang together by bonds, be they asked for or made. */
type group = {
	readonly agents: Patterns_extra.t;
	readonly text: string;
	/** In how many ways the group can be turned onto itself. */
	readonly turns: number;
};

export function groups(agents: Patterns_extra.t): readonly group[] {
	const described = describe(agents);
	const seen = new Set<number>();
	const groups: group[] = [];
	agents.forEach((_, place) => {
		if (seen.has(place)) return;
		const { order } = walk(described, place);
		/** Agents that can take each other's part say the same, so the rarest will do. */
		const alike = new Map<string, number[]>();
		for (const one of order) {
			seen.add(one);
			List_util.add_to_group(alike, described[one].text, one);
		}
		const [[, starts]] = [...alike].sort(
			([a, x], [b, y]) => x.length - y.length || (a < b ? -1 : 1),
		);
		const texts = starts.map((start) => walk(described, start).text).sort();
		groups.push({
			agents: order.map((one) => agents[one]),
			text: texts[0],
			turns: texts.lastIndexOf(texts[0]) + 1,
		});
	});
	return groups;
}

/** Numbers the agents as they are met along the bonds, and writes them down. */
function walk(
	described: readonly described[],
	start: number,
): { readonly order: readonly number[]; readonly text: string } {
	const order = [start];
	const numbers = new Map([[start, 0]]);
	let text = "";
	for (const place of order) {
		text += described[place].text;
		for (const { ends, own } of described[place].bonds) {
			const { agent, site } = ends[1 - own];
			const number = numbers.get(agent) ?? order.push(agent) - 1;
			numbers.set(agent, number);
			text += ` ${number}.${site}`;
		}
	}
	return { order, text };
}

// One agent

type described = {
	/** All but where its bonds lead. */
	readonly text: string;
	readonly bonds: readonly bond[];
};

type end = { readonly agent: number; readonly site: number };

/** The second end is only known once that agent has been described. */
type bond = { readonly ends: readonly end[]; readonly own: number };

function describe(agents: Patterns_extra.t): readonly described[] {
	/** By number. Bonds that are asked for and those that are made are numbered apart. */
	const found = new Map<number, end[]>();
	const made = new Map<number, end[]>();
	return agents.map(({ type, role, states, ports }, agent) => {
		const bonds: bond[] = [];
		const bind = (side: typeof found, number: number, site: number): string => {
			const ends = side.get(number) ?? [];
			side.set(number, ends);
			bonds.push({ ends, own: ends.push({ agent, site }) - 1 });
			return "~";
		};
		let text = `; ${type} ${role}`;
		ports.forEach(({ link: [link], switching }, site) => {
			const before =
				link.kind === "Bond"
					? bind(found, link.bond, site)
					: link.kind === "ANY"
						? ""
						: LDuvov.print_link(link, by_number);
			const after =
				switching.kind === "Linked"
					? `/${bind(made, switching.bond, site)}`
					: switching.kind === "Freed"
						? "/."
						: "";
			const said = (states[site] ?? "") + before + after;
			if (said !== "")
				text += ` ${site}{${states[site] ?? ""}}[${before}${after}]`;
		});
		return { text, bonds };
	});
}

const by_number = {
	port: String,
	agent_type: String,
	annotation: () => "",
};
