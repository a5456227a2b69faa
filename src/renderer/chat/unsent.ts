// What stands in the message boxes, or left them and hasn't reached its agent, outlives the window and the app.
import { isRecord } from "../../shared/clean";
import type { Unsent } from "../../shared/unsent";
import { qm } from "../ui/qm";
import { type Box, messageOf, type Parts } from "./composer/box";

/** So little of what was typed may be lost. */
const KEEP_MS = 500;

const leaving = new Map<string, Unsent["leaving"]>();
const timers = new Map<string, ReturnType<typeof setTimeout>>();
/** Until the page has what was kept, nothing takes its place. */
let recalled = Promise.resolve();

const isEmpty = ({ words, quotes, attachments }: Parts) => !words && !quotes.length && !attachments.length;
/** A picture's preview goes with the page. */
const lasting = (parts: Parts): Parts => ({
  ...parts,
  attachments: parts.attachments.map(({ preview: _, ...attachment }) => attachment),
});

function keepNow(agentId: string, box: Box): void {
  clearTimeout(timers.get(agentId));
  timers.delete(agentId);
  const keep = () => {
    const parts = box.parts();
    qm.keepUnsent(agentId, {
      boxed: isEmpty(parts) ? [] : [lasting(parts)],
      leaving: leaving.get(agentId) ?? [],
    });
  };
  void recalled.then(keep);
}

function keepSoon(agentId: string, box: Box): void {
  if (timers.has(agentId)) return;
  timers.set(
    agentId,
    setTimeout(() => keepNow(agentId, box), KEEP_MS),
  );
}

const lastActs = new Set<() => void>();
/** Puts more into the boxes as the page goes, before they are kept. Returns what ends that. */
export function beforeLeaving(act: () => void): () => void {
  lastActs.add(act);
  return () => lastActs.delete(act);
}

/** Keeps whatever will stand in that box. */
export function keepBox(agentId: string, box: Box): void {
  box.state.subscribe((now, before) => {
    if (now.text === before.text && now.quotes === before.quotes && now.attachments === before.attachments) return;
    keepSoon(agentId, box);
  });
  addEventListener("pagehide", () => {
    for (const act of lastActs) act();
    if (timers.has(agentId)) keepNow(agentId, box);
  });
}

/** Keeps what was taken out of the box until it is sent, or stands there again. */
export async function keepWhile(agentId: string, box: Box, parts: Parts, sending: Promise<void>): Promise<void> {
  const its = { parts: lasting(parts), text: messageOf(parts), at: Date.now() };
  leaving.set(agentId, [...(leaving.get(agentId) ?? []), its]);
  // A window that closes now must not leave it as a draft, to be sent twice.
  keepNow(agentId, box);
  await sending;
  leaving.set(
    agentId,
    leaving.get(agentId)!.filter((one) => one !== its),
  );
  keepNow(agentId, box);
}

const isParts = (value: unknown): value is Parts =>
  isRecord(value) &&
  typeof value.words === "string" &&
  [value.quotes, value.attachments].every((list) => Array.isArray(list) && list.every(isRecord));

/** Puts back what a page before this one had. */
export function recallUnsent(boxOf: (agentId: string) => Box): void {
  const recall = async () => {
    for (const { agent, boxed } of await qm.takeUnsent()) {
      for (const parts of boxed) if (isParts(parts)) boxOf(agent).putBack(parts);
    }
  };
  recalled = recall().catch(() => {});
}
