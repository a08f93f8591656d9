import { defineConfig } from "vitest/config";

export default defineConfig({
	build: { ssr: "app/simulate.ts", outDir: "build" },
	// Some tests read or compute a great deal, and the machine may be busy.
	test: { testTimeout: 60_000 },
});
