// The office's tools with which an agent takes its task through a workflow.

import { z } from "zod";
import { TOOL } from "../../shared/mcp/office";
import { PLAN_FILE } from "../../shared/workflows/plan";
import { nextStepLine } from "../../shared/workflows/texts";
import { atHand, given, type OfficeTools, text } from "../office/tool";
import type { ForAgents } from "./forAgents";
import type { StepReports } from "./reports";

interface WorkflowToolsDeps extends Pick<StepReports, "reopenStep" | "askSkip">, ForAgents {
  /** What an agent does to have its plan approved. */
  planInstruction(): string;
  hint(agentId: string): string;
}

const STEP = "The step id from the workflow you were given";
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join("");

/** In the order in which a task needs them. */
export const workflowTools = (deps: WorkflowToolsDeps): OfficeTools<"workflows"> => ({
  task_begin: atHand({
    asks: false,
    description:
      "Say that you are starting a task that changes code or takes several steps, so the office can record it. Do not call it for a question, a typo, a tiny edit, or a read-only check or lookup that changes no files. While a task is open, call it for more work added to it. Pass follow_up only when the request is more work on the task you just finished (a missed case, a change to its review); a different piece of work is a new task.",
    input: z.object({
      title: given(120, "The task in a few words"),
      follow_up: z.boolean().optional().describe("true when this continues the task you last finished"),
      workflow: text(
        40,
        "The id of a workflow listed in your instructions, if one fits this task better than the default",
      ).optional(),
    }),
    run(callerId, { title, follow_up = false, workflow }) {
      const { none, added, planFirst, brief } = deps.begin(callerId, title, follow_up, workflow);
      if (none) return brief ?? "No workflow applies in this project.";
      const begun = `${added ? "Added to the task in progress" : "Task begun"}: ${title}`;
      return [begun, brief, planFirst && deps.planInstruction()].filter(Boolean).join("\n\n");
    },
  }),
  plan_submit: atHand({
    asks: false,
    description: `Hand in your plan for the person to approve before you change anything. The file must start with the read-back block ${TOOL.task_begin} described.`,
    input: z.object({ path: text(300, `The plan file in your worktree; defaults to ${PLAN_FILE}`).optional() }),
    async run(callerId, { path = PLAN_FILE }) {
      const { questions, hint } = await deps.submitPlan(callerId, path || PLAN_FILE);
      const open = `${questions} open question${questions === 1 ? "" : "s"}`;
      return joined(
        "Plan handed in; it is waiting for the person",
        questions > 0 && ` (${open} for them to answer)`,
        ". Do not edit yet: their answer arrives as your next message.",
        hint,
      );
    },
  }),
  step_done: atHand({
    asks: false,
    description:
      "Say that a step of your task's workflow that you do is finished, in order. Call it only after the work of the step has finished and you have seen its result, never in the same batch as the commands that do that work: the person is asked about the next step as soon as you report. With no step it reports the next one you have not reported. Pass skipped, with why, for an optional step that clearly does not apply to this task: never skip a design step for work the person will see.",
    input: z.object({
      step: text(40, STEP).optional(),
      skipped: z.boolean().optional().describe("true to skip an optional step that does not apply"),
      why: text(200, "Why it does not apply, in a few words; required to skip").optional(),
      item: z
        .int()
        .min(2)
        .max(50)
        .optional()
        .describe(
          "The number of the work added to the task that this step is for (item 2 is the first added); leave it out for the main task",
        ),
    }),
    async run(callerId, { step, ...how }) {
      await deps.caughtUp(callerId);
      const { done, skipped, next, waiting, checking, hint } = deps.stepDone(callerId, step, how);
      if (skipped) return joined(`Step "${done}" skipped`, how.why && `: ${how.why}`, ".", nextStepLine(next));
      return joined(
        `Step "${done}" reported done.`,
        waiting && ` "${waiting}" now waits for the person to approve it; their answer arrives as your next message.`,
        checking && " The app is running the checks that follow; if one fails you get its output as your next message.",
        nextStepLine(next),
        (waiting || next?.start) && hint,
      );
    },
  }),
  step_reopen: atHand({
    asks: false,
    description:
      "Put a step of your workflow back to open. Use it for a step you already reported when new work touches it (more code after Unit tests, say), and for a step the person refused once you judge it is the right time to ask them again. A refused step then asks for their Run again; a reported one must be reported again before you finish. Reopen only what the new work needs.",
    input: z.object({ step: text(40, STEP), why: text(200, "Why, in a few words; the person is told") }),
    run: (callerId, { step, why }) => `Step "${deps.reopenStep(callerId, step, why)}" is open again.`,
  }),
  skip_steps: atHand({
    asks: false,
    description:
      "Ask the person to skip steps that are not optional, in one question with your reason: for a task whose work changed nothing there is no commit, push or pull request to make, so ask to skip all three together, never one by one. Nothing is skipped until the person approves; their answer arrives as your next message. Not for the plan.",
    input: z.object({
      steps: z
        .array(z.string().max(40))
        .min(1)
        .max(12)
        .describe("The ids of the steps to skip, from the workflow you were given"),
      why: text(300, "Why they are not needed, in a sentence; the person reads it"),
    }),
    run(callerId, { steps, why }) {
      const asked = `Asked the person to skip ${deps.askSkip(callerId, steps, why).join(", ")}.`;
      return `${asked} Their answer arrives as your next message; change nothing meanwhile.${deps.hint(callerId)}`;
    },
  }),
  task_end: atHand({
    asks: false,
    description:
      "End your open run before its steps are done: when the request needed no change after all (a question, an answer only), or when the person asked you to stop. A run with nothing changed since it began is dropped; one with changed work is ended only when the person asked (pass asked). Say why: the person sees it.",
    input: z.object({
      why: given(200, "Why the run ends, in a sentence; the person reads it"),
      asked: z.boolean().optional().describe("true when the person asked you to end it"),
    }),
    async run(callerId, { why, asked }) {
      const { outcome, title } = await deps.end(callerId, why, asked);
      if (outcome === "dropped") return `Run dropped: "${title}" changed nothing, so it needed no workflow.`;
      return `Run ended: "${title}". What was left is set aside with your reason; nothing about it is asked again.`;
    },
  }),
  task_done: atHand({
    asks: false,
    description: "Say that the task you began is finished, with one line on what was done.",
    input: z.object({ summary: text(300, "One line: what was done").optional() }),
    run(callerId, { summary }) {
      deps.done(callerId, summary);
      return "Task done.";
    },
  }),
});
