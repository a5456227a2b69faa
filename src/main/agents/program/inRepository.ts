import { join, relative } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import { realFolder } from "../../base/folders";
import { firstCheckout, gitFolders } from "../../git/gitFiles";
import type { PrepareInput } from "../../providers/provider";

/** What the folder that an agent works in doesn't tell of its project. */
export async function inRepository({ cwd, repoPath }: AgentRecord): Promise<Pick<PrepareInput, "checkout" | "places">> {
  const git = await gitFolders(repoPath);
  if (!git) return {};
  // The project may be a folder inside the repository, above which the agent works.
  const path = relative(git.top, realFolder(repoPath));
  const places = [{ here: cwd, opened: git.top }, ...(path ? [{ here: join(cwd, path), opened: repoPath }] : [])];
  return { checkout: firstCheckout(git), places: cwd === repoPath ? [] : places };
}
