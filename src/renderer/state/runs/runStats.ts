// How runs are put in figures.
import { weekStartOf } from "../../../shared/ledger";
import type { ModelCost } from "../../../shared/workflows/events";
import type { Run, RunSpend } from "../../../shared/workflows/run";

export const formatCost = (dollars: number): string => (dollars === 0 ? "$0" : `$${dollars.toFixed(2)}`);

/** A single call to a model often costs less than a cent. */
export const formatCallCost = (dollars: number): string =>
  dollars > 0 && dollars < 0.01 ? `$${dollars.toFixed(4)}` : formatCost(dollars);

/** "940", "1.2k", "14k" */
export function formatTokens(n: number): string {
  if (n < 1000) return String(n);
  return `${n < 10_000 ? Math.round(n / 100) / 10 : Math.round(n / 1000)}k`;
}

/** "under 1m", "42m", "1 h 5 m", "2 h" */
export function formatDuration(ms: number): string {
  const minutes = Math.floor(ms / 60_000);
  if (minutes < 60) return minutes < 1 ? "under 1m" : `${minutes}m`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest ? ` ${rest} m` : ""}`;
}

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
