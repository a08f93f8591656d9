/** The text of a model file, with marks where there is something to say about it. */

import { defaultKeymap, history, historyKeymap } from "@codemirror/commands";
import { bracketMatching, syntaxHighlighting } from "@codemirror/language";
import {
	type Diagnostic,
	lintGutter,
	lintKeymap,
	setDiagnostics,
} from "@codemirror/lint";
import {
	highlightSelectionMatches,
	search,
	searchKeymap,
} from "@codemirror/search";
import { EditorState, type Text } from "@codemirror/state";
import {
	drawSelection,
	EditorView,
	type EditorViewConfig,
	highlightActiveLine,
	highlightActiveLineGutter,
	highlightSpecialChars,
	keymap,
	lineNumbers,
	type ViewUpdate,
} from "@codemirror/view";
import { classHighlighter } from "@lezer/highlight";
import { effect } from "@preact/signals";
import { useLayoutEffect, useRef } from "preact/hooks";
import type * as Loc from "../../core/dataStructures/loc.ts";
import type * as Result_util from "../../core/dataStructures/result_util.ts";
import type * as Project from "../state/project.ts";
import * as State_error from "../state/state_error.ts";
import * as State_file from "../state/state_file.ts";
import { duvov_language } from "./duvov_language.ts";

/**
 * How each file was left: its undo, its cursor and the part that was seen are there
 * again when it is shown the next time.
 */
const left = new WeakMap<
	Project.file,
	Pick<EditorViewConfig, "state" | "scrollTo">
>();

/**
 * Each pair of project and file gets an EditorView of its own: when either changes, the cleanup
 * below puts the old view's state away before the next one is built. The text lives in CodeMirror,
 * not in the markup, so the component itself renders nothing but an empty box.
 */
export function Editor({
	project,
	file,
}: {
	project: Project.t;
	file: Project.file;
}) {
	const box = useRef<HTMLDivElement>(null);
	useLayoutEffect(() => {
		if (box.current === null) return;
		// A file that was shown before goes on from its stored state, which already carries its
		// extensions; only a file without an entry gets a fresh state from its text.
		const view = new EditorView({
			...(left.get(file) ?? { state: first_state(project, file) }),
			parent: box.current,
		});
		// Who goes through the tabs with the keyboard is not there yet.
		if (document.querySelector("[role=tab]:focus-visible") === null)
			view.focus();
		// Runs again whenever a signal that it has read changes. The places are worked out against
		// the text that the view holds at that moment, and the new set replaces all earlier marks.
		const end_marks = effect(() => {
			const messages = State_error.errors_of_file(project, file);
			// The test below goes by identity: only the very objects of this list get the class, a
			// copy with the same words would not.
			const lasting = project.messages.value["steps without return"];
			const marks = messages.map((message) => ({
				...mark(view.state.doc, message),
				markClass: lasting.includes(message) ? "lasting" : "",
			}));
			view.dispatch(setDiagnostics(view.state, marks));
		});
		const end_selection = effect(() => {
			const selected = project.to_select.value;
			if (selected?.field !== "editor" || selected.range.file !== file.name)
				return;
			// The request is used up before it is followed. The write wakes this effect once more,
			// and that run ends at the test above; left standing, the request would be followed
			// again by the next editor of the same file.
			project.to_select.value = undefined;
			select(view, selected.range);
			if (!selected.is_aside) view.focus();
		});
		// The effects end first, so that none of them dispatches to a destroyed view. State and
		// scroll position must be taken while the view still exists.
		return () => {
			end_marks();
			end_selection();
			left.set(file, { state: view.state, scrollTo: view.scrollSnapshot() });
			view.destroy();
		};
	}, [project, file]);
	return <div class="editor" ref={box} />;
}

/**
 * The listener at the end reports each update to tell. In the keymap the earlier bindings get a
 * key first, so the default ones come last.
 */
const first_state = (project: Project.t, file: Project.file): EditorState =>
	EditorState.create({
		doc: file.text.peek(),
		extensions: [
			lintGutter(),
			lineNumbers(),
			history(),
			// It can be seen while the focus is elsewhere.
			drawSelection(),
			highlightActiveLine(),
			highlightActiveLineGutter(),
			highlightSpecialChars(),
			bracketMatching(),
			search({ top: true }),
			highlightSelectionMatches(),
			duvov_language,
			syntaxHighlighting(classHighlighter),
			keymap.of([
				...searchKeymap,
				...historyKeymap,
				...lintKeymap,
				...defaultKeymap,
			]),
			EditorView.lineWrapping,
			EditorView.contentAttributes.of({ "aria-label": file.name }),
			EditorView.updateListener.of((update) => tell(project, file, update)),
		],
	});

/** Hands on what the person does. */
function tell(
	project: Project.t,
	file: Project.file,
	{ state, changes, docChanged, selectionSet }: ViewUpdate,
): void {
	if (docChanged) {
		// An inserted text without a break counts as one line, "a\nb" as two. Taking a break away
		// inserts nothing and so leaves this false.
		let has_line_break = false;
		changes.iterChanges((_from, _to, _new_from, _new_to, inserted) => {
			if (inserted.lines > 1) has_line_break = true;
		});
		State_file.set_content(project, file, state.doc.toString(), has_line_break);
	}
	if (docChanged || selectionSet) {
		const cursor = state.selection.main.head;
		const line = state.doc.lineAt(cursor);
		State_file.cursor_activity(file, {
			line: line.number,
			chr: cursor - line.from,
		});
	}
}

// Places in the text. It may have become shorter since somebody has read it

function place(doc: Text, { line, chr }: Loc.position): number {
	const { from, to } = doc.line(Math.max(1, Math.min(line, doc.lines)));
	return Math.min(from + chr, to);
}

/**
 * A message without a range is put at the very beginning of the text. What is neither an error nor
 * marked as info counts as a warning.
 */
function mark(doc: Text, message: Result_util.message): Diagnostic {
	const { range, text } = message;
	return {
		from: range ? place(doc, range.from) : 0,
		to: range ? place(doc, range.to) : 0,
		severity: State_error.is_error(message)
			? "error"
			: message.severity === "info"
				? "info"
				: "warning",
		message: text,
	};
}

/**
 * Both ends go through place, so a range from an older text still gives a valid selection. Because
 * the selection is set, tell reports the new cursor as if the person had moved it.
 */
function select(view: EditorView, { from, to }: Loc.t): void {
	const { doc } = view.state;
	const selection = { anchor: place(doc, from), head: place(doc, to) };
	view.dispatch({
		selection,
		effects: EditorView.scrollIntoView(selection.anchor, { y: "center" }),
	});
}
