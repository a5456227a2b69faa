import type { Handlers } from "../../bridge/table";
import { reasonOf } from "../../shared/failure";
import { Refusal } from "../../shared/refusal";
import { GitError, gitSaid, SAID_BETTER } from "./git";

/** What git refuses reaches the page in its own words, without the command line. */
export function inSentences(handlers: Handlers): Handlers {
  const wrapped = Object.entries(handlers).map(([channel, handler]) => {
    const ask = handler as (...args: unknown[]) => unknown;
    const answer = async (...args: unknown[]) => {
      try {
        return await ask(...args);
      } catch (error) {
        if (!(error instanceof GitError)) throw error;
        throw new Refusal(sentenceOf(error));
      }
    };
    return [channel, answer];
  });
  return Object.fromEntries(wrapped);
}

/** What git says itself: other lines come from a hook. */
const GITS = /^(?:(?:error|fatal|hint|warning): |Preparing worktree |\s*$)/;

/** Git ends with the general reason and names the file before it; what has no such line comes from a hook. */
function sentenceOf(error: GitError): string {
  // Its last word may name a path of several lines.
  const [before = "", last] = error.stderr.split(/^fatal: /m);
  const isGits = last !== undefined && before.split("\n").every((row) => GITS.test(row));
  const first = isGits && !SAID_BETTER.test(error.stderr) && /^(?:error|fatal): (.+)/m.exec(error.stderr);
  return first ? `git said: ${first[1]}` : gitSaid(error);
}

/** Any failure as the person reads it. */
export const plainWords = (error: unknown): string => (error instanceof GitError ? sentenceOf(error) : reasonOf(error));
