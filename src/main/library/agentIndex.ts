// What one agent may read of the library, and the short form of it that reminds the agent.

import { tokens } from "../../shared/library/document";
import type { ItemKind, LibraryText } from "../../shared/library/items";
import { MODES, type PlaybookRule, type RuleMode } from "../../shared/library/playbook";
import type { Matchable } from "../../shared/matching";
import { TOOL } from "../../shared/mcp/office";
import { CATALOG_HEAD } from "../providers/rulebook";

export interface LibraryEntry extends Matchable {
  kind: ItemKind;
  /** What its body takes to read. */
  tokens: number;
  mode: RuleMode;
}

const BY_WORKFLOW = "for the step of your workflow that names it";

/** What the rules give, and the skills that the agent's task grants it besides. */
export function indexOf(
  rules: readonly PlaybookRule[],
  granted: readonly string[],
  items: ReadonlyMap<string, LibraryText>,
): LibraryEntry[] {
  const entryOf = ({ id, mode, when }: Omit<PlaybookRule, "strength">): LibraryEntry[] => {
    const item = items.get(id);
    if (!item || item.missing || mode === "off") return [];
    const { kind, name, description } = item;
    return [{ id, kind, name, description, tokens: item.tokens.body, mode, when }];
  };
  const ruled = MODES.flatMap((mode) => rules.filter((rule) => rule.mode === mode)).flatMap(entryOf);
  const known = new Set(ruled.map(({ id }) => id));
  const besides = [...new Set(granted)].filter((id) => !known.has(id) && items.get(id)?.kind === "skill");
  return [...ruled, ...besides.flatMap((id) => entryOf({ id, mode: "step", when: BY_WORKFLOW }))];
}

const BUDGET = 400;
/** Room that whole lines leave for the bare ids, and these for the words around them. */
const FOR_IDS = 40;
const FOR_WORDS = 15;
const LONGEST_WHEN = 90;

/** The items that the agent decides about, with a sentence each as far as they fit. */
export function buildCatalog(entries: readonly LibraryEntry[], budget = BUDGET): string {
  const onDemand = entries.filter(({ mode }) => mode === "on-demand");
  const lines = [CATALOG_HEAD];
  let used = tokens(CATALOG_HEAD);
  for (const { id, when, description } of onDemand) {
    const line = `- ${id}: ${(when || description).slice(0, LONGEST_WHEN)}`;
    if (used + tokens(line) > budget - FOR_IDS) break;
    used += tokens(line);
    lines.push(line);
  }
  const left = onDemand.slice(lines.length - 1).map(({ id }) => id);
  if (left.length === 0) return lines.join("\n");

  const fits = (count: number) =>
    used + tokens(`More (ids only): ${left.slice(0, count).join(", ")}`) <= budget - FOR_WORDS;
  let named = 0;
  while (named < left.length && fits(named + 1)) named++;
  const others = left.length - named;
  const words = others > 0 ? `ids only; ${others} others via ${TOOL.library_search}` : "ids only";
  return [...lines, `More (${words}): ${left.slice(0, named).join(", ")}`].join("\n");
}
