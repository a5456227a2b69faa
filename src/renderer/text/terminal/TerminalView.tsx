import { type DragEvent, type MouseEvent, useCallback, useEffect, useRef, useState } from "react";
import { attachSelection, onAddSelection } from "../../ui/context";
import { mentionInTerminal } from "../../ui/handOver";
import { OutlineIcon } from "../../ui/Icons";
import { focusOn, usePlace } from "../../ui/keyboard";
import { quotedPaths } from "../../ui/paths";
import { qm } from "../../ui/qm";
import { keysOf } from "../../ui/shortcuts";
import { FindBox } from "./FindBox";
import { isShell } from "./shells";
import { fontReady } from "./theme";
import { openWidget, type Widget } from "./widget";
import "./terminal.css";

/** The agent that a terminal's selected text can be sent to. */
export interface SelectionTarget {
  agentId: string;
  /** Text was attached to the agent's message. */
  onAttached(): void;
}

interface TerminalViewProps {
  /** An agent's id for its own terminal, else a shell's. */
  ptyId: string;
  /** A hidden view stays in the page and never sends a size. */
  visible: boolean;
  /** Coming into sight it takes the keyboard, if nobody types. */
  picked: boolean;
  ask?: SelectionTarget;
  /** Its program was started just now, for this view. */
  fresh?: boolean;
}

/** Where the button hangs that attaches the selection, in the view. */
interface Spot {
  left: number;
  top: number;
}

const SETTLE_MS = 250;
const BUTTON = { width: 190, height: 28, gap: 8 };

/** The selected words without the blanks that fill a terminal's lines. */
const selectedWords = ({ term }: Widget) =>
  term
    .getSelection()
    .replace(/[ \t]+$/gm, "")
    .trim();

function spotFor({ term }: Widget, host: HTMLElement): Spot | undefined {
  const range = term.getSelectionPosition();
  const screen = host.querySelector(".xterm-screen")?.getBoundingClientRect();
  if (!range || !screen) return undefined;
  const box = host.getBoundingClientRect();
  const row = screen.height / term.rows;
  const top = term.buffer.active.viewportY;
  const y = screen.top - box.top;
  const above = y + (range.start.y - top) * row - BUTTON.height - 2;
  const below = y + (range.end.y - top + 1) * row + BUTTON.gap;
  const left = screen.left - box.left + (range.start.x * screen.width) / term.cols;
  return {
    left: Math.max(BUTTON.gap, Math.min(box.width - BUTTON.width, left)),
    top: above >= 0 ? above : Math.min(below, box.height - BUTTON.height - BUTTON.gap),
  };
}

/** One of the app's terminals: an agent's, or a shell of the person's. */
export function TerminalView({ ptyId, visible, picked, ask, fresh }: TerminalViewProps) {
  const host = useRef<HTMLDivElement>(null);
  const [widget, setWidget] = useState<Widget>();
  const [away, setAway] = useState(false);
  const [finding, setFinding] = useState(0);
  const [spot, setSpot] = useState<Spot>();
  const target = useRef(ask);
  target.current = ask;

  // A terminal nobody has looked at costs nothing: its widget is made when it first shows, and then stays.
  const [seen, setSeen] = useState(visible);
  if (visible && !seen) setSeen(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `fresh` tells of the moment the widget is made
  useEffect(() => {
    if (!seen) return;
    let made: Widget | undefined;
    let gone = false;
    void fontReady().then(() => {
      if (gone) return;
      made = openWidget(host.current!, {
        ptyId,
        fresh,
        agent: () => target.current?.agentId,
        onFind: () => setFinding((count) => count + 1),
        onChange() {
          const { viewportY, baseY } = made!.term.buffer.active;
          setAway(viewportY < baseY);
        },
      });
      made.term.onSelectionChange(() => {
        if (!made!.term.hasSelection()) setSpot(undefined);
      });
      setWidget(made);
    });
    return () => {
      gone = true;
      made?.dispose();
      setWidget(undefined);
      setFinding(0);
      setSpot(undefined);
      setAway(false);
    };
  }, [ptyId, seen]);

  usePlace(visible, {
    name: ptyId,
    picked,
    isReady: widget !== undefined,
    view: () => host.current,
    field: () => widget!.term,
    write(text) {
      // In an agent's terminal a key could answer what nobody has read yet.
      if (isShell(ptyId)) widget!.term.input(text.replaceAll("\n", "\r"));
      else widget!.paste(text);
    },
  });
  useEffect(() => {
    if (!widget || !visible) return;
    const frame = requestAnimationFrame(() => widget.sync());
    // What opened the view may still be moving.
    const settled = setTimeout(() => widget.sync(), SETTLE_MS);
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(settled);
    };
  }, [widget, visible]);

  useEffect(() => {
    if (!widget || !visible) return;
    widget.show();
    return () => widget.hide();
  }, [widget, visible]);

  const attach = useCallback((): boolean => {
    const words = widget && selectedWords(widget);
    if (!words || !target.current) return false;
    attachSelection(target.current.agentId, "the terminal", words, "terminal, selection");
    widget.term.clearSelection();
    target.current.onAttached();
    return true;
  }, [widget]);

  useEffect(() => (visible ? onAddSelection(attach) : undefined), [visible, attach]);

  const onMouseUp = () => {
    requestAnimationFrame(() => {
      if (widget) setSpot(target.current && selectedWords(widget) ? spotFor(widget, host.current!) : undefined);
    });
  };

  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault();
    qm.terminalMenu(widget?.term.getSelection() ?? "").then(
      (text) => text && widget?.paste(text),
      () => {},
    );
  };

  const onDrop = async (event: DragEvent) => {
    event.preventDefault();
    focusOn(widget?.term);
    const files = [...event.dataTransfer.files];
    if (isShell(ptyId)) {
      const paths = await Promise.all(files.map((file) => qm.pathOf(file)));
      const text = quotedPaths(paths, /win/i.test(navigator.platform));
      if (text) qm.ptyWrite(ptyId, text);
    } else await mentionInTerminal(ptyId, files);
  };

  return (
    <div className="terminal-view" hidden={!visible}>
      <div
        ref={host}
        className="terminal-host"
        onMouseUp={onMouseUp}
        onContextMenu={onContextMenu}
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => void onDrop(event)}
      />
      {widget && finding > 0 && <FindBox term={widget.term} asked={finding} onClose={() => setFinding(0)} />}
      {away && (
        <button
          type="button"
          className="btn latest"
          aria-label="Scroll to the latest output"
          title="Scroll to the latest output"
          onClick={() => {
            widget?.term.scrollToBottom();
            focusOn(widget?.term);
          }}
        >
          <OutlineIcon name="chevron" size={14} />
        </button>
      )}
      {spot && (
        <button
          type="button"
          className="btn small add-selection"
          style={spot}
          title={`Add the selection to your message (${keysOf("add-selection")})`}
          onMouseDown={(event) => event.preventDefault()}
          onClick={attach}
        >
          Add selection to message
        </button>
      )}
    </div>
  );
}
