// What stands in the message boxes, or left them and hasn't reached its agent, outlives the window and the app.
import { isRecord } from "../../shared/clean";
import { qm } from "../ui/qm";
import type { Box, Parts } from "./composer/box";

/** So little of what was typed may be lost. */
const KEEP_MS = 500;

const leaving = new Map<string, Set<Parts>>();
const timers = new Map<string, ReturnType<typeof setTimeout>>();

const isEmpty = ({ words, quotes, attachments }: Parts) => !words && !quotes.length && !attachments.length;
/** A picture's preview goes with the page. */
const lasting = (parts: Parts): Parts => ({
  ...parts,
  attachments: parts.attachments.map(({ preview: _, ...attachment }) => attachment),
});

function keepSoon(agentId: string, box: Box): void {
  if (timers.has(agentId)) return;
  const keep = () => {
    timers.delete(agentId);
    const boxed = [box.parts()].filter((parts) => !isEmpty(parts)).map(lasting);
    qm.keepUnsent(agentId, { boxed, leaving: [...(leaving.get(agentId) ?? [])].map(lasting) });
  };
  timers.set(agentId, setTimeout(keep, KEEP_MS));
}

/** Keeps whatever will stand in that box. */
export function keepBox(agentId: string, box: Box): void {
  box.state.subscribe((now, before) => {
    if (now.text === before.text && now.quotes === before.quotes && now.attachments === before.attachments) return;
    keepSoon(agentId, box);
  });
}

/** Keeps what was taken out of the box until it is sent, or stands there again. */
export async function keepWhile(agentId: string, box: Box, parts: Parts, sending: Promise<void>): Promise<void> {
  const its = leaving.get(agentId) ?? new Set();
  leaving.set(agentId, its.add(parts));
  keepSoon(agentId, box);
  try {
    await sending;
  } finally {
    its.delete(parts);
    keepSoon(agentId, box);
  }
}

const isParts = (value: unknown): value is Parts =>
  isRecord(value) &&
  typeof value.words === "string" &&
  [value.quotes, value.attachments].every((list) => Array.isArray(list) && list.every(isRecord));

/** Puts back what a page before this one had. */
export async function recallUnsent(boxOf: (agentId: string) => Box): Promise<void> {
  for (const { agent, boxed } of await qm.takeUnsent()) {
    for (const parts of boxed) if (isParts(parts)) boxOf(agent).putBack(parts);
  }
}
