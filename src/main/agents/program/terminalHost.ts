// The agents' terminals live in helper processes, which start the programs, read their output and keep a copy of each
// screen. The main process only gets the results.
import { type ChildProcess, spawn } from "node:child_process";
import { createRequire } from "node:module";
import type { Socket } from "node:net";
import { availableParallelism } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import { countCells } from "../../../shared/cells";
import { createTamer } from "../../base/tameOutput";
import { BLANK, lookAt, type Screen } from "../../providers/screen";
import { openLink } from "./link";
import { type News, type Order, type Size, serveTerminals, type TerminalCommand } from "./terminalHelper";

interface TerminalEvents {
  /** Gets the program's output, gathered for a few ms. */
  onOutput(text: string): void;
  onScreen(): void;
  /** With `broken` the program didn't end by itself: its terminal broke down. */
  onExit(broken: boolean): void;
}

/** A program in a terminal, with a copy of what the terminal shows. */
interface Terminal {
  /** Settles with the program's process, or fails with the reason why there is none. */
  readonly started: Promise<number>;
  /** The screen as the helper last reported it. */
  screen(): Screen;
  /** Settles once `screen` has everything that the program has printed until now. */
  caughtUp(): Promise<void>;
  write(keys: string): void;
  resize(size: Size): void;
  end(hard: boolean): void;
}

export interface TerminalHost {
  open(command: TerminalCommand, events: TerminalEvents): Terminal;
  close(): void;
}

/** After how much output the helper hears that it was taken in. */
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
      // All programs have ended. A helper that hangs would outlive the app.
      for (const { process } of helpers) process.kill("SIGKILL");
      helpers.clear();
    },
  };
}

interface Helper {
  process: ChildProcess;
  order(what: Order, text?: string): void;
  terminals: Map<number, Open>;
  /** Ends the helper when it doesn't answer within that time: it would carry out no order any more. */
  check(limitMs: number): Promise<void>;
}

interface Open {
  /** The program's process, once it has started. */
  pid?: number;
  hear(news: News, text?: string): void;
}

const CHECK_MS = 10_000;
/** On a busy machine a helper may be late. */
const ANSWER_MS = 20_000;
/** A program that must end at once can't wait long for a helper that hangs. */
const END_ANSWER_MS = 3_000;
const STEP_MS = 500;

function startHelper(onLost: () => void): Helper {
  const { resolve } = createRequire(import.meta.url);
  const paths = JSON.stringify([resolve("@lydell/node-pty"), resolve("@xterm/headless")]);
  const child = spawn(
    process.execPath,
    ["-e", `(${serveTerminals})(require, ${openLink}, ${createTamer}, ${lookAt}, ${countCells}, ...${paths})`],
    { stdio: ["ignore", "inherit", "inherit", "pipe"] },
  );
  // The app doesn't wait for the helper's end, which follows on its own.
  child.unref();
  const pipe = child.stdio[3] as Socket;
  pipe.unref();
  // The helper's exit tells the same.
  pipe.on("error", () => {});
  let newsCount = 0;
  const order = openLink<Order, News>(pipe, (news, text) => {
    newsCount++;
    helper.terminals.get(news.id)?.hear(news, text);
  });
  const helper: Helper = { process: child, order, terminals: new Map(), check };
  async function check(limitMs: number) {
    const before = newsCount;
    order({ id: 0, do: "answer" });
    // In steps: while the computer sleeps, nobody can answer.
    for (let waited = 0; waited < limitMs; waited += STEP_MS) await pause(STEP_MS, undefined, { ref: false });
    if (newsCount === before) child.kill("SIGKILL");
  }
  const checks = setInterval(() => void check(ANSWER_MS), CHECK_MS).unref();
  const lost = () => {
    clearInterval(checks);
    onLost();
    child.kill("SIGKILL");
    // With the helper its terminals end, and with those their programs.
    for (const [id, { pid, hear }] of helper.terminals) {
      void ended(pid).then(() => hear({ id, over: BLANK, broken: true }));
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
  { order, terminals, check }: Helper,
  id: number,
  command: TerminalCommand,
  events: TerminalEvents,
): Terminal {
  const looks = new Map<number, () => void>();
  let screen = BLANK;
  let asked = 0;
  let takenIn = 0;
  let begin: { resolve(pid: number): void; reject(error: Error): void };
  const started = new Promise<number>((resolve, reject) => {
    begin = { resolve, reject };
  });

  function over(last: Screen, broken = false): void {
    if (!terminals.has(id)) return;
    screen = last;
    terminals.delete(id);
    for (const settle of looks.values()) settle();
    looks.clear();
    begin.reject(new Error(last.text || "The program ended before it began."));
    events.onExit(broken);
  }

  const terminal: Open = { hear };
  terminals.set(id, terminal);
  function hear(news: News, text = ""): void {
    if ("pid" in news) {
      terminal.pid = news.pid;
      begin.resolve(news.pid);
    } else if ("output" in news) {
      events.onOutput(text);
      takenIn += text.length;
      if (takenIn < TAKEN_CHARS) return;
      order({ id, do: "taken", chars: takenIn });
      takenIn = 0;
    } else if ("screen" in news) {
      const changed = news.screen.text !== screen.text;
      screen = news.screen;
      if (changed) events.onScreen();
      if (news.ask === undefined) return;
      looks.get(news.ask)?.();
      looks.delete(news.ask);
    } else if ("failed" in news) over({ ...BLANK, text: news.failed });
    // `started` settles first, also when the program ends at once.
    else if ("over" in news) setImmediate(() => over(news.over, news.broken));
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
    write: (keys) => order({ id, do: "write" }, keys),
    resize: (size) => order({ id, do: "resize", size }),
    end(hard) {
      order({ id, do: "end", hard });
      if (hard) void check(END_ANSWER_MS);
    },
  };
}
