import type { Series } from "../../shared/looks/look";
import { checkSeries, computeSeries, type Reading } from "../../shared/looks/readings";

/** How many of each agent's readings are kept. */
const MOST = 500;

/** What agents' programs reported of their requests and tool calls since the app began, for widgets. */
export function createReadings() {
  const byAgent = new Map<string, Reading[]>();
  return {
    add(agentId: string, readings: Reading[]): void {
      byAgent.set(agentId, [...(byAgent.get(agentId) ?? []), ...readings].slice(-MOST));
    },
    forget: (agentId: string): void => void byAgent.delete(agentId),
    /** Each figure by the id of its series; none when one of them can't be worked out as it is asked for. */
    values(agentId: string, series: Series[], now: number): Record<string, number | null> {
      const readings = byAgent.get(agentId) ?? [];
      return Object.fromEntries(checkSeries(series).series.map((one) => [one.id, computeSeries(readings, one, now)]));
    },
  };
}
