/**
 * The counters of a model as they were declared, and those that the compiler adds
 * to answer "at most" questions.
 */
import type * as Loc from "../dataStructures/loc.ts";

/** `undefined` inside: written as unbounded. */
export type bound = Loc.annoted<number | undefined>;

/** How the hidden twin of a counter follows it: n, or -n. */
export type translate_int = "identity" | "opposite";

export type conversion_info = {
	readonly from_sig_name: Loc.annoted<string>;
	readonly convert_value: translate_int;
	readonly convert_delta: translate_int;
};

export type counter_sig = {
	readonly counter_sig_name: Loc.annoted<string>;
	/** `undefined`: no bound was written. */
	readonly counter_sig_min: bound | undefined;
	readonly counter_sig_max: bound | undefined;
	readonly counter_sig_visible:
		| { readonly kind: "From_original_ast" }
		| {
				readonly kind: "From_clte_elimination";
				readonly conversion: conversion_info;
		  };
	readonly counter_sig_default: number;
};

/** By agent type, then by site. */
export type t = (counter_sig | undefined)[][];
