/** The texts that the browser keeps between two visits. It may refuse to keep any. */
import * as Log from "./log.ts";

function use<Value>(work: (storage: Storage) => Value): Value | undefined {
	try {
		return work(localStorage);
	} catch (error) {
		Log.warn("The browser's storage can't be used", error);
		return undefined;
	}
}

export const read = (key: string): string | undefined =>
	use((storage) => storage.getItem(key)) ?? undefined;

/** A text that is no finite number counts as none. */
export function read_number(key: string): number | undefined {
	const text = read(key)?.trim();
	const number = Number(text);
	return text && Number.isFinite(number) ? number : undefined;
}

/** Without a text, nothing is kept any longer. Answers whether that has worked. */
export const write = (key: string, text: string | undefined): boolean =>
	use((storage) => {
		if (text === undefined) storage.removeItem(key);
		else storage.setItem(key, text);
		return true;
	}) ?? false;

export const keys = (): readonly string[] =>
	use((storage) => Object.keys(storage)) ?? [];
