// The agents' terminals live in helper processes: starting a program, reading what it prints and keeping the copy of its
// screen take their time there, and the main process only hears what came of it.
import { type ChildProcess, spawn } from "node:child_process";
import { createRequire } from "node:module";
import { availableParallelism } from "node:os";
import { setTimeout as pause } from "node:timers/promises";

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

type Order =
  | { id: number; do: "start"; command: TerminalCommand }
  | { id: number; do: "write"; keys: string }
  | { id: number; do: "resize"; size: Size }
  | { id: number; do: "end"; hard: boolean }
  /** That much output was taken in. */
  | { id: number; do: "taken"; chars: number }
  /** Asks for the screen as it is now. */
  | { id: number; do: "look"; ask: number };

type News = { id: number } & (
  | { pid: number }
  | { failed: string }
  | { output: string }
  | { screen: string; ask?: number }
  | { over: string; broken?: boolean }
);

export interface TerminalEvents {
  /** What it printed, gathered for a few ms. */
  onOutput(text: string): void;
  /** Its screen has changed. */
  onScreen(): void;
  /** `broken`: not the program ended, its terminal did. */
  onExit(broken: boolean): void;
}

/** A program in a terminal, with a copy of what the terminal shows. */
export interface Terminal {
  /** Settles with the program's process, or fails with the reason why there is none. */
  readonly started: Promise<number>;
  /** The visible rows without trailing blanks, as last heard. */
  screen(): string;
  /** Settles once `screen` gives everything that the program has printed until now. */
  caughtUp(): Promise<void>;
  write(keys: string): void;
  resize(size: Size): void;
  end(hard: boolean): void;
}

export interface TerminalHost {
  open(command: TerminalCommand, events: TerminalEvents): Terminal;
  close(): void;
}

/** How much output is taken in before the helper hears of it. */
const TAKEN_CHARS = 30_000;
const MAX_HELPERS = Math.max(1, Math.min(4, availableParallelism() >> 1));

export function createTerminalHost(): TerminalHost {
  const helpers = new Set<Helper>();
  let last = 0;
  const leastBusy = () => [...helpers].sort((a, b) => a.terminals.size - b.terminals.size)[0];
  return {
    open(command, events) {
      let helper = leastBusy();
      if (!helper || (helper.terminals.size > 0 && helpers.size < MAX_HELPERS)) {
        helper = startHelper(() => helpers.delete(helper!));
        helpers.add(helper);
      }
      return openTerminal(helper, ++last, command, events);
    },
    close() {
      for (const { process } of helpers) process.disconnect();
      helpers.clear();
    },
  };
}

interface Helper {
  process: ChildProcess;
  terminals: Map<number, Open>;
}

interface Open {
  /** The program's process, once it is there. */
  pid?: number;
  hear(news: News): void;
}

function startHelper(onLost: () => void): Helper {
  const { resolve } = createRequire(import.meta.url);
  const paths = JSON.stringify([resolve("@lydell/node-pty"), resolve("@xterm/headless")]);
  const child = spawn(process.execPath, ["-e", `(${serveTerminals})(require, ...${paths})`], {
    stdio: ["ignore", "inherit", "inherit", "ipc"],
    serialization: "advanced",
  });
  const helper: Helper = { process: child, terminals: new Map() };
  // The app's end doesn't wait for it; it follows by itself.
  child.unref();
  child.channel?.unref();
  child.on("message", (news: News) => helper.terminals.get(news.id)?.hear(news));
  const lost = () => {
    onLost();
    child.kill("SIGKILL");
    // With the helper go its terminals, and with those the programs in them.
    for (const [id, { pid, hear }] of helper.terminals) {
      void ended(pid).then(() => hear({ id, over: "", broken: true }));
    }
  };
  child.on("error", lost);
  child.on("exit", lost);
  return helper;
}

const END_MS = 2_000;
const LOOK_MS = 50;

/** Settles when that process is gone; one that outlives its terminal for long is killed. */
async function ended(pid: number | undefined): Promise<void> {
  if (pid === undefined) return;
  try {
    for (let waited = 0; waited < 2 * END_MS; waited += LOOK_MS) {
      process.kill(pid, waited < END_MS ? 0 : "SIGKILL");
      await pause(LOOK_MS);
    }
  } catch {
    // There is no such process any more.
  }
}

function openTerminal(
  { process, terminals }: Helper,
  id: number,
  command: TerminalCommand,
  events: TerminalEvents,
): Terminal {
  const order = (what: Order) => void (process.connected && process.send(what));
  const looks = new Map<number, () => void>();
  let screen = "";
  let asked = 0;
  let taken = 0;
  let begin: { resolve(pid: number): void; reject(error: Error): void };
  const started = new Promise<number>((resolve, reject) => {
    begin = { resolve, reject };
  });

  function over(last: string, broken = false): void {
    if (!terminals.has(id)) return;
    screen = last;
    terminals.delete(id);
    for (const settle of looks.values()) settle();
    looks.clear();
    begin.reject(new Error(last || "The program ended before it began."));
    events.onExit(broken);
  }

  const terminal: Open = { hear };
  terminals.set(id, terminal);
  function hear(news: News): void {
    if ("pid" in news) {
      terminal.pid = news.pid;
      begin.resolve(news.pid);
    } else if ("output" in news) {
      events.onOutput(news.output);
      taken += news.output.length;
      if (taken < TAKEN_CHARS) return;
      order({ id, do: "taken", chars: taken });
      taken = 0;
    } else if ("screen" in news) {
      const changed = news.screen !== screen;
      screen = news.screen;
      if (changed) events.onScreen();
      if (news.ask === undefined) return;
      looks.get(news.ask)?.();
      looks.delete(news.ask);
    } else if ("failed" in news) over(news.failed);
    // Whoever started it hears first that it did, also when all of it comes at once.
    else setImmediate(() => over(news.over, news.broken));
  }
  order({ id, do: "start", command });

  return {
    started,
    screen: () => screen,
    caughtUp: () =>
      new Promise((resolve) => {
        if (!terminals.has(id)) return resolve();
        looks.set(++asked, resolve);
        order({ id, do: "look", ask: asked });
      }),
    write: (keys) => order({ id, do: "write", keys }),
    resize: (size) => order({ id, do: "resize", size }),
    end: (hard) => order({ id, do: "end", hard }),
  };
}

