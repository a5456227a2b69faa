/*
 * Draws the drawer of shells with its tabs, its question before closing and its resize grip, and
 * steers the keyboard between them. useShells holds the list and the active shell; clicks, keys
 * and RUN_EVENT become calls on it. Opening the drawer goes through a layout effect that turns to
 * the active shell or starts one, while a text to run goes through run, which marks the drawer as
 * open first so that the effect doesn't act too. Keys typed before a shell is known wait in a hold
 * that is later given the shell's id.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { typeable } from "../../shared/typed";
import { TerminalView } from "../text/terminal/lateTerminal";
import type { SelectionTarget } from "../text/terminal/TerminalView";
import { moveFocus } from "../ui/arrowKeys";
import { Button, SmallButton, SmallDangerButton, Wrong } from "../ui/Controls";
import { followPointer } from "../ui/Grip";
import { IconButton } from "../ui/Icons";
import * as keyboard from "../ui/keyboard";
import { onMiddleClick } from "../ui/middleClick";
import { qm } from "../ui/qm";
import { RUN_EVENT } from "../ui/runInTerminal";
import { keysOf } from "../ui/shortcuts";
import { listen } from "../ui/together";
import { dragHeight, dragWidth, keyWidth } from "./sizes";
import { useShells } from "./useShells";
import "./drawer.css";

export { sideWidth } from "./sizes";

interface TerminalDrawerProps {
  /**
   * Null while there is no project: no shell starts then, and texts to run are ignored.
   */
  folder: string | null;
  folderName: string;
  open: boolean;
  /**
   * Sizes the drawer only while side is false; sideW does so otherwise.
   */
  height: number;
  onHeight(height: number): void;
  /** It stands beside the chat instead of under the office. */
  side: boolean;
  sideW: number;
  onSideW(width: number): void;
  onHide(): void;
  onShow(): void;
  onCount(count: number): void;
  ask?: SelectionTarget;
}

type GripProps = Pick<TerminalDrawerProps, "height" | "onHeight" | "side" | "sideW" | "onSideW">;

function Grip({ height, onHeight, side, sideW, onSideW }: GripProps) {
  const onPointerDown = (event: PointerEvent<HTMLDivElement>) => {
    const startY = event.clientY;
    followPointer(event, (at) => {
      // The width follows from where the pointer is. The height is counted from the press, with
      // height and startY both of that moment, so moves don't add up: 200 pressed at 500 and now
      // at 450 gives 250.
      if (side) onSideW(dragWidth(at.clientX, innerWidth));
      else onHeight(dragHeight(height, startY, at.clientY));
    });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // A key press is passed on as a drag from step to 0, so ArrowUp turns 200 into 220, and
    // ArrowDown at the least height of 110 changes nothing.
    const step = { ArrowUp: 20, ArrowDown: -20 }[event.key];
    const width = side ? keyWidth(sideW, event.key, innerWidth) : null;
    if (width !== null) onSideW(width);
    else if (!side && step) onHeight(dragHeight(height, step, 0));
    else return;
    // Reached only by a key that resizes; others keep what they do by default.
    event.preventDefault();
  };
  return (
    <div
      className="term-grip"
      role="separator"
      aria-orientation={side ? "vertical" : "horizontal"}
      aria-label="Resize the terminal"
      aria-valuenow={side ? sideW : height}
      title="Drag to resize the terminals"
      tabIndex={0}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
    />
  );
}

