// The tools that agents use, and what the person lets them do. A tool's key is its program's own name for it, or
// "mcp__SERVER__TOOL" for one of an MCP server's.

/** The name under which agents reach the office. */
export const OFFICE_SERVER = "quillmoor";

/** A server's or a tool's name as it stands in tool keys. */
export const mcpKey = (name: string): string => name.replace(/[^A-Za-z0-9_-]/gu, "_");

export interface McpName {
  server: string;
  tool: string;
}

/** The server and the tool that a key names; undefined for a program's own tool. */
export function parseMcpName(key: string): McpName | undefined {
  const [, server, tool] = /^mcp__(.+?)__(.+)$/s.exec(key) ?? [];
  return server && tool ? { server, tool } : undefined;
}

export const POLICIES = ["allow", "ask", "deny"] as const;
export type Policy = (typeof POLICIES)[number];

export interface OwnTool {
  name: string;
  /** What it does, in a few words. */
  fact: string;
}

export const CLAUDE_TOOLS: readonly OwnTool[] = [
  { name: "Read", fact: "reads a file" },
  { name: "Grep", fact: "searches file contents" },
  { name: "Glob", fact: "finds files by name" },
  { name: "Edit", fact: "changes a file" },
  { name: "Write", fact: "writes a whole file" },
  { name: "NotebookEdit", fact: "changes a notebook" },
  { name: "Bash", fact: "runs a shell command" },
  { name: "WebFetch", fact: "reads a web page" },
  { name: "WebSearch", fact: "searches the web" },
  { name: "Agent", fact: "starts a subagent" },
];

export const AGY_TOOLS: readonly OwnTool[] = [
  { name: "view_file", fact: "reads a file" },
  { name: "view_file_outline", fact: "reads a file’s outline" },
  { name: "read_file", fact: "reads a file" },
  { name: "grep_search", fact: "searches file contents" },
  { name: "find_by_name", fact: "finds files by name" },
  { name: "list_dir", fact: "lists a folder" },
  { name: "write_to_file", fact: "writes a whole file" },
  { name: "write_file", fact: "writes a whole file" },
  { name: "replace_file_content", fact: "changes a file" },
  { name: "multi_replace_file_content", fact: "changes a file in several places" },
  { name: "run_command", fact: "runs a shell command" },
  { name: "read_url_content", fact: "reads a web page" },
  { name: "search_web", fact: "searches the web" },
];

/** What the person decided; a tool without a policy is left to its program. */
export interface ToolRules {
  /** Servers that are off for the agents of this app, by name. */
  off: string[];
  policy: Record<string, Policy>;
}

/** How often a tool or a server was called in the last 30 days. */
export interface CallCount {
  n: number;
  last: number;
  /** By the name of the project's folder. */
  projects: Record<string, number>;
  /** 30 counts of 24 hours each, the last one up to now. */
  days: number[];
  /** By the agent's id. */
  agents: Record<string, { name: string; n: number }>;
}

export interface ToolUsageReport {
  tools: Record<string, CallCount>;
  servers: Record<string, CallCount>;
}
