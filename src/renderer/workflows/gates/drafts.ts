// What the person began to write on a card, and which cards they folded. Both outlast the card: another one may push
// itself in front, and a folded one that comes again is folded.
import { create } from "zustand";
import { halfMade, takeHalfMade, useHalfMade } from "../../prompts/useHalfMade";

interface Draft {
  /** Goes along with the answer. */
  comment: string;
  commenting: boolean;
  /** What should change, or what the agent should know. */
  note: string;
  noting: boolean;
  /** They are sending it back. */
  asking: boolean;
  /** In their own words, by the question's text. */
  answers: Readonly<Record<string, string>>;
  /** What they chose of those offered, likewise. */
  picks: Readonly<Record<string, string>>;
}

const BLANK: Draft = { comment: "", commenting: false, note: "", noting: false, asking: false, answers: {}, picks: {} };

const sheets = new Map<string, object>();

/** `about` changes when the same card asks anew. */
export function useDraft(card: string, about: string): [Draft, (change: Partial<Draft>) => void] {
  const sheet = sheets.get(card) ?? {};
  sheets.set(card, sheet);
  const [draft, set] = useHalfMade(sheet, about, BLANK);
  return [draft, (change) => set({ ...draft, ...change })];
}

const sheetsOf = (card: string) => [card, commentOn(card)].map((key) => sheets.get(key));

/** It is on its way, with the comment. What is returned puts both back. */
export function takeDraft(card: string): () => void {
  const taken = sheetsOf(card).map(takeHalfMade);
  return () => {
    for (const { putBack } of taken) putBack();
  };
}

/** What stands written on a card. */
export function wordsOn(card: string): string {
  const drafts = sheetsOf(card).map((sheet) => halfMade(sheet) as Draft | undefined);
  const words = drafts.flatMap((draft) => [...Object.values(draft?.answers ?? {}), draft?.note, draft?.comment]);
  return words.filter((text) => text?.trim()).join("\n");
}

/** The same on one that is gone, which then forgets it. */
export function wordsLeftOn(card: string): string {
  const words = wordsOn(card);
  takeDraft(card);
  return words;
}

/** The frame keeps the comment, whatever else its card has to be written on. */
export const commentOn = (card: string): string => `${card} comment`;

const useFolds = create<Readonly<Record<string, boolean>>>(() => ({}));

export function useFold(key: string): [folded: boolean, fold: (folded: boolean) => void] {
  const folded = useFolds((all) => all[key] ?? false);
  return [folded, (next) => useFolds.setState({ [key]: next })];
}
