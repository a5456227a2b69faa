// The shelf's panels: the library's skills by where they are kept, then those that lie on this computer besides.
import { skillKey } from "../../../shared/library/document";
import type { ListedItem } from "../../../shared/library/items";
import type { SkillCandidate } from "../../../shared/library/skills";
import type { ItemUsage } from "../../../shared/library/uses";

interface Creator {
  name: string;
  /** A version and a licence, or the folder. */
  detail: string;
}

export interface ShelfRow {
  /** The item's id; for a found skill its folder. */
  key: string;
  name: string;
  /** One line on where it is. */
  fact: string;
  bytes?: number;
  logo?: string;
  /** Stands in the fact's place. */
  warn?: string;
  creator?: Creator;
  /** Where the original of a copy lies. */
  original?: string;
  /** Set for a skill that the library doesn't hold. */
  candidate?: SkillCandidate;
}

export interface ShelfGroup {
  key: string;
  kind: "global" | "project" | "plugin" | "library" | "found";
  title: string;
  /** Beside the title. */
  path: string;
  rows: ShelfRow[];
  /** What the measured ones take on the disk. */
  bytes: number;
  /** None is left to measure. */
  measured: boolean;
}

interface ImportableRow {
  name: string;
  candidate: SkillCandidate;
  /** Where else a skill of that name was found. */
  also: string[];
}

const BY_HAND = "Added by hand";
const GONE = "The folder is gone";

