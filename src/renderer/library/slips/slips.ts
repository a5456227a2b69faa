// Sorts what the library did for an agent by the messages of its chat.
import { isUse, type LibraryUse } from "../../../shared/library/uses";
import { parseAgentMail } from "../../../shared/mail";
import { messageCardFor } from "../../chat/parts";
import type { ChatRow, ToolRow, UserRow } from "../../chat/row";

export interface Slip {
  id: string;
  /** Pointed at only; then read; then passed over; or read without having been pointed at. */
  state: "pointed" | "read" | "skipped" | "self";
  /** What the agent was told of it. */
  words?: string;
  /** What came up in its work and made the app point at it. */
  because?: string;
  reason?: string;
  /** From the pointing until it was read. */
  gapMs?: number;
  /** When it was pointed at, for one that belongs beside what the agent did just then. */
  at?: number;
}

/** The rules that went along with a message. */
type Refresh = { id: string; words?: string }[];

const within = (uses: readonly LibraryUse[], from: number, to: number) =>
  uses.filter(({ t }) => t >= from && t < to).sort((a, b) => a.t - b.t);

/** One for each item that was touched between those times. */
export function slipsFor(uses: readonly LibraryUse[], from: number, to: number): Slip[] {
  const slips = new Map<string, Slip & { since?: number }>();
  for (const { t, id, how, words, because, reason } of within(uses, from, to)) {
    const slip = slips.get(id);
    if (how === "triggered") {
      if (!slip) slips.set(id, { id, state: "pointed", words, because, since: t });
    } else if (how === "skipped") {
      if (slip?.state === "pointed") Object.assign(slip, { state: "skipped", reason });
    } else if (isUse(how)) {
      if (!slip) slips.set(id, { id, state: "self" });
      else if (slip.state === "pointed") Object.assign(slip, { state: "read", gapMs: t - slip.since! });
    }
  }
  return [...slips.values()]
    .filter(({ state, because }) => state !== "pointed" || because)
    .map(({ since, ...slip }) => (slip.because ? { ...slip, at: since } : slip));
}

function refreshFor(uses: readonly LibraryUse[], from: number, to: number): Refresh {
  const sent = new Map<string, Refresh[number]>();
  for (const { id, how, words, because } of within(uses, from, to)) {
    if (how === "triggered" && !because && !sent.has(id)) sent.set(id, { id, ...(words && { words }) });
  }
  return [...sent.values()];
}

/** What stands around one row of the conversation. */
export interface RowSlips {
  /** The launch before that message. */
  start?: LibraryUse;
  /** How many items were told in it every time. */
  told: number;
  slips: Slip[];
  refresh: Refresh;
}

/** The program asks for additions when a message is queued, and its conversation gives that message a later time. */
const HEARD_MS = 1_500;
/** So long what is added may take until the program notes it. */
const NOTED_MS = 30_000;

/** The conversation says with which message something went along; where it doesn't, their times do. */
function atTheirMessage(uses: readonly LibraryUse[], messages: readonly UserRow[]): LibraryUse[] {
  return uses.map((use) => {
    const { t, how, because } = use;
    if (how !== "triggered" || because) return use;
    const told = messages.find(({ toldAt = 0 }) => toldAt >= t && toldAt < t + NOTED_MS);
    if (told?.at) return { ...use, t: told.at };
    const message = messages.find(({ at = 0 }) => at >= t - HEARD_MS)?.at;
    return message === undefined || message <= t ? use : { ...use, t: message };
  });
}

const isOwn = (row: ChatRow): row is UserRow =>
  row.kind === "user" && !row.pending && !parseAgentMail(row.text) && !messageCardFor(row.text);

const callsIn = (row: ChatRow): readonly ToolRow[] => {
  if (row.kind === "tool") return [row];
  if (row.kind === "card") return row.calls;
  return row.kind === "group" ? row.steps.filter((step): step is ToolRow => step.kind === "tool") : [];
};

/** By the row's id. Of a conversation that isn't there from its beginning, nothing is known before its first message. */
export function slipsByRow(rows: readonly ChatRow[], log: readonly LibraryUse[], whole: boolean) {
  const messages = rows.filter(isOwn);
  const times = messages.map(({ at = 0 }) => at);
  const uses = atTheirMessage(log, messages);
  const calls = rows.flatMap((row) => callsIn(row).map(({ run }) => ({ rowId: row.id, at: run.at })));
  const found = new Map<string, RowSlips>();
  const of = (rowId: string): RowSlips => {
    const known = found.get(rowId) ?? { told: 0, slips: [], refresh: [] };
    found.set(rowId, known);
    return known;
  };

  for (const start of uses.filter(({ how }) => how === "started")) {
    const at = times.findIndex((time) => time >= start.t);
    if (at < 0 || (at === 0 && !whole)) continue;
    const told = uses.filter(({ how, launch }) => how === "delivered" && launch === start.launch).length;
    Object.assign(of(messages[at]!.id), { start, told });
  }
  messages.forEach(({ id }, at) => {
    const [from, to] = [times[at]!, times[at + 1] ?? Number.POSITIVE_INFINITY];
    const here = calls.filter((call) => call.at >= from && call.at < to);
    for (const slip of slipsFor(uses, from, to)) {
      const { at: pointed } = slip;
      const beside = pointed === undefined ? undefined : here.findLast((call) => call.at <= pointed);
      of(beside?.rowId ?? id).slips.push(slip);
    }
    const refresh = refreshFor(uses, from, to);
    if (refresh.length > 0) of(id).refresh = refresh;
  });
  return found;
}
