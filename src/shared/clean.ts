// Values from outside (a page, a file, a program), brought into a known form.

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** A text that says something. */
export const wordOf = (value: unknown): string | undefined => (typeof value === "string" && value ? value : undefined);

/** The value of a JSON text, also behind the unseen mark with which some editors begin a file; undefined for any other text. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text.trimStart());
  } catch {
    return undefined;
  }
}

/** The record that a JSON text holds; an empty one for any other text. */
export function recordIn(text: string): Record<string, unknown> {
  const value = parseJson(text);
  return isRecord(value) ? value : {};
}

/** A text without blanks at its ends, cut to `max` characters; anything else is empty. */
export function trimmedText(value: unknown, max: number): string {
  return typeof value === "string" ? value.trim().slice(0, max) : "";
}

/** The entries of a record, none for anything else. */
export function entriesOf(value: unknown): [string, unknown][] {
  return isRecord(value) ? Object.entries(value) : [];
}
