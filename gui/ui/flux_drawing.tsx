/** The influences between rules as a circle. Whoever points at a rule sees only its own. */
import {
	type ReadonlySignal,
	type Signal,
	useComputed,
	useSignal,
} from "@preact/signals";
import { useMemo } from "preact/hooks";
import type * as Chords from "../../core/drawing/chords.ts";
import * as Flux_layout from "../../core/drawing/flux_layout.ts";
import * as Drawing_frame from "../../core/drawing/frame.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import { Drawn_button } from "./drawn_button.tsx";
import { Figure } from "./figure.tsx";
import { Frame } from "./frame.tsx";
import { Tip } from "./tip.tsx";

type props = {
	map: Flux_layout.map;
	/** The same object for as long as it says the same. */
	choices: Flux_layout.choices;
};

/**
 * The drawing needs measures of the room, so it is made only once Figure has a sheet, and again
 * with each new one.
 */
export const Flux_drawing = (props: props) => (
	<Figure name="Influences between rules">
		{(sheet) => <Drawing {...props} sheet={sheet} />}
	</Figure>
);

const colours = [
	{ text: "more active", colour: "var(--good)" },
	{ text: "less active", colour: "var(--bad)" },
];

function Drawing({ map, choices, sheet }: props & { sheet: Sheet.t }) {
	// The layout is worked out only when one of the three objects is replaced, not when the person
	// points at or keeps a rule. They are compared by identity, so equal choices in a new object
	// would cost a new layout.
	const { frame, layout } = useMemo(() => {
		const frame = Drawing_frame.make(
			Flux_layout.title(map, choices.correction),
			colours.map(({ text }) => text),
			sheet,
		);
		// The circle is laid out for the room within the frame: its measures take the place of the
		// sheet's, while the letter size and the text measure stay.
		const inside = { ...sheet, ...frame.inside };
		return { frame, layout: Flux_layout.make(map, choices, inside) };
	}, [map, choices, sheet]);
	// What is pointed at passes with the pointer, what is kept stays until it is pressed again or
	// another rule is pressed.
	const pointed = useSignal<pointed>({});
	const kept = useSignal<number | undefined>(undefined);
	// Pointing wins over keeping. With rule 3 kept, pointing at rule 5 gives 5; pointing at a
	// ribbon sets no rule and so gives 3 again. Rule 0 is a valid index, so the test must be for
	// undefined and not for falsehood.
	const rule = useComputed(() => pointed.value.rule ?? kept.value);
	const { width, height, y: top } = frame.inside;
	return (
		<>
			<Frame frame={frame} names={colours} sheet={sheet}>
				{/* biome-ignore lint/a11y/noStaticElementInteractions: it only takes the tip away */}
				<g
					transform={`translate(${width / 2} ${height / 2})`}
					onMouseLeave={() => {
						// Only leaving the whole circle clears this. Between two parts of it the
						// last one stays, so the tip does not vanish in the gaps.
						pointed.value = {};
					}}
				>
					<g
						class={useComputed(() => (rule.value === undefined ? "" : "faded"))}
					>
						<Ribbons
							ribbons={layout.ribbons}
							numbers={layout.numbers}
							pointed={pointed}
						/>
					</g>
					{layout.arcs.length === 0 && (
						<text class="number">
							These rules have not influenced each other
						</text>
					)}
					<Of_rule layout={layout} rule={rule} pointed={pointed} />
					<g>
						{layout.arcs.map(({ rule, path, leader, name, is_left }, i) => (
							<Drawn_button
								key={rule}
								name={map.din_rules[rule]}
								class={is_left ? "arc rule left" : "arc rule"}
								is_first={i === 0}
								is_pressed={kept.value === rule}
								press={() => {
									// A second press on the same rule lets go of it; a press on
									// another takes its place.
									kept.value = kept.value === rule ? undefined : rule;
								}}
								point_at={() => {
									// The whole object is replaced, so no ends of an earlier
									// ribbon are left in it.
									pointed.value = { rule };
								}}
							>
								<path d={path} />
								{leader && <path class="leader" d={leader} />}
								{name.text && (
									<text x={name.x} y={name.y}>
										{name.text}
									</text>
								)}
							</Drawn_button>
						))}
					</g>
				</g>
			</Frame>
			<Flux_tip
				map={map}
				layout={layout}
				pointed={pointed}
				top={top}
				sheet={sheet}
			/>
		</>
	);
}

