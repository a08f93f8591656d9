/** Builds once what the tests start and open, and unpacks the browser. */
import { execFileSync } from "node:child_process";
import sparticuz from "@sparticuz/chromium";

export default async (): Promise<void> => {
	await sparticuz.executablePath();
	const vite = "node_modules/vite/bin/vite.js";
	const order = [vite, "build", "--app", "--logLevel", "warn"];
	// The same as people get, which is faster, too.
	const env = { ...process.env, NODE_ENV: "production" };
	execFileSync(process.execPath, order, { env });
};
