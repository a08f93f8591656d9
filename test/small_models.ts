/**
 * Random models of a few agents, in which rules test, change, make and break all that the
 * language has. Some are refused by the compiler.
 */
import * as Random_state from "../core/dataStructures/random_state.ts";
import * as Model_text from "../core/grammar/model_text.ts";
import { analyser } from "./analyser.ts";
import { compile } from "./compile.ts";

/** One site of an agent in a rule. */
type site = {
	readonly name: string;
	/**
	 * With its braces, as in `{u}` or `{u/p}`, or empty if nothing is said.
	 */
	readonly states: string;
	/** What stands in the brackets, before and behind the stroke. */
	left: string;
	/**
	 * Empty if the link stays as it is, otherwise with the stroke in front: `/.` or `/2`.
	 */
	right: string;
};

type agent = {
	readonly type: string;
	/**
	 * "+" is an agent that the rule adds, "-" one that it removes, and "" one that is kept.
	 */
	readonly mark: "" | "+" | "-";
	readonly sites: readonly site[];
	readonly counter: string;
};

/** Those that compile, with what the analyser says of them. */
export function* small_models(seeds: number) {
	// Every third seed, from 0 on, gives a model in which agents may have counters. Refused models
	// are skipped, so fewer than `seeds` may come out.
	for (let seed = 0; seed < seeds; seed++) {
		const text = small_model(seed, seed % 3 === 0);
		try {
			compile(text);
		} catch {
			continue;
		}
		const { ast } = Model_text.read([{ name: "model", text }]);
		yield { text, ast, results: analyser(text) };
	}
}

/** Two sites of an agent give each other their states, their bonds, or both. */
type exchange = {
	readonly type: string;
	readonly sites: readonly [string, string];
	readonly moved: readonly ("states" | "bonds")[];
};

/**
 * With exchanges, the model has each rule and each mixture in nearly all forms that they
 * lead to, so that often nothing tells the two sites apart, or hardly anything.
 */
