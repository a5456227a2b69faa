// What the person began to write on a card, and which cards they folded. Both outlast the card: another one may push
// itself in front, and a folded one that comes again is folded.
import { create } from "zustand";
import { useHalfMade } from "../../prompts/useHalfMade";

interface Draft {
  /** Goes along with the answer. */
  comment: string;
  commenting: boolean;
  /** What should change, or what the agent should know. */
  note: string;
  noting: boolean;
  /** They are sending it back. */
  asking: boolean;
  /** By the question's text. */
  answers: Readonly<Record<string, string>>;
}

const BLANK: Draft = { comment: "", commenting: false, note: "", noting: false, asking: false, answers: {} };

const sheets = new Map<string, object>();

/** `about` changes when the same card asks anew. */
export function useDraft(card: string, about: string): [Draft, (change: Partial<Draft>) => void] {
  const sheet = sheets.get(card) ?? {};
  sheets.set(card, sheet);
  const [draft, set] = useHalfMade(sheet, about, BLANK);
  return [draft, (change) => set({ ...draft, ...change })];
}

/** It was sent, with the comment. */
export function forgetDraft(card: string): void {
  sheets.delete(card);
  sheets.delete(commentOn(card));
}

/** The frame keeps the comment, whatever else its card has to be written on. */
export const commentOn = (card: string): string => `${card} comment`;

const useFolds = create<Readonly<Record<string, boolean>>>(() => ({}));

export function useFold(key: string): [folded: boolean, fold: (folded: boolean) => void] {
  const folded = useFolds((all) => all[key] ?? false);
  return [folded, (next) => useFolds.setState({ [key]: next })];
}
