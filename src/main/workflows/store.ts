// The workflows that a project can use: its own files, those for all projects, and the built-in one. The files are looked
// at each time, so one that was edited by hand counts at once.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import {
  endedId,
  isWorkflowId,
  type Scope,
  STANDARD,
  WORKFLOW_ID_MAX,
  type WorkflowDef,
} from "../../shared/workflows/definition";
import type { WorkflowEntry } from "../../shared/workflows/entries";
import { statOf, writeKept, writeNew } from "../base/files";
import { parseWorkflow } from "./checker";

const FILE_MAX = 100_000;
/** Its presence says that the person deleted the built-in workflow. */
const DELETED = ".built-in-standard-deleted";
const { compare } = new Intl.Collator();

/** Where a workflow is kept. */
export type Place = Exclude<Scope, "built-in">;

export type WorkflowStore = ReturnType<typeof createStore>;

export function createStore(globalDir: string) {
  const mark = join(globalDir, DELETED);
  const deletedBuiltIn = () => existsSync(mark);

  function dirFor(project: string | undefined, place: Place): string {
    if (place === "global") return globalDir;
    if (!project) throw new Refusal("Open a project first.");
    return join(project, ".quillmoor", "workflows");
  }

  /** What the project can use: Standard, the others by name, and then the files that have problems. */
  function list(project?: string): WorkflowEntry[] {
    const found = [...(project ? read(dirFor(project, "project"), "project") : []), ...read(globalDir, "global")];
    const byId = new Map<string, WorkflowEntry & { workflow: WorkflowDef }>();
    for (const entry of found) {
      if (!entry.workflow) continue;
      const first = byId.get(entry.id);
      if (first) first.overrides ??= "global";
      else byId.set(entry.id, { ...entry, workflow: entry.workflow });
    }
    const own = byId.get(STANDARD.id);
    byId.delete(STANDARD.id);
    const builtIn: WorkflowEntry[] = deletedBuiltIn()
      ? []
      : [{ id: STANDARD.id, scope: "built-in", workflow: STANDARD }];
    return [
      ...(own ? [{ ...own, overrides: "built-in" as const }] : builtIn),
      ...[...byId.values()].sort((a, b) => compare(a.workflow.name, b.workflow.name)),
      ...found.filter(({ workflow }) => !workflow).sort((a, b) => compare(a.id, b.id)),
    ];
  }

  /** Writes a copy under an id that is free there. */
  function copyTo(dir: string, workflow: WorkflowDef, place: Place, keepId = false): WorkflowEntry {
    const isFree = (id: string) => !existsSync(join(dir, `${id}.json`));
    let copy = workflow;
    if (!keepId || !isFree(workflow.id)) {
      let n = 1;
      while (!isFree(copyId(workflow.id, n))) n += 1;
      copy = { ...workflow, id: copyId(workflow.id, n), name: `${workflow.name.slice(0, 53)} (copy)` };
    }
    mkdirSync(dir, { recursive: true });
    // One that appeared meanwhile is never written over.
    writeNew(join(dir, `${copy.id}.json`), fileText(copy));
    return written(dir, copy.id, place);
  }

  function save(
    project: string | undefined,
    workflow: WorkflowDef,
    to: Place,
    { replace = false } = {},
  ): WorkflowEntry {
    const text = fileText(workflow);
    const checked = parseWorkflow(text);
    if (!checked.ok) throw new Refusal(checked.problems.join(" "));
    const dir = dirFor(project, to);
    const file = join(dir, `${workflow.id}.json`);
    if (!replace && existsSync(file)) {
      throw new Refusal(`There is already a workflow "${workflow.id}" in that place.`);
    }
    writeKept(file, text);
    return written(dir, workflow.id, to);
  }

  return {
    list,
    dirFor,
    save,

    duplicate(project: string | undefined, id: string, to: Place): WorkflowEntry {
      checkId(id);
      const dir = dirFor(project, to);
      const source = list(project).find((entry) => entry.id === id);
      return copyTo(dir, readable(source, "copied"), to);
    },

    /** Takes over a workflow that another project keeps for itself. */
    importFrom(source: string, id: string, project: string | undefined, to: Place): WorkflowEntry {
      checkId(id);
      const dir = dirFor(project, to);
      const entry = read(dirFor(source, "project"), "project").find((each) => each.id === id);
      return copyTo(dir, readable(entry, "imported"), to, id !== STANDARD.id);
    },

    /** What the other projects keep for themselves. */
    others: (projects: readonly string[], current?: string): { project: string; workflows: WorkflowEntry[] }[] =>
      projects
        .filter((project) => project !== current)
        .map((project) => ({
          project,
          workflows: read(dirFor(project, "project"), "project").filter(({ workflow }) => workflow),
        })),

    /** As its file has it: some steps are read as others, and a save writes them so. */
    written({ file, workflow }: WorkflowEntry): WorkflowDef | undefined {
      try {
        return workflow && file ? JSON.parse(readFileSync(file, "utf8")) : workflow;
      } catch {
        return workflow;
      }
    },

    /** The id and the file stay: tasks and projects refer to them. Of what the file says only the name changes. */
    rename(project: string | undefined, id: string, scope: Scope, name: string): WorkflowEntry {
      const title = name.trim();
      if (!title) throw new Refusal("Give the workflow a name.");
      if (title.length > 60) throw new Refusal("A name is up to 60 characters.");
      checkId(id);
      const place: Place = scope === "project" ? "project" : "global";
      const dir = dirFor(project, place);
      const file = join(dir, `${id}.json`);
      const builtIn = scope === "built-in" && id === STANDARD.id ? STANDARD : undefined;
      const isThere = existsSync(file);
      if (isThere ? !entryOf(dir, `${id}.json`, place)?.workflow : !builtIn) throw new Refusal("No such workflow.");
      const workflow: WorkflowDef = isThere ? JSON.parse(readFileSync(file, "utf8")) : builtIn;
      return save(project, { ...workflow, name: title }, place, { replace: true });
    },

    /** Removing Standard, wherever it lies, removes the built-in one with it. */
    remove(project: string | undefined, id: string, place: Place): void {
      checkId(id);
      const file = join(dirFor(project, place), `${id}.json`);
      if (id === STANDARD.id) {
        mkdirSync(globalDir, { recursive: true });
        writeFileSync(mark, "");
      } else if (!existsSync(file)) throw new Refusal("No such workflow.");
      rmSync(file, { force: true });
    },
  };
}

