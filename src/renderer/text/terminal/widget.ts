// One terminal of the app in an element of the page: what it printed, what it prints, and what is typed into it.
import { FitAddon } from "@xterm/addon-fit";
import { WebglAddon } from "@xterm/addon-webgl";
import { type ILink, Terminal } from "@xterm/xterm";
import "@xterm/xterm/css/xterm.css";
import { countCells } from "../../../shared/cells";
import { LEAST_SIZE } from "../../../shared/terminalSize";
import { typeable } from "../../../shared/typed";
import { showUnseen } from "../../../shared/unseen";
import { isDrawnInSoftware } from "../../ui/device";
import { openFileEvent, openPage } from "../../ui/links";
import { pasteInto } from "../../ui/pasteInto";
import { qm } from "../../ui/qm";
import { isMac } from "../../ui/shortcuts";
import { run } from "../../ui/toasts";
import { macKeySequence } from "./macKeys";
import { createMarks } from "./promptMarks";
import { createReplay } from "./replay";
import { isShell } from "./shells";
import { isFocusReport, silenceAnswers, takeTurns } from "./terminalAnswers";
import { findWrappedLinks } from "./terminalLinks";
import { FONT, FONT_SIZE, terminalTheme, token } from "./theme";

interface WidgetOptions {
  /** An agent's id for its own terminal, else a shell's. */
  ptyId: string;
  /** Its program was just started: what it asked so far nobody has answered. */
  fresh?: boolean;
  /** The agent for whom paths are links; without one they are plain text. */
  agent(): string | undefined;
  onFind(): void;
  /** Something was printed, or the view scrolled. */
  onChange(): void;
}

export type Widget = ReturnType<typeof openWidget>;

const FIT_TRIES = 6;
const RESET = "\x1bc";
/** The browser takes the oldest context away when a page wants more than 16, and that is the office's. */
const MOST_GRAPHICS = 12;
/** The terminals that draw with one. */
const graphics = new Set<Terminal>();

