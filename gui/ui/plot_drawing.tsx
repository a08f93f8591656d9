/** The plot as large as the page has room for it. The name of a curve changes how it is drawn. */
import { useSignal } from "@preact/signals";
import { useLayoutEffect, useRef } from "preact/hooks";
import * as Axis from "../../core/drawing/axis.ts";
import * as Plot_layout from "../../core/drawing/plot_layout.ts";
import type * as Plot from "../../core/simulation/plot.ts";

function sheet_of(box: HTMLElement): Plot_layout.sheet {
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

type props = {
	plot: Plot.t;
	choices: Plot_layout.choices;
	set_mode: (column: number, mode: Plot_layout.mode) => void;
};

export function Plot_drawing(props: props) {
	const box = useRef<HTMLElement>(null);
	const sheet = useSignal<Plot_layout.sheet | undefined>(undefined);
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
		<figure class="plot" aria-label={between(props.plot)} ref={box}>
			{sheet.value && <Drawing {...props} sheet={sheet.value} />}
		</figure>
	);
}

function Drawing({
	plot,
	choices,
	set_mode,
	sheet,
}: props & { sheet: Plot_layout.sheet }) {
	const { height, grid, x_ticks, y_ticks, x_title, series } = Plot_layout.make(
		plot,
		choices,
		sheet,
	);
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
				<g
					key={column}
					class="series"
					style={{ color: `var(--series-${place % colours})` }}
				>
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

/** So many are in the style sheet. */
const colours = 10;

const written = ({ x, y, text }: Plot_layout.written) => (
	<text key={`${x} ${y}`} x={x} y={y}>
		{text}
	</text>
);

function between({ plot_series }: Plot.t): string {
	const ends = [plot_series[0], plot_series[plot_series.length - 1]];
	const [from, to] = Axis.number_texts(ends.map(([time]) => time ?? 0));
	return `Plot between t = ${from} and t = ${to}`;
}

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
}: Plot_layout.written & {
	full_name: string;
	mode: Plot_layout.mode;
	set_mode: (mode: Plot_layout.mode) => void;
}) {
	const { modes } = Plot_layout;
	const next = modes[(modes.indexOf(mode) + 1) % modes.length];
	return (
		// biome-ignore lint/a11y/useSemanticElements: a drawing can't hold other buttons
		<text
			class={mode === "hidden" ? mode : undefined}
			role="button"
			tabindex={0}
			aria-label={full_name}
			x={x}
			y={y}
			data-screen-only={mode === "hidden" || undefined}
			onClick={() => set_mode(next)}
			onKeyDown={(event) => {
				if (event.key !== "Enter" && event.key !== " ") return;
				event.preventDefault();
				set_mode(next);
			}}
		>
			<title>{`${full_name}: ${looks[mode]}. Click: ${looks[next]}.`}</title>
			{text}
		</text>
	);
}
