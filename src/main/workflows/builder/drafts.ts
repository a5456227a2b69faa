// The drafts of the workflow builders, one for each, until the person saves or drops it. This app alone writes there.
import { entriesOf, isRecord } from "../../../shared/clean";
import type { Scope, WorkflowDef } from "../../../shared/workflows/definition";
import { readClean, writeJson } from "../../base/files";
import { parseWorkflow } from "../checker";

export interface BuilderDraft {
  workflow: WorkflowDef;
  /** As the builder handed it in, or the saved one that an edit began with: the person's changes count against it. */
  origin?: WorkflowDef;
  /** The saved workflow of that id when the draft was made; the built-in one has an empty hash. */
  base: { scope: Scope; hash: string } | null;
  at: number;
  /** The builder hasn't proposed anything yet: it began as the saved workflow. */
  copied?: true;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts(file: string) {
  let drafts = new Map(Object.entries(readClean(file, draftsIn)));
  function write(next: typeof drafts) {
    writeJson(file, Object.fromEntries(next));
    drafts = next;
  }

  return {
    /** When the last one was made or changed. */
    newest: (): number => Math.max(0, ...[...drafts.values()].map(({ at }) => at)),
    get: (agent: string): BuilderDraft | undefined => drafts.get(agent),
    set: (agent: string, draft: BuilderDraft): void => write(new Map(drafts).set(agent, draft)),
    clear(agent: string): void {
      const next = new Map(drafts);
      if (next.delete(agent)) write(next);
    },
  };
}

const draftsIn = (stored: unknown): Record<string, BuilderDraft> =>
  Object.fromEntries(entriesOf(stored).filter((entry): entry is [string, BuilderDraft] => isDraft(entry[1])));

const isWorkflow = (value: unknown) => isRecord(value) && parseWorkflow(JSON.stringify(value)).ok;
const isDraft = (value: unknown): value is BuilderDraft =>
  isRecord(value) &&
  typeof value.at === "number" &&
  isWorkflow(value.workflow) &&
  (value.origin === undefined || isWorkflow(value.origin));
