// Skills and commands as files: what an agent's palette offers of them.
import type { Dirent } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { basename, join, relative, sep } from "node:path";
import { readHeader } from "../../../shared/markdownHeader";
import type { SlashCommand } from "../../../shared/providers";
import { readPlainFile } from "../../base/files";

const FILE = "SKILL.md";
const entriesIn = (folder: string): Promise<Dirent[]> => readdir(folder, { withFileTypes: true }).catch(() => []);

/** One line about a skill or command: what its header says, else the first line of its text. */
export function describe(text: string): string {
  const { fields, body } = readHeader(text);
  const first = () => body.split("\n").find((line) => line.trim() && !line.startsWith("#"));
  return fields.get("description") || (first()?.trim() ?? "");
}

/** The skills at or below a folder, down to `depth` levels. */
export async function skills(folder: string, source: string, prefix = "", depth = 1): Promise<SlashCommand[]> {
  const found = await Promise.all((await skillDirs(folder, depth)).map((dir) => skillAt(dir, source, prefix)));
  return found.filter((skill) => skill !== undefined);
}

async function skillAt(folder: string, source: string, prefix: string): Promise<SlashCommand | undefined> {
  const text = await readPlainFile(join(folder, FILE));
  if (text === null) return undefined;
  // By that the programs call it, whatever name its text gives it.
  return { name: `${prefix}${basename(folder)}`, description: describe(text), source, args: true };
}

/** The folders of skills at or below a folder, down to `depth` levels; a skill's own folders are not searched. */
export async function skillDirs(folder: string, depth = 4): Promise<string[]> {
  if (await is("isFile", join(folder, FILE))) return [folder];
  if (depth <= 0) return [];
  const inside = (await entriesIn(folder)).filter(({ name }) => !name.startsWith(".") && name !== "node_modules");
  const folders = await Promise.all(
    inside.map(async (entry) => {
      const path = join(folder, entry.name);
      const isFolder = entry.isSymbolicLink() ? await is("isDirectory", path) : entry.isDirectory();
      return isFolder ? skillDirs(path, depth - 1) : [];
    }),
  );
  return folders.flat();
}

const is = (kind: "isFile" | "isDirectory", path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry[kind](),
    () => false,
  );

/** Every ".md" file below a folder, named by its way there. */
export async function commands(folder: string, source: string, prefix = ""): Promise<SlashCommand[]> {
  const files = await readdir(folder, { withFileTypes: true, recursive: true }).catch(() => [] as Dirent[]);
  const own = files.filter((entry) => !entry.isDirectory() && entry.name.endsWith(".md"));
  return Promise.all(
    own.map(async ({ parentPath, name }) => {
      const path = join(parentPath, name);
      const command = relative(folder, path).slice(0, -".md".length).replaceAll(sep, ":");
      return {
        name: `${prefix}${command}`,
        description: describe((await readPlainFile(path)) ?? ""),
        source,
        args: true,
      };
    }),
  );
}
