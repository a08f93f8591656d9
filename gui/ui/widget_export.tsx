/** Saves what a view shows, under a name and in a format that the person chooses. */
import { useSignal } from "@preact/signals";
import * as Downloads from "./downloads.ts";
import { Popover } from "./popover.tsx";

export type format = {
	/** Of the file's name, without its point. */
	readonly suffix: string;
	readonly save: (file: string) => void | Promise<void>;
};

/** The formats of a drawing, which is looked up when it is saved. */
export const pictures = (
	drawing: () => SVGSVGElement | null | undefined,
): readonly format[] => {
	const format = (
		suffix: string,
		save: (drawing: SVGSVGElement, file: string) => void | Promise<void>,
	): format => ({
		suffix,
		save: (file) => {
			const present = drawing();
			if (present) return save(present, file);
		},
	});
	return [format("svg", Downloads.save_svg), format("png", Downloads.save_png)];
};

type props = {
	/** Proposed for the file. */
	name: string;
	formats: readonly format[];
	/** While there is nothing to save. */
	disabled: boolean;
};

/** Where there is little room, a button opens it. */
export const Export_button = (props: props) => (
	<Popover name="Export…" disabled={props.disabled}>
		{() => (
			<div class="row">
				<Widget_export {...props} />
			</div>
		)}
	</Popover>
);

export function Widget_export({ name, formats, disabled }: props) {
	const file = useSignal(name);
	const chosen = useSignal("");
	// What is shown now may have other formats than what was shown before, or none.
	const format =
		formats.find(({ suffix }) => suffix === chosen.value) ?? formats.at(0);
	return (
		<form
			onSubmit={async (event) => {
				event.preventDefault();
				if (format === undefined) return;
				const has_suffix = file.value.includes(".");
				try {
					await format.save(
						has_suffix ? file.value : `${file.value}.${format.suffix}`,
					);
				} catch (error) {
					alert(`The file can't be saved: ${error}`);
				}
			}}
		>
			<input
				aria-label="File name"
				placeholder="file name"
				value={file}
				onInput={({ currentTarget }) => {
					file.value = currentTarget.value;
				}}
			/>
			<select
				aria-label="Format"
				value={format?.suffix}
				onChange={({ currentTarget }) => {
					chosen.value = currentTarget.value;
				}}
			>
				{formats.map(({ suffix }) => (
					<option key={suffix} value={suffix}>
						{suffix.toUpperCase()}
					</option>
				))}
			</select>
			<button type="submit" disabled={disabled || file.value.trim() === ""}>
				Export
			</button>
		</form>
	);
}
