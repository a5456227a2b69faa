// What of a message the person typed, and what they pasted, attached or quoted. An agent's program tells its model of the
// latter that others may have written it, once it is long enough. So what was typed stands in a long message between two
// signs that nobody sees and that every comparison leaves out: they go wherever its text goes.
const [FROM, TO] = ["\u206a", "\u206b"];
const SIGNS = /[\u206a\u206b]/g;
const TYPED = /(\u206a[^\u206b]*\u206b)/;

/** More is marked as pasted where it comes in one piece. */
const MAX_CHARS = 400;
const MAX_LINES = 2;

interface Part {
  typed: boolean;
  text: string;
}

export const isLong = (text: string): boolean =>
  text.length > MAX_CHARS || text.split("\n", MAX_LINES + 1).length > MAX_LINES;

export const withoutSigns = (text: string): string => text.replace(SIGNS, "");

/** Of a long text without signs nobody knows that the person typed it. */
export const partsOf = (text: string): Part[] =>
  text.includes(FROM)
    ? text.split(TYPED).flatMap((part) => {
        const bare = withoutSigns(part);
        return bare ? { typed: part.startsWith(FROM) || !bare.trim(), text: bare } : [];
      })
    : [{ typed: !isLong(text), text }];

const withSigns = (parts: readonly Part[]): string =>
  parts
    .map(({ typed, text }) => (typed && text ? FROM + text + TO : text))
    .join("")
    .replaceAll(TO + FROM, "");

/** What the person wrote in a field, as a part of a longer text. Which lines they pasted there, the main process knows. */
export const written = (text: string): string => (text && !text.includes(FROM) ? FROM + text + TO : text);

/** The message without calling those lines typed. */
export function exceptLines(message: string, isPasted: (line: string) => boolean): string {
  let pasted = false;
  const asLine = (text: string): Part => {
    // An empty one belongs to those before it.
    if (text.trim()) pasted = isPasted(text);
    return { typed: !pasted, text };
  };
  return asMessage(partsOf(message).flatMap((part) => (part.typed ? part.text.split(/(?<=\n)/).map(asLine) : part)));
}

/** A text as a part of a longer one. */
export const signed = (text: string): string => withSigns(partsOf(text));

/** The whole message. A short one needs no signs, and whoever looks for a command finds it at the start. */
export function asMessage(parts: readonly Part[]): string {
  const bare = parts.map(({ text }) => text).join("");
  if (!isLong(bare) || bare.startsWith("!")) return bare;
  return withSigns(parts).replace(/^\u206a(\/[\w:.-]+\s+)/, `$1${FROM}`);
}

// An agent program wraps pasted text in markers of its own, on lines that it adds.
const OPENING = /(?:\r?\n\r?\n)?^[ \t]*<pasted_content\b[^>\r\n]*>[ \t]*\r?\n?/gim;
const CLOSING = /(?:\r?\n)?^[ \t]*<\/pasted_content\b[^>\r\n]*>[ \t]*\r?\n?/gim;

const isWrapped = (text: string) => /pasted_content/i.test(text);

/** The text without the markers that a program puts around what was pasted. */
export const unwrapPasted = (text: string): string =>
  isWrapped(text) ? text.replace(OPENING, "").replace(CLOSING, "") : text;

/** The same as a message: what stands outside of those markers was typed. */
export function messageIn(text: string): string {
  const bare = withoutSigns(text);
  const parts = isWrapped(bare) ? bare.replace(OPENING, TO).replace(CLOSING, FROM) : bare;
  return asMessage(partsOf(FROM + parts + TO));
}
