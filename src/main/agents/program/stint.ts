import { setTimeout as pause } from "node:timers/promises";
import type { UserItem } from "../../../shared/chat";
import { steadyNow } from "../../base/clock";
import type { BoundKeys, Environment } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import { createMenuTracker, type MenuTracker } from "../asks/menuTracker";
import { createKeyboard, type Keyboard } from "../talk/keyboard";
import type { GiveBack, Journal } from "../talk/said";
import type { Size } from "./terminalHelper";
import type { TerminalHost } from "./terminalHost";

/**
 * One stint of an agent's program: made at its launch, dropped whole at its exit. What comes late still holds this
 * record, not the next one, and finds it over.
 */
export interface Stint {
  /** The program's process, once it is there. */
  pid?: number;
  /** Tells the servers which agent is talking. */
  readonly token: string;
  readonly allowed: Command["allowed"];
  readonly startedAt: number;
  /** Fails when the program couldn't be started; the stint is over then. */
  readonly started: Promise<void>;
  readonly keyboard: Keyboard;
  /** The program has ended. */
  ended: boolean;
  /** It resumed a conversation and hasn't told that one's figures yet. */
  resumedUncounted: boolean;
  /** It didn't end by itself: its terminal broke down. */
  terminalBroke: boolean;
  /** It was told to end. */
  stopping: boolean;
  /** When that was. */
  stoppingAt?: number;
  /** Its input box has shown. */
  ready: boolean;
  /** The program's own subagents that are at work: their types by their ids. */
  readonly subagents: Map<string, string>;
  /** It is to go on by itself later, which its end would prevent. */
  scheduled: boolean;
  /** It has asked which tools the office has, or doesn't seem to. */
  knowsOffice: boolean;
  lastOutput: number;
  /** Since when its screen shows a turn that no event told of; 0 when it shows none. */
  worksSince: number;
  /** Why its program tries again, as the windows were told last. */
  retryReason?: string;
  /** What its screen shows above the cursor, and since when. */
  screenAtRest: { talk: string; since: number };
  /** When the person last typed into its terminal. */
  typedAt: number;
  /** What stands in the input box may be the person's own. */
  mayHoldDraft: boolean;
  /** The newest texts that the person pasted into the terminal, oldest first. */
  pasted: string[];
  /** When the app last submitted something. */
  submittedAt: number;
  /** What was said to its agent, and what became of it. */
  readonly journal: Journal;
  remoteLink?: string;
  /** It has had the time to print one. */
  remoteSilent?: true;
  /** The end of what it printed, where a remote link may be cut in two. */
  lastOutputText: string;
  readonly mode: ModeNow;
  readonly prompts: Prompts;
  readonly menus: MenuTracker;
  interrupt?: Interrupt;
  rewind?: { message: UserItem; at: number; giveBack: GiveBack };
  readonly sideQuestion: SideQuestion;
  screen(): Screen;
  /** Straight to the program, past the queue: only an interrupt and the person's own keys go this way. */
  write(keys: string): void;
  /** Those of the program's keys that are the person's to choose. */
  bound(): Promise<BoundKeys>;
  resize(size: Size): void;
  /**
   * Does a job on a screen on which the program has room for all of its menu: in a small terminal it scrolls parts of
   * it away.
   */
  readonly hasRoom: boolean;
  withRoom<T>(job: () => Promise<T>): Promise<T>;
  /** Ends the program and settles once it is gone; one that doesn't listen is killed. */
  end(): Promise<void>;
  /** Does it then, unless the program has ended. */
  later(ms: number, job: () => void): void;
}

/** How the program comes into its permission mode; `agents/modes.ts` alone changes it. */
interface ModeNow {
  /** The one that it began in. */
  first?: string;
  shown?: string;
  /** Keys lead it there now: what shows is on the way. */
  leadsTo?: string;
  /** It has to be led there, before it is told anything. */
  due?: string;
  tries: number;
  /** Somebody waits for its keyboard to do that. */
  isInLine: boolean;
  /** When the person last did something that may have switched it, and whether that was a way back in the conversation. */
  hand: { at: number; rewinds: boolean };
  /** The person gave the command that leads there; a program at work comes to it later. */
  asked?: string;
}

/** The program's own prompts as they were last told to the windows. */
interface Prompts {
  /** The folder it asks to trust. */
  trust?: string;
  question: boolean;
  plan?: string[];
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
  /** Mail waits for it to go. */
  inTheWay: boolean;
  /** Since when it is answered and holds something up; 0 when it doesn't. */
  stillSince: number;
  /** When it was closed for that. */
  readAt: number;
}

export interface Interrupt {
  at: number;
  /** The screen when it was pressed. */
  before: Screen;
  /** No further key follows. */
  done: boolean;
  /** When it was seen to have done its work. */
  tookAt?: number;
  /**
   * Gets what was stopped before it had an answer, out of the program's box: `shown` is what can be read of it there, and
   * `stands` tells whether it holds a text.
   */
  giveBack?: (shown: string, stands: (text: string) => boolean) => Promise<void>;
}

export interface Command {
  file: string;
  args: string[];
  cwd: string;
  env: Environment;
  size: Size;
  token: string;
  /** It goes on in a conversation that is there. */
  resumed: boolean;
  /** Tools that it may use without asking. */
  allowed: ReadonlySet<string>;
  journal: Journal;
  bound(): Promise<BoundKeys>;
}

export interface StintEvents {
  /** What it printed, gathered. */
  onOutput(stint: Stint, text: string): void;
  onScreen(stint: Stint): void;
  onExit(stint: Stint): void;
}

/** A terminal in which every menu fits. */
const ROOM = { cols: 140, rows: 120 };
/** The program draws itself anew for it, all at once. */
const REDRAW_MS = 3_000;
/** A program may draw no rules. */
const NO_RULES_MS = 1_000;
/** A sign in a rule may be wider than a letter. */
const RULE_LACKS = 4;
const REDRAWN_MS = 60;
const LOOK_MS = 20;

const KILL_AFTER_MS = 4_000;
/** What was said last has to be in the program's conversation before it ends. */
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
        // Whoever waits for the end gets it, whatever goes wrong in telling the others.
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
    // On a busy machine something else may be printed before: its rules go all across the new width.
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
    scheduled: false,
    knowsOffice: false,
    lastOutput: 0,
    worksSince: 0,
    screenAtRest: { talk: "", since: 0 },
    typedAt: 0,
    mayHoldDraft: false,
    pasted: [],
    submittedAt: 0,
    journal,
    lastOutputText: "",
    mode: { tries: 0, isInLine: false, hand: { at: 0, rewinds: false } },
    prompts: { question: false, addingFolder: false, refused: false },
    menus: createMenuTracker(),
    sideQuestion: { shown: "", closeWhenSeen: false, closedAt: 0, inTheWay: false, stillSince: 0, readAt: 0 },
    keyboard: createKeyboard({
      caughtUp: terminal.caughtUp,
      screen: terminal.screen,
      write,
      bound: command.bound,
      // What a program gets on its way out is lost.
      over: () => stint.ended || stint.stopping,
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
        // Whoever reads the screen next would take one that is half drawn for a menu.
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
