// Draws the marks of the lines in sight over the editor's text.
import { type Extension, type Range, RangeSet } from "@codemirror/state";
import { Decoration, type DecorationSet, EditorView, ViewPlugin, type ViewUpdate, WidgetType } from "@codemirror/view";
import { hint } from "../../ui/shortcuts";
import { type LineButton, type Mark, marksOf, type Span } from "./lineMarks";

/**
 * Lines are counted from 0 here, as in the parsed note.
 */
export type LineActions = Record<LineButton, (line: number) => void>;

const BUTTONS: Record<LineButton, { text: string; name: string; shortcut: string }> = {
  task: { text: "Task", name: "Make a task", shortcut: "note-task" },
  subtask: { text: "Sub", name: "Make a subtask", shortcut: "note-subtask" },
  ask: { text: "Ask", name: "Ask an agent", shortcut: "note-ask" },
};

/** Acts as the mouse goes down, which then moves neither the cursor nor the focus. */
function button(className: string, name: string, text: string, press: () => void): HTMLButtonElement {
  const element = document.createElement("button");
  element.type = "button";
  element.tabIndex = -1;
  element.className = className;
  element.ariaLabel = name;
  element.textContent = text;
  element.addEventListener("mousedown", (event) => {
    event.preventDefault();
    press();
  });
  return element;
}

class Box extends WidgetType {
  constructor(private readonly done: boolean) {
    super();
  }
  /**
   * When this is true CodeMirror keeps the element it has, along with its press handler. That is
   * why the handler looks up its place at the press and stores none.
   */
  override eq(other: Box) {
    return other.done === this.done;
  }
  override toDOM(view: EditorView) {
    const box = button("note-box", this.done ? "Done" : "Not done", this.done ? "✓" : "", () => {
      const line = view.state.doc.lineAt(view.posAtDOM(box));
      // Before an item's box stand only blanks and the bullet, so the first "[" is the box's. In
      // "- [ ] a" beginning at 10, `from` is 12 and the three characters up to 15 are replaced.
      const from = line.from + line.text.indexOf("[");
      view.dispatch({ changes: { from, to: from + 3, insert: this.done ? "[ ]" : "[x]" }, userEvent: "input" });
    });
    box.role = "checkbox";
    box.ariaChecked = String(this.done);
    return box;
  }
}

class Sign extends WidgetType {
  constructor(
    private readonly tag: "hr" | "span",
    private readonly text: string,
  ) {
    super();
  }
  /**
   * The tag is enough while each tag has one text. A second sign in a "span" would need its text
   * compared as well, or the old one would stay on the page.
   */
  override eq(other: Sign) {
    return other.tag === this.tag;
  }
  override toDOM() {
    const sign = document.createElement(this.tag);
    sign.className = this.tag === "hr" ? "note-rule" : "note-dot";
    sign.textContent = this.text;
    return sign;
  }
}

class Handle extends WidgetType {
  constructor(
    private readonly offers: readonly LineButton[],
    private readonly actions: LineActions,
  ) {
    super();
  }
  /**
   * The actions are not compared: an element that is kept goes on with those it was made with. So
   * they must stay valid for the editor's whole life.
   */
  override eq(other: Handle) {
    return other.offers.join() === this.offers.join();
  }
  override toDOM(view: EditorView) {
    const all = document.createElement("span");
    all.className = "note-buttons";
    for (const kind of this.offers) {
      const { text, name, shortcut } = BUTTONS[kind];
      // Lines above may have come or gone since the button was drawn, so its line is looked up at
      // the press.
      const one = button("", name, text, () =>
        this.actions[kind](view.state.doc.lineAt(view.posAtDOM(all)).number - 1),
      );
      one.title = hint(shortcut);
      all.append(one);
    }
    return all;
  }
}

const hidden = Decoration.replace({});
const dot = Decoration.replace({ widget: new Sign("span", "•") });
const rule = Decoration.replace({ widget: new Sign("hr", "") });

