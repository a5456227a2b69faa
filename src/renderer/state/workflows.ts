// The agents' tasks as the engine tells of them: the window's one copy, for every view that shows tasks.
import { useMemo } from "react";
import { create } from "zustand";
import type { HeldMerge } from "../../shared/workflows/landing";
import { perRun } from "../../shared/workflows/perRun";
import type { Run } from "../../shared/workflows/run";
import { type StepCtx, stepStates } from "../../shared/workflows/steps";
import { summaryAfter, type WorkflowSummary } from "../../shared/workflows/summary";
import { isAsked } from "../../shared/workflows/waits";
import { qm } from "../ui/qm";
import { follow } from "./follow";
import { grouped } from "./grouped";
import { useSetting } from "./preferences";

interface Known extends WorkflowSummary {
  /** The runs of each agent, oldest first; the same list as long as they are the same. */
  byAgent: ReadonlyMap<string, readonly Run[]>;
}

const nothing = (): Known => ({
  version: "",
  runs: [],
  open: 0,
  spend: {},
  unapproved: [],
  letOut: [],
  byAgent: new Map(),
});

/** The summary as it is now. A run that changed is another object; all others stay the same. */
export const useWorkflows = create<Known>(nothing);

/** The merges and pushes that git holds back, one an agent at most. */
const useLandingHolds = create<readonly HeldMerge[]>(() => []);

const NONE: readonly Run[] = [];

/** An agent's runs, oldest first. */
export const useRunsOf = (agentId: string): readonly Run[] =>
  useWorkflows(({ byAgent }) => byAgent.get(agentId) ?? NONE);

/** What each run cost: always the same record, whose entries change. */
export function useSpend(): Known["spend"] {
  useWorkflows(({ version }) => version);
  return useWorkflows.getState().spend;
}

type Judged = Pick<WorkflowSummary, "unapproved" | "letOut"> & { economy: boolean };

const ctxIn =
  ({ unapproved, letOut, economy }: Judged) =>
  ({ id }: Pick<Run, "id">): StepCtx => ({
    auditOn: !economy,
    approved: !unapproved.includes(id),
    letOut: letOut.includes(id),
  });

/** What a run's steps are judged by. */
export function useCtxFor(): (run: Pick<Run, "id">) => StepCtx {
  const unapproved = useWorkflows((known) => known.unapproved).join("\n");
  const letOut = useWorkflows((known) => known.letOut).join("\n");
  const economy = useSetting("workflows").dial === "economy";
  return useMemo(
    () => ctxIn({ unapproved: unapproved.split("\n"), letOut: letOut.split("\n"), economy }),
    [unapproved, letOut, economy],
  );
}

/** What git holds of an agent's, unless a card of its task asks for the same word. */
export function useHold(agentId: string): HeldMerge | undefined {
  const hold = useLandingHolds((holds) => holds.find((one) => one.agentId === agentId));
  const latest = useRunsOf(agentId).at(-1);
  const ctxFor = useCtxFor();
  return hold && isAsked(hold, latest, ctxFor) ? undefined : hold;
}

/** The steps of the run's latest round. */
export const statesOf = perRun((run, ctx) => stepStates(run, ctx));

async function askSummary(): Promise<void> {
  const held = useWorkflows.getState();
  let next: WorkflowSummary = held;
  do {
    const answer = await qm.workflows.summary(next.version || undefined, true);
    if (!answer || useWorkflows.getState() !== held) return;
    next = summaryAfter(next, answer);
  } while (next.more);
  useWorkflows.setState({ ...next, byAgent: grouped(next.runs, ({ agent }) => agent, held.byAgent) });
}

/** The tasks that are open at this moment, of all projects. */
export async function openRuns(): Promise<Run[]> {
  await askSummary();
  return useWorkflows.getState().runs.filter(({ status }) => status === "open");
}

async function askHolds(): Promise<void> {
  useLandingHolds.setState(await qm.landingHolds(), true);
}

/** Keeps both true; what it returns stops that and forgets them. */
export function followWorkflows(): () => void {
  const stops = [follow(askSummary, qm.onWorkflows), follow(askHolds, qm.onLanding)];
  return () => {
    for (const stop of stops) stop();
    useWorkflows.setState(nothing());
    useLandingHolds.setState([], true);
  };
}
