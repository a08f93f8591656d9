/** The room that there is for a drawing, and how much of it texts take. */
export type t = {
	readonly width: number;
	readonly height: number;
	/** The size of letters, which all distances follow. */
	readonly em: number;
	readonly width_of: (text: string) => number;
};

/** `y` is the line that its letters stand on. */
export type written = {
	readonly x: number;
	readonly y: number;
	readonly text: string;
};
