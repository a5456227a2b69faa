// A program in a terminal that a test reads and types into, as the app does with its agents.
import { setTimeout as pause } from "node:timers/promises";
import { spawn } from "@lydell/node-pty";
import headless from "@xterm/headless";
import { usualKeys } from "../../src/main/providers/fixture";
import { lookAt, type Screen } from "../../src/main/providers/screen";
import { countCells } from "../../src/shared/cells";

export interface ProgramTerminal {
  screen(): Screen;
  write(keys: string): void;
  sleep(ms: number): Promise<void>;
  bound: typeof usualKeys;
  /** Waits until the screen satisfies, and gives it; fails with the screen as it stands. */
  until(what: string | RegExp | ((screen: Screen) => unknown), timeoutMs?: number): Promise<Screen>;
  /** Settles with its exit code. */
  ended: Promise<number>;
  close(): Promise<void>;
}

export interface TerminalOptions {
  cwd: string;
  env: Record<string, string>;
  cols?: number;
  rows?: number;
}

export function openTerminal(program: string, args: string[], options: TerminalOptions): ProgramTerminal {
  const { cols = 100, rows = 30 } = options;
  const copy = new headless.Terminal({ cols, rows, allowProposedApi: true, scrollback: 0 });
  countCells(copy);
  const child = spawn(program, args, { name: "xterm-256color", cols, rows, cwd: options.cwd, env: options.env });
  let running = true;
  const ended = new Promise<number>((done) =>
    child.onExit(({ exitCode }) => {
      running = false;
      done(exitCode);
    }),
  );
  child.onData((data) => copy.write(data));
  // The program asks the terminal what it can do.
  copy.onData((answer) => running && child.write(answer));

  const screen = () => lookAt(copy);
  return {
    screen,
    write: (keys) => void (running && child.write(keys)),
    sleep: (ms) => pause(ms),
    bound: usualKeys,
    async until(what, timeoutMs = 60_000) {
      const holds =
        typeof what === "function"
          ? what
          : ({ text }: Screen) => (typeof what === "string" ? text.includes(what) : what.test(text));
      for (const end = Date.now() + timeoutMs; Date.now() < end; await pause(50)) {
        const now = screen();
        if (holds(now)) return now;
      }
      const wanted = typeof what === "function" ? what.name || "what was waited for" : what;
      throw new Error(`The screen never showed ${wanted}. It shows:\n${screen().text}`);
    },
    ended,
    async close() {
      if (running) child.kill("SIGKILL");
      await ended;
      copy.dispose();
    },
  };
}
