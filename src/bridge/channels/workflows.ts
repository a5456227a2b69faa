import type { AgentRecord } from "../../shared/agents";
import type { MovePlan, MoveResult, UndoResult } from "../../shared/move";
import type { CheckApproval } from "../../shared/workflows/commands";
import type { Scope, WorkflowDef } from "../../shared/workflows/definition";
import type { DraftView, HistoryEntry, SaveWay, UnsavedDraft } from "../../shared/workflows/drafts";
import type { OtherWorkspace, WorkflowEntry } from "../../shared/workflows/entries";
import type { PlanAnswer } from "../../shared/workflows/events";
import type { BranchCheck, FinishOptions, FinishStatus, HeldMerge } from "../../shared/workflows/landing";
import type { WorkflowChanges, WorkflowSummary } from "../../shared/workflows/summary";
import { ask, texts, type } from "../kinds";

/** Where a workflow is written: for one project, or for all. */
type Place = "project" | "global";

/** `submittedAt` names the plan that the person read. */
type PlanWord = { note?: string; answers?: PlanAnswer[]; submittedAt?: number };

// Workflow runs and landing. The `head` of a held landing is the commit that the person read about.
export const workflows = {
  // What views ask for again and again.
  "finish:check": ask("finishCheck", texts<(id: string) => BranchCheck>),
  "finish:status": ask("finishStatus", type<(id: string, o?: { readOnly?: boolean }) => FinishStatus>),
  "finish:move-plan": ask("finishMovePlan", texts<(id: string) => MovePlan>),
  // `head` is the branch's as the person saw it.
  "finish:move": ask("finishMove", type<(id: string, pick: string[], head: string) => MoveResult>, "code"),
  "finish:move-undo": ask("finishMoveUndo", texts<(id: string, backup: string, head: string) => UndoResult>, "code"),
  "finish:run": ask("finishRun", type<(id: string, o?: FinishOptions) => { base: string; removed: boolean }>, "code"),
  "finish:audit": ask("finishAudit", texts<(id: string) => void>),
  // Findings by their place in the review of that `head`.
  "finish:seen": ask("finishSeen", type<(id: string, which: number[], head: string) => void>),
  "finish:add-to-plan": ask("finishAddToPlan", type<(id: string, which: number[], head: string) => void>),
  "finish:aside": ask("finishAside", texts<(id: string) => void>),
  "finish:undo-aside": ask("finishUndoAside", texts<(id: string) => void>),
  "landing:holds": ask("landingHolds", type<() => HeldMerge[]>),
  "landing:allow": ask("landingAllow", texts<(agentId: string, head?: string) => void>),
  "landing:decline": ask("landingDecline", texts<(agentId: string) => void>),
  "landing:reopen": ask("landingReopen", texts<(agentId: string) => void>),
  "workflows:stale": ask("workflows.stale", texts<(project?: string) => { id: string; name: string }[]>),
  "workflows:summary": ask(
    "workflows.summary",
    type<(since?: string, onlyChanges?: boolean) => WorkflowSummary | WorkflowChanges | null>,
  ),
  "workflows:stop-all": ask("workflows.stopAll", type<() => void>),
  "workflows:decide": ask(
    "workflows.decide",
    type<(runId: string, state: "approved" | "changes" | "released", o?: PlanWord) => void>,
  ),
  "workflows:check-approval": ask("workflows.checkApproval", texts<(runId: string) => CheckApproval>),
  // `hash` names the version of the workflow whose commands the person read.
  "workflows:check-approve": ask("workflows.approveChecks", texts<(runId: string, hash?: string) => void>),
  "workflows:check-decline": ask("workflows.declineChecks", texts<(runId: string) => void>),
  "workflows:check-rerun": ask("workflows.rerunCheck", texts<(runId: string, step: string) => void>),
  "workflows:check-run": ask("workflows.runCheck", texts<(runId: string, step: string) => void>),
  "workflows:check-skip": ask("workflows.skipCheck", texts<(runId: string, step: string) => void>),
  // `read` names what the person read about, as `alongWith` gives it.
  "workflows:approve-step": ask(
    "workflows.approveStep",
    type<(runId: string, step: string, decision: "approved" | "changes", note?: string, read?: string) => void>,
  ),
  "workflows:skip-step": ask("workflows.skipStep", texts<(runId: string, step: string, note?: string) => void>),
  "workflows:start-step": ask("workflows.startStep", texts<(runId: string, step: string, note?: string) => void>),
  "workflows:decline-step": ask("workflows.declineStep", texts<(runId: string, step: string, note?: string) => void>),
  "workflows:skip-answer": ask("workflows.answerSkip", type<(runId: string, approve: boolean, note?: string) => void>),
  "workflows:ask-again": ask("workflows.askAgain", texts<(runId: string, step: string) => void>),
  "workflows:drop-run": ask("workflows.dropRun", texts<(runId: string, note?: string) => void>),
  "workflows:refused-answer": ask(
    "workflows.refusedAnswer",
    type<(runId: string, step: string, choice: "skip" | "later" | "stop", note?: string) => void>,
  ),
  "workflows:end-run": ask("workflows.endRun", texts<(runId: string, why?: string) => void>),
  "workflows:close-step": ask("workflows.closeStep", texts<(runId: string, step: string) => void>),
  "workflows:nudge-push": ask("workflows.nudgePush", texts<(runId: string) => void>),
  "workflows:definitions": ask("workflows.definitions", texts<(project?: string) => WorkflowEntry[]>),
  "workflows:duplicate": ask(
    "workflows.duplicate",
    type<(project: string | undefined, id: string, to: Place) => WorkflowEntry>,
    "workflows",
  ),
  "workflows:others": ask("workflows.others", texts<(project?: string) => OtherWorkspace[]>),
  "workflows:import": ask(
    "workflows.import",
    type<(source: string, id: string, project: string | undefined, to: Place) => WorkflowEntry>,
    "workflows",
  ),
  "workflows:rename": ask(
    "workflows.rename",
    type<(project: string | undefined, id: string, scope: Scope, name: string) => WorkflowEntry>,
    "workflows",
  ),
  "workflows:remove": ask(
    "workflows.remove",
    type<(project: string | undefined, id: string, scope: Place) => void>,
    "workflows",
  ),
  // Finds or hires the project's builder, with the first words for it and the saved workflow to change. What it answers
  // for a draft with unsaved changes asks the person; `drop` names the draft that they agreed to lose.
  "workflows:builder": ask(
    "workflows.builder",
    type<(project: string, first?: string, editing?: string, drop?: number) => AgentRecord | UnsavedDraft>,
  ),
  "workflows:history": ask("workflows.history", texts<(project: string | undefined, id: string) => HistoryEntry[]>),
  "workflows:proposal": ask(
    "workflows.proposal",
    texts<(agent: string, project: string | undefined) => DraftView | null>,
  ),
  // `at` is that of the draft which the person saw: one that the builder handed in since is neither saved nor changed.
  "workflows:propose-save": ask(
    "workflows.saveProposal",
    type<(agent: string, project: string | undefined, how: SaveWay, at?: number) => WorkflowEntry>,
  ),
  "workflows:propose-edit": ask(
    "workflows.editProposal",
    type<(agent: string, project: string | undefined, workflow: WorkflowDef, at?: number) => DraftView>,
  ),
  "workflows:propose-undo": ask(
    "workflows.undoProposalEdits",
    texts<(agent: string, project: string | undefined) => DraftView>,
  ),
  "workflows:propose-discard": ask("workflows.discardProposal", texts<(agent: string) => void>),
};
