/** What this program is, and what it stands on. */
import * as Package from "../../package.json";

export const Tab_about = () => (
	<div class="view">
		<p>{Package.description}</p>
	</div>
);
