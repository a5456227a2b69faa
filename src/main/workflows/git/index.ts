// Joins the engine with the git of the agents: what it may do, and what it did.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Services } from "../../agents/services";
import type { Stop } from "../../base/timers";
import type { Environment } from "../../providers/provider";
import { launchEnv } from "./environment";
import { createHookAnswers, type HookAnswersDeps } from "./hookAnswers";
import { createLanded, type LandedDeps } from "./landed";
import { createGitHooks } from "./scripts";

type Parts = HookAnswersDeps & LandedDeps;

interface GitGlueDeps extends Omit<Parts, "landed"> {
  home: string;
  services: Services;
  environment(): Promise<Environment>;
  onEnd(stop: Stop): void;
  /** Tells when workflows may have been switched on or off. */
  onSwitch(listener: () => void): Stop;
}

export type GitGlue = ReturnType<typeof joinGit>;

export function joinGit(deps: GitGlueDeps) {
  const { workflows, services, held, attachCommits } = deps;
  const folder = join(deps.home, "git-hooks");
  mkdirSync(folder, { recursive: true });
  const hooks = createGitHooks(folder, workflows.core.mayHold);
  void workflows.core.ready.then(() => hooks.mend());
  deps.onEnd(hooks.guard());
  deps.onEnd(deps.onSwitch(() => hooks.mend()));

  const landed = createLanded(deps);
  services.addToLaunch(async (agent) => {
    const env = await launchEnv(await deps.environment(), folder, agent);
    hooks.mend(env.QM_ORIG_HOOKS);
    return { env };
  });
  services.on("turnEnded", (agent) => void attachCommits(agent));
  // Its last turn may have been cut off, and what the person committed there belongs to no turn.
  services.answer({ noteWork: attachCommits });
  services.on("removed", (id) => held.clear(id));
  return { hook: createHookAnswers({ ...deps, landed }), attachCommits, held, landed };
}
