// What the office types into an agent when the person acts on its steps. The chat reads these sentences back
// (`workflowMessage.ts`): both change together.
import { TOOL } from "../mcp/office";
import { secondsLabel } from "../times";
import { listed } from "../words";
import type { LandingKind, StepKind } from "./definition";
import type { PlanAnswer } from "./events";
import type { RunPlan } from "./run";
import type { NextStep } from "./steps";

/** The most of what should change, or of a note on a plan, that an agent is told; and of a comment on any other answer. */
export const NOTE_MAX = 2_000;
export const COMMENT_MAX = 500;

function said(note: string | undefined): string {
  const words = note?.trim().slice(0, COMMENT_MAX);
  return words ? ` They said: ${words}` : "";
}

const startsOnRun = (name: string) =>
  `"${name}" starts when the person presses Run: change nothing until you are told.`;

const forItem = ({ item }: NextStep) => (item === undefined ? "" : ` for item ${item}`);

function goOn(next: NextStep | undefined): string {
  if (next?.start) return startsOnRun(next.name);
  return `Go on with the next step${next ? `, "${next.name}"${forItem(next)}` : ""}.`;
}

/** The sentence on the step that follows the one just reported. */
export function nextStepLine(next: NextStep | undefined): string {
  if (!next) return " That was the last step.";
  const item = next.item === undefined ? "" : `, item: ${next.item}`;
  const leaveOut = `to leave it out, call ${TOOL.step_done}("${next.id}", skipped, "<why>"${item}) first, never just move on`;
  return [
    ` Next step: "${next.name}"${forItem(next)}`,
    next.optional && ` (optional: do it unless it clearly does not apply; ${leaveOut})`,
    next.start && "; it starts when the person presses Run, so change nothing until you are told",
    next.by &&
      `; it ends with the person's verdict: do what it says, then call ${TOOL.step_done} and wait for their answer`,
    ".",
    next.brief && ` It is for: ${next.brief}`,
  ]
    .filter(Boolean)
    .join("");
}

/** The person's verdict on a step. The note is told whole. */
export function stepReply(
  name: string,
  decision: "approved" | "changes",
  note = "",
  kind?: StepKind,
  next?: NextStep,
): string {
  if (decision === "approved") {
    return `Your step "${name}" was approved.${next?.start ? ` ${goOn(next)}` : ""}${note && ` They said: ${note}`}`;
  }
  const landing = kind === "pr" || kind === "merge";
  const end = landing && note && !/[.!?]$/.test(note) ? "." : "";
  const back = `Your step "${name}" was sent back${note ? `: ${note}${end}` : "."}`;
  const commit = "and commit it on your own branch;";
  const audited = "the audit runs again and the person is asked again. Do not push until they approve.";
  if (landing) {
    const skip = `If that means the step is not needed, ask the person to skip it with ${TOOL.skip_steps}.`;
    return `${back} ${skip} If it means a change, make it ${commit} ${audited}`;
  }
  if (kind === "audit") return `${back} Make the change ${commit} ${audited}`;
  if (kind === "check") return `${back} Make the change ${commit} the check runs again and the person is asked again.`;
  return `${back} Make the change, then call ${TOOL.step_done} again.`;
}

export interface FailedCheck {
  name: string;
  run: string;
  /** Which of how many tries this was. */
  try: number;
  of: number;
  result: { exit: number | null; timedOut: boolean; tail: string };
}

export function checkFailed({ name, run, try: n, of, result }: FailedCheck): string {
  const how = result.timedOut ? "did not finish in 5 minutes and was stopped" : `exited with ${result.exit}`;
  const printed = result.tail ? ` What it printed last:\n${result.tail}` : " It printed nothing.";
  const then = `Fix it, commit, then call ${TOOL.step_done} again. This is still the same task, so do not call ${TOOL.task_begin} again.`;
  return `The check "${name}" failed (try ${n} of ${of}): \`${run}\` ${how}.${printed}\n${then}`;
}

export function checkPassed({ name, run, ms }: { name: string; run: string; ms: number }): string {
  const took = ms < 1000 ? `${ms} ms` : secondsLabel(ms);
  const passed = `The person approved the commands and the check "${name}" passed (\`${run}\`, ${took}).`;
  return `${passed} Nothing more is needed from you for it.`;
}

export const checkGaveUp = ({ name, tries }: { name: string; tries: number }): string =>
  `The check "${name}" still fails after ${tries} tries. The person has been asked what to do; change nothing more until they answer.`;

export const checkSkipped = (name: string): string => `The person skipped the check "${name}".`;

export function skippedByPerson(names: readonly string[], next?: NextStep, note?: string): string {
  const which = listed(names.map((name) => `"${name}"`));
  return `Your ${names.length > 1 ? `steps ${which} were` : `step ${which} was`} skipped by the person. ${goOn(next)}${said(note)}`;
}

