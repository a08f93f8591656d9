/** A question to the person at the page. It is open for as long as it is there. */
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

export function Dialog({
	title,
	action,
	submit,
	close,
	more,
	children,
}: {
	title: string;
	/** What the primary button does. */
	action: string;
	/** Is called when the dialog has let go of the focus. Without it, there is nothing to choose. */
	submit?: (chosen: FormData) => void;
	/** Takes the dialog away, whether it was answered or not. */
	close: () => void;
	/** Further buttons. */
	more?: ComponentChildren;
	children: ComponentChildren;
}) {
	const dialog = useRef<HTMLDialogElement>(null);
	const form = useRef<HTMLFormElement>(null);
	useLayoutEffect(() => {
		dialog.current?.showModal();
		// Who presses Enter at once does not mean one of the further buttons.
		form.current
			?.querySelector<HTMLElement>("input, select, .primary")
			?.focus();
	}, []);
	return (
		<dialog
			ref={dialog}
			aria-label={title}
			onClose={({ currentTarget: { returnValue } }) => {
				if (returnValue === action && form.current)
					submit?.(new FormData(form.current));
				close();
			}}
		>
			<form ref={form} method="dialog">
				<h2>{title}</h2>
				{children}
				<footer>
					{more}
					{submit && (
						<button type="button" onClick={() => dialog.current?.close()}>
							Cancel
						</button>
					)}
					<button type="submit" class="primary" value={action}>
						{action}
					</button>
				</footer>
			</form>
		</dialog>
	);
}
