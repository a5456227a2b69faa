// Whether the playbook's reminders are heeded, item by item.

import type { ItemStats, LibraryStats, UseCounts } from "../../../shared/library/uses";
import type { ProviderId } from "../../../shared/providers";

export type ReachProgram = "both" | ProviderId;
type Health = "bad" | "mid" | "good" | "few";

export interface ReachRow {
  id: string;
  reminded: number;
  /** On how many of those prompts it looked related; the counts below are of these. */
  related: number;
  read: number;
  declined: number;
  kind: "broad" | "few" | "ignored" | "fair" | "working";
  health: Health;
  text: string;
  /** What to do about it; empty when there is nothing. */
  advice: string;
  reasons: { reason: string; count: number }[];
}

interface Reach {
  rows: ReachRow[];
  reminded: number;
  related: number;
  read: number;
  declined: number;
  /** The whole percent of related prompts on which it was read. */
  share: number;
}

/** So many related prompts before a verdict. */
const ENOUGH = 3;
/**
 * The place in this list is the rank for sorting. "few" comes last, as there is no verdict to act
 * on.
 */
const ORDER: readonly Health[] = ["bad", "mid", "good", "few"];
/**
 * Compared with the exact share, not the rounded one: 16 of 23 is shown as 70% but is still
 * "fair".
 */
const WORKS = 0.7;

const percent = (part: number, of: number): number => (of > 0 ? Math.round((part / of) * 100) : 0);

/**
 * The first match wins, so the order of the checks matters. "broad" comes before the check for too
 * few related prompts, because refusals tell enough by themselves: reminded 4 times, read 1,
 * declined 3 and none related is already broad.
 */
function verdict(counts: UseCounts, when: string): Pick<ReachRow, "kind" | "health" | "text" | "advice"> {
  const { triggered: reminded, related, relatedAnswered: read, answered, declined } = counts;
  // With no related prompts there are no related reads either, so all answers are weighed against
  // the refusals instead.
  const judged = related > 0 ? read : answered;
  // Refusals can also come from prompts that did not look related, so the difference may fall
  // below zero: 0 − 0 − 3 counts as 0.
  const silent = Math.max(0, related - read - declined);
  const looked = `Looked related ${related} times`;
  if (declined >= ENOUGH && declined >= 2 * judged) {
    const begin = related > 0 ? looked : `Reminded ${reminded} times`;
    const fault = 'Most said no, so the "when" fits more work than';
    const none = when ? "" : ' It has no "when": write one.';
    return {
      kind: "broad",
      health: "bad",
      text: `${begin}: read ${judged}, said no ${declined}. ${fault} this item does. Make it narrower.${none}`,
      advice: `${fault} the item does. Make it narrower.`,
    };
  }
  // From here on there are at least 3 related prompts, so the division further down never meets a
  // zero.
  if (related < ENOUGH) {
    const text =
      related === 0
        ? `Reminded ${reminded} times, none yet on a prompt that looked related. Too few to judge yet.`
        : `Reminded ${reminded} times; only ${related} looked related. Too few to judge yet.`;
    return { kind: "few", health: "few", text, advice: "" };
  }
  // Silence has to reach 3 and also half of the related prompts. Of 4 related with 1 read, 3 are
  // silent and that is ignored; of 10 with 6 read and 1 declined, 3 are not.
  if (silent >= Math.max(ENOUGH, related / 2)) {
    const passed = `passed over ${silent} without a word`;
    return {
      kind: "ignored",
      health: "bad",
      text: `${looked}: read ${read}, said no ${declined}, ${passed}. It is being ignored when it applies: make it firm or a step.`,
      advice: "It is passed over when it applies. Make it firm, or a step.",
    };
  }
  const share = percent(read, related);
  if (read / related < WORKS) {
    const text = `${looked}: read ${read} (${share}%), said no ${declined}. Fine for a gentle rule.`;
    return { kind: "fair", health: "mid", text, advice: "" };
  }
  return { kind: "working", health: "good", text: `${looked}, read ${read} (${share}%). Working.`, advice: "" };
}

/** The same reason in other words' clothes is one. */
function countReasons(reasons: readonly string[]): ReachRow["reasons"] {
  const counts = new Map<string, number>();
  for (const given of reasons) {
    // Trims, drops full stops and spaces at the end and lowers the case, so "No forms here." and
    // "no forms here" count as one. The cleaned wording is what gets shown.
    const reason = given
      .trim()
      .replace(/[.\s]+$/, "")
      .toLowerCase();
    counts.set(reason, (counts.get(reason) ?? 0) + 1);
  }
  // The most frequent first; equal counts go by the alphabet.
  return [...counts]
    .map(([reason, count]) => ({ reason, count }))
    .sort((a, b) => b.count - a.count || a.reason.localeCompare(b.reason));
}

const countsOf = (item: ItemStats, program: ReachProgram): UseCounts | undefined =>
  program === "both" ? item : item.providers.find(({ id }) => id === program);

/** The worst first. */
export function reachedFor({ items }: LibraryStats, program: ReachProgram, whenOf: (id: string) => string): Reach {
  const rows = items.flatMap((item): ReachRow[] => {
    const counts = countsOf(item, program);
    // Drops items that the chosen program has no counts for or was never reminded of.
    if (!counts || counts.triggered === 0) return [];
    const { triggered: reminded, related, relatedAnswered: read, declined } = counts;
    const told = verdict(counts, whenOf(item.id));
    // The reasons come from the item as a whole, so they stay the same whichever program is
    // chosen.
    return [{ id: item.id, reminded, related, read, declined, ...told, reasons: countReasons(item.reasons) }];
  });
  const share = ({ read, related }: ReachRow) => (related > 0 ? read / related : 0);
  // Within one health the lowest share of reads comes first. The id settles what is left, so rows
  // don't swap places between renders.
  rows.sort(
    (a, b) => ORDER.indexOf(a.health) - ORDER.indexOf(b.health) || share(a) - share(b) || (a.id < b.id ? -1 : 1),
  );
  const sum = (of: "reminded" | "related" | "read" | "declined") => rows.reduce((all, row) => all + row[of], 0);
  const [related, read] = [sum("related"), sum("read")];
  // The share is taken from the sums and is no average of the rows: 1 of 4 and 9 of 10 make 10 of
  // 14, which is 71%.
  return { rows, reminded: sum("reminded"), related, read, declined: sum("declined"), share: percent(read, related) };
}
