/**
 * What must outlive the browser itself. It is on the disk once its write has answered;
 * what `Storage` takes may get there a minute later.
 */
import * as Json from "../../core/dataStructures/json.ts";
import * as Log from "./log.ts";
import * as Storage from "./storage.ts";

const kept = "kept";

/** Absent while it can't be used: a full disk closes it. */
let database: IDBDatabase | undefined;

/** There is none outside of browsers. */
const has_database = (): boolean => globalThis.indexedDB !== undefined;

const answer = <Value>(request: IDBRequest<Value>): Promise<Value> =>
	new Promise((resolve, reject) => {
		request.onsuccess = () => resolve(request.result);
		request.onerror = () => reject(request.error);
	});

/** Has to be done before anything is read. */
export async function open(): Promise<void> {
	if (!has_database()) return;
	try {
		const request = indexedDB.open("duvov");
		request.onupgradeneeded = () => request.result.createObjectStore(kept);
		database = await answer(request);
	} catch (error) {
		Log.warn("The browser's database can't be used", error);
	}
}

const reading = (): IDBObjectStore | undefined =>
	database?.transaction(kept).objectStore(kept);

export async function keys(): Promise<readonly string[]> {
	if (!has_database()) return Storage.keys();
	const store = reading();
	return store ? (await answer(store.getAllKeys())).map(String) : [];
}

export async function read(key: string): Promise<Json.t | undefined> {
	if (has_database()) {
		const store = reading();
		return store && answer(store.get(key));
	}
	const text = Storage.read(key);
	return text === undefined ? text : Json.of_string(text);
}

/**
 * Without a value, nothing is kept any longer. Answers whether that has worked; a page that
 * is about to go need not wait for it.
 */
export async function write(
	key: string,
	value: Json.t | undefined,
): Promise<boolean> {
	if (!has_database())
		return Storage.write(
			key,
			value === undefined ? value : Json.to_string(value),
		);
	if (database === undefined) await open();
	if (database === undefined) return false;
	try {
		const writing = database.transaction(kept, "readwrite", {
			durability: "strict",
		});
		const store = writing.objectStore(kept);
		// Copies of objects are made much faster than texts.
		if (value === undefined) store.delete(key);
		else store.put(value, key);
		writing.commit();
		await new Promise((resolve, reject) => {
			writing.oncomplete = resolve;
			writing.onabort = () => reject(writing.error);
		});
		return true;
	} catch (error) {
		Log.warn(`"${key}" can't be written to the disk`, error);
		database = undefined;
		return false;
	}
}
