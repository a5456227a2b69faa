import type { Run } from "./run";
import type { StepCtx } from "./steps";

/** Works a thing out once for each run as it is, not for every event or drawing. */
export function perRun<T>(work: (run: Run, ctx: StepCtx) => T): (run: Run, ctx: StepCtx) => T {
  const known = new WeakMap<Run, { ctx: StepCtx; is: T }>();
  return (run, ctx) => {
    const before = known.get(run);
    if (before?.ctx.auditOn === ctx.auditOn && before.ctx.approved === ctx.approved) return before.is;
    const is = work(run, ctx);
    known.set(run, { ctx, is });
    return is;
  };
}