/** The person's own shells in the project's folder. Hidden, they run on. */
export function TerminalDrawer(props: TerminalDrawerProps) {
  const { folder, folderName, open, height, side, sideW, onHide, onShow, onCount, ask } = props;
  const shells = useShells(folder);
  const { ids, active, loaded } = shells;
  /** A busy shell whose close waits for an answer. */
  const [asking, setAsking] = useState<string>();

  useEffect(() => onCount(ids.length), [ids.length, onCount]);

  const drawer = useRef<HTMLElement>(null);
  // The effect below subscribes once, so it reads the active shell through this ref instead of the
  // one from the first render.
  const latest = useRef(active);
  latest.current = active;
  // A shell that ends, or the button that closed it, leaves the keyboard to the next one.
  useEffect(() => keyboard.whenGone(drawer.current!, () => latest.current && keyboard.open(latest.current)), []);

  // Opening the drawer is asking for a terminal. One that stands open from before waits to be asked. At once: the next
  // key is meant for it, also while nobody knows yet which terminals there are.
  const before = useRef({ folder, open });
  // Lives across renders, from opening an unloaded drawer until its list is there.
  const early = useRef<keyboard.Hold>(undefined);
  useLayoutEffect(() => {
    // Coming to another project with the drawer open is no request for a terminal, so it takes no
    // focus and starts no shell.
    const isSame = before.current.folder === folder;
    const asked = open && isSame && !before.current.open;
    before.current = { folder, open };
    // Hidden or in another project, the held keys have lost their target.
    if (!open || !isSame) {
      early.current?.end();
      early.current = undefined;
    }
    if (asked && !loaded) early.current = keyboard.holdKeys();
    // The effect runs after each render, and most end here: it goes on only when the drawer was
    // just opened, or when a hold shows that this happened before the list was loaded.
    if (!loaded || !(asked || early.current)) return;
    const typed = early.current;
    // Cleared before the shell starts, else the next render would find the hold and start a second
    // one.
    early.current = undefined;
    if (!active) return void shells.start(typed);
    typed?.name(active);
    keyboard.turnTo(active);
  });

  // Types a text into an idle shell and presses Enter, showing the drawer first. The active shell
  // is taken if nothing runs in it, else a new one is started so that the text doesn't land in a
  // running program.
  const run = async (text: string) => {
    // Must come before onShow: the layout effect then sees no change from closed to open.
    before.current.open = true;
    onShow();
    const keys = keyboard.holdKeys();
    const last = await shells.activeSoon();
    const target = last && !(await shells.busyNow(last)) ? last : await shells.start(keys);
    if (!target) return;
    // The chosen tab is rendered before the text is written and the keyboard moves there. Line
    // breaks become carriage returns, so "a\nb" is sent as "a\rb\r".
    flushSync(() => shells.choose(target));
    // What nobody sees in a reply doesn't press keys.
    qm.ptyWrite(target, `${typeable(text.replace(/\r\n?/g, "\n")).replaceAll("\n", "\r")}\r`);
    // In a reused shell the held keys get their target only after the command is written, so they
    // follow it.
    keys.name(target);
    keyboard.open(target);
  };
  // The listener is renewed only when the folder changes; through this ref it still calls the run
  // of the latest render, with its current shells.
  const latestRun = useRef(run);
  latestRun.current = run;
  useEffect(() => {
    const listener = (event: Event) => {
      const { text } = (event as CustomEvent<{ text: string }>).detail;
      if (text && folder) void latestRun.current(text);
    };
    return listen(window, RUN_EVENT, listener);
  }, [folder]);

  const end = (id: string) => {
    shells.close(id);
    setAsking(undefined);
  };
  const close = async (id: string) => {
    // Asks for the processes anew, as the polled ones may be two seconds old. An idle shell closes
    // at once; a busy one is brought to the front with the question.
    if (!(await shells.busyNow(id))) return end(id);
    shells.choose(id);
    setAsking(id);
  };

  // Also what Keep does: the question goes, the shell stays and gets the keyboard.
  const choose = (id: string) => {
    setAsking(undefined);
    shells.choose(id);
    keyboard.open(id);
  };

  return (
    <section
      ref={drawer}
      id="terminal-drawer"
      className={side ? "side" : ""}
      hidden={!open}
      aria-label="Terminals"
      style={side ? { width: sideW } : { height }}
    >
      <Grip {...props} />
      <div className="ruled across term-head">
        <div
          className="tabs"
          role="tablist"
          aria-label={`Terminals in ${folderName}`}
          onKeyDown={(event) => moveFocus(event, "[role=tab]")}
        >
          {ids.map((id) => {
            const name = shells.nameOf(id);
            const busy = shells.busy(id);
            return (
              <span
                key={id}
                className="term-tab"
                {...onMiddleClick(() => void close(id))}
                title={busy ? `${name} is running` : `A shell in ${folderName}`}
              >
                <button
                  type="button"
                  role="tab"
                  aria-selected={id === active}
                  tabIndex={id === active ? 0 : -1}
                  onClick={() => choose(id)}
                >
                  <span className={`dot ${busy ? "running" : ""}`} />
                  <span className="cut">{name}</span>
                </button>
                <IconButton
                  icon="cross"
                  label={`Close ${name}`}
                  tip="Close this terminal"
                  onClick={() => void close(id)}
                />
              </span>
            );
          })}
        </div>
        <IconButton
          icon="plus"
          className="small"
          label={`New terminal in ${folderName}`}
          onClick={() => void shells.start()}
        />
        <span className="grow" />
        <span className="note folder cut" title={folder ?? ""}>
          {folderName}
        </span>
        <IconButton
          icon="chevron"
          className="small"
          label="Hide the terminals"
          tip={`Hide the terminals; they keep running (${keysOf("terminals")})`}
          onClick={onHide}
        />
      </div>
      {asking && ids.includes(asking) && (
        <div className="ruled across term-ask" role="alert">
          <span>
            <strong>{shells.nameOf(asking)}</strong> is still running. Stop it and close this terminal?
          </span>
          <SmallDangerButton onClick={() => end(asking)}>Stop and close</SmallDangerButton>
          <SmallButton onClick={() => choose(asking)}>Keep</SmallButton>
        </div>
      )}
      <Wrong className="across term-ask">{shells.error}</Wrong>
      {loaded && !ids.length && (
        <div className="across term-none">
          <p>No terminals in {folderName}</p>
          <Button onClick={() => void shells.start()}>New terminal</Button>
        </div>
      )}
      {ids.map((id) => (
        <TerminalView
          key={id}
          ptyId={id}
          visible={open && id === active}
          picked={false}
          ask={ask}
          fresh={shells.isFresh(id)}
        />
      ))}
    </section>
  );
}
