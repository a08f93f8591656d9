/** What one sees of a drawing that is larger than its place, and from how near. */
import { type ReadonlySignal, useSignal } from "@preact/signals";
import { select } from "d3-selection";
import { type ZoomTransform, zoom, zoomIdentity } from "d3-zoom";
import type { RefObject } from "preact";
import { useLayoutEffect, useMemo } from "preact/hooks";
import type * as Drawing_frame from "../../core/drawing/frame.ts";

export type t = {
	readonly transform: ReadonlySignal<ZoomTransform>;
	/** Brings a place to the middle, near enough for texts to be read. */
	readonly go_to: (x: number, y: number) => void;
	/** Does so only if the place can't be seen. */
	readonly show: (x: number, y: number) => void;
	/** Goes back to what could be seen at first. */
	readonly reset: () => void;
};

const nearest = 3;

/**
 * Wheel, fingers and mouse move what is on the ground. At first all of it can be seen, or
 * else its top around `middle`: it never begins smaller than `least`.
 */
export function useCamera(
	ground: RefObject<SVGGElement | null>,
	box: Drawing_frame.box,
	width: number,
	height: number,
	least = 0,
	middle = box.x + box.width / 2,
): t {
	const transform = useSignal(zoomIdentity);
	const behaviour = useMemo(() => zoom<SVGGElement, unknown>(), []);
	const all = Math.min(width / box.width, height / box.height, 1.5);
	const reset = (): void => {
		if (ground.current === null) return;
		const first = Math.max(all, least);
		const seen = Math.min(width / first, box.width);
		const left = Math.max(
			box.x,
			Math.min(middle - seen / 2, box.x + box.width - seen),
		);
		select(ground.current).call(
			behaviour.transform,
			zoomIdentity
				.translate(width / 2, Math.max(height, first * box.height) / 2)
				.scale(first)
				.translate(-left - seen / 2, -box.y - box.height / 2),
		);
	};
	useLayoutEffect(() => {
		if (ground.current === null) return;
		behaviour
			.extent([
				[0, 0],
				[width, height],
			])
			.scaleExtent([Math.min(all, 1), nearest])
			.translateExtent([
				[box.x, box.y],
				[box.x + box.width, box.y + box.height],
			])
			.on("zoom", (event) => {
				transform.value = event.transform;
			});
		select(ground.current).call(behaviour);
		reset();
	}, [ground, behaviour, box, width, height, least, middle, transform]);
	const go_to: t["go_to"] = (x, y) => {
		if (ground.current === null) return;
		const selected = select(ground.current);
		if (transform.peek().k < 1) behaviour.scaleTo(selected, 1);
		behaviour.translateTo(selected, x, y);
	};
	return {
		transform,
		go_to,
		reset,
		show: (x, y) => {
			const [left, top] = transform.peek().apply([x, y]);
			if (left < 0 || left > width || top < 0 || top > height) go_to(x, y);
		},
	};
}
