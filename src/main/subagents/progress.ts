// A subagent's conversation as lists show it: when it began, what it called.
import type { ChatItem, SubagentCall, ToolItem } from "../../shared/chat";
import { oneLine } from "../../shared/words";

const DETAIL_LENGTH = 60;
const DETAIL_FIELDS = ["command", "file_path", "pattern", "AbsolutePath", "Path"];

interface Progress {
  /** When it got its task; 0 before that. */
  startedAt: number;
  lastAt: number;
  calls: SubagentCall[];
}

const calls = new WeakMap<ToolItem, SubagentCall>();

/** Items stay the same from one look at a conversation to the next, and so do their calls. */
function callOf(item: ToolItem): SubagentCall {
  const known = calls.get(item);
  if (known) return known;
  const call = { at: item.at, name: item.name, detail: callDetail(item.input) };
  calls.set(item, call);
  return call;
}

function callDetail(input: Record<string, unknown>): string {
  const values = [...DETAIL_FIELDS.map((name) => input[name]), ...Object.values(input)];
  const text = values.find((value) => typeof value === "string" && value !== "");
  // A call may carry a whole file.
  return typeof text === "string" ? oneLine(text.slice(0, 10 * DETAIL_LENGTH)).slice(0, DETAIL_LENGTH) : "";
}

const looks = new WeakMap<readonly ChatItem[], Progress>();

/** The same list, asked again, isn't walked again. */
export function progressOf(items: readonly ChatItem[]): Progress {
  const known = looks.get(items);
  if (known) return known;
  const startedAt = items.find(({ kind }) => kind === "user")?.at ?? 0;
  const progress = {
    startedAt,
    lastAt: items.at(-1)?.at || startedAt,
    calls: items.flatMap((item) => (item.kind === "tool" ? callOf(item) : [])),
  };
  looks.set(items, progress);
  return progress;
}
