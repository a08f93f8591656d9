/*
 * Runs random models twice on the command line, first from the model with options, then from the
 * inputs file alone, and expects equal plots and equal compiled rules. Each round puts a random
 * choice of statements behind fixed declarations. The second run depends on what the first one
 * left on the same disk, so the two must follow one another.
 */
import { expect, test } from "vitest";
import { below } from "./site_graphs.ts";
import { terminal } from "./terminal.ts";

/**
 * These lines stand in front of every choice, so the statements below can rely on 'k', 'birth',
 * 'death' and the token t.
 */
const declarations = `%agent: A(x, y, s{u p}, c{=0/+=3})
%agent: B(x, y, s{u p})
%agent: C(x)
%token: t
%var: 'k' 0.1
%plot: |A(x[_], c{>=1})|
%plot: |B(s{p})|
%plot: [T]
A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 0.1, 1
'birth' A()+ @ 1
'death' B(s{p}, x[.])- @ 0.1
%init: 20 A()
%init: 20 B(s{p})
%init: 10 C()
%init: 5 t`;

/** Each model has some of them, and with those its own bonds and hidden counters. */
const statements = `%init: 5 A(y[1]), C(x[1])
%init: 4 B(y[1]), A(x[1], c{=2})
A(x[.]), C(x[.]) <-> A(x[1]), C(x[1]) @ 0.1, 1
B(y[.]), B(y[.]) -> B(y[1]), B(y[1]) @ 0.1 {1}
A(x[_], s{u/p}), B(s{u}) @ 0.1 {2 : 3}
A(x[x.B/.], s{p/u}) @ 1
B(y[_/.], s{#/p}), A(c{<=3}) @ 0.01
A(c{<=3}), B(s{p/u}) @ 0.1
A(c{=v/+=1}) @ 'k' * 'v'
A(c{>=1/+=-1}) | 0.5 t @ 1
A(y[_])- @ 0.1
A(s{p}, x[1]), C(x[1]), . -> A(s{u}, x[.]), ., B(s{u}) @ 1
C(x[_]) @ 'k' * |A(x[_])| {1}
C() | 1 t @ 0.1 * |.|
%mod: alarm 0.5 do $APPLY 2 A(c{<=2/+=1}), B(x[#/.]); repeat [true]
%mod: |A(x[_]), B(s{p})| > 50 do $DEL 3 A(x[_]);
%mod: alarm 1 do $DEL 1 B(x[x.C]); $ADD 2 A(c{=1});
%mod: alarm 0.7 do $APPLY 3 B(x[_/.]) | -1 t; $UPDATE 'k' 'k' + |C(x[_])| / 9; repeat [E] < 90
%mod: |B(s{p})| < 9 do $TRACK 'birth' [true]; $TRACK 'death' [false]; t <- |t| + 1;
%mod: alarm 0.3 do $SPECIES_OF A(x[_]) [true] > "species"; $TRACK C(x[_]), A() [true];`.split(
	"\n",
);

test("whatever a model consists of, the inputs of its run repeat it", async () => {
	const draw = below(1);
	for (let round = 0; round < 60; round++) {
		// A statement stays when the draw is 0, and those that stay keep their order.
		const some = statements.filter(() => draw(3) === 0);
		const { simulate, disk, screen } = terminal({
			model: [declarations, ...some].join("\n"),
			mixture: "%init: 20 A(s{p})\n%init: 30 B()",
		});
		const options = ["", " -mixture mixture", " -var k 0.7"][draw(3)];
		const run = async (line: string, plot: string) => {
			const status = await simulate(`${line} -o ${plot} --compile`);
			// The chosen statements go into the failure message, because the round alone would not
			// tell which model broke.
			expect(status, some.join("\n") + screen.errors).toBe(0);
			// The compiled rules as well: many plots hide what has become of them.
			const rules = screen.text.match(/^\d+: .*$/gm);
			return { plot: disk.get(plot), rules };
		};
		const first = await run(`model -u event -l 200 -p 5${options}`, "1.csv");
		// No limit, plot period, mixture or value of k is given here: the inputs file has to carry
		// them. The plot has another name, so the first one cannot be mistaken for it.
		expect(await run("inputs.duvov", "2.csv"), some.join("\n")).toEqual(first);
	}
});
