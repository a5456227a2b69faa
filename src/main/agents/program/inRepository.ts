import { join, relative } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import { realFolder } from "../../base/folders";
import { firstCheckout, gitFolders } from "../../git/gitFiles";
import type { PrepareInput } from "../../providers/provider";

/** What the folder that an agent works in doesn't tell of its project. */
export async function inRepository({ cwd, repoPath }: AgentRecord): Promise<Pick<PrepareInput, "checkout" | "part">> {
  const git = await gitFolders(repoPath);
  if (!git) return {};
  const path = relative(git.top, realFolder(repoPath));
  return {
    checkout: firstCheckout(git),
    ...(path && cwd !== repoPath && { part: { here: join(cwd, path), opened: repoPath } }),
  };
}
