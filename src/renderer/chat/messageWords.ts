// What a message says, as the chat compares and shortens it.

import { typeable } from "../../shared/typed";
import { comparable } from "../../shared/unseen";

const oneLine = (text: string) => typeable(text).replace(/\s+/g, " ").trim();

/** A message's words for telling that two texts are the same message. */
export const norm = (text: string): string => oneLine(comparable(text.replace(/@"[^"]+"/g, " ")));

/** The same for a message that may hold nothing but files. */
export const wordsOf = (text: string): string => norm(text) || text.trim();

/** The first words of a text, on one line. */
export const excerpt = (text: string, length: number): string => oneLine(text).slice(0, length);
