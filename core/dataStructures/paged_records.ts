/**
 * Four numbers for each id under many subjects, such as the roots of a pattern by
 * agent. They are read as fast as from an array, but ids without any take no room
 * where they keep together.
 */
import * as List_util from "./list_util.ts";

/**
 * A record is named by its place in the table. The first page is blank: it stands for
 * all that have not been opened.
 */
export type t = {
	table: Int32Array;
	/** From here on, the table has never been used. */
	end: number;
	/**
	 * By subject, the numbers below: which of its pages is listed first, how many are,
	 * and where.
	 */
	readonly layouts: Int32Array;
	/** Where pages begin, or 0; and from where on nothing has ever been listed. */
	lists: Int32Array;
	lists_end: number;
	/** By page, in the order of the table: its first id. */
	first_ids: Int32Array;
};

const record_bits = 2;
const id_bits = 6;
const last_id = (1 << id_bits) - 1;
const page_bits = id_bits + record_bits;
const page_length = 1 << page_bits;

const first_page = 0;
const page_count = 1;
const page_list = 2;
const layout_length = 4;

export const create = (subjects: number): t => ({
	table: new Int32Array(2 * page_length),
	end: page_length,
	layouts: new Int32Array(layout_length * subjects),
	lists: new Int32Array(64),
	lists_end: 0,
	first_ids: new Int32Array(1),
});

/** The record, or one in which all numbers are 0. */
export function find(
	{ layouts, lists }: t,
	subject: number,
	id: number,
): number {
	const layout = subject * layout_length;
	const index = (id >>> id_bits) - layouts[layout + first_page];
	return index >= 0 && index < layouts[layout + page_count]
		? lists[layouts[layout + page_list] + index] +
				((id & last_id) << record_bits)
		: 0;
}

/** The record, to be written to. */
export function open(records: t, subject: number, id: number): number {
	const record = find(records, subject, id);
	return record < page_length ? open_page(records, subject, id) : record;
}

function open_page(records: t, subject: number, id: number): number {
	const index = id >>> id_bits;
	const page = records.end;
	records.end += page_length;
	records.table = List_util.with_room(records.table, records.end);
	const number = page >>> page_bits;
	records.first_ids = List_util.with_room(records.first_ids, number + 1);
	records.first_ids[number] = index << id_bits;
	make_room(records, subject, index);
	const { layouts, lists } = records;
	const layout = subject * layout_length;
	const place = index - layouts[layout + first_page];
	lists[layouts[layout + page_list] + place] = page;
	return find(records, subject, id);
}

/** Ids of one subject often keep together, so its pages are listed from the first one on. */
function make_room(records: t, subject: number, index: number): void {
	const { layouts, lists_end } = records;
	const layout = subject * layout_length;
	const count = layouts[layout + page_count];
	const first = count === 0 ? index : layouts[layout + first_page];
	const end = first + count;
	// Twice as long each time, so that few lists are left behind.
	const before = index < first ? Math.max(first - index, count) : 0;
	const after = index >= end ? Math.max(index + 1 - end, count) : 0;
	if (before + after === 0) return;
	records.lists_end += before + count + after;
	records.lists = List_util.with_room(records.lists, records.lists_end);
	const old = layouts[layout + page_list];
	records.lists.copyWithin(lists_end + before, old, old + count);
	layouts[layout + first_page] = first - before;
	layouts[layout + page_count] = before + count + after;
	layouts[layout + page_list] = lists_end;
}

export const id = ({ first_ids }: t, record: number): number =>
	first_ids[record >>> page_bits] +
	((record & (page_length - 1)) >>> record_bits);
