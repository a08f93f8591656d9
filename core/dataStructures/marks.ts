/**
 * The marks of the model language. Whatever reads, writes or colours model text
 * takes them from this page.
 */

// Statements

export const statement = {
	agent: "%agent:",
	token: "%token:",
	variable: "%var:",
	plot: "%plot:",
	observable: "%obs:",
	initial: "%init:",
	parameter: "%def:",
	intervention: "%mod:",
} as const;

/** `%mod: alarm 5 'n' > 10 do $STOP "end"; repeat [true]` */
export const intervention = {
	alarm: "alarm",
	do: "do",
	repeat: "repeat",
} as const;

/** What an intervention does. */
export const effect = {
	add: "$ADD",
	remove: "$DEL",
	apply: "$APPLY",
	update: "$UPDATE",
	plot_entry: "$PLOTENTRY",
	snapshot: "$SNAPSHOT",
	stop: "$STOP",
	print: "$PRINT",
	print_to_file: "$PRINTF",
	track: "$TRACK",
	flux_map: "$DIN",
	species: "$SPECIES_OF",
} as const;

/** `atp <- 2 * 'k'` */
export const set_token = "<-";

/** `$PRINT "text" > "file"` */
export const to_file = ">";

export const end_of_effect = ";";

/** `$DIN "flux.json" "absolute" [true]`; without a word for it, a map is relative. */
export const din_kind = {
	ABSOLUTE: "absolute",
	RELATIVE: "relative",
	PROBABILITY: "probability",
} as const;

/** `("copy-" . [E] . ".json")` */
export const between_pieces = ".";

// Agents and their sites

/** `A(x[.])+`, `A()-`, and the place that no agent holds */
export const agent = { created: "+", removed: "-", absent: "." } as const;

/** `x[.]` `x[_]` `x[#]`; a bond is its number, and `x[y.B]` is bound to a `y` of some `B`. */
export const link = { free: ".", some: "_", any: "#", of: "." } as const;

/** `x{#}` */
export const any_state = "#";

/** `x{u/p}` `x[1/.]` `c{=2/+=1}` */
export const becomes = "/";

/** `c{=2}` `c{>=2}` `c{<=2}` `c{+=-1}`, and in a signature `c{=-oo:0/+=5}` */
export const counter = {
	equal: "=",
	at_least: ">=",
	at_most: "<=",
	change: "+=",
	no_minimum: "-oo",
	no_maximum: "+oo",
	default: ":",
} as const;

// Rules

/** `'r' A(x[.]) | 1 atp <-> A(x[.]) @ 'k' {'u' : 3}, 2` */
export const rule = {
	arrow: "->",
	two_way: "<->",
	tokens: "|",
	rate: "@",
	distance: ":",
} as const;

/**
 * What the older syntax writes otherwise: `x~u!1` `x!.` `x!_` `x!y.B` `x~?` `x?`, and
 * changes as in `x~u/~p!1/.` `c=2/+=1`. Of a site with no mark for its link nothing is
 * said, but a rule only binds it where it is free. A line is a statement, unless a
 * backslash ends it.
 */
export const older = {
	state: "~",
	link: "!",
	any: "?",
	between_token_changes: "+",
	/** Read like `do`. */
	set: "set",
	/** The opposite of `repeat`. */
	until: "until",
} as const;

// Expressions

export const bin_alg_op = {
	MULT: "*",
	SUM: "+",
	DIV: "/",
	MINUS: "-",
	POW: "^",
	MODULO: "[mod]",
	MIN: "[min]",
	MAX: "[max]",
} as const;

export const un_alg_op = {
	LOG: "[log]",
	SQRT: "[sqrt]",
	EXP: "[exp]",
	SINUS: "[sin]",
	COSINUS: "[cos]",
	TAN: "[tan]",
	INT: "[int]",
	UMINUS: "-",
} as const;

export const state_alg_op = {
	CPUTIME: "[Tsim]",
	TIME_VAR: "[T]",
	EVENT_VAR: "[E]",
	NULL_EVENT_VAR: "[E-]",
	TMAX_VAR: "[Tmax]",
	EMAX_VAR: "[Emax]",
} as const;

export const bin_bool_op = { AND: "&&", OR: "||" } as const;

export const un_bool_op = { NOT: "[not]" } as const;

export const compare_op = {
	GREATER: ">",
	SMALLER: "<",
	EQUAL: "=",
	DIFF: "!=",
} as const;

/** `'n' > 3 ? 1 : 0` */
export const conditional = { if_true: "?", if_false: ":" } as const;

export const constant = {
	true: "[true]",
	false: "[false]",
	pi: "[pi]",
	infinity: "inf",
} as const;

/** Read like the marks beside them, and never written. */
export const synonym = { "[E+]": "[E]", INF: "inf" } as const;

// Brackets

type brackets = readonly [open: string, close: string];

export const sites: brackets = ["(", ")"];
export const in_state: brackets = ["{", "}"];
export const in_link: brackets = ["[", "]"];
export const in_expression: brackets = ["(", ")"];
/** The second rate, for agents that already hang together: `@ 1 {2}` */
export const unary_rate: brackets = ["{", "}"];
/** The number of instances of a pattern, the amount of a token. */
export const amount: brackets = ["|", "|"];
export const label: brackets = ["'", "'"];
export const text: brackets = ['"', '"'];
export const comment: brackets = ["/*", "*/"];
export const line_comment = "//";

/** `within(in_state, "u")` is `{u}`. */
export const within = ([open, close]: brackets, inner: string): string =>
	open + inner + close;

/** Leaves out brackets with nothing inside. */
export const within_unless_empty = (
	brackets: brackets,
	inner: string,
): string => (inner === "" ? "" : within(brackets, inner));

/** The table read the other way: what each of its marks stands for. */
export const meanings = <name extends string>(
	marks: Readonly<Record<name, string>>,
): ReadonlyMap<string, name> =>
	new Map((Object.keys(marks) as name[]).map((name) => [marks[name], name]));

// Words

export const separator = ",";

/** Words that look like names and are none. */
export const reserved: ReadonlySet<string> = new Set([
	...Object.values(intervention),
	constant.infinity,
	"INF",
]);
