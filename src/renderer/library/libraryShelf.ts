// How the window draws an item: as a book with a spine of its own, somewhere between the desk and the box.
import type { LibraryText } from "../../shared/library/items";
import type { PlaybookRule } from "../../shared/library/playbook";
import { finderOf } from "./skills/skillGroups";

const COLOURS = ["#d83a3a", "#3f8f9f", "#c9a21e", "#5f9e5f", "#b03f5e", "#4a6a96", "#e08a5a", "#c9c5d8"] as const;

function hashOf(name: string): number {
  let hash = 0;
  for (const character of name) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return hash;
}

/** The colour goes by the name alone, so that every view gives an item the same. */
export const spineColour = (name: string): string => COLOURS[hashOf(name) % COLOURS.length]!;

/** Told every time, pointed at, or put away. */
export type Tier = "desk" | "shelf" | "box";

export function tierOf(rules: readonly PlaybookRule[], id: string): Tier {
  const mode = rules.find((rule) => rule.id === id)?.mode;
  if (mode === "always") return "desk";
  return mode === "on-demand" || mode === "step" ? "shelf" : "box";
}

export function findItems<Item extends LibraryText>(items: readonly Item[], query: string): Item[] {
  return items.filter(finderOf(query));
}
