/** The simulator in a worker of the page. */
import * as Vezuz_adodezi from "../core/api/vezuz_adodezi.ts";
import * as Zovoz_adu from "../core/api/zovoz_adu.ts";
import * as Turns from "./turns.ts";

const on_message = Zovoz_adu.on_message(
	Vezuz_adodezi.manager(Turns.between_messages()),
	(text, beside) => {
		const transfer = beside instanceof Uint8Array ? [beside.buffer] : [];
		postMessage([text, beside], { transfer });
	},
);

self.onmessage = ({ data }) => on_message(data);
