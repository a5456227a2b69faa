import { setTimeout as pause } from "node:timers/promises";
import type { UserItem } from "../../../shared/chat";
import type { QuestionEvent } from "../../../shared/events";
import { steadyNow } from "../../base/clock";
import type { BoundKeys, Environment } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import { createMenuTracker, type MenuTracker } from "../asks/menuTracker";
import { createKeyboard, type Keyboard } from "../talk/keyboard";
import type { GiveBack, Journal } from "../talk/said";
import type { Size } from "./terminalHelper";
import type { TerminalHost } from "./terminalHost";

/**
 * One run of an agent's program: made at its launch, dropped whole at its exit. Code that comes late still holds this
 * stint, not the next one, and finds it `ended`.
 */
export interface Stint {
  /** The program's process, once it has started. */
  pid?: number;
  /** The app's servers know the agent by this. */
  readonly token: string;
  readonly allowed: Command["allowed"];
  readonly startedAt: number;
  /** Fails when the program couldn't be started; the stint has ended then. */
  readonly started: Promise<void>;
  readonly keyboard: Keyboard;
  ended: boolean;
  /** The program resumed a conversation and hasn't told what that had cost before. */
  resumedUncounted: boolean;
  /** The program didn't end by itself. */
  terminalBroke: boolean;
  /** The program was told to end. */
  stopping: boolean;
  stoppingAt?: number;
  /** The program has shown its input box. */
  ready: boolean;
  /** The program's own subagents that are at work: their types by their ids. */
  readonly subagents: Map<string, string>;
  /** The program has asked which tools the office has, or seems not to ask. */
  knowsOffice: boolean;
  lastOutput: number;
  /** Since when the screen shows a turn that no event reported; 0 when it shows none. */
  worksSince: number;
  /** Why the program repeats a request, as the windows were told last. */
  retryReason?: string;
  /** The conversation as the screen shows it, and since when that hasn't changed. */
  screenAtRest: { text: string; since: number };
  /** When the person last typed into the terminal. */
  typedAt: number;
  /** The text in the input box may be the person's own. */
  mayHoldDraft: boolean;
  /** The newest texts that the person pasted into the terminal, oldest first. */
  pasted: string[];
  /** When the app last submitted a message. */
  submittedAt: number;
  readonly journal: Journal;
  /** When the program went on to another conversation, by the id of the one that it left. */
  readonly leftConversations: Map<string, number>;
  remoteLink?: string;
  /** The program had the time to print a remote link, and didn't. */
  remoteSilent?: true;
  /** The end of the last output, where a remote link may be cut in two. */
  lastOutputText: string;
  readonly mode: ModeNow;
  readonly prompts: Prompts;
  readonly menus: MenuTracker;
  interrupt?: Interrupt;
  rewind?: { message: UserItem; at: number; giveBack: GiveBack };
  readonly sideQuestion: SideQuestion;
  screen(): Screen;
  /** Straight to the program, past `keyboard`: only an interrupt and the person's own keys go this way. */
  write(keys: string): void;
  /** The keys that the person may have changed in the program's settings. */
  bound(): Promise<BoundKeys>;
  resize(size: Size): void;
  /** The terminal is enlarged now, so that a whole menu shows: a small one scrolls parts of it away. */
  readonly hasRoom: boolean;
  /** Does a job while the terminal is enlarged. */
  withRoom<T>(job: () => Promise<T>): Promise<T>;
  /** Ends the program and settles once it is gone; one that doesn't listen is killed. */
  end(): Promise<void>;
  /** Does a job after that time, unless the program has ended. */
  later(ms: number, job: () => void): void;
}

