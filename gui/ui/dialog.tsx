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
	submit: (chosen: FormData) => void;
	/** Takes the dialog away, whether it was answered or not. */
	close: () => void;
	/** Further buttons. */
	more?: ComponentChildren;
	children: ComponentChildren;
}) {
	const element = useRef<HTMLDialogElement>(null);
	useLayoutEffect(() => element.current?.showModal(), []);
	return (
		<dialog ref={element} aria-label={title} onClose={close}>
			<form
				method="dialog"
				onSubmit={({ currentTarget }) => submit(new FormData(currentTarget))}
			>
				<h2>{title}</h2>
				{children}
				<footer>
					{more}
					<button type="button" onClick={() => element.current?.close()}>
						Cancel
					</button>
					<button type="submit" class="primary">
						{action}
					</button>
				</footer>
			</form>
		</dialog>
	);
}
