/** The worker that keeps the model files of a project. */
import * as Zuravo_dev from "../core/api/zuravo_dev.ts";
import * as Turns from "./turns.ts";

const on_message = Zuravo_dev.on_message(Turns.between_messages(), (text) =>
	postMessage([text]),
);

self.onmessage = ({ data }) => on_message(data);
