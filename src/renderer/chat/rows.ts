// The items of a conversation as the rows that the chat draws.
import type { NoteItem, ToolItem, ToolResultItem } from "../../shared/chat";
import { parseHandoff } from "../../shared/handoff";
import { isAwaitCall, isSpawnCall, spawnLabel } from "../../shared/subagents";
import { gather } from "./gather";
import { pendingRows } from "./pending";
import type {
  AssistantRow,
  ChatRow,
  DelegationCall,
  NoteRow,
  PageItem,
  PendingSend,
  ThinkingRow,
  ToolRun,
} from "./row";

/** A turn that took longer says so on its last reply. */
const LONG_TURN_MS = 8_000;
/** A longer gap before a thought is a conversation that was taken up again. */
const MAX_THINK_MS = 900_000;
const COMPACTED = "Conversation compacted";
const SUMMARY = "Conversation summary";

const textOr = (value: unknown, other: string): string => (value === undefined || value === null ? other : `${value}`);

function delegationCall(item: ToolItem, result: ToolResultItem | undefined): DelegationCall | undefined {
  const { name, input, toolUseId } = item;
  const run = runOf(item, result);
  if (isSpawnCall(name)) {
    const description = spawnLabel(textOr(input.task, "subagent"));
    return { toolUseId, description, subagentType: textOr(input.provider, "agent"), run };
  }
  if (name !== "Agent" && name !== "Task") return undefined;
  const description = textOr(input.description ?? input.subagent_type, "subagent");
  return { toolUseId, description, subagentType: textOr(input.subagent_type, "agent"), run };
}

function runOf({ id, at, name, input }: ToolItem, result: ToolResultItem | undefined): ToolRun {
  const run: ToolRun = { id, at, name, input };
  if (!result) return run;
  run.result = { text: result.text, isError: result.isError };
  if (result.images?.some(Boolean)) run.images = result.images;
  const sec = Math.round((result.at - at) / 1000);
  if (sec >= 1) run.sec = sec;
  return run;
}

function noteRow({ id, at, text, detail, detailLabel, hook, event, tone, key, ended }: NoteItem): NoteRow {
  return {
    kind: "note",
    id,
    at,
    text,
    ...(detail !== undefined && { detail }),
    ...(detailLabel && { detailLabel }),
    ...(hook && { hook }),
    ...(event && { event }),
    ...(tone && { tone }),
    ...(key && { key }),
    ...(ended && { ended }),
  };
}

/** A compaction and the summary it leaves are one row, whichever comes first. */
function addNote(rows: ChatRow[], item: NoteItem): void {
  const last = rows.at(-1);
  const note = last?.kind === "note" ? last : undefined;
  if (item.detail !== undefined && note?.text.startsWith(COMPACTED) && note.detail === undefined) {
    note.detail = item.detail;
    return;
  }
  const row = noteRow(item);
  if (item.detail === undefined && item.text.startsWith(COMPACTED) && note?.text === SUMMARY) {
    rows.pop();
    if (note.detail !== undefined) row.detail = note.detail;
  }
  rows.push(row);
}

/** What a hook said goes onto the reply that follows it, unless the person spoke first. */
function hooksOntoReplies(rows: readonly ChatRow[]): ChatRow[] {
  const moved = new Set<ChatRow>();
  const of = new Map<ChatRow, NonNullable<AssistantRow["hooks"]>>();
  rows.forEach((row, place) => {
    if (row.kind !== "note" || !row.hook) return;
    const { hook } = row;
    let near = hook.findings.length > 0 || (hook.issues ?? 0) > 0;
    for (let at = place + 1, between = true; at < rows.length; at++) {
      const next = rows[at]!;
      if (next.kind === "user" || next.kind === "command" || next.kind === "shell" || next.kind === "image") return;
      if (next.kind === "assistant") {
        near ||= between;
        if (near) {
          of.set(next, [...(of.get(next) ?? []), hook]);
          moved.add(row);
        }
        return;
      }
      between &&= next.kind === "thinking" || (next.kind === "note" && next.hook !== undefined);
    }
  });
  if (!moved.size) return [...rows];
  return rows
    .filter((row) => !moved.has(row))
    .map((row) => (of.has(row) ? { ...row, hooks: of.get(row)! } : row) as ChatRow);
}

