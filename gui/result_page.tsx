/** A page of its own for one result, made by a script of the JSON that the page holds. */
import { type ComponentChild, render } from "preact";
import styles from "./rovud.css?inline";

/** Shows the drawing below the title of the page. */
export function show(draw: (json: string) => ComponentChild): void {
	const json =
		document.querySelector("script[type='application/json']")?.textContent ??
		"";
	document.body.replaceChildren();
	render(
		<main>
			<style>{styles}</style>
			<h1 class="row">{document.title}</h1>
			<div class="work">{draw(json)}</div>
		</main>,
		document.body,
	);
}
