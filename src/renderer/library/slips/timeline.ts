// What the library told an agent, and what the agent did about it, step by step.
import { isUse, type LibraryUse } from "../../../shared/library/uses";
import { delayLabel } from "../../../shared/times";
import { type Note, tokensOf } from "./slipWords";

export interface Step extends Pick<Note, "tone" | "title"> {
  t: number;
  note: string;
}

/** Oldest first. */
export function timeline(uses: readonly LibraryUse[], name: (id: string) => string): Step[] {
  // Sorts a copy, since sort works in place and the log belongs to the caller. Lines with equal
  // times keep their order in the log.
  const sorted = [...uses].sort((a, b) => a.t - b.t);
  // Both ends of the span count. With `also` false the start does not, so a use at the very moment
  // of the earlier pointing doesn't make a second pointing stand.
  const usedAfter = (id: string, from: number, to = Number.POSITIVE_INFINITY, also = true) =>
    sorted.some((use) => use.id === id && isUse(use.how) && (also ? use.t >= from : use.t > from) && use.t <= to);
  const pointed = new Map<string, number>();
  const steps: Step[] = [];
  for (const { t, id, how, launch, words } of sorted) {
    if (how === "started") {
      // Looks through the whole log by launch, so a delivered line counts even when it sorts after
      // its start. Delivered lines get no step of their own.
      const told = sorted.filter((use) => use.how === "delivered" && use.launch === launch).map((use) => name(use.id));
      const title = told.length > 0 ? `Told ${told.join(" and ")}` : "Started";
      steps.push({ t, tone: "told", title, note: `every time · about ${tokensOf(words)} tokens` });
    } else if (how === "triggered") {
      const before = pointed.get(id);
      // One that it is pointed at again and again stands once.
      if (before !== undefined && !usedAfter(id, before, t, false)) continue;
      // Keeps the time of the first pointing in a row. Pointed at 100 and again at 200, then read
      // at 300, gives one pointing step, and the delay is counted from 100.
      pointed.set(id, t);
      const used = usedAfter(id, t);
      const note = used ? "matched what you asked" : "not read: the agent carried on without it";
      steps.push({ t, tone: used ? "point" : "mute", title: `Pointed at ${name(id)}`, note });
    } else if (isUse(how)) {
      const since = pointed.get(id);
      // Forgets the pointing once it is answered, so a second read with no new pointing says "when
      // the work needed it".
      pointed.delete(id);
      const note =
        since === undefined ? "when the work needed it" : `${delayLabel(t - since)} after it was pointed out`;
      steps.push({ t, tone: "read", title: `Read ${name(id)}`, note });
    }
  }
  return steps;
}

/**
 * An id comes once, in the order in which it first turns up.
 */
const idsOf = (uses: readonly LibraryUse[], fits: (use: LibraryUse) => boolean): string[] => [
  ...new Set(uses.filter(fits).map(({ id }) => id)),
];

export const pointedAt = (uses: readonly LibraryUse[]): string[] => idsOf(uses, ({ how }) => how === "triggered");

/** The items that it was told every time; in one launch, or in any. */
export const toldIn = (uses: readonly LibraryUse[], launch?: number): string[] =>
  idsOf(uses, (use) => use.how === "delivered" && (launch === undefined || use.launch === launch));

/**
 * `read` counts items that were both pointed at and used, in whichever order. Pointed at a and b,
 * used b and c, makes 1.
 */
export function summaryOf(uses: readonly LibraryUse[]): { told: number; pointed: number; read: number } {
  const pointed = pointedAt(uses);
  const used = new Set(idsOf(uses, ({ how }) => isUse(how)));
  return { told: toldIn(uses).length, pointed: pointed.length, read: pointed.filter((id) => used.has(id)).length };
}
