/** What the analyser says can never happen, and that it is right. */
import { expect, test } from "vitest";
import * as Model_text from "../core/grammar/model_text.ts";
import * as All_states from "./all_states.ts";
import { analyser } from "./analyser.ts";
import { compile } from "./compile.ts";
import { small_model } from "./small_models.ts";

const names = (labelled: readonly { readonly label: string }[]) =>
	labelled.map(({ label }) => label).join(" ");

test("rules that never apply are found, and those that do are spared", () => {
	const cases: readonly (readonly [model: string, dead: string])[] = [
		// Only a partner that is taken away frees the site.
		[
			`%agent: A(x)
			%agent: B(y, s{u p})
			'cut' A()- @ 1
			'next' B(y[.], s{p/u}) @ 1
			%init: 1 A(x[1]), B(y[1], s{p})`,
			"",
		],
		// A way back is a rule of its own, and interventions are rules, too.
		[
			`%agent: A(x{u p q})
			'there' A(x{u}) <-> A(x{p}) @ 1, 1
			'never' A(x{q}) <-> A(x{p}) @ 1, 1
			A(x{q/q}) @ 1
			%init: 1 A(x{p})
			%mod: alarm 3 do $ADD 1 A(x{q});`,
			"",
		],
		[
			`%agent: A(x{u p q})
			'once' A(x{u}) -> A(x{p}) @ 1
			'never' A(x{q}) <-> A(x{u}) @ 1, 1
			%init: 1 A(x{p})`,
			"never_rev never once",
		],
	];
	for (const [model, dead] of cases)
		expect(names(analyser(model).get_dead_rules())).toBe(dead);
});

test("what happens in some state is never said to be impossible", () => {
	let tried = 0;
	for (let seed = 0; seed < 150; seed++) {
		const text = small_model(seed, seed % 3 === 0);
		try {
			compile(text);
		} catch {
			continue;
		}
		tried++;
		const { ast } = Model_text.read([{ name: "model", text }]);
		const results = analyser(text);
		const types = new Set<string>();
		const { applied } = All_states.explore(ast, (state) => {
			for (const { type } of state) types.add(type);
		});
		const dead = results.get_dead_rules().map(({ rule_id }) => rule_id);
		const missing = results.get_dead_agents().map(({ ast }) => ast);
		expect([
			text,
			dead.filter((rule) => applied.has(rule)),
			missing.filter((type) => types.has(type)),
		]).toEqual([text, [], []]);
	}
	expect(tried).toBeGreaterThan(100);
});
