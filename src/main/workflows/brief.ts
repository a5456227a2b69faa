// What an agent is told of its workflow: when it starts, when it begins a task, and with each message.
import { TOOL } from "../../shared/mcp/office";
import { landingKind, type RunWorkflow } from "../../shared/workflows/definition";
import type { SkillStates, WorkflowEntry } from "../../shared/workflows/entries";
import type { CareDial } from "../../shared/workflows/prefs";
import { WORKFLOW_OPEN_REMINDER, WORKFLOW_REMINDER } from "../providers/workflowReminder";

/** The step that an agent's open task stands on. */
export interface StepNow {
  id: string;
  name: string;
  /** Nothing of it may begin before the person's word. */
  waits?: true;
  /** The person let the push go before that work is done. */
  pushes?: true;
  /** The added work that the step belongs to. */
  item?: number;
  title?: string;
  brief?: string;
  skills?: string[];
}

/** The most other workflows that an agent is offered. */
const OFFERED_MAX = 5;

const inBrackets = (remarks: readonly (string | false | undefined)[]): string => {
  const said = remarks.filter(Boolean);
  return said.length > 0 ? ` (${said.join("; ")})` : "";
};

function skillRemarks(ids: readonly string[] = [], states?: SkillStates): string[] {
  if (ids.length === 0) return [];
  if (!states) return [`skill: ${ids.join(", ")}`];
  const there = ids.filter((id) => states[id] !== "gone");
  return [
    ...(there.length > 0 ? [`read with ${TOOL.library_get}: ${there.join(", ")}`] : []),
    ...ids.filter((id) => states[id] === "gone").map((id) => `there is no skill ${id} in the library, so skip it`),
  ];
}

/** What there is to say of a step's skills, in brackets. */
const skillNote = (ids?: readonly string[], states?: SkillStates): string => inBrackets(skillRemarks(ids, states));

function stepLine(step: RunWorkflow["steps"][number], o: BriefOptions): string | undefined {
  const { id, kind, name, brief, skills, optional, start, by } = step;
  const head = `- ${id} "${name}"`;
  if (kind === "pr") {
    if (!brief && !skills?.length) return undefined;
    return `${head}${skillNote(skills, o.skills)}: when you open the pull request${brief ? `, ${brief}` : "."}`;
  }
  if (kind !== "work" && !(kind === "plan" && o.planFirst)) return undefined;
  const notes = inBrackets([
    ...skillRemarks(skills, o.skills),
    kind === "work" && optional && "optional: the person may skip it",
    start === "run" && "starts when the person presses Run: wait until you are told, and change nothing before",
    by === "person" &&
      `ends with the person's verdict: do what it says, then call ${TOOL.step_done} and wait for their answer`,
  ]);
  const about = kind === "plan" ? ": the person approves your plan before you edit." : ":";
  return `${head}${notes}${about}${brief ? ` ${brief}` : ""}`;
}

interface BriefOptions {
  /** The workflow that the task asked for and the project doesn't have. */
  fellBackFrom?: string;
  planFirst?: boolean;
  skills?: SkillStates;
}

/** How a task that begins goes: its steps, and how to report them. */
export function workflowBrief(workflow: RunWorkflow, o: BriefOptions): string {
  const fellBack = o.fellBackFrom
    ? ` (there is no workflow "${o.fellBackFrom}", so the project's default was used)`
    : "";
  const landing = landingKind(workflow);
  const example = workflow.steps.find(({ kind }) => kind === "work")?.id ?? "build";
  return [
    `Workflow: ${workflow.name}${fellBack}. Its steps, in order:`,
    ...workflow.steps.map((step) => stepLine(step, o)),
    landing &&
      "Work and commit only on your own branch in this worktree: a commit on any other branch here is refused.",
    landing === "pr" &&
      "Do not push or open a pull request until the person has told you to start that step. Then push your branch (git push origin <your branch>) and open the pull request.",
    howToReport(example),
  ]
    .filter(Boolean)
    .join("\n");
}

const howToReport = (id: string): string =>
  [
    `Report each step you do, in order, with ${TOOL.step_done} and its id, for example ${TOOL.step_done}("${id}"); with no id it reports the next one.`,
    "Report a step only after its work has finished and you have seen the result, in a message of its own, never in the same batch as the commands that do the work: the person is asked about the next step as soon as you report.",
    `A step that is optional and clearly does not apply to this task is skipped with ${TOOL.step_done}("${id}", skipped, why), using its own id and saying why; a design step is never skipped for work the person will see.`,
    `When new work arrives after you reported steps, put back the ones it touches with ${TOOL.step_reopen}(id, why), and only those.`,
    `When your work changed nothing to commit or ship, do not make the person press Run on each step: ask once with ${TOOL.skip_steps}([the ids of those steps], why) and they approve with one button.`,
    `When the request needs no change after all (only an answer) or the person asks you to stop, end the run with ${TOOL.task_end}(why), with asked when the person asked.`,
    `A step the person refused stays stopped until you judge it is the right time to ask again: call ${TOOL.step_reopen} then.`,
    "The person lands it.",
  ].join(" ");

