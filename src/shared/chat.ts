// A conversation as the chat shows it.

interface ItemBase {
  /** The same every time the same line is read again. */
  id: string;
  /** Milliseconds since the epoch, 0 when the program saved none. */
  at: number;
}

export interface HookFinding {
  ref: string;
  rule: string;
  text: string;
}

export interface HookReport {
  source?: string;
  event: string;
  title: string;
  issues?: number;
  findings: HookFinding[];
}

export type NoteEvent = "hook" | "compact" | "interrupted" | "command" | "monitor" | "failed";

export type UserItem = ItemBase & { kind: "user"; text: string };
type AssistantItem = ItemBase & { kind: "assistant"; text: string };
type ThinkingItem = ItemBase & { kind: "thinking" };
export type ToolItem = ItemBase & { kind: "tool"; toolUseId: string; name: string; input: Record<string, unknown> };
/** Why a call wasn't made. */
export interface Denial {
  /** The person said no; else a rule did. */
  byPerson: boolean;
  /** What was said with it, if anything. */
  words: string;
}

/** While the call ran the person stopped it, or its program ended; what it began may go on. */
export type CutOff = "stopped" | "ended";

export type ToolResultItem = ItemBase & {
  kind: "tool-result";
  toolUseId: string;
  text: string;
  isError: boolean;
  denied?: Denial;
  cutOff?: CutOff;
  images?: string[];
};
type ImageItem = ItemBase & { kind: "image"; mediaType: string; src: string };
type CommandItem = ItemBase & { kind: "command"; name: string; args: string };
type ShellItem = ItemBase & { kind: "shell"; command: string };
type ShellOutItem = ItemBase & { kind: "shell-out"; stdout: string; stderr: string };
export type NoteItem = ItemBase & {
  kind: "note";
  text: string;
  event: NoteEvent;
  detail?: string;
  detailLabel?: string;
  hook?: HookReport;
  tone?: "bad";
  key?: string;
  /** What it watched is over, or its wake-up has come. */
  ended?: boolean;
};
export type QueueItem = ItemBase & { kind: "queue"; op: "enqueue" | "dequeue" | "remove" | "popAll"; text: string };
type SubagentReportItem = ItemBase & { kind: "subagent-report"; agentId: string; body: string };

/** The office's own words that went along with the message before it. */
export type ToldItem = ItemBase & { kind: "told" };

export type ChatItem =
  | UserItem
  | AssistantItem
  | ThinkingItem
  | ToolItem
  | ToolResultItem
  | ImageItem
  | CommandItem
  | ShellItem
  | ShellOutItem
  | NoteItem
  | QueueItem
  | ToldItem
  | SubagentReportItem;

/** What stands behind a message and came with it: its pictures, and what hooks told, such as the app's own. */
export const goesAlong = (item: ChatItem): boolean =>
  item.kind === "told" || item.kind === "image" || (item.kind === "note" && item.event === "hook");

/** What a window gets of one agent's conversation. */
export interface ChatSnapshot {
  sessionId: string;
  items: ChatItem[];
  /** The first read is still under way; a reset follows when it ends. */
  loading: boolean;
  /** Older items can be asked for. */
  more: boolean;
  bytes: number;
  /** What waits for the program to run again. */
  undelivered?: string[];
  /** When the program was started: nothing waits in its queue from before, and it watches nothing from before. */
  queueSince?: number;
}

export interface SubagentCall {
  at: number;
  name: string;
  detail: string;
}

export interface SubagentInfo {
  agentId: string;
  toolUseId: string;
  type: string;
  description: string;
  startedAt: number;
  updatedAt: number;
  /** Absent while it works, and where nothing tells when it ended. */
  endedAt?: number;
  done: boolean;
  calls: SubagentCall[];
  result: string;
  depth: number;
  background: boolean;
  spawns: string[];
  stopped: boolean;
  model?: string;
}

export interface PastSession {
  id: string;
  title: string;
  updated: number;
  bytes: number;
}

export interface ListedSession extends PastSession {
  inUse: boolean;
  agentId?: string;
  agentName?: string;
}

/** One note of a project's shared memory. */
export interface MemoryNote {
  id: string;
  text: string;
  by: string;
  at: number;
}

/** Why no notes are made of a conversation. */
export const NOTHING_SAID = "Nothing to write down yet: this conversation is empty.";
