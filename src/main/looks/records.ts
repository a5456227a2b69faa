// What is noted of looks, as it is read back from files.
import { isRecord, trimmedText } from "../../shared/clean";
import { type LookOutcome, OUTCOMES, type VersionMeta } from "../../shared/looks/state";

export const MOST_OUTCOMES = 8;

export const nameIn = (value: unknown): string => trimmedText(value, 40);
export const reasonIn = (value: unknown): string => trimmedText(value, 200);
const timeIn = (value: unknown): number => (typeof value === "number" ? value : 0);

/** Undefined when it doesn't say which version it is. */
export function metaIn(value: unknown): VersionMeta | undefined {
  if (!isRecord(value) || !isNumber(value.n)) return undefined;
  const { n, by, why, at, name } = value;
  return { n, by: nameIn(by), why: reasonIn(why), at: timeIn(at), name: nameIn(name) };
}

export const unsignedMeta = (n: number, at: number): VersionMeta => ({ n, by: "", why: "", at, name: "" });

/** After a higher one, which only a damaged file has, there would be no next. */
const HIGHEST = 999_999_999;
const isNumber = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) > 0 && (value as number) <= HIGHEST;

export function outcomesIn(value: unknown): LookOutcome[] {
  if (!Array.isArray(value)) return [];
  return value
    .flatMap((item): LookOutcome[] => {
      if (!isRecord(item) || typeof item.at !== "number") return [];
      const outcome = OUTCOMES.find((known) => known === item.outcome);
      if (!outcome) return [];
      const { at, by, why, n } = item;
      return [{ at, outcome, by: nameIn(by), why: reasonIn(why), ...(Number.isInteger(n) && { n: n as number }) }];
    })
    .slice(0, MOST_OUTCOMES);
}

/** What the person decided last, as a sentence for an agent that hasn't heard of it. */
export function outcomeSentence({ outcome, by, why, n }: LookOutcome): string {
  switch (outcome) {
    case "undone":
      return `the person pressed Undo on ${by}'s draft "${why}": they did not want it, so it is not in force and must not be written in again unless they ask`;
    case "kept":
      return `the person kept ${by}'s draft "${why}": it is in force now`;
    case "restored the system look":
      return "the person restored the system look: nothing of any earlier look is in force";
    case "switched":
      return `the person switched to version ${n} (${by && `${by}'s `}"${why}"): the look they left is not in force and must not be written in again unless they ask`;
  }
}
