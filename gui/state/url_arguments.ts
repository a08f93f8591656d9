/** What the part of the page's address behind the question mark asks for. */

/** All values of this key, in their order. */
export const values = (key: string): readonly string[] =>
	new URLSearchParams(globalThis.location?.search).getAll(key);

/** The one value of this key. Who gives two has asked for nothing. */
export function value(key: string): string | undefined {
	const all = values(key);
	return all.length === 1 ? all[0] : undefined;
}

/** What `version` chooses: a part of the page as it is, as it will be, or for a test. */
export function version<Part>(
	production: Part,
	development: Part,
	test: Part = production,
): Part {
	const asked = value("version");
	return asked === "dev" ? development : asked === "test" ? test : production;
}

/** The parts of the page that are named by `feature`, or else the usual ones. */
export function features<Part>(
	parts: readonly (readonly [feature: string, part: Part])[],
	usual: readonly Part[] = [],
): readonly Part[] {
	const asked = values("feature");
	const chosen = parts.filter(([feature]) => asked.includes(feature));
	return chosen.length === 0 ? usual : chosen.map(([, part]) => part);
}
