// The drafts of workflows: a builder hands one in, the person changes, saves or drops it. Only their save writes a file.
// A draft that one of the two hasn't seen is never written over by the other.

import { isDeepStrictEqual } from "node:util";
import { TOOL } from "../../../shared/mcp/office";
import { Refusal } from "../../../shared/refusal";
import { counted } from "../../../shared/words";
import { checkCommands } from "../../../shared/workflows/commands";
import { endedId, isWorkflowId, WORKFLOW_ID_MAX, type WorkflowDef } from "../../../shared/workflows/definition";
import { changeCount, diffSummary, workflowDiff } from "../../../shared/workflows/diff";
import type { DraftView, HistoryEntry, SaveWay } from "../../../shared/workflows/drafts";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import type { Approvals } from "../approvals";
import { parseWorkflow } from "../checker";
import type { Place, WorkflowStore } from "../store";
import type { BuilderDraft, Drafts } from "./drafts";
import { historyKey, type WorkflowHistory } from "./history";
import { type BuilderSkills, unknownSkills } from "./skills";

const FILE_MAX = 30_000;
const NOTHING = "Nothing is proposed.";
const PROBLEMS = `Nothing was proposed, because the file has problems. Fix all of them and call ${TOOL.workflow_propose} again:`;

interface BuilderDeps {
  store: WorkflowStore;
  approvals: Pick<Approvals, "previous">;
  drafts: Drafts;
  history: WorkflowHistory;
  skills: BuilderSkills;
  now?(): number;
}

export type Builder = ReturnType<typeof createBuilder>;

