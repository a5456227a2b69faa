/*
 * Asks for the person's word on a step and sends it: approval, changes with a reason, a delay or a
 * skip. The draft's `asking` flag switches the card between two sets of buttons: the first
 * decides, the second finishes a note about what should change. "Send back" therefore takes two
 * presses, and the comment written before the first is carried into the note. The step's body, the
 * delay and the skip rule are also used by the card that starts steps.
 */
import { alongWith } from "../../../shared/workflows/along";
import { isSkippable, type RunStep } from "../../../shared/workflows/definition";
import type { Run } from "../../../shared/workflows/run";
import { NOTE_MAX } from "../../../shared/workflows/texts";
import { useCtxFor, useRunsOf } from "../../state/workflows";
import { LateMarkdown } from "../../text/markdown/LateMarkdown";
import { qm } from "../../ui/qm";
import { TaskNotices } from "../TaskNotices";
import { useDraft } from "./drafts";
import { type GateAnswer, GateCard, type GateProps, gistOf } from "./GateCard";
import { isTooLong, NoteField, toField } from "./NoteField";

export interface StepGateProps extends GateProps {
  run: Run;
  step: RunStep;
}

interface StepBodyProps extends Pick<StepGateProps, "run" | "step"> {
  sentence: string;
  /** What else the answer lets go. */
  along?: string;
}

/** What the card says of the step: the task, what the step is for, and what the answer does. */
export const StepBody = ({ run, step, sentence, along }: StepBodyProps) => (
  <>
    <p className="whole">{run.title}</p>
    <TaskNotices run={run} />
    {along && <p className="along">{along}</p>}
    {step.brief && <LateMarkdown text={step.brief} agentId={run.agent} />}
    <p className="known">{sentence}</p>
  </>
);

/**
 * Declines the step for now. The request is the same for optional and required steps; only the tip
 * tells the person what follows.
 */
export const notNow = (run: Run, step: RunStep, agentName: string, comment?: string): GateAnswer => ({
  words: "Not now",
  tip: step.optional
    ? "It is optional: the run goes on without it."
    : `Required: the workflow stops here and ${agentName} is told to wait.`,
  send: () => qm.workflows.declineStep(run.id, step.id, comment),
});

export const SKIP_TIP = "You can skip it: the run goes on without it.";
/**
 * Either mark is enough: the step is optional, or the shared rule allows skipping it.
 */
export const canSkip = (step: RunStep): boolean => !!step.optional || isSkippable(step);

/**
 * The order of the tests matters: a step judged by a person gets the first sentence even when its
 * kind is "pr" or "audit".
 */
function wordsFor({ kind, by, start }: RunStep, name: string, stands: Run["stands"]): string {
  // A notice above names it.
  const what = stands === "away" ? "that work" : "this branch";
  if (by === "person") {
    return `${name} has done its part and is waiting. Say how it went; it goes on after your answer.`;
  }
  // Has to come before the general "pr" case, which would otherwise speak of approving while the
  // button says Run.
  if (kind === "pr" && start === "run") {
    return `nothing is pushed until you press Run. Running it lets ${name} push ${what} and open the pull request.`;
  }
  if (kind === "pr") {
    return `nothing is pushed until you approve. Approving lets ${name} push ${what} and open the pull request.`;
  }
  if (kind === "audit") return `approve the audit to go on; ${name} is not told to push before that.`;
  return `this must be approved before ${name}'s work can land.`;
}

/** A step that waits for the person's word: their verdict, their approval, or the push. */
export function StepGate({ id, about, agentName, run, step }: StepGateProps) {
  const [{ asking, note }, change] = useDraft(id, about);
  const sentence = `${run.workflow?.name}: ${wordsFor(step, agentName, run.stands)}`;
  // Changes the words on the card only: Run sends the same approval as Approve does.
  const toRun = step.kind === "pr" && step.start === "run";
  const byPerson = step.by === "person";
  const tag = byPerson ? "Your verdict" : toRun ? "Your turn to run" : "Your approval";
  // A step's own wording counts only when a person judges it. If it is missing or empty, the
  // standard word is used.
  const yes = (byPerson && step.confirm) || (toRun ? "Run" : "Approve");
  const no = (byPerson && step.reject) || "Send back";
  const words = note.trim();
  // `said` is shown in the body and `read` is sent with an approval. Both come from the same call,
  // so the two belong to one rendering. The hooks among its arguments must run on each render, so
  // this can't move into a condition.
  const along = alongWith(run, step.kind, useRunsOf(run.agent), useCtxFor());

  return (
    <GateCard
      id={id}
      about={about}
      label={`Step from ${agentName}`}
      tag={tag}
      title={step.name}
      gist={gistOf(step.brief) || sentence}
      commentable
      note={
        asking && (
          <NoteField
            label="What should change?"
            rows={3}
            max={NOTE_MAX}
            value={note}
            onChange={(next) => change({ note: next })}
          />
        )
      }
      answers={(comment) =>
        asking
          ? [
              {
                words: no,
                off: !words || isTooLong(words, NOTE_MAX),
                // Sends the note alone. The comment needs no place of its own, as it was merged
                // into the note when the field was opened.
                send: () => qm.workflows.approveStep(run.id, step.id, "changes", words),
              },
              { words: "Cancel", turn: () => change({ asking: false }) },
            ]
          : [
              {
                words: yes,
                send: () => qm.workflows.approveStep(run.id, step.id, "approved", comment, along.read),
              },
              {
                words: no,
                // Sends nothing; it only opens the note field, where the same words then send the
                // note.
                turn(event) {
                  // What they wrote already is most likely why.
                  const why = comment?.includes(words) ? comment : note;
                  // Joins comment and note without saying anything twice. Comment "Too slow" and
                  // note "Add a test" give both, on two lines. With an empty note the comment
                  // stands alone, since any text includes the empty one. After Cancel and a second
                  // press the note already holds the comment, so it is not added again.
                  const whole = comment && !why.includes(comment) ? `${comment}\n${why}` : why;
                  // Setting `asking` swaps the comment field for the note field, and the keyboard
                  // goes to that one.
                  toField(event, () => change({ asking: true, note: whole }));
                },
              },
              step.kind === "pr" && notNow(run, step, agentName, comment),
              ["work", "approve", "pr"].includes(step.kind) &&
                canSkip(step) && {
                  words: "Skip",
                  tip: SKIP_TIP,
                  // Offered for three kinds of step only, and only if `canSkip` agrees; an audit
                  // waiting here has no skip button.
                  send: () => qm.workflows.skipStep(run.id, step.id, comment),
                },
            ]
      }
    >
      <StepBody run={run} step={step} sentence={sentence} along={along.said} />
    </GateCard>
  );
}
