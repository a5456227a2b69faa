import { join } from "node:path";
import { isRecord } from "../../shared/clean";
import { isRule, merge, type PlaybookRule, sameRules } from "../../shared/library/playbook";
import { type OwnJson, ownJson } from "./ownJson";

export type Playbooks = ReturnType<typeof createPlaybooks>;

/** The playbook for all projects, and one for each project that has its own; `root` is the library's folder. */
export function createPlaybooks(root: string, keyOf: (project: string) => string) {
  const files = new Map<string, OwnJson<PlaybookRule[]>>();

  function fileOf(project?: string): OwnJson<PlaybookRule[]> {
    const name = project ? join("workspaces", keyOf(project)) : "global";
    const known = files.get(name) ?? ownJson(join(root, "playbooks", `${name}.json`), rulesIn, []);
    files.set(name, known);
    return known;
  }

  const read = (project?: string): readonly PlaybookRule[] => fileOf(project).read();
  const rulesFor = (project?: string): PlaybookRule[] => merge([read(), ...(project ? [read(project)] : [])]);
  return {
    read,
    /** All that holds for a project: its own rules over those for all. */
    rulesFor,
    /** The items that agents of the project may read. */
    chosenIn: (project?: string): ReadonlySet<string> =>
      new Set(rulesFor(project).flatMap(({ id, mode }) => (mode === "off" ? [] : id))),
    /** When one of the two last changed. */
    changedAt: (project: string): number => Math.max(fileOf().changedAt(), fileOf(project).changedAt()),
    /** `opened` are the rules that the person had before them: where others changed them since, those stand and come back. */
    save(project: string | undefined, rules: readonly unknown[], opened?: readonly unknown[]): PlaybookRule[] {
      const sent = rules.filter(isRule).map(({ id, mode, when, strength }) => ({ id, mode, when, strength }));
      const now = read(project);
      // No rules at all may be a file that can't be read any more: the window still has what stood there.
      if (opened && now.length > 0 && !sameRules(opened.filter(isRule), now)) return [...now];
      fileOf(project).write({ rules: sent });
      return sent;
    },
  };
}

const rulesIn = (content: unknown): PlaybookRule[] | undefined =>
  isRecord(content) && Array.isArray(content.rules) ? content.rules.filter(isRule) : undefined;
