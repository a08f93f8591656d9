/*
 * Checks the text of lists and of graph pages against exact strings, so that a change of a single
 * space or line break shows.
 */
import { expect, test } from "vitest";
import * as Marks from "../core/dataStructures/marks.ts";
import * as Pp from "../core/dataStructures/pp.ts";
import * as Pp_html from "../core/dataStructures/pp_html.ts";

test("the last item of a list is closed too, even where it is alone", () => {
	const effects = (names: readonly string[]) =>
		Pp.list(names, Pp.terminator, (x) => x, Marks.end_of_effect);
	// An empty text has no match, and the fallback turns that null into an empty list, which must
	// print nothing, not a lone terminator.
	expect(
		["", "$STOP", "$STOP $ADD"].map((all) => effects(all.match(/\S+/g) ?? [])),
	).toEqual(["", "$STOP;", "$STOP; $ADD;"]);
});

test("a page holds its title twice, its scripts and its body", () => {
	let text = "";
	const sink = (more: string): void => {
		text += more;
	};
	// The title is handed over already escaped, and both its places show it escaped once.
	Pp_html.graph_page(
		{
			title: Pp_html.escaped("<A & B>"),
			subtitle: "at 5",
			deps: ["a.js", "b.js"],
			core: (sink) => sink("<p></p>"),
		},
		sink,
	);
	expect(text).toBe(`<!doctype html>

<html>
<head>
  <meta charset="utf-8">
  <title>&#60;A &#38; B&#62;</title>
  <script src="a.js" charset="utf-8"></script>
  <script src="b.js" charset="utf-8"></script>
</head>
<body>
  <div class="container">
  <h1>&#60;A &#38; B&#62; <small>at 5</small></h1>
  <p></p>
  </div>
</body>
</html>
`);
});
