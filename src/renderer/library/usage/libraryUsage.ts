// The use of the library's skills in the last 30 days, put in order.
import type { ListedItem } from "../../../shared/library/items";
import type { SkillPlaces } from "../../../shared/library/skills";
import type { ItemUsage } from "../../../shared/library/uses";

/** Why there is no switch for it. */
export const CLAUDES_OWN = "Claude finds it by itself: in its skills folder, in this project or in a plugin";

export interface SkillUse {
  item: ListedItem;
  /** Missing for one that was never used. */
  use?: ItemUsage;
  /** Claude agents have it unasked. */
  on: boolean;
  /** Claude finds it by itself. */
  own: boolean;
}

/** The skills that were used, the most used first, and the others by name. */
export function splitUsage(
  items: readonly ListedItem[],
  usage: ReadonlyMap<string, ItemUsage>,
  { claudeOff, claudeOwn }: Pick<SkillPlaces, "claudeOff" | "claudeOwn">,
): { used: SkillUse[]; unused: SkillUse[] } {
  const [off, own] = [new Set(claudeOff), new Set(claudeOwn)];
  const timesOf = ({ use }: SkillUse) => use?.used ?? 0;
  const skills = items
    .filter(({ kind }) => kind === "skill")
    .map((item): SkillUse => ({ item, use: usage.get(item.id), on: !off.has(item.id), own: own.has(item.id) }))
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

/** What a session's names and descriptions of skills may take, roughly. */
export const SKILL_BUDGET = 2000;
export const METER_CELLS = 20;

/** The unused skills that only cost; those that a playbook names, or Claude finds by itself, would reach agents anyway. */
export function dustOf(unused: readonly SkillUse[], named: ReadonlySet<string>): { ids: string[]; saves: number } {
  const dust = unused.filter(({ item, on, own }) => on && !own && !named.has(item.id));
  return { ids: dust.map(({ item }) => item.id), saves: costOf(dust) };
}

/** What those that are on add to the start of every Claude session, in tokens. */
export const costOf = (skills: readonly SkillUse[]): number =>
  skills.reduce((sum, { item, on }) => sum + (on ? item.tokens.description : 0), 0);

export function meterCells(tokens: number, budget = SKILL_BUDGET): number {
  if (tokens <= 0) return 0;
  return Math.min(METER_CELLS, Math.max(1, Math.round((tokens / budget) * METER_CELLS)));
}

interface ProjectUse {
  key: string;
  name: string;
  uses: number;
  /** The ids of what was used there most. */
  top: string[];
}

const TOP = 3;

/** What was used in each project: instructions and prompts, too. */
export function byProject(usage: Iterable<ItemUsage>, projects: SkillPlaces["projects"]): ProjectUse[] {
  const all = new Map<string, [id: string, used: number][]>();
  for (const { id, projects } of usage) {
    for (const { key, used } of projects) all.set(key, [...(all.get(key) ?? []), [id, used]]);
  }
  return [...all]
    .map(([key, used]) => ({
      key,
      name: projects.find((project) => project.key === key)?.name ?? key,
      uses: used.reduce((sum, [, times]) => sum + times, 0),
      top: used
        .sort(([a, most], [b, times]) => times - most || (a < b ? -1 : 1))
        .slice(0, TOP)
        .map(([id]) => id),
    }))
    .sort((a, b) => b.uses - a.uses || a.name.localeCompare(b.name));
}

interface Reader {
  id: string;
  name: string;
  skills: ListedItem[];
}

/** Who used which skills; who used most kinds of them stands first. */
export function byReader(used: readonly SkillUse[]): Reader[] {
  const all = new Map<string, Reader>();
  for (const { item, use } of used) {
    for (const { id, name } of use?.who ?? []) {
      const reader = all.get(id) ?? { id, name, skills: [] };
      reader.skills.push(item);
      all.set(id, reader);
    }
  }
  return [...all.values()].sort((a, b) => b.skills.length - a.skills.length || a.name.localeCompare(b.name));
}
