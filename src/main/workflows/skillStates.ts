import { namedSkills, type WorkflowDef } from "../../shared/workflows/definition";
import type { SkillState, SkillStates } from "../../shared/workflows/entries";

/** How each skill that the workflow names stands; `playbook` has the ids that the project switched on. */
export function skillStates(
  workflow: Pick<WorkflowDef, "steps">,
  items: readonly { id: string; kind: string }[],
  playbook: ReadonlySet<string>,
): SkillStates {
  const known = new Set(items.flatMap(({ id, kind }) => (kind === "skill" ? id : [])));
  const stateOf = (id: string): SkillState => (!known.has(id) ? "gone" : playbook.has(id) ? "ready" : "granted");
  return Object.fromEntries(namedSkills(workflow).map((id) => [id, stateOf(id)]));
}
