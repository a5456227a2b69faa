// What the person answers and decides in the window about tasks. `personAnswers.ts` says what comes of each answer.
import type { Handlers } from "../../bridge/table";
import { isRecord, trimmedText } from "../../shared/clean";
import { COMMITTED_SINCE } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { alongWith } from "../../shared/workflows/along";
import type { PlanAnswer } from "../../shared/workflows/events";
import { NOTE_MAX, runDropped } from "../../shared/workflows/texts";
import { stepOf } from "./core";
import type { DecisionNotes } from "./decisionNotes";
import type { Parts } from "./parts";
import type { PersonAnswers } from "./personAnswers";
import type { PlanDecision } from "./plans";
import type { Summary } from "./summary";

interface RunRequestsDeps extends Pick<Parts, "workflows" | "tell" | "hint"> {
  answers: PersonAnswers;
  notes: DecisionNotes;
  summary: Summary;
  /** Attaches the agent's new commits to its tasks. */
  attachCommits(agentId: string): Promise<void>;
}

export function runRequests(deps: RunRequestsDeps): Handlers {
  const { workflows, answers, summary, hint, notes } = deps;
  const { byId, mine, ctx } = workflows.core;

  // The agent is looked up after the ending, so this counts on an ended run still being found by
  // its id. What `answers.end` returns is shown in that agent's chat.
  function end(runId: string, why: string, note?: string): void {
    const told = answers.end(runId, why, note);
    notes.show(byId(runId)!.agent, told);
  }

  /** An approval is good for all that was committed by then: it must not take along what the person hasn't seen. */
  async function refuseUnread(runId: string, step: string, read: string): Promise<void> {
    const agentId = byId(runId)?.agent;
    if (agentId) await deps.attachCommits(agentId);
    // Looked up anew: a run is a read-only record, so the commits that were just attached are only
    // in the one found now, not in the one from before the await.
    const run = byId(runId);
    const { kind } = stepOf(run?.workflow, step) ?? {};
    // `read` stands for what the window had shown. If the commits that would go along now give
    // another value, the approval is refused. An unknown run or step passes here and is left to
    // the call that follows.
    if (run && kind && alongWith(run, kind, mine(run.agent), ctx).read !== read) {
      throw new Refusal(COMMITTED_SINCE);
    }
  }

  return {
    "workflows:summary": (_, since, onlyChanges) =>
      summary(typeof since === "string" ? since : undefined, onlyChanges === true),

    "workflows:decide": (_, runId, state, o) => {
      if (state !== "approved" && state !== "changes" && state !== "released") {
        throw new Refusal("Choose approved, changes or released.");
      }
      notes.call(runId, () => answers.decidePlan(runId, state, planDecision(o)));
    },

    "workflows:start-step": (_, runId, step, note) => notes.call(runId, () => answers.run(runId, step, textOf(note))),
    "workflows:skip-step": (_, runId, step, note) =>
      notes.skip(runId, () => workflows.decisions.skipStep(runId, step), textOf(note)),
    "workflows:skip-answer": (_, runId, approve, note) =>
      notes.call(runId, () => answers.skipping(runId, !!approve, textOf(note))),
    "workflows:close-step": (_, runId, step) => notes.call(runId, () => answers.close(runId, step)),
    "workflows:approve-step": async (_, runId, id, decision, note, read) => {
      // Whatever isn't "changes" counts as an approval, so a missing decision gives "approved".
      const verdict = decision === "changes" ? "changes" : "approved";
      // Awaited before the verdict, so that a refusal leaves the step undecided. Sending a step
      // back approves no commits and needs no such look.
      if (verdict === "approved" && typeof read === "string") await refuseUnread(runId, String(id), read);
      const decide = () => answers.verdict(runId, String(id), verdict, textOf(note));
      // An approved push is told as soon as the branch may go.
      const isPush = stepOf(byId(runId)?.workflow, String(id))?.kind === "pr";
      // Only an approved "pr" step skips the notes and is decided on the spot; a push that is sent
      // back goes through them like any other step.
      if (verdict === "changes" || !isPush) notes.call(runId, decide);
      else decide();
    },
    "workflows:decline-step": (_, runId, id, note) => {
      // What declining means depends on the step: an optional one is skipped and the run goes past
      // it, any other is recorded as refused.
      const step = stepOf(byId(runId)?.workflow, id);
      if (!step) throw new Refusal("No such step.");
      if (step.optional) notes.skip(runId, () => workflows.decisions.skipStep(runId, step.id), textOf(note));
      else notes.tell(runId, () => answers.refuse(runId, step.id, textOf(note)));
    },
    "workflows:refused-answer": (_, runId, id, choice, note) => {
      // Checked before the choice is, because "stop" leads to `end`, which reads the agent off the
      // run without a check of its own.
      if (!byId(runId)) throw new Refusal("No such run.");
      const words = textOf(note);
      if (choice === "skip") notes.skip(runId, () => workflows.decisions.skipRefused(runId, String(id)), words);
      else if (choice === "later") notes.tell(runId, () => answers.later(runId, String(id), words));
      else if (choice === "stop") end(runId, "The person stopped the run after refusing a step.", words);
      else throw new Refusal("Choose skip, later or stop.");
    },
    "workflows:ask-again": (_, runId, step) => notes.tell(runId, () => answers.again(runId, step)),

    "workflows:end-run": (_, runId, why) => end(runId, textOf(why)),
    "workflows:drop-run": (_, runId, note) =>
      // Nothing tells of a run that is gone: the agent's mailbox has the note before the log says so.
      workflows.core.together(() => {
        // Read before the drop, since `byId` no longer finds the run after it. The title comes
        // back from `dropRun` for the same reason.
        const agent = byId(runId)?.agent ?? "";
        const title = workflows.tasks.dropRun(runId);
        deps.tell(agent, runDropped(title, textOf(note)) + hint(agent));
      }),
    "workflows:stop-all": () => workflows.tasks.stopAll(),
  };
}

/** What the person wrote; blanks are nothing. */
const textOf = (value: unknown): string => (typeof value === "string" && value.trim() ? value : "");

/** What a window says with its decision on a plan. */
function planDecision(o: unknown): PlanDecision {
  // Anything that isn't a record counts as an empty one: the decision then has no answers and no
  // `submittedAt`.
  const { note, answers, submittedAt } = isRecord(o) ? o : {};
  // A malformed answer is left out without a word and the others still count; an `answers` that is
  // no list gives none.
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