const compare = new Intl.Collator().compare;
const joined = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join(" · ");
const partsOf = (path: string): string[] => path.split("/").filter(Boolean);
/** The folder that holds it; of what lies nowhere the path itself. */
const holderOf = (path: string): string => path.replace(/\/[^/]*\/*$/, "") || path;

/** Whether something has the typed words in its name or description. */
export function finderOf(query: string): (item: { name: string; description: string }) => boolean {
  const words = query.trim().toLowerCase();
  return ({ name, description }) => name.toLowerCase().includes(words) || description.toLowerCase().includes(words);
}

/** A path as people read it: from the home folder on, a long one by its end. */
export function shortPath(path: string): string {
  const home = /^\/(?:Users|home)\/[^/]+(\/.*)?$/.exec(path);
  if (!home) return path;
  const parts = partsOf(home[1] ?? "");
  return parts.length > 3 ? `~/…/${parts.slice(-2).join("/")}` : `~/${parts.join("/")}`;
}

/** The same, but a program's own folder is named whole, wherever the home folder is. */
function homeFolder(path: string): string {
  const own = /\/(\.(?:claude|agents|gemini)(?:\/.+)?)$/.exec(path);
  return own ? `~/${own[1]}` : shortPath(path);
}

/** Where in its project a skill lies. */
function folderIn(project: string | undefined, real: string): string {
  const holder = holderOf(real);
  return project && holder.startsWith(`${project}/`) ? holder.slice(project.length + 1) : shortPath(holder);
}

/** "acme-skills 1.2.0" is a name and a version. */
export function creatorOf(from: string, license?: string): Creator {
  const [, name, version] = /^(.*\S)\s+(\d[\w.+-]*)$/.exec(from) ?? [];
  return { name: name ?? from, detail: joined(version, license) };
}

function creatorOfItem({ place, missing }: ListedItem): Creator | undefined {
  if (!place || missing) return;
  if (place.from)
    return place.kind === "plugin" ? creatorOf(place.from, place.license) : { name: place.from, detail: "" };
  const detail = place.kind === "project" ? folderIn(place.project, place.real) : homeFolder(holderOf(place.real));
  return { name: BY_HAND, detail };
}

function factOf({ place, missing }: ListedItem): string {
  if (missing) return GONE;
  if (!place) return "Kept in the library";
  if (place.kind === "plugin") return joined(place.from, place.license);
  if (place.kind === "project") return folderIn(place.project, place.real);
  return place.from || homeFolder(holderOf(place.real));
}

/** Where a found skill lies, in a line. */
function foundFact({ kind, project, from, license, dir }: SkillCandidate): string {
  if (kind === "plugin") return joined(from, license);
  if (kind === "project" && project) return joined(partsOf(project).at(-1), folderIn(project, dir));
  return from || homeFolder(holderOf(dir));
}

const rowOf = (item: ListedItem): ShelfRow => ({
  key: item.id,
  name: item.name,
  fact: factOf(item),
  bytes: item.size?.bytes,
  logo: item.logo,
  warn: item.missing && GONE,
  creator: creatorOfItem(item),
});

const bySize = (a: ShelfRow, b: ShelfRow): number => (b.bytes ?? -1) - (a.bytes ?? -1) || compare(a.name, b.name);

const byCreator = ({ creator: a }: ShelfRow, { creator: b }: ShelfRow): number =>
  Number(a?.name === BY_HAND) - Number(b?.name === BY_HAND) ||
  compare(a?.name ?? "", b?.name ?? "") ||
  compare(a?.detail ?? "", b?.detail ?? "");

type Head = Pick<ShelfGroup, "key" | "kind" | "title" | "path">;

const groupOf = (head: Head, rows: ShelfRow[]): ShelfGroup => ({
  ...head,
  rows,
  bytes: rows.reduce((sum, { bytes = 0 }) => sum + bytes, 0),
  measured: rows.every(({ bytes }) => bytes !== undefined),
});

/** The found skills that can still be added: each once, and none that the library has by its folder or its name. */
export function importable(
  items: readonly ListedItem[],
  found: readonly SkillCandidate[],
  query: string,
): ImportableRow[] {
  const skills = items.filter(({ kind }) => kind === "skill");
  const ids = new Set(skills.map(({ id }) => id));
  const held = new Set(skills.map(({ place }) => place?.real));
  const matches = finderOf(query);
  const rows = new Map<string, ImportableRow>();
  const taken = new Set<string>();
  for (const candidate of found) {
    const id = skillKey(candidate.name, candidate.dir) || candidate.real;
    if (held.has(candidate.real) || ids.has(id) || !matches(candidate)) continue;
    const row = rows.get(id);
    if (row) {
      const { dir } = row.candidate;
      if (dir !== candidate.dir && !row.also.includes(candidate.source)) row.also.push(candidate.source);
    } else if (!taken.has(candidate.real)) {
      rows.set(id, { name: candidate.name, candidate, also: [] });
      taken.add(candidate.real);
    }
  }
  return [...rows.values()];
}

export function shelfGroups(
  items: readonly ListedItem[],
  found: readonly SkillCandidate[],
  query: string,
): ShelfGroup[] {
  const matches = finderOf(query);
  const skills = items.filter((item) => item.kind === "skill" && matches(item));
  const placed = (head: Head, own: (item: ListedItem) => boolean) =>
    groupOf(head, skills.filter(own).map(rowOf).sort(bySize).sort(byCreator));
  const projects = [...new Set(skills.flatMap(({ place }) => (place?.kind === "project" && place.project) || []))];
  const nameOf = (project: string) => partsOf(project).at(-1) ?? project;
  const originals = new Map(found.map((candidate) => [skillKey(candidate.name, candidate.dir), candidate]));
  const kept = skills.filter(({ place }) => !place);
  const copies = kept.map((item) => {
    const original = originals.get(item.id);
    if (!original) return rowOf(item);
    return { ...rowOf(item), warn: `Its original is still at ${shortPath(original.real)}`, original: original.dir };
  });
  const library = shortPath(holderOf(holderOf(kept[0]?.dir ?? "")));

  return [
    placed(
      { key: "global", kind: "global", title: "Global", path: "~/.claude · ~/.agents" },
      ({ place }) => place?.kind === "global",
    ),
    ...projects
      .sort((a, b) => compare(nameOf(a), nameOf(b)))
      .map((project) =>
        placed(
          { key: `project:${project}`, kind: "project", title: nameOf(project), path: project },
          ({ place }) => place?.kind === "project" && place.project === project,
        ),
      ),
    placed(
      { key: "plugin", kind: "plugin", title: "Plugins", path: "read only · managed by Claude" },
      ({ place }) => place?.kind === "plugin",
    ),
    groupOf({ key: "library", kind: "library", title: "Kept in the library", path: library }, copies.sort(bySize)),
    groupOf(
      { key: "found", kind: "found", title: "Found, not in the library", path: "click one to add a link" },
      importable(items, found, query)
        .map(({ name, candidate }) => ({ key: candidate.dir, name, fact: foundFact(candidate), candidate }))
        .sort(bySize),
    ),
  ].filter(({ rows }) => rows.length > 0);
}

/** The panels with these skills alone, what one creator made most used first. */
export function keepGroups(
  groups: readonly ShelfGroup[],
  uses: ReadonlyMap<string, ItemUsage>,
  keep: ReadonlySet<string>,
): ShelfGroup[] {
  const usedOf = ({ key }: ShelfRow) => uses.get(key)?.used ?? 0;
  return groups.flatMap((group) => {
    if (group.kind === "found") return [];
    const makers = [...new Set(group.rows.map(makerOf))];
    const places = new Map(makers.map((maker, at) => [maker, at]));
    const placeOf = (row: ShelfRow) => places.get(makerOf(row))!;
    const rows = group.rows
      .filter(({ key }) => keep.has(key))
      .sort((a, b) => placeOf(a) - placeOf(b) || usedOf(b) - usedOf(a) || compare(a.name, b.name));
    return rows.length > 0 ? groupOf(group, rows) : [];
  });
}

/** The same for all rows that stand under one creator's heading. */
export const makerOf = ({ creator }: ShelfRow): string => (creator ? `${creator.name}\n${creator.detail}` : "");
