// What in a text looks like the path of a file or a folder.
import { baseName } from "../../shared/paths";
import { showUnseen } from "../../shared/unseen";

interface Candidate {
  start: number;
  end: number;
  text: string;
}

// Names may have letters of any script that sets its words apart; in the others a path may stand right in a sentence.
const WORD = "\\w\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{M}";
// Nothing inside a longer word, an address or a version is a path.
const BEFORE = `(?<![${WORD}@%+./~:\\-])`;
// As long as a name may be, and deeper than folders are: a long list would be read to its end from each entry of it.
const NAME = `[${WORD}@%+.,~\\-]{1,255}`;
const FOLDER = `(?:${NAME}/){1,50}`;
const START = "(?:~/|\\.{1,2}/|/)?";

const FILE = new RegExp(
  `${BEFORE}(?:${START}${FOLDER}(?=[${WORD}@%+.,~\\-]*[\\p{L}0-9])${NAME}\\.[A-Za-z0-9]{1,8}|[${WORD}\\-]+(?:\\.[${WORD}\\-]+)*\\.[A-Za-z][A-Za-z0-9]{1,7})(?![${WORD}/@%+\\-]|\\.[A-Za-z0-9])`,
  "gu",
);
const FOLDERS = [
  new RegExp(`${BEFORE}${START}${FOLDER}(?![${WORD}@%+\\-])`, "gu"),
  new RegExp(`${BEFORE}(?:~/|/)${FOLDER}${NAME}(?![${WORD}/@%+\\-])`, "gu"),
];

function matchesOf(pattern: RegExp, text: string): Candidate[] {
  return [...text.matchAll(pattern)].map((match) => ({
    start: match.index,
    end: match.index + match[0].length,
    text: match[0],
  }));
}

export function findPathCandidates(text: string): Candidate[] {
  // Most texts name no file, and it takes the pattern long to find that out.
  if (!/\.[A-Za-z0-9]/.test(text)) return [];
  return matchesOf(FILE, text).filter((found) => !/^[\d.]+$/.test(found.text));
}

export function findFolderCandidates(text: string): Candidate[] {
  if (!text.includes("/")) return [];
  const taken = findPathCandidates(text);
  const folders: Candidate[] = [];
  for (const found of FOLDERS.flatMap((pattern) => matchesOf(pattern, text))) {
    const path = found.text.replace(/[.,]+$/, "");
    const end = found.start + path.length;
    if (!path || taken.some((other) => found.start < other.end && other.start < end)) continue;
    const folder = { start: found.start, end, text: path };
    taken.push(folder);
    folders.push(folder);
  }
  return folders.sort((a, b) => a.start - b.start);
}

/** Where a path lies; empty for a name alone. */
export const folderOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf("/")));

/** What the app saved for a message has the time before its name. */
const ATTACHED = /[\\/]attachments[\\/][\w-]+[\\/]\d{10,}-(?=[^\\/]+$)/;

/** The last name of a path, as the person knows it: what its link reads. */
export function linkName(path: string): string {
  return showUnseen(baseName(path.replace(ATTACHED, "/")));
}

/** Files as an agent program takes them in a message. */
export function mentionText(paths: readonly string[]): string {
  return paths
    .map((path) => path.replace(/[\0-\x1f\x7f"]/g, "").trim())
    .filter(Boolean)
    .map((path) => `@"${path}" `)
    .join("");
}

/** Files as a person's own shell takes them. A name with control characters can't be typed: they would be keys. */
export function quotedPaths(paths: readonly string[], windows = false): string {
  return paths
    .filter((path) => path && !/[\0-\x1f\x7f]/.test(path))
    .map((path) => (windows ? `"${path}" ` : `'${path.replaceAll("'", "'\\''")}' `))
    .join("");
}
