/** Graphs on their way to the page. */
import * as JsonUtil from "../dataStructures/jsonUtil.ts";
import * as Loc from "../dataStructures/loc.ts";
import type * as Graph_loggers_sig from "./graph_loggers_sig.ts";

/**
 * Translates a graph to and from JSON, built up from small codecs: tables of spellings for the
 * enumerated values, then the directives, then nodes and edges around them. In each table the key
 * is the value that the program uses and the text beside it is what stands in the JSON, so the two
 * may differ.
 */
const color = JsonUtil.enumeration<Graph_loggers_sig.color>(
	"Not a correct colour",
	{
		red: "red",
		green: "green",
		white: "white",
		blue: "blue",
		black: "black",
		lightskyblue: "lightskyblue",
		palegreen: "palegreen",
		brown: "brown",
		yellow: "yellow",
		grey: "grey",
	},
);

const headkind = JsonUtil.enumeration<Graph_loggers_sig.headkind>(
	"Not a correct head kind",
	{ normal: "normal", vee: "vee", tee: "Tee", undirected: "undirected" },
);

/**
 * The spellings follow no single rule: `box` becomes "rect" and `house` becomes "House", while
 * `circle` stays as it is. A key can't be turned into its JSON text by changing capitals.
 */
const shape = JsonUtil.enumeration<Graph_loggers_sig.shape>(
	"Not a correct shape",
	{
		invisible: "Invisible",
		house: "House",
		box: "rect",
		ellipse: "ellipse",
		circle: "circle",
		invhouse: "Invhouse",
	},
);

const linestyle = JsonUtil.enumeration<Graph_loggers_sig.linestyle>(
	"Not a correct line style",
	{ plain: "Plain", dotted: "Dotted", dashed: "Dashed" },
);

const direction = JsonUtil.enumeration<Graph_loggers_sig.direction>(
	"Not a correct direction",
	{ forward: "forward", backward: "backward", none: "none", both: "both" },
);

/**
 * A bare range travels as an annotated value with nothing in it: writing pairs it with
 * `undefined`, reading keeps only the range.
 */
const range: JsonUtil.codec<Loc.t> = JsonUtil.map(
	Loc.annoted(JsonUtil.unit),
	(range) => [undefined, range] as const,
	Loc.range_of,
);

/** For a member that is left out where there is none. */
const member = <T>(
	codec: JsonUtil.codec<T>,
): JsonUtil.codec<T | undefined> => ({
	...JsonUtil.option(codec),
	of_json: codec.of_json,
});

/**
 * The empty record of defaults lets any directive be absent. One that is present is read by its
 * plain codec, because `member` replaces the reading half of the option.
 */
const directives = JsonUtil.record_with_defaults<Graph_loggers_sig.directives>(
	"Not correct directives",
	{},
	{
		color: member(color),
		fillcolor: member(color),
		label: member(JsonUtil.string),
		width: member(JsonUtil.int),
		height: member(JsonUtil.int),
		direction: member(direction),
		shape: member(shape),
		arrowhead: member(headkind),
		arrowtail: member(headkind),
		linestyle: member(linestyle),
		on_click: member(JsonUtil.json),
		contextual_help: member(JsonUtil.string),
		position: member(JsonUtil.list(range)),
	},
);

/**
 * Edges refer to nodes by text alone, and no step here compares `source` or `target` with the
 * listed ids.
 */
export const codec = JsonUtil.record<Graph_loggers_sig.graph>(
	"Not a correct environment",
	{
		nodes: JsonUtil.list(
			JsonUtil.record<Graph_loggers_sig.node>("Not a correct node", {
				id: JsonUtil.string,
				directives,
			}),
		),
		edges: JsonUtil.list(
			JsonUtil.record<Graph_loggers_sig.edge>("Not a correct edge", {
				source: JsonUtil.string,
				target: JsonUtil.string,
				directives,
			}),
		),
	},
);
