// What the chat draws: one row for a message, a call with its result, a burst of small events.
import type { ComponentType } from "react";
import type { ChatItem, CutOff, Denial, HookReport, NoteEvent } from "../../shared/chat";
import type { Handoff } from "../../shared/handoff";
import type { SubagentResult } from "../../shared/subagents";
import type { ShowPicture } from "../text/pictures/pictures";
import type { Pack } from "./layout/arrange";

/** A hand-off that the agent sent: the window's own item among the program's. */
export interface HandoffItem {
  kind: "handoff-out";
  id: string;
  at: number;
  to: string;
  status: "queued" | "delivered" | "dropped";
  text: string;
}

export type PageItem = ChatItem | HandoffItem;

/** A message of the person's that the conversation may not show yet. */
export interface PendingSend {
  id: string;
  text: string;
  at: number;
  /** The agent was busy: its program holds it until the step is over. */
  queued: boolean;
}

export interface Firing {
  at: number;
  text: string;
}

/** One tool call with what became of it. */
export interface ToolRun {
  id: string;
  at: number;
  name: string;
  input: Record<string, unknown>;
  /** Absent while none has come. */
  result?: { text: string; isError: boolean; denied?: Denial; cutOff?: CutOff };
  /** It waits until the person has allowed it. */
  asks?: true;
  /** The result's pictures, when there is one; an empty entry is too large to show. */
  images?: string[];
  /** Whole seconds from the call to its result, from 1. */
  sec?: number;
  /** What a watched command printed. */
  firings?: Firing[];
  /** When what it watched was over, or when its wake-up came last. */
  ended?: number;
  /** A later call took this wake-up back. */
  cancelled?: true;
  /** The program that ran, watched or waited has ended since. */
  lost?: true;
}

export interface DelegationCall {
  toolUseId: string;
  description: string;
  subagentType: string;
  run: ToolRun;
  /** The last that the office told the agent of this subagent. */
  answer?: SubagentResult;
}

export interface UserRow {
  kind: "user";
  id: string;
  text: string;
  at?: number;
  /** When the office added words of its own to it. */
  toldAt?: number;
  /** The conversation doesn't hold it yet. */
  pending?: true;
  /** It waits until the agent's step is over. */
  queued?: boolean;
  /** Known only from the program's own queue. */
  waiting?: true;
  /** Its program ended before taking it up: it is said again when that runs. */
  undelivered?: true;
  /** The queue can be taken back here. */
  takeback?: true;
}

export interface AssistantRow {
  kind: "assistant";
  id: string;
  text: string;
  /** Whole seconds its turn took. */
  took?: number;
  hooks?: HookReport[];
}

export type ThinkingRow = { kind: "thinking"; id: string; took?: number };
export type ToolRow = { kind: "tool"; id: string; run: ToolRun };

export interface NoteRow {
  kind: "note";
  id: string;
  at: number;
  text: string;
  detail?: string;
  detailLabel?: string;
  hook?: HookReport;
  event?: NoteEvent;
  tone?: "bad";
  /** The watched task it belongs to. */
  key?: string;
  ended?: boolean;
  lines?: Firing[];
}

/** A run of steps an agent took between two replies. */
export interface GroupRow {
  kind: "group";
  id: string;
  steps: (ToolRow | ThinkingRow)[];
}

/** Calls that another folder draws as one card. */
export interface CardRow {
  kind: "card";
  id: string;
  calls: readonly ToolRow[];
  /** What earlier calls told of the names in these. */
  refs?: Readonly<Record<string, string>>;
  Card: ComponentType<CardProps>;
}

export interface CardProps extends Pick<CardRow, "calls" | "refs"> {
  agentId: string;
  agentName: string;
  /** The agent works, and this is the newest thing it did. */
  live: boolean;
  onImage: ShowPicture;
}

export type HandoffRow = {
  kind: "handoff-out";
  id: string;
  to: string;
  status: HandoffItem["status"];
  handoff: Handoff;
  text: string;
};

export type ChatRow =
  | UserRow
  | AssistantRow
  | ThinkingRow
  | ToolRow
  | NoteRow
  | GroupRow
  | CardRow
  | HandoffRow
  | { kind: "delegation"; id: string; calls: DelegationCall[] }
  | { kind: "report"; id: string; agentId: string; body: string }
  | { kind: "image"; id: string; src: string }
  | { kind: "shell"; id: string; command: string; out?: { stdout: string; stderr: string } }
  | { kind: "command"; id: string; name: string; args: string }
  | { kind: "events"; id: string; chips: NoteRow[] };

/** Rows that the look on screen folded into one chip. */
export interface PackRow extends Pack<ChatRow> {
  /** The rows it holds, before the chat folded steps together. */
  count: number;
}

/** What the conversation shows: a look may have put rows elsewhere. */
export type ShownRow = ChatRow | PackRow;
