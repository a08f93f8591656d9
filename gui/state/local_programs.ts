/**
 * Programs on this machine, which the window around the page starts and ends for it. The
 * browser may break a call off, and then it is made again: so both sides number what they
 * have to say, and nothing is lost or done twice.
 */
import * as Shell from "./shell.ts";

/** There are no others. */
export type name = "DuvovSwitchman" | "Vezova";

/** What the page wants. It gives each program a number. */
export type order = { readonly id: number } & (
	| { readonly kind: "start"; readonly name: name }
	| { readonly kind: "write"; readonly text: string }
	| { readonly kind: "end" }
);

/** What the window has to tell about a program. */
export type report = { readonly id: number } & (
	| { readonly kind: "output"; readonly text: string }
	| { readonly kind: "end"; readonly reason: string }
);

type program = {
	readonly write: (text: string) => void;
	/** From now on, nothing is heard of it. */
	readonly end: () => void;
};

/** `on_end` is told why the program has ended by itself, or why it can't be started. */
export type start = (
	name: name,
	on_output: (text: string) => void,
	on_end: (reason: string) => void,
) => program;

type listener = (report: report) => void;

const listeners = new Map<number, listener>();
let last_id = 0;

export const start: start = (name, on_output, on_end) => {
	const id = ++last_id;
	listeners.set(id, (report) => {
		if (report.kind === "output") on_output(report.text);
		else {
			listeners.delete(id);
			on_end(report.reason);
		}
	});
	if (id === 1) listen();
	send({ id, kind: "start", name });
	return {
		write: (text) => send({ id, kind: "write", text }),
		end: () => {
			if (listeners.delete(id)) send({ id, kind: "end" });
		},
	};
};

const orders: order[] = [];
let is_sending = false;
let last_sent = 0;

/** Whatever comes while an earlier call is under way goes with the next one. */
async function send(order: order): Promise<void> {
	orders.push(order);
	if (is_sending) return;
	is_sending = true;
	while (orders.length > 0)
		await ask_until_answered("order", ++last_sent, orders.splice(0));
	is_sending = false;
}

async function listen(): Promise<void> {
	for (let received = 0; ; received++) {
		const reports = await ask_until_answered("listen", received);
		for (const report of reports as readonly report[])
			listeners.get(report.id)?.(report);
	}
}

async function ask_until_answered(
	...question: Parameters<Shell.t["ask"]>
): Promise<unknown> {
	for (;;)
		try {
			return await Shell.ask(...question);
		} catch {
			await new Promise((resolve) => setTimeout(resolve, 10));
		}
}
