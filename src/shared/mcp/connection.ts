// What the window is told of MCP servers: what a connection found, what would run for it, and what an entry holds.
import type { McpServerRow } from "./servers";
import type { ToolRules } from "./tools";

export interface ServerTool {
  name: string;
  description: string;
  params: { name: string; type: string; required: boolean }[];
  readOnly?: true;
  destructive?: true;
}

export interface ProbeResult {
  /** None unless it connected. */
  tools: ServerTool[];
  status: "connected" | "timeout" | "signin" | "failed";
  server?: { name: string; version: string };
  /** Why it didn't connect. */
  message?: string;
  ms: number;
  at: number;
}

interface Named {
  name: string;
  value: string;
}

/** What starting a server runs, for the person to read before. */
export interface EntryDescription {
  url?: string;
  command?: string;
  args: string[];
  env: Named[];
  headers: Named[];
  /** The folder it starts in. */
  cwd?: string;
  /** Variables that steer what a program loads when it starts. */
  risky: string[];
  /** A start names what was read by this. */
  digest: string;
}

export const REMOVALS = ["one", "projects", "keep-global", "all"] as const;
/** What a server is taken out of. "keep-global" leaves one copy, for everywhere. */
export type Removal = (typeof REMOVALS)[number];

export interface RemovalStep {
  /** "add-global" copies that place's entry into the person's own list for everywhere. */
  action: "remove" | "add-global";
  id: string;
  /** The file that changes. */
  path: string;
  project?: string;
  /** The file belongs to the project's repository. */
  repo: boolean;
}

export interface McpRemovalPlan {
  steps: RemovalStep[];
  /** Places that look the same but hold other values, which would be lost. */
  left: string[];
}

export interface McpServers extends ToolRules {
  servers: McpServerRow[];
  /** What the last connection with each found, by the row's id. */
  probes: Record<string, ProbeResult>;
}

/** An entry as its file has it. */
export interface ShownEntry {
  json: string;
  file: string;
  name: string;
  editable: boolean;
  /** Its values stand behind a mask; one that is sent back stays as it was. */
  masked: boolean;
  /** Another one once the entry says something else. */
  digest: string;
}

/** With an id, an entry is changed where it stands; else a new one goes into one of three files. */
export interface EntryToSave {
  id?: string;
  target?: "claude" | "project" | "agy";
  /** The project that "project" means. */
  folder?: string;
  /** Of the entry that the person changed: what others wrote there since isn't written over. */
  digest?: string;
  name: string;
  json: string;
}
