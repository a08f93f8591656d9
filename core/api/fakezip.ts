/** Archives that every system opens, written in memory. Nothing in them is compressed. */
import * as Crc32 from "../dataStructures/crc32.ts";

/** What can't stand in an archive. Without an entry, the whole of it is meant. */
export class Archive_error extends Error {
	override readonly name = "Fakezip.Archive_error";
	readonly archive: string;
	readonly entry: string;

	constructor(archive: string, entry: string, reason: string) {
		super(reason);
		this.archive = archive;
		this.entry = entry;
	}
}

/**
 * What the directory at the end repeats of an entry. Size and checksum grow with the data, the
 * rest is fixed when the entry begins.
 */
type entry = {
	readonly name: Uint8Array;
	readonly extra: Uint8Array;
	readonly comment: Uint8Array;
	/**
	 * Written as local time in steps of two seconds: 21 seconds are stored as 10 and read back as
	 * 20.
	 */
	readonly time: Date;
	/**
	 * Where the local header starts, counted from the first byte of the archive.
	 */
	readonly offset: number;
	size: number;
	crc: number;
};

export type t = {
	/** Only errors mention it. */
	readonly name: string;
	readonly comment: Uint8Array;
	readonly chunks: Uint8Array[];
	/** Of all chunks. */
	length: number;
	/**
	 * An entry is listed here once it is finished, and only listed entries get into the directory.
	 */
	readonly entries: entry[];
};

export type details = {
	readonly extra?: Uint8Array;
	readonly comment?: string;
	/** Of compression; there is none but 0. */
	readonly level?: number;
	/** When the file was changed last. */
	readonly time?: Date;
};

/**
 * Lengths and the number of entries are written in two bytes, so this is the first value that no
 * longer fits.
 */
const most = 2 ** 16;
const nothing = new Uint8Array();

const bytes_of = (text: string): Uint8Array => new TextEncoder().encode(text);

export function open_out(name: string, comment = ""): t {
	const archive: t = {
		name,
		comment: bytes_of(comment),
		chunks: [],
		length: 0,
		entries: [],
	};
	refuse_if(archive.comment.length >= most, archive, "", "comment too long");
	return archive;
}

function refuse_if(
	is_wrong: boolean,
	{ name }: t,
	entry: string,
	reason: string,
): void {
	if (is_wrong) throw new Archive_error(name, entry, reason);
}

/**
 * All bytes have to come through here, since `length` also serves as the offset of whatever is
 * written next. The chunk is kept, not copied: its owner must not change it before the archive is
 * closed.
 */
function append(archive: t, chunk: Uint8Array): void {
	archive.chunks.push(chunk);
	archive.length += chunk.length;
}

// Entries

export function add_entry(
	archive: t,
	name: string,
	data: Uint8Array,
	details?: details,
): void {
	const { add, finish } = add_entry_generator(archive, name, details);
	add(data);
	finish();
}

/** For data that comes in pieces. It has to be finished before the next entry begins. */
export function add_entry_generator(
	archive: t,
	name: string,
	{ extra = nothing, comment = "", level = 0, time = new Date() }: details = {},
): {
	readonly add: (data: Uint8Array) => void;
	readonly finish: () => void;
} {
	const entry: entry = {
		name: bytes_of(name),
		extra,
		comment: bytes_of(comment),
		time,
		offset: archive.length,
		size: 0,
		crc: 0,
	};
	const refuse = (is_wrong: boolean, reason: string): void =>
		refuse_if(is_wrong, archive, name, reason);
	// All checks come before the first byte is appended, so a refused entry leaves the archive as
	// it was.
	refuse(level !== 0, "fake_zip cannot compress");
	refuse(entry.name.length >= most, "filename too long");
	refuse(extra.length >= most, "extra data too long");
	refuse(entry.comment.length >= most, "comment too long");
	// Size and checksum are still 0 in this header, as the data isn't known yet. The flag 8 in
	// `beginning` tells readers to look for them after the data.
	append(archive, local_header(entry));
	let is_finished = false;
	return {
		add: (data) => {
			refuse(is_finished, "entry already finished");
			append(archive, data);
			entry.size += data.length;
			// The checksum so far goes in again, so the pieces give the same result as the data in
			// one go.
			entry.crc = Crc32.bytes(data, entry.crc);
		},
		finish: () => {
			refuse(is_finished, "entry already finished");
			is_finished = true;
			// The data descriptor: its signature, then the checksum and sizes that the local
			// header couldn't give.
			append(archive, fields([4, 0x08074b50], ...sizes(entry)));
			archive.entries.push(entry);
		},
	};
}

