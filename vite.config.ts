import { defineConfig } from "vitest/config";

export default defineConfig({
	build: { ssr: "app/simulate.ts", outDir: "build" },
	// On a busy machine a test may take many times as long as it should.
	test: { testTimeout: 60_000 },
});
