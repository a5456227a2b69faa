import type { AgentRecord } from "../../shared/agents";
import { Refusal } from "../../shared/refusal";
import { repoFolder } from "./branches";
import { isGitRepo, standingBase, standingBranch } from "./repository";

/** An agent with a branch of its own, and what that is compared with. */
type AgentOnBranch = AgentRecord & { branch: string; base: string };

/** Finds the folder that a window's request about an agent works in, or refuses with the reason. */
export function createLookup(agent: (id: string) => AgentRecord | undefined) {
  function agentOf(id: string): AgentRecord {
    const found = agent(id);
    if (!found) throw new Refusal("Unknown agent.");
    return found;
  }

  async function worktreeOf(id: string): Promise<AgentOnBranch> {
    const found = agentOf(id);
    const { branch, repoPath } = found;
    if (!branch) throw inPlace(found);
    const [now, base] = await Promise.all([standingBranch({ ...found, branch }), standingBase(repoPath, found.base)]);
    return { ...found, branch: now, base };
  }

  /** The agent with its own folder, or with that of one repository inside it. */
  async function folderOf(id: string, repo?: string | null): Promise<AgentRecord> {
    const found = agentOf(id);
    if (typeof repo === "string") {
      if (!found.branch) return { ...found, cwd: await repoFolder(found.cwd, repo) };
      throw new Refusal(`${found.name} has a worktree of its own: there is no child repository to pick.`);
    }
    if (await isPlainFolder(found)) throw inPlace(found);
    return found;
  }

  return { agentOf, worktreeOf, folderOf };
}

/** The agent works in a folder that isn't a repository. */
export const isPlainFolder = async ({ branch, cwd }: AgentRecord): Promise<boolean> =>
  !branch && !(await isGitRepo(cwd));

const inPlace = ({ name, cwd }: AgentRecord): Refusal =>
  new Refusal(`${name} works directly in ${cwd}, not in a git worktree.`);
