// Paths that agents write, resolved to what is really there.
import { closeSync, openSync, readSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { basename, extname, join, relative, resolve } from "node:path";
import type { FileInfo, FileKind } from "../../shared/projects";
import { isBelow, realFolder } from "../base/folders";

const MAX_TEXT = 2 * 1024 * 1024;

/**
 * Extensions stand without a dot, parted by single spaces. An extension listed under two kinds
 * would end up with the later one, because the map below keeps the last entry for a key.
 */
const KINDS: [FileKind, string][] = [
  ["html", "html htm"],
  ["markdown", "md markdown mdx"],
  ["pdf", "pdf"],
  ["image", "png jpg jpeg gif webp svg bmp ico"],
  [
    "code",
    "ts tsx js jsx mjs cjs py rb go rs java kt swift c h cpp hpp cs php sh bash zsh sql css scss less vue svelte yaml " +
      "yml toml json xml gradle lua r dart scala",
  ],
  ["text", "txt log csv tsv env ini conf cfg rst tex"],
];
/**
 * Keys carry the dot that extname returns, so "html htm" gives ".html" and ".htm", both meaning
 * "html".
 */
const KIND_OF = new Map(KINDS.flatMap(([kind, all]) => all.split(" ").map((extension) => [`.${extension}`, kind])));
const TEXT_NAMES = new Set(["readme", "license", "makefile", "dockerfile", "changelog"]);

export function kindOf(path: string): FileKind {
  const extension = extname(path).toLowerCase();
  // Names count only without an extension: "Makefile" is text by this line, while "README.md" goes
  // on to the map and is markdown.
  if (!extension && TEXT_NAMES.has(basename(path).toLowerCase())) return "text";
  return KIND_OF.get(extension) ?? "other";
}

/** The file that a written path means, seen from a folder. */
export function resolveFile(folder: string, written: string): FileInfo | undefined {
  const found = resolveEntry(folder, written);
  return found?.kind === "folder" ? undefined : found;
}

/** The file or folder that a written path means. */
export function resolveEntry(folder: string, written: string): FileInfo | undefined {
  const plain = written.replace(/^file:\/\//, "");
  try {
    // An absolute path ignores the folder, and "~/a.md" starts at the home. Links are followed
    // here, so path, name and kind describe the target; a missing file throws and ends as
    // undefined.
    const path = realpathSync(plain.startsWith("~/") ? join(homedir(), plain.slice(2)) : resolve(folder, plain));
    const stats = statSync(path);
    if (!stats.isFile() && !stats.isDirectory()) return undefined;
    const real = realFolder(folder);
    const rel = isBelow(real, path) ? relative(real, path) : undefined;
    const what = stats.isFile()
      ? { kind: kindOf(path), size: stats.size }
      : ({ kind: "folder", size: 0 } satisfies Partial<FileInfo>);
    // A path outside the folder is still found, with `inside` false and no `rel` key.
    return { path, name: basename(path), ...what, inside: rel !== undefined, ...(rel !== undefined && { rel }) };
  } catch {
    return undefined;
  }
}

/** The beginning of a text file, at most what the viewer can take. */
export function readText(path: string): { text: string; truncated: boolean } {
  const handle = openSync(path, "r");
  try {
    // The extra byte tells a file of exactly 2,097,152 bytes, which is whole, from a longer one,
    // which fills the buffer to 2,097,153 and counts as truncated.
    const bytes = Buffer.alloc(MAX_TEXT + 1);
    let length = 0;
    // One read may bring fewer bytes than asked for, so it goes on until a read brings none or the
    // buffer is full. The -1 only lets the first round start.
    for (let read = -1; read !== 0 && length < bytes.length; length += read) {
      read = readSync(handle, bytes, length, bytes.length - length, null);
    }
    const truncated = length > MAX_TEXT;
    // A letter that the cut went through is left out.
    const text = new TextDecoder().decode(bytes.subarray(0, Math.min(length, MAX_TEXT)), { stream: truncated });
    return { text, truncated };
  } finally {
    closeSync(handle);
  }
}
