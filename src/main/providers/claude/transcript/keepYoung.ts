import { readdir, stat, utimes } from "node:fs/promises";
import { join } from "node:path";
import { DAY } from "../../../../shared/times";
import { numberOf } from "../json";
import { settingsOf } from "../settingsFiles";

/**
 * Claude Code deletes what nobody wrote to for 30 days, or as many as its settings name, and an agent may sleep longer. Its
 * conversation, and what lies beside it, never looks older than half that time: the latest ones stay in their order, by which
 * people find them, and Claude Code goes on with the last one.
 */
export async function keepYoung(conversation: string, configDir?: string): Promise<void> {
  const settings = await Promise.all([settingsOf(), settingsOf(configDir)]);
  const days = Math.min(...settings.map(({ cleanupPeriodDays }) => numberOf(cleanupPeriodDays) || 30));
  const young = new Date(Date.now() - (days * DAY) / 2);
  const beside = conversation.replace(/\.jsonl$/, "");
  const names = await readdir(beside, { recursive: true }).catch(() => []);
  for (const path of [conversation, ...names.map((name) => join(beside, name))]) {
    const entry = await stat(path).catch(() => undefined);
    if (entry && entry.mtime < young) await utimes(path, young, young);
  }
}
