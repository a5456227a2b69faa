// An agent program wraps pasted text in markers of its own.
const MARKER = /^[ \t]*<\/?pasted_content\b[^>\r\n]*>[ \t]*\r?\n?/gim;

/** The text without the markers that a program puts around what was pasted. */
export function unwrapPasted(text: string): string {
  return /pasted_content/i.test(text) ? text.replace(MARKER, "") : text;
}
