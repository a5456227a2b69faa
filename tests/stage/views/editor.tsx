/*
 * Puts the text editor on the stage as a plain editor, as an inline diff and as an editor whose
 * selection can be asked about. Editor owns the element and disposes of what was made in it, while
 * edit and diff decide what gets made. In the ask scene, takeContext plays the message box: it
 * keeps the chips that arrive as window events and announces the whole list again.
 */
import { useCallback, useEffect, useRef } from "react";
import { ContextTray } from "../../../src/renderer/code/ask/ContextTray";
import { useAskSelection } from "../../../src/renderer/code/ask/useAskSelection";
import { loadWidget } from "../../../src/renderer/text/editor/load";
import { editorOptions, foldOptions } from "../../../src/renderer/text/editor/options";
import { codeContext, lineSpan } from "../../../src/renderer/text/sentCode";
import { CONTEXT_ASK, CONTEXT_CHANGED, CONTEXT_EVENT, type ContextChip } from "../../../src/renderer/ui/context";
import { baseName } from "../../../src/shared/paths";
import type { Scene } from "../stage";

const before = `import { round } from "./money";

export function total(lines: Line[], tax: number): number {
  const net = lines.map((line) => round(line.price * line.off));
  return sum(net) + round(sum(net) * tax);
}
`;
const after = before
  .replace("round(line.price * line.off)", "line.price * line.off")
  .replace("sum(net) + round(sum(net) * tax)", "round(sum(net) * (1 + tax))");

type Widget = Awaited<ReturnType<typeof loadWidget>>;

function Editor({ make }: { make(widget: Widget, element: HTMLElement): { dispose(): void } }) {
  const box = useRef<HTMLDivElement>(null);
  // The effect follows the identity of make, so a caller must pass a stable function; one made
  // anew on each render would dispose of the editor and build another.
  useEffect(() => {
    let made: { dispose(): void } | undefined;
    void loadWidget().then((widget) => {
      made = make(widget, box.current!);
    });
    return () => made?.dispose();
  }, [make]);
  return <div ref={box} style={{ height: 320, margin: 24 }} />;
}

const edit = ({ monaco, languageFor }: Widget, element: HTMLElement) =>
  monaco.editor.create(element, { ...editorOptions, value: before, language: languageFor("src/cart/total.ts") });

const diff = ({ monaco, languageFor }: Widget, element: HTMLElement) => {
  const made = monaco.editor.createDiffEditor(element, {
    ...editorOptions,
    ...foldOptions({ fold: true, context: 3 }),
    renderSideBySide: false,
    renderOverviewRuler: false,
    readOnly: true,
  });
  const model = (text: string) => monaco.editor.createModel(text, languageFor("total.ts"));
  made.setModel({ original: model(before), modified: model(after) });
  return made;
};

const path = "src/cart/total.ts";

/** An editor whose selection can be asked about, and a message box that takes what it is given. */
function Asking() {
  const host = useRef<HTMLDivElement>(null);
  const { attach, view } = useAskSelection({
    agentId: "ann",
    agentName: "ann",
    host,
    describe(from, { startLineNumber, endLineNumber, ...selection }) {
      // The range is put together again from the two lines taken out above and the columns left in
      // selection, so the code is cut at the exact columns while the label names whole lines.
      const code = from.getModel()!.getValueInRange({ startLineNumber, endLineNumber, ...selection });
      const lines = { path, from: startLineNumber, to: endLineNumber };
      const label = `${baseName(path)}:${lineSpan(startLineNumber, endLineNumber)}`;
      return { text: codeContext({ ...lines, code }), label, jump: lines };
    },
  });
  const make = useCallback(
    (widget: Widget, element: HTMLElement) => {
      const made = edit(widget, element);
      attach(made);
      made.setSelection({ startLineNumber: 4, startColumn: 1, endLineNumber: 5, endColumn: 20 });
      made.focus();
      return made;
    },
    [attach],
  );
  return (
    <div ref={host} style={{ position: "relative" }}>
      <Editor make={make} />
      {view}
      <ContextTray agentId="ann" onJump={() => {}} onOpenChat={() => {}} />
    </div>
  );
}

function takeContext() {
  const chips: ContextChip[] = [];
  // Sends the full list each time, not just the newest chip. The index serves as id unless the
  // chip brings its own, as the chip is spread last.
  const tell = () =>
    window.dispatchEvent(
      new CustomEvent(CONTEXT_CHANGED, {
        detail: { agentId: "ann", chips: chips.map((chip, i) => ({ id: `${i}`, ...chip })) },
      }),
    );
  window.addEventListener(CONTEXT_ASK, tell);
  window.addEventListener(CONTEXT_EVENT, (event) => {
    chips.push((event as CustomEvent<ContextChip>).detail);
    tell();
  });
}

export const scenes: Record<string, Scene> = {
  both: {
    view: () => (
      <>
        <Editor make={edit} />
        <Editor make={diff} />
      </>
    ),
  },
  ask: {
    view() {
      // Runs before Asking is rendered, so the listeners are there when its parts mount.
      takeContext();
      return <Asking />;
    },
  },
};
