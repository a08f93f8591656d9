/**
 * The steps of a trace as JSON text, put together while the run goes on. The text of
 * a rule's events differs in numbers only: it is made once, and then filled in byte
 * by byte, which takes less time than the event itself.
 */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import type * as Trace from "./trace.ts";
import * as Trace_file from "./trace_file.ts";

export type t = {
	/** What has not been handed out yet, with commas between the steps. */
	bytes: Uint8Array;
	length: number;
	readonly forms: Map<source, form>;
};

/** What the events of a form have in common: a rule, with its number of agents. */
type source = { readonly size: number };

/** A text in which each byte from `first_gap` on stands for a number. */
type form = Uint8Array;

const first_gap = 0x80;
/** Gaps for agents, by their place in the rule, come before these. */
const story_gap = 0xfd;
const event_gap = 0xfe;
const time_gap = 0xff;
const most_agents = story_gap - first_gap;

/** Texts are handed out when they have grown to this length. */
const chunk_length = 1 << 16;

export const create = (): t => ({
	bytes: new Uint8Array(2 * chunk_length),
	length: 0,
	forms: new Map(),
});

export const is_full = ({ length }: t): boolean => length >= chunk_length;

/** The steps since the last time. */
export function take(text: t): string {
	const steps = new TextDecoder().decode(text.bytes.subarray(0, text.length));
	text.length = 0;
	return steps;
}

export function write_step(text: t, step: Trace.step): void {
	const json = JsonUtil.string_of_write(step, Trace_file.step_codec);
	const encoded = new TextEncoder().encode(json);
	make_room(text, encoded.length + 1);
	separate(text);
	text.bytes.set(encoded, text.length);
	text.length += encoded.length;
}

function make_room(text: t, length: number): void {
	if (text.length + length <= text.bytes.length) return;
	const longer = new Uint8Array(2 * (text.length + length));
	longer.set(text.bytes);
	text.bytes = longer;
}

const comma = 0x2c;

function separate(text: t): void {
	if (text.length > 0) text.bytes[text.length++] = comma;
}

// Steps that are all alike

/** No number of a model comes near to these. */
const first_stand_in = 2_000_000_000;

/**
 * Writes a step of the rule. `make` tells what it looks like with other numbers in
 * it, for the first time. Answers false for rules with too many agents.
 */
export function write_event(
	text: t,
	source: source,
	agents: Int32Array,
	info: Trace.simulation_info<undefined>,
	make: (
		agents: Int32Array,
		info: Trace.simulation_info<undefined>,
	) => Trace.step,
): boolean {
	if (source.size > most_agents) return false;
	let form = text.forms.get(source);
	if (form === undefined) {
		form = form_of(
			make(
				Int32Array.from({ length: source.size }, (_, i) => first_stand_in + i),
				{
					story_id: first_stand_in + story_gap - first_gap,
					story_event: first_stand_in + event_gap - first_gap,
					story_time: first_stand_in + time_gap - first_gap + 0.5,
					profiling_info: undefined,
				},
			),
		);
		text.forms.set(source, form);
	}
	make_room(text, form.length * longest_number);
	separate(text);
	fill(text, form, agents, info);
	return true;
}

const form_of = (step: Trace.step): form =>
	Uint8Array.from(
		JsonUtil.string_of_write(step, Trace_file.step_codec).replace(
			/2000000(\d{3})(\.5)?/g,
			(_, gap) => String.fromCharCode(first_gap + Number(gap)),
		),
		(character) => character.charCodeAt(0),
	);

const longest_number = 24;

function fill(
	text: t,
	form: form,
	agents: Int32Array,
	{ story_id, story_event, story_time }: Trace.simulation_info<undefined>,
): void {
	const { bytes } = text;
	let at = text.length;
	for (let i = 0; i < form.length; i++) {
		const byte = form[i];
		if (byte < first_gap) bytes[at++] = byte;
		else if (byte < story_gap)
			at = write_integer(agents[byte - first_gap], bytes, at);
		else if (byte === story_gap) at = write_integer(story_id, bytes, at);
		else if (byte === event_gap) at = write_integer(story_event, bytes, at);
		else at = write_digits(Trace_file.time_text(story_time), bytes, at);
	}
	text.length = at;
}

/** Answers where the number ends, as does the next one. */
function write_integer(value: number, bytes: Uint8Array, at: number): number {
	if (!(value >= 0 && value < 2 ** 31))
		return write_digits(String(value), bytes, at);
	let end = at + 1;
	for (let rest = (value / 10) | 0; rest > 0; rest = (rest / 10) | 0) end++;
	let rest = value;
	for (let place = end - 1; place >= at; place--) {
		const tens = (rest / 10) | 0;
		bytes[place] = 0x30 + rest - 10 * tens;
		rest = tens;
	}
	return end;
}

function write_digits(digits: string, bytes: Uint8Array, at: number): number {
	for (let i = 0; i < digits.length; i++) bytes[at + i] = digits.charCodeAt(i);
	return at + digits.length;
}
