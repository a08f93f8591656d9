/** The mixture at one moment of the run: all species, one of them, or the text of a model. */
import { useLayoutEffect, useMemo, useRef } from "preact/hooks";
import * as Mixture from "../../core/drawing/mixture.ts";
import * as Data from "../../core/simulation/data.ts";
import * as User_graph from "../../core/site_graphs/user_graph.ts";
import type * as Project from "../state/project.ts";
import * as State_results from "../state/state_results.ts";
import * as State_simulation from "../state/state_simulation.ts";
import * as Downloads from "./downloads.ts";
import { Icon } from "./icon.tsx";
import { Model_text } from "./model_text.tsx";
import { No_result } from "./no_result.tsx";
import { Result_choice } from "./result_choice.tsx";
import { Snapshot_drawing } from "./snapshot_drawing.tsx";
import { Species_drawing } from "./species_drawing.tsx";
import { type format, pictures, Widget_export } from "./widget_export.tsx";

/** What there is to see: a map of copies or agents, or the text. */
const looks = {
	copies: { is_text: false, measure: "copies" },
	agents: { is_text: false, measure: "agents" },
	"model text": { is_text: true },
} as const;

/**
 * Chooses among four views: a hint without a snapshot, the model text, one species, or the map of
 * all. `snapshot_view` decides between the last three, and text goes before species. The exports
 * follow the same state: pictures are offered only while something is drawn, the documents
 * whenever there is a snapshot.
 */
export function Tab_snapshots({ project }: { project: Project.t }) {
	const panel = useRef<HTMLDivElement>(null);
	// The species that was last looked at, handed to `Snapshot_drawing` on the way back. As a ref
	// it causes no rendering of its own.
	const last = useRef<Mixture.species>(undefined);
	const { current } = project.results.value.Snapshots;
	const view = project.snapshot_view.value;
	const { is_text, measure, species, skipped } = view;
	// Besides merging the change, this chooses the current snapshot by name once a species is
	// picked or small ones are skipped. `show_all` passes undefined and 0, which are both falsy,
	// so going back chooses nothing.
	const change = (changed: Partial<Project.snapshot_view>): void => {
		project.snapshot_view.value = { ...view, ...changed };
		// Who looks closer doesn't want to see the next snapshot as soon as it is there.
		if (current && (changed.species || changed.skipped))
			State_results.choose(project, "Snapshots", current.name);
	};
	const show_all = (): void => {
		// Must be noted before `change`, whose new view has no species any more and whose
		// rendering reads this ref. Coming back from the small ones, it is set to undefined.
		last.current = species;
		change({ species: undefined, skipped: 0 });
	};
	const mixture = current?.content;
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: Escape does what a button does, too
		<div
			class="view"
			ref={panel}
			onKeyDown={({ key }) => {
				// Works from anywhere inside the tab, since key events bubble up to this element.
				// The text view has nothing to go back from.
				if (key === "Escape" && !is_text) show_all();
			}}
		>
			{mixture && !is_text && (species || skipped > 0) && (
				<Way_back species={species} show_all={show_all} />
			)}
			{mixture === undefined ? (
				<No_result project={project} kind="Snapshots">
					There is no snapshot yet. <code>$SNAPSHOT</code> takes one of a paused
					run, and a line such as{" "}
					<code>%mod: alarm 10 do $SNAPSHOT "all";</code> one at time 10.
				</No_result>
			) : is_text ? (
				<Text mixture={mixture} />
			) : species ? (
				<Species_drawing species={species} view={view} change={change} />
			) : (
				<Snapshot_drawing
					mixture={mixture}
					last={last.current}
					view={view}
					change={change}
				/>
			)}
			<div class="row">
				<Result_choice
					project={project}
					kind="Snapshots"
					label="Snapshot"
					choose={show_all}
				/>
				<label>
					Show
					<select
						value={is_text ? "model text" : measure}
						onChange={({ currentTarget: { value } }) =>
							change({
								...looks[value as keyof typeof looks],
								species: undefined,
							})
						}
					>
						{Object.keys(looks).map((look) => (
							<option key={look}>{look}</option>
						))}
					</select>
				</label>
				<span class="rest" />
				<Widget_export
					key={`${is_text} ${current?.name}`}
					name={Downloads.stem(current?.name ?? "snapshot")}
					disabled={current === undefined}
					formats={[
						...(is_text
							? []
							: pictures(() => panel.current?.querySelector("figure > svg"))),
						...documents(project),
					]}
				/>
			</div>
		</div>
	);
}

/** From one species, or from the small ones, to all of them. */
function Way_back({
	species,
	show_all,
}: {
	/**
	 * Undefined while only the small ones are shown; then the button stands without the text
	 * field.
	 */
	species: Mixture.species | undefined;
	show_all: () => void;
}) {
	// The effect has no dependencies, so the focus moves once, when the row appears. It is a
	// layout effect, so this happens before the browser paints.
	const button = useRef<HTMLButtonElement>(null);
	// What had the focus is gone.
	useLayoutEffect(() => button.current?.focus(), []);
	return (
		<div class="row">
			<button type="button" ref={button} onClick={show_all}>
				<Icon shape="previous" />
				All species
			</button>
			{species && (
				<input
					class="code rest"
					aria-label="Species as model text"
					readOnly
					value={User_graph.print_cc(Mixture.complex(species))}
				/>
			)}
		</div>
	);
}

function Text({ mixture }: { mixture: Mixture.t }) {
	// Printing a large mixture takes time, so the text is kept until another mixture comes.
	const text = useMemo(() => {
		const lines: string[] = [];
		Data.print_snapshot(Mixture.snapshot(mixture), (line) => lines.push(line));
		// Joined with nothing between, so line breaks come from the printer alone.
		return lines.join("");
	}, [mixture]);
	return <Model_text name="Snapshot as model text" text={text} />;
}

/** The snapshot itself, in the forms that other programs read. */
function documents(project: Project.t): readonly format[] {
	const { current } = project.results.value.Snapshots;
	// Without a snapshot there are no formats; the export is disabled in that case anyway.
	if (current === undefined) return [];
	const { name, content } = current;
	// Prints from the content that is already here, so these two formats need no request. Both
	// printers must share the signature of `print_snapshot`.
	const printed = (suffix: string, print: typeof Data.print_snapshot) => ({
		suffix,
		save: (file: string) => {
			const parts: string[] = [];
			print(Mixture.snapshot(content), (part) => parts.push(part));
			Downloads.save_file(parts, "text/plain", file);
		},
	});
	return [
		{
			suffix: "json",
			save: async (file) => {
				// Unlike the printed forms, JSON is asked for by the snapshot's name. That may
				// give undefined, and then nothing is saved.
				const json = await State_simulation.snapshot(project, name);
				if (json !== undefined)
					Downloads.save_file([json], "application/json", file);
			},
		},
		printed("duvov", Data.print_snapshot),
		printed("dot", Data.print_dot_snapshot),
	];
}
