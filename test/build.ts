/** Builds once what the tests start and open, and unpacks the browser. */
import { execFileSync } from "node:child_process";
import sparticuz from "@sparticuz/chromium";

export default async (): Promise<void> => {
	await sparticuz.executablePath();
	const vite = "node_modules/vite/bin/vite.js";
	execFileSync(process.execPath, [
		vite,
		"build",
		"--app",
		"--logLevel",
		"warn",
	]);
};
