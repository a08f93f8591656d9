/** The species of a mixture as a map. Whoever points at one reads what it consists of. */
import { type Signal, useSignal } from "@preact/signals";
import { useLayoutEffect, useMemo, useRef } from "preact/hooks";
import * as Drawing_frame from "../../core/drawing/frame.ts";
import * as Mixture from "../../core/drawing/mixture.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import * as Snapshot_layout from "../../core/drawing/snapshot_layout.ts";
import * as User_graph from "../../core/site_graphs/user_graph.ts";
import type * as Project from "../state/project.ts";
import * as Colours from "./colours.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";
import { Frame, type name } from "./frame.tsx";
import { Tip } from "./tip.tsx";

/**
 * Draws the species of a mixture as cells that can be pressed: a cell of one species opens it, a
 * cell of several shows just those. The species are sorted first, then laid out in the room that
 * the frame leaves. The view belongs to the caller, and choices go back to it through `change`,
 * which takes only the fields that differ. The cell pointed at is kept in a signal that only the
 * tip reads while drawing, so moving the pointer does not draw the whole map again.
 */
type change = (changed: Partial<Project.snapshot_view>) => void;

type props = {
	mixture: Mixture.t;
	/** Was looked at by itself just now: whoever uses the keyboard goes on from there. */
	last: Mixture.species | undefined;
	view: Project.snapshot_view;
	change: change;
};

export const Snapshot_drawing = (props: props) => (
	<Figure name="Species">
		{(sheet) => <Drawing {...props} sheet={sheet} />}
	</Figure>
);

function Drawing({
	mixture,
	last,
	view: { measure, skipped, marked },
	change,
	sheet,
}: props & { sheet: Sheet.t }) {
	const current = useSignal<Snapshot_layout.cell | undefined>(undefined);
	// Kept apart from the layout, since the order depends on neither the sheet nor the marks:
	// another window size or mark does not sort again.
	const sorted = useMemo(
		() => Snapshot_layout.sorted(mixture, measure),
		[mixture, measure],
	);
	const { frame, cells } = useMemo(() => {
		const frame = Drawing_frame.make(
			Snapshot_layout.title(mixture, skipped, marked),
			mixture.parts.map(({ kind }) => kind),
			sheet,
		);
		// The order matters: the box inside the frame has to override the fields of the same name
		// in the sheet.
		const inside = { ...sheet, ...frame.inside };
		const choices = { measure, skipped };
		return { frame, cells: Snapshot_layout.make(sorted, choices, inside) };
	}, [mixture, sorted, measure, skipped, marked, sheet]);
	const group = useRef<SVGGElement>(null);
	useLayoutEffect(() => {
		// A new layout has new cells, so the tip of an old one is taken away.
		current.value = undefined;
		// The body is the active element when nothing else has the focus. Whoever is already
		// somewhere else on the page stays there.
		if (last === undefined || document.activeElement !== document.body) return;
		// The children of the group have to stand in the order of the cells. If no cell begins
		// with `last`, the place is -1, there is no such child, and the check below lets nothing
		// get the focus.
		const place = cells.findIndex(({ species }) => species[0] === last);
		const cell = group.current?.children[place];
		if (cell instanceof SVGElement) cell.focus();
	}, [last, cells, current]);
	const open = ({ species }: Snapshot_layout.cell): void => {
		// With 50 sorted species and a cell that holds 8 of them, `skipped` becomes 42, which
		// leaves just these 8.
		if (species.length === 1) change({ species: species[0] });
		else change({ skipped: sorted.length - species.length });
	};
	return (
		<>
			<Frame
				frame={frame}
				names={names(mixture.parts, marked, change)}
				sheet={sheet}
			>
				{/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes the tip away */}
				<g
					ref={group}
					onMouseLeave={() => {
						current.value = undefined;
					}}
				>
					{cells.map((cell, i) => (
						<Drawn_button
							key={i}
							name={cell.name}
							class={
								cell.species.some((one) => Mixture.has_all(one, marked))
									? "cell"
									: "cell faded"
							}
							x={cell.x}
							y={cell.y}
							is_first={i === 0}
							press={() => open(cell)}
							point_at={() => {
								current.value = cell;
							}}
						>
							<Cell cell={cell} em={sheet.em} />
						</Drawn_button>
					))}
				</g>
			</Frame>
			<Cell_tip current={current} top={frame.inside.y} sheet={sheet} />
		</>
	);
}

/** Kinds of agents: a click marks those that have it. */
export const names = (
	parts: readonly Mixture.part[],
	marked: ReadonlySet<string>,
	change: change,
): readonly name[] =>
	parts.map(({ kind }) => ({
		text: kind,
		colour: Colours.agent(kind),
		is_pressed: marked.has(kind),
		// `delete` tells whether the kind was there, so one call both takes it out and shows if it
		// has to be added. Working on a copy keeps the set of the current view as it was.
		toggle: () => {
			const changed = new Set(marked);
			if (!changed.delete(kind)) changed.add(kind);
			change({ marked: changed });
		},
	}));

/**
 * Parts are placed from the same origin as cells. Taking off the place of the cell makes them
 * relative to it: a part at x 130 in a cell at x 100 is drawn at 30.
 */
const Cell = ({ cell, em }: { cell: Snapshot_layout.cell; em: number }) => (
	<>
		<rect width={cell.width} height={cell.height} />
		{cell.title && (
			<text x={em / 2} y={1.1 * em}>
				{cell.title}
			</text>
		)}
		{cell.parts.map(({ kind, name, x, y, width, height }) => (
			<g key={kind} transform={`translate(${x - cell.x} ${y - cell.y})`}>
				<rect
					style={{ color: Colours.agent(kind) }}
					width={width}
					height={height}
				/>
				{name && (
					<text x={em / 2} y={1.2 * em}>
						{name}
					</text>
				)}
			</g>
		))}
	</>
);

/** More of a large species can be read once it is opened. */
const longest_text = 400;

function Cell_tip({
	current,
	top,
	sheet,
}: {
	current: Signal<Snapshot_layout.cell | undefined>;
	top: number;
	sheet: Sheet.t;
}) {
	const cell = current.value;
	if (cell === undefined) return null;
	const { species, name } = cell;
	const [greatest] = species;
	const text = User_graph.print_cc(Mixture.complex(greatest));
	return (
		<Tip box={{ ...cell, y: top + cell.y }} sheet={sheet}>
			<b>{name}</b>
			{species.length > 1 ? (
				<span>
					The greatest has {Snapshot_layout.copies(greatest.copies)}. A click
					shows them.
				</span>
			) : (
				<span class="code">
					{text.length > longest_text
						? `${text.slice(0, longest_text)}…`
						: text}
				</span>
			)}
		</Tip>
	);
}