/** How the program gets into its permission mode; only `agents/modes.ts` changes this. */
interface ModeNow {
  /** The mode that the program began in. */
  first?: string;
  shown?: string;
  /** The app's keys lead to this mode now: the screen shows others on the way. */
  leadsTo?: string;
  /** The app must lead the program to this mode before it gets any message. */
  due?: string;
  tries: number;
  /** A job that does so waits for the keyboard. */
  isInLine: boolean;
  /** When the person last did something that may have switched the mode, and whether that was a rewind. */
  hand: { at: number; rewinds: boolean };
  /** The person gave the command for this mode; a program at work carries it out later. */
  asked?: string;
}

/** What the program asks on its screen and the windows have cards for, with what is read there. */
export interface ScreenAsks {
  /** The folder that the program asks to trust. */
  trust: string;
  /** Empty where no event told of the questions. */
  question: readonly QuestionEvent[];
  /** The program's own answers. */
  plan: string[];
}

interface Prompts {
  /** What the program asks now, as the windows were told last. */
  readonly asks: Partial<ScreenAsks>;
  /** The menu that showed while one of its permission requests was held. */
  menuWhileHeld?: "open" | "gone";
  trustAnswer?: "under way" | "failed";
  addingFolder: boolean;
  /** The person's answer ended the program: nothing to explain. */
  refused: boolean;
}

/** The side question over its conversation. */
interface SideQuestion {
  /** As last told to the windows. */
  shown: string;
  closeWhenSeen: boolean;
  closedAt: number;
  /** A letter waits until the side question is closed. */
  inTheWay: boolean;
  /** Since when the side question is answered and holds something up; 0 when it doesn't. */
  stillSince: number;
  /** When it was closed because it held something up. */
  readAt: number;
}

export interface Interrupt {
  at: number;
  /** The screen when its first key was pressed. */
  before: Screen;
  /** The interrupt presses no further key. */
  done: boolean;
  /** When it was seen to have stopped the turn. */
  tookAt?: number;
  /** Told once, when the program has put the stopped prompt back into its input box; absent when nobody waits for it. */
  onPromptBack?: (prompt: PromptInBox) => Promise<void>;
}

/** What stands in the program's input box after a stop. A long text shows only in part. */
export interface PromptInBox {
  shown: string;
  holds(text: string): boolean;
}

export interface Command {
  file: string;
  args: string[];
  cwd: string;
  env: Environment;
  size: Size;
  token: string;
  /** The program resumes a conversation. */
  resumed: boolean;
  /** The tools that the program may use without asking. */
  allowed: ReadonlySet<string>;
  journal: Journal;
  bound(): Promise<BoundKeys>;
}

export interface StintEvents {
  /** Gets what the program printed, gathered for a moment. */
  onOutput(stint: Stint, text: string): void;
  onScreen(stint: Stint): void;
  onExit(stint: Stint): void;
}

/** Every menu fits into a terminal of this size. */
const ROOM = { cols: 140, rows: 120 };
/** How long the program may take to draw itself anew in another size. */
const REDRAW_MS = 3_000;
/** A program may draw no rules. */
const NO_RULES_MS = 1_000;
/** A rule may have fewer signs than the terminal has columns: some are wider than a letter. */
const RULE_LACKS = 4;
const REDRAWN_MS = 60;
const LOOK_MS = 20;

const KILL_AFTER_MS = 4_000;
/** The program needs this long to record the last message before it ends. */
const RECORD_MS = 500;

