import { insertNewline, standardKeymap } from "@codemirror/commands";
import { Annotation, Compartment, EditorState, Prec, type Range } from "@codemirror/state";
import {
  Decoration,
  type DecorationSet,
  EditorView,
  keymap,
  placeholder as placeholderText,
  ViewPlugin,
  type ViewUpdate,
  WidgetType,
} from "@codemirror/view";
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { highlight } from "../message/highlight";
import { liveMarks, type MarkKind } from "./liveMarks";
import type { EditKind } from "./undo";
import "./editor.css";

/** Marks a change that came from the box: it isn't told back. */
const Remote = Annotation.define<true>();
/** The pointer has rested: what it selected is drawn. */
const Rested = Annotation.define<true>();

class Bullet extends WidgetType {
  override toDOM() {
    const mark = document.createElement("span");
    mark.className = "lm-bullet";
    mark.textContent = "•";
    return mark;
  }
  override eq() {
    return true;
  }
}

const LINE: ReadonlySet<MarkKind> = new Set(["h1", "h2", "h3", "quote", "codeline", "fence", "hide-line"]);
const bullet = Decoration.replace({ widget: new Bullet() });
const hidden = Decoration.replace({});

/** Everything to draw over the text, and apart what the caret passes over as one. */
function decorate({ doc, selection }: EditorState): { all: DecorationSet; atomic: DecorationSet } {
  const text = doc.toString();
  const all: Range<Decoration>[] = [];
  const atomic: Range<Decoration>[] = [];
  let at = 0;
  for (const piece of highlight(text)) {
    const from = at;
    at += piece.text.length;
    if (piece.kind !== "plain") all.push(Decoration.mark({ class: `tok-${piece.kind}` }).range(from, at));
  }
  // A shell command runs as it stands.
  const marks = text.startsWith("!") ? [] : liveMarks(text, selection.main);
  for (const { from, to, kind } of marks) {
    if (LINE.has(kind)) all.push(Decoration.line({ class: `lm-${kind}` }).range(from));
    else if (kind === "hide" || kind === "bullet") atomic.push((kind === "hide" ? hidden : bullet).range(from, to));
    else all.push(Decoration.mark({ class: `lm-${kind}` }).range(from, to));
  }
  return { all: Decoration.set([...all, ...atomic], true), atomic: Decoration.set(atomic, true) };
}

/** How long after a press its line shows its markers: a second press or a drag must find the words where they stood. */
const PRESS_MS = 350;

const drawn = ViewPlugin.fromClass(
  class {
    marks: ReturnType<typeof decorate>;
    private later: ReturnType<typeof setTimeout> | undefined;
    constructor(private readonly view: EditorView) {
      this.marks = decorate(view.state);
    }
    update({ docChanged, selectionSet, state, transactions }: ViewUpdate) {
      const pointed = transactions.some((one) => one.isUserEvent("select.pointer"));
      if (docChanged || (selectionSet && !pointed) || transactions.some((one) => one.annotation(Rested))) {
        clearTimeout(this.later);
        this.marks = decorate(state);
      }
    }
    press() {
      clearTimeout(this.later);
      window.addEventListener("mouseup", this.release, { once: true });
    }
    private readonly release = () => {
      this.later = setTimeout(() => this.view.dispatch({ annotations: Rested.of(true) }), PRESS_MS);
    };
    destroy() {
      clearTimeout(this.later);
      window.removeEventListener("mouseup", this.release);
    }
  },
  {
    decorations: (plugin) => plugin.marks.all,
    provide: (plugin) => EditorView.atomicRanges.of((view) => view.plugin(plugin)?.marks.atomic ?? Decoration.none),
    eventHandlers: {
      mousedown() {
        this.press();
      },
    },
  },
);

export interface EditorHandle {
  /** Where it stands. */
  place(): Element | null;
  /** The selection's two ends. */
  selection(): { from: number; to: number };
  /** Replaces the selection. */
  insertText(text: string, how: "type" | "paste"): void;
}

