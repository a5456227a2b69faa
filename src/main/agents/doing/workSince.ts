// What an agent did since a time: for whoever has to know whether there is work, and which.
import { lstat, stat } from "node:fs/promises";
import { join, relative, resolve } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import type { ChatItem } from "../../../shared/chat";
import { PLAN_DIR } from "../../../shared/workflows/plan";
import { isBelow, realFolder } from "../../base/folders";
import { commitsSince } from "../../git/history";
import { uncommittedFiles } from "../../git/status";
import { editedFile } from "../../providers/editedFile";
import type { Services } from "../services";

interface AgentWork {
  /** The newest first. */
  commits: { sha: string; subject: string }[];
  /** Committed, changed or written by the agent's tools; relative to its folder. */
  files: string[];
}

export type WorkSince = (agentId: string, since: number) => Promise<AgentWork>;

interface Edit {
  at: number;
  path: string;
}

/** What an agent means to do is no work yet. */
const PLAN_FILE = join(PLAN_DIR, "plan.md");
/** So many edits are known of an agent whose conversation nobody follows. */
const EDITS_MAX = 200;

interface WorkDeps {
  byId(agentId: string): AgentRecord | undefined;
  /** The agent's conversation, as far as it is kept. */
  itemsOf(agentId: string): readonly ChatItem[];
  on: Services["on"];
}

export function createWorkSince({ byId, itemsOf, on }: WorkDeps): WorkSince {
  const edits = new Map<string, Edit[]>();
  on("toolUsed", (id, name, input) => {
    const path = editedFile(name, input);
    if (path !== undefined) edits.set(id, [...(edits.get(id) ?? []), { at: Date.now(), path }].slice(-EDITS_MAX));
  });
  on("removed", (id) => edits.delete(id));

  return async (agentId, since) => {
    const agent = byId(agentId);
    if (!agent) return { commits: [], files: [] };
    const { cwd } = agent;
    const edited = filesBelow([...editsIn(itemsOf(agentId)), ...(edits.get(agentId) ?? [])], cwd, since);
    const [{ commits, files }, uncommitted, written] = await Promise.all([
      commitsSince(agent, since),
      uncommittedFiles(cwd).then((files) => those(files, (file) => isTouched(join(cwd, file), since))),
      those(edited, (file) => isWritten(join(cwd, file), since)),
    ]);
    const all = new Set([...files, ...uncommitted, ...written]);
    all.delete(PLAN_FILE);
    return { commits, files: [...all] };
  };
}

const editsIn = (items: readonly ChatItem[]): Edit[] =>
  items.flatMap((item) => {
    const path = item.kind === "tool" ? editedFile(item.name, item.input) : undefined;
    return path === undefined ? [] : { at: item.at, path };
  });

/** The files below the folder that were edited since a time, each once, in order. */
export function filesBelow(edits: readonly Edit[], folder: string, since: number): string[] {
  const folders = [folder, realFolder(folder)];
  const found = new Set<string>();
  for (const { at, path } of edits) {
    if (at < since) continue;
    const full = resolve(folder, path);
    const home = folders.find((each) => isBelow(each, full));
    if (home) found.add(relative(home, full));
  }
  return [...found];
}

async function those(files: readonly string[], fit: (file: string) => Promise<boolean>): Promise<string[]> {
  const fits = await Promise.all(files.map(fit));
  return files.filter((_, at) => fits[at]);
}

/** What lay there uncommitted before is none of that work. Of a file that is gone nobody knows since when. */
const isTouched = (file: string, since: number): Promise<boolean> =>
  lstat(file).then(
    ({ ctimeMs }) => ctimeMs >= since,
    () => true,
  );

/** An edit that was refused left the file as it was. */
const isWritten = (file: string, since: number): Promise<boolean> =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs >= since,
    () => false,
  );
