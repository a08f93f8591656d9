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
	/** By subject: where its pages begin, from the page with this number on. */
	readonly pages: Int32Array[];
	readonly first_pages: Int32Array;
	/** By page, in the order of the table: its first id. */
	first_ids: Int32Array;
};

const record_bits = 2;
const id_bits = 6;
const last_id = (1 << id_bits) - 1;
const page_bits = id_bits + record_bits;
const page_length = 1 << page_bits;

export const create = (subjects: number): t => ({
	table: new Int32Array(2 * page_length),
	end: page_length,
	pages: Array.from({ length: subjects }, () => new Int32Array(0)),
	first_pages: new Int32Array(subjects),
	first_ids: new Int32Array(1),
});

/** The record, or one in which all numbers are 0. */
export function find(
	{ pages, first_pages }: t,
	subject: number,
	id: number,
): number {
	const of_subject = pages[subject];
	const index = (id >>> id_bits) - first_pages[subject];
	return index >= 0 && index < of_subject.length
		? of_subject[index] + ((id & last_id) << record_bits)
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
	records.pages[subject][index - records.first_pages[subject]] = page;
	return find(records, subject, id);
}

/** Ids of one subject often keep together, so its pages are listed from the first one on. */
function make_room(
	{ pages, first_pages }: t,
	subject: number,
	index: number,
): void {
	const before = pages[subject];
	if (before.length === 0) first_pages[subject] = index;
	const missing = first_pages[subject] - index;
	if (missing > 0) {
		const added = Math.max(missing, before.length);
		pages[subject] = new Int32Array(added + before.length);
		pages[subject].set(before, added);
		first_pages[subject] -= added;
	} else pages[subject] = List_util.with_room(before, 1 - missing);
}

export const id = ({ first_ids }: t, record: number): number =>
	first_ids[record >>> page_bits] +
	((record & (page_length - 1)) >>> record_bits);
