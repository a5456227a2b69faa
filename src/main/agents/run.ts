import { spawn } from "@lydell/node-pty";
import type { PrefillReason } from "../../shared/events";
import { gather } from "../app/keptOutput";
import type { Environment } from "../providers/provider";
import type { Feeder } from "./feeder";
import { createKeyboard, type Keyboard } from "./keyboard";
import { createMenuTracker, type MenuTracker } from "./menuTracker";
import { createScreenCopy, type Size } from "./screenCopy";

/**
 * One run of an agent's program: made at its launch, dropped whole at its exit. What comes late still holds this
 * record, not the next one, and finds it over.
 */
export interface Run {
  readonly pid: number;
  /** Tells the servers which agent is talking. */
  readonly token: string;
  readonly startedAt: number;
  readonly keyboard: Keyboard;
  /** The program has ended. */
  over: boolean;
  /** It was told to end. */
  stopping: boolean;
  /** Its input box has shown. */
  ready: boolean;
  lastOutput: number;
  /** When the person last typed into its terminal. */
  typedAt: number;
  /** What stands in the input box may be the person's own. */
  draft: boolean;
  remoteLink?: string;
  readonly prompts: Prompts;
  readonly menus: MenuTracker;
  interrupt?: Interrupt;
  rewind?: { text: string; at: number; giveBack: GiveBack };
  readonly btw: { shown: string; closeWhenSeen: boolean; closedAt: number };
  screen(): string;
  /** Straight to the program, past the queue: only an interrupt and the person's own keys go this way. */
  write(keys: string): void;
  resize(size: Size): void;
  /** Ends the program and settles once it is gone; one that doesn't listen is killed. */
  end(): Promise<void>;
  /** Does it then, unless the program has ended. */
  later(ms: number, job: () => void): void;
}

/** The program's own prompts as they were last told to the windows. */
export interface Prompts {
  /** The folder it asks to trust. */
  trust?: string;
  question: boolean;
  plan?: string[];
  /** A menu showed while one of its permission requests was held. */
  menuWhileHeld: boolean;
  /** The screen has named a permission mode of its own. */
  leftStartMode: boolean;
  trustAnswer?: "under way" | "failed";
  addingFolder: boolean;
  /** The person's answer ended the program: nothing to explain. */
  refused: boolean;
}

/** Hands a text to the message box of the window that asked. */
export type GiveBack = (text: string, reason: PrefillReason) => void;

export interface Interrupt {
  at: number;
  /** The screen when it was pressed. */
  before: string;
  /** No further key follows. */
  done: boolean;
  /** The text that was stopped, on its way back to the message box. */
  giveBack?: () => void;
}

export interface Command {
  file: string;
  args: string[];
  cwd: string;
  env: Environment;
  size: Size;
  token: string;
}

export interface RunEvents {
  /** What it printed, gathered. */
  onOutput(run: Run, text: string): void;
  /** The screen copy has taken what came. */
  onScreen(run: Run): void;
  onExit(run: Run, lastScreen: Promise<string>): void;
}

/** A program that prints faster than its screen copy takes it has to wait. */
const PAUSE_CHARS = 2_000_000;
const RESUME_CHARS = 500_000;
const KILL_AFTER_MS = 4_000;

export function startRun(command: Command, feeder: Feeder, events: RunEvents): Run {
  const { file, args, cwd, size, token } = command;
  const env = Object.fromEntries(Object.entries(command.env).filter(([, value]) => value !== undefined));
  const startedAt = Date.now();
  const program = spawn(file, args, { name: "xterm-256color", ...size, cwd, env });
  const timers = new Set<NodeJS.Timeout>();
  let left = () => {};
  const gone = new Promise<void>((resolve) => {
    left = resolve;
  });
  let paused = false;

  const write = (keys: string) => {
    if (!run.over) program.write(keys);
  };
  // The program asks its terminal what it can do. This copy answers, always and once, whoever else is looking.
  const screen = createScreenCopy(size, write);
  const feed = feeder.feed({
    write(data, done) {
      screen.write(data, () => {
        done();
        if (!paused || feed.waiting() > RESUME_CHARS || run.over) return;
        paused = false;
        program.resume();
      });
    },
    changed: () => {
      if (!run.over) events.onScreen(run);
    },
  });
  const output = gather((text) => {
    events.onOutput(run, text);
    feed.add(text);
    if (paused || run.over || feed.waiting() < PAUSE_CHARS) return;
    paused = true;
    program.pause();
  });

  const run: Run = {
    pid: program.pid,
    token,
    startedAt,
    over: false,
    stopping: false,
    ready: false,
    lastOutput: 0,
    typedAt: 0,
    draft: false,
    prompts: { question: false, menuWhileHeld: false, leftStartMode: false, addingFolder: false, refused: false },
    menus: createMenuTracker(),
    btw: { shown: "", closeWhenSeen: false, closedAt: 0 },
    keyboard: createKeyboard({
      caughtUp() {
        output.flush();
        return feed.settled();
      },
      screen: screen.text,
      write,
      over: () => run.over,
    }),
    screen: screen.text,
    write,
    resize(next) {
      if (run.over) return;
      program.resize(next.cols, next.rows);
      screen.resize(next);
    },
    end() {
      if (run.stopping || run.over) return gone;
      run.stopping = true;
      program.kill();
      run.later(KILL_AFTER_MS, () => program.kill(process.platform === "win32" ? undefined : "SIGKILL"));
      return gone;
    },
    later(ms, job) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        if (!run.over) job();
      }, ms);
      timers.add(timer);
    },
  };

  program.onData((data) => {
    run.lastOutput = Date.now();
    output.add(data);
  });
  program.onExit(() => {
    output.flush();
    run.over = true;
    for (const timer of timers) clearTimeout(timer);
    const lastScreen = feed.settled().then(() => {
      const text = screen.text();
      feed.stop();
      screen.dispose();
      return text;
    });
    events.onExit(run, lastScreen);
    left();
  });
  return run;
}