export function small_model(
	seed: number,
	with_counters = false,
	with_exchanges = false,
): string {
	// Every choice comes from this one state, so the same arguments give the same text. A draw
	// that is added or moved changes what follows it for a given seed.
	const state = Random_state.make(seed);
	const below = (bound: number) => Random_state.int(state, bound);
	const one_of = <T>(values: readonly T[]) => values[below(values.length)];
	const sometimes = (text: string, one_in = 2) =>
		below(one_in) === 0 ? text : "";

	/** Rules that ask for less apply more often: one in so many sites is written. */
	const written = 2 + below(3);

	// One to three agents with one to three sites each. A text such as "up" is split into the
	// states u and p, and the empty one gives a site without states.
	const types = ["A", "B", "C"].slice(0, 1 + below(3)).map((name) => ({
		name,
		sites: ["x", "y", "z"].slice(0, 1 + below(3)).map((site) => ({
			name: site,
			states: one_of(["", "", "up", "upq"]).split(""),
		})),
		counter: with_counters && below(2) === 0,
	}));

	// The links stay empty here, as `connect` needs the whole list of agents to fill them. The
	// mark decides what can be said: only a kept agent changes states, an added one gets a counter
	// value, and a removed one tests a lower bound.
	const agent = (marks: readonly agent["mark"][]): agent => {
		const { name, sites, counter } = one_of(types);
		const mark = one_of(marks);
		return {
			type: name,
			mark,
			sites: sites.map(({ name, states }) => {
				// The states are listed twice to make "#" rarer: with u and p it comes up once in
				// five.
				const tested = one_of([...states, ...states, "#"]);
				const new_state = one_of([undefined, ...states]);
				const change = mark === "" && new_state ? `/${new_state}` : "";
				const is_written =
					states.length > 0 &&
					below(2) === 0 &&
					(mark === "" || tested !== "#");
				return {
					name,
					states: is_written ? `{${tested}${change}}` : "",
					left: "",
					right: "",
				};
			}),
			counter:
				!counter || below(2) === 0
					? ""
					: mark === "+"
						? `c{=${below(3)}}`
						: mark === "-"
							? `c{>=${below(3)}}`
							: one_of([
									"c{+=1}",
									"c{+=-1}",
									`c{=${below(4)}}`,
									`c{>=${below(3)}/+=-1}`,
									`c{<=${below(3)}/+=1}`,
									"c{=v/+=1}",
								]),
		};
	};

	/** Some sites two by two. */
	const pairs = (
		sites: readonly site[],
	): readonly (readonly [site, site])[] => {
		// A copy, since `taken` removes what it draws; this way no site gets into two pairs.
		const rest = [...sites];
		const taken = () => rest.splice(below(rest.length), 1)[0];
		const pairs: (readonly [site, site])[] = [];
		// Goes on with a chance of three in five while at least two sites are left.
		while (rest.length > 1 && below(5) < 3) pairs.push([taken(), taken()]);
		return pairs;
	};

	// Fills the links in place, in an order that matters: bonds on the left, other tests on sites
	// still empty, new bonds on the right, and last the added agents. The later steps read what
	// the earlier ones wrote.
	const connect = (agents: readonly agent[]): void => {
		const found = agents.filter(({ mark }) => mark !== "+");
		// Holds the site objects themselves, which `pairs` hands back uncopied, so they can be
		// looked up here.
		const is_kept = new Set(
			agents.filter(({ mark }) => mark === "").flatMap(({ sites }) => sites),
		);
		let bond = 0;
		for (const [one, other] of pairs(found.flatMap(({ sites }) => sites))) {
			bond++;
			// A bond to a removed agent has to break, so its kept partner is written as `[1/.]`.
			// Between two kept agents it breaks half of the time. Nothing is written behind the
			// stroke for a removed agent.
			const breaks = !is_kept.has(one) || !is_kept.has(other) || below(2) === 0;
			for (const site of [one, other]) {
				site.left = String(bond);
				if (breaks && is_kept.has(site)) site.right = "/.";
			}
		}
		for (const { mark, sites } of found)
			for (const site of sites)
				if (site.left === "" && below(written) === 0) {
					const { name, sites: others } = one_of(types);
					site.left = one_of([
						".",
						".",
						"_",
						"#",
						`${one_of(others).name}.${name}`,
					]);
					if (mark === "" && site.left !== ".") site.right = sometimes("/.");
				}
		// Sites of added agents, and kept ones that are free or become so. One in eight of the
		// other kept sites joins them.
		const may_be_bound = agents.flatMap(({ mark, sites }) =>
			sites.filter(
				({ left, right }) =>
					mark === "+" ||
					(mark === "" && (left === "." || right !== "" || below(8) === 0)),
			),
		);
		for (const [one, other] of pairs(may_be_bound)) {
			if (/^\d/.test(one.left + other.left) && one.right + other.right === "")
				continue;
			bond++;
			// Replaces a `/.` from above: a site that lost its bond 1 may read `[1/3]`. As `bond`
			// counts on, the number differs from those on the left.
			one.right = `/${bond}`;
			other.right = `/${bond}`;
		}
		for (const { mark, sites } of agents)
			if (mark === "+")
				for (const site of sites) {
					// An added agent has no earlier link, so its bond is written without the
					// stroke: `/3` becomes `3`.
					site.left = site.right.slice(1);
					site.right = "";
				}
	};

	const mixture = (
		most: number,
		marks: readonly agent["mark"][],
	): readonly agent[] => {
		const agents = Array.from({ length: 1 + below(most) }, () => agent(marks));
		connect(agents);
		return agents;
	};

	// The type drawn may lack one of the two sites; such an exchange leaves its own agents as they
	// are. Without exchanges nothing is drawn here, nor in `most_forms`, which then gets a single
	// form.
	const exchanges = Array.from(
		{ length: with_exchanges ? 1 + below(2) : 0 },
		(): exchange => ({
			type: one_of(types).name,
			sites: one_of([
				["x", "y"],
				["x", "z"],
				["y", "z"],
			]),
			moved: one_of([["states"], ["bonds"], ["states", "bonds"]]),
		}),
	);

	// The form that was drawn always stays; each of the others is left out once in twelve.
	const most_forms = (agents: readonly agent[]) =>
		all_forms(agents, exchanges).filter((_, i) => i === 0 || below(12) > 0);

	const lines = types.map(({ name, sites, counter }) => {
		const declared = sites.map(
			({ name, states }) =>
				name + (states.length === 0 ? "" : `{${states.join(" ")}}`),
		);
		// The counter starts at 0, with 2 or 3 behind `+=`.
		if (counter) declared.push(`c{=0/+=${2 + below(2)}}`);
		return `%agent: ${name}(${declared.join(", ")})`;
	});
	const rules = 2 + below(6);
	for (let rule = 0; rule < rules; rule++) {
		const written = mixture(3, ["", "", "", "", "", "", "+", "-"]);
		// Drawn once, so that all forms of a rule are written alike: 0 is an intervention, 1 goes
		// both ways, 2 to 4 use a simple arrow, and 5 to 11 put the changes inside the agents.
		const way = below(12);
		for (const agents of most_forms(written)) {
			const arrow = (arrow: string) =>
				`'r${rule}' ${print_side(agents, "left")} ${arrow} ${print_side(agents, "right")}`;
			lines.push(
				way === 0
					? `%mod: alarm 1 do $APPLY 1 ${print(agents)};`
					: way === 1
						? `${arrow("<->")} @ 1, 1`
						: way < 5
							? `${arrow("->")} @ 1`
							: `'r${rule}' ${print(agents)} @ 1`,
			);
		}
	}
	// Two or three mixtures. They are drawn as added agents, and the plus behind each one is taken
	// out again, as a mixture doesn't change anything.
	for (let copy = below(2); copy < 3; copy++) {
		const copies = 1 + below(2);
		for (const agents of most_forms(mixture(2, ["+"])))
			lines.push(`%init: ${copies} ${print(agents).replaceAll(")+", ")")}`);
	}
	// Hardly any two sites would look the same to them.
	const variables = with_exchanges ? 0 : 2;
	for (let variable = 0; variable < variables; variable++) {
		const counted = print_side(mixture(2, [""]), "left").replace("=v", "=1");
		lines.push(`%obs: 'o${variable}' |${counted}|`);
	}
	return `${lines.join("\n")}\n`;
}