export function createBuilder({ store, approvals, drafts, history, skills, now = Date.now }: BuilderDeps) {
  /** Each builder's draft as it last saw it. After a start of the app it has to look again. */
  const seen = new Map<string, WorkflowDef>();
  /** When each builder's draft was last replaced by another than the person's own. */
  const replacedAt = new Map<string, number>();
  let last = drafts.newest();

  /** No two states of a draft have the same time, whatever the clock does, also over a restart. */
  function stamp(): number {
    last = Math.max(now(), last + 1);
    return last;
  }

  const savedEntry = (project: string | undefined, id: string) =>
    store.list(project).find((entry) => entry.id === id && entry.workflow);

  function entryOf(project: string | undefined, id: string): WorkflowEntry {
    if (!isWorkflowId(id)) throw new Refusal("Not a valid workflow id.");
    const entry = store.list(project).find((each) => each.id === id);
    if (!entry) throw new Refusal(`No workflow "${id}".`);
    return entry;
  }

  function draftOf(agent: string): BuilderDraft {
    const draft = drafts.get(agent);
    if (!draft) throw new Refusal(NOTHING);
    return draft;
  }

  /** The draft is another one from now on: the builder's, or a saved workflow to change. */
  function replace(agent: string, draft: Omit<BuilderDraft, "at">) {
    const at = stamp();
    drafts.set(agent, { ...draft, at });
    replacedAt.set(agent, at);
    seen.set(agent, draft.workflow);
  }

  /** Refuses what the person decided before they could see the builder's newest draft. */
  function checkSeen(agent: string, at: number | undefined, what: string) {
    if (at !== undefined && at < (replacedAt.get(agent) ?? 0))
      throw new Refusal(`The builder has handed in another draft since. ${what}`);
  }

  /** Refuses to have a draft replaced that the builder hasn't seen as it stands, and shows it. */
  function showChanged(agent: string) {
    const draft = drafts.get(agent);
    if (!draft || !hasWork(draft) || isDeepStrictEqual(seen.get(agent), draft.workflow)) return;
    seen.set(agent, draft.workflow);
    const why = "Nothing was proposed: the draft that the person has before them isn't as you last saw it.";
    const how = `Start from it, keep what the person changed, and call ${TOOL.workflow_propose} again.`;
    throw new Refusal(`${why} ${how} It is now:\n${JSON.stringify(draft.workflow, null, 2)}`);
  }

  function view(agent: string, project: string | undefined): DraftView | null {
    const draft = drafts.get(agent);
    if (!draft) return null;
    const { workflow, base, at } = draft;
    const saved = savedEntry(project, workflow.id);
    const known = approvals.previous(workflow.id, "")?.commands ?? [];
    const edited = editedCount(draft);
    return {
      workflow,
      diff: workflowDiff(saved && store.written(saved), workflow),
      ...(saved && { saved: { scope: saved.scope } }),
      stale: !isDeepStrictEqual(base ?? null, baseOf(saved)),
      skills: skills.statesOf(workflow, project),
      commands: checkCommands(workflow).map((text) => ({ text, known: known.includes(text) })),
      ...(!hasWork(draft) && { untouched: true }),
      ...(edited > 0 && { edited }),
      at,
    };
  }

  /** What was just changed is there. */
  const viewed = (agent: string, project: string | undefined) => view(agent, project)!;

  /** Where the draft goes, and as what. */
  function target(
    project: string | undefined,
    { workflow }: BuilderDraft,
    how: SaveWay,
  ): { workflow: WorkflowDef; place: Place } {
    if (how === "project" || how === "global") return { workflow, place: how };
    const saved = savedEntry(project, workflow.id);
    const place = saved?.scope === "global" ? "global" : "project";
    if (how === "replace") {
      if (!saved || saved.scope === "built-in") throw new Refusal("There is no saved file to replace.");
      return { workflow, place };
    }
    const taken = new Set(store.list(project).map(({ id }) => id));
    const copyId = (n: number) => endedId(workflow.id.slice(0, 36), `-${n}`, WORKFLOW_ID_MAX);
    let n = 2;
    while (taken.has(copyId(n))) n += 1;
    return { workflow: { ...workflow, id: copyId(n), name: `${workflow.name.slice(0, 56)} (2)` }, place };
  }

  return {
    entryOf,
    view,
    historyOf(project: string | undefined, id: string): HistoryEntry[] {
      const { scope } = entryOf(project, id);
      return scope === "built-in" ? [] : history.list(historyKey(project, scope, id));
    },

    /** The builder hands a draft in; answers it in a sentence. */
    async propose(agent: string, project: string | undefined, text: string): Promise<string> {
      showChanged(agent);
      if (text.length > FILE_MAX) {
        throw new Refusal("The file is too long (over 30 thousand characters). Make the workflow shorter.");
      }
      const checked = parseWorkflow(text, true);
      if (!checked.ok) throw new Refusal(withProblems(PROBLEMS, checked.problems));
      const { workflow } = checked;
      const unknown = await unknownSkills(skills, workflow, project);
      if (unknown.length > 0) throw new Refusal(withProblems(PROBLEMS, unknown));

      const saved = savedEntry(project, workflow.id);
      const name = `"${workflow.name}"`;
      if (saved && workflowDiff(saved.workflow, workflow).same) {
        return `${name} is the saved workflow unchanged, so there is nothing to propose.`;
      }
      // The person may have changed it while this one was checked.
      showChanged(agent);
      replace(agent, { workflow, origin: workflow, base: baseOf(saved) });
      const what = `${saved ? "a change to the saved one" : "new"}, ${counted(workflow.steps.length, "step")}`;
      const then = "The person sees it beside this chat; only the person saves it, from a button there.";
      return `Proposed ${name} (${what}). ${then} Tell them in a sentence what it does.`;
    },

    /** The person's change of a step, a name or the order: `at` is that of the draft which they changed, where it is known. */
    async edit(agent: string, project: string | undefined, workflow: unknown, at?: number): Promise<DraftView> {
      draftOf(agent);
      const check = () => checkSeen(agent, at, 'Press "Undo edits" to see it.');
      check();
      const problem = "The edit has problems:";
      const checked = parseWorkflow(JSON.stringify(workflow) ?? "", true);
      if (!checked.ok) throw new Refusal(withProblems(problem, checked.problems));
      if (checked.workflow.id !== draftOf(agent).workflow.id) {
        throw new Refusal("The id cannot change: it names the file. Use Save as new for another id.");
      }
      const unknown = await unknownSkills(skills, checked.workflow, project);
      if (unknown.length > 0) throw new Refusal(withProblems(problem, unknown));
      check();
      const draft = draftOf(agent);
      drafts.set(agent, { ...draft, origin: draft.origin ?? draft.workflow, workflow: checked.workflow, at: stamp() });
      return viewed(agent, project);
    },

    undoEdits(agent: string, project: string | undefined): DraftView {
      const draft = draftOf(agent);
      drafts.set(agent, { ...draft, workflow: draft.origin ?? draft.workflow, at: stamp() });
      return viewed(agent, project);
    },

    /** Makes a saved workflow the builder's draft, for the person to change. */
    startEdit(agent: string, project: string | undefined, id: string): DraftView {
      const entry = entryOf(project, id);
      const { workflow, problems = [] } = entry;
      if (!workflow) {
        throw new Refusal(withProblems(`The workflow "${id}" does not read, so it cannot be edited here:`, problems));
      }
      replace(agent, { workflow, origin: workflow, base: baseOf(entry), copied: true });
      return viewed(agent, project);
    },

    discard: drafts.clear,

    /** What would be lost with the draft; undefined when nothing would. */
    unsaved(agent: string, project: string | undefined): { name: string; at: number } | undefined {
      const draft = drafts.get(agent);
      if (!draft || !hasWork(draft) || viewed(agent, project).diff.same) return undefined;
      return { name: draft.workflow.name, at: draft.at };
    },

    save(agent: string, project: string | undefined, how: SaveWay, at?: number): WorkflowEntry {
      const draft = draftOf(agent);
      checkSeen(agent, at, "Look at it before you save.");
      const { stale, diff } = viewed(agent, project);
      if (stale) {
        const ask = "Ask the builder to look at it again.";
        throw new Refusal(`The saved workflow changed since the builder proposed this. ${ask}`);
      }
      const { workflow, place } = target(project, draft, how);
      const entry = store.save(project, workflow, place, { replace: how === "replace" });
      const copied = how === "copy" && `a copy of ${draft.workflow.id}`;
      const summary = [copied, !(copied && diff.same) && diffSummary(diff)].filter(Boolean).join("; ");
      try {
        history.add(historyKey(project, place, entry.id), { at: now(), how, by: "you", summary });
      } catch (error) {
        // The workflow is saved, and that is what the person asked for.
        console.error("workflow history:", error);
      }
      drafts.clear(agent);
      return entry;
    },
  };
}

/** Somebody put something into it: it isn't just the saved workflow that an edit begins with. */
const hasWork = ({ copied, workflow, origin }: BuilderDraft): boolean =>
  !copied || !isDeepStrictEqual(workflow, origin);

/** How many things the person changed in it. */
const editedCount = ({ workflow, origin }: BuilderDraft): number =>
  origin ? changeCount(workflowDiff(origin, workflow)) : 0;

const baseOf = (entry: WorkflowEntry | undefined): BuilderDraft["base"] =>
  entry ? { scope: entry.scope, hash: entry.hash ?? "" } : null;

export const withProblems = (first: string, problems: readonly string[]): string =>
  [first, ...problems.map((problem) => `- ${problem}`)].join("\n");
