/*
 * Asks the person to start a step and sends the start, the delay or the skip they choose. The
 * step's kind decides nearly everything: an audit is addressed by the agent, a plan or work step
 * by run and step with a comment, and other kinds are run as a check. The shared card draws the
 * buttons, and `wordsFor` says what pressing Run will do.
 */
import type { RunStep } from "../../../shared/workflows/definition";
import { qm } from "../../ui/qm";
import { skipCheck } from "./CheckGate";
import { EditsFreely, useEditsFreely } from "./EditsFreely";
import { GateCard, gistOf } from "./GateCard";
import { canSkip, notNow, SKIP_TIP, StepBody, type StepGateProps } from "./StepGate";

/**
 * The sentences start in lower case where they can, because the workflow's name and a colon are
 * put before them.
 */
function wordsFor({ kind, run }: RunStep, name: string, editsFreely: boolean): string {
  switch (kind) {
    case "audit":
      return `a reviewer reads ${name}'s branch against the plan when you press Run audit. Nothing starts before that.`;
    case "plan":
    case "work":
      return `${name} is waiting. It starts this step when you press Run${editsFreely ? "." : ", and edits nothing before that."}`;
    default:
      // With a command the text quotes it in backticks; without one it says "the check" in its
      // place.
      return `the app runs ${run ? `\`${run}\` ` : "the check "}in ${name}'s worktree when you press Run. Nothing has run yet.`;
  }
}

/** A step that starts only when the person presses Run. */
export function RunGate({ id, about, agentName, run, step }: StepGateProps) {
  const isAudit = step.kind === "audit";
  // What is neither this nor an audit is treated as a check further down.
  const isAgents = step.kind === "plan" || step.kind === "work";
  const editsFreely = useEditsFreely(run.agent);
  const sentence = `${run.workflow?.name}: ${wordsFor(step, agentName, editsFreely)}`;

  // Only the agent's own steps pass the comment on, which is why only they offer a comment field.
  const begin = (comment: string | undefined) => {
    if (isAudit) return qm.finishAudit(run.agent);
    return isAgents ? qm.workflows.startStep(run.id, step.id, comment) : qm.workflows.runCheck(run.id, step.id);
  };
  // Reached for audits and work steps. A check gets its skip button from `skipCheck`, and a plan
  // step gets none.
  const skip = (comment: string | undefined) =>
    isAudit ? qm.finishAside(run.agent) : qm.workflows.skipStep(run.id, step.id, comment);

  // Answers that don't apply come out as false and are dropped by the card; Run stays first, so it
  // is the main button.
  return (
    <GateCard
      id={id}
      about={about}
      label={`Run ${step.name} for ${agentName}`}
      tag="Your turn to run"
      title={step.name}
      gist={gistOf(step.brief) || sentence}
      commentable={isAgents}
      answers={(comment) => [
        { words: isAudit ? "Run audit" : "Run", send: () => begin(comment) },
        notNow(run, step, agentName, comment),
        !isAudit && !isAgents && skipCheck(run, step),
        (isAudit || step.kind === "work") &&
          canSkip(step) && { words: "Skip", tip: SKIP_TIP, send: () => skip(comment) },
      ]}
    >
      <StepBody run={run} step={step} sentence={sentence} />
      {isAgents && editsFreely && <EditsFreely name={agentName} />}
    </GateCard>
  );
}
