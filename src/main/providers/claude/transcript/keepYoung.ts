import { readdir, stat, utimes } from "node:fs/promises";
import { join } from "node:path";
import { DAY } from "../../../../shared/times";

/**
 * Claude Code deletes what nobody wrote to for some weeks, and an agent may sleep longer. Its conversation, and what lies
 * beside that, never looks older than a day.
 */
export async function keepYoung(conversation: string): Promise<void> {
  const beside = conversation.replace(/\.jsonl$/, "");
  const names = await readdir(beside, { recursive: true }).catch(() => []);
  for (const path of [conversation, ...names.map((name) => join(beside, name))]) {
    const now = new Date();
    const entry = await stat(path).catch(() => undefined);
    if (entry && now.getTime() - entry.mtimeMs > DAY) await utimes(path, now, now);
  }
}
