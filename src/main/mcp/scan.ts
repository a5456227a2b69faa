// The lists of MCP servers that agent programs keep, read anew each time.
import { isRecord, recordIn } from "../../shared/clean";
import type { McpServerRow, ServerSource } from "../../shared/mcp/servers";
import { OFFICE_SERVER } from "../../shared/mcp/tools";
import { maskArgs } from "../providers/mcp/secretArgs";
import { addressOf, type McpServerEntry } from "./masks";

export interface ScanDeps {
  /** A file's text; null when it can't be read. */
  read(path: string): Promise<string | null>;
  /**
   * Each may hold servers for everywhere and, under projects, servers for single folders.
   */
  claudeFiles: readonly string[];
  projects: readonly string[];
  agyCli: string;
  agyIde: string;
}

/** The office's own entries, which each of the app's homes may have written there. */
const OWN = /^quillmoor(-[\w-]+)?$/;
const SHOWN_ARGS = 3;

/** What a server is, in a line: its host, or its command without all that comes after. */
export function serverFact(entry: McpServerEntry): string {
  const address = addressOf(entry);
  if (address !== undefined) return URL.canParse(address) ? new URL(address).host : "";
  const { command, args } = entry;
  if (typeof command !== "string" || !command) return "";
  // Masked before it is cut to the first three, so that maskArgs sees the whole list.
  const words = Array.isArray(args) ? maskArgs(args).filter((each) => typeof each === "string") : [];
  // The arguments --host a --port 1 are four words, so "db" is shown as "db --host a --port …".
  return [command, ...words.slice(0, SHOWN_ARGS)].join(" ") + (words.length > SHOWN_ARGS ? " …" : "");
}

/**
 * The path is part of it because one project may have the same name in two files: its own
 * .mcp.json and the program's list. An id changes with the name, so whoever keeps one must drop it
 * after a rename.
 */
export const rowId = ({ where, project = "", path, name }: Pick<McpServerRow, "where" | "project" | "path" | "name">) =>
  `${where}:${project}:${path}:${name}`;

/**
 * A type other than these two counts for nothing: the presence of an address decides.
 */
function transportOf({ type }: McpServerEntry, address: string | undefined): McpServerRow["transport"] {
  if (type === "http" || type === "sse") return type;
  return address === undefined ? "stdio" : "http";
}

/**
 * An "agy-cli" row is both editable and readOnly, so neither flag may be read as the opposite of
 * the other.
 */
const EDITABLE: readonly ServerSource[] = ["global", "project", "agy-cli"];

function rowsOf(servers: unknown, where: ServerSource, path: string, project?: string): McpServerRow[] {
  if (!isRecord(servers)) return [];
  return Object.entries(servers).flatMap(([name, entry]) => {
    // Skips "quillmoor" and "quillmoor-x1", but not "quillmoors". The office has one row of its
    // own, which scanMcp adds.
    if (!isRecord(entry) || OWN.test(name)) return [];
    // Only the names of variables and headers go into a row, never their values.
    const names = [entry.env, entry.headers].flatMap((values) => (isRecord(values) ? Object.keys(values) : []));
    return {
      id: rowId({ where, project, path, name }),
      name,
      transport: transportOf(entry, addressOf(entry)),
      fact: serverFact(entry),
      env: names,
      where,
      path,
      ...(project !== undefined && { project }),
      readOnly: where === "agy-cli" || where === "agy-ide",
      ...(EDITABLE.includes(where) && { editable: true as const }),
      ...(entry.disabled === true && { disabled: true as const }),
    };
  });
}

/**
 * Slashes at the end are dropped, so "/shop" and "/shop/" lead to the same file path.
 */
export const projectFile = (project: string): string => `${project.replace(/\/+$/, "")}/.mcp.json`;

const OFFICE: McpServerRow = {
  id: rowId({ where: "office", path: "", name: OFFICE_SERVER }),
  name: OFFICE_SERVER,
  transport: "http",
  fact: "the office, for every agent",
  env: [],
  where: "office",
  path: "",
  readOnly: true,
};

/** Every server, the office's own first. What can't be read has none. */
export async function scanMcp({ read, claudeFiles, projects, agyCli, agyIde }: ScanDeps): Promise<McpServerRow[]> {
  // A read that rejects counts like one that gives null: both become an empty text, so one bad
  // file doesn't cost the rows of the others.
  const fileOf = async (path: string) => recordIn((await read(path).catch(() => undefined)) ?? "");
  const claude = claudeFiles.map(async (path) => {
    const file = await fileOf(path);
    // The keys are project folders, and each value holds a list of servers of its own.
    const own = Object.entries(isRecord(file.projects) ? file.projects : {});
    return [
      ...rowsOf(file.mcpServers, "global", path),
      ...own.flatMap(([project, kept]) => (isRecord(kept) ? rowsOf(kept.mcpServers, "project", path, project) : [])),
    ];
  });
  const shipped = projects.map(async (project) => {
    const path = projectFile(project);
    return rowsOf((await fileOf(path)).mcpServers, "project", path, project);
  });
  const agy = [
    fileOf(agyCli).then(({ mcpServers }) => rowsOf(mcpServers, "agy-cli", agyCli)),
    fileOf(agyIde).then(({ mcpServers }) => rowsOf(mcpServers, "agy-ide", agyIde)),
  ];
  // The rows come in the order of this list, not in the order in which the files were read.
  const found = await Promise.all([...claude, ...shipped, ...agy]);
  const byId = new Map<string, McpServerRow>();
  // The first row with an id stays, so a project or file that is given twice is listed once.
  for (const row of [OFFICE, ...found.flat()]) if (!byId.has(row.id)) byId.set(row.id, row);
  return [...byId.values()];
}
