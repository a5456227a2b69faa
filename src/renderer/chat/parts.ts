// What other folders show in an agent's chat. Each brings it along with its view; the order is that of the page's table.
import type { ComponentType } from "react";
import type { IconName } from "../ui/icons";
import { groupSteps } from "./cards/foldedSteps";
import { registerToolCard, type ToolCardEntry } from "./cards/tools/registry";
import type { ChatRow, UserRow } from "./row";

/** The chat that a part stands in. */
export interface Here {
  agentId: string;
  agentName: string;
  asleep: boolean;
  /** The agent says that it works. */
  working: boolean;
}

export interface ReadAlong {
  agentId: string;
  rows: readonly ChatRow[];
  /** They are the whole conversation. */
  whole: boolean;
}

/** An entry of the chat's menu. */
interface ChatAction {
  label: string;
  /** A small line under it. */
  about?: string;
  icon: IconName;
  /** Answers what the menu says about it for a moment. */
  run(agentId: string): Promise<string>;
}

/** Each part is drawn only while its chat is in sight; what it holds, as a text half written, stays. */
export interface ChatParts {
  /** Behind everything else. */
  Behind?: ComponentType<Here>;
  /** Bars above the conversation. */
  Top?: ComponentType<Here>;
  /** Ends the conversation, after the line that says that the agent works. */
  End?: ComponentType<Here>;
  /** Cards that ask the person, above the message box. What the agent's program asks stands before them. */
  Asks?: ComponentType<Here>;
  /** Beside the commands that go on running; only while the agent is awake. */
  Status?: ComponentType<Here>;
  /** Right above the message box. */
  AboveBox?: ComponentType<Here>;
  /** Reads along while its chat is in sight, and draws nothing: for what stands in the margins. */
  Reads?: ComponentType<ReadAlong>;
  /** Before and after each message of the person's, and after what the agent did; mostly nothing. */
  Margin?: ComponentType<{ agentId: string; rowId: string; before: boolean }>;
  menu?: readonly ChatAction[];
  /** Further entries at the menu's end, which change with the agent. */
  Menu?: ComponentType<{ agentId: string; close(): void }>;
  /** Folds runs of calls into rows of the kind "card"; those that would stand among the agent's steps go first. */
  foldFirst?(rows: readonly ChatRow[]): readonly ChatRow[];
  fold?(rows: readonly ChatRow[]): readonly ChatRow[];
  /** Draws messages that the app wrote for the person. */
  message?: {
    is(text: string): boolean;
    Card: ComponentType<{ row: UserRow }>;
    /** What a copy of the conversation says in its place; without it, the message as the agent got it. */
    copied?(row: UserRow): string;
  };
  /** Cards for the calls of its own tools. */
  toolCards?: readonly ToolCardEntry[];
}

declare module "../state/views" {
  interface View {
    /** What the folder shows in the agents' chats. */
    chat?: ChatParts;
  }
}

let all: readonly ChatParts[] = [];

/** Called once, before the first chat is drawn. */
export function fillChats(parts: readonly ChatParts[]): void {
  all = parts;
  for (const entry of parts.flatMap(({ toolCards = [] }) => toolCards)) registerToolCard(entry);
}

export const chatParts = (): readonly ChatParts[] => all;

const foldedBy = (name: "foldFirst" | "fold", rows: readonly ChatRow[]) =>
  all.reduce((folded, parts) => parts[name]?.(folded) ?? folded, rows);

/** The rows as a chat shows them: each run of calls or of small steps is one. */
export const foldRows = (rows: readonly ChatRow[]): readonly ChatRow[] =>
  foldedBy("fold", groupSteps(foldedBy("foldFirst", rows)));

const drawnBy = (text: string) => all.find(({ message }) => message?.is(text))?.message;

export const messageCardFor = (text: string) => drawnBy(text)?.Card;

export const copiedText = (row: UserRow): string => drawnBy(row.text)?.copied?.(row) ?? row.text;
