/** Takes the drawing that a camera looks at, so that one can move about in it. */
import { useComputed } from "@preact/signals";
import type { ComponentChildren, RefObject } from "preact";
import type * as Camera from "./camera.ts";

export const Ground = ({
	place,
	camera: { transform },
	width,
	height,
	leave,
	children,
}: {
	/** The camera is told about what happens here. */
	place: RefObject<SVGGElement | null>;
	camera: Camera.t;
	width: number;
	height: number;
	/** Nothing is pointed at any more. */
	leave: () => void;
	children: ComponentChildren;
}) => (
	// biome-ignore lint/a11y/noStaticElementInteractions: it only takes the tip away
	<g ref={place} class="ground" onMouseLeave={leave}>
		<rect width={width} height={height} />
		<g transform={useComputed(() => String(transform.value))}>{children}</g>
	</g>
);
