// Web addresses and file paths in what a terminal shows.

interface TermLink {
  kind: "url" | "file";
  /** The address, or the path without line and column. */
  target: string;
  line?: number;
  col?: number;
  /** Offsets into the text; the end is exclusive. */
  start: number;
  end: number;
}

/** Cells as the widget counts them: from 1, the end inclusive. */
interface CellRange {
  start: { x: number; y: number };
  end: { x: number; y: number };
}

const URL_RE = /https?:\/\/[^\s<>'"`]+/g;
const WORD_RE = /[^\s'"`()<>[\]{}|,;=]+/g;
const TRAIL = /[.,;:!?)\]}]+$/;
const PLACE = /^(.*?)(?::(\d+))?(?::(\d+))?$/;
const DOTTED_NUMBER = /^\d+(?:\.\d+)+$/;

const KNOWN = new Set(
  (
    "ts tsx js jsx mjs cjs json md py rb go rs java kt swift c h cc cpp hpp cs css scss html vue svelte yml yaml toml " +
    "sh zsh sql txt log lock xml php png jpg svg pdf"
  ).split(" "),
);

function isFile(path: string): boolean {
  if (path.includes("//") || DOTTED_NUMBER.test(path)) return false;
  const name = path.slice(path.lastIndexOf("/") + 1);
  const dot = name.lastIndexOf(".");
  const ext = dot < 0 ? "" : name.slice(dot + 1).toLowerCase();
  if (path.includes("/") && /[a-z]/i.test(name) && (ext || /^[./]/.test(path))) return true;
  return name.length > ext.length + 1 && KNOWN.has(ext);
}

/** The words of a text without what closes a sentence or a bracket. */
function wordsOf(pattern: RegExp, text: string): { start: number; end: number; word: string }[] {
  return [...text.matchAll(pattern)].map(({ index: start, 0: found }) => {
    const word = found.replace(TRAIL, "");
    return { start, end: start + word.length, word };
  });
}

export function findLinks(text: string): TermLink[] {
  const urls = wordsOf(URL_RE, text).map(
    ({ start, end, word }): TermLink => ({ kind: "url", target: word, start, end }),
  );
  const files = wordsOf(WORD_RE, text).flatMap(({ start, end, word }): TermLink[] => {
    if (!word || urls.some((url) => start < url.end && url.start < end)) return [];
    const [, target = "", line, col] = PLACE.exec(word)!;
    if (!isFile(target)) return [];
    return [{ kind: "file", target, start, end, ...(line && { line: +line }), ...(col && { col: +col }) }];
  });
  return [...urls, ...files].sort((a, b) => a.start - b.start);
}

/** The links of one line that wraps over several rows, the first of them row `firstY`. */
export function findWrappedLinks(
  rows: readonly string[],
  cols: number,
  firstY: number,
): (TermLink & { range: CellRange })[] {
  const text = rows.map((row, i) => (i < rows.length - 1 ? row.padEnd(cols) : row)).join("");
  const cell = (offset: number) => ({ x: (offset % cols) + 1, y: firstY + Math.floor(offset / cols) });
  return findLinks(text).map((link) => ({ ...link, range: { start: cell(link.start), end: cell(link.end - 1) } }));
}
