/** Lays out one graph. */
import * as Layers from "../core/drawing/layers.ts";

self.onmessage = ({ data }) => postMessage(Layers.make(data));
