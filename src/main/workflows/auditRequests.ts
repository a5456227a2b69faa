// The person's word on the review of an agent's branch, as it stands now.
import type { Handlers } from "../../bridge/table";
import { Refusal } from "../../shared/refusal";
import { createLookup } from "../git/lookup";
import { branchHead } from "../git/repository";
import type { Audits } from "./audits";
import type { FollowUp } from "./followUp";
import type { Parts } from "./parts";
import type { PersonAnswers } from "./personAnswers";

interface AuditRequestsDeps extends Pick<Parts, "workflows" | "byId"> {
  answers: PersonAnswers;
  startAudit: FollowUp["startAudit"];
}

/**
 * Each handler looks up the branch head anew when it is called, so an answer is logged for the
 * commit that the branch stands on then.
 */
export function auditRequests({ workflows, answers, byId, startAudit }: AuditRequestsDeps): Handlers {
  const { worktreeOf } = createLookup(byId);

  async function headOf(id: string) {
    const agent = await worktreeOf(id);
    const head = await branchHead(agent.cwd, agent.branch);
    if (!head) throw new Refusal(`There is no branch called ${agent.branch}.`);
    return { agent, head };
  }

  // The lookup comes first, so a missing branch refuses before anything is answered. The logging
  // goes to answers.findings as a callback and is not run here.
  async function answer(id: string, log: (head: string) => void): Promise<void> {
    const { head } = await headOf(id);
    answers.findings(id, () => log(head));
  }

  /** Another review has other findings in the same places. */
  const answerFindings = (id: string, which: unknown, read: unknown, log: Audits["seen"]) =>
    answer(id, (head) => {
      // The positions count within one review's findings: had the branch moved from a1 to a2,
      // position 0 could mean another finding.
      if (read !== head) throw new Refusal("That audit is not the latest.");
      log(id, head, positions(which));
    });

  return {
    "finish:audit": async (_, id) => {
      const { agent, head } = await headOf(id);
      await startAudit(agent, head);
    },
    "finish:seen": (_, id, which, head) => answerFindings(id, which, head, workflows.audits.seen),
    "finish:add-to-plan": (_, id, which, head) => answerFindings(id, which, head, workflows.audits.addToPlan),
    "finish:aside": (_, id) => answer(id, (head) => workflows.audits.asideAudit(id, head)),
    "finish:undo-aside": (_, id) => answer(id, (head) => workflows.audits.undoAsideAudit(id, head)),
  };
}

/**
 * Keeps whole numbers from zero up: [0, 2, -1, 1.5, "1"] becomes [0, 2], and what is not a list
 * becomes []. There is no upper bound here; addToPlan passes over positions that have no finding.
 */
const positions = (which: unknown): number[] =>
  (Array.isArray(which) ? which : []).filter((at) => Number.isInteger(at) && at >= 0);
