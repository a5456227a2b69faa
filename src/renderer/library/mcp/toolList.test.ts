/*
 * Checks how servers and tools become what the lists show: alike servers merged, unused ones told,
 * tool panels built and searched, callers ranked. `calls` and `row` fill in a whole record, so
 * that each case names only what it is about. Everything runs on plain data, without the store or
 * any rendering.
 */
import { expect, test } from "vitest";
import type { ServerTool } from "../../../shared/mcp/connection";
import type { McpServerRow } from "../../../shared/mcp/servers";
import type { CallCount } from "../../../shared/mcp/tools";
import { groupServers, rowState, unusedServers } from "./serverList";
import { byAgentCalls, foundTools, toolGroups } from "./toolList";

const calls = (n: number, agents: CallCount["agents"] = {}): CallCount => ({
  n,
  last: 0,
  projects: { shop: n },
  days: [],
  agents,
});
/**
 * The place, path and project go into the id, so servers of one name in several places stay apart.
 * `more` is spread last and wins over the defaults.
 */
const row = (name: string, where: McpServerRow["where"], more: Partial<McpServerRow> = {}): McpServerRow => ({
  id: `${where}:${name}:${more.path ?? ""}:${more.project ?? ""}`,
  name,
  transport: "stdio",
  fact: "db --port 1",
  env: [],
  where,
  path: "/home/.claude.json",
  readOnly: where.startsWith("agy"),
  ...more,
});

test("what is set up alike in several places is one row, the person's own list first", () => {
  // First in the input but last in the merged row, which shows that the places are sorted and not
  // left as they came.
  const shipped = row("db", "project", { project: "/a", path: "/a/.mcp.json" });
  const rows = [shipped, row("db", "project", { project: "/b" }), row("db", "global"), row("db", "agy-cli")];
  // Another fact makes it another setup, so "claude" has two rows for four servers named "db".
  const panels = groupServers([...rows, row("db", "global", { fact: "other" })]);
  expect(panels.map(({ key, rows }) => [key, rows.length])).toEqual([
    ["claude", 2],
    ["agy-cli", 1],
  ]);
  // Both rows are named "db", so sorting by name leaves them in the order they were found, the
  // merged one first.
  const [first] = panels[0]!.rows;
  expect(first!.places!.map(({ where, path }) => [where, path])).toEqual([
    ["global", "/home/.claude.json"],
    ["project", "/home/.claude.json"],
    ["project", "/a/.mcp.json"],
  ]);
});

test("a server nobody called is told, unless it is off by its own file or the person", () => {
  const rows = ["a", "b.c", "off", "own"].map((name) => row(name, "global", name === "own" ? { disabled: true } : {}));
  // Calls are booked under the server's key, in which the dot of "b.c" is an underscore.
  const usage = { tools: {}, servers: { b_c: calls(1) } };
  // The second "a" is read only, as agy's rows are, so its state isn't "on" and it isn't told.
  expect(unusedServers([...rows, row("a", "agy-cli")], ["off"], usage).map(({ name }) => name)).toEqual(["a"]);
  // It is off in both ways here, and its own file is asked before the person's list.
  expect(rowState(rows[3]!, ["own"])).toBe("ownoff");
});

test("tools are known from connections and calls, also one that is named like what objects have", () => {
  const server = row("my.server", "global");
  const tool: ServerTool = { name: "create_issue", description: "", params: [] };
  const probes = { [server.id]: { status: "connected" as const, tools: [tool], ms: 1, at: 1 } };
  // Both names come to the key "my_server", and only the first server has a probe: one panel is
  // expected, not two.
  const found = foundTools({ servers: [server, row("my_server", "global")], probes });
  const usage = { tools: { mcp__x__constructor: calls(2), Bash: calls(3) }, servers: {} };
  const panels = toolGroups({ Bash: "ask" }, usage, "", found);
  // The first two panels are the built-in tools of the two programs.
  expect(panels.map(({ title, path }) => [title, path]).slice(2)).toEqual([
    ["my_server", "MCP · from its connection"],
    ["x", "MCP · seen in use"],
  ]);
  expect(panels[2]!.rows[0]).toMatchObject({ key: "mcp__my_server__create_issue", name: "create issue", n: 0 });
  expect(panels[3]!.rows[0]).toMatchObject({ name: "constructor", n: 2 });
  // Case doesn't matter, and the server panels drop out because none of their rows match.
  expect(toolGroups({}, usage, "WEB", found).map(({ rows }) => rows.map(({ name }) => name))).toEqual([
    ["WebFetch", "WebSearch"],
    ["read_url_content", "search_web"],
  ]);
});

test("each agent's most called tools stand first", () => {
  const ann = (n: number) => ({ a: { name: "ann", n } });
  // Read has 1 call in all but 9 by bob: the ranking must go by the callers' own numbers, and not
  // by the tool's.
  const usage = {
    tools: { Bash: calls(3, ann(1)), mcp__db__get: calls(2, ann(2)), Read: calls(1, { b: { name: "bob", n: 9 } }) },
    servers: {},
  };
  // Ann's 3 are 1 of Bash and 2 of get, so get stands before Bash.
  expect(byAgentCalls(usage)).toEqual([
    { id: "b", name: "bob", n: 9, top: ["Read"] },
    { id: "a", name: "ann", n: 3, top: ["db · get", "Bash"] },
  ]);
});
