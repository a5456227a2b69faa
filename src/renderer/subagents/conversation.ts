// A subagent's conversation as it stands beside its agent's chat.
import type { ChatItem, SubagentInfo, ToolItem } from "../../shared/chat";
import { wordOf } from "../../shared/clean";
import type { SubagentState } from "../../shared/subagents";

const FORK = "<fork-boilerplate>";
const TAB_LENGTH = 26;
const MIN_WIDTH = 320;
/** As much of the office stays in sight. */
const OFFICE = 160;

const DOING: [tools: string[], words: string][] = [
  [["Bash"], "running a command"],
  [["Read", "Grep", "Glob", "WebFetch", "WebSearch"], "reading"],
  [["Edit", "Write", "NotebookEdit"], "writing code"],
  [["Agent", "Task"], "delegating"],
];

/** One that was forked begins with its agent's own call and standing instructions: shown is its task instead. */
export function trimFork(items: readonly ChatItem[]): readonly ChatItem[] {
  const first = items[0];
  const isFork = (item: ChatItem) => item.kind === "user" && item.text.startsWith(FORK);
  if (first?.kind !== "tool" || !["Agent", "Task"].includes(first.name) || !items.some(isFork)) return items;
  const { id, at, input, toolUseId } = first;
  const text = wordOf(input.prompt) ?? wordOf(input.description) ?? "";
  const isCopied = (item: ChatItem) => item === first || (item.kind === "tool-result" && item.toolUseId === toolUseId);
  return [{ kind: "user", id, at, text }, ...items.filter((item) => !isCopied(item) && !isFork(item))];
}

/** What it does right now. */
export function liveLine(items: readonly ChatItem[], state: SubagentState): string | undefined {
  if (state !== "working") return undefined;
  const answered = new Set(items.flatMap((item) => (item.kind === "tool-result" ? item.toolUseId : [])));
  const open = items.findLast((item): item is ToolItem => item.kind === "tool" && !answered.has(item.toolUseId));
  if (!open) return "thinking";
  return DOING.find(([tools]) => tools.includes(open.name))?.[1] ?? "using a tool";
}

export const signature = (items: readonly ChatItem[]): string => `${items.length}:${items.at(-1)?.id ?? ""}`;

export function tabLabel({ description, type }: Pick<SubagentInfo, "description" | "type">): string {
  const name = description.trim() || type;
  return name.length > TAB_LENGTH ? `${name.slice(0, TAB_LENGTH)}…` : name;
}

/** The width that the column gets of the one that is wanted. */
export const clampColumn = (wanted: number, windowWidth: number, chatWidth: number): number =>
  Math.round(Math.max(MIN_WIDTH, Math.min(wanted, windowWidth - chatWidth - OFFICE)));
