// The skills installer's own folder, which many programs read, and its notes of what it put there.
import { lstat, readdir, readFile } from "node:fs/promises";
import { join, sep } from "node:path";
import { entriesOf, isRecord } from "../../../shared/clean";
import { Refusal } from "../../../shared/refusal";
import { realFolder } from "../../base/folders";

const folderIn = (home: string): string => join(home, ".agents", "skills");

/** The installer's name for a skill's folder. */
const folderNameOf = (skill: string): string =>
  skill
    .toLowerCase()
    .replace(/[^a-z0-9._]+/g, "-")
    .replace(/^[.-]+|[.-]+$/g, "");

/** What it noted of each skill, by the names of their folders. */
async function notesIn(home: string): Promise<ReadonlyMap<string, unknown>> {
  const skills = await readFile(join(home, ".agents", ".skill-lock.json"), "utf8")
    .then((text) => JSON.parse(text)?.skills)
    .catch(() => undefined);
  return new Map(entriesOf(skills).map(([name, note]) => [folderNameOf(name), note]));
}

/** Tells of a folder in the installer's own where it was installed from. */
export async function installerSources(home: string): Promise<(real: string) => string | undefined> {
  const store = `${realFolder(folderIn(home))}${sep}`;
  const notes = await notesIn(home);
  return (real) => {
    const note = real.startsWith(store) ? notes.get(real.slice(store.length).split(sep)[0]!) : undefined;
    if (!isRecord(note) || typeof note.source !== "string" || !note.source) return undefined;
    return note.sourceType === "github" ? `github.com/${note.source}` : note.source;
  };
}

/** The installer deletes a skill's folder before it writes it: what somebody made of it since must not go unasked. */
export async function refuseLosses(home: string, names: readonly string[]): Promise<void> {
  const notes = await notesIn(home);
  for (const name of names) {
    const folder = folderNameOf(name);
    const note = notes.get(folder);
    const installedAt = Date.parse(String(isRecord(note) && note.updatedAt));
    const changedAt = await lastChange(join(folderIn(home), folder));
    if (changedAt === 0 || changedAt <= installedAt) continue;
    throw new Refusal(
      `${name} is in ~/.agents/skills already, and was changed there: installing it would delete that. Delete it yourself if you don't need it, or give its folder another name.`,
    );
  }
}

/** Programs write these when a skill is used. */
const MADE = new Set(["node_modules", "__pycache__", ".DS_Store"]);

/** When any file or link was last changed or came there; 0 when there is none. */
async function lastChange(path: string): Promise<number> {
  const entry = await lstat(path).catch(() => undefined);
  if (!entry?.isDirectory()) return entry?.ctimeMs ?? 0;
  const names = (await readdir(path)).filter((name) => !MADE.has(name));
  let last = 0;
  for (const name of names) last = Math.max(last, await lastChange(join(path, name)));
  return last;
}
