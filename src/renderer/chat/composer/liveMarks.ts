// Where the Markdown of a text being written is drawn: its markers hide except on the lines that the selection touches.

interface Selection {
  from: number;
  to: number;
}

export type MarkKind =
  | "h1"
  | "h2"
  | "h3"
  | "quote"
  | "codeline"
  | "fence"
  | "hide-line"
  | "bold"
  | "italic"
  | "code"
  | "link"
  | "num"
  | "marker"
  | "hide"
  | "bullet";

interface Mark {
  from: number;
  to: number;
  kind: MarkKind;
}

interface Line {
  from: number;
  to: number;
  text: string;
  touched: boolean;
}

const KINDS = ["code", "bold", "italic", "link"] as const;
const SPANS = [
  /`(?<code>[^`\n]+)`/,
  /\*\*(?<bold>\S[^*\n]*)\*\*/,
  /(?<![*\w])\*(?<italic>[^\s*](?:[^*\n]*[^\s*])?)\*(?!\*)/,
  /\[(?<link>[^\]\n]+)\]\([^)\s]+\)/,
];
/**
 * At one position the forms are tried in this order, and matched text isn't searched again: stars
 * inside backticks stay code. matchAll throws without the "g".
 */
const SPAN = new RegExp(SPANS.map((form) => form.source).join("|"), "g");

function linesOf(text: string, sel: Selection): Line[] {
  let from = 0;
  return text.split("\n").map((words) => {
    const line = { from, to: from + words.length, text: words, touched: false };
    line.touched = sel.from <= line.to && sel.to >= line.from;
    from = line.to + 1;
    return line;
  });
}

function inlineMarks(line: Line, body: number, marker: MarkKind): Mark[] {
  const marks: Mark[] = [];
  for (const { 0: whole, index, groups } of line.text.slice(body).matchAll(SPAN)) {
    // Just one form matched, so one group is defined; its name is also the kind of the mark.
    const kind = KINDS.find((one) => groups![one] !== undefined)!;
    const words = groups![kind]!;
    const from = line.from + body + index;
    const start = from + whole.indexOf(words);
    const end = start + words.length;
    // "**ab**" at 10 gives a marker from 10 to 12, bold from 12 to 14 and a marker from 14 to 16.
    // For a link the last marker covers the "]" and the whole address.
    marks.push({ from, to: start, kind: marker }, { from: start, to: end, kind });
    marks.push({ from: end, to: from + whole.length, kind: marker });
  }
  return marks;
}

/** What stands at a line's start, and where its body begins. */
function lineMarks(line: Line, marker: MarkKind): { marks: Mark[]; body: number } {
  const { from, text } = line;
  const [heading, signs = ""] = /^(#{1,3})\s+/.exec(text) ?? [];
  const start = heading ?? /^>\s?/.exec(text)?.[0];
  if (start) {
    const kind = heading ? (`h${signs.length}` as MarkKind) : "quote";
    return {
      body: start.length,
      marks: [
        { from, to: from, kind },
        { from, to: from + start.length, kind: marker },
      ],
    };
  }
  const [item, blanks = "", sign = ""] = /^(\s*)([-*+]|\d+\.)\s+/.exec(text) ?? [];
  if (!item) return { marks: [], body: 0 };
  const at = from + blanks.length;
  // A number is marked on touched lines too, a bullet only while its line is untouched.
  const kind = sign.endsWith(".") ? "num" : line.touched ? undefined : "bullet";
  return { marks: kind ? [{ from: at, to: at + sign.length, kind }] : [], body: item.length };
}

export function liveMarks(text: string, sel: Selection): Mark[] {
  const marks: Mark[] = [];
  const lines = linesOf(text, sel);
  const isFence = (line: Line) => line.text.startsWith("```");
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at]!;
    if (!isFence(line)) {
      const marker = line.touched ? "marker" : "hide";
      const { marks: start, body } = lineMarks(line, marker);
      marks.push(...start, ...inlineMarks(line, body, marker));
      continue;
    }
    // Without a closing fence the block runs to the last line, and every line but the first is a
    // "codeline".
    const close = lines.findIndex((one, i) => i > at && isFence(one));
    const end = close < 0 ? lines.length - 1 : close;
    const block = lines.slice(at, end + 1);
    const fence = block.some((one) => one.touched) ? "fence" : "hide-line";
    for (const [i, { from }] of block.entries()) {
      marks.push({ from, to: from, kind: i === 0 || at + i === close ? fence : "codeline" });
    }
    // Goes on behind the closing fence, which would otherwise open a block of its own.
    at = end;
  }
  // The sort is stable: a heading's empty line mark stays ahead of the marker that starts at the
  // same place.
  return marks.sort((a, b) => a.from - b.from);
}
