/** The script of a page that shows the influences between rules and needs nothing but itself. */
import { useSignal } from "@preact/signals";
import * as Flux_layout from "../core/drawing/flux_layout.ts";
import * as Result_page from "./result_page.tsx";
import * as Downloads from "./ui/downloads.ts";
import { Flux_view } from "./ui/flux_view.tsx";

function Influences({ map, text }: { map: Flux_layout.map; text: string }) {
	const view = useSignal(Flux_layout.first_view);
	return (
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
					save: (file) => Downloads.save_file([text], "application/json", file),
				},
			]}
		/>
	);
}

Result_page.show((json) => <Influences map={JSON.parse(json)} text={json} />);
