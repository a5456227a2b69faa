// Markdown to the HTML that the page shows.
import { Marked, type MarkedExtension, type Token, type Tokens } from "marked";
import markedAlert from "marked-alert";
import markedFootnote from "marked-footnote";
import { gfmHeadingId } from "marked-gfm-heading-id";
import { clean, showForeign } from "./clean";
import { extensions } from "./extensions";
import { shapeReply } from "./shape";

const escaped = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

const renderer = {
  html({ text, block }: Tokens.HTML | Tokens.Tag): string {
    const shown = showForeign(text);
    return block && shown.trimStart().startsWith("&lt;") ? `<pre><code>${escaped(text)}</code></pre>` : shown;
  },
};

const MATH = /(?:^|\s)(\${1,2})(?![\s$])[^$\n]+\1(?=[\s?!.,:]|$)|^\$\$?\n/m;
/** What typesets formulas: a heavy library that comes with the first of them. */
let math: MarkedExtension | undefined;
let formulas: string[] = [];
/** Stands for a formula where no reply can name one: a large one repeated a hundred times would hold up the page. */
const FORMULA = `formula-${crypto.randomUUID()}-`;

const make = (...more: MarkedExtension[]) =>
  new Marked(
    { gfm: true, breaks: true, extensions, renderer },
    markedAlert(),
    markedFootnote(),
    gfmHeadingId(),
    ...more,
  );
const makeParsers = () => ({ plain: make(), math: math && make(math) });
let parsers = makeParsers();

/** Past this the cost of reading grows faster than the text, and nobody reads it as a reply. */
export const LONGEST = 100_000;

const KEPT = 500;
const drawn = new Map<string, string>();

/** The text has formulas that can't be drawn before `loadMath`. */
export const lacksMath = (text: string): boolean => !math && MATH.test(text);

export async function loadMath(): Promise<void> {
  const { mathExtension } = await import("./math");
  if (math) return;
  math = mathExtension((html) => `${FORMULA}${formulas.push(html) - 1};`);
  parsers = makeParsers();
  drawn.clear();
}

const parserFor = (text: string) => (MATH.test(text) && parsers.math) || parsers.plain;

/** What the parser finds in the text before it is drawn. */
export const tokensOf = (text: string): readonly Token[] => parserFor(text).lexer(text);

function toHtml(text: string): string {
  formulas = [];
  return shapeReply(clean(parserFor(text).parse(text, { async: false })))
    .replace(new RegExp(`${FORMULA}(\\d+);`, "g"), (_all, place: string) => formulas[Number(place)]!)
    .replace(/<table>[\s\S]*?<\/table>/g, (table) => `<div class="table-wrap">${table}</div>`);
}

/** The HTML of a text, made once. */
export function replyHtml(text: string): string {
  const known = drawn.get(text);
  if (known !== undefined) return known;
  let html: string;
  try {
    html = toHtml(text);
  } catch {
    // Quotes nested by the thousand, say. The parsers keep what they had begun, so new ones read the next text.
    parsers = makeParsers();
    html = `<p>${escaped(text)}</p>`;
  }
  drawn.set(text, html);
  if (drawn.size > KEPT) drawn.delete(drawn.keys().next().value!);
  return html;
}
