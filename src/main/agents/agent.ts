import { type AgentActivity, type AgentRecord, isResting, isTurnOver } from "../../shared/agents";
import type { AgentEvent, AskQuestion, BackgroundWork, RemoteState, StatusReading } from "../../shared/events";
import type { InTurn } from "../../shared/inTurn";
import { steadyNow } from "../base/clock";
import type { KeptOutput } from "../base/keptOutput";
import type { Bills } from "./doing/bills";
import type { WorkClock } from "./doing/workClock";
import type { Stint } from "./program/stint";
import type { Size } from "./program/terminalHelper";
import type { Journal } from "./talk/said";

/** What the app knows of an agent while it runs: all that outlives one stint of the agent's program. */
export interface Agent {
  readonly record: AgentRecord;
  /** The stint of its program; an agent without one is asleep. */
  stint?: Stint;
  /** The exit of this stint is followed by a new launch. Only the exit takes it away, or what ends the agent's stint for good. */
  relaunch: boolean;
  /** What is done to its record once this stint is over, before a new one begins. */
  readonly changes: (() => void)[];
  /** Its program is about to be started, unless it is stopped before. */
  starting?: { stopped: boolean };
  /** It ran when the app ended: its turn to start again comes soon. */
  comesBack?: boolean;
  /** It is being removed: nothing launches it any more. */
  leaving: boolean;
  /** What the program said when it ended before it was ready. */
  lastLine?: string;
  readonly output: KeptOutput;
  /** Where what is said to it in its chat waits for what was said before. */
  readonly inTurn: InTurn;
  /** What was said to its program, and what became of it. */
  readonly journal: Journal;
  /** When its conversation began afresh: what was said before that is not for this one. */
  renewedAt: number;
  size?: Size;
  /** How many views of its terminal show. */
  views: number;
  /** As last told to the windows. */
  mode?: string;
  remote: RemoteState;
  readonly turn: Turn;
}

/** What an agent is doing, as its program reports it. */
interface Turn {
  activity?: AgentActivity;
  /** Since when its activity is what it is. */
  since: number;
  /** No event told it: it was read from the screen, which may lag behind. */
  seen?: boolean;
  /** Its work was cut off before this turn. */
  afterCutOff?: boolean;
  /** Mail of other agents is all that it was told in this turn; undefined until it was told something. */
  isOnMail?: boolean;
  /** What went on when its last turn ended; absent while it does something. */
  background?: BackgroundWork;
  /** When it last did something. */
  busyAt: number;
  clock: WorkClock;
  /** What it asked last: it may ask several times at once, and its screen shows one after the other. */
  asked: readonly (readonly AskQuestion[])[];
  /** Its last plan. */
  plan?: Extract<AgentEvent, { type: "plan" }>;
  stats?: StatusReading;
  cost: number;
  /** Its program reports each request exactly, so the totals of its status readings don't count. */
  exact: boolean;
  seenRequests: Set<string>;
  bills: Bills;
}

export type TurnNow = Pick<Turn, "activity" | "since" | "seen" | "background">;

export function becomes({ turn }: Agent, activity: AgentActivity | undefined): void {
  if (activity !== turn.activity) turn.since = steadyNow();
  turn.activity = activity;
  turn.seen = false;
  turn.background = undefined;
  // What it asks next may show before anything tells of it.
  if (isTurnOver(activity)) Object.assign(turn, { asked: [], plan: undefined });
}

/** By what its program last reported. */
export const seemsAtRest = ({ turn }: Agent): boolean => isTurnOver(turn.activity);

/** How long after a message its program may take to report the turn. */
const TURN_BEGINS_MS = 1_000;

/** Nothing is under way in it: its conversation may be cleared, rewound, or taken into a new launch. */
export function isAtRest(agent: Agent): boolean {
  const { stint, turn } = agent;
  const begins = stint && stint.submittedAt > turn.busyAt && steadyNow() - stint.submittedAt < TURN_BEGINS_MS;
  return seemsAtRest(agent) && !begins;
}

/** Its turn goes on, or failed; or its subagents go on. */
export const hasWork = ({ turn }: Agent): boolean => !isResting(turn.activity) || delegates(turn);

/** An earlier program of its left work undone, and it didn't go on since. */
export const isCutOff = (agent: Agent): boolean => agent.record.atWork === true && !hasWork(agent);

/** Subagents of its own go on although its turn is over: its program's end would be theirs. */
export const delegates = ({ background }: Pick<TurnNow, "background">): boolean =>
  (background?.subagents.length ?? 0) > 0;

/** Its subagents go on, though no event tells so. */
export const stillDelegates = ({ stint }: Agent): BackgroundWork | undefined =>
  stint?.subagents.size ? { subagents: [...stint.subagents.keys()], commands: 0 } : undefined;

/** What it does, in a word, with what its subagents go on with. */
export const doing = (turn: Pick<TurnNow, "activity" | "background">): AgentActivity =>
  delegates(turn) ? "delegating" : (turn.activity ?? "idle");

/** Its program's end would cut something off: a turn, or the work of its subagents. */
export const isBusy = (agent: Agent): boolean => !isAtRest(agent) || delegates(agent.turn);

/** Its program runs, or is about to again; an agent on its way to sleep counts as asleep. */
export const isAwake = ({ stint, relaunch, starting }: Agent): boolean =>
  relaunch || (stint ? !stint.stopping : starting?.stopped === false);

/**
 * Its program starts, or starts again: what is typed now would be lost, or be answered by an agent without the office's
 * tools.
 */
export const isStarting = ({ stint, relaunch, starting, comesBack }: Agent): boolean =>
  relaunch || (stint ? !(stint.ready && stint.knowsOffice) : comesBack || starting?.stopped === false);

/** What a window hears about the agent's activity. */
export function activityEvent(
  { record }: Agent,
  activity: AgentActivity,
  detail?: string,
): AgentEvent & { type: "activity" } {
  const { id: agentId, sessionId } = record;
  return { type: "activity", agentId, sessionId, activity, ...(detail && { detail }) };
}
