// Pictures that an agent names, read for the page.
import { readFile, stat } from "node:fs/promises";
import { extname, resolve } from "node:path";
import type { FileInfo } from "../../shared/projects";
import { Refusal } from "../../shared/refusal";

const MAX_NAMED = 8 * 1024 * 1024;
const MAX_SHOWN = 12 * 1024 * 1024;
const TYPES: Record<string, string> = { jpg: "jpeg", svg: "svg+xml" };

async function dataAddress(path: string): Promise<string> {
  const extension = extname(path).slice(1).toLowerCase();
  return `data:image/${TYPES[extension] ?? extension};base64,${await readFile(path, "base64")}`;
}

/** The data address of a picture that is written as a path, seen from a folder; empty when it can't be shown. */
export async function readImage(folder: string, written: string): Promise<string> {
  if (!/\.(?:png|jpe?g|gif|webp)$/i.test(written)) return "";
  try {
    const path = resolve(folder, written);
    const file = await stat(path);
    return file.isFile() && file.size <= MAX_NAMED ? await dataAddress(path) : "";
  } catch {
    return "";
  }
}

export async function fileImage(info: FileInfo): Promise<FileInfo & { src: string }> {
  if (info.kind !== "image" || info.size > MAX_SHOWN) throw new Refusal("That picture is too large to show here.");
  return { ...info, src: await dataAddress(info.path) };
}
