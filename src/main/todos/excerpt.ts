const EXCERPT_MAX = 4_000;

/** The start of a message, as written, cut at the end of a line where there is one. */
export function excerptOf(text: string, max = EXCERPT_MAX): string {
  const whole = text.trim();
  if (whole.length <= max) return whole;
  const cut = whole.slice(0, max);
  const lineEnd = cut.lastIndexOf("\n");
  return lineEnd > 0 ? `${cut.slice(0, lineEnd).trimEnd()}\n…` : `${cut}…`;
}
