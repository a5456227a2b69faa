// Pictures are drawn side by side on a sheet, a "|" between them, so that what belongs together is seen together.

export const sheet = (...rows: string[]): string[][] =>
  rows[0]!.split("|").map((_, at) => rows.map((row) => row.split("|")[at]!));

/** A figure from the front, from behind and from the side, where it looks to the right. */
export function views(...rows: string[]) {
  const [front, back, side] = sheet(...rows);
  return { front: front!, back: back!, side: side! };
}
