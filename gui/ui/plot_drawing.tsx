/** The plot as large as the page has room for it. The name of a curve changes how it is drawn. */
import * as Axis from "../../core/drawing/axis.ts";
import * as Plot_layout from "../../core/drawing/plot_layout.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import type * as Plot from "../../core/simulation/plot.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";

/**
 * Columns are known by their number in the plot, both when a mode is asked for and when one is
 * set.
 */
type props = {
	plot: Plot.t;
	choices: Plot_layout.choices;
	set_mode: (column: number, mode: Plot_layout.mode) => void;
};

/**
 * The figure hands in the sheet, and only then can anything be laid out, which is why the drawing
 * is a component of its own.
 */
export const Plot_drawing = (props: props) => (
	<Figure name={between(props.plot)} class="plot">
		{(sheet) => <Drawing {...props} sheet={sheet} />}
	</Figure>
);

function Drawing({
	plot,
	choices,
	set_mode,
	sheet,
}: props & { sheet: Sheet.t }) {
	// All positions and paths are worked out here, for the given sheet; what follows only puts
	// them in their places. More series than `few` switch to the "many" class: six are still drawn
	// the usual way, seven are not.
	const { height, grid, x_ticks, y_ticks, x_title, series } = Plot_layout.make(
		plot,
		choices,
		sheet,
	);
	// Full names, looked up by column. The text that the layout gives for a curve may differ from
	// them, so the button and its tooltip use these.
	const names = Plot_layout.column_names(plot);
	return (
		// biome-ignore lint/a11y/noSvgWithoutTitle: the figure is named, and a title would pop up wherever one points
		<svg
			class={series.length > few ? "many" : undefined}
			width={sheet.width}
			height={height}
		>
			<path class="grid" d={grid} />
			<g class="beside">{y_ticks.map(written)}</g>
			<g class="below">
				{x_ticks.map(written)}
				{written(x_title)}
			</g>
			{series.map(({ column, place, line, marks, leader, name }) => (
				<g key={column} class="series" style={{ color: Colours.series(place) }}>
					<path class="line" d={line} />
					<path class="marks" d={marks} />
					<path class="leader" d={leader} />
					<Name
						{...name}
						full_name={names[column]}
						mode={choices.mode(column)}
						set_mode={(mode) => set_mode(column, mode)}
					/>
				</g>
			))}
		</svg>
	);
}

/** Browsers draw many curves fast only if they are thin, which is easier on the eye, too. */
const few = 6;

/**
 * The position is the key, so two texts in one list must not share the same spot.
 */
const written = ({ x, y, text }: Sheet.written) => (
	<text key={`${x} ${y}`} x={x} y={y}>
		{text}
	</text>
);

/**
 * Takes the first and the last row as they stand, without looking for the smallest and largest
 * time, so the rows have to be in order of time. At least one row is needed; with just one, both
 * ends are the same. A missing time counts as 0.
 */
function between({ plot_series }: Plot.t): string {
	const ends = [plot_series[0], plot_series[plot_series.length - 1]];
	const [from, to] = Axis.number_texts(ends.map(([time]) => time ?? 0));
	return `Plot between t = ${from} and t = ${to}`;
}

/**
 * Worded to fit into the tooltip, after the name and after "Click:". The type demands an entry for
 * each mode.
 */
const looks: Record<Plot_layout.mode, string> = {
	line: "a line",
	marks: "marks",
	both: "a line with marks",
	hidden: "hidden",
};

function Name({
	x,
	y,
	text,
	full_name,
	mode,
	set_mode,
}: Sheet.written & {
	full_name: string;
	mode: Plot_layout.mode;
	set_mode: (mode: Plot_layout.mode) => void;
}) {
	const { modes } = Plot_layout;
	// The remainder leads from the last mode back to the first: in a list of four, place 3 gives
	// (3 + 1) % 4 = 0.
	const next = modes[(modes.indexOf(mode) + 1) % modes.length];
	// The name of a hidden curve is still drawn, as a click on it is the way to bring the curve
	// back. The attribute is undefined rather than false otherwise, because Preact would write a
	// false data attribute out as text and it would still be present.
	return (
		<Drawn_button name={full_name} press={() => set_mode(next)} x={x} y={y}>
			<title data-screen-only>
				{`${full_name}: ${looks[mode]}. Click: ${looks[next]}.`}
			</title>
			<text
				class={mode === "hidden" ? mode : undefined}
				data-screen-only={mode === "hidden" || undefined}
			>
				{text}
			</text>
		</Drawn_button>
	);
}
