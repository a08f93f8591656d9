/** Text in the model language that was not typed, however long it is: it can be searched and copied. */
import { defaultKeymap } from "@codemirror/commands";
import { syntaxHighlighting } from "@codemirror/language";
import { search, searchKeymap } from "@codemirror/search";
import { EditorState } from "@codemirror/state";
import { EditorView, keymap, lineNumbers } from "@codemirror/view";
import { classHighlighter } from "@lezer/highlight";
import { useLayoutEffect, useRef } from "preact/hooks";
import { duvov_language } from "./duvov_language.ts";

export function Model_text({ name, text }: { name: string; text: string }) {
	const box = useRef<HTMLDivElement>(null);
	// The editor needs a box that is already in the page, and a layout effect runs after that but
	// before anything is painted, so no empty box flashes up.
	useLayoutEffect(() => {
		if (box.current === null) return;
		// Another name or text makes a whole new editor, which loses the scroll position, the
		// selection and an open search.
		const view = new EditorView({
			doc: text,
			extensions: [
				EditorState.readOnly.of(true),
				lineNumbers(),
				search({ top: true }),
				duvov_language,
				syntaxHighlighting(classHighlighter),
				keymap.of([...searchKeymap, ...defaultKeymap]),
				EditorView.lineWrapping,
				EditorView.contentAttributes.of({ "aria-label": name }),
			],
			parent: box.current,
		});
		// Without this, the former editor would stay in the box beside the new one.
		return () => view.destroy();
	}, [name, text]);
	// Has no children here, so Preact leaves alone what CodeMirror puts inside.
	return <div class="editor" ref={box} />;
}
