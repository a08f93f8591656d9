/** Models of different kinds, as text, each as large as it is asked to be. */

/** Pairs that form and break; a third of all agents are bound. */
export const binding = (of_each: number): string => `
%agent: A(x)
%agent: B(x)
%obs: 'AB' |A(x[1]), B(x[1])|
A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 1 / ${of_each}, 1
%init: ${of_each} A(), B()
`;

/**
 * Agents that switch each other on, type by type and round in a ring. There are ten
 * rules for each type, and an event changes how often five of them fire.
 */
export function cascade(types: number, agents: number): string {
	const of_each = agents / types;
	const lines: string[] = [];
	for (let type = 0; type < types; type++) {
		const name = `K${type}`;
		const before = `K${(type + types - 1) % types}`;
		lines.push(
			`%agent: ${name}(a{off on}, b{off on}, c{off on})`,
			`%init: ${of_each} ${name}(a{on}, b{off}, c{off})`,
			`${name}(a{off/on}) @ 0.1`,
		);
		for (const [site, next] of ["ab", "bc", "ca"])
			lines.push(
				`${before}(${site}{on}), ${name}(${site}{off/on}) @ 1 / ${of_each}`,
				`${before}(${next}{on}), ${name}(${site}{off/on}) @ 1 / ${of_each}`,
				`${name}(${site}{on/off}) @ 1`,
			);
	}
	return `${lines.join("\n")}\n%obs: 'on' |K0(a{on})|\n`;
}

/** Chains of some fifty agents that grow at their ends, break, and now and then close. */
export const polymer = (agents: number): string => `
%agent: P(l, r)
%obs: 'chains' |P(r[.])|
P(r[.]), P(l[.]) -> P(r[1]), P(l[1]) @ 2500 / ${agents} {10}
P(r[1/.]), P(l[1/.]) @ 1
%init: ${agents} P()
`;

const scaffold_sites = ["a", "b", "c", "d", "e"];

/** Every site binds a partner of its own; its state depends on the sites beside it. */
export function scaffold(agents: number): string {
	const lines = [
		`%agent: S(${scaffold_sites.map((site) => `${site}{u p}`).join(", ")})`,
		`%init: ${agents} S()`,
		"%obs: 'all bound' |S(a[_], b[_], c[_], d[_], e[_])|",
	];
	scaffold_sites.forEach((site, i) => {
		const [second, third, fourth] = [1, 2, 3].map(
			(distance) => scaffold_sites[(i + distance) % scaffold_sites.length],
		);
		const partner = `P${site}`;
		lines.push(
			`%agent: ${partner}(s)`,
			`%init: ${agents} ${partner}()`,
			`S(${site}[.]), ${partner}(s[.]) <-> S(${site}[1]), ${partner}(s[1]) @ 1 / ${agents}, 1`,
			`S(${site}{u/p}, ${second}[_]) @ 1`,
			`S(${site}{p/u}, ${second}[.], ${third}{p}, ${fourth}[_]) @ 5`,
		);
	});
	return `${lines.join("\n")}\n`;
}

/** The scaffold with all that its sites show, one by one. */
export const observed_scaffold = (agents: number): string =>
	scaffold(agents) +
	scaffold_sites
		.flatMap((site) =>
			["{u}", "{p}", "[.]", "[_]"].map((shown) => site + shown),
		)
		.map((shown) => `%plot: |S(${shown})|\n`)
		.join("");

// Models that grow in one respect. An event, or the start, should cost much the same.

const each = (size: number, line: (i: number) => string): string =>
	Array.from({ length: size }, (_, i) => line(i)).join("\n");

/** All substrates together are as many as ever. */
export const enzyme = (substrates: number): string => `
%agent: E(x)
%init: 1000 E()
${each(
	substrates,
	(i) => `
%agent: S${i}(y)
%init: ${10_000 / substrates} S${i}()
E(x[.]), S${i}(y[.]) <-> E(x[1]), S${i}(y[1]) @ 0.0001, 1`,
)}
`;

/** Pairs that could also bind within a complex. */
export const rates_within = (pairs: number): string =>
	each(
		pairs,
		(i) => `
%agent: A${i}(x)
%agent: B${i}(x)
%init: 100 A${i}(), B${i}()
A${i}(x[.]), B${i}(x[.]) <-> A${i}(x[1]), B${i}(x[1]) @ 0.01 {1}, 1`,
	);

/** An agent that changes at a rate of its own for all that its sites can show. */
export function contexts(sites: number): string {
	const ids = [...Array(sites).keys()];
	const shown = ids.reduce<readonly string[]>(
		(before, i) =>
			before.flatMap((sites) =>
				["{u}[.]", "{u}[_]", "{p}[.]", "{p}[_]"].map(
					(site) => `${sites}, s${i}${site}`,
				),
			),
		[""],
	);
	return `
%agent: A(t{u p}${ids.map((i) => `, s${i}{u p}`).join("")})
%init: 10000 A()
${each(
	sites,
	(i) => `
%agent: P${i}(a)
%init: 10000 P${i}()
A(s${i}{u/p}) @ 1
A(s${i}{p/u}) @ 1
A(s${i}[.]), P${i}(a[.]) <-> A(s${i}[1]), P${i}(a[1]) @ 0.0001, 1`,
)}
${each(
	shown.length,
	(i) => `
A(t{u/p}${shown[i]}) @ ${1 + (i % 3)}
A(t{p/u}${shown[i]}) @ ${1 + (i % 2)}`,
)}
`;
}

/** A pattern of so many agents in a row. */
export function chain(length: number): string {
	const agents = Array.from({ length }, (_, i) => {
		const [before, after] = [i || ".", i + 1 < length ? i + 1 : "."];
		return `M(l[${before}], r[${after}])`;
	}).join(", ");
	return `
%agent: M(l, r, s{u p})
%init: 10 ${agents}
%obs: 'whole' |${agents}|
M(s{u/p}) @ 1
M(s{p/u}) @ 1
`;
}

/** A rule for every value of a counter. */
export const counter = (greatest: number): string => `
%agent: A(c{=0/+=${greatest}}, s{u p})
%init: 100 A()
A(c{+=1}) @ 1
A(c{=v}, s{u/p}) @ 'v'
A(s{p/u}) @ 1
`;

/** Pairs, and so many interventions that wait for their time. */
export const timed = (interventions: number): string =>
	binding(10_000) +
	each(interventions, (i) => `%mod: [T] > ${1000 + i} do $ADD 1 A();`);
