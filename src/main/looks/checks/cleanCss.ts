// What an agent's stylesheet may hold: nothing that loads from outside or runs code, and nothing left open, since what is
// added later would be swallowed.
import { ParseErrorMessage, TokenType, tokenize } from "@csstools/css-tokenizer";

export const MAX_CSS = 60_000;

/** Problems that words tell. They are sought in strings, too, where they are hardly ever meant. */
const FORBIDDEN: [pattern: RegExp, problem: string][] = [
  [/@import\b/i, "@import is not allowed: put the rules in the css itself."],
  [/url\s*\((?!\s*["']?data:image\/)/i, "url() may only hold a data:image/ address: nothing is loaded from outside."],
  [
    /(?<![\w-])(?:-webkit-)?(?:image-set|image|cross-fade|element|src)\s*\(/i,
    "image-set(), image(), cross-fade(), element() and src() are not allowed: they can load from outside. " +
      "Use url(data:image/...) instead.",
  ],
  [/expression\s*\(|javascript:|-moz-binding|behavior\s*:/i, "That CSS can run code, which is not allowed."],
];

const LEFT_OPEN: readonly string[] = [
  ParseErrorMessage.UnexpectedEOFInComment,
  ParseErrorMessage.UnexpectedEOFInString,
  ParseErrorMessage.UnexpectedEOFInURL,
];

/** The stylesheet to use, which is empty when anything in it is refused. */
export function cleanCss(raw: unknown): { css: string; problems: string[] } {
  if (raw === undefined || raw === null || raw === "") return { css: "", problems: [] };
  if (typeof raw !== "string") return { css: "", problems: ["css must be text."] };

  const css = raw.replace(/\r\n?|\f/g, "\n");
  const errors: string[] = [];
  // A browser reads the same tokens, so where a string, an address or a comment ends is no guess.
  const tokens = tokenize({ css }, { onParseError: ({ message }) => errors.push(message) }).filter(
    ([type]) => type !== TokenType.Comment,
  );
  const text = tokens.map(([, written]) => written).join("");
  const outsideStrings = tokens.filter(([type]) => type !== TokenType.String && type !== TokenType.BadString);
  const marks = outsideStrings.filter(([type]) => type !== TokenType.URL && type !== TokenType.BadURL);

  const problems = [
    raw.length > MAX_CSS && `css is longer than ${MAX_CSS} characters.`,
    outsideStrings.some(([, written]) => written.includes("\\")) &&
      "A backslash outside a quoted string is not allowed.",
    ...FORBIDDEN.map(([pattern, problem]) => pattern.test(text) && problem),
    !(arePaired(text.match(/[{}]/g) ?? []) && arePaired(marks.map(([, written]) => written.at(-1)))) &&
      "The braces do not match.",
    errors.some((error) => LEFT_OPEN.includes(error)) && "A comment, a quoted string or a url() is not closed.",
  ].filter((problem) => problem !== false);
  return { css: problems.length > 0 ? "" : css, problems };
}

const CLOSING: Record<string, string> = { "{": "}", "(": ")", "[": "]" };

/** Whether every bracket among these is closed by its own kind. */
function arePaired(marks: (string | undefined)[]): boolean {
  const open: string[] = [];
  for (const mark of marks) {
    if (mark === undefined) continue;
    if (mark in CLOSING) open.push(CLOSING[mark]!);
    else if ("})]".includes(mark) && open.pop() !== mark) return false;
  }
  return open.length === 0;
}
