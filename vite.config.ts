import { defineConfig } from "vite";

export default defineConfig({
	build: { ssr: "app/simulate.ts", outDir: "build" },
});
