// Tools in panels, with their rules and calls, and who called what.
import type { McpServers, ServerTool } from "../../../shared/mcp/connection";
import {
  AGY_TOOLS,
  type CallCount,
  CLAUDE_TOOLS,
  mcpKey,
  type OwnTool,
  type Policy,
  parseMcpName,
  type ToolUsageReport,
} from "../../../shared/mcp/tools";
import { PROVIDER_IDS, type ProviderId } from "../../../shared/providers";
import { ownOf } from "./serverList";

export interface ToolRow {
  /**
   * A built-in tool's bare name, such as "Bash", or "mcp__server__tool". Rules and calls are
   * looked up by it, so it has to be spelled as they spell it.
   */
  key: string;
  name: string;
  fact: string;
  /** The title of its panel. */
  group: string;
  owner: ProviderId | "mcp";
  /** Its calls in 30 days. */
  n: number;
  policy?: Policy;
  /** What its server says of it, once that was connected. */
  found?: ServerTool;
}

interface ToolPanel {
  key: string;
  title: string;
  path: string;
  rows: ToolRow[];
}

/** What each connected server listed, by the server's key. */
export function foundTools({ servers, probes }: Pick<McpServers, "servers" | "probes">) {
  // Only connected servers get an entry, even with an empty list; `toolGroups` takes an entry as
  // the sign that a connection told of the server.
  const found = new Map<string, ServerTool[]>();
  for (const { id, name } of servers) {
    const probe = ownOf(probes, id);
    // Names that differ may share a key: "my.server" and "my_server" both give "my_server". The
    // first connected one keeps it.
    if (probe?.status === "connected" && !found.has(mcpKey(name))) found.set(mcpKey(name), probe.tools);
  }
  return found;
}

/** What the agent programs bring along. */
const OWN: Record<ProviderId, { title: string; tools: readonly OwnTool[] }> = {
  claude: { title: "Claude Code", tools: CLAUDE_TOOLS },
  agy: { title: "agy", tools: AGY_TOOLS },
};

const words = (tool: string) => tool.replaceAll("_", " ");

export function toolGroups(
  policy: Readonly<Record<string, Policy>>,
  usage: ToolUsageReport,
  find = "",
  found: ReadonlyMap<string, ServerTool[]> = new Map(),
): ToolPanel[] {
  // Adds the calls and the rule to a tool, alike for built-in and server tools. No calls on record
  // means 0, and without a rule `policy` is left out altogether.
  const row = (tool: Omit<ToolRow, "n" | "policy">): ToolRow => {
    const told = ownOf(policy, tool.key);
    return { ...tool, n: ownOf(usage.tools, tool.key)?.n ?? 0, ...(told && { policy: told }) };
  };
  const own = PROVIDER_IDS.map((owner): ToolPanel => {
    const { title, tools } = OWN[owner];
    const rows = tools.map(({ name, fact }) => row({ key: name, name, fact, group: title, owner }));
    return { key: owner, title, path: "built in", rows };
  });

  // Server key, then tool key, then row. The inner map is what makes one row of a tool that was
  // both listed and called.
  const servers = new Map<string, Map<string, ToolRow>>();
  // The first row for a key stays and later ones are dropped, so the order of the two loops below
  // matters.
  const add = (server: string, key: string, tool: string, listed?: ServerTool) => {
    const rows = servers.get(server) ?? new Map<string, ToolRow>();
    servers.set(server, rows);
    // "Reads a row\nTakes an id" gives "Reads a row". `||` also catches an empty first line, which
    // `??` would let through.
    const fact = listed?.description.split("\n", 1)[0] || "MCP tool";
    const told = row({ key, name: words(tool), fact, group: server, owner: "mcp", ...(listed && { found: listed }) });
    if (!rows.has(key)) rows.set(key, told);
  };
  // Connections come before calls, because their rows carry the description and `found`. The other
  // way round, a tool that was called would keep the bare "MCP tool".
  for (const [server, tools] of found) {
    for (const tool of tools) add(server, `mcp__${server}__${mcpKey(tool.name)}`, tool.name, tool);
  }
  // Adds tools of servers that aren't connected now. Built-in names such as "Bash" don't parse as
  // server tools and are passed over; `own` is where those come from.
  for (const key of Object.keys(usage.tools)) {
    const called = parseMcpName(key);
    if (called) add(called.server, key, called.tool);
  }
  const panels = [...servers]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([server, rows]) => ({
      key: `mcp:${server}`,
      title: server,
      path: found.has(server) ? "MCP · from its connection" : "MCP · seen in use",
      rows: [...rows.values()].sort((a, b) => b.n - a.n || a.name.localeCompare(b.name)),
    }));

  // With no text every row stays, as every string includes the empty one. The line break between
  // name and fact keeps a search from matching across the two.
  const text = find.trim().toLowerCase();
  return [...own, ...panels]
    .map((panel) => ({
      ...panel,
      rows: panel.rows.filter(({ name, fact }) => `${name}\n${fact}`.toLowerCase().includes(text)),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/** A tool's key, for reading. */
export function plain(key: string): string {
  // "mcp__db__get" reads "db · get", and "Bash" stays as it is.
  const called = parseMcpName(key);
  return called ? `${called.server} · ${called.tool}` : key;
}

/** The most called first. */
export const ranked = (map: Readonly<Record<string, CallCount>>): [string, CallCount][] =>
  Object.entries(map).sort(([a, { n: most }], [b, { n }]) => n - most || a.localeCompare(b));

/** The calls of each day; one of a server's tool counts once. */
export const totalDays = ({ tools }: ToolUsageReport): number[] =>
  Array.from({ length: 30 }, (_, day) => Object.values(tools).reduce((sum, { days }) => sum + (days[day] ?? 0), 0));

const TOP = 3;

interface Caller {
  id: string;
  name: string;
  n: number;
  /** What it called most. */
  top: string[];
}

/** Adds up, for each caller, its calls of all tools. */
function callers(usage: ToolUsageReport, of: (calls: CallCount) => [id: string, name: string, n: number][]): Caller[] {
  // Turns the counts round, from callers within each tool to tools within each caller. `of` says
  // who called a tool and how often, so projects and agents share the sums.
  const all = new Map<string, Omit<Caller, "top"> & { tools: [string, number][] }>();
  for (const [tool, calls] of Object.entries(usage.tools)) {
    for (const [id, name, n] of of(calls)) {
      // The name comes from the first tool that has this id; later ones only add to the numbers.
      const caller = all.get(id) ?? { id, name, n: 0, tools: [] };
      caller.n += n;
      caller.tools.push([tool, n]);
      all.set(id, caller);
    }
  }
  // Sorting in place is fine here: the `tools` arrays were made above, and the usage report isn't
  // touched.
  return [...all.values()]
    .map(({ tools, ...caller }) => ({
      ...caller,
      top: tools
        .sort(([, a], [, b]) => b - a)
        .slice(0, TOP)
        .map(([tool]) => plain(tool)),
    }))
    .sort((a, b) => b.n - a.n || a.name.localeCompare(b.name));
}

/**
 * A project has no other id than its name, so it stands for both.
 */
export const byProjectCalls = (usage: ToolUsageReport): Caller[] =>
  callers(usage, ({ projects }) => Object.entries(projects).map(([name, n]) => [name, name, n]));

/**
 * Added up by id, so two agents of the same name stay two callers.
 */
export const byAgentCalls = (usage: ToolUsageReport): Caller[] =>
  callers(usage, ({ agents }) => Object.entries(agents).map(([id, { name, n }]) => [id, name, n]));
