// What is being written and is saved nowhere yet outlives its view, the window and the app.
import { keepTyped } from "./keepTyped";
import { qm } from "./qm";

const written = new Map<string, object>();

/** Takes over what windows left that are gone. */
export async function recallAll(): Promise<void> {
  for (const [key, value] of await qm.takeWriting()) if (!written.has(key)) written.set(key, value);
}

/** Without a value nothing is kept. */
export function keepWriting<T extends object>(key: string, value: T | undefined): void {
  if (value) written.set(key, value);
  else if (!written.delete(key)) return;
  keepTyped(key, () => qm.keepWriting(key, written.get(key) ?? null));
}

/** What was typed since a text went out is the next one. */
export const sinceSent = (now: string, sent: string) => (now.startsWith(sent) ? now.slice(sent.length) : now);

export const recallWriting = <T extends object>(key: string) => written.get(key) as T | undefined;
