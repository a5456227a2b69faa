// What an agent's git gets to know at the launch: the office's hooks, through its environment alone, so that neither the
// repository nor the person's own settings change.
import type { AgentRecord } from "../../../shared/agents";
import type { Environment } from "../../providers/provider";
import { checkoutAt, originalHooks } from "./checkout";

/** One more setting for git, behind those that the environment already has. */
export function gitEnv(
  { GIT_CONFIG_COUNT = "" }: Environment,
  hooksDir: string,
  originalHooks: string,
): Record<string, string> {
  const at = /^[1-9]\d*$/.test(GIT_CONFIG_COUNT) ? Number(GIT_CONFIG_COUNT) : 0;
  return {
    GIT_CONFIG_COUNT: `${at + 1}`,
    [`GIT_CONFIG_KEY_${at}`]: "core.hooksPath",
    [`GIT_CONFIG_VALUE_${at}`]: hooksDir,
    QM_ORIG_HOOKS: originalHooks,
  };
}

/** The same for the program of an agent that works in that folder. */
export async function launchEnv(
  environment: Environment,
  hooksDir: string,
  { cwd, branch }: Pick<AgentRecord, "cwd" | "branch">,
): Promise<Environment> {
  const checkout = await checkoutAt(cwd);
  const own = checkout ? await originalHooks(checkout) : "";
  return { ...gitEnv(environment, hooksDir, own), QM_GIT_DIR: checkout?.gitDir ?? "", QM_BRANCH: branch ?? "" };
}
