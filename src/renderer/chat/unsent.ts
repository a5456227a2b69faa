// What stands in the message boxes, or left them and hasn't reached its agent, outlives the window and the app.
import { isRecord } from "../../shared/clean";
import { written } from "../../shared/pasted";
import { isCommand, together } from "../../shared/queue";
import type { ComingBack, Unsent } from "../../shared/unsent";
import { unspaced } from "../../shared/words";
import { onHalfMade } from "../prompts/useHalfMade";
import { keepTyped } from "../ui/keepTyped";
import { qm } from "../ui/qm";
import { type Box, isEmpty, messageOf, type Parts } from "./composer/box";

const leaving = new Map<string, Unsent["leaving"]>();
/** Until the page has what was kept, nothing takes its place. */
let recalled = Promise.resolve();

const others = new Set<(agentId: string) => string>();
/** More that is kept with what stands in an agent's box, and goes on there: words on its cards. Returns what ends that. */
export function keepToo(words: (agentId: string) => string): () => void {
  others.add(words);
  return () => others.delete(words);
}
const besides = (agentId: string) =>
  [...others]
    .map((words) => words(agentId))
    .filter(Boolean)
    .join("\n");
/** What was last kept of those. */
const keptBesides = new Map<string, string>();

/** A picture's preview goes with the page. */
const lasting = (parts: Parts): Parts & { text: string } => ({
  ...parts,
  text: messageOf(parts),
  attachments: parts.attachments.map(({ preview: _, ...attachment }) => attachment),
});

/** Settles when the main process is told, or will be as soon as there is time. */
function keep(agentId: string, box: Box, atOnce = false): Promise<void> {
  const tell = () => {
    const own = box.parts();
    const more = besides(agentId);
    keptBesides.set(agentId, more);
    const parts = { ...own, words: together([own.words, written(more)].filter(Boolean)) };
    qm.keepUnsent(agentId, {
      boxed: isEmpty(parts) ? [] : [lasting(parts)],
      leaving: leaving.get(agentId) ?? [],
    });
  };
  return recalled.then(() => keepTyped(`message ${agentId}`, tell, atOnce));
}

/** Keeps whatever will stand in that box. */
export function keepBox(agentId: string, box: Box): void {
  box.state.subscribe((now, before) => {
    if (now.text === before.text && now.quotes === before.quotes && now.attachments === before.attachments) return;
    void keep(agentId, box);
  });
  onHalfMade(() => {
    if (besides(agentId) !== (keptBesides.get(agentId) ?? "")) void keep(agentId, box);
  });
}

/** Keeps what was taken out of the box until it is sent, or stands there again. */
export async function keepWhile(
  agentId: string,
  box: Box,
  parts: Parts,
  sending: Promise<unknown>,
  at = Date.now(),
): Promise<void> {
  const its = { parts: lasting(parts), text: messageOf(parts), at };
  leaving.set(agentId, [...(leaving.get(agentId) ?? []), its]);
  // A window that closes now must not leave it as a draft, to be sent twice.
  void keep(agentId, box, true);
  await sending;
  leaving.set(
    agentId,
    leaving.get(agentId)!.filter((one) => one !== its),
  );
  void keep(agentId, box, true);
}

/** So long after it was typed a message may be in the program's box alone, and not in its conversation. */
const RECORDED_MS = 3_000;

/** Settles when a message that was sent has to be in the conversation. Of commands that tells nothing. */
export const isRecorded = (parts: Parts): Promise<void> =>
  new Promise((done) => setTimeout(done, isCommand(messageOf(parts)) ? 0 : RECORDED_MS));

/** Keeps at once what came back into the box: from now on nothing else has it. */
export async function keepBack(agentId: string, box: Box, { id, text: words }: ComingBack): Promise<void> {
  const isBack = ({ text }: Unsent["leaving"][number]) => unspaced(words).includes(unspaced(text));
  leaving.set(agentId, leaving.get(agentId)?.filter((one) => !isBack(one)) ?? []);
  await keep(agentId, box, true);
  qm.isBack(id);
}

const isParts = (value: unknown): value is Parts =>
  isRecord(value) &&
  typeof value.words === "string" &&
  [value.quotes, value.attachments].every((list) => Array.isArray(list) && list.every(isRecord));

/** Puts back what a page before this one had, and what came back when there was none. */
export function recallUnsent(
  boxOf: (agentId: string) => Box,
  comeBack: (agentId: string, what: ComingBack) => void,
): void {
  const recall = async () => {
    for (const { agent, boxed, back } of await qm.takeUnsent()) {
      for (const parts of boxed) if (isParts(parts)) boxOf(agent).putBack(parts);
      for (const one of back) comeBack(agent, one);
    }
  };
  recalled = recall().catch(() => {});
}
