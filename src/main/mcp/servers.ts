// The servers on this computer, and every change of their files.
import { basename, join } from "node:path";
import { type EntryToSave, type McpRemovalPlan, REMOVALS, type Removal } from "../../shared/mcp/connection";
import { type McpServerRow, needsConfirm } from "../../shared/mcp/servers";
import { Refusal } from "../../shared/refusal";
import { readPlainFile } from "../base/files";
import { raw } from "../git/git";
import { hasCommits } from "../git/repository";
import { changeConfig } from "./configFile";
import { type EntryEdit, editFile, enableEntry, entryIn, type ListPlace, placeIn } from "./configText";
import { digestOf } from "./describe";
import { prepareEntry } from "./entry";
import { type McpServerEntry, unmaskEntry } from "./masks";
import { planRemoval, sameSteps } from "./removal";
import { projectFile, rowId, type ScanDeps, scanMcp } from "./scan";

interface ServersDeps {
  userHome: string;
  /** The config folders of all Claude Code logins. */
  claudeFolders(): string[];
  projects(): string[];
}

/** The files as they are now. */
interface Look {
  rows: McpServerRow[];
  byId(id: unknown): McpServerRow | undefined;
  /** A row's entry with every value: only for starting it, or to keep what a window saw masked. */
  entryOf(row: McpServerRow): McpServerEntry | undefined;
}

export type Servers = ReturnType<typeof createServers>;

const GONE = "That entry cannot be changed from here.";
const CHANGED =
  "Another window or program changed this entry since you opened it. Revert shows what it says now; Save puts yours in its place.";
export const NOT_LISTED = "That server is not listed any more.";

