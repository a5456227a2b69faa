// Reads the library's folder: a folder for each skill, or a link to one elsewhere, and a file for each instruction and
// prompt. Changes made by hand show at the next reading.
import { lstatSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { type ItemDocument, parseDoc, tokens } from "../../shared/library/document";
import { ITEM_KINDS, type ItemKind, isItemId, type LibraryText, type SkillPlace } from "../../shared/library/items";
import { isInside, realFolder } from "../base/folders";
import { SKILL } from "./skillFiles";

/** Says where a skill came from that lies in the library itself. */
export const SOURCE = ".qm-source";
const FOLDERS = { skill: "skills", instruction: "instructions", prompt: "prompts" } as const;
const { compare } = new Intl.Collator();

/** Tells whether a folder really lies in the library, whose own folders may be links. */
export function ownFolders(root: string): (real: string) => boolean {
  const own = [root, join(root, FOLDERS.skill)].map(realFolder);
  return (real) => own.some((folder) => isInside(folder, real));
}

/** `places` tells where the linked skills lie. */
export function createItems(root: string, places: () => ReadonlyMap<string, SkillPlace>) {
  /** Every prompt and launch asks: a file that didn't change is only looked at. */
  const read = new Map<string, { stamp: string; doc: ItemDocument }>();

  const skillDir = (id: string) => join(root, FOLDERS.skill, id);
  const fileOf = (kind: ItemKind, id: string) =>
    kind === "skill" ? join(skillDir(id), SKILL) : join(root, FOLDERS[kind], `${id}.md`);

  async function documentOf(kind: ItemKind, id: string): Promise<ItemDocument | undefined> {
    const file = fileOf(kind, id);
    const entry = await stat(file).catch(() => undefined);
    if (!entry?.isFile()) return undefined;
    const stamp = `${entry.mtimeMs}:${entry.size}:${entry.ino}`;
    const known = read.get(file);
    if (known?.stamp === stamp) return known.doc;
    try {
      const doc = parseDoc(await readFile(file, "utf8"));
      if (kind === "skill") doc.source = await copyFrom(id);
      read.set(file, { stamp, doc });
      return doc;
    } catch {
      return undefined;
    }
  }

  const copyFrom = (id: string) =>
    readFile(join(skillDir(id), SOURCE), "utf8").then(
      (text) => text.trim(),
      () => "unknown",
    );

  async function itemAt(kind: ItemKind, id: string, linked = places()): Promise<LibraryText | undefined> {
    const place = kind === "skill" ? linked.get(id) : undefined;
    const doc = await documentOf(kind, id);
    if (!doc && !place) return undefined;
    const { name, description, body, source } = doc ?? { name: "", description: "", body: "", source: "" };
    return {
      id,
      kind,
      name: name || id,
      description,
      body,
      source: place ? place.from || place.label || place.real : (source ?? "new"),
      dir: kind === "skill" ? skillDir(id) : "",
      tokens: { description: tokens(description), body: tokens(body) },
      ...(place && { place }),
      ...(!doc && { missing: true }),
    };
  }

  /** The ids of all that has that kind's place in the library, be it whole or not. */
  async function idsOf(kind: ItemKind): Promise<string[]> {
    const entries = await readdir(join(root, FOLDERS[kind]), { withFileTypes: true }).catch(() => []);
    const ids = entries.map((entry) => {
      if (kind === "skill") return entry.isDirectory() || entry.isSymbolicLink() ? entry.name : "";
      return entry.isFile() && entry.name.endsWith(".md") ? entry.name.slice(0, -".md".length) : "";
    });
    return ids.filter(isItemId);
  }

  /** A skill before an instruction before a prompt of the same id. */
  async function get(id: string, linked = places()): Promise<LibraryText | undefined> {
    if (!isItemId(id)) return undefined;
    const at = (kind: ItemKind) => itemAt(kind, id, linked);
    return (await at("skill")) ?? (await at("instruction")) ?? (await at("prompt"));
  }

  return {
    skillDir,
    fileOf,
    get: (id: string) => get(id),
    /** Those of the ids that the library holds. */
    async some(ids: Iterable<string>): Promise<Map<string, LibraryText>> {
      const linked = places();
      const found = await Promise.all([...ids].map((id) => get(id, linked)));
      return new Map(found.flatMap((item) => (item ? [[item.id, item]] : [])));
    },
    skillIds: () => idsOf("skill"),
    /** Those of the ids that are skills, at once: where somebody can't wait. */
    skillsNow: (ids: readonly string[]): { id: string; kind: ItemKind }[] =>
      ids
        .filter((id) => isItemId(id) && lstatSync(skillDir(id), { throwIfNoEntry: false }))
        .map((id) => ({ id, kind: "skill" })),
    /** Every item, by name. */
    async list(): Promise<LibraryText[]> {
      const linked = places();
      const found = await Promise.all(
        ITEM_KINDS.map(async (kind) => Promise.all((await idsOf(kind)).map((id) => itemAt(kind, id, linked)))),
      );
      return found
        .flat()
        .filter((item) => item !== undefined)
        .sort((a, b) => compare(a.name, b.name));
    },
  };
}
