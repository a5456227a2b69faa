// The program of the helper processes in which the agents' terminals live, and its messages with the main process.

import type { Screen } from "../../providers/screen";

export interface Size {
  cols: number;
  rows: number;
}

export interface TerminalCommand extends Size {
  file: string;
  args: string[];
  cwd: string;
  env: Record<string, string>;
}

/** Keys and output go along with these messages as a text. */
export type Order =
  | { id: number; do: "start"; command: TerminalCommand }
  | { id: number; do: "write" }
  | { id: number; do: "resize"; size: Size }
  | { id: number; do: "end"; hard: boolean }
  /** The main process took in that much output. */
  | { id: number; do: "taken"; chars: number }
  /** Asks whether the helper still hears. */
  | { id: number; do: "answer" }
  /** Asks for the screen as it is now. */
  | { id: number; do: "look"; ask: number };

export type News = { id: number } & (
  | { pid: number }
  | { failed: string }
  | { output: true }
  | { screen: Screen; ask?: number }
  | { over: Screen; broken?: boolean }
  | { alive: true }
);

/** The text of this function is the helper's whole program: it may use nothing from outside. */
export function serveTerminals(
  load: NodeJS.Require,
  openLink: typeof import("./link").openLink,
  createTamer: typeof import("../../base/tameOutput").createTamer,
  lookAt: typeof import("../../providers/screen").lookAt,
  countCells: typeof import("../../../shared/cells").countCells,
  ptyPath: string,
  headlessPath: string,
): void {
  const pty = load(ptyPath) as typeof import("@lydell/node-pty");
  const headless = load(headlessPath) as typeof import("@xterm/headless");

  const GATHER_MS = 5;
  // A screen that changes all the time is told this often.
  const SCREEN_MS = 40;
  // Some programs say where a picture of theirs begins and ends: one that is half drawn looks like another.
  const MOST_DRAWING_MS = 200;
  // Whoever starts a program waits for its input box, and it draws little before that.
  const STARTING_MS = 2_000;
  // A program that prints faster than the app takes it has to wait.
  const MOST_UNTAKEN = 100_000;

  interface Served {
    program: import("@lydell/node-pty").IPty;
    copy: import("@xterm/headless").Terminal;
    pieces: string[];
    gatheringOutput?: NodeJS.Timeout;
    untaken: number;
    paused: boolean;
    began: number;
    screenSentAt: number;
    sendingScreen?: NodeJS.Timeout;
  }
  const served = new Map<number, Served>();
  const { Socket } = load("node:net") as typeof import("node:net");
  const app = new Socket({ fd: 3 });
  const send = openLink<News, Order>(app, hear);

  function sendOutput(id: number, terminal: Served): void {
    clearTimeout(terminal.gatheringOutput);
    terminal.gatheringOutput = undefined;
    if (terminal.pieces.length === 0) return;
    terminal.gatheringOutput = setTimeout(() => sendOutput(id, terminal), GATHER_MS);
    const output = terminal.pieces.join("");
    terminal.pieces = [];
    terminal.untaken += output.length;
    send({ id, output: true }, output);
    if (terminal.paused || terminal.untaken < MOST_UNTAKEN) return;
    terminal.paused = true;
    terminal.program.pause();
  }

  function sendScreen(id: number, terminal: Served, ask?: number, waited = 0): void {
    if (terminal.copy.modes.synchronizedOutputMode && waited < MOST_DRAWING_MS) {
      setTimeout(() => served.has(id) && sendScreen(id, terminal, ask, waited + GATHER_MS), GATHER_MS);
      return;
    }
    clearTimeout(terminal.sendingScreen);
    terminal.sendingScreen = undefined;
    terminal.screenSentAt = performance.now();
    send({ id, screen: lookAt(terminal.copy), ask });
  }

  function start(id: number, { file, args, cwd, env, cols, rows }: TerminalCommand): void {
    const program = pty.spawn(file, args, { name: "xterm-256color", cwd, env, cols, rows });
    const copy = new headless.Terminal({ cols, rows, scrollback: 0, allowProposedApi: true });
    countCells(copy);
    const terminal: Served = {
      program,
      copy,
      pieces: [],
      untaken: 0,
      paused: false,
      began: performance.now(),
      screenSentAt: 0,
    };
    served.set(id, terminal);
    send({ id, pid: program.pid });
    // The program asks its terminal what it can do. This copy answers, always and once, whoever else is looking.
    copy.onData((answer) => {
      if (answer && served.has(id)) program.write(answer);
    });
    const tame = createTamer();
    program.onData((printed) => {
      const data = tame(printed, copy);
      terminal.pieces.push(data);
      // Whoever typed waits for the first piece; what follows it is gathered.
      if (!terminal.gatheringOutput) sendOutput(id, terminal);
      // A terminal puts output off unless it believes that someone typed; here nobody waits for it.
      copy.input("", true);
      copy.write(data);
      const now = performance.now();
      const rest = now - terminal.began < STARTING_MS ? 0 : terminal.screenSentAt + SCREEN_MS - now;
      terminal.sendingScreen ??= setTimeout(() => sendScreen(id, terminal), Math.max(GATHER_MS, rest));
    });
    program.onExit(() => {
      served.delete(id);
      sendOutput(id, terminal);
      clearTimeout(terminal.gatheringOutput);
      clearTimeout(terminal.sendingScreen);
      send({ id, over: lookAt(copy) });
      copy.dispose();
    });
  }

  // A fault in one terminal must not end the others: a program may go between two orders for it.
  process.on("uncaughtException", (error) => console.error("terminals:", error));
  // Whoever stops the app by its keyboard means the app, which ends its agents in order.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => {});
  // An app that was killed hears nothing more.
  app.on("error", () => {});
  app.on("close", () => process.exit());

  function hear(order: Order, text: string): void {
    const { id } = order;
    if (order.do === "answer") send({ id, alive: true });
    if (order.do === "start") {
      try {
        start(id, order.command);
      } catch (error) {
        send({ id, failed: (error as Error).message });
      }
      return;
    }
    const terminal = served.get(id);
    if (!terminal) return;
    const { program, copy } = terminal;
    if (order.do === "write") program.write(text);
    if (order.do === "end") program.kill(process.platform === "win32" ? undefined : order.hard ? "SIGKILL" : "SIGHUP");
    if (order.do === "resize") {
      program.resize(order.size.cols, order.size.rows);
      copy.resize(order.size.cols, order.size.rows);
    }
    if (order.do === "look") {
      sendOutput(id, terminal);
      sendScreen(id, terminal, order.ask);
    }
    if (order.do === "taken") {
      terminal.untaken -= order.chars;
      if (!terminal.paused || terminal.untaken > MOST_UNTAKEN / 2) return;
      terminal.paused = false;
      program.resume();
    }
  }
}
