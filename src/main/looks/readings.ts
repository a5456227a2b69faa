import type { Series } from "../../shared/looks/look";
import { DAY } from "../../shared/times";
import { checkSeries, computeSeries, type Reading } from "../providers/readings";

/** What a series may ask for: an agent's newest readings, and those of a day. */
const NEWEST = 500;
/** More than an agent has in a day. */
const MOST = 20_000;

/** What agents' programs reported of their requests and tool calls since the app began, for widgets. */
export function createReadings() {
  const byAgent = new Map<string, Reading[]>();
  return {
    add(agentId: string, readings: Reading[], now = Date.now()): void {
      const kept = byAgent.get(agentId) ?? [];
      byAgent.set(agentId, kept);
      for (const reading of readings) kept.push(reading);
      const old = kept.findIndex(({ at }) => at >= now - DAY);
      const most = Math.max(0, kept.length - NEWEST);
      kept.splice(0, Math.max(kept.length - MOST, Math.min(old < 0 ? most : old, most)));
    },
    forget: (agentId: string): void => void byAgent.delete(agentId),
    /** Each figure by the id of its series; none when one of them can't be worked out as it is asked for. */
    values(agentId: string, series: Series[], now: number): Record<string, number | null> {
      const readings = byAgent.get(agentId) ?? [];
      return Object.fromEntries(checkSeries(series).series.map((one) => [one.id, computeSeries(readings, one, now)]));
    },
  };
}
