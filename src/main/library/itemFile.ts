// A file of a skill, as agents and the person name it: nothing hidden, and nothing outside of the skill's folder.
import { lstat, realpath } from "node:fs/promises";
import { relative, resolve } from "node:path";
import type { LibraryText } from "../../shared/library/items";
import { Refusal } from "../../shared/refusal";
import { isBelow } from "../base/folders";

/** The file itself, behind all links. */
export async function itemFile({ id, kind, dir }: LibraryText, file: string): Promise<string> {
  if (kind !== "skill") throw new Refusal(`${id} has no files.`);
  const noFile = new Refusal(`${file} is not a file of ${id}.`);
  const [folder, real] = await Promise.all([realpath(dir), realpath(resolve(dir, file))]).catch(() => {
    throw noFile;
  });
  const isHidden = relative(folder, real)
    .split(/[\\/]/)
    .some((part) => part.startsWith("."));
  if (!isBelow(folder, real) || isHidden || !(await lstat(real)).isFile()) throw noFile;
  return real;
}
