// The library's items by where they came from, for a menu to pick one from.
import type { LibraryText } from "../../shared/library/items";

export type OfferedItem = Pick<LibraryText, "id" | "kind" | "name" | "description" | "source">;

interface Origin {
  label: string;
  /** A word on what the place is, in its tone: a Claude plugin, the person's own, Antigravity, or neither. */
  chip: string;
  tone: "cl" | "me" | "ag" | "k";
  rank: number;
}

export interface ItemGroup extends Origin {
  source: string;
  items: OfferedItem[];
}

const KNOWN = new Map<string, Origin>([
  ["Claude plugin anthropic-skills", { label: "Anthropic skills", chip: "Claude plugin", tone: "cl", rank: 0 }],
  [
    "Claude plugin antv-infographic-skills",
    { label: "AntV infographic skills", chip: "Claude plugin", tone: "cl", rank: 1 },
  ],
  ["~/.claude/skills", { label: "Your Claude skills", chip: "yours", tone: "me", rank: 2 }],
  ["~/.gemini/antigravity/skills", { label: "Your Antigravity skills", chip: "agy", tone: "ag", rank: 3 }],
  ["new", { label: "Instructions & prompts", chip: "written here", tone: "k", rank: 4 }],
  ["built-in", { label: "Quillmoor", chip: "built in", tone: "k", rank: 5 }],
]);
const PLUGIN = /^Claude plugin /;

export function originOf(source: string): Origin {
  const known = KNOWN.get(source);
  if (known) return known;
  if (!PLUGIN.test(source)) return { label: source, chip: "folder", tone: "k", rank: 2 };
  const name = source.replace(PLUGIN, "").replaceAll("-", " ");
  const label = `${name.slice(0, 1).toUpperCase()}${name.slice(1)}${name.endsWith("skills") ? "" : " skills"}`;
  return { label, chip: "Claude plugin", tone: "cl", rank: 1 };
}

/** Each typed word stands somewhere in what the menu says of the item. */
export function matchesItem({ name, description, source, kind }: OfferedItem, query: string): boolean {
  const text = [name, description, originOf(source).label, kind].join(" ").toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}

export function groupItems(items: readonly OfferedItem[], query: string): ItemGroup[] {
  const groups = new Map<string, ItemGroup>();
  for (const item of items) {
    if (!matchesItem(item, query)) continue;
    const { source } = item;
    const group = groups.get(source) ?? { ...originOf(source), source, items: [] };
    groups.set(source, group);
    group.items.push(item);
  }
  return [...groups.values()].sort((a, b) => a.rank - b.rank || a.label.localeCompare(b.label));
}
