// The office's tools with which a project's workflow builder reads its workflows and hands in a draft.

import { z } from "zod";
import type { AgentRecord } from "../../../shared/agents";
import { TOOL } from "../../../shared/mcp/office";
import { type Scope, stepName } from "../../../shared/workflows/definition";
import { SAVED_AS } from "../../../shared/workflows/drafts";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import { atHand, given, type OfficeTools } from "../../office/tool";
import { type Builder, withProblems } from "./builder";
import { type BuilderSkills, skillList } from "./skills";

interface BuilderToolsDeps {
  builder: Builder;
  skills: BuilderSkills;
  list(project?: string): WorkflowEntry[];
  byId(agentId: string): AgentRecord | undefined;
  /** A draft was handed in. */
  changed(): void;
}

/**
 * Keyed by Scope, so a scope added there doesn't compile until it has a name here.
 */
const SCOPE_NAME: Record<Scope, string> = { "built-in": "built in", global: "everything", project: "this project" };
/**
 * Shared by the tools that read one workflow or its history. Passing it isn't enough: the
 * builder's entryOf still refuses a malformed id, and one that isn't in the caller's list.
 */
const id = given(60, `The id from ${TOOL.workflow_list}`);

export function builderTools({ builder, skills, list, byId, changed }: BuilderToolsDeps): OfficeTools<"builder"> {
  // Looked up at each call from the caller's record, so no tool argument chooses the project. An
  // unknown caller gives undefined, which is passed on as no project.
  const projectOf = (callerId: string) => byId(callerId)?.repoPath;
  return {
    workflow_list: atHand({
      asks: false,
      description: "List the workflows this project can use, with where each is kept, when it fits and its steps.",
      input: z.object({}),
      readOnly: true,
      async run(callerId) {
        const project = projectOf(callerId);
        const { text } = await skillList(skills, project);
        return [...list(project).map(entryLine), "", "Skills you can name on a work step:", text].join("\n");
      },
    }),
    workflow_get: atHand({
      asks: false,
      description: "Read one workflow as its file.",
      input: z.object({ id }),
      readOnly: true,
      run: (callerId, { id }) => fileText(builder.entryOf(projectOf(callerId), id)),
    }),
    workflow_history: atHand({
      asks: false,
      description:
        "The changes saved to one workflow before, newest first, with when and what changed. Read it before changing a saved workflow.",
      input: z.object({ id }),
      readOnly: true,
      run(callerId, { id }) {
        // Throws for an id that entryOf refuses. A built-in workflow gives an empty list, and so
        // the same answer as a saved one without history.
        const entries = builder.historyOf(projectOf(callerId), id);
        const none = `No change has been saved through the builder yet for "${id}".`;
        const lines = entries.map(({ at, how, summary }) => `${timeOf(at)} · ${SAVED_AS[how]} · ${summary}`);
        // No entries join to an empty string, which is falsy, so the sentence above takes its
        // place.
        return lines.join("\n") || none;
      },
    }),
    workflow_propose: atHand({
      asks: false,
      description:
        "Hand the person a workflow draft. It is not saved: the person sees it beside this chat and saves it themselves. Pass the whole file as JSON text. A file with problems is refused with every problem named, so fix them and call again.",
      input: z.object({ file: z.string().min(2).max(40_000).describe("The workflow file, as JSON text") }),
      readOnly: true,
      async run(callerId, { file }) {
        const answer = await builder.propose(callerId, projectOf(callerId), file);
        // Has to follow the await: a new draft is stored by then, and a refusal has thrown past
        // this line.
        changed();
        return answer;
      },
    }),
  };
}

function entryLine({ id, scope, workflow, problems }: WorkflowEntry): string {
  const where = `- ${id} (${SCOPE_NAME[scope]}): `;
  // Each workflow gets one line, so only the first problem is told here; workflow_get lists them
  // all.
  if (!workflow) return `${where}does not read (${problems?.[0] ?? "unknown problem"})`;
  const { name, when, steps } = workflow;
  // For example "- fix-flow (everything): Fix. When: Small ones. Steps: Build, Pull request";
  // without a when, that part is left out.
  return `${where}${name}.${when ? ` When: ${when}` : ""} Steps: ${steps.map(stepName).join(", ")}`;
}

function fileText({ id, scope, workflow, problems = [] }: WorkflowEntry): string {
  if (!workflow) return withProblems(`The file ${id}.json does not read:`, problems);
  // Goes in front of the JSON, so the answer for a built-in workflow doesn't parse as a whole.
  const builtIn = "(This one is built in. A proposal with the same id replaces it.)\n";
  return `${scope === "built-in" ? builtIn : ""}${JSON.stringify(workflow, null, 2)}`;
}

/** In the person's own time: "2026-12-30 17:05". */
function timeOf(at: number): string {
  const time = new Date(at);
  const two = (value: number) => String(value).padStart(2, "0");
  // getMonth counts from 0, so December is 11 until the 1 is added; two turns 9 into "09".
  const day = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join("-");
  return `${day} ${two(time.getHours())}:${two(time.getMinutes())}`;
}
