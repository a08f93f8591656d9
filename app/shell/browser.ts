/** Finds a browser on this machine, and starts it as the frame of one window. */
import { type ChildProcess, spawn } from "node:child_process";
import {
	accessSync,
	constants,
	existsSync,
	mkdirSync,
	writeFileSync,
} from "node:fs";
import { delimiter, join } from "node:path";

const names = [
	"chromium",
	"chromium-browser",
	"google-chrome",
	"google-chrome-stable",
	"microsoft-edge",
	"chrome.exe",
	"msedge.exe",
];

const places = [
	"/Applications/Chromium.app/Contents/MacOS/Chromium",
	"/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
	"/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
	"C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
	"C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

function can_run(file: string): boolean {
	try {
		accessSync(file, constants.X_OK);
		return true;
	} catch {
		return false;
	}
}

/** `DUVOV_BROWSER` names one that stands elsewhere. */
export function find({
	DUVOV_BROWSER,
	PATH = "",
}: NodeJS.ProcessEnv): string | undefined {
	if (DUVOV_BROWSER) return DUVOV_BROWSER;
	const folders = PATH.split(delimiter).filter((folder) => folder !== "");
	return names
		.flatMap((name) => folders.map((folder) => join(folder, name)))
		.concat(places)
		.find(can_run);
}

export type settings = {
	readonly program: string;
	/** What the browser keeps from one start to the next. */
	readonly profile: string;
	readonly address: string;
	/** Every request goes to this port, so that the page's address never changes. */
	readonly port: number;
	readonly more?: readonly string[];
};

/** Its pipe for commands are the streams 3 and 4. */
export function start({
	program,
	profile,
	address,
	port,
	more = [],
}: settings): ChildProcess {
	ask_where_to_save(profile);
	const is_root = process.getuid?.() === 0;
	return spawn(
		program,
		[
			`--app=${address}`,
			"--window-size=1024,768",
			`--user-data-dir=${profile}`,
			"--remote-debugging-pipe",
			`--proxy-server=http://127.0.0.1:${port}`,
			"--proxy-bypass-list=<-loopback>",
			"--no-first-run",
			"--no-default-browser-check",
			"--disable-background-networking",
			"--disable-component-update",
			"--disable-sync",
			"--disable-quic",
			"--password-store=basic",
			// A run goes on behind other windows.
			"--disable-background-timer-throttling",
			"--disable-backgrounding-occluded-windows",
			"--disable-renderer-backgrounding",
			// Only root can't start a browser with its sandbox.
			...(is_root ? ["--no-sandbox", "--test-type"] : []),
			...more,
		],
		{ stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
	);
}

/** The system's dialog opens for every file that the page saves. */
function ask_where_to_save(profile: string): void {
	const folder = join(profile, "Default");
	const file = join(folder, "Preferences");
	if (existsSync(file)) return;
	mkdirSync(folder, { recursive: true });
	const preferences = {
		download: { prompt_for_download: true },
		// A project of several files is saved without a further question.
		profile: { default_content_setting_values: { automatic_downloads: 1 } },
	};
	writeFileSync(file, JSON.stringify(preferences));
}
