// What the person decides about tasks in the window. The agent is told in the office's words; when its run is over, the
// words only show in its chat.
import type { Handlers, Push } from "../../bridge/table";
import { isRecord, trimmedText } from "../../shared/clean";
import { OFFICE_MARK } from "../../shared/mail";
import { Refusal } from "../../shared/refusal";
import type { PlanAnswer } from "../../shared/workflows/events";
import { openLane } from "../../shared/workflows/lanes";
import { latestRound } from "../../shared/workflows/run";
import * as texts from "../../shared/workflows/texts";
import { stepOf } from "./core";
import type { PlanDecision, Workflows } from "./engine";
import { decidePlan } from "./plans";
import { type Skips, skipHold } from "./skipNotes";
import type { Summary } from "./summary";

const NOTE_MAX = 2_000;
const MORE_SKIPS_MS = 2_000;

export interface RunRequestsDeps {
  workflows: Workflows;
  summary: Summary;
  push: Push;
  /** Types a note of the office into the agent, once it is free, unless that run is called off by then. */
  tell(agentId: string, note: string, run?: string): void;
  /** The same for what it is to do now: it wakes for it. */
  call(agentId: string, note: string, run?: string): void;
  /** How the person can answer from elsewhere; added to what waits for them. */
  hint(agentId: string): string;
  /** The person approved a step of the agent's: its branch may be ready to go. */
  approved(agentId: string): void;
  /** Attaches the agent's new commits to its tasks. */
  attachCommits(agentId: string): Promise<void>;
  onEnd(stop: () => void): void;
}

