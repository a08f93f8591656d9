/**
 * `npm run bench` shows how fast the simulator is, `npm run bench -- patterns` and
 * so on how fast one of its parts is.
 */
import process from "node:process";

const benchmarks: { readonly [name: string]: () => Promise<unknown> } = {
	simulator: () => import("./simulator.ts"),
	patterns: () => import("./patterns.ts"),
	mixture: () => import("./mixture.ts"),
	snapshot: () => import("./snapshot.ts"),
	drawing: () => import("./drawing.ts"),
	documents: () => import("./documents.ts"),
	page: () => import("./page.ts"),
};

const [name = "simulator"] = process.argv.slice(2);
if (Object.hasOwn(benchmarks, name)) await benchmarks[name]();
else console.error(`There are: ${Object.keys(benchmarks).join(", ")}`);
