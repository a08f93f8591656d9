/** The static analyser in a worker of the page. It serves one request after the other. */
import * as Requests from "../core/Zoze_rep/export/requests.ts";

const state = Requests.create();

self.onmessage = ({ data }) => {
	const answer = Requests.answer_message(state, data);
	if (answer !== undefined) postMessage([answer]);
};
