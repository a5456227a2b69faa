// What the person has to know of a task, whatever it asks them.
import type { WorkflowEntry } from "./entries";
import { isOffHere, NONE, type WorkflowPrefs } from "./prefs";
import { commitsOf, type Run } from "./run";

/**
 * `stands` has one value at a time, so a task gets at most two notices: the one on its missing
 * workflow, and one on where its work is.
 */
export function noticesOf(run: Run, base = "its base branch"): string[] {
  const { workflow, landed, stands, status } = run;
  const { name, missing } = workflow ?? {};
  const isAway = stands === "away" && !landed && status !== "stopped";
  // Taken over all rounds, so a new round without commits still names the last one before it. With
  // no commit at all, the notice that quotes it is left out.
  const last = commitsOf(run).at(-1);
  return [
    missing && `The project's workflow "${missing.id}" can't be read, so this follows ${name}. ${missing.why}`,
    stands === "base" && !landed && `Its work is in ${base} already: your next push of ${base} takes it along.`,
    isAway &&
      last &&
      `Its work isn't on the agent's own branch. The last commit is "${last.subject}" (${last.sha.slice(0, 7)}).`,
  ].filter((notice) => typeof notice === "string");
}

/** The workflow that a task should follow and can't, with what is wrong with it. */
export function missingWorkflow(
  entries: readonly WorkflowEntry[],
  prefs: WorkflowPrefs,
  project: string,
  wanted: string,
): { id: string; why: string } | undefined {
  // Neither is a loss: the person chose to have no workflow, or switched this one off.
  if (wanted === NONE || isOffHere(prefs, project, wanted)) return undefined;
  const found = entries.filter(({ id }) => id === wanted);
  // An entry that can't be read counts even when another with the same id can, wherever it stands
  // in the list.
  const broken = found.find(({ workflow }) => !workflow);
  if (broken) return { id: wanted, why: broken.problems?.join(" ") ?? "" };
  return found.length > 0 ? undefined : { id: wanted, why: "It has no file on the branch that is checked out." };
}