/** Names the workflows that an agent may ask for besides the project's own; empty when there are none. */
export function workflowList(entries: readonly WorkflowEntry[], defaultId: string): string {
  const known = entries.flatMap(({ id, workflow }) =>
    workflow ? { id, name: workflow.name, when: workflow.when } : [],
  );
  const chosen = known.find(({ id }) => id === defaultId) ?? known.find(({ id }) => id === "standard");
  const others = known.filter((entry) => entry !== chosen).slice(0, OFFERED_MAX);
  if (!chosen || others.length === 0) return "";
  const use = `${chosen.name} is the default: use it unless another one's description covers the whole task, and then pass its id to ${TOOL.task_begin} as "workflow".`;
  const doubt = `A description says what a workflow is for and does not stretch to other work (copy changes do not cover new code or new tests); when in doubt, use ${chosen.name}:`;
  return [
    `This project has workflows. ${use} ${doubt}`,
    ...others.map(({ id, when }) => `- ${id}${when ? `: ${when}` : ""}`),
  ].join("\n");
}

const RECORDS_TASKS = [
  `This office records tasks. When you start a task that changes code or takes several steps, call the quillmoor ${TOOL.task_begin} tool with a few words; when it is finished, call ${TOOL.task_done} with one line.`,
  "Skip both for a question, a typo, a tiny edit, or a read-only check or lookup that changes no files: a workflow is for work that changes files and ships.",
  `Pass follow_up to ${TOOL.task_begin} only when the request is more work on the task you just finished (a fix, a missed case, a change to it); a different piece of work is a new task.`,
  `Work and commit only on your own branch in your worktree: a commit on any other branch there is refused, and a push or pull request waits for the audit (${TOOL.task_begin} says how).`,
].join(" ");

/** What an agent knows of workflows from its start; `entries` are those that its project uses. */
export const workflowOpening = (entries: readonly WorkflowEntry[], defaultId: string): string =>
  [RECORDS_TASKS, workflowList(entries, defaultId)].filter(Boolean).join("\n");

const PLAN_INSTRUCTION = [
  `Before changing anything, write your plan to .quillmoor/plan.md and call ${TOOL.plan_submit}. Start the file with these four sections, in this order:`,
  "## Goal: one line.",
  "## Assumptions: one bullet each, starting [given] (the request said so) or [guessed] (you filled a gap).",
  '## Out of scope: bullets, or "none".',
  '## Open questions: what the person must decide, one bullet each with the choices as indented bullets, or "none".',
  "Then the steps. Your edits are held back until the person approves the plan; reading and writing the plan itself are fine.",
].join("\n");

export function planInstruction(dial: CareDial): string {
  if (dial !== "economy") return PLAN_INSTRUCTION;
  const unless =
    "If the whole change can be said in one sentence, skip the plan and go ahead; nothing is held back. Otherwise: ";
  return unless + PLAN_INSTRUCTION[0]!.toLowerCase() + PLAN_INSTRUCTION.slice(1);
}

interface RemindOptions {
  /** Workflows are on, and the agent's project uses one. */
  enabled: boolean;
  subagent: boolean;
  builder: boolean;
  /** The agent has an open run, and stands on that step of it. */
  open: boolean;
  step?: StepNow;
  skills?: SkillStates;
}

/** What is added to a message to the agent. */
export function workflowRemind({ enabled, subagent, builder, open, step, skills }: RemindOptions): string {
  if (!enabled || subagent || builder) return "";
  if (!open) return WORKFLOW_REMINDER;
  return step ? `${WORKFLOW_OPEN_REMINDER} ${stepReminder(step, skills)}` : WORKFLOW_OPEN_REMINDER;
}

function stepReminder(step: StepNow, states?: SkillStates): string {
  const { id, name, item, title = "", brief, skills } = step;
  const of = item === undefined ? "" : ` of item ${item} ("${title}")`;
  const report = item === undefined ? TOOL.step_done : `${TOOL.step_done}("${id}", item: ${item})`;
  if (step.waits) {
    return `The step "${name}" waits for the person: do not begin it before you are told that they let it.`;
  }
  const about = brief ? ` Its brief: ${brief}` : skills?.length ? " Its skills" : "";
  return (
    [
      `You are on the step "${name}"${of}: do only its work, and when it is finished report it with ${report} and wait for what the app says next.`,
      step.pushes
        ? "The person has let the pull request go already: push and open it first, as you were told."
        : "Committing, pushing and opening a pull request wait for their own steps, even after the person says something is done or verified.",
    ].join(" ") +
    about +
    skillNote(skills, states)
  );
}

/** What an agent is told of work that was added to its open task. */
export function itemBrief(o: {
  item: number;
  title: string;
  planFirst: boolean;
  /** The ids of the steps that the added work has of its own. */
  steps: readonly string[];
  /** The names of the steps that the person refused. */
  refused: readonly string[];
}): string {
  return [
    `This is item ${o.item} of "${o.title}", the task in progress: one run, one audit of the whole branch, one pull request.`,
    o.planFirst &&
      `Your plan on file covers the earlier items: rewrite it so its goal, out of scope and questions cover this one too, then call ${TOOL.plan_submit}. Edits wait until the person approves it.`,
    o.steps.length > 0 &&
      `It has steps of its own: report each for it with ${TOOL.step_done}(id, item: ${o.item}) (${o.steps.join(", ")}); the review, commit and push stay shared by all the work.`,
    o.refused.length > 0
      ? `The person refused ${o.refused.join(", ")} earlier and they stay stopped: once this work is ready, ask again with ${TOOL.step_reopen}. Steps you already reported that this work touches are reopened the same way.`
      : `Steps you already reported that this work touches can be reopened with ${TOOL.step_reopen}.`,
  ]
    .filter(Boolean)
    .join(" ");
}