export function startStint(
  { file, args, cwd, size, token, resumed, allowed, journal, ...command }: Command,
  host: TerminalHost,
  events: StintEvents,
): Stint {
  const env = Object.fromEntries(
    Object.entries(command.env).filter((entry): entry is [string, string] => entry[1] !== undefined),
  );
  const timers = new Set<NodeJS.Timeout>();
  let onGone = () => {};
  const gone = new Promise<void>((resolve) => {
    onGone = resolve;
  });

  const terminal = host.open(
    { file, args, cwd, env, ...size },
    {
      onOutput(text) {
        stint.lastOutput = steadyNow();
        events.onOutput(stint, text);
      },
      onScreen: () => events.onScreen(stint),
      onExit(broken) {
        stint.ended = true;
        stint.terminalBroke = broken;
        for (const timer of timers) clearTimeout(timer);
        // Whoever waits for the end hears of it, whatever goes wrong in `onExit`.
        try {
          events.onExit(stint);
        } finally {
          onGone();
        }
      },
    },
  );
  let shown = size;
  let isEnlarged = false;
  const draw = (next: Size) => {
    if (!stint.ended) terminal.resize(next);
  };
  /** Settles once the program has drawn its screen in that size. */
  const redraw = async (next: Size) => {
    const since = steadyNow();
    draw(next);
    // On a busy machine older output may come first: once redrawn, a rule goes all across the new width.
    const isWide = () =>
      terminal
        .screen()
        .text.split("\n")
        .some((line) => line.length >= next.cols - RULE_LACKS);
    const drawn = () => {
      const now = steadyNow();
      const rests = stint.lastOutput > since && now - stint.lastOutput >= REDRAWN_MS;
      return now - since >= REDRAW_MS || (rests && (isWide() || now - since >= NO_RULES_MS));
    };
    while (!stint.ended && !drawn()) await pause(LOOK_MS);
    await terminal.caughtUp();
  };
  const write = (keys: string) => {
    if (!stint.ended) terminal.write(keys);
  };

  const stint: Stint = {
    token,
    allowed,
    startedAt: steadyNow(),
    started: terminal.started.then((pid) => {
      stint.pid = pid;
    }),
    resumedUncounted: resumed,
    ended: false,
    terminalBroke: false,
    stopping: false,
    ready: false,
    subagents: new Map(),
    knowsOffice: false,
    lastOutput: 0,
    worksSince: 0,
    screenAtRest: { text: "", since: 0 },
    typedAt: 0,
    mayHoldDraft: false,
    pasted: [],
    submittedAt: 0,
    journal,
    leftConversations: new Map(),
    lastOutputText: "",
    mode: { tries: 0, isInLine: false, hand: { at: 0, rewinds: false } },
    prompts: { asks: {}, addingFolder: false, refused: false },
    menus: createMenuTracker(),
    sideQuestion: { shown: "", closeWhenSeen: false, closedAt: 0, inTheWay: false, stillSince: 0, readAt: 0 },
    keyboard: createKeyboard({
      caughtUp: terminal.caughtUp,
      screen: terminal.screen,
      write,
      bound: command.bound,
      // A program that is ending loses what is typed.
      takesNoKeys: () => stint.ended || stint.stopping,
    }),
    screen: terminal.screen,
    write,
    bound: command.bound,
    resize(next) {
      shown = next;
      if (!isEnlarged) draw(next);
    },
    get hasRoom() {
      return isEnlarged;
    },
    async withRoom(job) {
      if (shown.cols >= ROOM.cols && shown.rows >= ROOM.rows) return job();
      isEnlarged = true;
      try {
        await redraw({ cols: Math.max(shown.cols, ROOM.cols), rows: Math.max(shown.rows, ROOM.rows) });
        return await job();
      } finally {
        // The next reader would take a half-drawn screen for a menu.
        for (let drawn: Size | undefined; drawn !== shown; ) {
          drawn = shown;
          await redraw(drawn);
        }
        isEnlarged = false;
      }
    },
    end() {
      if (stint.stopping || stint.ended) return gone;
      stint.stopping = true;
      stint.stoppingAt = steadyNow();
      const hasJustSubmitted = steadyNow() - stint.submittedAt < RECORD_MS;
      void stint.keyboard.rest().then(() => stint.later(hasJustSubmitted ? RECORD_MS : 0, () => terminal.end(false)));
      stint.later(KILL_AFTER_MS, () => terminal.end(true));
      return gone;
    },
    later(ms, job) {
      const timer = setTimeout(() => {
        timers.delete(timer);
        if (!stint.ended) job();
      }, ms);
      timers.add(timer);
    },
  };
  return stint;
}
