// What the person attaches in the chat, saved where the agent's program may read it.
import { chmodSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { basename, dirname, extname, join, resolve, sep } from "node:path";
import { canMention, fileNote, isImagePath, MENTION, MOST_BYTES } from "../../shared/mentions";
import { baseName } from "../../shared/paths";
import { Refusal } from "../../shared/refusal";
import { statOf, writeNew } from "../base/files";

const MAX_BYTES = 25 * 1024 * 1024;
const MAX_NAME = 200;

const ALLOWED = new Set(".png .jpg .jpeg .gif .webp .pdf .txt .md .json .csv .log .yaml .yml .xml .html".split(" "));

const BY_MIME: Record<string, string> = {
  "image/png": ".png",
  "image/jpeg": ".jpg",
  "image/gif": ".gif",
  "image/webp": ".webp",
  "application/pdf": ".pdf",
  "text/plain": ".txt",
};

/** Where they lie; every agent may read there. */
export function attachmentsFolder(home: string): string {
  const folder = join(home, "attachments");
  mkdirSync(folder, { recursive: true });
  return folder;
}

/** The hidden file beside a copy that says where its original lies: the message with it may be sent after a restart. */
const originOf = (copy: string): string => join(dirname(copy), `.${basename(copy)}`);

/**
 * Saves an attachment in the agent's own folder and gives its path. It may be a copy `of` another file; when that lies there,
 * too, the copy has its whole name in front.
 */
export function saveAttachment(
  root: string,
  agentId: string,
  name: string,
  bytes: Uint8Array,
  mime = "",
  of = "",
): string {
  if (bytes.length > MAX_BYTES) throw new Refusal("That file is too large to attach (25 MB at most).");
  const given = baseName(name);
  // The time comes in front, and a name can't be longer than 255.
  let clean = given
    .slice(-MAX_NAME)
    .replace(/[^A-Za-z0-9._-]/g, "_")
    .replace(/^\.+/, "");
  let extension = extname(clean).toLowerCase();
  if (!extension) {
    extension = Object.hasOwn(BY_MIME, mime) ? BY_MIME[mime]! : "";
    clean = `${clean || "pasted"}${extension}`;
  }
  if (!ALLOWED.has(extension)) {
    const what = extension || "unknown";
    throw new Refusal(`Files of this type (${what}) cannot be attached; pictures, PDFs and text files can.`);
  }
  const folder = join(root, agentId.replace(/[^A-Za-z0-9-]/g, ""));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  chmodSync(folder, 0o700);
  const isBeside = of && dirname(resolve(of)) === resolve(folder);
  const path = isBeside ? `${resolve(of)}${extension}` : saveAt((time) => join(folder, `${time}-${clean}`), bytes);
  if (isBeside) writeNew(path, bytes, 0o600);
  if (of) writeNew(originOf(path), of, 0o600);
  return path;
}

/**
 * Deletes the copy that a new one takes the place of, and the larger one that it was made from: what the person blacked
 * out could still be read there. Files that aren't the app's own copies stay.
 */
export function dropCopy(old: string, saved: string): void {
  if (dirname(resolve(old)) !== dirname(resolve(saved))) return;
  try {
    for (const copy of [join(dirname(old), basename(old, extname(old))), old, originOf(old)])
      rmSync(copy, { force: true });
  } catch {
    rmSync(saved);
    throw new Refusal("The picture was not replaced: its copy without your marks could not be deleted.");
  }
}

/** Files that a message names and that don't come along with it; the agent can read them where they are. */
export function unreadIn(message: string, folder: string): string {
  const named = [...message.matchAll(MENTION)].map(([, quoted, bare]) => (quoted ?? bare)!);
  return named
    .filter((path) => {
      const { size = 0 } = statOf(resolve(folder, path)) ?? {};
      return size > 0 && (!canMention(path) || (isImagePath(path) && size > MOST_BYTES));
    })
    .map((path) => {
      const kind = isImagePath(path) ? "picture" : "file";
      return fileNote(`the ${kind} ${JSON.stringify(path)} did not come along: read it to see it.`);
    })
    .join("\n");
}

/** What an agent is told of the copies that a message mentions: it may have to work with the files themselves. */
export function originalsIn(message: string, root: string): string {
  const [, ...behind] = message.split(join(root, sep));
  const copies = new Set(behind.flatMap((rest) => /^[\w-]+[/\\][\w.-]*\w/.exec(rest) ?? []));
  return [...copies]
    .flatMap((copy) => {
      const origin = originOf(join(root, copy));
      if (!statOf(origin)) return [];
      return fileNote(`${basename(copy)} is a copy of the person's ${JSON.stringify(readFileSync(origin, "utf8"))}.`);
    })
    .join("\n");
}

/** Two files of one name can be attached in the same millisecond. */
function saveAt(pathAt: (time: number) => string, bytes: Uint8Array): string {
  for (let time = Date.now(); ; time++) {
    try {
      writeNew(pathAt(time), bytes, 0o600);
      return pathAt(time);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}
