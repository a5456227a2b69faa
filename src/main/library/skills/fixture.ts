// Folders of other programs, made up for tests, and what they hold before and after.
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { onTestFinished } from "vitest";

export function tempFolder(): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "qm-skills-")));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** Writes files by their path; what is given as `{ to }` becomes a link. */
export function write(folder: string, files: Record<string, string | { to: string }>): void {
  for (const [path, content] of Object.entries(files)) {
    const file = join(folder, path);
    mkdirSync(dirname(file), { recursive: true });
    if (typeof content === "string") writeFileSync(file, content);
    else symlinkSync(content.to, file);
  }
}

export const skillText = (name: string, description = `About ${name}`): string =>
  `---\nname: ${name}\ndescription: ${description}\n---\n\n# ${name}\n`;

/** All that lies in a folder, with its contents, modes and times; of git's own files only what holds settings. */
export function everythingIn(folder: string, below = ""): Record<string, string> {
  const all: Record<string, string> = {};
  for (const name of readdirSync(join(folder, below))) {
    const path = join(below, name);
    const file = join(folder, path);
    const stats = lstatSync(file);
    if (stats.isSymbolicLink()) all[path] = `-> ${readlinkSync(file)}`;
    else if (stats.isDirectory()) Object.assign(all, { [path]: "folder" }, everythingIn(folder, path));
    else if (!path.includes(".git/")) all[path] = `${stats.mode} ${stats.mtimeMs} ${readFileSync(file, "latin1")}`;
    else if (/\.git\/(info\/exclude|config|HEAD)$/.test(path)) all[path] = readFileSync(file, "latin1");
  }
  return all;
}

/** What was added (+), changed (~) and taken away (-) between two looks. */
export function changes(before: Record<string, string>, after: Record<string, string>): string[] {
  return [...new Set([...Object.keys(before), ...Object.keys(after)])]
    .filter((path) => before[path] !== after[path])
    .map((path) => `${path in before ? (path in after ? "~" : "-") : "+"}${path}`)
    .sort();
}
