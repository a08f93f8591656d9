/**
 * The influences between rules with all that a person can choose of them, in the window and
 * in pages of their own.
 */
import type { ComponentChildren } from "preact";
import { useMemo, useRef } from "preact/hooks";
import * as Pp from "../../core/dataStructures/pp.ts";
import * as Flux_layout from "../../core/drawing/flux_layout.ts";
import { Flux_drawing } from "./flux_drawing.tsx";
import { Flux_table } from "./flux_table.tsx";
import { Popover } from "./popover.tsx";
import { Switch } from "./switch.tsx";
import { type format, pictures, Widget_export } from "./widget_export.tsx";

/**
 * The Record type makes the compiler ask for words here as soon as there is another correction.
 */
const meanings: Record<Flux_layout.correction, string> = {
	none: "in all",
	hits: "by event",
	time: "by time",
};

/**
 * Keeps no choice of its own: what is shown comes from view, and each control hands only the
 * changed fields to change. The owner has to merge them and pass a new view, or the controls have
 * no effect.
 */
export function Flux_view({
	map,
	view,
	change,
	name,
	documents,
	children,
}: {
	map: Flux_layout.map;
	view: Flux_layout.view;
	change: (changed: Partial<Flux_layout.view>) => void;
	/** Proposed for files. */
	name: string;
	documents: readonly format[];
	/** Controls that come before all others. */
	children?: ComponentChildren;
}) {
	// The export looks for the drawing in here when its callback runs, not while rendering,
	// because the svg element is not there before Figure has measured its room.
	const panel = useRef<HTMLDivElement>(null);
	const { is_table, correction, with_self, hidden } = view;
	// The drawing lays itself out anew for each new choices object, so this one must stay the same
	// while its parts do. The view hides rules by name, the layout wants indices: with the rules
	// a, b, c and b hidden, the result is [0, 2].
	const choices = useMemo(
		() => ({
			correction,
			with_self,
			rules: [...map.din_rules.keys()].filter(
				(rule) => !hidden.has(map.din_rules[rule]),
			),
		}),
		[correction, with_self, hidden, map.din_rules],
	);
	return (
		<div class="view" ref={panel}>
			{is_table ? (
				<Flux_table map={map} choices={choices} />
			) : (
				<Flux_drawing map={map} choices={choices} />
			)}
			<div class="row">
				{children}
				<label>
					Show
					<select
						value={String(is_table)}
						onChange={({ currentTarget }) =>
							change({ is_table: currentTarget.value === "true" })
						}
					>
						<option value="false">circle</option>
						<option value="true">table</option>
					</select>
				</label>
				{map.din_kind === "ABSOLUTE" && (
					<label>
						Changes
						<select
							value={correction}
							onChange={({ currentTarget }) =>
								change({
									correction: currentTarget.value as Flux_layout.correction,
								})
							}
						>
							{Flux_layout.corrections.map((correction) => (
								<option key={correction} value={correction}>
									{meanings[correction]}
								</option>
							))}
						</select>
					</label>
				)}
				<Switch is_on={with_self} set={(is_on) => change({ with_self: is_on })}>
					of itself
				</Switch>
				<Popover name="Rules">
					{() => <Rules map={map} hidden={hidden} change={change} />}
				</Popover>
				<span class="rest" />
				<Widget_export
					key={`${name} ${is_table}`}
					name={name}
					disabled={false}
					formats={[
						...(is_table
							? []
							: pictures(() => panel.current?.querySelector("figure > svg"))),
						...documents,
					]}
				/>
			</div>
		</div>
	);
}

/** Which rules take part. */
function Rules({
	map: { din_rules, din_hits },
	hidden,
	change,
}: {
	map: Flux_layout.map;
	/**
	 * Names, not indices. Rules of the same name are therefore hidden and shown together.
	 */
	hidden: ReadonlySet<string>;
	change: (changed: Partial<Flux_layout.view>) => void;
}) {
	// Builds a new set each time, since changing the old one in place would go unnoticed by the
	// memo above. It holds only names from this map. With a, b, c and b hidden, "The others" gives
	// a and c, while "All" gives the empty set.
	const hide = (is_hidden: (rule: string) => boolean): void =>
		change({ hidden: new Set(din_rules.filter(is_hidden)) });
	// A switch decides about its own name and leaves each other name as it was. The keys are
	// indices because two rules may bear the same name.
	return (
		<>
			<div class="row">
				<button type="button" onClick={() => hide(() => false)}>
					All
				</button>
				<button type="button" onClick={() => hide((rule) => !hidden.has(rule))}>
					The others
				</button>
			</div>
			{din_rules.map((rule, i) => (
				<Switch
					key={i}
					is_on={!hidden.has(rule)}
					set={(is_on) =>
						hide((other) => (other === rule ? !is_on : hidden.has(other)))
					}
				>
					{rule} ({Pp.counted(din_hits[i], "event")})
				</Switch>
			))}
		</>
	);
}
