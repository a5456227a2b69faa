// Files of other programs, changed while those run: under the lock that they take themselves, whole or not at all, with
// the text from before kept beside it.
import { randomBytes } from "node:crypto";
import { constants, copyFile, lstat, mkdir, readFile, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { lock } from "proper-lockfile";
import { type InTurn, inTurn } from "../../shared/inTurn";
import { needsConfirm } from "../../shared/mcp/servers";
import { Refusal } from "../../shared/refusal";
import { hideOwn } from "../git/hiddenOwn";

const turns = new Map<string, InTurn>();

/** Reads the file, lets `change` make its new text, and writes that; nothing when `change` gives none. */
export async function changeConfig(
  path: string,
  change: (text: string | undefined) => string | undefined,
): Promise<void> {
  const turn = turns.get(path) ?? inTurn();
  turns.set(path, turn);
  await turn(async () => {
    await mkdir(dirname(path), { recursive: true });
    const unlock = basename(path) === ".claude.json" ? await lockOf(path) : undefined;
    try {
      const text = change(await textOf(path));
      if (text !== undefined) await writeConfig(path, text);
    } finally {
      await unlock?.().catch(() => {});
    }
  });
}

/** Twenty agents that start hold it most of the time, so a gap is looked for often. */
const LOCK = { retries: 250, minTimeout: 20, maxTimeout: 60 };

/** Claude Code writes this file at every turn. The lock lies beside its name, also where that is a link. */
async function lockOf(path: string): Promise<() => Promise<void>> {
  try {
    return await lock(path, { realpath: false, retries: LOCK, onCompromised: () => {} });
  } catch {
    throw new Refusal("Another program is writing this file, so nothing was changed. Try again.");
  }
}

/** Only a file that isn't there counts as none: one that can't be read would be replaced by a single entry. */
async function textOf(path: string): Promise<string | undefined> {
  try {
    return await readFile(path, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw new Refusal(`This file can't be read, so nothing was written to it: ${path}`);
  }
}

async function writeConfig(path: string, text: string): Promise<void> {
  const file = await targetOf(path);
  const old = await stat(file).catch(() => undefined);
  if (old) {
    const backup = `${file}.qm-bak`;
    if (needsConfirm({ path })) await hideOwn(backup);
    await rm(backup, { force: true });
    await copyFile(file, backup, constants.COPYFILE_EXCL);
  }
  const next = `${file}.${randomBytes(6).toString("hex")}.qm-tmp`;
  try {
    await writeFile(next, text, { flag: "wx", mode: old ? old.mode & 0o777 : 0o600 });
    await rename(next, file);
  } catch (error) {
    await rm(next, { force: true }).catch(() => {});
    throw error;
  }
}

/** The person's own files may be links, as dotfile managers make them. What comes with a project may link anywhere. */
async function targetOf(path: string): Promise<string> {
  const isLink = await lstat(path).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );
  if (!isLink) return path;
  if (needsConfirm({ path })) {
    throw new Refusal("That file is a link, so nothing was written. Change the file it points at.");
  }
  return realpath(path).catch(() => path);
}
