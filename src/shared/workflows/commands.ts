// The commands of a workflow's checks: the person approves them before any is run.
import type { WorkflowDef } from "./definition";

export const checkCommands = ({ steps }: Pick<WorkflowDef, "steps">): string[] => [
  ...new Set(steps.flatMap(({ kind, run }) => (kind === "check" && run ? run : []))),
];

export interface CommandChange {
  change: "added" | "removed" | "same";
  text: string;
}

/** What the person reads before they let a workflow's commands run. */
export interface CheckApproval {
  /** Its name, and its file where the project still has it like this. */
  workflow: string;
  file: string;
  hash: string;
  commands: string[];
  /** What they approved last of another version, and what has changed since. */
  before?: { hash: string; at: number; diff: CommandChange[] };
}

export function commandDiff(before: readonly string[], after: readonly string[]): CommandChange[] {
  const as = (change: CommandChange["change"], texts: string[]) => texts.map((text) => ({ change, text }));
  return [
    ...as(
      "added",
      after.filter((text) => !before.includes(text)),
    ),
    ...as(
      "removed",
      before.filter((text) => !after.includes(text)),
    ),
    ...as(
      "same",
      after.filter((text) => before.includes(text)),
    ),
  ];
}
