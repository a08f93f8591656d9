/** What a drawing tells about the thing that one points at, or that has the focus. */
import type { ComponentChildren } from "preact";
import type * as Sheet from "../../core/drawing/sheet.ts";

export function Tip({
	x,
	y,
	sheet,
	children,
}: {
	/** Where the thing is on the sheet: the tip stands towards its middle. */
	x: number;
	y: number;
	sheet: Sheet.t;
	children: ComponentChildren;
}) {
	const { width, height } = sheet;
	const place = {
		...(x < width / 2 ? { left: `${x}px` } : { right: `${width - x}px` }),
		...(y < height / 2 ? { top: `${y}px` } : { bottom: `${height - y}px` }),
	};
	return (
		<div class="tip" role="status" style={place}>
			{children}
		</div>
	);
}