function conversationRows(items: readonly PageItem[]): ChatRow[] {
  const results = new Map<string, ToolResultItem>();
  for (const item of items) if (item.kind === "tool-result") results.set(item.toolUseId, item);

  const rows: ChatRow[] = [];
  let turn: { start: number; end: number; reply?: AssistantRow } = { start: 0, end: 0 };
  let thought = 0;
  const endTurn = () => {
    const { start, end, reply } = turn;
    if (reply && start > 0 && end - start > LONG_TURN_MS) reply.took = Math.round((end - start) / 1000);
  };

  const addThought = (id: string, gap: number) => {
    let last = rows.at(-1);
    if (last?.kind !== "thinking") {
      last = { kind: "thinking", id };
      rows.push(last);
      thought = 0;
    }
    if (gap > 0 && gap <= MAX_THINK_MS) thought += gap;
    const took = Math.round(thought / 1000);
    if (took >= 1) (last as ThinkingRow).took = took;
  };

  const add = (item: Exclude<PageItem, ToolResultItem>, gap: number) => {
    const { id, at } = item;
    const last = rows.at(-1);
    switch (item.kind) {
      case "user":
        rows.push({ kind: "user", id, text: item.text, at });
        return;
      case "assistant":
        turn.reply = { kind: "assistant", id, text: item.text };
        rows.push(turn.reply);
        return;
      case "thinking":
        addThought(id, gap);
        return;
      case "tool": {
        if (isAwaitCall(item.name)) return;
        const result = results.get(item.toolUseId);
        const call = delegationCall(item, result);
        if (!call) rows.push({ kind: "tool", id, run: runOf(item, result) });
        else if (last?.kind === "delegation") last.calls.push(call);
        else rows.push({ kind: "delegation", id, calls: [call] });
        return;
      }
      case "subagent-report":
        rows.push({ kind: "report", id, agentId: item.agentId, body: item.body });
        return;
      case "image":
        rows.push({ kind: "image", id, src: item.src });
        return;
      case "handoff-out": {
        const handoff = parseHandoff(item.text);
        if (handoff) rows.push({ kind: "handoff-out", id, to: item.to, status: item.status, handoff, text: item.text });
        return;
      }
      case "shell":
        rows.push({ kind: "shell", id, command: item.command });
        return;
      case "shell-out": {
        const { stdout, stderr } = item;
        if (last?.kind === "shell" && !last.out) last.out = { stdout, stderr };
        else rows.push({ kind: "note", id, at, event: "command", text: [stdout, stderr].filter(Boolean).join("\n") });
        return;
      }
      case "command": {
        const above = item.name === "/compact" && last?.kind === "note" && last.text.startsWith(COMPACTED);
        rows.splice(above ? -1 : rows.length, 0, { kind: "command", id, name: item.name, args: item.args });
        return;
      }
      case "note":
        addNote(rows, item);
        return;
      case "queue":
        return;
      default:
        item satisfies never;
    }
  };

  let before: number | undefined;
  for (const item of items) {
    const gap = before === undefined ? 0 : item.at - before;
    before = item.at;
    if (item.kind === "tool-result") continue;
    if (item.kind === "user") {
      endTurn();
      turn = { start: item.at, end: item.at };
    }
    turn.end = item.at;
    add(item, gap);
  }
  endTurn();
  return gather(hooksOntoReplies(rows));
}

/** The conversation's rows, then what the person sent that it doesn't show yet. */
export function toRows(items: readonly PageItem[], sent: readonly PendingSend[]): ChatRow[] {
  return [...conversationRows(items), ...pendingRows(items, sent)];
}

/** The words of every message that waits in the program's queue. */
export function queuedTexts(rows: readonly ChatRow[]): string[] {
  return rows.flatMap((row) => (row.kind === "user" && row.pending && row.queued && row.text.trim()) || []);
}
