/** What belongs to the page and not to a project. */
import { computed, signal } from "@preact/signals";
import * as Nbr from "../../core/dataStructures/nbr.ts";
import * as Storage from "./storage.ts";

const key = "tolvappFontSize";

/** In em: this is the size for which the page is designed. */
const default_font_size = 1.4;
const min_font_size = 0.2;
const max_font_size = 3;

export const font_size = signal(default_font_size);

export const magnification = computed(
	() => font_size.value / default_font_size,
);

/** Drawings that show agents by colour share these. */
export const agent_coloring = new Map<string, string>();

export function update_font_size(delta: number): void {
	const size = Number((font_size.peek() + delta).toPrecision(12));
	font_size.value = Math.max(min_font_size, Math.min(size, max_font_size));
}

export function set_parameters_as_default(): void {
	Storage.write(key, Nbr.print(Nbr.F(font_size.peek())));
}

export function init(): void {
	font_size.value = Storage.read_number(key) ?? default_font_size;
	update_font_size(0);
}
