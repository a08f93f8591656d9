/**
 * The menu of the desktop window. Its commands act where the focus is. So the mouse
 * leaves the focus there; with the keyboard, F10 opens the menu and takes the focus, which
 * is back at its place before anything is done.
 */
import { useEffect, useRef } from "preact/hooks";
import * as Shell from "../state/shell.ts";
import { Icon } from "./icon.tsx";

/** What a menu shows, where the keys of the system are called by their signs or by names. */
const keys = /^Mac/.test(navigator.platform)
	? { command: "⌘", shift: "⇧" }
	: { command: "Ctrl+", shift: "Shift+" };

const edits: readonly (readonly [
	name: string,
	what: Shell.edit,
	key: string,
])[] = [
	["Undo", "undo", `${keys.command}Z`],
	["Redo", "redo", `${keys.shift}${keys.command}Z`],
	["Cut", "cut", `${keys.command}X`],
	["Copy", "copy", `${keys.command}C`],
	["Paste", "paste", `${keys.command}V`],
	["Select All", "selectAll", `${keys.command}A`],
];

/** How far each key goes among the commands. */
const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

function step(menu: HTMLElement, by: number): void {
	const items = [...menu.querySelectorAll("button")];
	const place = items.indexOf(document.activeElement as HTMLButtonElement);
	items.at((place + by) % items.length)?.focus();
}

const keep_focus = (event: MouseEvent): void => event.preventDefault();

export function Application_menu({ show_about }: { show_about: () => void }) {
	const menu = useRef<HTMLDivElement>(null);
	useEffect(() => {
		const open = (event: KeyboardEvent): void => {
			// A question has to be answered first.
			if (event.key !== "F10" || document.querySelector("dialog[open]")) return;
			event.preventDefault();
			if (menu.current?.togglePopover()) step(menu.current, 1);
		};
		addEventListener("keydown", open);
		return () => removeEventListener("keydown", open);
	}, []);
	const command = (name: string, act: () => void, key?: string) => (
		<button
			type="button"
			role="menuitem"
			tabIndex={-1}
			onClick={() => {
				menu.current?.hidePopover();
				act();
			}}
		>
			{name}
			<kbd>{key}</kbd>
		</button>
	);
	return (
		<>
			<button
				type="button"
				class="quiet"
				aria-label="Menu"
				aria-haspopup="menu"
				aria-keyshortcuts="F10"
				title="Menu (F10)"
				tabIndex={-1}
				popovertarget="application-menu"
				onMouseDown={keep_focus}
			>
				<Icon shape="menu" />
			</button>
			<div
				id="application-menu"
				ref={menu}
				role="menu"
				aria-label="Menu"
				popover="auto"
				onMouseDown={keep_focus}
				onKeyDown={(event) => {
					if (steps[event.key] === undefined) return;
					event.preventDefault();
					step(event.currentTarget, steps[event.key]);
				}}
			>
				<fieldset>
					<legend>Application</legend>
					{command("About Application", show_about)}
					{command("Quit", Shell.quit)}
				</fieldset>
				<fieldset>
					<legend>Edit</legend>
					{edits.map(([name, what, key]) =>
						command(name, () => Shell.edit(what), key),
					)}
				</fieldset>
			</div>
		</>
	);
}