export function openWidget(host: HTMLElement, options: WidgetOptions) {
  const { ptyId, fresh = false, agent, onFind, onChange } = options;
  const term = new Terminal({
    allowProposedApi: true,
    cursorBlink: true,
    fontFamily: FONT,
    fontSize: FONT_SIZE,
    minimumContrastRatio: 4.5,
    overviewRuler: { width: 8 },
    rescaleOverlappingGlyphs: true,
    theme: terminalTheme(),
    linkHandler: {
      activate: (event, url) => follow(event, () => openLink(url)),
      // Its words are the program's, and may name another place.
      hover: (_event, url) => {
        host.title = showUnseen(url);
      },
      leave: () => host.removeAttribute("title"),
    },
  });
  countCells(term);
  // An agent tells of what it serves; the person's own shells lead to their own browser.
  const openLink = (url: string) => (isShell(ptyId) ? qm.openExternal(url) : openPage(ptyId, url));
  const fit = new FitAddon();
  term.loadAddon(fit);
  term.open(host);

  // Old output is drawn, not answered. An agent's terminal is answered by the main process, whoever else is looking.
  let old = false;
  const turns = takeTurns(ptyId);
  const silent = () => old || !isShell(ptyId) || turns.elsewhere();
  silenceAnswers(term.parser, silent);
  term.onData((data) => {
    if (!(silent() && isFocusReport(data))) qm.ptyWrite(ptyId, data);
  });

  const replay = createReplay(
    () => qm.ptyBuffer(ptyId),
    (text, isOld, afresh) => {
      if (afresh) term.write(RESET);
      if (!isOld || fresh) return term.write(text);
      // What was written before is drawn before: the callbacks run in their place between the texts.
      term.write("", () => {
        old = true;
      });
      term.write(text, () => {
        old = false;
      });
    },
  );

  /** An agent's output comes only while it shows. */
  let watched = false;
  function watch(shows: boolean): void {
    if (shows === watched || isShell(ptyId)) return;
    watched = shows;
    qm.ptyWatch(ptyId, shows);
  }

  /** Nothing in what is pasted ends the paste or presses a key. */
  const paste = (text: string) => {
    if (isShell(ptyId)) term.paste(typeable(text.replace(/\r\n?/g, "\n")));
    else pasteInto(ptyId, text);
  };
  const onPaste = (event: ClipboardEvent) => {
    const text = event.clipboardData?.getData("text/plain");
    if (!text) return;
    event.preventDefault();
    event.stopPropagation();
    paste(text);
  };
  // Ahead of the widget, which pastes as it stands.
  host.addEventListener("paste", onPaste, true);

  const jump = createMarks(term, (ok) => token(ok ? "--ok" : "--danger-hot"));
  term.attachCustomKeyEventHandler((event) => {
    if (event.type !== "keydown") return true;
    const taken = pressed(event);
    // The browser would do something of its own with the key.
    if (taken) event.preventDefault();
    return !taken;
  });

  function pressed(event: KeyboardEvent): boolean {
    const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
    if (metaKey && !ctrlKey && !altKey && !shiftKey) {
      if (key === "ArrowUp" || key === "ArrowDown") return jump(key === "ArrowUp" ? -1 : 1);
      const act = { f: onFind, k: () => term.clear() }[key];
      act?.();
      if (act) return true;
    }
    if (!isMac() && ctrlKey && shiftKey && !altKey && key.toLowerCase() === "c") {
      if (term.hasSelection()) void run(() => navigator.clipboard.writeText(term.getSelection()));
      return true;
    }
    const bytes = macKeySequence(event);
    if (bytes) qm.ptyWrite(ptyId, bytes);
    return bytes !== null;
  }

  function follow(event: MouseEvent, go: () => unknown): void {
    if (event.metaKey || event.ctrlKey) void run(go);
  }

  term.registerLinkProvider({
    provideLinks(y, callback) {
      const { active } = term.buffer;
      let first = y - 1;
      while (first > 0 && active.getLine(first)?.isWrapped) first--;
      const rows: string[] = [];
      for (let row = first; row === first || active.getLine(row)?.isWrapped; row++)
        rows.push(active.getLine(row)?.translateToString(true) ?? "");
      const links = findWrappedLinks(rows, term.cols, first + 1).flatMap(({ kind, target, range }): ILink[] => {
        const id = agent();
        if (range.start.y > y || range.end.y < y || (kind === "file" && !id)) return [];
        const activate = (event: MouseEvent) =>
          follow(event, () => (kind === "url" ? openLink(target) : openFileEvent(id!, target)));
        return [{ range, text: target, activate }];
      });
      callback(links);
    },
  });

  /** Fits the terminal to its place and tells its program; a place that can't be measured yet is tried again. */
  function sync(tries = FIT_TRIES): void {
    if (!host.clientWidth) return;
    const size = fit.proposeDimensions();
    if (!size?.cols || !size.rows) {
      if (tries > 0) requestAnimationFrame(() => sync(tries - 1));
      return;
    }
    // Of an agent's the lower end shows, where its input box stands.
    const isCut = !isShell(ptyId) && size.rows < LEAST_SIZE.rows;
    host.classList.toggle("cut", isCut);
    if (!isCut) fit.fit();
    else if (term.cols !== size.cols || term.rows !== LEAST_SIZE.rows) term.resize(size.cols, LEAST_SIZE.rows);
    watch(true);
    replay.start();
    qm.ptyResize(ptyId, term.cols, term.rows);
    host.dataset.cols = String(term.cols);
  }

  // A page has few graphics contexts, and the office needs its own: only a terminal in sight holds one.
  let webgl: WebglAddon | undefined;
  function dropWebgl(): void {
    const canvases = [...host.querySelectorAll<HTMLCanvasElement>(".xterm-screen canvas")];
    webgl?.dispose();
    webgl = undefined;
    graphics.delete(term);
    for (const canvas of canvases) canvas.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext();
  }
  function takeWebgl(): void {
    if (webgl || isDrawnInSoftware() || graphics.size >= MOST_GRAPHICS) return;
    try {
      webgl = new WebglAddon();
      graphics.add(term);
      webgl.onContextLoss(dropWebgl);
      term.loadAddon(webgl);
    } catch {
      // Without one the page's own text does.
      webgl = undefined;
      graphics.delete(term);
    }
  }

  // Before the first size: it draws in cells of its own width.
  takeWebgl();

  const observer = new ResizeObserver(() => sync());
  observer.observe(host);
  const stops = [
    qm.onPtyData((id, data, end) => {
      if (id === ptyId) replay.take(data, end);
    }),
    () => observer.disconnect(),
    turns.stop,
    () => host.removeEventListener("paste", onPaste, true),
  ];
  term.onWriteParsed(onChange);
  term.onScroll(onChange);

  return {
    term,
    sync,
    paste,
    show: takeWebgl,
    hide() {
      dropWebgl();
      // It catches up when it shows again. A shell's widget goes on: nobody else answers what its programs ask.
      if (!isShell(ptyId)) replay.pause();
      watch(false);
    },
    dispose() {
      for (const stop of stops) stop();
      watch(false);
      dropWebgl();
      term.dispose();
    },
  };
}
