// The person's own terminals.
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type IPty, spawn } from "@lydell/node-pty";
import type { Push } from "../../bridge/table";
import type { PtyBuffer } from "../../shared/events";
import { Refusal } from "../../shared/refusal";
import { isFolder } from "../base/files";
import { gather, KeptOutput } from "../base/keptOutput";
import { loginShell } from "../base/shell";
import { createTamer } from "../base/tameOutput";
import type { Environment } from "../providers/provider";
import { shellIntegration } from "./shellIntegration";

const SIZE = { cols: 80, rows: 24 };
const MAX_CELLS = 1_000;
/** What is printed before the windows have to have it: else Ctrl+C would stand in line behind all that a flood left. */
const MOST_UNTAKEN = 100_000;
/** A window that hangs doesn't stop anyone's work. */
const MOST_WAIT_MS = 2_000;
const PROMPT_MARK = "\x1b]133;A";

interface TerminalsDeps {
  /** Where the shells' start-up files are written. */
  integrationDir: string;
  /** What every program the app starts runs under. */
  environment(): Environment;
  /** The git and GitHub environment of whoever works in that folder. */
  identityFor(folder: string): Promise<Record<string, string>>;
  push: Push;
  /** Settles once the windows have all that was pushed. */
  taken(): Promise<unknown>;
}

interface TerminalProgram {
  file: string;
  args: string[];
  folder: string;
  env?: Environment;
  /** The program has ended, and the windows don't know yet. What it printed stays until the terminal is closed. */
  onEnd?(): void;
}

interface Terminal {
  pty: IPty;
  output: KeptOutput;
  /** The foreground process at a prompt: the shell itself. */
  idle?: string;
  prompted: boolean;
}

/** The program in the foreground; some systems tell its whole path. */
const frontOf = ({ process }: IPty) => basename(process);

export type Terminals = ReturnType<typeof createTerminals>;

export function createTerminals({ integrationDir, environment, identityFor, push, taken }: TerminalsDeps) {
  const terminals = new Map<string, Terminal>();
  /** What programs said that may have ended before anyone looked. */
  const lastWords = new Map<string, KeptOutput>();

  /** Opens a terminal on any program; it ends with the program. */
  function start({ file, args, folder, env, onEnd }: TerminalProgram): string {
    const id = `term:${randomUUID()}`;
    const given = Object.entries({ ...environment(), ...env }).filter(([, value]) => value !== undefined);
    const pty = spawn(file, args, { name: "xterm-256color", ...SIZE, cwd: folder, env: Object.fromEntries(given) });
    const terminal: Terminal = { pty, output: new KeptOutput(), prompted: false };
    terminals.set(id, terminal);

    let untaken = 0;
    const batch = gather((text) => {
      if (terminals.get(id) !== terminal) return;
      terminal.output.add(text);
      push("pty-data", id, text, terminal.output.end);
      untaken += text.length;
      if (untaken < MOST_UNTAKEN) return;
      untaken = 0;
      pty.pause();
      void Promise.race([taken(), pause(MOST_WAIT_MS)]).then(() => pty.resume());
    });
    const tame = createTamer();
    pty.onData((printed) => {
      const text = tame(printed, pty);
      // Start-up files may run something that prints before the first prompt.
      const prompted = !terminal.prompted && text.includes(PROMPT_MARK);
      if (terminal.idle === undefined || prompted) terminal.idle = frontOf(pty);
      terminal.prompted ||= prompted;
      batch.add(text);
    });
    pty.onExit(() => {
      batch.flush();
      if (terminals.delete(id) && onEnd) lastWords.set(id, terminal.output);
      onEnd?.();
      push("pty-exit", id);
    });
    return id;
  }

  function close(id: string): void {
    const terminal = terminals.get(id);
    terminals.delete(id);
    lastWords.delete(id);
    terminal?.pty.kill();
  }

  return {
    start,
    /** Opens a login shell in a folder. */
    async open(folder: string): Promise<string> {
      if (!isFolder(folder)) throw new Refusal("That folder is not there any more.");
      const identity = await identityFor(folder);
      if (process.platform === "win32") {
        return start({ file: process.env.COMSPEC || "cmd.exe", args: [], folder, env: identity });
      }
      const file = loginShell();
      const { args, env } = shellIntegration(file, integrationDir, process.env.ZDOTDIR);
      return start({ file, args, folder, env: { ...env, ...identity } });
    },
    close,
    list: () => [...terminals.keys()],
    /** What runs in the foreground of each, and what does at its prompt. */
    processes: () =>
      Object.fromEntries(
        [...terminals].map(([id, { pty, idle }]) => {
          const front = frontOf(pty);
          return [id, { front, idle: idle ?? front }];
        }),
      ),
    write: (id: string, keys: string) => terminals.get(id)?.pty.write(keys),
    /** False for an id that isn't one of these terminals. */
    resize(id: string, cols: number, rows: number): boolean {
      const fits = (cells: number) => Number.isInteger(cells) && cells > 0 && cells <= MAX_CELLS;
      const terminal = terminals.get(id);
      if (fits(cols) && fits(rows)) terminal?.pty.resize(cols, rows);
      return terminal !== undefined;
    },
    buffer: (id: string): PtyBuffer | undefined => (terminals.get(id)?.output ?? lastWords.get(id))?.buffer(),
    /** Ends them all; for the app's end. */
    stop: () => [...terminals.keys()].forEach(close),
  };
}
