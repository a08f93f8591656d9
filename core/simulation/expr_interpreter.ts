/**
 * Computes the expressions of a model while it runs. Each is made into a program
 * for a small stack machine once, so that a rate costs a few steps over plain
 * numbers, however deep the expression nests.
 *
 * Numbers keep their kind beside them, as `Nbr` has it. Integers are exact up to
 * 2^53; a result that its kind can't hold goes on as a real.
 */
import * as Failure from "../dataStructures/failure.ts";
import * as Nbr from "../dataStructures/nbr.ts";
import type * as Operator from "../dataStructures/operator.ts";
import type * as Alg_expr from "../terms/alg_expr.ts";
import type * as Primitives from "../terms/primitives.ts";
import * as Counter from "./counter.ts";

export type program = {
	readonly code: Int32Array;
	readonly constants: Float64Array;
};

/** Numbers with their kinds. */
type quantities = {
	readonly values: Float64Array;
	readonly kinds: Uint8Array;
};

// Kinds, from the one that takes in all others
const real = 0;
const int_64 = 1;
const int_32 = 2;

const kind_of: { readonly [kind in Nbr.t["kind"]]: number } = {
	F: real,
	I64: int_64,
	I: int_32,
};

const quantities = (size: number): quantities => ({
	values: new Float64Array(size),
	kinds: new Uint8Array(size).fill(int_32),
});

/** What expressions read, and what the machine needs to compute them. */
export type t = {
	readonly counter: Counter.t;
	/** By pattern: how many instances there are. */
	readonly instances: { readonly sizes: Int32Array };
	readonly tokens: quantities;
	/** The latest values of the variables. */
	readonly variables_cache: quantities;
	/** By variable: whether something that it reads has changed since. */
	readonly is_outdated: Uint8Array;
	readonly definitions: program[];
	readonly stack: number[];
	readonly kinds: number[];
	/** What is put off while an outdated variable is computed. */
	readonly put_off: {
		readonly programs: program[];
		readonly places: number[];
		readonly variables: number[];
	};
};

export const create = (
	counter: Counter.t,
	instances: t["instances"],
	tokens: number,
	definitions: program[],
): t => ({
	counter,
	instances,
	tokens: quantities(tokens),
	variables_cache: quantities(definitions.length),
	is_outdated: new Uint8Array(definitions.length).fill(1),
	definitions,
	stack: [],
	kinds: [],
	put_off: { programs: [], places: [], variables: [] },
});

// Instructions

const end = 0;
/** its place among the constants, its kind */
const constant = 1;
const variable = 2;
const token = 3;
const instances = 4;
const state = 5;
const jump = 6;
/** Takes the condition from the stack. */
const jump_if_false = 7;
const negation = 8;
const derivative = 9;

const binary: { readonly [op in Operator.bin_alg_op]: number } = {
	SUM: 10,
	MINUS: 11,
	MULT: 12,
	DIV: 13,
	POW: 14,
	MODULO: 15,
	MIN: 16,
	MAX: 17,
};

const first_unary = 20;
const unary: { readonly [op in Operator.un_alg_op]: number } = {
	UMINUS: 20,
	INT: 21,
	LOG: 22,
	SQRT: 23,
	EXP: 24,
	SINUS: 25,
	COSINUS: 26,
	TAN: 27,
};

const first_comparison = 30;
const comparison: { readonly [op in Operator.compare_op]: number } = {
	GREATER: 30,
	SMALLER: 31,
	EQUAL: 32,
	DIFF: 33,
};

const state_values: readonly {
	readonly op: Operator.state_alg_op;
	readonly kind: number;
	readonly read: (counter: Counter.t) => number;
}[] = [
	{ op: "TIME_VAR", kind: real, read: Counter.current_time },
	{ op: "EVENT_VAR", kind: int_32, read: Counter.current_event },
	{ op: "NULL_EVENT_VAR", kind: int_32, read: Counter.null_events },
	{
		op: "TMAX_VAR",
		kind: real,
		read: ({ max_time = Number.POSITIVE_INFINITY }) => max_time,
	},
	{
		op: "EMAX_VAR",
		kind: int_32,
		read: ({ max_event = Number.POSITIVE_INFINITY }) => max_event,
	},
	{ op: "CPUTIME", kind: real, read: () => performance.now() / 1000 },
];

// Making programs

type node = Alg_expr.either<Primitives.pattern_count, number>;