interface MessageEditorProps {
  ref: Ref<EditorHandle>;
  value: string;
  /** Where the caret goes when `value` brings another text. */
  caret: number;
  placeholder: string;
  label: string;
  /** What the hint over it says. */
  hint: string;
  onChange(text: string, how: EditKind, caret: number): void;
  onSelect(caret: number): void;
  onPaste(event: ClipboardEvent): void;
  /** A key whose default it prevents is not the editor's any more. */
  onKeyDown(event: KeyboardEvent): void;
  /** The system's own undo and redo, from its menu. */
  onUndo(redo: boolean): void;
}

export function MessageEditor(props: MessageEditorProps) {
  const { value, caret, placeholder, label, hint } = props;
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  const words = useRef(new Compartment());
  const latest = useRef(props);
  latest.current = props;

  const wording = () => [
    placeholderText(placeholder),
    EditorView.contentAttributes.of({ "aria-label": label, title: hint, spellcheck: "true" }),
  ];

  // biome-ignore lint/correctness/useExhaustiveDependencies: the editor is made once; what changes is told to it below
  useLayoutEffect(() => {
    const taken = (event: Event) => event.defaultPrevented;
    const view = new EditorView({
      parent: place.current!,
      state: EditorState.create({
        doc: value,
        selection: { anchor: Math.min(caret, value.length) },
        extensions: [
          Prec.highest(
            EditorView.domEventHandlers({
              keydown: (event) => {
                latest.current.onKeyDown(event);
                return taken(event);
              },
              paste: (event) => {
                latest.current.onPaste(event);
                return taken(event);
              },
              // The box around the editor takes files.
              drop: (event) => Boolean(event.dataTransfer?.files.length),
              beforeinput: (event) => {
                const redo = event.inputType === "historyRedo";
                if (!redo && event.inputType !== "historyUndo") return false;
                event.preventDefault();
                latest.current.onUndo(redo);
                return true;
              },
            }),
          ),
          keymap.of([{ key: "Enter", run: insertNewline, shift: insertNewline }, ...standardKeymap]),
          EditorView.lineWrapping,
          drawn,
          words.current.of(wording()),
          EditorView.updateListener.of((update) => {
            const { state, transactions, docChanged, selectionSet } = update;
            const head = state.selection.main.from;
            if (docChanged) {
              const text = state.doc.toString();
              update.view.contentDOM.dataset.text = text;
              if (transactions.some((one) => one.annotation(Remote))) return;
              const isOne = (...events: string[]) =>
                transactions.some((one) => events.some((event) => one.isUserEvent(event)));
              const isPaste = isOne("input.paste", "input.drop", "move.drop");
              latest.current.onChange(text, isPaste ? "paste" : isOne("delete.cut") ? "edit" : "type", head);
            } else if (selectionSet) latest.current.onSelect(head);
          }),
        ],
      }),
    });
    view.contentDOM.dataset.text = value;
    editor.current = view;
    return () => view.destroy();
  }, []);

  // After every drawing: a text that was typed and sent at once leaves the same value behind.
  useLayoutEffect(() => {
    const view = editor.current!;
    const { doc } = view.state;
    if (doc.toString() === value) return;
    view.dispatch({
      changes: { from: 0, to: doc.length, insert: value },
      selection: { anchor: Math.min(caret, value.length) },
      annotations: Remote.of(true),
      scrollIntoView: true,
    });
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: these are its words
  useEffect(() => {
    editor.current!.dispatch({ effects: words.current.reconfigure(wording()) });
  }, [placeholder, label, hint]);

  useImperativeHandle(
    props.ref,
    () => ({
      place: () => place.current,
      selection: () => {
        const { from = 0, to = 0 } = editor.current?.state.selection.main ?? {};
        return { from, to };
      },
      insertText(text, how) {
        const view = editor.current!;
        view.dispatch(view.state.replaceSelection(text), { userEvent: `input.${how}`, scrollIntoView: true });
      },
    }),
    [],
  );

  return <div ref={place} className="composer-editor" />;
}
