import type { LibraryUse } from "../../../shared/library/uses";

export const ABOUT = "What the library told this agent and what it did about it";

/** The library did something for the agent that one can read about. */
export const hasLibrary = (uses: readonly LibraryUse[] = []): boolean =>
  uses.some(({ how, words }) => how !== "started" || words);
