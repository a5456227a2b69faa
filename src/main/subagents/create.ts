// How a subagent is made: on which program, in which folder, and how freely it may work there.
import type { AgentRecord } from "../../shared/agents";
import { noLooser } from "../../shared/modes";
import type { Detection } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { SpawnRequest } from "../../shared/subagents";
import type { Agents } from "../agents";
import { checkName } from "../agents/crew/agentNames";
import { makesBranch, nameTaken, worktreeFor } from "../git/worktrees";
import type { AgentProvider } from "../providers/provider";

interface CreateDeps {
  agents: Pick<Agents, "hiring" | "leadMode" | "modeOf">;
  providers: readonly AgentProvider[];
  detect(provider: AgentProvider): Promise<Detection>;
}

export async function createSubagent(
  parent: AgentRecord,
  request: SpawnRequest,
  id: string,
  { agents, providers, detect }: CreateDeps,
): Promise<AgentRecord> {
  const programOf = (id: string | undefined) => providers.find((each) => each.id === id);
  const program = programOf(request.provider);
  if (!program) throw new Refusal(`There is no program called ${request.provider}.`);
  if ((await detect(program)).state !== "ready") {
    throw new Refusal(`${program.label} is not ready on this computer (is it installed and signed in?).`);
  }

  const folder = parent.repoPath;
  // A name of which nothing would be left is refused; who else has it is looked at when it is taken.
  const name = request.branch ? checkName(request.branch.replace(/^qm\//, ""), []) : "";
  const ownBranch = request.worktree !== false && (await makesBranch({ repoPath: folder }));
  const mode = () => subagentMode(program, ownBranch, programOf(parent.provider), agents.modeOf(parent.id));
  const child = await agents.hiring.takeOn({
    id,
    folder,
    name,
    provider: program.id,
    options: {
      provider: program.id,
      permissionMode: mode(),
      // It does its parent's work, at the expense of the same login.
      ...(program.id === parent.provider && { account: parent.account ?? "" }),
      ...(request.model && { model: request.model }),
    },
    async place(at) {
      if (!ownBranch) return null;
      if (name && (await nameTaken(at))) {
        throw new Refusal(`A branch or folder named qm/${name} already exists. Pick another name.`);
      }
      return worktreeFor({ ...at, from: parent.branch ?? undefined });
    },
    sharedFolder: parent.cwd,
    parent: parent.id,
    task: request.task,
  });
  // The person may have switched its parent while its folder was made.
  agents.leadMode(child.id, mode());
  return child;
}

/** How freely one works for that parent, as long as the parent itself works so. */
export function subagentMode(
  { autonomy }: AgentProvider,
  ownBranch: boolean,
  parentProgram: AgentProvider | undefined,
  parentMode: string | undefined,
): string {
  // Two that write in one folder would spoil each other's work.
  if (!ownBranch) return autonomy.plan;
  if (parentMode === undefined) return autonomy.edit;
  return parentMode === parentProgram?.autonomy.full ? autonomy.full : noLooser(parentMode, autonomy);
}
