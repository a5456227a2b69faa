// The playbooks as the person sees them: as the main process told them last, with the changes that it can't know yet.
import { create } from "zustand";
import type { PlaybookRule } from "../../shared/library/playbook";
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { show } from "./showing";

/** A project's folder; null for the playbook of all projects. */
export type Scope = string | null;
type Rules = readonly PlaybookRule[];

/** A change to one rule: it can be made again on rules that another window changed meanwhile. */
type Edit = (rules: Rules) => Rules;

interface Book {
  told: Rules;
  /** What isn't saved yet. It outlives the library window: the last letter typed there is saved, too. */
  edits: readonly Edit[];
  /** Both together. */
  rules: Rules;
}

const EMPTY: Book = { told: [], edits: [], rules: [] };

interface Books {
  books: ReadonlyMap<Scope, Book>;
  /** Another number each time the main process told of rules: what it works out of them may be different, too. */
  version: number;
}

const useBooks = create<Books>(() => ({ books: new Map(), version: 0 }));

const bookOf = (scope: Scope): Book => useBooks.getState().books.get(scope) ?? EMPTY;

export const useRules = (scope: Scope): Rules => useBooks(({ books }) => (books.get(scope) ?? EMPTY).rules);
export const usePlaybookVersion = (): number => useBooks(({ version }) => version);
export const rulesNow = (scope: Scope): Rules => bookOf(scope).rules;

const withBook = (scope: Scope, told: Rules, edits: readonly Edit[]): Books["books"] =>
  new Map(useBooks.getState().books).set(scope, {
    told,
    edits,
    rules: edits.reduce((rules, edit) => edit(rules), told),
  });

function hear(scope: Scope, told: Rules, edits = bookOf(scope).edits): void {
  useBooks.setState(({ version }) => ({ books: withBook(scope, told, edits), version: version + 1 }));
}

const savers = new Map<Scope, () => Promise<void>>();

/** One at a time, so that what was typed last is saved last. What fails goes along with the next change. */
function save(scope: Scope): void {
  let saver = savers.get(scope);
  if (!saver) {
    saver = oneAtATime(() =>
      run(async () => {
        const { edits, rules } = bookOf(scope);
        if (edits.length === 0) return;
        const told = await qm.library.setPlaybook(scope, [...rules]);
        hear(scope, told, bookOf(scope).edits.slice(edits.length));
      }),
    );
    savers.set(scope, saver);
  }
  void saver();
}

function edit(scope: Scope, change: Edit): void {
  const { told, edits } = bookOf(scope);
  useBooks.setState({ books: withBook(scope, told, [...edits, change]) });
  save(scope);
}

export type RulePatch = Partial<Omit<PlaybookRule, "id">>;

export function changeRule(scope: Scope, id: string, patch: RulePatch): void {
  edit(scope, (rules) => rules.map((rule) => (rule.id === id ? { ...rule, ...patch } : rule)));
}

export function removeRule(scope: Scope, id: string): void {
  edit(scope, (rules) => rules.filter((rule) => rule.id !== id));
}

/** The agent judges itself when it applies, until the person says more. */
export function addRule(scope: Scope, id: string): void {
  const rule: PlaybookRule = { id, mode: "on-demand", when: "", strength: "soft" };
  edit(scope, (rules) => (rules.some((one) => one.id === id) ? rules : [...rules, rule]));
}

/** A way to mend a rule that doesn't work: by its sentence, by its firmness, or by leaving it to a workflow's step. */
export type RuleFix = "when" | "firm" | "step";

/** Mends the rule in the playbook that has it, the project's before that of all. */
export function fixRule(folder: Scope, id: string, fix: RuleFix): void {
  const scope = [folder, null].find((one) => rulesNow(one).some((rule) => rule.id === id));
  if (scope === undefined) return;
  if (fix === "when") show({ section: "playbook", everywhere: scope === null, point: id });
  else changeRule(scope, id, fix === "firm" ? { strength: "hard" } : { mode: "step" });
}

/** Loads the playbook of all projects and that of the open one, and hears what other windows change in them. */
export function followPlaybooks(folder: string | undefined): () => void {
  let stopped = false;
  const load = () =>
    run(async () => {
      const { global, workspace } = await qm.library.playbook(folder);
      if (stopped) return;
      hear(null, global);
      if (folder) hear(folder, workspace);
    });
  void load();
  const stops = [qm.onPlaybook((scope, rules) => hear(scope, rules)), qm.onReconnected(() => void load())];
  return () => {
    stopped = true;
    for (const stop of stops) stop();
  };
}
