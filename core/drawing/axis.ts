/** An axis of a drawing: the values that it covers, and those that stand written at it. */
import { type ScaleContinuousNumeric, scaleLinear, scaleLog } from "d3-scale";

export type t = {
	/** How far along the axis a value stands, from 0 to 1. What has no place on it is not finite. */
	readonly place: (value: number | undefined) => number;
	readonly ticks: readonly tick[];
};

type tick = { readonly place: number; readonly text: string };

/** The smallest and the greatest of some values; turned round if there are none. */
export type extent = readonly [min: number, max: number];

/** A logarithmic axis has no place for 0 and what is below. */
export const has_place = (
	value: number | undefined,
	is_logarithmic: boolean,
): value is number =>
	value !== undefined &&
	Number.isFinite(value) &&
	!(is_logarithmic && value <= 0);

/** Of the values in these columns of a table, those that have a place. */
export function extent(
	table: readonly (readonly (number | undefined)[])[],
	columns: readonly number[],
	is_logarithmic: boolean,
): extent {
	let min = Number.POSITIVE_INFINITY;
	let max = Number.NEGATIVE_INFINITY;
	for (const line of table)
		for (const column of columns) {
			const value = line[column];
			if (!has_place(value, is_logarithmic)) continue;
			if (value < min) min = value;
			if (value > max) max = value;
		}
	return [min, max];
}

/** Values that are all the same stand in the middle. */
function linear_domain([min, max]: extent): extent {
	if (min > max) return [0, 1];
	const range = max - min;
	if (range === 0)
		return min === 0 ? [0, 1] : [Math.min(2 * min, 0), Math.max(2 * min, 0)];
	// Curves are read against 0 unless it is far away.
	return [
		min > 0 && min <= range ? 0 : min,
		max < 0 && -max <= range ? 0 : max,
	];
}

function logarithmic_domain([min, max]: extent): extent {
	if (min > max) return [1, 10];
	return min === max ? [min / 2, max * 2] : [min, max];
}

/** An axis for these values, with about so many of them written at it. */
export function make(
	extent: extent,
	is_logarithmic: boolean,
	count: number,
): t {
	const scale = is_logarithmic
		? scaleLog(logarithmic_domain(extent), [0, 1])
		: scaleLinear(linear_domain(extent), [0, 1]).nice(count);
	const values = is_logarithmic
		? logarithmic_ticks(scale, count)
		: scale.ticks(count);
	const texts = number_texts(values);
	return {
		place: (value) => (value === undefined ? Number.NaN : scale(value)),
		ticks: values.map((value, i) => ({ place: scale(value), text: texts[i] })),
	};
}

type scale = ScaleContinuousNumeric<number, number>;

/**
 * Round values of each power of ten, or of some powers of ten if they are many. A short
 * stretch may have too few of them, and gets values at equal distances.
 */
function logarithmic_ticks(scale: scale, count: number): readonly number[] {
	const ticks = scale.ticks(count);
	const [min, max] = scale.domain();
	for (const digits of ["123456789", "125", "1"]) {
		const round = ticks.filter((tick) => {
			const [digit, next] = tick.toExponential();
			return digits.includes(digit) && next === "e";
		});
		if (round.length < 3 && max < 10 * min)
			return scaleLinear([min, max], [0, 1]).ticks(count / 2);
		if (round.length <= count) return round;
	}
	return ticks;
}

// Numbers

const longest = (texts: readonly string[]): number =>
	Math.max(0, ...texts.map((text) => text.length));

/** All of them written alike: as they are, or with powers of ten if that is shorter. */
export function number_texts(values: readonly number[]): readonly string[] {
	const plain = values.map(decimal);
	if (longest(plain) <= 9) return plain;
	const scientific = values.map(with_power);
	return longest(scientific) < longest(plain) ? scientific : plain;
}

/** One number, to so many digits if it has more of them. */
export const number_text = (value: number, digits = 15): string =>
	number_texts([Number(value.toPrecision(digits))])[0];

const number_format = new Intl.NumberFormat("en", {
	maximumSignificantDigits: 15,
	useGrouping: "min2",
});

const narrow_space = "\u202f";

const decimal = (value: number): string =>
	number_format.format(value).replaceAll(",", narrow_space).replace("-", "−");

const superscripts = "⁰¹²³⁴⁵⁶⁷⁸⁹";

const superscript = (power: number): string =>
	String(power)
		.replace("-", "⁻")
		.replace(/\d/g, (digit) => superscripts[Number(digit)]);

/** `2×10¹¹` */
function with_power(value: number): string {
	const [digits, power] = value.toExponential().replace("e+", "e").split("e");
	if (power === "0" || power === "1") return decimal(value);
	const ten = `10${superscript(Number(power))}`;
	const factor =
		{ "1": "", "-1": "−" }[digits] ?? `${decimal(Number(digits))}×`;
	return factor + ten;
}
