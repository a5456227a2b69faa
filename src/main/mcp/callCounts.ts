// Counts calls of tools. The times of each are kept in order, so that any stretch of time is counted by two searches.
import { type CallCount, parseMcpName, type ToolUsageReport } from "../../shared/mcp/tools";
import { DAY } from "../../shared/times";

export const DAYS = 30;

export interface ToolNote {
  t: number;
  agent: string;
  project: string;
  provider: string;
  tool: string;
}

/** Times in order. Half a million of them on the heap would have each clearing of memory copy them again. */
class Times {
  private all = new Float64Array(16);
  length = 0;

  get last(): number {
    return this.all[this.length - 1]!;
  }

  /** Almost always at the end: only a clock that was set back puts one before others. */
  add(time: number): void {
    const at = this.length === 0 || time >= this.last ? this.length : this.earlier(time);
    if (this.length === this.all.length) {
      const larger = new Float64Array(this.length * 2);
      larger.set(this.all);
      this.all = larger;
    }
    if (at < this.length) this.all.copyWithin(at + 1, at, this.length);
    this.all[at] = time;
    this.length++;
  }

  /** How many are earlier than that. */
  earlier(than: number): number {
    let from = 0;
    for (let to = this.length; from < to; ) {
      const middle = (from + to) >> 1;
      if (this.all[middle]! < than) from = middle + 1;
      else to = middle;
    }
    return from;
  }
}

interface Calls {
  times: Times;
  projects: Map<string, Times>;
  agents: Map<string, Times>;
}

function listIn(lists: Map<string, Times>, key: string): Times {
  const known = lists.get(key);
  if (known) return known;
  const made = new Times();
  lists.set(key, made);
  return made;
}

export function createCallCounts() {
  const tools = new Map<string, Calls>();
  const servers = new Map<string, Calls>();

  function count(into: Map<string, Calls>, key: string, { t, project, agent }: ToolNote): void {
    const calls = into.get(key) ?? { times: new Times(), projects: new Map(), agents: new Map() };
    into.set(key, calls);
    calls.times.add(t);
    listIn(calls.projects, project).add(t);
    listIn(calls.agents, agent).add(t);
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
      const since = now - DAYS * DAY;
      const recent = (times: Times) => times.length - times.earlier(since);
      const counted = (lists: Map<string, Times>) =>
        [...lists].map(([key, times]) => [key, recent(times)] as const).filter(([, n]) => n > 0);
      const reportOf = (all: Map<string, Calls>) =>
        Object.fromEntries(
          [...all].flatMap(([key, { times, projects, agents }]): [string, CallCount][] => {
            const n = recent(times);
            if (n === 0) return [];
            // One from the future counts as today.
            const before = (day: number) =>
              day === DAYS ? times.length : times.earlier(day === 0 ? since : since + day * DAY + 1);
            return [
              [
                key,
                {
                  n,
                  last: times.last,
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
