/** A drawing on its sheet, between its title and the names of its colours. */
import type { ComponentChildren } from "preact";
import type * as Drawing_frame from "../../core/drawing/frame.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import { Drawn_button } from "./drawn_button.tsx";

export type name = {
	readonly text: string;
	/** Of the square before it. Without one, there is a piece of a dotted line. */
	readonly colour: string | undefined;
	/** What a click does, if the name does more than tell. */
	readonly toggle?: () => void;
	readonly is_pressed?: boolean;
};

export const Frame = ({
	frame,
	names,
	sheet: { width, em },
	children,
}: {
	frame: Drawing_frame.t;
	names: readonly name[];
	sheet: Sheet.t;
	/** What stands out of the room in the middle can't be seen. */
	children: ComponentChildren;
}) => (
	// biome-ignore lint/a11y/noSvgWithoutTitle: the figure is named, and a title would pop up wherever one points
	<svg width={width} height={frame.height}>
		<text class="title" x={frame.title.x} y={frame.title.y}>
			{frame.title.text}
		</text>
		{/* biome-ignore lint/a11y/noSvgWithoutTitle: it only clips what is in it */}
		<svg y={frame.inside.y} width={width} height={frame.inside.height}>
			{children}
		</svg>
		<g class="names">
			{frame.names.map(({ x, y, text }, i) => {
				const { colour, toggle, is_pressed, text: name } = names[i];
				const content = (
					<>
						{colour ? (
							<rect
								style={{ color: colour }}
								x={-1.2 * em}
								y={-0.8 * em}
								width={0.9 * em}
								height={0.9 * em}
							/>
						) : (
							<path
								class="dotted"
								d={`M${-1.2 * em} ${-0.35 * em}h${0.9 * em}`}
							/>
						)}
						<text>{text}</text>
					</>
				);
				return toggle ? (
					<Drawn_button
						key={name}
						name={name}
						press={toggle}
						is_pressed={is_pressed}
						x={x}
						y={y}
					>
						{content}
					</Drawn_button>
				) : (
					<g key={name} transform={`translate(${x} ${y})`}>
						{content}
					</g>
				);
			})}
		</g>
	</svg>
);
