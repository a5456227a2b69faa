// The status line: what the program reports about itself after each change, and what it shows in return.
import type { ChangedLines } from "../../../shared/agents";
import { dollars } from "../../../shared/amounts";
import type { LimitReading, StatusReading } from "../../../shared/events";
import { type Json, numberOf, recordOf, textOf, wordOf } from "./json";

function limit(value: unknown): LimitReading | null {
  const { used_percentage, resets_at } = recordOf(value);
  const pct = numberOf(used_percentage);
  const seconds = numberOf(resets_at);
  return pct === undefined || seconds === undefined ? null : { pct, resetsAt: seconds * 1000 };
}

export function parseStatus(payload: Json): StatusReading | null {
  const sessionId = wordOf(payload.session_id);
  if (!sessionId) return null;
  const model = recordOf(payload.model);
  const context = recordOf(payload.context_window);
  const cost = recordOf(payload.cost);
  const limits = recordOf(payload.rate_limits);
  const input = numberOf(context.total_input_tokens);
  const output = numberOf(context.total_output_tokens);
  return {
    sessionId,
    model: wordOf(model.display_name) ?? wordOf(model.id) ?? null,
    contextPct: numberOf(context.used_percentage) ?? null,
    costUsd: numberOf(cost.total_cost_usd) ?? 0,
    linesAdded: numberOf(cost.total_lines_added) ?? 0,
    linesRemoved: numberOf(cost.total_lines_removed) ?? 0,
    effort: wordOf(recordOf(payload.effort).level) ?? null,
    fast: payload.fast_mode === true,
    limits: { fiveHour: limit(limits.five_hour), sevenDay: limit(limits.seven_day) },
    ...(input !== undefined && output !== undefined && { tokenTotals: { input, output } }),
  };
}

/** How many lines an edit changed, as the program counts them for its status: each of a new file. */
export function changedLines({ content, structuredPatch }: Json): ChangedLines {
  const hunks = Array.isArray(structuredPatch) ? structuredPatch.map(recordOf) : [];
  if (!hunks.length) return { added: textOf(content)?.match(/.+$|\n/g)?.length ?? 0, removed: 0 };
  const lines = hunks.flatMap(({ lines }) => (Array.isArray(lines) ? lines.map(String) : []));
  const count = (sign: string) => lines.filter((line) => line.startsWith(sign)).length;
  return { added: count("+"), removed: count("-") };
}

export function statusText({ model, contextPct, costUsd }: StatusReading): string {
  const parts = ["Quillmoor", model, contextPct !== null && `context ${Math.round(contextPct)}%`];
  if (costUsd > 0) parts.push(dollars(costUsd));
  return parts.filter(Boolean).join(" · ");
}
