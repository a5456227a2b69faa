/*
 * Answers the library's requests about MCP servers: listing, connecting, describing, editing,
 * testing and removing them, and the policy for their tools. Requests that show or start a listed
 * entry look it up again by its id, so they work on what the file holds now. An entry that needs
 * confirming starts only if the caller sends the digest of what was shown. The last result of each
 * connection is kept in memory under the row's id, goes out with the list, and is dropped when
 * that entry is saved or removed.
 */
import type { Handlers } from "../../bridge/table";
import { isRecord } from "../../shared/clean";
import type { EntryToSave, ProbeResult } from "../../shared/mcp/connection";
import { type McpServerRow, needsConfirm } from "../../shared/mcp/servers";
import { Refusal } from "../../shared/refusal";
import { fewAtOnce } from "../base/fewAtOnce";
import { isFolder } from "../base/files";
import { describeForScreen, digestOf } from "./describe";
import { type McpServerEntry, maskEntry } from "./masks";
import { NOT_LISTED, type Servers } from "./servers";
import type { ToolLog } from "./toolLog";
import type { ToolPolicy } from "./toolPolicy";

interface McpRequestsDeps {
  servers: Servers;
  policy: ToolPolicy;
  log: ToolLog;
  /** Starts a server, or connects with it. */
  probe(entry: McpServerEntry, cwd: string | undefined): Promise<ProbeResult>;
  agentName(id: string): string | undefined;
}

/**
 * Connecting and testing share this limit, so a fourth probe waits until one of three is over.
 */
const AT_ONCE = 3;
const NO_ENTRY = "Its entry is not in the file any more.";
const CHANGED =
  "This entry comes with a project (.mcp.json). It runs only what you were shown, and it is not that now: look at it again.";

/**
 * The folder a server starts in. It also goes into the digest, so a project folder that has since
 * disappeared changes what checkShown compares.
 */
const folderOf = (row: McpServerRow | undefined): string | undefined =>
  row?.project && isFolder(row.project) ? row.project : undefined;

export function mcpRequests({ servers, policy, log, probe, agentName }: McpRequestsDeps): Handlers {
  const limited = fewAtOnce(AT_ONCE);
  const probes = new Map<string, ProbeResult>();

  // The office's own row counts as not listed. The entry may still be undefined, and each caller
  // decides what to say then.
  async function found(id: unknown) {
    const look = await servers.look();
    const row = look.byId(id);
    if (!row || row.where === "office") throw new Refusal(NOT_LISTED);
    return { row, entry: look.entryOf(row) };
  }

  /** Of what comes with a project, only that starts which the person was shown. */
  function checkShown(row: McpServerRow | undefined, entry: McpServerEntry, digest: unknown): void {
    // An entry typed for a new server has no row, so there is nothing to compare. For the others,
    // the digest must have been made with the same folder.
    if (row && needsConfirm(row) && digest !== digestOf(entry, folderOf(row))) throw new Refusal(CHANGED);
  }

  return {
    "library:mcp": async () => ({
      servers: await servers.list(),
      ...policy.get(),
      probes: Object.fromEntries(probes),
    }),
    "library:mcp-connect": async (_asker, id, digest) => {
      const { row, entry } = await found(id);
      if (!entry) throw new Refusal(NO_ENTRY);
      // Checked before waiting for a turn, and the same entry object is then probed: a change to
      // the file during the wait can't slip in another command.
      checkShown(row, entry, digest);
      const result = await limited(() => probe(entry, folderOf(row)));
      probes.set(row.id, result);
      return result;
    },
    "library:mcp-describe": async (_asker, about) => {
      const { id, json } = isRecord(about) ? about : {};
      const { row, entry: kept } = id ? await found(id) : {};
      // Without json the entry from the file is described, otherwise the typed one. The kept entry
      // goes along for what the typed text refers to.
      const entry = json === undefined ? kept : servers.typed(json, row, kept);
      if (!entry) throw new Refusal(NO_ENTRY);
      return describeForScreen(entry, folderOf(row), row !== undefined && needsConfirm(row));
    },
    "library:mcp-entry": async (_asker, id) => {
      const { row, entry } = await found(id);
      if (!entry) throw new Refusal(NOT_LISTED);
      // An entry that must be confirmed goes out with its values as they are, and masked tells the
      // screen which of the two it got.
      const masked = !needsConfirm(row);
      return {
        json: JSON.stringify(masked ? maskEntry(entry) : entry, null, 2),
        file: row.path,
        name: row.name,
        editable: row.editable === true,
        masked,
        digest: digestOf(entry, undefined),
      };
    },
    "library:mcp-test": async (_asker, sent) => {
      const { id, json, digest } = isRecord(sent) ? sent : {};
      const { row, entry: kept } = id ? await found(id) : {};
      const entry = servers.typed(json, row, kept);
      checkShown(row, entry, digest);
      // The result isn't put in probes: it belongs to what was typed, which the file may not hold.
      return limited(() => probe(entry, folderOf(row)));
    },
    "library:mcp-save": async (_asker, sent) => {
      const entry = (isRecord(sent) ? sent : {}) as unknown as EntryToSave;
      const id = await servers.save(entry);
      // Dropped only after saving succeeded, and under the old id: a new name gives the row a new
      // id.
      if (entry.id) probes.delete(entry.id);
      return { id };
    },
    "library:mcp-remove": async (_asker, id) => {
      await servers.remove(id);
      probes.delete(id);
    },
    "library:mcp-removal-plan": (_asker, id, mode, placeId) => servers.removalPlan(id, mode, placeId),
    "library:mcp-removal": async (_asker, id, mode, placeId, shown) => {
      for (const gone of await servers.removeShown(id, mode, placeId, shown)) probes.delete(gone);
    },
    "library:mcp-set": async (_asker, name, on) => {
      // Anything but true switches the server off. Switching on also clears the mark in the files,
      // while switching off leaves them alone.
      policy.setServer(String(name), on === true);
      if (on === true) await servers.enable(String(name));
    },
    "library:tool-policy": (_asker, tool, told) => policy.setTool(String(tool), told === null ? null : String(told)),
    "library:tool-usage": () => log.usage(agentName),
  };
}
