/** Small numbers that wait for something to be done about them, each listed once. */
export type t = {
	items: Int32Array;
	length: number;
	is_listed: Uint8Array;
};

export const create = (size: number): t => ({
	items: new Int32Array(size),
	length: 0,
	is_listed: new Uint8Array(size),
});

export function add(id: number, waiting: t): void {
	if (id >= waiting.is_listed.length) grow(waiting, id);
	if (waiting.is_listed[id] === 1) return;
	waiting.is_listed[id] = 1;
	waiting.items[waiting.length++] = id;
}

function grow(waiting: t, id: number): void {
	const { items, is_listed } = waiting;
	const size = Math.max(id + 1, 2 * is_listed.length);
	waiting.items = new Int32Array(size);
	waiting.items.set(items);
	waiting.is_listed = new Uint8Array(size);
	waiting.is_listed.set(is_listed);
}

export function clear(waiting: t): void {
	const { items, is_listed } = waiting;
	for (let i = 0; i < waiting.length; i++) is_listed[items[i]] = 0;
	waiting.length = 0;
}
