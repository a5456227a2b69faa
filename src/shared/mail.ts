// Mail between agents as it is typed into them, and read back by whoever shows it. These texts are a format.

import type { MailMessage } from "./agents";
import { TOOL } from "./mcp/office";
import { counted } from "./words";

/** Begins everything the office itself types into an agent. */
export const OFFICE_MARK = "[Quillmoor] ";

function replyTail(sender: string): string {
  return `When you have an answer, reply using the quillmoor ${TOOL.send_message} tool with to="${sender}" and expects_reply=false.`;
}

export const noReplyTail = "This is a reply to you. No reply is needed; carry on with your task.";

const tail = (sender: string, expectsReply: boolean) => (expectsReply ? replyTail(sender) : noReplyTail);

export function formatDelivery(sender: string, text: string, expectsReply: boolean): string {
  return `${OFFICE_MARK}Message from ${sender}: ${text}\n\n${tail(sender, expectsReply)}`;
}

/** `also` are the other agents that were told. */
export function formatBroadcast(sender: string, also: readonly string[], text: string, expectsReply: boolean): string {
  const others = also.length > 0 ? ` (also sent to: ${also.join(", ")})` : "";
  return `${OFFICE_MARK}Broadcast from ${sender}${others}: ${text}\n\n${tail(sender, expectsReply)}`;
}

/** What a sender that waits for an answer is told of mail that nobody read. */
export const unreadMail = (name: string): string =>
  `Your message to ${name} was not read: its program ended before that. Do not wait for an answer.`;

/** What an agent is told that would wait for good. */
export const notWoken =
  "Your program was started again, so you won't be woken as you had scheduled. If you still wait for something, look after it now or schedule it again.";

export interface AgentMail {
  from: string;
  body: string;
  expectsReply: boolean;
  broadcast?: { also: string[] };
}

const BROADCAST = /^\[Quillmoor\] Broadcast from ([^:\n(]+?)(?: \(also sent to: ([^)\n]*)\))?: ([\s\S]*)$/;
const MESSAGE = /^\[Quillmoor\] Message from ([^:\n]+): ([\s\S]*)$/;

/** The mail that a typed text is, or null. */
export function parseAgentMail(text: string): AgentMail | null {
  const broadcast = BROADCAST.exec(text);
  const [, from, rest] = broadcast ? [text, broadcast[1], broadcast[3]] : (MESSAGE.exec(text) ?? []);
  if (from === undefined || rest === undefined) return null;
  const expectsReply = rest.endsWith(`\n\n${replyTail(from)}`);
  const end = `\n\n${tail(from, expectsReply)}`;
  const body = rest.endsWith(end) ? rest.slice(0, -end.length) : rest;
  return { from, body, expectsReply, ...(broadcast && { broadcast: { also: broadcast[2]?.split(", ") ?? [] } }) };
}

/** How a broadcast went for one agent. */
export interface BroadcastRow {
  id: string;
  name: string;
  status: MailMessage["status"];
  reason?: string;
}

/** What the sender of a broadcast is told. */
export function formatBroadcastResult(id: string, rows: readonly Omit<BroadcastRow, "id">[]): string {
  const lines = rows.map(({ name, status, reason }) => {
    const why = reason ?? (status === "queued" ? "busy: it gets this when its turn ends" : "");
    return `${name}: ${status}${why && ` (${why})`}`;
  });
  const unsent = rows.some(({ status }) => status === "asleep" || status === "limit");
  const more = unsent
    ? " An agent marked asleep was not sent it: only the person can wake it, and you can send again once it is awake."
    : "";
  return [
    `Broadcast to ${counted(rows.length, "agent")} (id ${id}):`,
    ...lines,
    "",
    `Replies arrive as messages from each agent as it finishes; there is nothing to wait for.${more}`,
  ].join("\n");
}

interface BroadcastResult {
  id: string;
  rows: Omit<BroadcastRow, "id">[];
}

/** The broadcast that an answer tells of, or null. */
export function parseBroadcastResult(text: string): BroadcastResult | null {
  const [head, ...lines] = text.split("\n");
  const id = /^Broadcast to \d+ agents? \(id ([^)]+)\):$/.exec(head!)?.[1];
  if (!id || !lines.length) return null;
  const rows: BroadcastResult["rows"] = [];
  for (const line of lines) {
    const [, name, status, reason] = /^([^:]+): (delivered|queued|asleep|limit)(?: \((.*)\))?$/.exec(line) ?? [];
    if (!name) break;
    rows.push({ name, status: status as BroadcastRow["status"], reason: reason ?? "" });
  }
  return { id, rows };
}
