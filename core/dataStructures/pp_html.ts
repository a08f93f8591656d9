/** Pages that open by themselves in a browser. */
import type * as Json from "./json.ts";

/**
 * Text as it has to stand in a page or picture to be shown as it is. Control
 * characters can't be shown, and a picture that holds one can't be opened.
 */
export const escaped = (text: string): string =>
	text
		.replace(/(?![\t\n\r])[\p{Cc}\ufffe\uffff]/gu, "\ufffd")
		.replace(/[&<>"']/g, (mark) => `&#${mark.charCodeAt(0)};`);

/** Everything but the addresses is HTML and goes into the page unchanged. */
type page = {
	readonly title: string;
	readonly subtitle?: string;
	/** Addresses of the scripts that the page loads. */
	readonly deps?: readonly string[];
	readonly header?: string;
	/** Writes what the page shows, which may be long. */
	readonly core: (sink: Json.sink) => void;
};

export function graph_page(
	{ title, subtitle, deps = [], header = "", core }: page,
	sink: Json.sink,
): void {
	const small = subtitle === undefined ? "" : ` <small>${subtitle}</small>`;
	const lines = [
		"<!doctype html>",
		"",
		"<html>",
		"<head>",
		'  <meta charset="utf-8">',
		`  <title>${title}</title>`,
		...deps.map(
			(address) =>
				`  <script src="${escaped(address)}" charset="utf-8"></script>`,
		),
		...(header === "" ? [] : [`  ${header}`]),
		"</head>",
		"<body>",
		'  <div class="container">',
		`  <h1>${title}${small}</h1>`,
		"  ",
	];
	sink(lines.join("\n"));
	core(sink);
	sink("\n  </div>\n</body>\n</html>\n");
}

/** A page that a script makes of some JSON. The licences are those of what the script holds. */
export const scripted_page = (
	title: string,
	print_json: (sink: Json.sink) => void,
	{ script, licences }: { readonly script: string; readonly licences: string },
	sink: Json.sink,
): void =>
	graph_page(
		{
			title,
			core: (sink) => {
				sink('<script type="application/json">');
				// In a page, the text "</script>" would end the script wherever it stands.
				print_json((text) => sink(text.replaceAll("<", "\\u003c")));
				sink(`</script>\n<script>\n${script}\n/*\n${licences}\n*/\n</script>`);
			},
		},
		sink,
	);
