// What is typed into Claude Code.
import { isLong, partsOf, withoutSigns } from "../../../shared/pasted";
import type { ProgramKeys } from "../provider";
import { boxText, inInsertMode, interrupted, typedText } from "./screen/input";

export const ESC = "\x1b";
export const ENTER = "\r";
export const UP = "\x1b[A";
export const DOWN = "\x1b[B";
export const RIGHT = "\x1b[C";
export const LEFT = "\x1b[D";
export const SHIFT_TAB = "\x1b[Z";
/** To the end of the line, then all before the cursor, then the break behind it: one line, wherever the cursor is. */
export const CLEAR_LINE = "\x05\x15\x0b";

const ctrl = (letter: string) => `\x1b[${letter.charCodeAt(0)};5u`;
/** Takes so many lines up to the cursor's, and so many below it. Plain control characters would pass for a paste here. */
export const clearLines = (above: number, below: number): string =>
  ctrl("e") + ctrl("u").repeat(2 * above) + ctrl("k").repeat(2 * below);

const pasted = (text: string) => `\x1b[200~${text}\x1b[201~`;

/** The program marks what is pasted in longer pieces as somebody else's words. */
const PIECE = 400;
const CHARACTERS = new Intl.Segmenter();

/** For a line with such an end the program looks for a file, and takes its paste in after those behind it. Not so for mentions. */
const PICTURE = /\.(?=(?:png|jpe?g|gif|webp)["']?\s*$)(?<!@"[^"\n]*)/im;

function piecesOf(line: string): string[] {
  const name = PICTURE.exec(line);
  if (name) return [line.slice(0, name.index + 2), line.slice(name.index + 2)].flatMap(piecesOf);
  if (line.length <= PIECE) return [line];
  const pieces = [""];
  for (const { segment } of CHARACTERS.segment(line)) {
    if (pieces.at(-1)!.length + segment.length > PIECE) pieces.push("");
    pieces[pieces.length - 1] += segment;
  }
  return pieces;
}

/** What is pasted one after the other, to stand there as one text. */
function pastesOf(text: string): string[] {
  const parts = partsOf(text);
  const isOne = parts.length === 1 && !(parts[0]!.typed && isLong(parts[0]!.text));
  // What they typed is marked as well then, but stands in its place.
  if (isOne || parts.some((part) => !part.typed && PICTURE.test(part.text))) return [withoutSigns(text)];
  const known = new Set<string>();
  return parts.flatMap((part) => {
    if (part.typed) return part.text.match(/[^\n]*\n|[^\n]+/g)!.flatMap(piecesOf);
    // The same again would only unfold the first.
    const again = known.has(part.text) ? " " : "";
    known.add(part.text);
    return part.text + again;
  });
}

export const claudeKeys: Omit<ProgramKeys, "bound"> = {
  paste(text) {
    // A long paste is folded, and the program doesn't see that it begins with a command. Typed key by key it would be
    // taken for vim's own commands by a box in that mode.
    const [command = ""] = text.match(/^\/[\w:.-]+ (?=\S)/) ?? [];
    // Enter right behind a backslash is a line break to the program, and nothing is sent.
    const end = withoutSigns(text).endsWith("\\") ? " " : "";
    return [command, ...pastesOf(text.slice(command.length) + end)].filter(Boolean).map(pasted).join("");
  },
  submitDelayMs: 150,
  clearInput: CLEAR_LINE,
  unqueueStep(screen, started) {
    const text = boxText(screen);
    if (/^press enter to edit the selected message/i.test(text)) return ENTER;
    if (/^press up to (?:select a queued message|edit queued messages)/i.test(text)) return UP;
    // What stands there before the first key is the person's own draft.
    return started && typedText(screen) ? CLEAR_LINE : null;
  },
  cancel: ESC,
  stopAgain: [[1_200], [2_400], [3_600, "\x03"]],
  stopTakesTwo: inInsertMode,
  interrupted,
};
