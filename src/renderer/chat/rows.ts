// The items of a conversation as the rows that the chat draws.
import type { NoteItem, ToolItem, ToolResultItem } from "../../shared/chat";
import { parseHandoff } from "../../shared/handoff";
import { isAwaitCall, isSpawnCall, parseSubagentResult, type SubagentResult, spawnLabel } from "../../shared/subagents";
import { gather } from "./gather";
import { pendingRows, type Waiting } from "./pending";
import type { AssistantRow, ChatRow, DelegationCall, NoteRow, PageItem, PendingSend, ToolRun } from "./row";

/** A turn that took longer says so on its last reply. */
const LONG_TURN_MS = 8_000;
/** What the agent works from. A command may come hours after the last message, and be answered too. */
const ASKS: ReadonlySet<PageItem["kind"]> = new Set(["user", "shell", "command"]);
/** What it does then; a note can come at any time. */
const WORK: ReadonlySet<PageItem["kind"]> = new Set(["assistant", "thinking", "tool"]);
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
    const answer = result && parseSubagentResult(result.text);
    return { toolUseId, description, subagentType: textOr(input.provider, "agent"), run, ...(answer && { answer }) };
  }
  if (name !== "Agent" && name !== "Task") return undefined;
  const description = textOr(input.description ?? input.subagent_type, "subagent");
  return { toolUseId, description, subagentType: textOr(input.subagent_type, "agent"), run };
}

