import { perRun } from "../../../shared/workflows/perRun";
import type { Run } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { type LandingPill, landingPill, type Track, trackOf } from "../../state/runs/track";
import { useCtxFor, useHold } from "../../state/workflows";

const trackFor = perRun(trackOf);

/** Where an agent's task stands, and what git holds back of it. */
export function useTrack(run: Run): { ctx: StepCtx; track?: Track; landing?: LandingPill } {
  const ctx = useCtxFor()(run);
  return { ctx, track: trackFor(run, ctx), landing: landingPill(useHold(run.agent)) };
}
