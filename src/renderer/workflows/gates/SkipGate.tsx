/*
 * Holds two cards about steps that may be left out. In the first the agent asks to skip some steps
 * and the person grants or refuses them together; in the second a step was already refused and the
 * person chooses how the task goes on. Both turn the stored ask into names and sentences, and each
 * button sends its choice with the comment, if there is one.
 */
import { type RefusedAsk, skipsEverything } from "../../../shared/workflows/questions";
import type { Run } from "../../../shared/workflows/run";
import { qm } from "../../ui/qm";
import { type GateAnswer, GateCard, type GateProps } from "./GateCard";

interface SkipGateProps extends GateProps {
  run: Run;
}

/**
 * Completes "Skip …" on the button for up to four steps. Larger numbers are missing here and get a
 * plain count: five steps read "Skip all 5".
 */
const COUNT: Record<number, string> = { 1: "it", 2: "both", 3: "all three", 4: "all four" };

/**
 * The names are shown in the order given, after an optional lead-in text.
 */
const Chips = ({ label, names, children }: { label: string; names: readonly string[]; children?: string }) => (
  <div className="step-chips" role="group" aria-label={label}>
    {children}
    {names.map((name, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two steps may have one name
      <span key={i} className="tag">
        {name}
      </span>
    ))}
  </div>
);

/** The agent asks to leave out steps, with one answer for all of them. */
export function SkipGate({ id, about, agentName, run }: SkipGateProps) {
  // Without an ask there is nothing to answer, so the card draws nothing.
  if (!run.skipAsk) return null;
  const { steps, why } = run.skipAsk;
  // A step that the workflow doesn't list is shown by its id, so the person still sees each step
  // that was asked for.
  const names = steps.map((step) => run.workflow?.steps.find((one) => one.id === step)?.name ?? step);
  const one = names.length === 1;
  // When this holds, the card offers to drop the whole run, or to keep it and skip the steps.
  // Neither button refuses the ask, unlike in the other case.
  const all = skipsEverything(run);
  // One yes or no covers the whole list; a single step can't be picked out of it.
  const answer = (words: string, yes: boolean, comment?: string): GateAnswer => ({
    words,
    send: () => qm.workflows.answerSkip(run.id, yes, comment),
  });
  return (
    <GateCard
      id={id}
      about={about}
      label={`Skip steps for ${agentName}`}
      tag={all ? "No workflow needed" : one ? "Skip this step?" : "Skip these steps?"}
      title={all ? run.title : names.join(", ")}
      gist={why}
      commentable
      answers={(comment) =>
        all
          ? [
              { words: "Drop this run", send: () => qm.workflows.dropRun(run.id, comment) },
              answer("Keep it and skip the steps", true, comment),
            ]
          : [
              answer(`Skip ${COUNT[names.length] ?? `all ${names.length}`}`, true, comment),
              answer(one ? "Keep it" : "Keep them", false, comment),
            ]
      }
    >
      <p className="whole">{run.title}</p>
      <p>
        {all
          ? `${agentName} says nothing here needs building, testing or shipping.`
          : `${agentName} wants to skip ${one ? "a step" : `${names.length} steps`} of this task.`}
      </p>
      <Chips label="Steps to skip" names={names} />
      <p>
        <b>Why:</b> {why}
      </p>
    </GateCard>
  );
}

/** The person refused a step and says how the task goes on. */
export function RefusedGate({ id, about, agentName, run, ask }: SkipGateProps & { ask: RefusedAsk }) {
  const { name, rest, skippable } = ask;
  // The choice word is what gets sent; the label is only for the person. The ask's id says which
  // refused step is meant.
  const answer = (words: string, choice: "skip" | "later" | "stop", comment?: string): GateAnswer => ({
    words,
    send: () => qm.workflows.refusedAnswer(run.id, ask.id, choice, comment),
  });
  // If the step can't be skipped, that answer is filtered out and "Ask again later" moves up to be
  // the main button.
  return (
    <GateCard
      id={id}
      about={about}
      label={`${name} was refused for ${agentName}`}
      tag={`${name} refused`}
      title="What happens next?"
      gist={`You refused ${name}.${rest.length ? ` Still to go: ${rest.join(", ")}.` : ""}`}
      commentable
      answers={(comment) => [
        skippable && answer("Skip it and continue", "skip", comment),
        answer("Ask again later", "later", comment),
        answer("Stop here", "stop", comment),
      ]}
    >
      <p className="whole">{run.title}</p>
      <p>
        You refused <b>{name}</b>. Nothing after it has started.
      </p>
      {rest.length > 0 && (
        <Chips label="Steps still to go" names={rest}>
          Still to go:
        </Chips>
      )}
    </GateCard>
  );
}
