/** A text that can be read on whatever is drawn around it. */
export const Drawn_label = ({
	x,
	y,
	width,
	height,
	text,
	em,
}: {
	/** Its middle. */
	x: number;
	y: number;
	width: number;
	height: number;
	text: string;
	em: number;
}) => (
	<g transform={`translate(${x} ${y})`}>
		<rect
			x={-width / 2}
			y={-height / 2}
			width={width}
			height={height}
			rx={height / 2}
		/>
		<text y={0.35 * em}>{text}</text>
	</g>
);
