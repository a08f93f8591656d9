/** The texts that the browser keeps between two visits. It may refuse to keep any. */
import * as Log from "./log.ts";

/** A browser that keeps nothing throws already when it is asked for its storage. */
const storage = attempt(() => localStorage);

function attempt<Value>(work: () => Value): Value | undefined {
	try {
		return work();
	} catch (error) {
		Log.warn("The browser's storage can't be used", error);
		return undefined;
	}
}

export const read = (key: string): string | undefined =>
	attempt(() => storage?.getItem(key)) ?? undefined;

/** A text that is no finite number counts as none. */
export function read_number(key: string): number | undefined {
	const text = read(key)?.trim();
	const number = Number(text);
	return text && Number.isFinite(number) ? number : undefined;
}

/** Without a text, nothing is kept any longer. Answers whether that has worked. */
export const write = (key: string, text: string | undefined): boolean =>
	attempt(() => {
		if (text === undefined) storage?.removeItem(key);
		else storage?.setItem(key, text);
		return storage !== undefined;
	}) ?? false;

export const keys = (): readonly string[] => Object.keys(storage ?? {});
