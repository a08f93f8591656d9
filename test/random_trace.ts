import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Random_state from "../core/dataStructures/random_state.ts";
import type * as Trace from "../core/trace/trace.ts";
import * as Trace_file from "../core/trace/trace_file.ts";
import { type options, run, steps } from "./run.ts";

export type traced = {
	readonly steps: readonly Trace.step[];
	/** The text of the trace, in parts. */
	readonly parts: readonly string[];
};

export async function traced(text: string, options: options): Promise<traced> {
	const finished = await run(text, { ...options, with_trace: true });
	const parts: string[] = [];
	Trace_file.init_trace_file(finished.graph.model, (part) => parts.push(part));
	const all = steps(finished);
	const written = all.map((step) =>
		JsonUtil.string_of_write(step, Trace_file.step_codec),
	);
	return { steps: all, parts: [...parts, written.join(), Trace_file.end] };
}

/** Whatever can happen to agents, named or not. */
const statements = [
	"'bind' A(x[.]), B(x[.]) -> A(x[1]), B(x[1]) @ 1",
	"'let go' A(x[1/.]), B(x[1/.]) @ 1",
	"'tear' A(x[_/.]) @ 0.5",
	"'drop' B(x[#/.], s{u}) @ 0.5",
	"'join' A(y[.]), A(y[.]) -> A(y[1]), A(y[1]) @ 0.5",
	"'swap' A(x[1/2]), B(x[1/.]), B(x[./2]) @ 1",
	"'grab' A(x[#/1]), B(x[#/1], s{p}) @ 0.3",
	"'part' A(y[_/.], s{p}) @ 1",
	"'guided' A(x[x.B], s{u/p}) @ 1",
	"'on' A(s{u/p}) @ 1",
	"'off' A(s{p/u}) @ 1",
	"'mark' A(x[1], s{p}), B(x[1], s{u/p}) @ 2",
	"'clear' B(x[.], s{p/u}) @ 1",
	"'lose' B(s{p})- @ 0.5",
	"'die' A(y[_])- @ 0.3",
	"'eat' A(x[1/.]), B(x[1])- @ 0.3",
	"'make' B(s{p})+ @ 0.5",
	"'grow' A(x[.]), . -> A(x[1]), B(x[1]) @ 0.3",
	"'count' C(c{+=1}) @ 1",
	"'full' C(c{=2/+=-2}), A(s{u/p}) @ 1",
	"'kill' C(c{>=1})- @ 0.2",
	"'born' C(c{=1})+ @ 0.5",
	"'near' A(s{u/p}), B(s{u}) @ 0 {1 : 2}",
	"%mod: [E] = 3 do $ADD 1 B(s{u}); $DEL 1 A();",
	"%mod: [E] = 5 do $APPLY 1 A(x[_/.]);",
];

const observables = [
	"A(s{p})",
	"B(s{p})",
	"A(x[1]), B(x[1])",
	"A(x[.], s{p})",
	"C(c{=2})",
	"A(y[_])",
	"B(x[.])",
	"A(s{p}), B(s{p})",
];

/** A short run of some of these statements, with one thing tracked. */
export function random_trace(seed: number): Promise<traced> {
	const state = Random_state.make(seed);
	const below = (bound: number) => Random_state.int(state, bound);
	const chosen = statements.filter(() => below(3) === 0);
	return traced(
		`%agent: A(x, y, s{u p})
		%agent: B(x, s{u p})
		%agent: C(c{=0/+=2})
		%init: ${1 + below(2)} A(x[1]), B(x[1])
		%init: ${below(3)} A()
		%init: 1 B()
		%init: ${below(2)} C(), C()
		%mod: [E] = 0 do $TRACK ${observables[below(observables.length)]} [true];
		${chosen.join("\n")}`,
		{ seed, events: 6 + below(8) },
	);
}