/** What the person points at, if anything: a rule, or what one does to another. */
type pointed = {
	readonly rule?: number;
	readonly from?: number;
	readonly to?: number;
};

/**
 * Drawn once for all rules, where it fades while a rule is chosen, and once more by Of_rule for
 * that rule alone. Both write to the same signal.
 */
const Ribbons = ({
	ribbons,
	numbers,
	pointed,
}: Pick<Flux_layout.t, "ribbons" | "numbers"> & {
	pointed: Signal<pointed>;
}) => (
	<g>
		{ribbons.map(({ from, to, value, path }) => (
			// biome-ignore lint/a11y/noStaticElementInteractions: with the keyboard, rules tell all that ribbons do
			<path
				key={`${from} ${to}`}
				class={value > 0 ? "helps" : "hinders"}
				d={path}
				onMouseEnter={() => {
					// Leaves rule unset: the tip then tells of this one influence, and the drawing
					// falls back to the kept rule, if there is one.
					pointed.value = { from, to };
				}}
			/>
		))}
		{numbers.map(({ from, to, x, y, text }) => (
			<text key={`number ${from} ${to}`} class="number" x={x} y={y}>
				{text}
			</text>
		))}
	</g>
);

function Of_rule({
	layout,
	rule,
	pointed,
}: {
	layout: Flux_layout.t;
	rule: ReadonlySignal<number | undefined>;
	pointed: Signal<pointed>;
}) {
	// The signal is read here and not in Drawing, so pointing at another rule renders this part
	// again without the whole circle.
	const one = rule.value;
	if (one === undefined) return null;
	return (
		<Ribbons
			ribbons={layout.of_rule(one)}
			numbers={layout.numbers.filter(
				({ from, to }) => from === one || to === one,
			)}
			pointed={pointed}
		/>
	);
}

/** Of each direction, more of them would make nobody wiser. */
const most_lines = 6;

function Flux_tip({
	map,
	layout,
	pointed,
	top,
	sheet,
}: {
	map: Flux_layout.map;
	layout: Flux_layout.t;
	pointed: Signal<pointed>;
	top: number;
	sheet: Sheet.t;
}) {
	const { rule, from, to } = pointed.value;
	// For a ribbon the tip is headed by the rule that it comes from.
	const subject = rule ?? from;
	if (subject === undefined) return null;
	const names = map.din_rules;
	const is_left = layout.arcs.find((arc) => arc.rule === subject)?.is_left;
	// Gives false for an empty list, which Preact draws as nothing, so no title stands alone. The
	// last argument says which end of an influence is the other rule, whose name is shown. Only
	// the first six are taken, in the order in which the layout gives them.
	const list = (
		title: string,
		influences: readonly Chords.influence[],
		other: "from" | "to",
	) =>
		influences.length > 0 && (
			<table>
				<caption>{title}</caption>
				<tbody>
					{influences.slice(0, most_lines).map((influence) => (
						<tr key={influence[other]}>
							<td class={influence.value > 0 ? "helps" : "hinders"}>
								{Flux_layout.value_text(influence.value)}
							</td>
							<th>{names[influence[other]]}</th>
						</tr>
					))}
				</tbody>
			</table>
		);
	// For a rule, to is undefined and all its influences stay. For a ribbon only the one with
	// exactly these two ends is left. An influence of a rule on itself has the subject as its
	// from, so it is listed under "changes" and not a second time below.
	const influences = layout
		.of_rule(subject)
		.filter((one) => to === undefined || (one.from === from && one.to === to));
	// On the other side it covers nothing that one points at.
	const x = is_left ? sheet.width : 0;
	// A box without size at the left edge, or at the right one if the arc of the subject is on the
	// left.
	const corner = { x, y: top, width: 0, height: 0 };
	return (
		<Tip box={corner} sheet={sheet}>
			<b>{names[subject]}</b>
			{list(
				"changes",
				influences.filter(({ from }) => from === subject),
				"to",
			)}
			{list(
				"is changed by",
				influences.filter(({ from }) => from !== subject),
				"from",
			)}
		</Tip>
	);
}
