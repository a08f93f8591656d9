/** What this program is. */
import * as Version from "../../core/cli/version.ts";
import { Dialog } from "./dialog.tsx";

export const About_modal = ({ close }: { close: () => void }) => (
	<Dialog title="Duvov" action="Close" close={close}>
		<p>
			An environment for models of molecules that bind and change each other.
		</p>
		<p>Version {Version.version_string}</p>
	</Dialog>
);
