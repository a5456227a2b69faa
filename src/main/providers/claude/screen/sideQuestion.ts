import type { BtwOverlay } from "../../../../shared/events";
import type { Screen } from "../../screen";
import { ASIDE_END, isBlank, linesOf, panel } from "./screenShapes";

/** Below the answer while a permission request waits behind it. */
const WAITS = /^\s*A request is waiting for your answer\b/;

/** Only the newest questions have a line of their own. */
const MORE = /^\s*\(\+\d+ earlier \/btw\)/;

/** The side question that the program answers in place of its input box. */
export function btwOverlay(screen: Screen): BtwOverlay | null {
  const rows = panel(linesOf(screen))?.rows ?? [];
  const end = rows.findIndex((row) => ASIDE_END.test(row));
  // The program's help has the command in the middle of a list.
  const begins = (at: number) => at === 0 || isBlank(rows[at - 1]!) || MORE.test(rows[at - 1]!);
  const asks = (at: number) => at < end && /^\s+\/btw\s+\S/.test(rows[at]!);
  let asked = rows.findLastIndex((_, at) => asks(at) && begins(at));
  if (asked < 0) return null;
  // Earlier ones stand above it.
  while (asks(asked + 1)) asked++;
  const waits = rows.findIndex((row, at) => at > asked && at < end && WAITS.test(row));
  const body = rows.slice(asked + 1, waits < 0 ? end : waits).filter((row) => !isBlank(row));
  const pending = body.length === 0 || (body.length === 1 && /^\s*(?:\S\s+)?Answering(?:…|\.{3})?\s*$/.test(body[0]!));
  const question = rows[asked]!.trim().replace(/^\/btw\s+/, "");
  return { question, answer: pending ? null : body.map((row) => row.trim()).join(" ") };
}
