// Reviews of agents' branches by a model.
import { planOf } from "../../shared/workflows/landing";
import type { Audits, Core } from "./engine";

export function createAudits({ deps }: Core): Audits {
  /** Since when a review is being asked for, by run and head. */
  const asking = new Map<string, number>();

  return {
    auditState(run, head, auditable) {
      const { workflow, audit } = run;
      if (workflow && !workflow.steps.some(({ kind }) => kind === "audit")) return { state: "off", reason: "workflow" };
      if (deps.dial() === "economy") return { state: "off", reason: "economy" };
      if (!auditable) return { state: "off", reason: "no-model" };
      if (!planOf(run)) return { state: "off", reason: "no-plan" };
      const since = asking.get(`${run.id} ${head}`);
      if (since !== undefined) return { state: "running", since };
      if (audit?.head !== head) return { state: "not-run" };
      if (audit.state === "failed") return { state: "failed", reason: audit.reason };
      const { head: _, ...result } = audit;
      return result;
    },
  };
}