function runOf({ id, at, name, input }: ToolItem, result: ToolResultItem | undefined): ToolRun {
  const run: ToolRun = { id, at, name, input };
  if (!result) return run;
  const { text, isError, denied, cutOff } = result;
  run.result = { text, isError, ...(denied && { denied }), ...(cutOff && { cutOff }) };
  if (result.images?.some(Boolean)) run.images = result.images;
  // The program writes that once it is back, maybe the next day.
  const sec = cutOff === "ended" ? 0 : Math.round((result.at - at) / 1000);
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
function hooksOntoReplies(rows: readonly ChatRow[]): readonly ChatRow[] {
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
  if (!moved.size) return rows;
  return rows
    .filter((row) => !moved.has(row))
    .map((row) => (of.has(row) ? { ...row, hooks: of.get(row)! } : row) as ChatRow);
}

/** What one turn gives: it begins with something said to the agent and holds all up to the next such word. */
interface Turn {
  items: readonly PageItem[];
  rows: readonly ChatRow[];
  /** Calls without a result, and results without a call. */
  open: readonly string[];
  late: readonly ToolResultItem[];
  /** What the agent was told of subagents that it waited for. */
  answers: readonly SubagentResult[];
}

function readTurn(items: readonly PageItem[], late?: ReadonlyMap<string, ToolResultItem>): Turn {
  const results = new Map(late);
  const calls = new Set<string>();
  for (const item of items) {
    if (item.kind === "tool-result") results.set(item.toolUseId, item);
    else if (item.kind === "tool") calls.add(item.toolUseId);
  }
  const answers: SubagentResult[] = [];
  const rows: ChatRow[] = [];
  let reply: AssistantRow | undefined;
  let thought = 0;

  const addThought = (id: string, gap: number) => {
    let last = rows.at(-1);
    if (last?.kind !== "thinking") {
      last = { kind: "thinking", id };
      rows.push(last);
      thought = 0;
    }
    if (gap > 0 && gap <= MAX_THINK_MS) thought += gap;
    const took = Math.round(thought / 1000);
    if (took >= 1) last.took = took;
  };

  const add = (item: Exclude<PageItem, ToolResultItem>, gap: number) => {
    const { id, at } = item;
    const last = rows.at(-1);
    switch (item.kind) {
      case "user":
        rows.push({ kind: "user", id, text: item.text, at });
        return;
      case "assistant":
        reply = { kind: "assistant", id, text: item.text };
        rows.push(reply);
        return;
      case "thinking":
        addThought(id, gap);
        return;
      case "tool": {
        const result = results.get(item.toolUseId);
        if (isAwaitCall(item.name)) {
          const answer = result && parseSubagentResult(result.text);
          if (answer && answer.status !== "working") answers.push(answer);
          return;
        }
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
      case "told": {
        const said = rows.find((row) => row.kind === "user");
        if (said) said.toldAt ??= at;
        return;
      }
      case "queue":
        return;
      default:
        item satisfies never;
    }
  };

  let start = 0;
  let end = 0;
  const sayLong = () => {
    if (reply && start > 0 && end - start > LONG_TURN_MS) reply.took = Math.round((end - start) / 1000);
    reply = undefined;
  };
  let isThrough = false;
  items.forEach((item, i) => {
    // What it watches, its own schedule or a subagent's report wakes an agent that had done its work.
    const news = item.kind === "subagent-report" || (item.kind === "note" && item.event === "monitor");
    if ((isThrough && news) || ASKS.has(item.kind)) {
      sayLong();
      start = item.at;
      isThrough = false;
    } else if (WORK.has(item.kind)) {
      end = item.at;
      isThrough = item.kind === "assistant";
    }
    if (item.kind !== "tool-result") add(item, i ? item.at - items[i - 1]!.at : 0);
  });
  sayLong();

  return {
    items,
    rows: hooksOntoReplies(rows),
    open: [...calls].filter((id) => !results.has(id)),
    late: [...results.values()].filter((result) => !calls.has(result.toolUseId)),
    answers,
  };
}

/** Turns that were read, by their first item: a long conversation is read again with every word that comes. */
const read = new WeakMap<PageItem, Turn>();

function turnOf(items: readonly PageItem[]): Turn {
  const known = read.get(items[0]!);
  if (known?.items.length === items.length && known.items.every((item, i) => item === items[i])) return known;
  const turn = readTurn(items);
  read.set(items[0]!, turn);
  return turn;
}

function conversationRows(items: readonly PageItem[], runsSince: number): ChatRow[] {
  const turns: Turn[] = [];
  let start = 0;
  for (let at = 1; at <= items.length; at++) {
    if (at < items.length && items[at]!.kind !== "user") continue;
    if (start < items.length) turns.push(turnOf(items.slice(start, at)));
    start = at;
  }
  // A result can come after the person has said something else.
  const late = new Map(turns.flatMap((turn) => turn.late.map((result) => [result.toolUseId, result] as const)));
  const whole = turns.map((turn) => (turn.open.some((id) => late.has(id)) ? readTurn(turn.items, late) : turn));
  return gather(
    withAnswers(
      whole.flatMap(({ rows }) => rows),
      whole.flatMap(({ answers }) => answers),
    ),
    runsSince,
  );
}

/** A subagent's answer may come long after the call that started it. */
function withAnswers(rows: readonly ChatRow[], answers: readonly SubagentResult[]): readonly ChatRow[] {
  if (!answers.length) return rows;
  const byId = new Map(answers.map((answer) => [answer.id, answer]));
  return rows.map((row) => {
    if (row.kind !== "delegation" || !row.calls.some(({ answer }) => answer && byId.has(answer.id))) return row;
    const calls = row.calls.map((call) => ({ ...call, answer: byId.get(call.answer?.id ?? "") ?? call.answer }));
    return { ...row, calls };
  });
}

/** Puts the window's own items among the program's by their time; one without a time keeps what follows it. */
export function mergeItems(items: readonly PageItem[], own: readonly PageItem[]): readonly PageItem[] {
  if (!own.length) return items;
  const all = [...items];
  for (const item of own.toSorted((a, b) => a.at - b.at)) {
    let place = all.length;
    while (place > 0 && all[place - 1]!.at > item.at) place--;
    all.splice(place, 0, item);
  }
  return all;
}

const NOTHING: Waiting & { runsSince: number } = { idleAt: 0, undelivered: [], runsSince: 0 };

const UNFINISHED: ReadonlySet<ChatRow["kind"]> = new Set(["user", "thinking", "tool"]);

/** Nobody goes on by itself with what it did when its program ended. */
function cutOff(rows: readonly ChatRow[], at: number, runsSince: number): NoteRow[] {
  const last = rows.findLast((row) => row.kind !== "note" || row.event !== "hook");
  if (!last || !UNFINISHED.has(last.kind) || at >= runsSince) return [];
  return [{ kind: "note", id: `${last.id}-cut`, at, text: "Cut off: its program ended", event: "interrupted" }];
}

/** Marks the calls that wait for the person's word. Those after one in its message haven't begun either. */
function withAsked(rows: ChatRow[], items: readonly PageItem[], asked: ReadonlySet<string>, asks: boolean): ChatRow[] {
  if (!asked.size && !asks) return rows;
  const ids = new Set(items.flatMap((item) => (item.kind === "tool" && asked.has(item.toolUseId) ? item.id : [])));
  const named = rows.findIndex((row) => row.kind === "tool" && ids.has(row.id));
  const first = named < 0 && asks ? rows.findLastIndex((row) => row.kind === "tool" && !row.run.result) : named;
  if (first < 0) return rows;
  return rows.map((row, at) =>
    at >= first && row.kind === "tool" && !row.run.result ? { ...row, run: { ...row.run, asks: true } } : row,
  );
}

const NONE: ReadonlySet<string> = new Set();

/**
 * The conversation's rows, then what waits. `asked` names the calls that the person is asked about; with `asks` they are
 * asked about one in any case, by a prompt that may not name it: then it is the newest.
 */
export function toRows(
  items: readonly PageItem[],
  sent: readonly PendingSend[],
  waiting = NOTHING,
  asked = NONE,
  asks = false,
): ChatRow[] {
  const rows = withAsked(conversationRows(items, waiting.runsSince), items, asked, asks);
  return [...rows, ...cutOff(rows, items.at(-1)?.at ?? 0, waiting.runsSince), ...pendingRows(items, sent, waiting)];
}
