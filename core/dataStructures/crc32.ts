/** The checksum of the archives that everybody can open. */

const table = Uint32Array.from({ length: 256 }, (_, byte) => {
	let rest = byte;
	for (let bit = 0; bit < 8; bit++)
		rest = rest & 1 ? (rest >>> 1) ^ 0xedb88320 : rest >>> 1;
	return rest;
});

/** Goes on from the checksum of what comes before; 0 begins anew. */
export function bytes(data: Uint8Array, before = 0): number {
	let crc = ~before;
	for (let i = 0; i < data.length; i++)
		crc = table[(crc ^ data[i]) & 0xff] ^ (crc >>> 8);
	return ~crc >>> 0;
}
