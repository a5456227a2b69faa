// The MCP servers that agent programs are set up with, each where its program's own file lists it.

export type ServerSource = "office" | "global" | "project" | "agy-cli" | "agy-ide";

export interface McpServerRow {
  id: string;
  name: string;
  transport: "stdio" | "http" | "sse";
  /** What the server is, in a line. */
  fact: string;
  /** The names of its variables and headers. Their values never leave the main process. */
  env: string[];
  where: ServerSource;
  /** The file that lists it; empty for the office's own. */
  path: string;
  project?: string;
  /** The app's switch doesn't reach it. */
  readOnly: boolean;
  editable?: true;
  /** Its own program has it switched off. */
  disabled?: true;
  /** The project's last commit doesn't have it like this: agents that work in a worktree have no such file yet. */
  uncommitted?: true;
  /** All places of a server that is set up alike in several, this one first. */
  places?: McpServerRow[];
}

/** Whether it comes with a project: starting it runs whatever that project ships. */
export const needsConfirm = ({ path }: Pick<McpServerRow, "path">): boolean => path.endsWith(".mcp.json");

/** Rows that say the same are one server, set up in several places. */
export const likeness = ({ name, transport, fact, env }: McpServerRow): string =>
  JSON.stringify([name, transport, fact, env]);

const rank = (row: McpServerRow) => (row.where === "global" ? 0 : needsConfirm(row) ? 2 : 1);

/** Of a server's places, the person's own list for everywhere comes first, a project's own file last. */
export const byPlace = (a: McpServerRow, b: McpServerRow): number =>
  rank(a) - rank(b) || (a.project ?? "").localeCompare(b.project ?? "") || a.path.localeCompare(b.path);
