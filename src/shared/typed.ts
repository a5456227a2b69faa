/**
 * A text as it may be typed into a terminal: it keeps its lines and tabs, and nothing in it can end a paste or press a
 * key of its own. Half an emoji, as a text that was cut has it, couldn't arrive as it is, either.
 */
export function typeable(text: string): string {
  return text
    .replace(/\x1b\[20[01]~/g, "")
    .replace(/[\x00-\x08\x0b-\x1f\x7f-\x9f]/g, " ")
    .replace(/[\p{Surrogate}\p{Noncharacter_Code_Point}]/gu, "\ufffd");
}
