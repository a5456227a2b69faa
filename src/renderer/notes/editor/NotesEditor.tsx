/*
 * Wraps a CodeMirror editor, made once when the component mounts, in React. Typing goes out
 * through `onChange`, and a `value` that differs from the editor's text comes in as the smallest
 * change found, with the undo history emptied. Keys and line buttons reach the parent through
 * `latest`, so they call the callbacks of the newest render.
 */
import { defaultKeymap, history, historyKeymap, indentWithTab } from "@codemirror/commands";
import { type ChangeSpec, Compartment, EditorState, type Text } from "@codemirror/state";
import { EditorView, type KeyBinding, keymap, placeholder } from "@codemirror/view";
import { useLayoutEffect, useRef } from "react";
import { continueList, typedAgain } from "../../../shared/notes/edits";
import { noteLines } from "../../../shared/notes/lines";
import { usePlace } from "../../ui/keyboard";
import { drawing, type LineActions } from "./drawing";
import "./editor.css";

interface NotesEditorProps {
  /** The note's. */
  id: string;
  value: string;
  onChange(text: string): void;
  /** What can be done with a line, from 0. */
  actions: LineActions;
}

function hint(): HTMLElement {
  const [start, rest] = [document.createElement("b"), document.createElement("span")];
  start.textContent = "Start typing…";
  rest.textContent = "Markdown works. Start a line with - [ ] for a checklist, then point at it to make a task.";
  const all = document.createElement("span");
  all.className = "note-hint";
  all.append(start, rest);
  return all;
}

/** What makes one text of the other, line by line or in one place: the cursor stays among its words. */
function changesTo(doc: Text, value: string): ChangeSpec {
  const lines = value.split("\n");
  // With lines added or removed, one stretch is replaced: what is left between the common
  // beginning and the common end.
  if (lines.length !== doc.lines) {
    const text = doc.toString();
    const most = Math.min(text.length, value.length);
    let from = 0;
    while (from < most && text[from] === value[from]) from++;
    let same = 0;
    // The end may not reach into the beginning already counted. From "a\na" to "a\na\na", `from`
    // is 3 and so is `most`, so `same` stays 0 and "\na" goes in at 3.
    while (same < most - from && text.at(-1 - same) === value.at(-1 - same)) same++;
    return { from, to: text.length - same, insert: value.slice(from, value.length - same) };
  }
  return lines.flatMap((insert, at) => {
    const { from, to, text } = doc.line(at + 1);
    if (text === insert) return [];
    // If the old line is still whole within the new one, only what surrounds it is inserted. "- a"
    // becoming "  - a" gets two blanks in front and nothing behind, so a cursor in "a" stays
    // there.
    const kept = insert.indexOf(text);
    if (kept < 0) return { from, to, insert };
    // It was moved in, or marked.
    return [
      { from, insert: insert.slice(0, kept) },
      { from: to, insert: insert.slice(kept + text.length) },
    ];
  });
}

/** Writes a note, whose Markdown is drawn as it reads. Another note gets an editor of its own. */
export function NotesEditor(props: NotesEditorProps) {
  const { id, value } = props;
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  const past = useRef(new Compartment());
  // The editor's handlers are made once and would keep the first render's props; they read this
  // instead.
  const latest = useRef(props);
  latest.current = props;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the editor is made once; another text is told to it below
  useLayoutEffect(() => {
    const actions: LineActions = {
      task: (line) => latest.current.actions.task(line),
      subtask: (line) => latest.current.actions.subtask(line),
      ask: (line) => latest.current.actions.ask(line),
    };
    /** On an item with words the key is ours. */
    const onLine = (act: (line: number) => void) => (view: EditorView) => {
      const { doc, selection } = view.state;
      // The line is parsed by itself, so the item is the first entry. Returning false leaves the
      // key to the bindings after this one.
      const line = doc.lineAt(selection.main.head);
      const [item] = noteLines(line.text);
      if (item?.kind !== "item" || !item.title) return false;
      // The editor counts lines from 1, the actions from 0.
      act(line.number - 1);
      return true;
    };
    const onEnter = (view: EditorView) => {
      const { doc, selection } = view.state;
      // With text selected, or where `continueList` has no edit to give, Enter does what it does
      // by default.
      const edit = selection.main.empty && continueList(doc.toString(), selection.main.head);
      if (!edit) return false;
      view.dispatch({
        changes: edit,
        selection: { anchor: edit.cursor },
        userEvent: "input",
        scrollIntoView: true,
      });
      return true;
    };
    // Looks at a single blank typed with nothing selected. If `typedAgain` gives a text to keep,
    // the line is cut back to that length up to the cursor, and the blank itself is not put in.
    const onSpace = (view: EditorView, from: number, to: number, typed: string) => {
      const line = view.state.doc.lineAt(from);
      const kept = typed === " " && from === to ? typedAgain(line.text.slice(0, from - line.from)) : undefined;
      if (kept === undefined) return false;
      view.dispatch({ changes: { from: line.from + kept.length, to }, userEvent: "input.type" });
      return true;
    };
    // These stand before the default keys in the keymap, as the first binding that returns true
    // wins; behind them, Enter would already be taken.
    const keys: KeyBinding[] = [
      { key: "Mod-Enter", run: onLine(actions.task) },
      { key: "Shift-Mod-Enter", run: onLine(actions.subtask) },
      { key: "Alt-Mod-Enter", run: onLine(actions.ask) },
      { key: "Enter", run: onEnter },
    ];
    const view = new EditorView({
      parent: place.current!,
      state: EditorState.create({
        doc: value,
        // Where the person goes on.
        selection: { anchor: value.length },
        extensions: [
          keymap.of([...keys, ...defaultKeymap, ...historyKeymap, indentWithTab]),
          past.current.of(history()),
          EditorView.inputHandler.of(onSpace),
          EditorView.lineWrapping,
          placeholder(hint),
          EditorView.contentAttributes.of({ "aria-label": "Note", spellcheck: "true" }),
          drawing(actions),
          EditorView.updateListener.of(({ docChanged, state }) => {
            // This also runs when the effect below puts in a `value` from outside, not just for
            // typing.
            if (docChanged) latest.current.onChange(state.doc.toString());
          }),
        ],
      }),
    });
    editor.current = view;
    return () => view.destroy();
  }, []);

  useLayoutEffect(() => {
    const view = editor.current!;
    const { doc } = view.state;
    // Typing comes back as the `value` the editor already holds. Without this return, each letter
    // would empty the undo history.
    if (doc.toString() === value) return;
    // Undone with the typing, a task's mark would be gone, and its line made into a second one: undo begins anew here.
    view.dispatch({ changes: changesTo(doc, value), effects: past.current.reconfigure([]) });
    // CodeMirror keeps the history's state for as long as the extension is configured. It has to
    // be out for one whole dispatch before a new one starts empty.
    view.dispatch({ effects: past.current.reconfigure(history()) });
  }, [value]);

  usePlace(true, {
    name: id,
    picked: true,
    isReady: true,
    // Given as functions, since both refs are still empty during the first render.
    view: () => place.current,
    field: () => editor.current,
    write: (text) => editor.current!.dispatch(editor.current!.state.replaceSelection(text), { scrollIntoView: true }),
  });

  return <div ref={place} className="tall notes-editor" />;
}
