import { defineConfig } from "vitest/config";

export default defineConfig({
	build: {
		ssr: "app/simulate.ts",
		outDir: "build",
		// Constants that stay constants make every event a little faster.
		rollupOptions: { output: { topLevelVar: false } },
	},
	// Some tests read or compute a great deal, and the machine may be busy.
	test: { testTimeout: 60_000 },
});
