// The two prompts about folders: whether to trust the one it works in, and whether to take in another one.
import type { FolderPrompt, ScreenIo } from "../../provider";
import type { Screen } from "../../screen";
import { answerMenu } from "../../shared/answerMenu";
import { bare, boxBelow, isBlank, isRule, linesOf, unwrap } from "./screenShapes";

interface Words {
  yes: RegExp;
  /** Before the path, and behind it. Without `after` the path ends at a blank line. */
  path: [before: RegExp, after?: RegExp][];
}

const TRUST: Words = {
  // In a worktree it asks for the whole repository.
  yes: /Yes, I trust this (?:folder|repository)/,
  path: [
    [/Accessing workspace:/, /Quick safety check/],
    [/^\s*Trust this repository\?/, /^[\s│]*Opened from(?: |$)/],
    [/^\s*Trust this (?:folder|repository)\?/],
  ],
};
const ADD: Words = {
  yes: /Yes, add it/,
  path: [[/Adding a new directory:/, /This session hasn't worked here/]],
};

/** An Enter that came too soon changes it. A narrow terminal breaks it over several lines. */
const HINT = /^\s*(?:enter to confirm|to add it, press|esc to exit · to add it)/i;
const HINT_LINES = 3;
/** A path that doesn't fit has its middle left out. */
const CUT = /… \[\+\d+ chars\] …/;

interface Prompt extends FolderPrompt {
  /** Where the two options stand, from 0. */
  yesAt: number;
}

function read(screen: Screen, words: Words): Prompt | null {
  const lines = linesOf(screen);
  const yes = lines.findLastIndex((line) => words.yes.test(line));
  const hint = lines.findLastIndex((line) => HINT.test(line));
  if (yes < 0 || hint < yes || boxBelow(lines, yes)) return null;
  if (lines.slice(hint).filter((line) => !isBlank(line)).length > HINT_LINES) return null;
  const cursor = lines.findLastIndex((line, at) => at < hint && /^\s*❯/.test(line));
  const yesFirst = !isBlank(lines[yes + 1] ?? "") && yes + 1 < hint;
  const highlighted = lines[cursor]?.includes("Yes") ? "yes" : "no";
  return { path: pathAbove(lines, yes, words), highlighted, yesAt: yesFirst ? 0 : 1 };
}

function pathAbove(lines: readonly string[], below: number, { path }: Words): string {
  for (const [before, after] of path) {
    const from = lines.findLastIndex((line, at) => at < below && before.test(line)) + 1;
    const rest = lines.slice(from, below);
    const first = rest.findIndex((line) => !isBlank(line));
    const length = after ? rest.findIndex((line) => after.test(line)) : rest.slice(first).findIndex(isBlank) + first;
    if (!from || first < 0 || length < first) continue;
    const same = lines[from - 1]!.split(before)[1]?.trim() ?? "";
    const rows = [same, ...rest.slice(first, length).map(bare)].filter(Boolean);
    const width = lines.find(isRule)?.trim().length ?? 0;
    const path = unwrap(rows, width - 4);
    return CUT.test(path) ? "" : path;
  }
  return "";
}

const plain = (prompt: Prompt | null): FolderPrompt | null =>
  prompt && { path: prompt.path, highlighted: prompt.highlighted };

export const trustPrompt = (screen: Screen): FolderPrompt | null => plain(read(screen, TRUST));

export function addDirPrompt(screen: Screen): FolderPrompt | null {
  const prompt = read(screen, ADD);
  return prompt?.path ? plain(prompt) : null;
}

async function answer(io: ScreenIo, yes: boolean, words: Words): Promise<boolean> {
  const yesAt = read(io.screen(), words)?.yesAt ?? 0;
  const detect = (screen: Screen) => {
    const prompt = read(screen, words);
    return prompt && { highlighted: prompt.highlighted === "yes" ? yesAt : 1 - yesAt, key: prompt.path };
  };
  return answerMenu(io, detect, yes ? yesAt : 1 - yesAt);
}

export const answerTrust = (io: ScreenIo, trust: boolean): Promise<boolean> => answer(io, trust, TRUST);
export const answerAddDir = (io: ScreenIo, yes: boolean): Promise<boolean> => answer(io, yes, ADD);