/**
 * What runs in a helper. Its text is the helper's whole program, so that no build needs a second entry for it: it may use
 * nothing from outside.
 */
function serveTerminals(load: NodeJS.Require, ptyPath: string, headlessPath: string): void {
  const pty = load(ptyPath) as typeof import("@lydell/node-pty");
  const headless = load(headlessPath) as typeof import("@xterm/headless");

  const GATHER_MS = 5;
  // A screen that changes all the time is told this often.
  const SCREEN_MS = 40;
  // A program that prints faster than the app takes it has to wait.
  const MOST_UNTAKEN = 100_000;

  interface Served {
    program: import("@lydell/node-pty").IPty;
    copy: import("@xterm/headless").Terminal;
    pieces: string[];
    gathering?: NodeJS.Timeout;
    untaken: number;
    paused: boolean;
    told: number;
    telling?: NodeJS.Timeout;
  }
  const served = new Map<number, Served>();
  // An app that was killed hears nothing more; "disconnect" follows.
  const tell = (news: News) => void process.send!(news, undefined, undefined, () => {});

  function textOf({ copy }: Served): string {
    const rows: string[] = [];
    const { active } = copy.buffer;
    for (let row = 0; row < copy.rows; row++) {
      rows.push(active.getLine(active.viewportY + row)?.translateToString(true) ?? "");
    }
    return rows.join("\n");
  }

  function tellOutput(id: number, terminal: Served): void {
    clearTimeout(terminal.gathering);
    terminal.gathering = undefined;
    if (terminal.pieces.length === 0) return;
    const output = terminal.pieces.join("");
    terminal.pieces = [];
    terminal.untaken += output.length;
    tell({ id, output });
    if (terminal.paused || terminal.untaken < MOST_UNTAKEN) return;
    terminal.paused = true;
    terminal.program.pause();
  }

  function tellScreen(id: number, terminal: Served, ask?: number): void {
    clearTimeout(terminal.telling);
    terminal.telling = undefined;
    terminal.told = Date.now();
    tell({ id, screen: textOf(terminal), ask });
  }

  function start(id: number, { file, args, cwd, env, cols, rows }: TerminalCommand): void {
    const program = pty.spawn(file, args, { name: "xterm-256color", cwd, env, cols, rows });
    const copy = new headless.Terminal({ cols, rows, scrollback: 0, allowProposedApi: true });
    const terminal: Served = { program, copy, pieces: [], untaken: 0, paused: false, told: 0 };
    served.set(id, terminal);
    tell({ id, pid: program.pid });
    // The program asks its terminal what it can do. This copy answers, always and once, whoever else is looking.
    copy.onData((answer) => {
      if (answer && served.has(id)) program.write(answer);
    });
    program.onData((data) => {
      // A terminal puts output off unless it believes that someone typed; here nobody waits for it.
      copy.input("", true);
      copy.write(data);
      terminal.pieces.push(data);
      terminal.gathering ??= setTimeout(() => tellOutput(id, terminal), GATHER_MS);
      const rest = Math.max(GATHER_MS, terminal.told + SCREEN_MS - Date.now());
      terminal.telling ??= setTimeout(() => tellScreen(id, terminal), rest);
    });
    program.onExit(() => {
      served.delete(id);
      tellOutput(id, terminal);
      clearTimeout(terminal.telling);
      tell({ id, over: textOf(terminal) });
      copy.dispose();
    });
  }

  // A fault in one terminal must not end the others: a program may go between two orders for it.
  process.on("uncaughtException", (error) => console.error("terminals:", error));
  // Whoever stops the app by its keyboard means the app, which ends its agents in order.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => {});
  process.on("disconnect", () => process.exit());
  process.on("message", (order: Order) => {
    const { id } = order;
    if (order.do === "start") {
      try {
        start(id, order.command);
      } catch (error) {
        tell({ id, failed: (error as Error).message });
      }
      return;
    }
    const terminal = served.get(id);
    if (!terminal) return;
    const { program, copy } = terminal;
    if (order.do === "write") program.write(order.keys);
    if (order.do === "end") program.kill(process.platform === "win32" ? undefined : order.hard ? "SIGKILL" : "SIGHUP");
    if (order.do === "resize") {
      program.resize(order.size.cols, order.size.rows);
      copy.resize(order.size.cols, order.size.rows);
    }
    if (order.do === "look") {
      tellOutput(id, terminal);
      tellScreen(id, terminal, order.ask);
    }
    if (order.do === "taken") {
      terminal.untaken -= order.chars;
      if (!terminal.paused || terminal.untaken > MOST_UNTAKEN / 2) return;
      terminal.paused = false;
      program.resume();
    }
  });
}
