/**
 * The influences between rules as numbers: a row for each rule that has fired, a column for
 * each that it may have changed. A click on a name brings the greatest numbers beside it.
 * There may be hundreds of rules: only those that can be seen are on the page.
 */
import { type Signal, useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import * as Axis from "../../core/drawing/axis.ts";
import * as Flux_layout from "../../core/drawing/flux_layout.ts";
import type * as Sheet from "../../core/drawing/sheet.ts";
import { Figure } from "./figure.tsx";

type props = {
	map: Flux_layout.map;
	choices: Flux_layout.choices;
};

export const Flux_table = (props: props) => (
	<Figure name="Influences between rules">
		{(sheet) => <Table {...props} sheet={sheet} />}
	</Figure>
);

/** In letters */
const row_height = 2;
const least_width = 6;
const most_width = 16;

/** Of so many things in a row, those that begin before the end of the window and end in it. */
function seen(
	count: number,
	length: number,
	from: number,
	room: number,
): readonly [first: number, last: number] {
	const first = Math.max(0, Math.min(count, Math.floor(from / length)));
	return [first, Math.min(count, Math.ceil((from + room) / length))];
}

function Table({ map, choices, sheet }: props & { sheet: Sheet.t }) {
	const place = useSignal({ left: 0, top: 0 });
	const row = useSignal<number | undefined>(undefined);
	const column = useSignal<number | undefined>(undefined);
	const { din_kind, din_rules, din_hits } = map;
	const value = (from: number, to: number): number =>
		Flux_layout.value(map, choices, from, to);
	const columns = sorted(choices.rules, row.value, value);
	const rows = sorted(choices.rules, column.value, (to, from) =>
		value(from, to),
	).filter((rule) => din_kind === "PROBABILITY" || din_hits[rule] > 0);
	const { em, width_of } = sheet;
	const longest = Math.max(...columns.map((rule) => width_of(din_rules[rule])));
	const height = row_height * em;
	const width = Math.max(
		least_width * em,
		Math.min(longest + 1.5 * em, most_width * em),
	);
	const { left, top } = place.value;
	const [first_row, last_row] = seen(rows.length, height, top, sheet.height);
	const [first, last] = seen(columns.length, width, left, sheet.width);
	const seen_columns = columns.slice(first, last);
	const title = Flux_layout.title(map, choices.correction);
	return (
		<div class="titled">
			<p>{title}</p>
			<div
				class="scrolled"
				// biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
				tabIndex={0}
				onScroll={({ currentTarget: { scrollLeft, scrollTop } }) => {
					place.value = { left: scrollLeft, top: scrollTop };
				}}
			>
				<table
					aria-label={title}
					aria-rowcount={rows.length + 1}
					aria-colcount={columns.length + 1}
					style={{ lineHeight: `${height}px` }}
				>
					<thead>
						<tr>
							<th style={{ width: `${width + 4 * em}px` }}>Events of</th>
							<Left_out width={first * width} />
							{seen_columns.map((rule) => (
								<th
									key={rule}
									title={din_rules[rule]}
									style={{ width: `${width}px` }}
								>
									{din_rules[rule]}
								</th>
							))}
							<Left_out width={(columns.length - last) * width} />
						</tr>
					</thead>
					<tbody>
						<tr style={{ height: `${first_row * height}px` }} />
						{rows.slice(first_row, last_row).map((from) => (
							<tr key={from}>
								<th>
									<Rule
										rule={from}
										name={din_rules[from]}
										chosen={row}
										beginning={{ left: 0 }}
									>
										<small>{Axis.number_text(din_hits[from])} × </small>
									</Rule>
								</th>
								<td />
								{seen_columns.map((to) => (
									<Value
										key={to}
										value={Flux_layout.value(map, choices, from, to)}
									/>
								))}
								<td />
							</tr>
						))}
						<tr style={{ height: `${(rows.length - last_row) * height}px` }} />
					</tbody>
				</table>
			</div>
		</div>
	);
}

/** Those first that have most to do with the chosen one. */
const sorted = (
	rules: readonly number[],
	chosen: number | undefined,
	value: (chosen: number, other: number) => number,
): readonly number[] =>
	chosen === undefined
		? rules
		: rules.toSorted(
				(a, b) => Math.abs(value(chosen, b)) - Math.abs(value(chosen, a)),
			);

/** The name of a row or a column, by which the others can be sorted. */
const Rule = ({
	rule,
	name,
	chosen,
	beginning,
	children,
}: {
	rule: number;
	name: string;
	chosen: Signal<number | undefined>;
	/** Where the greatest numbers will be. */
	beginning: ScrollToOptions;
	children?: ComponentChildren;
}) => (
	<button
		type="button"
		class="bare"
		aria-pressed={chosen.value === rule}
		title={name}
		onClick={({ currentTarget }) => {
			chosen.value = chosen.value === rule ? undefined : rule;
			currentTarget.closest(".scrolled")?.scrollTo(beginning);
		}}
	>
		{children}
		{name}
	</button>
);

/** Takes the place of columns that can't be seen. */
const Left_out = ({ width }: { width: number }) => (
	<td class="left_out" style={{ width: `${width}px` }} />
);

const Value = ({ value }: { value: number }) =>
	value === 0 ? (
		<td>0</td>
	) : (
		<td class={value > 0 ? "helps" : "hinders"}>
			{Flux_layout.value_text(value)}
		</td>
	);
