/** What a drawing tells about the thing that one points at, or that has the focus. */
import type { ComponentChildren } from "preact";
import type * as Frame from "../../core/drawing/frame.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";

/** In letters. Where there is less room, the tip lies on the thing itself. */
const least_room = 8;

export function Tip({
	box,
	sheet,
	children,
}: {
	/** The thing's place on the sheet. The tip stands above or below, where more room is. */
	box: Frame.box;
	sheet: Sheet.t;
	children: ComponentChildren;
}) {
	const { width, height, em } = sheet;
	const above = box.y;
	const below = height - box.y - box.height;
	const has_room = Math.max(above, below) >= least_room * em;
	const top = has_room ? box.y + box.height : box.y + box.height / 2;
	const x = box.x + box.width / 2;
	const place = {
		...(x < width / 2 ? { left: `${x}px` } : { right: `${width - x}px` }),
		...(below >= above || !has_room
			? { top: `${top}px` }
			: { bottom: `${height - above}px` }),
	};
	return (
		<div class="tip" role="status" style={place}>
			{children}
		</div>
	);
}
