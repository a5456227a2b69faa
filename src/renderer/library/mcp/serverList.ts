// What the windows say of MCP servers, worked out from what the main process found.
import type { McpServers, ProbeResult } from "../../../shared/mcp/connection";
import { byPlace, likeness, type McpServerRow, type ServerSource } from "../../../shared/mcp/servers";
import { mcpKey, type ToolUsageReport } from "../../../shared/mcp/tools";
import { counted } from "../../../shared/words";

export interface ServerPanel {
  key: "office" | "claude" | "agy-cli" | "agy-ide";
  title: string;
  path: string;
  rows: McpServerRow[];
}

const PANELS: readonly Omit<ServerPanel, "rows">[] = [
  { key: "office", title: "Quillmoor", path: "the office · every agent" },
  { key: "claude", title: "Claude Code", path: "its own files and every project’s" },
  { key: "agy-cli", title: "agy CLI", path: "agy’s list the app keeps its own entry in" },
  { key: "agy-ide", title: "agy IDE", path: "read only · the IDE’s own list" },
];

const panelOf = ({ where }: McpServerRow) => (where === "global" || where === "project" ? "claude" : where);

/** A panel for each program. What it is set up with alike in several places is one row. */
export function groupServers(rows: readonly McpServerRow[]): ServerPanel[] {
  return PANELS.map((panel) => {
    const alike = new Map<string, McpServerRow[]>();
    for (const row of rows.filter((row) => panelOf(row) === panel.key)) {
      const key = likeness(row);
      alike.set(key, [...(alike.get(key) ?? []), row]);
    }
    const servers = [...alike.values()].map((places) => {
      const [first, ...more] = places.sort(byPlace);
      return more.length > 0 ? { ...first!, places } : first!;
    });
    return { ...panel, rows: servers.sort((a, b) => a.name.localeCompare(b.name)) };
  }).filter(({ rows }) => rows.length > 0);
}

/** "ownoff": its own program has it switched off. */
export type RowState = "locked" | "readonly" | "ownoff" | "off" | "on";

export function rowState({ where, readOnly, disabled, name }: McpServerRow, off: readonly string[]): RowState {
  if (where === "office") return "locked";
  if (readOnly) return "readonly";
  if (disabled) return "ownoff";
  return off.includes(name) ? "off" : "on";
}

/** Servers and tools may be named like what every object has. */
export const ownOf = <T>(map: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(map, key) ? map[key] : undefined;

/** Undefined for agy's servers, whose calls nobody counts. */
export function callsOf({ where, name }: McpServerRow, usage: ToolUsageReport): number | undefined {
  if (where === "agy-cli" || where === "agy-ide") return undefined;
  return ownOf(usage.servers, mcpKey(name))?.n ?? 0;
}

/** Those that every agent begins with, and nobody called. */
export const unusedServers = (
  rows: readonly McpServerRow[],
  off: readonly string[],
  usage: ToolUsageReport,
): McpServerRow[] => rows.filter((row) => rowState(row, off) === "on" && !ownOf(usage.servers, mcpKey(row.name)));

export function statusOf(probe: ProbeResult | undefined, busy: boolean) {
  if (busy) return { word: "Connecting…", tone: "" };
  if (!probe) return { word: "Not connected", tone: "" };
  if (probe.status === "connected") return { word: `Connected · ${counted(probe.tools.length, "tool")}`, tone: "ok" };
  if (probe.status === "signin") return { word: "Needs sign-in", tone: "warn" };
  return probe.status === "timeout" ? { word: "Timed out", tone: "warn" } : { word: "Failed", tone: "bad" };
}

/** How a server's spine is coloured: by who listed it. */
export const PLACE_COLOUR: Record<ServerSource, string> = {
  office: "#f2c230",
  global: "#5f9e5f",
  project: "#6ad0e0",
  "agy-cli": "#e07aa8",
  "agy-ide": "#a4a2b8",
};

export const colourOf = (name: string, servers: McpServers["servers"] = []): string =>
  PLACE_COLOUR[servers.find((row) => row.name === name)?.where ?? "global"];
