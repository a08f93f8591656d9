/** The story compressor in a worker of the page. */
import * as Vezova from "../core/cflow/vezova.ts";

const on_message = Vezova.on_message((text) => postMessage([text]));

self.onmessage = ({ data }) => on_message(data);
