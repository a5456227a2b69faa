import { landingOf, landingPill, trackOf } from "../../../shared/workflows/track";
import type { Here } from "../../chat/parts";
import { perRun, useCtxFor, useLandingHolds, useRunsOf } from "../../state/workflows";
import { useWorkflowsShown } from "../shown";
import { RunBar } from "./RunBar";

const trackFor = perRun(trackOf);

/** The agent's latest task, over its chat; nothing once the task is over. */
export function TaskBar({ agentId, agentName }: Here) {
  const run = useRunsOf(agentId).at(-1);
  const shown = useWorkflowsShown();
  const ctxFor = useCtxFor();
  const hold = useLandingHolds((holds) => holds.find((one) => one.agentId === agentId));
  if (!run || !shown) return null;
  const ctx = ctxFor(run);
  const track = trackFor(run, ctx);
  if (!track) return null;
  const landing = landingPill(hold, landingOf(run, ctx));
  return <RunBar key={run.id} run={run} ctx={ctx} track={track} agentName={agentName} landing={landing} />;
}