export function compile(
	expr: Alg_expr.annoted_either<Primitives.pattern_count, number>,
): program {
	const code: number[] = [];
	const constants: number[] = [];
	// What comes next stands last: parts of the expression, and what to write or do
	// between them.
	const ahead: (node | readonly number[] | (() => void))[] = [expr[0]];

	/** Writes a jump whose aim is not known yet; `land` makes it the present place. */
	const leave = (instruction: number): (() => void) => {
		const place = code.push(instruction, 0) - 1;
		return () => {
			code[place] = code.length;
		};
	};
	/** A condition, and what is computed if it holds and if it does not. */
	const branch = (condition: node, yes: node, no: node): void => {
		ahead.push(() => {
			const land_on_no = leave(jump_if_false);
			ahead.push(() => {
				const land_behind = leave(jump);
				land_on_no();
				ahead.push(land_behind, no);
			}, yes);
		}, condition);
	};

	for (;;) {
		const next = ahead.pop();
		if (next === undefined) break;
		if (typeof next === "function") next();
		else if (!("kind" in next)) code.push(...next);
		else
			switch (next.kind) {
				case "Binary":
					ahead.push([binary[next.op]], next.right[0], next.left[0]);
					break;
				case "Unary":
					ahead.push([unary[next.op]], next.operand[0]);
					break;
				case "Compare":
					ahead.push([comparison[next.op]], next.right[0], next.left[0]);
					break;
				case "Unary_bool":
					ahead.push([negation], next.operand[0]);
					break;
				case "If":
					branch(next.condition[0], next.yes[0], next.no[0]);
					break;
				case "Binary_bool":
					if (next.op === "AND")
						branch(next.left[0], next.right[0], { kind: "False" });
					else branch(next.left[0], { kind: "True" }, next.right[0]);
					break;
				case "Const":
				case "True":
				case "False": {
					const value =
						next.kind === "Const"
							? next.value
							: Nbr.I(Number(next.kind === "True"));
					constants.push(Number(value.value));
					code.push(constant, constants.length - 1, kind_of[value.kind]);
					break;
				}
				case "Alg_var":
					code.push(variable, next.id);
					break;
				case "Token_value":
					code.push(token, next.id);
					break;
				case "Pattern_count":
					// There may be more of them than a call takes arguments.
					for (const one of count(next.mix.combinations).reverse())
						ahead.push(one);
					break;
				case "State":
					code.push(
						state,
						state_values.findIndex(({ op }) => op === next.op),
					);
					break;
				case "Token_derivative":
				case "Pattern_derivative":
					code.push(derivative);
			}
	}
	code.push(end);
	return {
		code: Int32Array.from(code),
		constants: Float64Array.from(constants),
	};
}

/** Each alternative has as many instances as its patterns can be combined. */
function count(
	alternatives: Primitives.pattern_count["combinations"],
): (node | readonly number[])[] {
	const int = (value: number): node => ({ kind: "Const", value: Nbr.I(value) });
	if (alternatives.length === 0) return [int(0)];
	return alternatives.flatMap((patterns, i) => [
		...(patterns.length === 0 ? [int(1)] : []),
		...patterns.flatMap((pattern, j) =>
			j === 0 ? [[instances, pattern]] : [[instances, pattern, binary.MULT]],
		),
		...(i === 0 ? [] : [[binary.SUM]]),
	]);
}

// Computing

export const value_float = (machine: t, program: program): number => {
	run(machine, program);
	return machine.stack[0];
};

export const value_alg = (machine: t, program: program): Nbr.t => {
	run(machine, program);
	return to_nbr(machine.stack[0], machine.kinds[0]);
};

export const value_bool = (machine: t, program: program): boolean => {
	run(machine, program);
	return machine.stack[0] !== 0;
};

const to_nbr = (value: number, kind: number): Nbr.t => {
	if (kind === int_32) return Nbr.I(value);
	return kind === int_64 ? Nbr.I64(BigInt(value)) : Nbr.F(value);
};

export const get = ({ values, kinds }: quantities, id: number): Nbr.t =>
	to_nbr(values[id], kinds[id]);

/** Adds to a quantity as the language adds numbers. */
export function increase(
	{ values, kinds }: quantities,
	id: number,
	change: Nbr.t,
): void {
	const value = values[id] + Number(change.value);
	kinds[id] = fitting(value, Math.min(kinds[id], kind_of[change.kind]));
	values[id] = value;
}

