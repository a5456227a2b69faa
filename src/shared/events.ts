// What agent programs report while they run, as it reaches the windows.
import type { AgentActivity } from "./agents";

interface AskOption {
  label: string;
  description: string;
}

export interface AskQuestion {
  question: string;
  header: string;
  options: AskOption[];
  multiSelect: boolean;
}

export type TaskStatus = "pending" | "in_progress" | "completed" | "deleted";

/** What an agent sends out of its folder. */
export type Parcel = "commit" | "push" | "pr";

interface EventBase {
  agentId: string;
  sessionId: string;
}

export interface ActivityEvent extends EventBase {
  type: "activity";
  activity: AgentActivity;
  tool?: string;
  detail?: string;
  /** The addressee of a message to another agent. */
  target?: string;
  mode?: string;
  /** Set when one of the program's own subagents is meant. */
  subagentId?: string;
  /** What goes on although the turn is over; its end begins another turn. */
  background?: BackgroundWork;
  /** Its own command has just done that. */
  sent?: Parcel;
  /** The turn didn't end by itself: the person stopped it. */
  cutOff?: true;
}

export interface BackgroundWork {
  /** The ids of the program's own subagents that still work. */
  subagents: string[];
  /** Everything else: a command may be a server that never ends. */
  commands: number;
  /** Its program will go on by itself at some time. One that starts at this time or later may not. */
  wakesUntil?: number;
}

export type QuestionEvent = EventBase & { type: "question"; questions: AskQuestion[] };

export type AgentEvent =
  | ActivityEvent
  | (EventBase & { type: "plan"; plan: string; steps: string[] })
  | QuestionEvent
  | (EventBase & { type: "task"; id: string; subject?: string; status?: TaskStatus })
  | (EventBase & { type: "mode"; mode: string })
  | (EventBase & { type: "session-start" })
  /** With what the program said last when it ended before it was ready, and whether that cut a turn off. */
  | (EventBase & { type: "session-end"; lastLine?: string; cutOff?: true })
  | (EventBase & { type: "subagent-start"; subagentId: string; subagentType: string })
  | (EventBase & { type: "subagent-stop"; subagentId: string });

/** A tool request that is held open until the person decides. */
export interface PermissionCard {
  id: string;
  agentId: string;
  sessionId: string;
  tool: string;
  /** The whole command, path or address. */
  detail: string;
  options?: string[];
  title?: string;
  /** One file, or a site that its Preview asks about; absent for a tool that it may not use without asking. */
  kind?: "file" | "site";
  /** A subagent asks: the agent's own terminal doesn't show it. */
  fromSubagent?: true;
  /** The subagent inside the agent's own program that asks. */
  subagentId?: string;
  /** The call that waits, as the conversation names it. */
  toolUseId?: string;
}

export type PermissionDecision = "allow" | "deny" | { option: number };

/** A menu of the agent's program that has no card of its own. */
export interface TerminalMenu {
  title: string;
  context: string;
  options: string[];
  hint: string;
  /** Absent means that it can be cancelled. */
  cancellable?: false;
  /** It can be answered in the terminal alone. */
  terminalOnly?: true;
}

/** The person's answer to one question. */
export interface QuestionAnswer {
  picks: number[];
  other?: string;
}

export type RemoteState =
  { state: "off" } | { state: "starting" } | { state: "on"; link: string } | { state: "unavailable"; reason: string };

/** The side question that the program shows over its conversation. */
export interface BtwOverlay {
  question: string;
  answer: string | null;
}

export interface LimitReading {
  /** Share of the allowance used, in percent. */
  pct: number;
  resetsAt: number;
}

export interface AccountLimits {
  fiveHour: LimitReading | null;
  sevenDay: LimitReading | null;
}

/** An agent's running figures. */
export interface StatusReading {
  sessionId: string;
  model: string | null;
  contextPct: number | null;
  costUsd: number;
  linesAdded: number;
  linesRemoved: number;
  effort: string | null;
  fast: boolean;
  limits: AccountLimits;
  tokenTotals?: { input: number; output: number };
  tokens?: { input: number; output: number };
}

/** One terminal's kept output: the last characters and how many there ever were. */
export interface PtyBuffer {
  text: string;
  end: number;
}

/** Why a message leaves the conversation again and comes back to the message box. */
export type PrefillReason = "stop" | "rewind" | "refused";