/** The whole archive. */
export function close_out(archive: t): Uint8Array<ArrayBuffer> {
	const { comment, entries } = archive;
	// Taken before the directory is appended, as the end record needs both its start and its
	// length. With one entry "a" of 5 bytes, the header takes 31 bytes and the descriptor 16, so
	// the directory starts at 52 and is 47 long.
	const offset = archive.length;
	for (const entry of entries) append(archive, central_header(entry));
	refuse_if(entries.length >= most, archive, "", "too many entries");
	// Every offset and size is at most the whole length, so this one check makes them all fit into
	// four bytes.
	refuse_if(archive.length >= 2 ** 32, archive, "", "too much data");
	append(
		archive,
		fields(
			[4, 0x06054b50],
			[2, 0],
			[2, 0],
			[2, entries.length],
			[2, entries.length],
			[4, archive.length - offset],
			[4, offset],
			[2, comment.length],
			comment,
		),
	);
	const all = new Uint8Array(archive.length);
	let end = 0;
	for (const chunk of archive.chunks) {
		all.set(chunk, end);
		end += chunk.length;
	}
	return all;
}

// Headers

type field = readonly [size: 2 | 4, value: number] | Uint8Array;

/** Numbers with their lowest byte first, and texts as they are. */
function fields(...fields: readonly field[]): Uint8Array {
	// For example, [2, 0x1234] gives the bytes 0x34 and 0x12.
	const bytes: number[] = [];
	for (const field of fields)
		if (field instanceof Uint8Array) bytes.push(...field);
		else
			for (let i = 0; i < field[0]; i++)
				bytes.push((field[1] >>> (8 * i)) & 0xff);
	return Uint8Array.from(bytes);
}

/** What both headers of an entry say first. The sizes follow the data. */
const beginning = ({ time }: entry): readonly field[] => [
	[2, 10],
	[2, 8],
	[2, 0],
	[
		2,
		Math.floor(time.getSeconds() / 2) +
			time.getMinutes() * 32 +
			time.getHours() * 2048,
	],
	[
		2,
		time.getDate() +
			(time.getMonth() + 1) * 32 +
			(time.getFullYear() - 1980) * 512,
	],
];

/**
 * The size stands twice, as compressed and as uncompressed: without compression they are equal.
 */
const sizes = ({ crc, size }: entry): readonly field[] => [
	[4, crc],
	[4, size],
	[4, size],
];

const local_header = (entry: entry): Uint8Array =>
	fields(
		[4, 0x04034b50],
		...beginning(entry),
		...sizes(entry),
		[2, entry.name.length],
		[2, entry.extra.length],
		entry.name,
		entry.extra,
	);

/**
 * Made only in `close_out`, when size and checksum are final, so unlike the local header it holds
 * their true values. The comment of an entry stands only here.
 */
const central_header = (entry: entry): Uint8Array =>
	fields(
		[4, 0x02014b50],
		[2, 10],
		...beginning(entry),
		...sizes(entry),
		[2, entry.name.length],
		[2, entry.extra.length],
		[2, entry.comment.length],
		[2, 0],
		[2, 0],
		[4, 0],
		[4, entry.offset],
		entry.name,
		entry.extra,
		entry.comment,
	);
