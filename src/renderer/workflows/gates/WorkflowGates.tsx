// The cards that ask what an agent's tasks wait for. None hides itself: it goes when its task no longer asks.
import { Fragment, useEffect } from "react";
import { perRun } from "../../../shared/workflows/perRun";
import { pendingPlans, refusedAsk, toRunSteps } from "../../../shared/workflows/questions";
import { latestRound, type Run } from "../../../shared/workflows/run";
import { entriesFor, type StepCtx } from "../../../shared/workflows/steps";
import { checkPanels, type TaskAskKind, waitingSteps } from "../../../shared/workflows/waits";
import { goOnInBox } from "../../chat/agentChats";
import type { Here } from "../../chat/parts";
import { keepToo } from "../../chat/unsent";
import { useReadFirst } from "../../prompts/useReadFirst";
import { useCtxFor, useRunsOf } from "../../state/workflows";
import { CheckGate } from "./CheckGate";
import { wordsLeftOn, wordsOn } from "./drafts";
import type { GateProps } from "./GateCard";
import { PlanGate } from "./PlanGate";
import { RunGate } from "./RunGate";
import { RefusedGate, SkipGate } from "./SkipGate";
import { StepGate } from "./StepGate";
import "./gates.css";

/** What one task asks, a card of each kind at most. */
function asksIn(run: Run, ctx: StepCtx) {
  const ctxFor = () => ctx;
  return {
    plan: pendingPlans([run])[0],
    check: checkPanels([run], ctxFor)[0],
    skip: run.skipAsk && run.status !== "stopped" ? run : undefined,
    refused: refusedAsk(run, ctx),
    run: toRunSteps([run], ctxFor)[0]?.step,
    approve: waitingSteps([run], ctx)[0]?.step,
  } satisfies Record<TaskAskKind, unknown>;
}

const asksOf = perRun(asksIn);
type Asks = ReturnType<typeof asksIn>;

/** By these the cards are known, shown or not. */
const idsOf = ({ id }: Run, { plan, check, skip, refused, run, approve }: Asks) => ({
  plan: plan && `plan-${id}`,
  check: check && `check-${id}-${check.step.id}-${check.kind}`,
  skip: skip && `skip-${id}`,
  refused: refused && `refused-${id}-${refused.id}`,
  run: run && `run-${id}-${run.id}`,
  approve: approve && `step-${id}-${approve.id}`,
});

const askedBefore = new Map<string, readonly string[]>();

/** What stands on the cards ends with the page, whose message boxes outlive it. */
export const keepWords = (): (() => void) =>
  keepToo((agentId) => (askedBefore.get(agentId) ?? []).map(wordsOn).filter(Boolean).join("\n"));

/** What was written on cards that went goes on in the message box. */
function useWordsLeft(agentId: string, asked: readonly string[]) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is another list each time
  useEffect(() => {
    const gone = (askedBefore.get(agentId) ?? []).filter((card) => !asked.includes(card));
    askedBefore.set(agentId, asked);
    goOnInBox(agentId, gone.map(wordsLeftOn).filter(Boolean).join("\n"));
  }, [agentId, asked.join("\n")]);
}

/** So often was the step heard of: the same card asks anew when that grows. */
const turnOf = (run: Run, step: string) => `${run.rounds.length} ${entriesFor(latestRound(run), step).length}`;

export function WorkflowGates({ agentId, agentName }: Here) {
  const runs = useRunsOf(agentId);
  const ctxFor = useCtxFor();
  const all = runs.map((run) => {
    const asks = asksOf(run, ctxFor(run));
    return { run, asks, ids: idsOf(run, asks) };
  });
  /** The oldest task's question of that kind. */
  const first = <Kind extends keyof Asks>(kind: Kind) => {
    const found = all.find(({ asks }) => asks[kind]);
    return found && { run: found.run, ask: found.asks[kind] as NonNullable<Asks[Kind]>, id: found.ids[kind]! };
  };
  useWordsLeft(
    agentId,
    all.flatMap(({ ids }) => Object.values(ids).filter((id) => id !== undefined)),
  );

  const plan = first("plan");
  const check = first("check");
  const skip = first("skip");
  const refused = skip ? undefined : first("refused");
  const toRun = skip ? undefined : first("run");
  const approve = skip ? undefined : first("approve");

  const asked = {
    plan: plan && {
      id: plan.id,
      about: String(plan.ask.round.plan?.submittedAt),
      card: (props: GateProps) => <PlanGate {...props} {...plan.ask} />,
    },
    check: check && {
      id: check.id,
      about: turnOf(check.run, check.ask.step.id),
      card: (props: GateProps) => <CheckGate {...props} panel={check.ask} />,
    },
    skip: skip && {
      id: skip.id,
      about: String(skip.ask.skipAsk?.t),
      card: (props: GateProps) => <SkipGate {...props} run={skip.run} />,
    },
    refused: refused && {
      id: refused.id,
      about: turnOf(refused.run, refused.ask.id),
      card: (props: GateProps) => <RefusedGate {...props} run={refused.run} ask={refused.ask} />,
    },
    run: toRun && {
      id: toRun.id,
      about: turnOf(toRun.run, toRun.ask.id),
      card: (props: GateProps) => <RunGate {...props} run={toRun.run} step={toRun.ask} />,
    },
    approve: approve && {
      id: approve.id,
      about: turnOf(approve.run, approve.ask.id),
      card: (props: GateProps) => <StepGate {...props} run={approve.run} step={approve.ask} />,
    },
  } satisfies Record<TaskAskKind, unknown>;
  const cards = Object.values(asked).filter((card) => card !== undefined);

  // One that comes or goes moves the others under the hand.
  const readFirst = useReadFirst(cards.map(({ id, about }) => `${id} ${about}`).join("\n"));
  if (cards.length === 0) return null;
  return (
    <div className="stack gates" {...readFirst}>
      {cards.map(({ id, about, card }) => (
        <Fragment key={id}>{card({ id, about, agentName })}</Fragment>
      ))}
    </div>
  );
}
