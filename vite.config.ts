import { defineConfig } from "vitest/config";

export default defineConfig({
	build: {
		ssr: "app/simulate.ts",
		outDir: "build",
		// What is known to stay the same is read faster.
		rollupOptions: { output: { topLevelVar: false } },
	},
	// Some tests read or compute a great deal, and the machine may be busy.
	test: { testTimeout: 60_000 },
});
