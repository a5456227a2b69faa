/**
 * A text as it may be typed into a terminal: it keeps its lines and tabs, and nothing in it can end a paste or press a
 * key of its own.
 */
export function typeable(text: string): string {
  return text.replace(/\x1b\[20[01]~/g, "").replace(/[\x00-\x08\x0b-\x1f\x7f]/g, " ");
}
