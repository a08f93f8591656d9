import { readdirSync } from "node:fs";
import { defineConfig } from "vite";

/** Bundles every benchmark as a program for Node.js. */
export default defineConfig({
	build: {
		ssr: true,
		target: "node20",
		outDir: "build/bench",
		rollupOptions: {
			input: readdirSync("bench")
				.filter((file) => file.endsWith(".ts") && !file.startsWith("vite"))
				.map((file) => `bench/${file}`),
		},
	},
});