// Exchanges

/** The agents, and all that exchanges make of them, one agent at a time. */
function all_forms(
	agents: readonly agent[],
	exchanges: readonly exchange[],
): readonly (readonly agent[])[] {
	const forms = [agents];
	const seen = new Set([print(agents)]);
	// The loop also reaches the forms pushed while it runs, so exchanges are applied to their own
	// results. It ends because a text is only taken once, and exchanges merely move the pieces
	// that are there.
	for (const form of forms)
		for (const exchange of exchanges)
			for (const [place, agent] of form.entries())
				for (const change of [exchanged, with_exchanged_partner]) {
					// Built from the unchanged agent, so that both sites of an exchange read the
					// old values.
					const sites = agent.sites.map((site) =>
						change(exchange, agent, site),
					);
					const image = form.with(place, { ...agent, sites });
					if (!seen.has(print(image))) forms.push(image);
					seen.add(print(image));
				}
	return forms;
}

/**
 * Gives one site what its counterpart has; called for each site, this makes a swap. If states move
 * between x and y, `x{u}[1], y{p}` becomes `x{p}[1], y{u}`. A third site finds itself and stays
 * the same.
 */
function exchanged(
	{ type, sites: [x, y], moved }: exchange,
	agent: agent,
	site: site,
): site {
	const name = site.name === x ? y : site.name === y ? x : site.name;
	const other = agent.sites.find((one) => one.name === name);
	if (agent.type !== type || other === undefined) return site;
	const { states } = moved.includes("states") ? other : site;
	const { left, right } = moved.includes("bonds") ? other : site;
	return { name: site.name, states, left, right };
}

/** What is said of a partner that isn't in the list: `x[y.A]`. */
function with_exchanged_partner(
	{ type, sites: [x, y], moved }: exchange,
	_: agent,
	site: site,
): site {
	// The agent's own type doesn't matter here, because the text names the type of its partner.
	// Only `left` can hold such a text.
	const [one, other] = [`${x}.${type}`, `${y}.${type}`];
	if (!moved.includes("bonds")) return site;
	if (site.left === one) return { ...site, left: other };
	return site.left === other ? { ...site, left: one } : site;
}

// As text

const print_agent = (type: string, sites: readonly string[]): string =>
	`${type}(${sites.filter(Boolean).join(", ")})`;

/**
 * A site of which nothing is said gives an empty text, which `print_agent` leaves out.
 */
const print_site = (name: string, states: string, link: string): string =>
	states + link === "" ? "" : name + states + (link === "" ? "" : `[${link}]`);

/** With the changes inside the agents. */
const print = (agents: readonly agent[]): string =>
	agents
		.map(({ type, mark, sites, counter }) => {
			const texts = sites.map(({ name, states, left, right }) =>
				print_site(name, states, left + right),
			);
			return print_agent(type, [...texts, counter]) + mark;
		})
		.join(", ");

/** What stands on one side of an arrow. Bonds that stay get another number on the right. */
const print_side = (agents: readonly agent[], side: "left" | "right"): string =>
	agents
		.map(({ type, mark, sites, counter }) => {
			// The dot keeps the place of an agent that is missing on this side, so that the others
			// stand at the same place on both.
			if (mark === (side === "left" ? "+" : "-")) return ".";
			const is_changed = mark === "" && side === "right";
			const texts = sites.map(({ name, states, left, right }) => {
				// `{u/p}` gives u before and p after; `{u}` gives u for both. An empty text
				// doesn't match and leaves both undefined.
				const [, before, after = before] =
					/^\{([^/]+)(?:\/(.+))?\}$/.exec(states) ?? [];
				const state = is_changed ? after : before;
				// A bond 1 that stays becomes 51 on the right. New bonds can't clash with it: a
				// rule has at most nine sites, so its numbers stay far below 50.
				const link = !is_changed
					? left
					: right === ""
						? left.replace(/^\d+$/, (bond) => String(Number(bond) + 50))
						: right.slice(1);
				return print_site(name, state ? `{${state}}` : "", link);
			});
			// Splits a kept agent's counter into test and change: `c{>=1/+=-1}` gives `c{>=1}` on
			// the left and `c{+=-1}` on the right. A mere test gets `c{+=0}` on the right, and a
			// mere change leaves the left empty.
			const change = counter.indexOf("+=");
			const own_counter =
				mark !== "" || counter === ""
					? counter
					: side === "right"
						? change < 0
							? "c{+=0}"
							: `c{${counter.slice(change)}`
						: counter.includes("/")
							? `${counter.slice(0, change - 1)}}`
							: change < 0
								? counter
								: "";
			return print_agent(type, [...texts, own_counter]);
		})
		.join(", ");