export const stepDeclined = (name: string, note?: string): string =>
  [
    `The person refused your step "${name}".`,
    "The office is asking them what to do next: skip it and go on, ask for it again later, or stop.",
    "Wait for their answer, which comes as a message from the office; do not do the step or any step after it until then.",
  ].join(" ") + said(note);

export const stepRefusedLater = (name: string, note?: string): string =>
  [
    `The person will ask for "${name}" again later. Wait for their instructions.`,
    "If more work comes, you decide when to ask them again:",
    `call ${TOOL.step_reopen}("id", why) once that work is ready.`,
  ].join(" ") + said(note);

export const stepSkippedOnward = (name: string, next?: NextStep, note?: string): string =>
  `The person skipped your step "${name}" and wants the task to go on. ${next ? goOn(next) : LAST}${said(note)}`;

const LAST = `If nothing else is left, call ${TOOL.task_done}.`;

export const stepClosed = (name: string, next?: NextStep): string =>
  `The person marked your step "${name}" done themselves: do not report it.${nextStepLine(next)}`;

export const stepStarted = (name: string, note?: string): string =>
  `The person pressed Run: start your step "${name}" now.${said(note)}`;

export const stepsSkipped = (names: readonly string[], why: string, next?: NextStep, note?: string): string =>
  `The person approved skipping ${listed(names)}${why && `: ${why}`}. They are done with. ${next?.start ? goOn(next) : LAST}${said(note)}`;

export const stepsKept = (names: readonly string[], note?: string): string =>
  `The person wants ${listed(names)} kept, so they stay in the workflow. Go on as the workflow says.${said(note)}`;

export const stepAskedAgain = (name: string): string =>
  `The person asks for your step "${name}" again: it waits for their Run, as before. Change nothing until you are told.`;

export const runEnded = (title: string, note?: string): string =>
  `The person ended your task "${title}": what was left is set aside. Stop work on it; nothing more is asked of you for it.${said(note)}`;

export const runDropped = (title: string, note?: string): string =>
  [
    `The person dropped your task "${title}": no workflow was needed for it.`,
    `Answer them in plain words; do not call ${TOOL.task_done} or ${TOOL.step_done} for it.`,
  ].join(" ") + said(note);

interface PlanWord {
  note?: string;
  answers?: readonly PlanAnswer[];
  /** The name of the step that comes next, when that starts only on the person's Run. */
  toRun?: string;
}

/** The person's word on a plan. */
export function planReply(state: RunPlan["state"], o: PlanWord = {}): string {
  const answers = (o.answers ?? []).map(({ question, answer }) => `\n- ${question} ${answer}`);
  const answered = answers.length > 0 ? `\nTheir answers:${answers.join("")}` : "";
  if (state === "changes") {
    const note = o.note ? `\n${o.note}` : "";
    const then = `Revise .quillmoor/plan.md and call ${TOOL.plan_submit} again. Do not edit yet.`;
    return `The person asked for changes to your plan.${note}${answered}\n${then}`;
  }
  const [said, go] =
    state === "released"
      ? ["The person lifted the hold on your edits without approving the plan.", "Go ahead."]
      : ["Your plan was approved.", "Go ahead and build it."];
  const wait = o.toRun && startsOnRun(o.toRun);
  const note = o.note?.trim();
  return `${said} ${wait || go}${note ? `\nTheir note: ${note}` : ""}${answered}`;
}

/** The branch may be pushed as it is. */
export function prGo(branch: string, head: string, audited: boolean, note?: string, next?: NextStep): string {
  const commit = `${branch} (${head.slice(0, 7)})`;
  const why = audited ? `The audit of ${commit} has passed.` : `The person approved the push of ${commit}.`;
  const how = `your own branch or another name for the same commit (git push origin ${branch}:<name>)`;
  const go = [
    why,
    `Push a branch whose head is exactly this commit, ${how}, and open the pull request.`,
    "Do not add commits first: a branch with other commits is held.",
    ...(next ? [`Then go on with "${next.name}"${forItem(next)}.`] : []),
  ].join(" ");
  return go + said(note);
}

/** The person let a push go that has nothing in it, or only what the app committed when it ended. */
export const prEmpty = (branch: string, note?: string): string =>
  [
    `The person approved the push of ${branch || "your work"}, but no commit of yours is there for your task yet.`,
    'If you changed files, commit them, or name the commit "work in progress" that the office made of them (git commit --amend): the person is asked again.',
    `If there is nothing to commit, ask them to skip the step with ${TOOL.skip_steps}.`,
  ].join(" ") + said(note);

/** Something waits for the person who goes on from a phone; how they can answer follows. */
export const FOLLOWED = "The person goes on with you from their phone, and something waits for them.";

/** The person lets out what git held back, or doesn't yet. */
export function heldAnswer(allowed: boolean, lands: LandingKind): string {
  const what = lands === "pr" ? "push" : "merge";
  if (!allowed) return `The person said not yet: do not ${what}.`;
  return `The person allowed the ${what} although it was held: ${what} again.`;
}
