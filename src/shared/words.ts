// How texts are put together and cut for the person who reads them.

import { comparable } from "./unseen";

/** "1 file", "3 files". */
export const counted = (count: number, thing: string): string => `${count} ${thing}${count === 1 ? "" : "s"}`;

export const oneLine = (text: string): string => text.replace(/\s+/g, " ").trim();

/** At most so many characters, the last one a "…" where something is missing. */
export const clipped = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most - 1).trimEnd()}…` : text;

/** For comparing with what a program shows: it may break lines anywhere. */
export const unspaced = (text: string): string => comparable(text).replace(/\s+/g, "");

/** "a", "a and b", "a, b and c". */
export const listed = (names: readonly string[]): string =>
  [names.slice(0, -1).join(", "), ...names.slice(-1)].filter(Boolean).join(" and ");

/** What a program printed for a terminal, as plain text. */
export const withoutCodes = (output: string): string =>
  output.replace(/\x1b(?:\[[\d;?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[@-Z\\-_])/g, "");
