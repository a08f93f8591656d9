/*
 * Loads the state of the page anew for each set of hosts in its address and compares the current
 * place and the choices by their labels. Unusable hosts are left out.
 */
import { expect, test, vi } from "vitest";

/**
 * Named twice in one address, it is offered once, and %20 is shown as a space.
 */
const agent = "file:///C:/my%20tools/agent";
const server = "https://tools.example:8080/duvov/";

/** What the page's address names, which place it makes the current one, and all to choose from. */
test.each([
	[[], "In the background", ["In the background", "In this page"]],
	[["VaduvErAdazezaz"], "In this page", ["In the background", "In this page"]],
	[
		["nowhere", "ftp://tools.example", agent, agent, `${server}?label=A+b`],
		"C:/my tools/agent",
		["A b", "C:/my tools/agent", "In the background", "In this page"],
	],
	[
		[server],
		"tools.example",
		["tools.example", "In the background", "In this page"],
	],
])("of %j, %j serves the tools", async (hosts, current, choices) => {
	// Without this, the import would return the module of the case before, with its state.
	vi.resetModules();
	const address = new URLSearchParams(hosts.map((host) => ["host", host]));
	vi.stubGlobal("location", { search: `?${address}` });
	const State_runtime = await import("../gui/state/state_runtime.ts");
	State_runtime.init();
	expect(State_runtime.current.value.label).toBe(current);
	expect(State_runtime.specs.value.map(({ label }) => label)).toEqual(choices);
});
