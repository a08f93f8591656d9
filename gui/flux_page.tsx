/** The script of a page that shows the influences between rules and needs nothing but itself. */
import { signal } from "@preact/signals";
import { render } from "preact";
import * as Flux_layout from "../core/drawing/flux_layout.ts";
import styles from "./rovud.css?inline";
import * as Downloads from "./ui/downloads.ts";
import { Flux_view } from "./ui/flux_view.tsx";

const view = signal(Flux_layout.first_view);

const Page = ({ map, text }: { map: Flux_layout.map; text: string }) => (
	<main>
		<style>{styles}</style>
		<div class="work">
			<Flux_view
				map={map}
				view={view.value}
				change={(changed) => {
					view.value = { ...view.value, ...changed };
				}}
				name="influences"
				documents={[
					{
						suffix: "json",
						save: (file) =>
							Downloads.save_file([text], "application/json", file),
					},
				]}
			/>
		</div>
	</main>
);

const text =
	document.querySelector("script[type='application/json']")?.textContent ?? "";
render(<Page map={JSON.parse(text)} text={text} />, document.body);
