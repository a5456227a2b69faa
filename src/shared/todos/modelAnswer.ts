// What a small model answers is JSON, often with words around it. What can't be trusted counts as no answer.
import { isRecord, parseJson, trimmedText } from "../clean";
import { clipped, oneLine } from "../words";
import { LIST_MAX } from "./lists";

const TITLE_MAX = 100;

/** The object in an answer. Two of them are none: which one would it be? */
export const objectIn = (answer: string): Record<string, unknown> | undefined => {
  const value = jsonBetween(answer, "{", "}");
  return isRecord(value) ? value : undefined;
};

/** The entries of the list in an answer that are objects. */
export const rowsIn = (answer: string): Record<string, unknown>[] => {
  const value = jsonBetween(answer, "[", "]");
  return Array.isArray(value) ? value.filter(isRecord) : [];
};

const jsonBetween = (answer: string, from: string, to: string): unknown =>
  parseJson(answer.slice(answer.indexOf(from), answer.lastIndexOf(to) + 1));

/** A title that it gave, on one line; empty for none. */
export const titleFrom = (value: unknown): string =>
  typeof value === "string" ? clipped(oneLine(value), TITLE_MAX) : "";

/** The name of a list; whether that list may be used is for others to say. */
export const listFrom = (value: unknown): string => trimmedText(value, LIST_MAX);

/** A kind of work in one word, as a label has it; empty for none. */
export function labelFrom(value: unknown): string {
  const word = typeof value === "string" ? value.trim().toLowerCase() : "";
  return /^[a-z][a-z0-9-]{1,24}$/.test(word) ? word : "";
}
