/** The story compressor in a worker of the page. */
import * as Cflow_js_interface from "../core/cflow/cflow_js_interface.ts";
import * as Turns from "./turns.ts";

const on_message = Cflow_js_interface.on_message(
	Turns.between_messages(),
	(text) => postMessage([text]),
);

self.onmessage = ({ data }) => on_message(data);
