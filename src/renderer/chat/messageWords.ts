// Small rules about texts and times that the chat's views share.

import { withoutUnseen } from "../../shared/unseen";

/** Whole seconds, as a reply states how long it worked: "4s", "1m 12s". */
export function spanLabel(sec: number): string {
  return sec < 60 ? `${sec}s` : `${Math.floor(sec / 60)}m ${sec % 60}s`;
}

/** A running time: "4.2 s", "1m 05s". */
export function elapsedLabel(ms: number): string {
  const sec = Math.max(0, ms) / 1000;
  if (sec < 60) return `${(Math.floor(sec * 10) / 10).toFixed(1)} s`;
  return `${Math.floor(sec / 60)}m ${String(Math.floor(sec % 60)).padStart(2, "0")}s`;
}

// Control characters are typed as blanks.
const oneLine = (text: string) => text.replace(/[\s\x00-\x1f\x7f]+/g, " ").trim();

/** A message's words for telling that two texts are the same message. */
export const norm = (text: string): string => oneLine(withoutUnseen(text.replace(/@"[^"]+"/g, " ")));

/** The same for a message that may hold nothing but files. */
export const wordsOf = (text: string): string => norm(text) || text.trim();

/** The first words of a text, on one line. */
export const excerpt = (text: string, length: number): string => oneLine(text).slice(0, length);