/**
 * Turns one mark into what CodeMirror draws. A line's look is tied to the line's beginning, the
 * buttons to its end, and the others cover their span.
 */
function decorationOf(mark: Mark, actions: LineActions): Range<Decoration> {
  const { from, to } = mark;
  switch (mark.kind) {
    case "line": {
      // The name can hold gaps where a state is absent: "item  linked" gives the classes
      // "note-item" and "note-linked".
      const names = mark.name.trim().split(/\s+/);
      // The first line begins with the item's blanks, each a good quarter of an em: what wraps stands as far in.
      const blanks = `${(mark.indent ?? 0) * 0.28}em`;
      // With four blanks the padding is 22px + 1.12em and the first line is pulled back by 20px +
      // 1.12em. The em parts cancel out there, while wrapped lines keep the whole padding.
      const style =
        mark.indent === undefined
          ? undefined
          : `padding-left: calc(${mark.indent * 5 + 2}px + ${blanks}); text-indent: calc(-20px - ${blanks})`;
      const look = { class: names.map((name) => `note-${name}`).join(" "), ...(style && { attributes: { style } }) };
      return Decoration.line(look).range(from);
    }
    case "style": {
      const { name, title } = mark;
      return Decoration.mark({ class: `note-${name}`, ...(title && { attributes: { title } }) }).range(from, to);
    }
    case "hide":
      return hidden.range(from, to);
    case "rule":
      return rule.range(from, to);
    case "dot":
      return dot.range(from, to);
    case "box":
      return Decoration.replace({ widget: new Box(mark.done) }).range(from, to);
    case "buttons":
      // Side 1 puts the buttons behind a cursor that stands at the line's end.
      return Decoration.widget({ widget: new Handle(mark.offers, actions), side: 1 }).range(from);
  }
}

/**
 * The kinds that stand in place of text. They are made atomic too, so the cursor steps over them
 * as one piece and never lands inside.
 */
const isReplaced = ({ kind }: Mark) => kind !== "line" && kind !== "style" && kind !== "buttons";

function build(view: EditorView, actions: LineActions): { all: DecorationSet; atomic: DecorationSet } {
  const { doc, selection } = view.state;
  // Both ends count: a span from 5 to 10 is touched by a cursor at 5 and at 10. Without the focus
  // nothing is touched, and the note is drawn as it reads.
  const touches = ({ from, to }: Span) =>
    view.hasFocus && selection.ranges.some((range) => range.from <= to && range.to >= from);
  const all: Range<Decoration>[] = [];
  const atomic: Range<Decoration>[] = [];
  for (const { from, to } of view.visibleRanges) {
    for (let at = from; at <= to; ) {
      const line = doc.lineAt(at);
      for (const mark of marksOf(line.text, line.from, touches)) {
        const drawn = decorationOf(mark, actions);
        all.push(drawn);
        if (isReplaced(mark)) atomic.push(drawn);
      }
      // Goes past the line break to the next line's beginning. An empty line still moves on by
      // one, so the loop ends.
      at = line.to + 1;
    }
  }
  // Marks come form by form, not by place, and a set has to be in order; `true` has them sorted.
  return { all: Decoration.set(all, true), atomic: Decoration.set(atomic, true) };
}

export function drawing(actions: LineActions): Extension {
  return ViewPlugin.fromClass(
    class {
      drawn: ReturnType<typeof build>;
      constructor(view: EditorView) {
        this.drawn = build(view, actions);
      }
      update({ view, docChanged, viewportChanged, selectionSet, focusChanged }: ViewUpdate) {
        // Cursor and focus matter as much as the text, since they decide which signs show.
        if (docChanged || viewportChanged || selectionSet || focusChanged) this.drawn = build(view, actions);
      }
    },
    {
      decorations: (plugin) => plugin.drawn.all,
      // The plugin may not be there when this is asked; then nothing is atomic.
      provide: (plugin) => EditorView.atomicRanges.of((view) => view.plugin(plugin)?.drawn.atomic ?? RangeSet.empty),
    },
  );
}
