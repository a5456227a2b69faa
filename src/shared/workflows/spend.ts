// What a run cost: what its agent spent while its rounds were open.
import type { Run, RunSpend } from "./run";

/** What all agents spent. */
export interface Spending {
  /** Grows with everything that is recorded. */
  entries(): number;
  /** What an agent spent from one moment to another, both included. */
  between(agent: string, from: number, to: number): { usd: number; tokens: number };
}

export function runSpend(run: Run, spending: Spending, now: number): RunSpend {
  const known = !run.auto;
  const rounds = run.rounds.map(({ startedAt, endedAt = now }) =>
    known ? spending.between(run.agent, startedAt, endedAt) : { usd: 0, tokens: 0 },
  );
  const total = (of: "usd" | "tokens") => rounds.reduce((sum, round) => sum + round[of], 0);
  return { usd: total("usd"), tokens: total("tokens"), known, rounds };
}
