/** What this program is, in short. */
import { description, version } from "../../package.json";
import { Dialog } from "./dialog.tsx";

export const About_modal = ({ close }: { close: () => void }) => (
	<Dialog title="Duvov" action="Close" close={close}>
		<p>{description}.</p>
		<p>Version {version}</p>
	</Dialog>
);
