import type { Run } from "./run";
import type { StepCtx } from "./steps";

/** Works a thing out once for each run as it is, not for every event or drawing. */
export function perRun<T>(work: (run: Run, ctx: StepCtx) => T): (run: Run, ctx: StepCtx) => T {
  const known = new WeakMap<Run, { ctx: StepCtx; is: T }>();
  return (run, ctx) => {
    const before = known.get(run);
    const isSame = (name: "auditOn" | "approved" | "letOut") => before?.ctx[name] === ctx[name];
    if (before && isSame("auditOn") && isSame("approved") && isSame("letOut")) return before.is;
    const is = work(run, ctx);
    known.set(run, { ctx, is });
    return is;
  };
}
