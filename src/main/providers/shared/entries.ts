// Skills and commands as files: what an agent's palette offers of them.
import type { Dirent } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import type { SlashCommand } from "../../../shared/providers";
import { oneLine } from "../../../shared/words";

const FILE = "SKILL.md";
const read = (file: string) => readFile(file, "utf8").catch(() => null);
const entriesIn = (folder: string): Promise<Dirent[]> => readdir(folder, { withFileTypes: true }).catch(() => []);

/** The lines between an opening "---" and the next, and what follows them. */
function parts(text: string): { header: string[]; body: string[] } {
  const lines = text.split(/\r?\n/);
  const end = lines[0]?.trim() === "---" ? lines.findIndex((line, at) => at > 0 && line.trim() === "---") : -1;
  return end < 0 ? { header: [], body: lines } : { header: lines.slice(1, end), body: lines.slice(end + 1) };
}

function field(header: string[], name: string): string | undefined {
  const at = header.findIndex((line) => line.startsWith(`${name}:`));
  const value = header[at]?.slice(name.length + 1).trim();
  if (value === undefined || !/^[>|][+-]?$/.test(value)) return value?.replace(/^["']|["']$/g, "");
  // The text stands in the indented lines below.
  const below = header.slice(at + 1);
  const end = below.findIndex((line) => /^\S/.test(line));
  const lines = end < 0 ? below : below.slice(0, end);
  return oneLine(lines.join(" "));
}

/** One line about a skill or command: what its header says, else the first line of its text. */
export function describe(text: string): string {
  const { header, body } = parts(text);
  return field(header, "description") || (body.find((line) => line.trim() && !line.startsWith("#"))?.trim() ?? "");
}

/** The skills at or below a folder, down to `depth` levels. */
export async function skills(folder: string, source: string, prefix = "", depth = 1): Promise<SlashCommand[]> {
  const text = await read(join(folder, FILE));
  if (text !== null) {
    const name = field(parts(text).header, "name") || folder.split(sep).at(-1);
    return [{ name: `${prefix}${name}`, description: describe(text), source, args: true }];
  }
  if (depth <= 0) return [];
  const inside = (await entriesIn(folder)).filter(({ name }) => !name.startsWith(".") && name !== "node_modules");
  const folders = await Promise.all(
    inside.map(async (entry) => {
      const path = join(folder, entry.name);
      const isFolder = entry.isSymbolicLink()
        ? await stat(path).then(
            (file) => file.isDirectory(),
            () => false,
          )
        : entry.isDirectory();
      return isFolder ? skills(path, source, prefix, depth - 1) : [];
    }),
  );
  return folders.flat();
}

/** Every ".md" file below a folder, named by its way there. */
export async function commands(folder: string, source: string, prefix = ""): Promise<SlashCommand[]> {
  const files = await readdir(folder, { withFileTypes: true, recursive: true }).catch(() => [] as Dirent[]);
  const own = files.filter((entry) => !entry.isDirectory() && entry.name.endsWith(".md"));
  return Promise.all(
    own.map(async ({ parentPath, name }) => {
      const path = join(parentPath, name);
      const command = relative(folder, path).slice(0, -".md".length).replaceAll(sep, ":");
      return { name: `${prefix}${command}`, description: describe((await read(path)) ?? ""), source, args: true };
    }),
  );
}
