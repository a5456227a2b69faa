// Counts calls of tools. The times of each are kept in order, so that any stretch of time is counted by two searches.
import { type CallCount, parseMcpName, type ToolUsageReport } from "../../shared/mcp/tools";

export const DAY_MS = 86_400_000;
export const DAYS = 30;

export interface ToolNote {
  t: number;
  agent: string;
  project: string;
  provider: string;
  tool: string;
}

/** How many of the times are earlier than that. */
function earlier(times: readonly number[], than: number): number {
  let from = 0;
  for (let to = times.length; from < to; ) {
    const middle = (from + to) >> 1;
    if (times[middle]! < than) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Almost always at the end: only a clock that was set back puts one before others. */
function insert(times: number[], time: number): void {
  if (times.length === 0 || time >= times.at(-1)!) times.push(time);
  else times.splice(earlier(times, time + 1), 0, time);
}

interface Calls {
  times: number[];
  projects: Map<string, number[]>;
  agents: Map<string, number[]>;
}

function listIn(lists: Map<string, number[]>, key: string): number[] {
  const known = lists.get(key);
  if (known) return known;
  const made: number[] = [];
  lists.set(key, made);
  return made;
}

export function createCallCounts() {
  const tools = new Map<string, Calls>();
  const servers = new Map<string, Calls>();

  function count(into: Map<string, Calls>, key: string, { t, project, agent }: ToolNote): void {
    const calls = into.get(key) ?? { times: [], projects: new Map(), agents: new Map() };
    into.set(key, calls);
    insert(calls.times, t);
    insert(listIn(calls.projects, project), t);
    insert(listIn(calls.agents, agent), t);
  }

  return {
    clear() {
      tools.clear();
      servers.clear();
    },
    add(note: ToolNote) {
      count(tools, note.tool, note);
      const called = parseMcpName(note.tool);
      if (called) count(servers, called.server, note);
    },
    /** The 30 days before `now`; `nameOf` gives undefined for an agent that is gone. */
    report(now: number, nameOf: (agent: string) => string | undefined): ToolUsageReport {
      const since = now - DAYS * DAY_MS;
      const recent = (times: readonly number[]) => times.length - earlier(times, since);
      const counted = (lists: Map<string, number[]>) =>
        [...lists].map(([key, times]) => [key, recent(times)] as const).filter(([, n]) => n > 0);
      const reportOf = (all: Map<string, Calls>) =>
        Object.fromEntries(
          [...all].flatMap(([key, { times, projects, agents }]): [string, CallCount][] => {
            const n = recent(times);
            if (n === 0) return [];
            // One from the future counts as today.
            const before = (day: number) =>
              day === DAYS ? times.length : earlier(times, day === 0 ? since : since + day * DAY_MS + 1);
            return [
              [
                key,
                {
                  n,
                  last: times.at(-1)!,
                  projects: Object.fromEntries(counted(projects)),
                  days: Array.from({ length: DAYS }, (_, day) => before(day + 1) - before(day)),
                  agents: Object.fromEntries(
                    counted(agents).map(([id, n]) => [id, { name: nameOf(id) ?? "removed agent", n }]),
                  ),
                },
              ],
            ];
          }),
        );
      return { tools: reportOf(tools), servers: reportOf(servers) };
    },
  };
}
