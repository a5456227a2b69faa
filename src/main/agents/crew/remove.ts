import { rm } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { Losses, Removal, RemovalMode } from "../../../shared/agents";
import { shared } from "../../base/once";
import { git } from "../../git/git";
import { isHalfRemoved, removeWorktree, unsavedIn } from "../../git/removeWorktree";
import { branchHead } from "../../git/repository";
import { unmerged } from "../../git/unmerged";
import type { Agent } from "../agent";
import type { AgentsParts } from "../deps";
import { type Launcher, launchFolder } from "../program/launch";
import type { Roster } from "./roster";

/**
 * `merged`: its work has landed, so its branch may go whatever git thinks of it; given a commit, only while the branch
 * still stands there.
 */
export type Remove = (
  id: string,
  mode?: RemovalMode,
  merged?: boolean | string,
  /** What the person saw that would be lost: when it is something else by now, nothing goes. */
  seen?: Losses,
) => Promise<Removal>;

type RemoveDeps = Pick<AgentsParts, "home" | "chats" | "services" | "mailbox">;

export function createRemove({ home, chats, services, mailbox }: RemoveDeps, roster: Roster, launcher: Launcher) {
  const rootDir = join(home, "worktrees");

  async function removePlace({ record }: Agent, force: boolean, merged: boolean | string) {
    const { repoPath, cwd, branch, base } = record;
    // That takes a while. On a full disk it is what makes room.
    record.removing = { merged };
    roster.persistNews();
    try {
      await removeWorktree({ repoPath, path: cwd, rootDir, force });
    } catch (error) {
      delete record.removing;
      roster.persistNews();
      throw error;
    }
    // To git a branch that was pushed is merged, and one that was merged as a single commit isn't.
    const isThere = typeof merged === "string" ? (await branchHead(repoPath, branch!)) === merged : merged;
    const left = isThere ? [] : (await unmerged(repoPath, branch!, base).catch(() => undefined))?.subjects;
    if (left?.length === 0) await git(repoPath, "branch", "-D", "--", branch!).catch(() => {});
  }

  const isShared = ({ record }: Agent, family: readonly Agent[]) =>
    roster.all().some((other) => !family.includes(other) && other.record.cwd === record.cwd);

  /** The agent and all that work for it, at any depth. */
  const familyOf = (agent: Agent): Agent[] => [
    agent,
    ...roster.all().flatMap((other) => (other.record.parent === agent.record.id ? familyOf(other) : [])),
  ];

  /** All that would be lost with them; undefined when nothing would. */
  async function lossesOf(family: readonly Agent[]): Promise<Losses | undefined> {
    const [own = "", ...others] = await Promise.all(
      family.map(async (agent) => {
        const { repoPath, cwd, branch } = agent.record;
        if (!branch || isShared(agent, family)) return "";
        return (await unsavedIn({ repoPath, path: cwd, rootDir })).join("\n");
      }),
    );
    const subagents = others.flatMap((dirty, i) => (dirty ? { name: family[i + 1]!.record.name, dirty } : []));
    const unsaved = services.ask.unsavedFiles(family[0]!.record.id).sort();
    if (!own && !subagents.length && !unsaved.length) return undefined;
    return { dirty: own, ...(subagents.length && { subagents }), ...(unsaved.length && { unsaved }) };
  }

  const removals = shared<Removal>(0);
  const remove: Remove = (id, mode, merged = false, seen) => removals.get(id, () => removeOne(id, mode, merged, seen));

  async function removeOne(
    id: string,
    mode: RemovalMode | undefined,
    merged: boolean | string,
    seen?: Losses,
  ): Promise<Removal> {
    const agent = roster.byId(id);
    if (!agent) return { ok: true };
    const family = familyOf(agent);
    // From here on they get no new subagents.
    for (const one of family) one.leaving = true;
    try {
      // What they still write on their way out counts as work.
      for (const one of family.toReversed()) await launcher.stop(one);
      if (!mode || (seen && mode === "discard")) {
        const losses = await lossesOf(family);
        if (losses && !isDeepStrictEqual(losses, seen)) return { ok: false, ...losses };
      }
      for (const one of family.toReversed()) await removeNow(one, mode, one === agent ? merged : merged === true);
      return { ok: true };
    } finally {
      for (const one of family) one.leaving = roster.byId(one.record.id) !== one;
    }
  }

  async function removeNow(agent: Agent, mode: RemovalMode | undefined, merged: boolean | string): Promise<void> {
    const { record } = agent;
    await services.ask.noteWork(record).catch((error) => console.error("the last work of an agent:", error));
    if (record.branch && mode !== "keep-worktree" && !isShared(agent, [agent])) {
      await removePlace(agent, mode === "discard", merged);
    }
    mailbox.agentRemoved(record.id);
    roster.drop(record.id);
    chats.forget(record.id);
    services.tell("removed", record.id, record);
    await rm(launchFolder(home, record.id), { recursive: true, force: true }).catch(() => {});
  }

  /** Removes those of whose folders the end of the app has left a part. */
  async function goOn(): Promise<void> {
    for (const { record } of roster.all()) {
      const { id, removing, cwd, name } = record;
      if (!removing) continue;
      // It counts this once: a file that is missing later may be somebody's work.
      delete record.removing;
      roster.persistNews();
      try {
        if (await isHalfRemoved(cwd)) await remove(id, "discard", removing.merged);
      } catch (error) {
        console.error(`removing ${name}:`, error);
      }
    }
  }

  return { remove, goOn };
}
