// What the person keeps in the library: changed by one at a time, so that nobody writes over another's work.
import { isUtf8 } from "node:buffer";
import { chmod, lstat, mkdir, readFile, realpath, rename, rm, stat, symlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { entriesOf, isRecord } from "../../shared/clean";
import { inTurn } from "../../shared/inTurn";
import { editDoc, parseDoc, renderDoc, skillKey, slug } from "../../shared/library/document";
import {
  ITEM_KINDS,
  type ItemToSave,
  type ItemWords,
  isItemId,
  type LibraryText,
  type SaveAnswer,
  type SkillFile,
  type SkillPlace,
} from "../../shared/library/items";
import { Refusal } from "../../shared/refusal";
import { APP_IDS } from "./builtIn";
import { createItems, ownFolders, SOURCE } from "./items";
import { ownJson } from "./ownJson";
import { createFileLists, differences, SKILL } from "./skillFiles";

export type Library = ReturnType<typeof createLibrary>;

/** Where a skill was found; the folder itself is looked up. */
export type FoundAt = Omit<SkillPlace, "real">;

/** `root` is the library's folder; nothing needs to be there yet. */
export function createLibrary(root: string) {
  const places = ownJson(join(root, "records.json"), placesIn, new Map());
  const offForClaude = ownJson(join(root, "claude-off.json"), idsIn, new Set<string>());
  const items = createItems(root, places.read);
  const filesOf = createFileLists();
  const change = inTurn();
  const { skillDir, fileOf, get } = items;

  const known = (id: string): string => {
    if (!isItemId(id)) throw new Refusal(`Not a library item: ${id}`);
    return id;
  };

  async function stored(id: string): Promise<LibraryText> {
    const item = await get(id);
    if (!item) throw new Refusal(`${id} is not in the library.`);
    return item;
  }

  /** Anything has that name in the library, be it a broken link. */
  async function has(id: string): Promise<boolean> {
    const paths = ITEM_KINDS.map((kind) => (kind === "skill" ? skillDir(id) : fileOf(kind, id)));
    const found = await Promise.all(paths.map((path) => lstat(path).catch(() => undefined)));
    return isItemId(id) && found.some(Boolean);
  }

  async function freeId(name: string): Promise<string> {
    const base = slug(name) || "item";
    for (let n = 1; ; n++) {
      const id = n === 1 ? base : `${base}-${n}`;
      if (!APP_IDS.has(id) && !(await has(id))) return id;
    }
  }

  function notePlace(id: string, place?: SkillPlace): void {
    const others = [...places.read()].filter(([other]) => other !== id);
    places.write(Object.fromEntries(place ? [...others, [id, place]] : others));
  }

  /** At one stroke: what a full disk or the app's end leaves half done is no item, and takes nobody's name. */
  async function create({ kind, name, description, body }: ItemToSave, id: string): Promise<void> {
    const words = { name, description, body };
    const entry = kind === "skill" ? skillDir(id) : fileOf(kind, id);
    const next = join(dirname(entry), `.new-${id}`);
    await mkdir(dirname(entry), { recursive: true });
    await rm(next, { recursive: true, force: true });
    // Whoever took a link away by hand left its note behind.
    if (places.read().has(id)) notePlace(id);
    try {
      if (kind === "skill") {
        await mkdir(next);
        await writeFile(join(next, SOURCE), "new\n");
        await writeFile(join(next, SKILL), renderDoc(words));
      } else await writeFile(next, renderDoc({ ...words, source: "new" }));
      await rename(next, entry);
    } catch (error) {
      await rm(next, { recursive: true, force: true });
      throw error;
    }
  }

  /** Writes what differs from the item's words; all else in its file is none of the person's doing. */
  async function edit(item: LibraryText, words: ItemWords): Promise<void> {
    const changes = Object.entries(words).filter(([key, text]) => !sameText(text, item[key as keyof ItemWords]));
    if (changes.length === 0) return;
    // Behind a link lies somebody's real file.
    const file = await realpath(fileOf(item.kind, item.id));
    const bytes = await readFile(file);
    if (!isUtf8(bytes)) throw new Refusal(`${item.name} isn't written in UTF-8: a change here would cost it letters.`);
    const next = `${file}.qm-tmp`;
    // The folder may be a stranger's: a link of that name would lead the words anywhere.
    await rm(next, { force: true });
    try {
      await writeFile(next, editDoc(bytes.toString("utf8"), Object.fromEntries(changes)), { flag: "wx" });
      await chmod(next, (await stat(file)).mode);
      await rename(next, file);
    } finally {
      await rm(next, { force: true });
    }
  }

  async function save(input: ItemToSave): Promise<SaveAnswer> {
    const { id: given, kind, opened } = input;
    if (!ITEM_KINDS.includes(kind)) throw new Refusal("That is neither a skill nor an instruction nor a prompt.");
    const item = given ? await get(given) : undefined;
    if (!item || item.kind !== kind) {
      const id = given && isItemId(given) && !(await has(given)) ? given : await freeId(input.name);
      await create(input, id);
      return { saved: await stored(id) };
    }
    if (item.place?.kind === "plugin") {
      throw new Refusal("Claude manages the skills of its plugins, so they can only be read here.");
    }
    if (item.missing) throw new Refusal(`${item.name}'s folder is gone: ${item.place?.real}`);
    const { name, description, body } = item;
    const now = { name, description, body };
    if (opened && !sameWords(opened, now)) return { changed: now };
    await edit(item, { name: input.name, description: input.description, body: input.body });
    return { saved: await stored(item.id) };
  }

  /** Adds a skill's folder as a link; undefined when it is none, or its name is taken. */
  async function addSkillFolder(dir: string, found: FoundAt): Promise<LibraryText | undefined> {
    const text = await readFile(join(dir, SKILL), "utf8").catch(() => undefined);
    if (text === undefined) return undefined;
    const real = await realpath(dir);
    if (ownFolders(root)(real) || [...places.read().values()].some((place) => place.real === real)) return undefined;
    const id = slug(skillKey(parseDoc(text).name, dir)) || (await freeId(""));
    if (APP_IDS.has(id) || (await has(id))) return undefined;
    await mkdir(dirname(skillDir(id)), { recursive: true });
    // The note comes first: without its link it does no harm, while a link without a note would pass for a copy.
    notePlace(id, { ...found, real });
    await symlink(real, skillDir(id), "junction");
    return get(id);
  }

  /** Puts a link to that folder in the place of the library's copy, which must hold nothing more, but for `anyway`. */
  async function linkOriginal(id: string, dir: string, found: FoundAt, anyway = false): Promise<LibraryText> {
    const copy = skillDir(known(id));
    const entry = await lstat(copy).catch(() => undefined);
    if (places.read().has(id) || entry?.isSymbolicLink()) throw new Refusal(`${id} is already a link.`);
    if (!entry) throw new Refusal(`${id} is not a skill in the library.`);
    const real = await realpath(dir);
    if (ownFolders(root)(real)) throw new Refusal("That folder lies in the library itself.");
    const [differing] = anyway ? [] : await differences(copy, real);
    if (differing) {
      throw new Refusal(`${differing} is not in the original (or differs), so the copy is kept.`);
    }
    // Under a name of its own, so that it is an item still if the app ends here.
    const aside = skillDir(await freeId(`${id} copy`));
    await rename(copy, aside);
    try {
      await symlink(real, copy, "junction");
      notePlace(id, { ...found, real });
    } catch (error) {
      await rm(copy, { force: true });
      await rename(aside, copy);
      throw error;
    }
    await rm(aside, { recursive: true, force: true });
    return stored(id);
  }

  /** A linked skill's folder lies elsewhere now: its link follows. */
  async function follow(id: string, dir: string, found: FoundAt): Promise<void> {
    const link = skillDir(known(id));
    if (!places.read().has(id)) return;
    const real = await realpath(dir);
    const next = join(dirname(link), `.next-${id}`);
    await rm(next, { force: true });
    await symlink(real, next, "junction");
    await rename(next, link);
    notePlace(id, { ...found, real });
  }

  async function remove(id: string): Promise<void> {
    const item = await get(known(id));
    if (!item) return;
    if (item.kind !== "skill") return rm(fileOf(item.kind, id), { force: true });
    // Of a link only the link goes.
    await rm(skillDir(id), { recursive: true, force: true });
    if (item.place) notePlace(id);
  }

  return {
    root,
    skillDir,
    fileOf,
    get,
    some: items.some,
    list: items.list,
    skillIds: items.skillIds,
    skillsNow: items.skillsNow,
    /** Where each linked skill was found. */
    places: (): ReadonlyMap<string, SkillPlace> => places.read(),
    /** Where the linked skills really lie. */
    linkedFolders: (): string[] => [...places.read().values()].map(({ real }) => real),
    /** A skill's files besides its text. */
    async files(id: string): Promise<SkillFile[]> {
      const item = await get(id);
      return item?.kind === "skill" && !item.missing ? filesOf(item.dir) : [];
    },
    has,
    save: (input: ItemToSave) => change(() => save(input)),
    remove: (id: string) => change(() => remove(id)),
    addSkillFolder: (dir: string, found: FoundAt) => change(() => addSkillFolder(dir, found)),
    linkOriginal: (id: string, dir: string, found: FoundAt, anyway?: boolean) =>
      change(() => linkOriginal(id, dir, found, anyway)),
    follow: (id: string, dir: string, found: FoundAt) => change(() => follow(id, dir, found)),
    /** What the copy holds and that folder doesn't, or holds otherwise. */
    originalDiff: async (id: string, dir: string) => differences(skillDir(known(id)), await realpath(dir)),
    /** Skills that Claude agents aren't given unless a rule names them. */
    claudeOff: (): ReadonlySet<string> => offForClaude.read(),
    setClaude(id: string, on: boolean): void {
      const others = [...offForClaude.read()].filter((other) => other !== known(id));
      offForClaude.write((on ? others : [...others, id]).sort());
    },
  };
}

/** A page's text field has one kind of line ends, and blanks at the ends are nobody's words. */
const sameText = (a: string, b: string): boolean => plain(a) === plain(b);
const plain = (text: string): string => text.replace(/\r\n?/g, "\n").trim();
const sameWords = (a: ItemWords, b: ItemWords): boolean =>
  sameText(a.name, b.name) && sameText(a.description, b.description) && sameText(a.body, b.body);

function placesIn(content: unknown): Map<string, SkillPlace> | undefined {
  const isPlace = (value: unknown): value is SkillPlace => isRecord(value) && typeof value.real === "string";
  return isRecord(content)
    ? new Map(entriesOf(content).filter((entry): entry is [string, SkillPlace] => isPlace(entry[1])))
    : undefined;
}

const idsIn = (content: unknown): Set<string> | undefined =>
  Array.isArray(content) ? new Set(content.filter((id) => typeof id === "string" && isItemId(id))) : undefined;