/** The kind, or `real` for a value that it can't hold. */
function fitting(value: number, kind: number): number {
	if (kind === int_32) return (value | 0) === value ? int_32 : real;
	return kind === int_64 && Number.isInteger(value) && Math.abs(value) < 2 ** 63
		? int_64
		: real;
}

/** Leaves the value and its kind at the bottom of the stack. */
function run(machine: t, program: program): void {
	const { stack, kinds, put_off, variables_cache, tokens } = machine;
	let { code, constants } = program;
	let running = program;
	let at = 0;
	let top = -1;
	let depth = 0;
	for (;;) {
		const instruction = code[at++];
		switch (instruction) {
			case end: {
				if (depth === 0) return;
				const id = put_off.variables[--depth];
				variables_cache.values[id] = stack[top];
				variables_cache.kinds[id] = kinds[top];
				machine.is_outdated[id] = 0;
				running = put_off.programs[depth];
				({ code, constants } = running);
				at = put_off.places[depth];
				break;
			}
			case constant:
				stack[++top] = constants[code[at++]];
				kinds[top] = code[at++];
				break;
			case variable: {
				const id = code[at++];
				if (machine.is_outdated[id]) {
					put_off.variables[depth] = id;
					put_off.programs[depth] = running;
					put_off.places[depth++] = at;
					running = machine.definitions[id];
					({ code, constants } = running);
					at = 0;
				} else {
					stack[++top] = variables_cache.values[id];
					kinds[top] = variables_cache.kinds[id];
				}
				break;
			}
			case token: {
				const id = code[at++];
				stack[++top] = tokens.values[id];
				kinds[top] = tokens.kinds[id];
				break;
			}
			case instances:
				stack[++top] = machine.instances.sizes[code[at++]];
				kinds[top] = int_32;
				break;
			case state: {
				const { read, kind } = state_values[code[at++]];
				const value = read(machine.counter);
				stack[++top] = value;
				kinds[top] = fitting(value, kind);
				break;
			}
			case jump:
				at = code[at];
				break;
			case jump_if_false:
				at = stack[top--] === 0 ? code[at] : at + 1;
				break;
			case negation:
				stack[top] = stack[top] === 0 ? 1 : 0;
				break;
			case derivative:
				throw new Failure.Failure("Cannot evaluate derivatives in expression");
			default:
				if (instruction < first_unary) {
					const second = stack[top--];
					const value = apply_binary(instruction, stack[top], second);
					stack[top] = value;
					kinds[top] = fitting(value, Math.min(kinds[top], kinds[top + 1]));
				} else if (instruction < first_comparison) {
					const value = apply_unary(instruction, stack[top]);
					stack[top] = value;
					if (instruction === unary.INT) kinds[top] ||= int_32;
					else if (instruction !== unary.UMINUS) kinds[top] = real;
					kinds[top] = fitting(value, kinds[top]);
				} else {
					const second = stack[top--];
					stack[top] = Number(compare(instruction, stack[top], second));
				}
		}
	}
}

function apply_binary(instruction: number, x: number, y: number): number {
	switch (instruction) {
		case binary.SUM:
			return x + y;
		case binary.MINUS:
			return x - y;
		case binary.MULT:
			return x * y;
		case binary.DIV:
			return x / y;
		case binary.POW:
			return x ** y;
		case binary.MODULO:
			return x % y;
		case binary.MIN:
			return Math.min(x, y);
		default:
			return Math.max(x, y);
	}
}

function apply_unary(instruction: number, x: number): number {
	switch (instruction) {
		case unary.UMINUS:
			return -x;
		case unary.INT:
			return Math.trunc(x);
		case unary.LOG:
			return Math.log(x);
		case unary.SQRT:
			return Math.sqrt(x);
		case unary.EXP:
			return Math.exp(x);
		case unary.SINUS:
			return Math.sin(x);
		case unary.COSINUS:
			return Math.cos(x);
		default:
			return Math.tan(x);
	}
}

/** NaN equals itself and is smaller than every number, as for `Nbr`. */
function compare(instruction: number, x: number, y: number): boolean {
	const x_is_nan = Number.isNaN(x);
	const y_is_nan = Number.isNaN(y);
	switch (instruction) {
		case comparison.GREATER:
			return x > y || (y_is_nan && !x_is_nan);
		case comparison.SMALLER:
			return x < y || (x_is_nan && !y_is_nan);
		case comparison.EQUAL:
			return x === y || (x_is_nan && y_is_nan);
		default:
			return x !== y && !(x_is_nan && y_is_nan);
	}
}
