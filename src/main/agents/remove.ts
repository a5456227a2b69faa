import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Removal, RemovalMode } from "../../shared/agents";
import { shared } from "../base/once";
import { git } from "../git/git";
import { DirtyWorktreeError, removeWorktree } from "../git/removeWorktree";
import { branchHead } from "../git/repository";
import type { Agent } from "./agent";
import type { AgentsParts } from "./deps";
import { type Launcher, launchFolder } from "./launch";
import type { Roster } from "./roster";

/**
 * `merged`: its work has landed, so its branch may go whatever git thinks of it; given a commit, only while the branch
 * still stands there.
 */
export type Remove = (id: string, mode?: RemovalMode, merged?: boolean | string) => Promise<Removal>;

type RemoveDeps = Pick<AgentsParts, "home" | "chats" | "services">;

export function createRemove({ home, chats, services }: RemoveDeps, roster: Roster, launcher: Launcher): Remove {
  const rootDir = join(home, "worktrees");

  async function removePlace({ record }: Agent, force: boolean, merged: boolean | string) {
    const { repoPath, cwd, branch } = record;
    await removeWorktree({ repoPath, path: cwd, rootDir, force });
    // Git keeps a branch whose commits are nowhere else, and that is right.
    const drops = typeof merged === "string" ? (await branchHead(repoPath, branch!)) === merged : merged;
    await git(repoPath, "branch", drops ? "-D" : "-d", "--", branch!).catch(() => {});
  }

  const removals = shared<Removal>(0);
  const remove: Remove = (id, mode, merged = false) => removals.get(id, () => removeOne(id, mode, merged));

  async function removeOne(id: string, mode: RemovalMode | undefined, merged: boolean | string): Promise<Removal> {
    const agent = roster.byId(id);
    if (!agent) return { ok: true };
    // From here on it gets no new subagents. One that has to stay doesn't hold the others up.
    agent.leaving = true;
    for (const { record } of roster.all()) {
      if (record.parent === id)
        await remove(record.id, mode, merged === true).catch((error) => console.error("remove:", error));
    }

    // What it still writes on its way out counts as work.
    await launcher.stop(agent);
    const { record } = agent;
    const isShared = roster.all().some((other) => other !== agent && other.record.cwd === record.cwd);
    try {
      if (record.branch && mode !== "keep-worktree" && !isShared) await removePlace(agent, mode === "discard", merged);
    } catch (error) {
      agent.leaving = false;
      if (error instanceof DirtyWorktreeError) return { ok: false, dirty: error.status };
      throw error;
    }
    roster.drop(id);
    chats.forget(id);
    services.tell("removed", id, record);
    await rm(launchFolder(home, id), { recursive: true, force: true }).catch(() => {});
    return { ok: true };
  }
  return remove;
}
