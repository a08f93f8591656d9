/** What is chosen once and for long: for the current project, and for this page. */
import * as State_preferences from "../state/state_preferences.ts";
import * as State_project from "../state/state_project.ts";
import * as State_runtime from "../state/state_runtime.ts";
import { Dialog } from "./dialog.tsx";

/** Longer ones would lose digits. */
const seeds = String.raw`\s*(-?\d{1,15})?\s*`;

/**
 * Nothing typed has to be told apart from zero, as Number("") would be 0. Other text is expected
 * to have passed the pattern of the field: " 42 " gives 42, since Number ignores blanks around the
 * digits, while letters would give NaN.
 */
const seed_of_text = (text: string): number | undefined =>
	text.trim() === "" ? undefined : Number(text);

export function Panel_preferences_modal({ close }: { close: () => void }) {
	// May be undefined when no project is open; the dialog then still shows, with "Runs" as its
	// heading.
	const project = State_project.current.value;
	// Compared by identity with the entries of specs to preselect one in the list, so it has to be
	// the same object and not a copy.
	const place = State_runtime.place(project);
	const parameters = State_project.parameters(project).value;
	// Used both by the submit button and by "Save as default", so the two can't differ in what
	// they read from the form.
	const apply = (chosen: FormData): void => {
		// A form leaves out boxes that aren't ticked, so has() tells on from off. Their value is
		// of no use here.
		State_project.update_parameters(project, {
			seed: seed_of_text(String(chosen.get("seed"))),
			store_trace: chosen.has("store_trace"),
			show_dead_rules: chosen.has("show_dead_rules"),
			show_dead_agents: chosen.has("show_dead_agents"),
			show_non_weakly_reversible_transitions: chosen.has(
				"show_non_weakly_reversible_transitions",
			),
		});
		State_runtime.set_backend(project, String(chosen.get("backend")));
	};
	// The name is at once the key in the parameters and the name of the form field that apply
	// looks up, so both must stay the same. As only the default is set, ticks live in the form
	// until it is applied.
	const choice = (name: keyof typeof parameters, text: string) => (
		<label>
			<input
				type="checkbox"
				name={name}
				defaultChecked={parameters[name] === true}
			/>
			{text}
		</label>
	);
	return (
		<Dialog
			title="Preferences"
			action="Set"
			submit={apply}
			close={close}
			more={
				<button
					type="button"
					onClick={({ currentTarget: { form } }) => {
						// A button of this type doesn't submit, so the browser wouldn't check the
						// fields by itself. With "abc" as the seed, this shows the complaint and
						// nothing is stored.
						if (!form?.reportValidity()) return;
						// Goes before the two calls below: they are given nothing from the form,
						// so what has just been typed must be in the state by then.
						apply(new FormData(form));
						State_preferences.set_parameters_as_default();
						State_project.set_parameters_as_default(project);
					}}
				>
					Save as default
				</button>
			}
		>
			<fieldset>
				<legend>{project ? `Runs of ${project.id}` : "Runs"}</legend>
				<label>
					Seed
					<input
						class="rest"
						name="seed"
						placeholder="another one for each run"
						pattern={seeds}
						title="A whole number, or nothing"
						defaultValue={parameters.seed}
					/>
				</label>
				{choice("store_trace", "Keep trace")}
				<label>
					Simulator
					<select name="backend">
						{State_runtime.specs.value.map((spec) => (
							<option key={spec.id} value={spec.id} selected={spec === place}>
								{spec.label}
							</option>
						))}
					</select>
					{project?.run.value.info && "Another one ends the present run."}
				</label>
			</fieldset>
			<fieldset>
				<legend>Warnings in the editor</legend>
				{choice("show_dead_rules", "Rules that can never apply")}
				{choice("show_dead_agents", "Agents that never occur")}
				{choice(
					"show_non_weakly_reversible_transitions",
					"Changes that can never be undone",
				)}
			</fieldset>
			<fieldset>
				<legend>Size of this page</legend>
				<div class="row">
					<Resize name="Smaller" by={-0.2} />
					{Math.round(100 * State_preferences.magnification.value)} %
					<Resize name="Larger" by={0.2} />
				</div>
			</fieldset>
		</Dialog>
	);
}

/** Acts at once. */
const Resize = ({ name, by }: { name: string; by: number }) => (
	<button type="button" onClick={() => State_preferences.update_font_size(by)}>
		{name}
	</button>
);
