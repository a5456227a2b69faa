// Made-up MCP servers, tools and their calls: what the library window is shown with.
import type { McpServers, ProbeResult, ServerTool } from "../../src/shared/mcp/connection";
import type { McpServerRow } from "../../src/shared/mcp/servers";
import type { CallCount, ToolUsageReport } from "../../src/shared/mcp/tools";
import { FOLDER } from "./crew";
import type { Answers } from "./stage";

const OWN = "/home/kim/.claude.json";
/**
 * Builds a row from a name and the fact shown beside it. `given` is spread last and so overrides
 * whatever was worked out here, the id included.
 */
const server = (name: string, fact: string, given: Partial<McpServerRow> = {}): McpServerRow => {
  const { where = "global", path = OWN, project = "" } = given;
  // A fact made only of words joined by dots counts as a host: `mcp.issues.example` gives "http".
  // A space, a slash or a missing dot makes it a command, so `notes-server` gives "stdio". The
  // office's row has a sentence as its fact and must name its transport itself.
  const isLocal = !/^[\w-]+(\.[\w-]+)+$/.test(fact);
  const transport = isLocal ? "stdio" : "http";
  const row = { name, fact, where, path, transport, env: [] as string[], readOnly: false } as const;
  // Place, project and path are part of the id because names repeat: the two `shop-db` rows differ
  // only by these.
  return { id: `${where}:${project}:${path}:${name}`, editable: true, ...row, ...given };
};

/**
 * REPORT picks rows 1 and 3 by position for its probes, so new rows belong after those.
 */
const SERVERS: McpServerRow[] = [
  server("quillmoor", "the office, for every agent", { where: "office", path: "", transport: "http", readOnly: true }),
  server("shop-db", "npx -y db-server --readonly …", { env: ["DATABASE_URL"] }),
  server("shop-db", "npx -y db-server --readonly …", {
    env: ["DATABASE_URL"],
    where: "project",
    project: FOLDER,
    path: `${FOLDER}/.mcp.json`,
  }),
  server("issues", "mcp.issues.example", { env: ["Authorization"] }),
  server("figures", "uvx figures-server", { disabled: true }),
  server("long-forgotten-server-with-a-name-that-goes-on-and-on", "node /home/kim/old/server.js --port …"),
  server("deploy", "./scripts/deploy-server.sh", { where: "project", project: FOLDER, path: `${FOLDER}/.mcp.json` }),
  server("notes", "notes-server", {
    where: "agy-cli",
    path: "/home/kim/.gemini/config/mcp_config.json",
    readOnly: true,
  }),
];

/**
 * `params` in `given` replaces both default parameters, and an empty list makes a tool without
 * any.
 */
const tool = (name: string, description: string, given: Partial<ServerTool> = {}): ServerTool => ({
  name,
  description,
  params: [
    { name: "query", type: "string", required: true },
    { name: "limit", type: "number", required: false },
  ],
  ...given,
});
const connected: ProbeResult = {
  status: "connected",
  server: { name: "db-server", version: "2.1.0" },
  tools: [
    tool("query", "Runs a query and gives its rows. Only reading statements are let through.", { readOnly: true }),
    tool("migrate", "Changes the tables of the database as a file says", { destructive: true }),
    tool("explain_how_the_database_would_answer_a_query_and_what_that_costs_in_time_and_memory", "", { params: [] }),
  ],
  ms: 840,
  at: 1,
};

/**
 * The order decides who calls most, and its length is the limit for `busy`: with more than six,
 * part of the calls would belong to nobody.
 */
const NAMES = ["ann", "bob", "cid", "dora", "eve", "finn"];
/** Whoever comes first calls most. */
const share = (n: number, busy: number, at: number) => Math.floor((2 * n * (busy - at)) / (busy * (busy + 1)));
/**
 * Derives a whole record from a total and the number of agents. For 96 calls by 3 agents the
 * shares are 48, 32 and 16; rounding down can lose a few, as 41 by 2 gives 27 and 13. The days are
 * a pattern with gaps and don't add up to `n`; with `busy` at 1 all of them are 0.
 */
const calls = (n: number, busy = 6): CallCount => ({
  n,
  last: Date.now() - 3_600_000 * busy,
  projects: { shop: Math.ceil(n * 0.7), docs: Math.floor(n * 0.3) },
  days: Array.from({ length: 30 }, (_, day) => (day % busy === 0 ? 0 : Math.round((n / 30) * (day % 5)))),
  agents: Object.fromEntries(NAMES.slice(0, busy).map((name, at) => [name, { name, n: share(n, busy, at) }])),
});
/**
 * Each server has one tool here, so its numbers under `servers` repeat those of the tool and have
 * to change together with them.
 */
const USAGE: ToolUsageReport = {
  tools: {
    Bash: calls(4210),
    Read: calls(3920),
    Edit: calls(1804),
    Grep: calls(1222, 5),
    "mcp__shop-db__query": calls(312, 4),
    mcp__issues__get_issue: calls(96, 3),
    mcp__quillmoor__todo_done: calls(88, 5),
    WebFetch: calls(41, 2),
    Write: calls(260, 4),
    Agent: calls(12, 1),
    Glob: calls(7, 1),
  },
  servers: { "shop-db": calls(312, 4), issues: calls(96, 3), quillmoor: calls(88, 5) },
};

/**
 * Has one tool for each of three policies, and two probes, one connected and one waiting for a
 * sign-in. The other servers have no probe result.
 */
export const REPORT: McpServers = {
  servers: SERVERS,
  off: [],
  policy: { Bash: "ask", Write: "deny", "mcp__shop-db__query": "allow" },
  probes: {
    [SERVERS[1]!.id]: connected,
    [SERVERS[3]!.id]: { status: "signin", message: "The server wants a sign-in.", tools: [], ms: 310, at: 1 },
  },
};

/**
 * The empty answers for setting, removing and policy matter: without them the stage would refuse
 * the request. They change nothing, so the library reads the same REPORT afterwards. An entry has
 * the same JSON for every id and only its name is looked up, "" for an unknown one. The described
 * arguments hold a line break and a U+202E, which makes `gnp.exe` read as `exe.png` where it is
 * drawn raw.
 */
export const servers = (): Answers => ({
  "library:mcp": () => REPORT,
  "library:tool-usage": () => USAGE,
  "library:mcp-set": () => {},
  "library:mcp-remove": () => {},
  "library:tool-policy": () => {},
  "library:mcp-connect": () => connected,
  "library:mcp-entry": (id: string) => ({
    json: JSON.stringify(
      {
        type: "stdio",
        command: "npx",
        args: ["-y", "db-server", "--readonly", "--schema", "shop"],
        env: { DATABASE_URL: "••••••••" },
      },
      null,
      2,
    ),
    file: OWN,
    name: SERVERS.find((row) => row.id === id)?.name ?? "",
    editable: true,
    masked: true,
    digest: "1",
  }),
  "library:mcp-describe": () => ({
    command: "./scripts/deploy-server.sh",
    args: ["--to", "staging", "a b\nrm -rf ~", "\u202egnp.exe"],
    env: [
      { name: "PATH", value: "./bin:/usr/bin" },
      { name: "DEPLOY_KEY", value: "kept-in-the-repository" },
    ],
    headers: [],
    cwd: FOLDER,
    risky: ["PATH"],
    digest: "d",
  }),
  "library:mcp-removal-plan": () => ({
    steps: [
      { action: "remove", id: "a", path: OWN, repo: false },
      { action: "remove", id: "b", path: `${FOLDER}/.mcp.json`, project: FOLDER, repo: true },
    ],
    left: [],
  }),
});
