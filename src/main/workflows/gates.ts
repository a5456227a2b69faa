// What an agent may not do yet: edit files, and commit them.

import { lstatSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { TOOL } from "../../shared/mcp/office";
import { PLAN_DIR, PLAN_FILE } from "../../shared/workflows/plan";
import { latestRound } from "../../shared/workflows/run";
import { stepOn } from "../../shared/workflows/steps";
import { isInside, realFolder } from "../base/folders";
import type { Core } from "./core";
import type { Tasks } from "./tasks";

/** A block is a sentence that says why the agent has to wait, or null. */
export function createGates({ deps, openRun, holds, states }: Core, { planRequired }: Pick<Tasks, "planRequired">) {
  /** The run that can hold the agent; what the app began from a commit holds nothing. */
  function binding(agentId: string) {
    const run = openRun(agentId);
    return run?.auto ? undefined : run;
  }

  /** The plan lies in the agent's own folder, wherever it works just now. */
  function isPlanFile(agentId: string, folder: string, file: string): boolean {
    const cwd = deps.cwd(agentId);
    if (!cwd) return false;
    const path = resolve(cwd, folder, file);
    return [cwd, realFolder(cwd)].some((own) => isInside(join(own, PLAN_DIR), path));
  }

  /** `folder` is where the file's path starts when it is a relative one. */
  function editBlock(agentId: string, file: string, folder: string): string | null {
    const run = binding(agentId);
    if (!run) return null;
    const waits = states(run).find(({ toRun, kind }) => toRun && (kind === "plan" || kind === "work"));
    if (waits) {
      return `Not yet: the person has not pressed Run on "${waits.name}". Wait until you are told to start it.`;
    }
    if (!planRequired(run)) return null;
    const { plan, n } = latestRound(run);
    if (plan?.state === "approved" || plan?.state === "released") return null;
    if (!plan && (n > 1 || deps.dial() === "economy")) return null;
    if (isPlanFile(agentId, folder, file)) return null;
    if (!plan) {
      const how = `Write it to ${PLAN_FILE} with the read-back block and call ${TOOL.plan_submit}.`;
      return `Not yet: this office wants your plan approved first. ${how}`;
    }
    return plan.state === "submitted"
      ? "Not yet: your plan is waiting for the person to approve it."
      : `Not yet: the person asked for changes to your plan. Revise it and call ${TOOL.plan_submit} again.`;
  }

  return {
    editBlock,
    /** It is the plan that the agent was told to write, and no link that leads elsewhere. */
    isOwnPlan(agentId: string, file: string, folder: string) {
      const cwd = deps.cwd(agentId);
      if (!cwd || !holds(openRun(agentId))) return false;
      const path = resolve(cwd, folder, file);
      const isLink = (at: string) => lstatSync(at, { throwIfNoEntry: false })?.isSymbolicLink();
      return [cwd, realFolder(cwd)].some((own) => join(own, PLAN_FILE) === path) && ![path, dirname(path)].some(isLink);
    },
    /** With no files it answers for any work. */
    commitBlock(agentId: string, folder: string, files: readonly string[]) {
      const work = files.filter((file) => !isPlanFile(agentId, folder, file));
      if (files.length > 0 && work.length === 0) return null;
      const reason = editBlock(agentId, work[0] ?? "commit", folder);
      const run = binding(agentId);
      if (reason || !run) return reason;
      const step = run.workflow?.steps.find(
        ({ kind, id, name }) => kind === "work" && (id === "commit" || /^commit\b/i.test(name)),
      );
      const views = states(run);
      const state = views.find(({ id }) => id === step?.id)?.state;
      const now = stepOn(views);
      if (!step || (state !== "pending" && state !== "waiting") || !now || now.id === step.id) return null;
      return `Not yet: commits wait for "${step.name}"; the task is on "${now.name}". Do only that step's work.`;
    },
  };
}
