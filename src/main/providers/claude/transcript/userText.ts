// Reads the user's texts in a transcript: typed ones, and many that the program wraps in markup of its own.
import type { ChatItem } from "../../../../shared/chat";
import { unwrapPasted } from "../../../../shared/pasted";

/** What the first element of that name holds, or nothing without one. */
function element(text: string, name: string): string | undefined {
  const open = `<${name}>`;
  const from = text.indexOf(open);
  const to = from < 0 ? -1 : text.indexOf(`</${name}>`, from);
  return to < 0 ? undefined : text.slice(from + open.length, to);
}

interface TaskNotification {
  taskId: string;
  status: string;
  summary: string;
  event: string;
}

/** What the program says of a task is a whole element; a person may begin with the start of one. */
export const isTaskNotification = (text: string): boolean =>
  text.trimStart().startsWith("<task-notification>") && element(text, "task-notification") !== undefined;

function parseTaskNotification(text: string): TaskNotification | null {
  if (!text.trimStart().startsWith("<task-notification>")) return null;
  const field = (name: string) => element(text, name)?.trim() ?? "";
  return { taskId: field("task-id"), status: field("status"), summary: field("summary"), event: field("event") };
}

const HANDBACK =
  /<agent-message\b[^>]*\bfrom="([^"]*)"[^>]*>\r?\n\[Subagent hand-back\].*?The report follows:.*\r?\n([\s\S]*)\r?\n<\/agent-message>/;

/** The report that a subagent handed back; the program indents it by two blanks. */
export function parseHandback(text: string): { agentId: string; body: string } | null {
  const [, agentId, report] = text.match(HANDBACK) ?? [];
  return agentId === undefined ? null : { agentId, body: report!.replace(/^ {2}/gm, "").trim() };
}

const COLOURS = /\x1b\[[\d;]*m|\[\d+(?:;\d+)*m/g;
const COMPACT_HOOK = /^(?:Pre|Post)Compact .*completed successfully/;

function commandOutput(raw: string): { text: string; detail: string } | undefined {
  const lines = raw.replace(COLOURS, "").split("\n");
  const printed = lines.filter((line) => !COMPACT_HOOK.test(line.trim())).join("\n");
  const [first = "", ...rest] = printed.trim().split("\n");
  if (!first || /^Compacted\b/.test(first)) return undefined;
  return { text: first, detail: rest.join("\n").trim() };
}

function taskNote(id: string, at: number, { taskId, status, summary, event }: TaskNotification): ChatItem[] {
  const note = { kind: "note", id, at } as const;
  const watched = summary.match(/^Monitor event:\s*(?:"([\s\S]*)"|([\s\S]*))$/);
  if (watched && status !== "completed") {
    const text = watched[1] ?? watched[2]!;
    return [{ ...note, text, event: "monitor", key: taskId || text, ...(event && { detail: event }) }];
  }
  const items: ChatItem[] = [];
  if (taskId) {
    const task = { ...note, event: "monitor", key: taskId } as const;
    // What a watched command printed last comes along with its end.
    if (event) items.push({ ...task, id: `${id}:last`, text: /"(.*)"/s.exec(summary)?.[1] ?? summary, detail: event });
    items.push({ ...task, id: `${id}:over`, text: "", ended: true });
  }
  if (status !== "completed" && summary) items.push({ ...note, text: summary, event: "failed", tone: "bad" });
  return items;
}

export function typedText(id: string, at: number, raw: string): ChatItem[] {
  const text = unwrapPasted(raw).trim();
  return text ? [{ kind: "user", id, at, text }] : [];
}

/**
 * The items that one user text stands for, where nothing tells who typed it. The program's markup counts only where a
 * text begins with it: a person who writes about it is still heard.
 */
export function userText(id: string, at: number, raw: string): ChatItem[] {
  const text = unwrapPasted(raw).trim();
  if (!text) return [];
  const base = { id, at };
  if (text.startsWith("[Request interrupted by user")) {
    return [{ ...base, kind: "note", text: "Interrupted", event: "interrupted" }];
  }
  if (text.startsWith("<command-")) {
    const name = element(text, "command-name")?.trim();
    if (name) return [{ ...base, kind: "command", name, args: element(text, "command-args")?.trim() ?? "" }];
  }
  if (text.startsWith("<bash-input>")) {
    const command = element(text, "bash-input");
    if (command !== undefined) return command.trim() ? [{ ...base, kind: "shell", command }] : [];
  }
  if (/^<bash-std(?:out|err)>/.test(text)) {
    const [stdout, stderr] = [element(text, "bash-stdout"), element(text, "bash-stderr")];
    if (stdout !== undefined || stderr !== undefined) {
      return [{ ...base, kind: "shell-out", stdout: stdout ?? "", stderr: stderr ?? "" }];
    }
  }
  const local = /^<(local-command-std(?:out|err))>/.exec(text)?.[1];
  if (local) {
    const output = commandOutput(element(text, local) ?? "");
    if (!output) return [];
    return [
      { ...base, kind: "note", text: output.text, event: "command", ...(output.detail && { detail: output.detail }) },
    ];
  }
  const task = parseTaskNotification(text);
  if (task) return taskNote(id, at, task);
  if (/^<(?:local-command-caveat|system-reminder|command-message)\b/.test(text)) return [];
  return typedText(id, at, raw);
}
