/**
 * Texts that must outlive the browser itself. Each is on the disk once its write has
 * answered; what `Storage` takes may get there a minute later.
 */
import * as Log from "./log.ts";
import * as Storage from "./storage.ts";

const texts = "texts";

/** A browser that has no database may still have a storage. */
let database: IDBDatabase | undefined;

const answer = <Value>(request: IDBRequest<Value>): Promise<Value> =>
	new Promise((resolve, reject) => {
		request.onsuccess = () => resolve(request.result);
		request.onerror = () => reject(request.error);
	});

/** Has to be done before anything else. */
export async function open(): Promise<void> {
	try {
		const request = indexedDB.open("duvov");
		request.onupgradeneeded = () => request.result.createObjectStore(texts);
		database = await answer(request);
	} catch (error) {
		Log.warn("The browser's database can't be used", error);
	}
}

const reading = (database: IDBDatabase): IDBObjectStore =>
	database.transaction(texts).objectStore(texts);

export async function keys(): Promise<readonly string[]> {
	if (database === undefined) return Storage.keys();
	return (await answer(reading(database).getAllKeys())).map(String);
}

export const read = async (key: string): Promise<string | undefined> =>
	database === undefined
		? Storage.read(key)
		: answer(reading(database).get(key));

/**
 * Without a text, nothing is kept any longer. Answers whether that has worked; a page that
 * is about to go need not wait for it.
 */
export async function write(
	key: string,
	text: string | undefined,
): Promise<boolean> {
	if (database === undefined) return Storage.write(key, text);
	try {
		const writing = database.transaction(texts, "readwrite", {
			durability: "strict",
		});
		const store = writing.objectStore(texts);
		if (text === undefined) store.delete(key);
		else store.put(text, key);
		writing.commit();
		await new Promise((resolve, reject) => {
			writing.oncomplete = resolve;
			writing.onabort = () => reject(writing.error);
		});
		return true;
	} catch (error) {
		Log.warn(`"${key}" can't be written to the disk`, error);
		return false;
	}
}
