// Reviews of agents' branches by a model, and what the person says to their findings.
import { reasonOf } from "../../shared/failure";
import { Refusal } from "../../shared/refusal";
import type { AuditFinding, ModelCost } from "../../shared/workflows/events";
import { type AuditState, planOf } from "../../shared/workflows/landing";
import { auditStepId, readyForAudit } from "../../shared/workflows/questions";
import { latestRound, type Run } from "../../shared/workflows/run";
import { costOf } from "../providers/askedModels";
import type { Core } from "./core";
import { type AuditQuestion, auditPrompt, parseAudit } from "./model/askAudit";

/** `head` is always that of the agent's branch, and the run the one that it belongs to. */
export type Audits = ReturnType<typeof createAudits>;

type Outcome =
  | { state: "failed"; reason: string }
  | ({ state: "done"; findings: AuditFinding[] } & Omit<AuditQuestion, "prompt"> & ModelCost);

export function createAudits({ deps, append, logStep, timeIn, ownerOf, ctx }: Core) {
  /** The reviews that are being asked for, by run and head. */
  const asking = new Map<string, { since: number; answer: Promise<void> }>();
  const keyOf = ({ id }: Run, head: string) => `${id} ${head}`;

  async function review(agentId: string, run: Run, diff: string): Promise<Outcome> {
    const focus = run.workflow?.steps.find(({ kind }) => kind === "audit")?.brief;
    const additions = run.additions.map(({ text }) => text);
    const { prompt, ...shown } = auditPrompt(planOf(run)!, diff, { additions, focus });
    try {
      const reply = await deps.ask(agentId, prompt);
      const findings = parseAudit(reply.text);
      if (!findings) return { state: "failed", reason: "The reply was not a list of findings." };
      return { state: "done", findings, ...shown, ...costOf(reply) };
    } catch (error) {
      return { state: "failed", reason: reasonOf(error) };
    }
  }

  async function audit(agentId: string, run: Run, head: string, diff: string): Promise<void> {
    const outcome = await review(agentId, run, diff);
    append({ k: "audit", t: timeIn(run.id), run: run.id, head, ...outcome });
  }

  function owner(agentId: string, head: string): Run {
    const run = ownerOf(agentId, head);
    if (!run) throw new Refusal("No such run.");
    return run;
  }

  /** Says that the review doesn't count in the run's latest round, or does so again. */
  function setAside(agentId: string, head: string, state: "skipped" | "rerun"): void {
    const run = owner(agentId, head);
    const step = auditStepId(run);
    if (!step) throw new Refusal("This run has no review to set aside.");
    logStep(run, step, state);
  }

  const logSeen = (run: Run, head: string, which: readonly number[]) =>
    append({ k: "seen", t: deps.now(), run: run.id, head, which: [...which] });

  return {
    /** Where the review of that head stands; `auditable` says that a model is there to ask. */
    auditState(run: Run, head: string, auditable: boolean): AuditState {
      if (!auditStepId(run)) return { state: "off", reason: "workflow" };
      if (deps.dial() === "economy") return { state: "off", reason: "economy" };
      if (!auditable) return { state: "off", reason: "no-model" };
      if (!planOf(run)) return { state: "off", reason: "no-plan" };
      const asked = asking.get(keyOf(run, head));
      if (asked) return { state: "running", since: asked.since };
      if (run.audit?.head !== head) return { state: "not-run" };
      if (run.audit.state === "failed") return { state: "failed", reason: run.audit.reason };
      return run.audit;
    },

    /** The app has that head reviewed by itself: once in each round, when all before the review is done. */
    auditDue(agentId: string, head: string) {
      const run = ownerOf(agentId, head);
      if (!run?.workflow || run.status === "stopped") return false;
      if (run.workflow.steps.some(({ kind, start }) => kind === "audit" && start === "run")) return false;
      const isReviewed = !!run.audit && run.audit.t >= latestRound(run).startedAt;
      return !isReviewed && readyForAudit(run, ctx(run));
    },

    /** Has a model read the diff; settles when its findings, or why there are none, are logged. */
    async runAudit(agentId: string, head: string, diff: string) {
      const run = ownerOf(agentId, head);
      if (!run || !planOf(run) || !auditStepId(run) || deps.dial() === "economy") return;
      if (run.audit?.state === "done" && run.audit.head === head) return;
      const key = keyOf(run, head);
      const answer = asking.get(key)?.answer ?? audit(agentId, run, head, diff).finally(() => asking.delete(key));
      if (!asking.has(key)) asking.set(key, { since: deps.now(), answer });
      await answer;
    },

    /** The person has seen these findings. */
    seen: (agentId: string, head: string, which: readonly number[]) => logSeen(owner(agentId, head), head, which),

    /** They take what these findings call out of scope into the plan. */
    addToPlan(agentId: string, head: string, which: readonly number[]) {
      const run = owner(agentId, head);
      const { audit } = run;
      if (audit?.state !== "done" || audit.head !== head) throw new Refusal("That audit is not the latest.");
      const picked = [...new Set(which)].flatMap((at) => audit.findings[at] ?? []);
      if (picked.some(({ kind }) => kind !== "out-of-scope")) {
        throw new Refusal("Only out-of-scope work can be added to the plan.");
      }
      for (const { text } of picked) append({ k: "scope", t: deps.now(), run: run.id, text });
      logSeen(run, head, which);
    },

    /** They don't go by the review, or do so again. */
    asideAudit: (agentId: string, head: string) => setAside(agentId, head, "skipped"),
    undoAsideAudit: (agentId: string, head: string) => setAside(agentId, head, "rerun"),
  };
}
