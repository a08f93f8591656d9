/** A drawing that takes the room there is, and is laid out anew whenever that changes. */
import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import type * as Sheet from "../../core/drawing/sheet.ts";

function sheet_of(box: HTMLElement): Sheet.t {
	const { font, fontSize } = getComputedStyle(box);
	const pen = document.createElement("canvas").getContext("2d");
	if (pen !== null) pen.font = `bold ${font}`;
	return {
		width: box.clientWidth,
		height: box.clientHeight,
		em: Number.parseFloat(fontSize),
		width_of: (text) => pen?.measureText(text).width ?? 0,
	};
}

export function Figure({
	name,
	class: look,
	children,
}: {
	name: string;
	class?: string;
	children: (sheet: Sheet.t) => ComponentChildren;
}) {
	const box = useRef<HTMLElement>(null);
	const sheet = useSignal<Sheet.t | undefined>(undefined);
	useLayoutEffect(() => {
		const element = box.current;
		if (element === null) return;
		const observer = new ResizeObserver(() => {
			// In a hidden tab there is no room, and nobody to see it.
			if (element.clientWidth > 0) sheet.value = sheet_of(element);
		});
		observer.observe(element);
		return () => observer.disconnect();
	}, [sheet]);
	return (
		<figure class={look} aria-label={name} ref={box}>
			{sheet.value && children(sheet.value)}
		</figure>
	);
}
