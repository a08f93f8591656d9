/// <reference types="vitest/config" />
import { defineConfig, type EnvironmentOptions } from "vite";

/** Each is one file: calls from one file to another would slow a run down. */
const program = (name: string, source: string): EnvironmentOptions => ({
	consumer: "server",
	build: {
		outDir: "build",
		emptyOutDir: false,
		rollupOptions: {
			input: { [name]: source },
			// Constants that stay constants make every event a little faster.
			output: { entryFileNames: "[name].js", topLevelVar: false },
		},
	},
});

/** Goes into the pages that programs write, so it is built before them. */
const script_of_pages = (name: string): EnvironmentOptions => ({
	consumer: "client",
	build: {
		outDir: "build",
		emptyOutDir: false,
		rollupOptions: {
			input: { [name]: `gui/${name}.tsx` },
			output: { entryFileNames: "[name].js", format: "iife" },
		},
		license: { fileName: `${name}_licences.txt` },
	},
});

/** One build makes the page with its workers, and the programs that people start. */
export default defineConfig({
	builder: {},
	environments: {
		flux_page: script_of_pages("flux_page"),
		contact_map_page: script_of_pages("contact_map_page"),
		// The page comes from the disk, so it may as well come in one piece.
		client: {
			build: {
				outDir: "build/page",
				chunkSizeWarningLimit: 4000,
				license: { fileName: "licences.txt" },
			},
		},
		window: program("window", "app/window.ts"),
		simulate: program("simulate", "app/simulate.ts"),
		stories: program("stories", "app/stories.ts"),
		analyse: program("analyse", "app/analyse.ts"),
		duvovSwitchman: program("duvovSwitchman", "app/duvovSwitchman.ts"),
		vezova: program("vezova", "app/vezova.ts"),
		bench: program("bench", "bench/main.ts"),
	},
	// Some tests read or compute a great deal, and the machine may be busy.
	test: {
		testTimeout: 60_000,
		expect: { poll: { timeout: 20_000 } },
		globalSetup: "test/build.ts",
	},
});
