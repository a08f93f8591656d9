/** Behind the file's name: all files of the project, in the order in which they are read. */
import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useRef } from "preact/hooks";
import * as Project from "../state/project.ts";
import * as State_file from "../state/state_file.ts";
import * as Downloads from "./downloads.ts";
import { Icon } from "./icon.tsx";
import { Popover } from "./popover.tsx";
import { Switch } from "./switch.tsx";
import { Unsaved_modal } from "./unsaved_modal.tsx";

/**
 * The question about unsaved text is kept here and drawn beside the popover, not within it, so it
 * does not depend on what the popover shows.
 */
export function Editor_menu_file({ project }: { project: Project.t }) {
	const question = useSignal<ComponentChildren>(undefined);
	const current = project.current_file.value;
	// A saved file goes at once. For an unsaved one nothing is removed yet: the modal gets the
	// removal as a callback, and closing it clears the question.
	const remove = (file: Project.file): void => {
		if (!file.is_unsaved.peek()) State_file.remove_file(project, file);
		else
			question.value = (
				<Unsaved_modal
					name={file.name}
					files={[file]}
					remove={() => State_file.remove_file(project, file)}
					close={() => {
						question.value = undefined;
					}}
				/>
			);
	};
	return (
		<>
			<Popover
				name="Files"
				label={
					<>
						<span class="cut">{current?.name ?? "Files"}</span>
						<Icon shape="down" />
					</>
				}
			>
				{(close) => (
					<>
						<ul class="files">
							{project.files.value.map((file, place) => (
								<File
									key={file.name}
									project={project}
									file={file}
									place={place}
									select={() => {
										// The list is closed first, then the file is shown.
										close();
										State_file.select_file(project, file);
									}}
									remove={() => remove(file)}
								/>
							))}
						</ul>
						<More project={project} close={close} />
					</>
				)}
			</Popover>
			{question}
		</>
	);
}

/**
 * One line of the list. Its place must be the file's index in project.files, because moving
 * reckons with the neighbours at place - 1 and place + 1.
 */
function File({
	project,
	file,
	place,
	select,
	remove,
}: {
	project: Project.t;
	file: Project.file;
	place: number;
	select: () => void;
	remove: () => void;
}) {
	const files = project.files.value;
	// Swaps the file with its neighbour in a copy of the list. From [a, b, c] with place 1 and by
	// 1, the first step gives [a, c, c] and the second [a, c, b]. At either end the neighbour is
	// undefined, which disables the button, so no hole can get into the list.
	const move = (by: 1 | -1) => (
		<button
			type="button"
			class="quiet"
			aria-label={`Move ${file.name} ${by === 1 ? "down" : "up"}`}
			disabled={files[place + by] === undefined}
			onClick={() =>
				State_file.order_files(
					project,
					files.with(place, files[place + by]).with(place + by, file),
				)
			}
		>
			<Icon shape={by === 1 ? "down" : "up"} />
		</button>
	);
	return (
		<li>
			<button
				type="button"
				class="quiet"
				aria-current={file === project.current_file.value}
				onClick={select}
			>
				<span class="cut">{file.name}</span>
			</button>
			<Switch
				is_on={file.is_in_model.value}
				set={(is_on) => State_file.set_compile(project, file, is_on)}
			>
				in the model
			</Switch>
			{move(-1)}
			{move(1)}
			<button
				type="button"
				class="quiet"
				aria-label={`Close ${file.name}`}
				onClick={remove}
			>
				<Icon shape="close" />
			</button>
		</li>
	);
}

/** New files come from nothing or from the disk, and go there. */
function More({ project, close }: { project: Project.t; close: () => void }) {
	const name = useRef<HTMLInputElement>(null);
	const chooser = useRef<HTMLInputElement>(null);
	const current = project.current_file.value;
	// Shown as the placeholder and also used as the name when the field is left empty. It is
	// reckoned from the names in the project at each rendering.
	const proposed = Project.free_name(
		"model.duvov",
		project.files.value.map(({ name }) => name),
	);
	return (
		<form
			class="row"
			onSubmit={(event) => {
				// Without this the browser would submit the form itself and load the page anew.
				event.preventDefault();
				close();
				// The operator is || because an empty field gives "", which ?? would let through.
				// A name of blanks only is trimmed to the same.
				State_file.create_file(project, name.current?.value.trim() || proposed);
			}}
		>
			<input
				ref={name}
				class="rest"
				aria-label="Name of a new file"
				placeholder={proposed}
			/>
			<button type="submit">New</button>
			<button type="button" onClick={() => chooser.current?.click()}>
				Open…
			</button>
			<input
				ref={chooser}
				type="file"
				hidden
				multiple
				onChange={({ currentTarget: { files } }) => {
					// The FileList becomes a plain array, empty if the browser gives none.
					const chosen = [...(files ?? [])].map((file) => ({
						name: file.name,
						// Nothing is read here: the bytes are fetched only when somebody calls
						// this.
						read: () => file.arrayBuffer(),
					}));
					close();
					State_file.open_files(project, chosen);
				}}
			/>
			<button
				type="button"
				disabled={current === undefined}
				onClick={() => {
					close();
					// The button is disabled without a current file, but the type still allows
					// undefined, so it is tested again.
					if (current !== undefined) Downloads.save_model_file(current);
				}}
			>
				Save
			</button>
		</form>
	);
}
