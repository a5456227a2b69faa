// What a message says, as the chat compares and shortens it.

import { withoutUnseen } from "../../shared/unseen";

// Control characters are typed as blanks.
const oneLine = (text: string) => text.replace(/[\s\x00-\x1f\x7f]+/g, " ").trim();

/** A message's words for telling that two texts are the same message. */
export const norm = (text: string): string => oneLine(withoutUnseen(text.replace(/@"[^"]+"/g, " ")));

/** The same for a message that may hold nothing but files. */
export const wordsOf = (text: string): string => norm(text) || text.trim();

/** The first words of a text, on one line. */
export const excerpt = (text: string, length: number): string => oneLine(text).slice(0, length);
