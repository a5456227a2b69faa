// A sent message taken apart again, as `compose.ts` wrote it. What doesn't fit a form stays in the words.
import { MENTION } from "../../../shared/mentions";
import { tidyWords } from "../../text/sentCode";
import { type PageView, PICTURE, VIEW } from "./compose";

/** An element picked on a page. */
export interface PickedElement {
  /** The page's address. */
  from: string;
  selector: string;
  text?: string;
  html?: string;
  style?: string;
  /** A path. */
  picture?: string;
  view?: PageView;
  label: string;
}

function labelOf(from: string, selector: string, html = ""): string {
  // Those around it may stand before it in the selector, and one with an id has no other name there.
  const tag =
    (/^<([a-z][\w-]*)/i.exec(html) ?? /^([a-z][\w-]*)/i.exec(selector.split(" > ").at(-1)!))?.[1] ?? "element";
  const page = URL.canParse(from) ? new URL(from) : undefined;
  return `${tag} on ${page?.host ? page.host + (page.pathname === "/" ? "" : page.pathname) : from}`;
}

const ELEMENT = "Element picked from ";
const VIEW_LINE = new RegExp(`^${VIEW}(\\w+) (\\d+)×(\\d+)$`);
const PICTURE_LINE = new RegExp(`^${PICTURE}@"([^"]+)"$`);
const FIELDS = { "Selector: ": "selector", "Text: ": "text", "HTML: ": "html", "Computed style: ": "style" } as const;

type Found = Partial<Omit<PickedElement, "from" | "label">>;

/** Reads one line of a picked element into it; false for a line that belongs to something else. */
function readField(line: string, into: Found): boolean {
  const picture = PICTURE_LINE.exec(line)?.[1];
  if (picture) {
    into.picture = picture;
    return true;
  }
  for (const [prefix, field] of Object.entries(FIELDS)) {
    if (!line.startsWith(prefix)) continue;
    const value = line.slice(prefix.length);
    into[field] = field === "text" ? value.replace(/^"([\s\S]*)"$/, "$1") : value;
    return true;
  }
  return false;
}

export function splitPicked(text: string): { picks: PickedElement[]; rest: string } {
  const lines = text.split("\n");
  const picks: PickedElement[] = [];
  const words: string[] = [];
  let view: PageView | undefined;
  for (let at = 0; at < lines.length; ) {
    const line = lines[at]!;
    const [, label, w, h] = VIEW_LINE.exec(line) ?? [];
    if (label && [1, 2].some((next) => lines[at + next]?.startsWith(ELEMENT))) {
      view = { label, w: Number(w), h: Number(h) };
      at++;
      continue;
    }
    const from = line.startsWith(ELEMENT) ? line.slice(ELEMENT.length) : "";
    const found: Found = {};
    let end = at + 1;
    if (from) while (end < lines.length && readField(lines[end]!, found)) end++;
    if (found.selector) {
      picks.push({
        ...found,
        from,
        selector: found.selector,
        label: labelOf(from, found.selector, found.html),
        ...(view && { view }),
      });
    } else {
      words.push(...lines.slice(at, end));
      if (line.trim()) view = undefined;
    }
    at = end;
  }
  return { picks, rest: tidyWords(words) };
}

interface Block {
  quote: boolean;
  text: string;
}

/** The text as quotes and what stands between them. */
function quoted(text: string): Block[] {
  const blocks: Block[] = [];
  for (const line of text.split("\n")) {
    const quote = line.startsWith(">");
    const words = quote ? line.replace(/^>\s?/, "") : line;
    const last = blocks.at(-1);
    if (last?.quote === quote) last.text += `\n${words}`;
    else blocks.push({ quote, text: words });
  }
  return blocks.flatMap((block) => {
    if (block.quote) return block;
    const free = block.text.replace(/^\n+|\n+$/g, "");
    return free ? { quote: false, text: free } : [];
  });
}

type Piece = { kind: "qa"; quote: string; note: string } | { kind: "free"; text: string };

/** Each quote with the paragraph under it, which is what the person wrote about it. */
export function pairQuotes(text: string): Piece[] {
  const pieces: Piece[] = [];
  for (const block of quoted(text)) {
    const last = pieces.at(-1);
    if (block.quote) pieces.push({ kind: "qa", quote: block.text, note: "" });
    else if (last?.kind === "qa" && !last.note) {
      const [note = "", ...more] = block.text.split(/\n[ \t]*\n/);
      last.note = note;
      const rest = more.length ? block.text.slice(note.length).trimStart() : "";
      if (rest) pieces.push({ kind: "free", text: rest });
    } else pieces.push({ kind: "free", text: block.text });
  }
  return pieces;
}

interface MentionPiece {
  /** It is a mention, and the text its path. */
  file: boolean;
  text: string;
}

export function splitMentions(text: string): MentionPiece[] {
  const pieces: MentionPiece[] = [];
  let end = 0;
  for (const match of text.matchAll(MENTION)) {
    if (match.index > end) pieces.push({ file: false, text: text.slice(end, match.index) });
    pieces.push({ file: true, text: (match[1] ?? match[2])! });
    end = match.index + match[0].length;
  }
  if (end < text.length || !pieces.length) pieces.push({ file: false, text: text.slice(end) });
  return pieces;
}

/** Attached files have lines of their own, and stand above the words; one that is named in a sentence belongs to it. */
export const withoutAttached = (text: string) =>
  text
    .split("\n")
    .filter((line) => !line || (!PICTURE_LINE.test(line) && line.replace(MENTION, "").trim()))
    .join("\n")
    .trim();

const FENCED = /^(`{3,})[^`\n]*\n(?:[\s\S]*?\n)?\1`*[ \t]*$/gm;

/** The closed blocks of code in a text, and what stands around them. */
export function splitFenced(text: string): { fenced: boolean; text: string }[] {
  const pieces: { fenced: boolean; text: string }[] = [];
  let end = 0;
  const words = (until: number) => {
    const between = text.slice(end, until).replace(/^\n|\n$/g, "");
    if (between.trim()) pieces.push({ fenced: false, text: between });
  };
  for (const { 0: block, index } of text.matchAll(FENCED)) {
    words(index);
    pieces.push({ fenced: true, text: block });
    end = index + block.length;
  }
  words(text.length);
  return pieces;
}
