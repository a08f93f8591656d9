/**
 * What developers see on the console, if the page's address asks for it: `?level=warn`
 * shows warnings and errors. Workers, which have no such address, are silent.
 */

const silent = (..._said: readonly unknown[]): void => {};

// These are the console's own functions, so that it shows the place of each call.
export let debug = silent;
export let info = silent;
export let log = silent;
export let warn = silent;
export let error = silent;

const levels = ["debug", "info", "log", "warn", "error"];

/** Shows this level and the more severe ones. Any other word, or none, shows nothing. */
export function init(level: string | undefined): void {
	const least = level === undefined ? -1 : levels.indexOf(level);
	const at = (severity: number, print: typeof silent): typeof silent =>
		least >= 0 && severity >= least ? print : silent;
	debug = at(0, console.debug);
	info = at(1, console.info);
	log = at(2, console.log);
	warn = at(3, console.warn);
	error = at(4, console.error);
}
