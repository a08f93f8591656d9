/*
 * Compares simulations of small models with the exact chances of their states. Each case gives a
 * model and, separately, its states with the rates between them. The chances at time 1 come from
 * integrating the master equation, and their mean and variance must agree with those of 3,000
 * simulated runs. A wrong rate or a biased choice of events would move one of the two.
 */
import { expect, test } from "vitest";
import { begin, column, compiled, go_on } from "./run.ts";

/** Every way to leave a state, at which rate, and where it leads. */
type moves = (
	state: number,
) => readonly (readonly [rate: number, to: number])[];

/** How likely each state is at time 1, from the master equation. */
function distribution(states: number, first: number, moves: moves): number[] {
	const flow = (chances: readonly number[]): number[] => {
		const change = chances.map(() => 0);
		chances.forEach((chance, state) => {
			for (const [rate, to] of moves(state)) {
				// A move out of the range is dropped whole, so no chance is lost at the edge.
				// Birth and death has no upper limit and is cut at 39 in this way, a count it
				// hardly ever reaches.
				if (to >= states) continue;
				// What leaves one state arrives in another, so the changes add up to 0 and the
				// chances still add up to 1.
				change[state] -= rate * chance;
				change[to] += rate * chance;
			}
		});
		return change;
	};
	const steps = 2000;
	let chances = Array.from({ length: states }, (_, i) => Number(i === first));
	for (let step = 0; step < steps; step++) {
		// Goes a part of one step along a slope, starting from the chances at the beginning of the
		// step.
		const after = (change: readonly number[], part: number) =>
			chances.map((chance, i) => chance + (change[i] * part) / steps);
		// One step of the classical Runge-Kutta method: the slope at the start, two at the middle,
		// each from the one before, and one at the end, weighted 1, 2, 2, 1.
		const a = flow(chances);
		const b = flow(after(a, 0.5));
		const c = flow(after(b, 0.5));
		const d = flow(after(c, 1));
		chances = after(
			a.map((_, i) => (a[i] + 2 * b[i] + 2 * c[i] + d[i]) / 6),
			1,
		);
	}
	return chances;
}

/** Up at one rate, down at another. */
const up_and_down =
	(up: (n: number) => number, down: (n: number) => number): moves =>
	(n) => [[up(n), n + 1], ...(n > 0 ? [[down(n), n - 1] as const] : [])];

const cases: readonly {
	readonly what: string;
	/** Its observable is the state, or what `shown` makes of that. */
	readonly model: string;
	/**
	 * States are numbered from 0, so 8 possible bonds make 9 states.
	 */
	readonly states: number;
	readonly first: number;
	readonly moves: moves;
	readonly shown?: readonly number[];
}[] = [
	{
		what: "decay",
		model: `%agent: A(s{u p})
			%init: 30 A()
			A(s{u/p}) @ 1
			%plot: |A(s{u})|`,
		states: 31,
		first: 30,
		moves: up_and_down(
			() => 0,
			(n) => n,
		),
	},
	{
		what: "reversible binding",
		model: `%agent: A(x)
			%agent: B(x)
			%init: 8 A()
			%init: 12 B()
			A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 0.1, 1
			%plot: |A(x[_])|`,
		states: 9,
		first: 0,
		moves: up_and_down(
			(n) => 0.1 * (8 - n) * (12 - n),
			(n) => n,
		),
	},
	{
		what: "competition of many substrates for one enzyme",
		model: `%agent: E(x)
			%init: 3 E()
			${Array.from(
				{ length: 20 },
				(_, i) => `%agent: S${i}(y)
				%init: 1 S${i}()
				E(x[.]), S${i}(y[.]) <-> E(x[1]), S${i}(y[1]) @ 0.05, 1`,
			).join("\n")}
			%plot: |E(x[_])|`,
		states: 4,
		first: 0,
		moves: up_and_down(
			(n) => 0.05 * (3 - n) * (20 - n),
			(n) => n,
		),
	},
	{
		what: "birth and death",
		model: `%agent: A()
			%init: 3 A()
			A()+ @ 5
			A()- @ 1
			%plot: |A()|`,
		states: 40,
		first: 3,
		moves: up_and_down(
			() => 5,
			(n) => n,
		),
	},
	{
		// Each pair can be chosen, and each bond found, in two ways.
		what: "dimerisation",
		model: `%agent: A(x)
			%init: 11 A()
			A(x[.]), A(x[.]) <-> A(x[1]), A(x[1]) @ 0.05, 0.5
			%plot: |A(x[_])| / 2`,
		states: 6,
		first: 0,
		moves: up_and_down(
			(n) => 0.05 * (11 - 2 * n) * (10 - 2 * n),
			(n) => n,
		),
	},
	{
		// Two complexes of an A and a B that can also bind by their second sites: within
		// one complex (states 1, 3) or across (2, 4), where the next bond is within one.
		what: "ring closure",
		model: `%agent: A(x, y)
			%agent: B(x, y)
			%init: 2 A(x[1]), B(x[1])
			A(y[.]), B(y[.]) <-> A(y[1]), B(y[1]) @ 0.7 {2}, 1
			%plot: |A(y[_])|`,
		states: 5,
		first: 0,
		// In state 0 either of two complexes can close at rate 2, which gives 4, and either A can
		// bind the B of the other at 0.7, which gives 1.4. In states 3 and 4 two bonds can break
		// at rate 1 each, which gives 2.
		moves: (state) =>
			[
				[
					[4, 1],
					[1.4, 2],
				] as const,
				[
					[1, 0],
					[2, 3],
				] as const,
				[
					[1, 0],
					[2, 4],
				] as const,
				[[2, 1]] as const,
				[[2, 2]] as const,
			][state],
		shown: [0, 1, 1, 2, 2],
	},
];

test.each(cases)(
	"$what follows the master equation",
	async ({
		model,
		states,
		first,
		moves,
		shown = Array.from({ length: states }, (_, state) => state),
	}) => {
		const chances = distribution(states, first, moves);
		// With power 1 around 0 this is the mean; powers 2 and 4 around the mean give the variance
		// and the fourth central moment.
		const moment = (power: number, around = 0): number =>
			chances.reduce(
				(sum, chance, state) => sum + chance * (shown[state] - around) ** power,
				0,
			);
		const mean = moment(1);
		const variance = moment(2, mean);

		const runs = 3000;
		const ready = await compiled(model);
		const seen: number[] = [];
		// Each run has its own seed, and the seeds are the same every time the test runs.
		for (let seed = 0; seed < runs; seed++) {
			const run = await begin(ready, { seed, until: 1 });
			go_on(run);
			seen.push(column(run, 1)[1]);
		}
		const seen_mean = seen.reduce((a, b) => a + b) / runs;
		const seen_variance =
			seen.reduce((sum, value) => sum + (value - seen_mean) ** 2, 0) / runs;
		// Three standard errors of the mean. For decay the chance to remain is 0.368, so the
		// variance is about 6.98, and the mean of 11.04 may be missed by about 0.145.
		expect(Math.abs(seen_mean - mean)).toBeLessThan(
			3 * Math.sqrt(variance / runs),
		);
		// The variance of a sample variance is about the fourth central moment less the squared
		// variance, divided by the number of runs.
		expect(Math.abs(seen_variance - variance)).toBeLessThan(
			3 * Math.sqrt((moment(4, mean) - variance ** 2) / runs),
		);
	},
);