export function createServers({ userHome, claudeFolders, projects }: ServersDeps) {
  const globalFile = join(userHome, ".claude.json");
  const agyCli = () => process.env.QM_AGY_CONFIG || join(userHome, ".gemini", "config", "mcp_config.json");

  async function look(): Promise<Look> {
    const texts = new Map<string, string | null>();
    const places: Omit<ScanDeps, "read"> = {
      claudeFiles: [...new Set([globalFile, ...claudeFolders().map((folder) => join(folder, ".claude.json"))])],
      projects: projects(),
      agyCli: agyCli(),
      agyIde: join(userHome, ".gemini", "antigravity", "mcp_config.json"),
    };
    const rows = await scanMcp({
      ...places,
      async read(path) {
        const text = await readPlainFile(path);
        texts.set(path, text);
        return text;
      },
    });
    return {
      rows,
      byId: (id) => rows.find((row) => row.id === id),
      entryOf: (row) => entryIn(texts.get(row.path), row),
    };
  }

  /** What the person sent, with the values that they left masked. A project's own file has none to keep. */
  function typed(json: unknown, row: McpServerRow | undefined, old: McpServerEntry | undefined): McpServerEntry {
    const entry = prepareEntry(typeof json === "string" ? json : "");
    return unmaskEntry(entry, row && !needsConfirm(row) ? old : undefined);
  }

  function targetOf({ target, folder }: EntryToSave): Pick<McpServerRow, "path" | "where" | "project"> {
    if (target === "claude") return { path: globalFile, where: "global" };
    if (target === "agy") return { path: agyCli(), where: "agy-cli" };
    if (target === "project" && folder && projects().includes(folder)) {
      return { path: projectFile(folder), where: "project", project: folder };
    }
    throw new Refusal("Choose where to keep it.");
  }

  async function planned(id: unknown, mode: unknown, placeId: unknown) {
    const { rows, byId, entryOf } = await look();
    const row = byId(id);
    if (!row) throw new Refusal(NOT_LISTED);
    if (!REMOVALS.includes(mode as Removal)) throw new Refusal("Choose what to remove.");
    const place = typeof placeId === "string" ? placeId : undefined;
    const plan = planRemoval({ rows, row, mode: mode as Removal, placeId: place, globalFile, entryOf });
    return { plan, rows, byId, entryOf };
  }

  /** Whether the project's last commit has the entry as its file has it now. */
  async function isCommitted(row: McpServerRow, entry: McpServerEntry | undefined): Promise<boolean> {
    const { project = "", path } = row;
    if (!(await hasCommits(project))) return true;
    const text = await raw(project, "show", `HEAD:./${basename(path)}`).catch(() => "");
    const committed = entryIn(text, row);
    return committed !== undefined && digestOf(committed, undefined) === digestOf(entry ?? {}, undefined);
  }

  return {
    look,
    typed,

    /** For the window: with what agents don't get yet, since a project's own file isn't committed as it stands. */
    async list(): Promise<McpServerRow[]> {
      const { rows, entryOf } = await look();
      const marked = rows.map(async (row) => {
        const reaches = !needsConfirm(row) || (await isCommitted(row, entryOf(row)));
        return reaches ? row : { ...row, uncommitted: true as const };
      });
      return Promise.all(marked);
    },

    /** Gives the id of the saved row. */
    async save(sent: EntryToSave): Promise<string> {
      const name = String(sent.name ?? "").trim();
      const { byId } = await look();
      const row = sent.id ? byId(sent.id) : undefined;
      if (sent.id && !row) throw new Refusal(NOT_LISTED);
      if (row && !row.editable) throw new Refusal(GONE);
      const target = row ?? targetOf(sent);
      const place: ListPlace = row ? placeIn(row) : { kind: target.where === "global" ? "global" : "file" };
      await changeConfig(target.path, (text) => {
        const old = row && entryIn(text, row);
        if (row && !old) throw new Refusal(NOT_LISTED);
        if (old && sent.digest && sent.digest !== digestOf(old, undefined)) throw new Refusal(CHANGED);
        // A project's own file was shown whole: a mask in it is a value that somebody typed.
        const entry = typed(sent.json, row, old);
        return editFile(text, [{ place, oldName: row?.name, newName: name, entry }]);
      });
      return rowId({ ...target, name });
    },

    async remove(id: unknown): Promise<void> {
      const row = (await look()).byId(id);
      if (!row?.editable) throw new Refusal(GONE);
      await changeConfig(row.path, (text) => editFile(text, [{ place: placeIn(row), oldName: row.name }]));
    },

    removalPlan: async (id: unknown, mode: unknown, placeId: unknown) => (await planned(id, mode, placeId)).plan,

    /** Does what was shown; gives the ids of the rows that are gone. */
    async removeShown(id: unknown, mode: unknown, placeId: unknown, shown: McpRemovalPlan): Promise<string[]> {
      const { plan, rows, byId, entryOf } = await planned(id, mode, placeId);
      if (!sameSteps(plan.steps, Array.isArray(shown?.steps) ? shown.steps : [])) {
        throw new Refusal("The files changed since you were shown them. Look again.");
      }
      // Each file is written once, so that the text kept beside it is the one from before.
      const edits = new Map<string, EntryEdit[]>();
      const removed: McpServerRow[] = [];
      for (const { action, id: place, path } of plan.steps) {
        const row = byId(place);
        if (!row?.editable) throw new Refusal(GONE);
        const edit: EntryEdit = { place: placeIn(row), oldName: row.name };
        if (action === "add-global") {
          if (rows.some(({ where, name }) => where === "global" && name === row.name)) {
            throw new Refusal("Claude’s own file already has a different server of that name.");
          }
          const entry = entryOf(row);
          if (!entry) throw new Refusal("Its entry could not be read.");
          edits.set(path, [...(edits.get(path) ?? []), { place: { kind: "global" }, newName: row.name, entry }]);
        } else {
          edits.set(path, [...(edits.get(path) ?? []), edit]);
          removed.push(row);
        }
      }
      for (const [path, list] of edits) {
        await changeConfig(path, (text) => {
          const there = removed.filter((row) => row.path === path);
          if (!there.every((row) => entryIn(text, row))) throw new Refusal(GONE);
          return editFile(text, list);
        });
      }
      return removed.map((row) => row.id);
    },

    /** The names that Claude Code's own files all have switched off, which that program doesn't mind. */
    async ownOff(): Promise<string[]> {
      const own = (await look()).rows.filter(({ where }) => where === "global" || where === "project");
      const on = new Set(own.filter(({ disabled }) => !disabled).map(({ name }) => name));
      return [...new Set(own.map(({ name }) => name))].filter((name) => !on.has(name));
    },

    /** Takes the programs' own switch out of every entry of that name. */
    async enable(name: string): Promise<void> {
      const off = (await look()).rows.filter((row) => row.name === name && row.disabled && row.editable);
      for (const path of new Set(off.map((row) => row.path))) {
        await changeConfig(path, (text) => {
          const on = off.filter((row) => row.path === path).reduce((now, row) => enableEntry(now, row) ?? now, text);
          return on === text ? undefined : on;
        });
      }
    },
  };
}
