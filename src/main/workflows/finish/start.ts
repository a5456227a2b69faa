/*
 * Puts together what brings an agent's branch to its base and registers the requests for it:
 * checks, status, landing, pull requests and moves. At the start it goes through the kept agents
 * once, to clear moves and resume checks or reviews that were cut short. From then on a timer and
 * the end of turns set off the look for pushes. The returned functions let the rest of the app ask
 * about merged work and note an agent's own commit.
 */
import { existsSync } from "node:fs";
import { type AgentRecord, ON_TASK } from "../../../shared/agents";
import { doing } from "../../agents/agent";
import { every } from "../../base/timers";
import { clearReplay, movesOver } from "../../git/move";
import { inSentences } from "../../git/sentences";
import type { With } from "../../made";
import { noteOwnCommit } from "../git/commitLog";
import { createLooks } from "./branchLooks";
import { createLand } from "./land";
import { moveRequests } from "./moveRequests";
import { createNoticePushes } from "./noticePushes";
import { createStatus } from "./status";

type Needs = With<
  "agents" | "records" | "services" | "environment" | "identity" | "workflows" | "followUp" | "agentsGit" | "goAhead"
>;

const LOOK_FOR_PUSHES_MS = 20_000;

/** How agents' branches come to their base: looked at, moved, merged, pushed. */
export function startFinish(app: Needs) {
  const { agents, records, services, environment, identity, workflows, followUp, agentsGit, push, dispatch, quit } =
    app;
  const { byId } = records;
  const { attachCommits, held, landed } = agentsGit;
  const { askForPr } = app.goAhead;
  const { canAsk } = workflows.core.deps;

  const { check, status } = createStatus({ workflows, byId, canAsk, followUp });
  // `false` keeps these looks passive: a read-only `finish:status` starts neither a review nor
  // checks, while the ordinary one goes past `looks` and passes `true`.
  const looks = createLooks((id) => status(id, false));
  app.dropWhenChanged(looks.changed);
  const land = createLand({
    ...{ workflows, byId, canAsk, attachCommits, landed },
    remove: (id, merged) => agents.remove(id, undefined, merged),
    environment: environment.whole,
    identityFor: identity.envFor,
  });
  dispatch.handle(
    inSentences({
      "finish:check": (_, id) => check(id),
      "finish:status": (_, id, o) => (o?.readOnly ? looks.at(id) : status(id, true)),
      "finish:run": (_, id, o) => land.run(id, o ?? {}),
      "code:pr": (_, id, head) => land.openPr(id, head),
      ...moveRequests({
        ...{ byId, attachCommits, push },
        // It is the folder that counts, not the agent: one at work in the same `cwd` makes this
        // true for the others that share it. An agent without a turn doesn't count.
        isWorking: ({ cwd }) =>
          records.all().some((other) => {
            const turn = agents.turnOf(other.id);
            return other.cwd === cwd && turn && ON_TASK.has(doing(turn));
          }),
        identityFor: identity.envFor,
        tell: agents.mailbox.fromOffice,
      }),
    }),
  );

  // The app may have been ended in the midst of a move, a check or a review.
  for (const { id, branch, cwd } of records.all()) {
    // An agent's record can outlast its folder, and git has nothing to work on there.
    if (!existsSync(cwd)) continue;
    if (branch) clearReplay(cwd).catch((error) => console.error("a move that was cut short:", error));
    // Runs for agents without a branch too, since their checks need only a folder with a commit.
    // Nothing is awaited, so one agent's failure is logged and the loop goes on to the next.
    followUp.resume(id).catch((error) => console.error("a check that was cut short:", error));
  }
  quit.onEnd(movesOver);
  const noticePushes = createNoticePushes({ workflows, agents: records.all, landed, held, attachCommits, askForPr });
  quit.onEnd(every(LOOK_FOR_PUSHES_MS, "pushes", () => noticePushes()));
  // Whose work the person has merged already needn't be asked about it once its agent is done.
  services.on("turnEnded", ({ id }) => void noticePushes(id));
  return {
    merged: land.merged,
    committed: (agent: AgentRecord, made: string) => noteOwnCommit(workflows, agent, made),
  };
}
