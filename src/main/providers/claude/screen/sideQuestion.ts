import type { BtwOverlay } from "../../../../shared/events";
import { boxBelow, isBlank, isOverlayTop, linesOf } from "./lines";

const END = /\bc to copy\b|\besc to(?: close|\s*$)|^\s*↑\/↓ to scroll/i;

/** The side question that the program answers over its conversation. */
export function btwOverlay(screen: string): BtwOverlay | null {
  const lines = linesOf(screen);
  const top = lines.findLastIndex(isOverlayTop);
  const end = lines.findIndex((line, at) => at > top && END.test(line));
  // The program's help has the command in the middle of a list.
  const begins = (at: number) => at - 1 === top || isBlank(lines[at - 1]!);
  const asked = lines.findLastIndex((line, at) => at > top && at < end && begins(at) && /^\s+\/btw\s+\S/.test(line));
  if (top < 0 || end < 0 || asked < 0 || boxBelow(lines, end)) return null;
  const body = lines.slice(asked + 1, end).filter((line) => !isBlank(line));
  const pending = body.length === 0 || (body.length === 1 && /^\s*(?:\S\s+)?Answering(?:…|\.{3})?\s*$/.test(body[0]!));
  const question = lines[asked]!.trim().replace(/^\/btw\s+/, "");
  return { question, answer: pending ? null : body.map((line) => line.trim()).join(" ") };
}
