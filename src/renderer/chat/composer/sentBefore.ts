// Walking back through the messages that were sent, newest first, while the draft waits aside.
import { withoutSigns } from "../../../shared/pasted";

export interface Walk {
  /** Which message shows; -1 on the draft. */
  index: number;
  draft: string;
}

export interface Step {
  walk: Walk;
  text: string;
}

export const FRESH: Walk = { index: -1, draft: "" };

export const onFirstLine = (text: string, from: number): boolean => !text.slice(0, from).includes("\n");
export const onLastLine = (text: string, to: number): boolean => !text.slice(to).includes("\n");

function go(walk: Walk, sent: readonly string[], text: string, index: number): Step | undefined {
  const message = sent[index];
  if (message === undefined) return undefined;
  return { walk: { index, draft: walk.index < 0 ? text : walk.draft }, text: message };
}

export const older = (walk: Walk, sent: readonly string[], text: string): Step | undefined =>
  go(walk, sent, text, walk.index + 1);

export function back(walk: Walk): Step | undefined {
  return walk.index < 0 ? undefined : { walk: FRESH, text: walk.draft };
}

export const newer = (walk: Walk, sent: readonly string[]): Step | undefined =>
  walk.index > 0 ? go(walk, sent, "", walk.index - 1) : back(walk);

/** The next older message that holds the term. */
export function search(walk: Walk, sent: readonly string[], text: string, term: string): Step | undefined {
  const index = sent.findIndex((message, i) => i > walk.index && withoutSigns(message).toLowerCase().includes(term));
  return index < 0 ? undefined : go(walk, sent, text, index);
}
