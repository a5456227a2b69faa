// How runs are put in figures.
import { formatCallCost, formatCost, formatTokens } from "../../../shared/amounts";
import { weekStartOf } from "../../../shared/times";
import type { ModelCost } from "../../../shared/workflows/events";
import type { Run, RunSpend } from "../../../shared/workflows/run";

/** " · $0.0004", to stand behind the model's name; empty when nobody knows. */
export function callSpend({ cost, tokens }: ModelCost): string {
  if (cost !== undefined) return ` · ${formatCallCost(cost)}`;
  return tokens === undefined ? "" : ` · about ${formatTokens(tokens)} tokens`;
}

/** What a run cost, or one of its rounds. */
export function spendText(spend: (Pick<RunSpend, "usd" | "tokens"> & { known?: boolean }) | undefined): string {
  if (!spend || spend.known === false) return "—";
  if (spend.usd > 0) return formatCost(spend.usd);
  return spend.tokens > 0 ? `${formatTokens(spend.tokens)} tokens` : "$0";
}

/** Those that are open or ended this week. */
export function runsThisWeek(runs: readonly Run[], now: number): Run[] {
  const since = weekStartOf(now);
  return runs.filter(({ endedAt }) => endedAt === undefined || endedAt >= since);
}
