/** An agent of a mixture, or a node of a pattern, with its type. */
import type * as Json from "../dataStructures/json.ts";
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Marks from "../dataStructures/marks.ts";
import * as Signature from "./signature.ts";

export type t = { readonly id: number; readonly type: number };

export const equal = (a: t, b: t): boolean =>
	a.id === b.id && a.type === b.type;

// Text: names where the signatures are given, numbers elsewhere

// The number is a comment, so that model text with numbers still reads back.
export const print_id = (id: number): string =>
	Marks.within(Marks.comment, String(id));

export const print = (
	{ id, type }: t,
	signatures: Signature.s | undefined,
	with_id: boolean,
): string =>
	(with_id ? print_id(id) : "") +
	(signatures === undefined ? type : Signature.print_agent(signatures, type));

export const print_site = (
	{ type }: t,
	signatures: Signature.s | undefined,
	site: number,
): string =>
	signatures === undefined
		? String(site)
		: Signature.print_site(signatures, type, site);

/** The site with its state: `x{u}` */
export const print_internal = (
	{ type }: t,
	signatures: Signature.s | undefined,
	site: number,
	state: number,
): string =>
	signatures === undefined
		? site + Marks.within(Marks.in_state, String(state))
		: Signature.print_site_internal_state(signatures, type, site, state);

// JSON

export const codec: JsonUtil.codec<t> = JsonUtil.row<t>(
	JsonUtil.exn_msg_cant_import_from_json("agent"),
	{ id: JsonUtil.int, type: JsonUtil.int },
);

/** What the two numbers of an agent are, for whoever reads a trace. */
export const dictionary: Json.member = ["agent", ["id", "type"]];
