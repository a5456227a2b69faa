// An agent's plan, from its hand-in to the person's word on it.

import { reasonOf } from "../../shared/failure";
import { Refusal } from "../../shared/refusal";
import type { ModelCost, PlanAnswer, PlanQuestion } from "../../shared/workflows/events";
import { parsePlan } from "../../shared/workflows/plan";
import { latestRound, type RunPlan } from "../../shared/workflows/run";
import { costOf } from "../providers/askedModels";
import { type Core, runOf } from "./core";
import { intentPrompt, parseIntent } from "./model/askIntent";
import type { Tasks } from "./tasks";

type IntentOutcome = ({ questions: PlanQuestion[] } & ModelCost) | { failed: string };

/**
 * Passed on by `personAnswers.ts` with the person's word. Each field may be missing: a plain
 * approval carries neither note nor answers.
 */
export interface PlanDecision {
  note?: string;
  answers?: PlanAnswer[];
  /** When the plan that the person read was handed in: another one is not decided with it. */
  submittedAt?: number;
}

export function createPlans(core: Core, { planRequired }: Pick<Tasks, "planRequired">) {
  const { deps, append, openRun } = core;
  return {
    submitPlan(agentId: string, path: string, markdown: string, check?: IntentOutcome) {
      const run = core.taskNow(agentId);
      const read = parsePlan(markdown);
      if (!read.ok) {
        const problems = read.problems.map((problem) => `\n- ${problem}`).join("");
        throw new Refusal(`The plan's read-back block needs fixing:${problems}`);
      }
      // Questions count as the same when they differ only in case or in the space around them: "
      // which COLOUR? " from the model adds nothing to the plan's own "Which colour?".
      const same = (text: string) => text.trim().toLowerCase();
      const own = read.plan.questions.map(({ text }) => same(text));
      const added =
        check && "questions" in check ? check.questions.filter(({ text }) => !own.includes(same(text))) : [];
      // The plan's own questions stay in front, since a typed answer such as `2=1` picks its
      // question by its place in this list.
      const questions = [...read.plan.questions, ...added];
      append({
        k: "plan",
        t: deps.now(),
        run: run.id,
        round: latestRound(run).n,
        state: "submitted",
        path,
        readback: { ...read.plan, questions },
        ...(check && { check: "failed" in check ? check : { ...costOf(check), added: added.length } }),
      });
      return { questions: questions.length };
    },

    /** A model's look at the plan; undefined when none is due. */
    async intentCheck(agentId: string, markdown: string, request: string) {
      const run = openRun(agentId);
      if (!deps.enabled() || deps.dial() !== "max" || !run || !planRequired(run)) return undefined;
      const read = parsePlan(markdown);
      // A plan that can't be read gets no check here: `submitPlan` refuses it and names its
      // problems.
      if (!read.ok || !request || !(await deps.canAsk())) return undefined;
      try {
        const reply = await deps.ask(agentId, intentPrompt(request, read.plan), "haiku");
        const questions = parseIntent(reply.text);
        return questions ? { questions, ...costOf(reply) } : { failed: "The reply was not a list of gaps." };
      } catch (error) {
        // A failure is returned instead of thrown, so the hand-in can go on and `submitPlan`
        // records the reason with the plan.
        return { failed: reasonOf(error) };
      }
    },

    decide(
      runId: string,
      state: Exclude<RunPlan["state"], "submitted">,
      { note, answers, submittedAt }: PlanDecision = {},
    ) {
      const { run, round } = runOf(core, runId);
      const { plan } = round;
      // Without a `submittedAt` the latest plan is decided, whichever it is. With no plan at all
      // this check passes, and the next one refuses unless the hold is being released.
      if (submittedAt !== undefined && plan && plan.submittedAt !== submittedAt) {
        throw new Refusal("The agent has handed in another plan since. Read that one first.");
      }
      // A release needs no waiting plan, so it works before any hand-in. Approval and changes need
      // one that is still "submitted": the first decision moves it on, and a second one is
      // refused.
      if (state !== "released" && (plan?.state !== "submitted" || run.status === "stopped")) {
        throw new Refusal("No plan is waiting.");
      }
      // An empty note or an empty list of answers leaves its key out of the event altogether.
      const said = { ...(note && { note }), ...(answers?.length && { answers }) };
      append({ k: "plan", t: deps.now(), run: runId, round: round.n, state, ...said });
    },
  };
}
