// Asking the agent about selected code: the lines go into its message box and wait there for the question.
import type { editor, IDisposable, IRange } from "monaco-editor/editor/editor.api";
import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { loadWidget } from "../../text/editor/load";
import { Keys } from "../../ui/Controls";
import { offerContext } from "../../ui/context";
import { OutlineIcon } from "../../ui/Icons";
import { focusOn } from "../../ui/keyboard";
import { keysOf, showKey } from "../../ui/shortcuts";
import "./ask.css";

/** The way back from a message to the lines. */
export interface CodeJump {
  path: string;
  from: number;
  to: number;
}

export interface CodeAsk {
  /** Goes into the message: what `codeContext` writes. */
  text: string;
  /** The file's name and the lines. */
  label: string;
  jump: CodeJump;
}

interface AskSelectionOptions {
  agentId: string;
  agentName: string;
  /** The bubble stands in it; it needs a position of its own. */
  host: RefObject<HTMLElement | null>;
  /** What a selection is called; undefined when no file is shown. */
  describe(from: editor.ICodeEditor, selection: IRange): CodeAsk | undefined;
}

interface Bubble {
  x: number;
  y: number;
  under: boolean;
}

const EDGE = 8;
const WIDTH = 150;
const ABOVE = 40;
const TOLD_MS = 2600;

/** Where the bubble goes: over the selection's first line, or under its last where there is no room. */
function place(from: editor.ICodeEditor, host: HTMLElement): Bubble | undefined {
  const selection = from.getSelection();
  const element = from.getDomNode();
  if (!selection || !element || !from.getModel()?.getValueInRange(selection).trim()) return undefined;
  const [start, end] = [selection.getStartPosition(), selection.getEndPosition()].map((position) => {
    const at = from.getScrolledVisiblePosition(position);
    return at && at.top > -at.height && at.top < element.clientHeight ? at : undefined;
  });
  if (!start || !end) return undefined;

  const [inner, outer] = [element.getBoundingClientRect(), host.getBoundingClientRect()];
  const down = inner.top - outer.top;
  const x = Math.max(EDGE, Math.min(inner.left - outer.left + start.left, host.clientWidth - WIDTH));
  const y = down + start.top - ABOVE;
  return y < 4 ? { x, y: down + end.top + end.height + EDGE, under: true } : { x, y, under: false };
}

/** Gives `attach`, which wires up an editor and returns what undoes that, and the view to draw beside it. */
export function useAskSelection(options: AskSelectionOptions): {
  attach(to: editor.ICodeEditor): IDisposable;
  view: ReactNode;
} {
  const [bubble, setBubble] = useState<Bubble>();
  const [told, setTold] = useState<{ label: string; taken: boolean }>();
  const acting = useRef<editor.ICodeEditor>(undefined);
  // Editors live longer than one drawing: they always ask the view as it is now.
  const latest = useRef(options);
  latest.current = options;

  useEffect(() => {
    if (!told) return;
    const timer = setTimeout(() => setTold(undefined), TOLD_MS);
    return () => clearTimeout(timer);
  }, [told]);

  const add = () => {
    const from = acting.current;
    const selection = from?.getSelection();
    if (!from || !selection || selection.isEmpty()) return;
    const { agentId, describe } = latest.current;
    const ask = describe(from, selection);
    if (!ask) return;
    const taken = offerContext({ agentId, ...ask, source: "Code", file: null });
    setBubble(undefined);
    setTold({ label: ask.label, taken });
    focusOn(from);
  };
  const latestAdd = useRef(add);
  latestAdd.current = add;

  const [attach] = useState(() => (to: editor.ICodeEditor): IDisposable => {
    const hide = () => setBubble(undefined);
    const wires = [
      to.onDidChangeCursorSelection(() => {
        const host = latest.current.host.current;
        const next = host ? place(to, host) : undefined;
        if (next) acting.current = to;
        setBubble(next);
      }),
      // It also tells when only the size of what can be scrolled has changed, as once the font is there.
      to.onDidScrollChange(({ scrollTopChanged, scrollLeftChanged }) => {
        if (scrollTopChanged || scrollLeftChanged) hide();
      }),
      to.onDidChangeModel(hide),
    ];
    let gone = false;
    void loadWidget().then(({ monaco: { KeyCode, KeyMod } }) => {
      if (gone) return;
      const key = KeyMod.CtrlCmd | KeyCode.KeyL;
      wires.push(
        (to as editor.IStandaloneCodeEditor).addAction({
          id: "qm.ask",
          label: "Add selection to message",
          keybindings: [key, key | KeyMod.Shift],
          run() {
            acting.current = to;
            latestAdd.current();
          },
        }),
      );
    });
    return {
      dispose() {
        gone = true;
        for (const wire of wires) wire.dispose();
        if (acting.current === to) acting.current = undefined;
        hide();
      },
    };
  });

  const { agentName } = options;
  const view = (
    <>
      {bubble && (
        <button
          type="button"
          className={`lifts across ask-bubble ${bubble.under ? "under" : ""}`}
          style={{ left: bubble.x, top: bubble.y }}
          title={`Add the selected code to your message to ${agentName} (${showKey("Mod+L")}, or ${keysOf("add-selection")} as everywhere else)`}
          // The editor keeps its focus and its selection.
          onMouseDown={(event) => event.preventDefault()}
          onClick={add}
        >
          <OutlineIcon name="chat" size={14} />
          Ask {agentName}
          <Keys combo="Mod+L" />
        </button>
      )}
      <div className="ask-told" role="status">
        {told &&
          (told.taken
            ? `Added ${told.label} to your message to ${agentName}.`
            : `${agentName} has no message box that could take ${told.label}.`)}
      </div>
    </>
  );
  return { attach, view };
}
