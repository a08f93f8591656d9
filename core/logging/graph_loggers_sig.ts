/** Graphs as the tools make them: nodes and edges, with directions for whoever draws them. */
import type * as Json from "../dataStructures/json.ts";
import type * as Loc from "../dataStructures/loc.ts";

export type color =
	| "red"
	| "green"
	| "white"
	| "blue"
	| "black"
	| "lightskyblue"
	| "palegreen"
	| "brown"
	| "yellow"
	| "grey";

export type shape =
	"invisible" | "house" | "box" | "ellipse" | "circle" | "invhouse";

/** How an edge ends. */
export type headkind = "normal" | "vee" | "tee" | "undirected";

export type linestyle = "plain" | "dotted" | "dashed";

export type direction = "forward" | "backward" | "none" | "both";

/** Nothing is said about what is absent. */
export type directives = {
	readonly color?: color;
	readonly fillcolor?: color;
	readonly label?: string;
	readonly width?: number;
	readonly height?: number;
	readonly direction?: direction;
	readonly shape?: shape;
	readonly arrowhead?: headkind;
	readonly arrowtail?: headkind;
	readonly linestyle?: linestyle;
	/** What the page does when somebody clicks there. */
	readonly on_click?: Json.t;
	readonly contextual_help?: string;
	/** The places in the model that it stands for. */
	readonly position?: readonly Loc.t[];
};

export type node = { readonly id: string; readonly directives: directives };

export type edge = {
	readonly source: string;
	readonly target: string;
	readonly directives: directives;
};

export type graph = {
	readonly nodes: readonly node[];
	readonly edges: readonly edge[];
};

export const empty: graph = { nodes: [], edges: [] };

/** The later ones hold; but help and positions add up. */
export function merge(first: directives, second: directives): directives {
	const help = [first.contextual_help, second.contextual_help].join("");
	const position = [...(second.position ?? []), ...(first.position ?? [])];
	return {
		...first,
		...second,
		...(help === "" ? {} : { contextual_help: help }),
		...(position.length === 0 ? {} : { position }),
	};
}
