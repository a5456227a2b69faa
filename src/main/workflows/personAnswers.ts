// What happens when the person has answered something that a task waits for. They do so on a card of the window
// (`requests.ts`, `landingRequests.ts`) or by a message from a phone (`replyGates.ts`), and both come here: the engine takes the
// answer or refuses it, and what the agent is told comes back. From the window it reaches the agent through its mailbox, and
// wakes it where there is something to do now; a message has it as its own answer.
import { heldBy } from "../../shared/workflows/landing";
import type { RunPlan } from "../../shared/workflows/run";
import * as texts from "../../shared/workflows/texts";
import { runOf, stepOf } from "./core";
import type { Parts } from "./parts";
import type { PlanDecision } from "./plans";

export type PersonAnswersDeps = Pick<Parts, "workflows" | "held" | "push" | "askForPr" | "wake">;

export type PersonAnswers = ReturnType<typeof createPersonAnswers>;

export function createPersonAnswers({ workflows, held, push, askForPr, wake }: PersonAnswersDeps) {
  const { core, plans, decisions, tasks, landing } = workflows;
  const nextOf = (runId: string) => core.nextLeft(runOf(core, runId).run);
  /** What was decided may be what git held: nobody is asked about it again. */
  const settleHeld = () => held.review(workflows) && push("landing");

  return {
    decidePlan(
      runId: string,
      state: Exclude<RunPlan["state"], "submitted">,
      { note, answers, ...read }: PlanDecision = {},
    ): string {
      const word = { note: note?.slice(0, texts.NOTE_MAX), answers };
      plans.decide(runId, state, { ...word, ...read });
      const next = nextOf(runId);
      return texts.planReply(state, { ...word, ...(next?.start && { toRun: next.name }) });
    },

    /** They pressed Run. */
    run: (runId: string, step: string, note?: string): string =>
      texts.stepStarted(decisions.startStep(runId, step), note),

    /** Their verdict on work that was done, or on a push that is due. */
    verdict(runId: string, id: string, verdict: "approved" | "changes", words = ""): string {
      const { run } = runOf(core, runId);
      const note = words.slice(0, texts.NOTE_MAX).trim();
      decisions.approveStep(runId, id, verdict, { note });
      settleHeld();
      const { name, kind } = stepOf(run.workflow, id)!;
      // The branch may be ready to go now.
      if (verdict === "approved") void askForPr(run.agent, kind === "pr").then(() => wake(run.agent));
      return texts.stepReply(name, verdict, note, kind, nextOf(runId));
    },

    skip: (runId: string, step: string, note?: string): string =>
      texts.skippedByPerson([decisions.skipStep(runId, step)], nextOf(runId), note),
    /** They don't want that step now: they are asked next what comes of it. */
    refuse(runId: string, step: string, note?: string): string {
      const name = decisions.declineStep(runId, step);
      settleHeld();
      return texts.stepDeclined(name, note);
    },
    skipRefused: (runId: string, step: string, note?: string): string =>
      texts.stepSkippedOnward(decisions.skipRefused(runId, step), nextOf(runId), note),
    later: (runId: string, step: string, note?: string): string =>
      texts.stepRefusedLater(decisions.deferRefused(runId, step), note),
    again: (runId: string, step: string): string => texts.stepAskedAgain(decisions.askAgain(runId, step)),

    /** The agent had asked to leave out steps. */
    skipping(runId: string, approve: boolean, note?: string): string {
      const { names, why } = decisions.answerSkip(runId, approve);
      return approve ? texts.stepsSkipped(names, why, nextOf(runId), note) : texts.stepsKept(names, note);
    },

    /** They did the step themselves. */
    close(runId: string, step: string): string {
      const { name, next } = decisions.closeStep(runId, step);
      return texts.stepClosed(name, next);
    },

    end(runId: string, why: string, note?: string): string {
      const { title } = runOf(core, runId).run;
      tasks.endRun(runId, why);
      settleHeld();
      return texts.runEnded(title, note);
    },

    /** They have said something to the findings of a review: a push that waited for it may go on. */
    findings<Told>(agentId: string, log: () => Told): Told {
      const told = log();
      push("landing");
      void askForPr(agentId);
      return told;
    },

    /** A push or merge that git held goes out after all, or waits on; undefined when nothing is held any more. */
    landing(agentId: string, allow: boolean): string | undefined {
      const entry = held.of(agentId);
      if (!entry) return undefined;
      const by = heldBy(entry);
      if (allow) {
        held.clear(agentId);
        landing.allowLanding(agentId, entry.head, by, entry.also);
      } else held.decline(agentId);
      push("landing");
      return texts.heldAnswer(allow, by);
    },
  };
}
