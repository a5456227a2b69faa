// The library's skills as the workflow builder knows them: which it can name, and which a draft names in vain.
import type { LibraryText } from "../../../shared/library/items";
import { clipped, oneLine } from "../../../shared/words";
import type { WorkflowDef } from "../../../shared/workflows/definition";
import type { SkillStates } from "../../../shared/workflows/entries";

const LISTED = 40;
const DESCRIPTION_MAX = 100;
const { compare } = new Intl.Collator();

export interface BuilderSkills {
  /** Everything in the library. */
  items(): Promise<Pick<LibraryText, "id" | "kind" | "description">[]>;
  /** The items that the project's playbook switches on. */
  playbook(project?: string): ReadonlySet<string>;
  /** How the skills stand that the workflow names; it doesn't read the library for that. */
  statesOf(workflow: WorkflowDef, project?: string): SkillStates;
}

/** The skills that a step can name, those of the playbook first: their ids, and a text with what each is for. */
export async function skillList(skills: BuilderSkills, project?: string): Promise<{ ids: string[]; text: string }> {
  const playbook = skills.playbook(project);
  const known = (await skills.items()).filter(({ kind }) => kind === "skill");
  known.sort((a, b) => Number(playbook.has(b.id)) - Number(playbook.has(a.id)) || compare(a.id, b.id));
  const ids = known.map(({ id }) => id);
  if (ids.length === 0) return { ids, text: "The library has no skills." };
  const lines = known.slice(0, LISTED).map(({ id, description }) => {
    const granted = " (not in this project's playbook; a step that names it lets agents read it)";
    return `- ${id}: ${clipped(oneLine(description), DESCRIPTION_MAX)}${playbook.has(id) ? "" : granted}`;
  });
  const rest = ids.slice(LISTED);
  if (rest.length > 0) lines.push(`and ${rest.length} more, by id: ${rest.join(", ")}`);
  return { ids, text: lines.join("\n") };
}

/** A sentence for each skill that a step names and the library lacks. */
export async function unknownSkills(skills: BuilderSkills, workflow: WorkflowDef, project?: string): Promise<string[]> {
  const states = skills.statesOf(workflow, project);
  if (!Object.values(states).includes("gone")) return [];
  const { ids } = await skillList(skills, project);
  const known = ids.slice(0, LISTED).join(", ") || "none";
  return workflow.steps.flatMap((step, at) =>
    (step.skills ?? [])
      .filter((skill) => states[skill] === "gone")
      .map((skill) => {
        const where = `Step ${at + 1} ("${step.id}")`;
        return `${where}: there is no skill "${skill}" in the library. Skills you can name: ${known}.`;
      }),
  );
}
