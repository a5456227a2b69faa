// The person's answers to an agent's questions while they are being made.
import type { AskQuestion, QuestionAnswer } from "../../shared/events";
import { halfMade, takeHalfMade } from "./useHalfMade";

/** The person's own words on a prompt: on a plan, or as answers to questions. */
export function textsFor(sheet: object): string[] {
  const made = halfMade(sheet) as string | readonly AnswerDraft[] | undefined;
  const words = typeof made === "string" ? [made] : (made ?? []).map(({ other }) => other);
  return words.filter((text) => text.trim());
}
export const wordsFor = (sheet: object): string => textsFor(sheet).join("\n");

/** The same of one that is gone, which then forgets them. */
export function wordsLeftFor(sheet: object): string {
  const words = wordsFor(sheet);
  takeHalfMade(sheet);
  return words;
}

export interface AnswerDraft {
  /** Ascending. */
  picks: number[];
  other: string;
  /** The person's own words are the answer. */
  useOther: boolean;
}

export const blank: AnswerDraft = { picks: [], other: "", useOther: false };

export function pick({ multiSelect }: AskQuestion, draft: AnswerDraft, option: number): AnswerDraft {
  if (!multiSelect) return { ...draft, picks: [option], useOther: false };
  const picks = draft.picks.includes(option)
    ? draft.picks.filter((one) => one !== option)
    : [...draft.picks, option].sort((a, b) => a - b);
  return { ...draft, picks };
}

export const ownWords = (draft: AnswerDraft, other = draft.other): AnswerDraft => ({
  picks: [],
  other,
  useOther: true,
});

export function ready({ multiSelect }: AskQuestion, draft: AnswerDraft): boolean {
  if (multiSelect) return draft.picks.length > 0;
  return draft.useOther ? draft.other.trim() !== "" : draft.picks.length === 1;
}

export function answerOf({ multiSelect }: AskQuestion, draft: AnswerDraft): QuestionAnswer {
  return !multiSelect && draft.useOther ? { picks: [], other: draft.other.trim() } : { picks: draft.picks };
}

export function splitRecommended(label: string): { title: string; recommended: boolean } {
  const words = label.trimEnd();
  const recommended = /\(recommended\)$/i.test(words);
  return { title: recommended ? words.slice(0, words.lastIndexOf("(")).trimEnd() : label, recommended };
}

/** What to do next: what the program recommends, else not the way out, with which some menus begin. */
export function mainOf(options: readonly string[]): number {
  const recommended = options.findIndex((option) => splitRecommended(option).recommended);
  return recommended >= 0
    ? recommended
    : options.findIndex((option) => !/^(?:(?:no|cancel)\b|\[[✔ ]\] )/i.test(option));
}

/** What the review page shows for an answer; empty when there is none yet. */
export function wordsOf(question: AskQuestion, draft: AnswerDraft): string[] {
  if (!ready(question, draft)) return [];
  if (draft.useOther) return [draft.other.trim()];
  return draft.picks.map((option) => splitRecommended(question.options[option]!.label).title);
}
