/**
 * The programs that the page has started. They belong to one document, and end with it.
 * What they write stays here until the page has it, also if a call of the page breaks off.
 */
import { type ChildProcess, spawn } from "node:child_process";
import type * as Local_programs from "../../gui/state/local_programs.ts";

/** A program, and the words behind it. */
export type command = readonly [program: string, ...words: readonly string[]];

export type t = {
	/** By the names that the page has for them. */
	readonly commands: ReadonlyMap<string, command>;
	/** By the numbers that the page gives them. */
	readonly running: Map<number, ChildProcess>;
	/** How many calls with orders were carried out. */
	ordered: number;
	reports: Local_programs.report[];
	/** How many calls for reports have reached the page. */
	received: number;
	/** The reports of the call after these. */
	sent: readonly Local_programs.report[] | undefined;
	/** Tells the call that waits for reports that there are some. */
	wake: () => void;
};

export const create = (commands: t["commands"]): t => ({
	commands,
	running: new Map(),
	...nothing(),
});

const nothing = () => ({
	ordered: 0,
	reports: [],
	received: 0,
	sent: undefined,
	wake: () => {},
});

/** A new document knows of nothing that an older one has started. */
export function end_all(children: t): void {
	for (const child of children.running.values()) child.kill("SIGKILL");
	children.running.clear();
	Object.assign(children, nothing());
}

export function order(
	children: t,
	number: number,
	orders: readonly Local_programs.order[],
): void {
	if (number <= children.ordered) return;
	children.ordered = number;
	for (const order of orders) {
		const child = children.running.get(order.id);
		if (order.kind === "start") start(children, order.id, order.name);
		else if (order.kind === "write") child?.stdin?.write(order.text);
		else {
			children.running.delete(order.id);
			child?.kill("SIGKILL");
		}
	}
}

function start(children: t, id: number, name: string): void {
	const command = children.commands.get(name);
	if (command === undefined) {
		tell(children, { id, kind: "end", reason: `There is no "${name}".` });
		return;
	}
	const [program, ...words] = command;
	// Other programs of the system show it under its name.
	const child = spawn(program, words, {
		argv0: name,
		stdio: ["pipe", "pipe", "inherit"],
	});
	children.running.set(id, child);
	const end = (reason: string): void => {
		if (children.running.get(id) !== child) return;
		children.running.delete(id);
		tell(children, { id, kind: "end", reason });
	};
	child.on("error", ({ message }) => end(message));
	child.on("close", (code, signal) =>
		end(
			signal === "SIGABRT"
				? "It has probably run out of memory."
				: signal
					? `${signal} has ended it.`
					: `It has ended with code ${code}.`,
		),
	);
	child.stdin.on("error", () => {});
	child.stdout.setEncoding("utf8").on("data", (text: string) => {
		if (children.running.get(id) !== child) return;
		tell(children, { id, kind: "output", text });
		if (children.reports.length > most_reports) child.stdout.pause();
	});
}

/** Whoever writes more than the page reads has to wait. */
const most_reports = 50;

function tell(children: t, report: Local_programs.report): void {
	children.reports.push(report);
	children.wake();
}

/** What there is to tell, as soon as there is anything. */
export async function listen(
	children: t,
	received: number,
): Promise<readonly Local_programs.report[]> {
	if (received > children.received) {
		children.received = received;
		children.sent = undefined;
	}
	if (children.sent === undefined && children.reports.length === 0)
		await new Promise<void>((resolve) => {
			children.wake = resolve;
		});
	if (children.sent === undefined) {
		children.sent = children.reports;
		children.reports = [];
		for (const { stdout } of children.running.values()) stdout?.resume();
	}
	return children.sent;
}