export function runRequests(deps: RunRequestsDeps): Handlers {
  const { workflows, summary, push, hint } = deps;

  // Both speak to the agent of the run.
  const say = (how: RunRequestsDeps["tell"]) => (runId: string, note: string) => {
    const run = workflows.core.byId(runId);
    if (run) how(run.agent, note, runId);
  };
  const tell = say(deps.tell);
  const call = say(deps.call);
  const receipt = (agentId: string, text: string) => push("receipt", agentId, OFFICE_MARK + text, Date.now());

  const nextOf = (runId: string) => {
    const run = workflows.core.byId(runId);
    return run && workflows.core.nextLeft(run);
  };

  const { skipped, tellAll } = skipHold((runId: string, { names, note }: Skips) => {
    const run = workflows.core.byId(runId);
    if (!run) return;
    const next = workflows.core.nextLeft(run);
    const [name = ""] = names;
    const text =
      names.length === 1 ? texts.stepSkipped(name, next, note) : texts.stepsSkippedTogether(names, next, note);
    if (run.status === "open" && (next || openLane(run, workflows.core.ctx(run)))) {
      deps.call(run.agent, text, runId);
      return;
    }
    // Nothing is left to do for the agent.
    workflows.tasks.finish(runId);
    receipt(run.agent, text);
  }, MORE_SKIPS_MS);
  deps.onEnd(tellAll);

  function endRun(runId: string, why: string, note?: string): void {
    const run = workflows.core.byId(runId);
    workflows.tasks.end(runId, why);
    if (run) receipt(run.agent, texts.runEnded(run.title, note));
  }

  /** An approval is good for all that was committed by then: it must not take along what the person hasn't seen. */
  async function refuseUnread(runId: string, commit: string): Promise<void> {
    const agentId = workflows.core.byId(runId)?.agent;
    if (agentId) await deps.attachCommits(agentId);
    const run = workflows.core.byId(runId);
    if (run && (latestRound(run).commits.at(-1)?.sha ?? "") !== commit) {
      throw new Refusal("The agent has committed more since. Look at that first.");
    }
  }

  return {
    "workflows:summary": (_, since, onlyChanges) =>
      summary(typeof since === "string" ? since : undefined, onlyChanges === true),

    "workflows:decide": (_, runId, state, o) => {
      if (state !== "approved" && state !== "changes" && state !== "released") {
        throw new Refusal("Choose approved, changes or released.");
      }
      call(runId, decidePlan(workflows, runId, state, planDecision(o)));
    },

    "workflows:start-step": (_, runId, step, note) => {
      call(runId, texts.stepStarted(workflows.decisions.startStep(runId, String(step)), textOf(note)));
    },
    "workflows:skip-step": (_, runId, step, note) => {
      skipped(runId, workflows.decisions.skipStep(runId, String(step)), textOf(note));
    },
    "workflows:ask-again": (_, runId, step) => {
      tell(runId, texts.stepAskedAgain(workflows.decisions.askAgain(runId, String(step))));
    },
    "workflows:skip-answer": (_, runId, approve, note) => {
      const { names, why, approved } = workflows.decisions.answerSkip(runId, !!approve);
      const words = textOf(note);
      call(runId, approved ? texts.stepsSkipped(names, why, nextOf(runId), words) : texts.stepsKept(names, words));
    },
    "workflows:close-step": (_, runId, step) => {
      const { name, next } = workflows.decisions.closeStep(runId, String(step));
      call(runId, texts.stepClosed(name, next));
    },
    "workflows:approve-step": async (_, runId, id, decision, note, commit) => {
      const verdict = decision === "changes" ? "changes" : "approved";
      if (verdict === "approved" && typeof commit === "string") await refuseUnread(runId, commit);
      const run = workflows.core.byId(runId);
      const step = stepOf(run?.workflow, String(id));
      const words = textOf(note).slice(0, NOTE_MAX).trim();
      workflows.decisions.approveStep(runId, String(id), verdict, { note: words });
      if (!run || !step) return;
      // An approved push is told as soon as the branch may go.
      if (verdict === "changes" || step.kind !== "pr") {
        call(runId, texts.stepReply(step.name, verdict, words, step.kind, nextOf(runId)));
      }
      if (verdict === "approved") deps.approved(run.agent);
    },
    "workflows:decline-step": (_, runId, id, note) => {
      const run = workflows.core.byId(runId);
      const step = stepOf(run?.workflow, String(id));
      if (!run || !step) throw new Refusal("No such step.");
      if (step.optional) skipped(runId, workflows.decisions.skipStep(runId, step.id), textOf(note));
      else
        tell(
          runId,
          texts.stepDeclined(workflows.decisions.declineStep(runId, step.id), textOf(note)) + hint(run.agent),
        );
    },
    "workflows:refused-answer": (_, runId, id, choice, note) => {
      if (!workflows.core.byId(runId)) throw new Refusal("No such run.");
      const words = textOf(note);
      if (choice === "skip") skipped(runId, workflows.decisions.skipRefused(runId, String(id)), words);
      else if (choice === "later") {
        tell(runId, texts.stepRefusedLater(workflows.decisions.deferRefused(runId, String(id)), words));
      } else if (choice === "stop") {
        endRun(runId, "The person stopped the run after refusing a step.", words);
      } else throw new Refusal("Choose skip, later or stop.");
    },

    "workflows:end-run": (_, runId, why) => endRun(runId, textOf(why)),
    "workflows:drop-run": (_, runId, note) => {
      const run = workflows.core.byId(runId);
      const title = workflows.tasks.drop(runId);
      if (run) deps.tell(run.agent, texts.runDropped(title, textOf(note)));
    },
    "workflows:stop-all": () => workflows.tasks.stopAll(),
  };
}

/** What the person wrote; blanks are nothing. */
const textOf = (value: unknown): string => (typeof value === "string" && value.trim() ? value : "");

/** What a window says with its decision on a plan. */
function planDecision(o: unknown): PlanDecision {
  const { note, answers, submittedAt } = isRecord(o) ? o : {};
  const given = (Array.isArray(answers) ? answers : []).filter(
    (each): each is PlanAnswer =>
      isRecord(each) && typeof each.question === "string" && typeof each.answer === "string",
  );
  return {
    note: trimmedText(note, NOTE_MAX),
    answers: given.map(({ question, answer }) => ({ question, answer })),
    ...(typeof submittedAt === "number" && { submittedAt }),
  };
}
