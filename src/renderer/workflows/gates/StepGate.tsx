import { isSkippable, type RunStep } from "../../../shared/workflows/definition";
import { latestRound, type Run } from "../../../shared/workflows/run";
import { qm } from "../../ui/qm";
import { useDraft } from "./drafts";
import { GateCard, gistOf, Markdown } from "./GateCard";
import { NoteField, toField } from "./NoteField";
import { useAnswer } from "./useAnswer";

export interface StepCardProps {
  id: string;
  about: string;
  agentName: string;
  run: Run;
  step: RunStep;
}

/** What the card says of the step: the task, what the step is for, and what the answer does. */
export const StepBody = ({ run, step, sentence }: Pick<StepCardProps, "run" | "step"> & { sentence: string }) => (
  <>
    <p className="whole">{run.title}</p>
    {step.brief && <Markdown text={step.brief} agentId={run.agent} />}
    <p className="known">{sentence}</p>
  </>
);

export const notNowTip = ({ optional }: RunStep, agentName: string): string =>
  optional
    ? "It is optional: the run goes on without it."
    : `Required: the workflow stops here and ${agentName} is told to wait.`;

export const SKIP_TIP = "You can skip it: the run goes on without it.";
export const canSkip = (step: RunStep): boolean => !!step.optional || isSkippable(step);

function wordsFor({ kind, by, start }: RunStep, name: string): string {
  if (by === "person") {
    return `${name} has done its part and is waiting. Say how it went; it goes on after your answer.`;
  }
  if (kind === "pr" && start === "run") {
    return `nothing is pushed until you press Run. Running it lets ${name} push this branch and open the pull request.`;
  }
  if (kind === "pr") {
    return `nothing is pushed until you approve. Approving lets ${name} push this branch and open the pull request.`;
  }
  if (kind === "audit") return `approve the audit to go on; ${name} is not told to push before that.`;
  return `this must be approved before ${name}'s work can land.`;
}

/** A step that waits for the person's word: their verdict, their approval, or the push. */
export function StepGate({ id, about, agentName, run, step }: StepCardProps) {
  const [{ asking, note }, change] = useDraft(id, about);
  const { busy, error, send } = useAnswer(id);
  const sentence = `${run.workflow?.name}: ${wordsFor(step, agentName)}`;
  const toRun = step.kind === "pr" && step.start === "run";
  const byPerson = step.by === "person";
  const tag = byPerson ? "Your verdict" : toRun ? "Your turn to run" : "Your approval";
  const yes = (byPerson && step.confirm) || (toRun ? "Run" : "Approve");
  const no = (byPerson && step.reject) || "Send back";
  const words = note.trim();
  const newest = latestRound(run).commits.at(-1)?.sha ?? "";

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
          <NoteField label="What should change?" rows={3} value={note} onChange={(next) => change({ note: next })} />
        )
      }
      error={error}
      answers={(comment) =>
        asking ? (
          <>
            <button
              type="button"
              className="btn primary"
              disabled={busy || !words}
              onClick={() => send(() => qm.workflows.approveStep(run.id, step.id, "changes", words))}
            >
              {no}
            </button>
            <button type="button" className="btn" disabled={busy} onClick={() => change({ asking: false })}>
              Cancel
            </button>
          </>
        ) : (
          <>
            <button
              type="button"
              className="btn primary"
              disabled={busy}
              onClick={() => send(() => qm.workflows.approveStep(run.id, step.id, "approved", comment, newest))}
            >
              {yes}
            </button>
            <button
              type="button"
              className="btn"
              disabled={busy}
              onClick={(event) => {
                change({ asking: true });
                toField(event);
              }}
            >
              {no}
            </button>
            {step.kind === "pr" && (
              <button
                type="button"
                className="btn"
                title={notNowTip(step, agentName)}
                disabled={busy}
                onClick={() => send(() => qm.workflows.declineStep(run.id, step.id, comment))}
              >
                Not now
              </button>
            )}
            {["work", "approve", "pr"].includes(step.kind) && canSkip(step) && (
              <button
                type="button"
                className="btn"
                title={SKIP_TIP}
                disabled={busy}
                onClick={() => send(() => qm.workflows.skipStep(run.id, step.id, comment))}
              >
                Skip
              </button>
            )}
          </>
        )
      }
    >
      <StepBody run={run} step={step} sentence={sentence} />
    </GateCard>
  );
}
