// What an agent's program tells of its own MCP servers and plugins, and what can be changed there.

export interface ProgramTools {
  mcp: { name: string; target: string; health: "ok" | "attention" | "failed"; status: string }[];
  plugins: { id: string; version: string; scope: string; enabled: boolean }[];
}

export type ToolAction =
  | { kind: "mcp-add-http"; name: string; url: string }
  | { kind: "mcp-add-stdio"; name: string; command: string; args: string[] }
  | { kind: "mcp-remove"; name: string }
  | { kind: "plugin-install" | "plugin-uninstall" | "plugin-enable" | "plugin-disable"; id: string };