/** The entries of one folder, by file name; none when it isn't there. */
function read(dir: string, place: Place): WorkflowEntry[] {
  let names: string[];
  try {
    names = readdirSync(dir);
  } catch {
    return [];
  }
  return names
    .filter((name) => name.endsWith(".json"))
    .sort()
    .flatMap((name) => entryOf(dir, name, place) ?? []);
}

/** Each push has every window ask for the workflows: a file that didn't change is only looked at. */
const known = new Map<string, { stamp: string; entry: WorkflowEntry }>();

/** One file; undefined when there is none. */
function entryOf(dir: string, name: string, scope: Place): WorkflowEntry | undefined {
  const file = join(dir, name);
  const stats = statOf(file);
  if (!stats?.isFile()) return undefined;
  const stamp = `${stats.mtimeMs}:${stats.ctimeMs}:${stats.size}:${stats.ino}`;
  const before = known.get(file);
  if (before?.stamp === stamp) return before.entry;
  const entry = readEntry(file, name, scope, stats.size);
  known.set(file, { stamp, entry });
  return entry;
}

function readEntry(file: string, name: string, scope: Place, size: number): WorkflowEntry {
  const entry = { id: name.slice(0, -".json".length), scope, file };
  if (size > FILE_MAX) return { ...entry, problems: ["The file is larger than 100 KB."] };
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch {
    return { ...entry, problems: ["The file can't be read."] };
  }
  const hash = createHash("sha256").update(text).digest("hex").slice(0, 16);
  const read = parseWorkflow(text);
  if (!read.ok) return { ...entry, hash, problems: read.problems };
  const { workflow } = read;
  if (workflow.id !== entry.id) {
    const problem = `The id "${workflow.id}" does not match the file name "${name}". Rename the file or the id.`;
    return { ...entry, hash, problems: [problem] };
  }
  return { ...entry, hash, workflow };
}

/** The entry of a file just written. */
function written(dir: string, id: string, place: Place): WorkflowEntry {
  const entry = entryOf(dir, `${id}.json`, place);
  if (!entry) throw new Refusal("No such workflow.");
  return entry;
}

const fileText = (workflow: WorkflowDef) => `${JSON.stringify(workflow, null, 2)}\n`;

/** The id of a workflow's nth copy. */
const copyId = (id: string, n: number): string =>
  endedId(id.slice(0, 33), n === 1 ? "-copy" : `-copy-${n}`, WORKFLOW_ID_MAX);

function checkId(id: string): void {
  if (!isWorkflowId(id)) throw new Refusal("Not a valid workflow id.");
}

function readable(entry: WorkflowEntry | undefined, what: "copied" | "imported"): WorkflowDef {
  if (!entry) throw new Refusal("No such workflow.");
  if (!entry.workflow) throw new Refusal(`That file has problems, so it cannot be ${what}.`);
  return entry.workflow;
}
