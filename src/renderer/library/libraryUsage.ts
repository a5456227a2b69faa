// The use of the library's skills in the last 30 days, put in order.
import type { ListedItem } from "../../shared/library/items";
import type { ItemUsage } from "../../shared/library/uses";

export interface SkillUse {
  item: ListedItem;
  /** Missing for one that was never used. */
  use?: ItemUsage;
  /** Claude agents are given it unasked. */
  on: boolean;
}

/** The skills that were used, the most used first, and the others by name. */
export function splitUsage(
  items: readonly ListedItem[],
  usage: ReadonlyMap<string, ItemUsage>,
  claudeOff: readonly string[],
): { used: SkillUse[]; unused: SkillUse[] } {
  const off = new Set(claudeOff);
  const timesOf = ({ use }: SkillUse) => use?.used ?? 0;
  const skills = items
    .filter(({ kind }) => kind === "skill")
    .map((item): SkillUse => ({ item, use: usage.get(item.id), on: !off.has(item.id) }))
    .sort((a, b) => timesOf(b) - timesOf(a) || a.item.name.localeCompare(b.item.name));
  const from = skills.findIndex((skill) => timesOf(skill) === 0);
  const cut = from < 0 ? skills.length : from;
  return { used: skills.slice(0, cut), unused: skills.slice(cut) };
}

/** What a list shows: a search looks everywhere, and what was never used needs no list of what is. */
export function skillView<View extends string>(chosen: View | undefined, find: string, used: number) {
  if (find.trim()) return "all";
  return chosen ?? (used > 0 ? "use" : "all");
}
