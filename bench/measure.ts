import { removeModels } from "../src/main/git/fixture";

// Every benchmark is measured with this, and copies repositories as tests do.
process.once("exit", removeModels);

/** What a benchmark gives: a figure as a multiple of its yardstick's, and how large that may be. */
export interface Figure {
  name: string;
  ratio: number;
  limit: number;
  detail: string;
}

/** The milliseconds that some work takes. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

export const median = (times: number[]): number => times.toSorted((a, b) => a - b)[times.length >> 1]!;

/** Gives the longest time that nothing else got its turn. */
export function watchStalls(): () => number {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last - 1);
    last = now;
  }, 1);
  return () => {
    clearInterval(timer);
    return longest;
  };
}
