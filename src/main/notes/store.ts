// The notes of all projects: a folder for each project, in it a Markdown file for each note, which the person may also
// open, search and change outside the app.
import { randomBytes } from "node:crypto";
import { readFileSync, rmSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { noteTitle } from "../../shared/notes/lines";
import type { NoteInfo } from "../../shared/notes/notes";
import { Refusal } from "../../shared/refusal";
import { writeKept } from "../base/files";

const KEY = /^(?!\.{1,2}$)[\w.-]+$/;
const ID = /^[0-9a-f]{8}$/;
const FILE = /^([0-9a-f]{8})\.md$/;

/** `key` names the project's folder of notes. */
export type NoteStore = ReturnType<typeof createNoteStore>;

export function createNoteStore(folder: string, now: () => number = Date.now) {
  /** When the app wrote each note last, by its file. */
  const written = new Map<string, number>();
  /** What the app knows each file to hold: another program may write it, too. */
  const known = new Map<string, string>();
  const titles = new Map<string, { stamp: string; title: string }>();

  function folderOf(key: string): string {
    if (!KEY.test(key)) throw new Refusal("No project.");
    return join(folder, key);
  }
  function fileOf(key: string, id: string): string {
    const its = folderOf(key);
    if (!ID.test(id)) throw new Refusal("No note.");
    return join(its, `${id}.md`);
  }

  function textOf(file: string): string {
    try {
      return readFileSync(file, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") throw new Refusal("No note.");
      throw error;
    }
  }

  function save(file: string, text: string) {
    writeKept(file, text);
    known.set(file, text);
    written.set(file, now());
  }

  function create(key: string, text = ""): string {
    const id = randomBytes(4).toString("hex");
    save(fileOf(key, id), text);
    return id;
  }

  async function infoOf(file: string, id: string): Promise<NoteInfo> {
    const { mtimeMs, size, ino } = await stat(file);
    const stamp = `${mtimeMs} ${size} ${ino}`;
    let read = titles.get(file);
    if (read?.stamp !== stamp) {
      read = { stamp, title: noteTitle(await readFile(file, "utf8")) };
      titles.set(file, read);
    }
    return { id, title: read.title, updatedAt: written.get(file) ?? Math.round(mtimeMs) };
  }

  return {
    /** The latest first. */
    async list(key: string) {
      const its = folderOf(key);
      const names = await readdir(its).catch((error) => {
        if (error.code === "ENOENT") return [];
        throw error;
      });
      const notes = names.map(async (name) => {
        const id = FILE.exec(name)?.[1];
        // It may have been deleted meanwhile.
        return id ? infoOf(join(its, name), id).catch(() => []) : [];
      });
      return (await Promise.all(notes)).flat().sort((one, other) => other.updatedAt - one.updatedAt);
    },
    read(key: string, id: string) {
      const file = fileOf(key, id);
      const text = textOf(file);
      known.set(file, text);
      return text;
    },
    write(key: string, id: string, text: string) {
      const file = fileOf(key, id);
      const there = textOf(file);
      if (there.trim() && there !== text && there !== known.get(file)) create(key, there);
      save(file, text);
    },
    create: (key: string) => create(key),
    remove(key: string, id: string) {
      const file = fileOf(key, id);
      textOf(file);
      rmSync(file);
      for (const kept of [written, known, titles]) kept.delete(file);
    },
  };
}
