// The playbooks as the person sees them: as the main process told them last, with the changes that it can't know yet.
import { create } from "zustand";
import { changeAgain, newRule, type PlaybookRule, sameRules } from "../../../shared/library/playbook";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";
import { run, toast } from "../../ui/toasts";
import { show } from "../showing";

/** A project's folder; null for the playbook of all projects. */
export type Scope = string | null;
type Rules = readonly PlaybookRule[];

interface Book {
  told: Rules;
  /** With what isn't saved yet. It outlives the library window: the last letter typed there is saved, too. */
  mine?: Rules;
}

const EMPTY: Book = { told: [] };

interface Books {
  books: ReadonlyMap<Scope, Book>;
  /** Another number each time the main process told of rules: what it works out of them may be different, too. */
  version: number;
}

const useBooks = create<Books>(() => ({ books: new Map(), version: 0 }));

const bookOf = (scope: Scope): Book => useBooks.getState().books.get(scope) ?? EMPTY;
const rulesIn = ({ told, mine }: Book): Rules => mine ?? told;

export const useRules = (scope: Scope): Rules => useBooks(({ books }) => rulesIn(books.get(scope) ?? EMPTY));
export const usePlaybookVersion = (): number => useBooks(({ version }) => version);
export const rulesNow = (scope: Scope): Rules => rulesIn(bookOf(scope));

const withBook = (scope: Scope, book: Book): Books["books"] => new Map(useBooks.getState().books).set(scope, book);

/** What came while a save is on its way: its answer says all of that, and this window's changes besides. */
const meanwhile = new Map<Scope, Rules | undefined>();

function hear(scope: Scope, told: Rules): void {
  if (meanwhile.has(scope)) meanwhile.set(scope, told);
  else take(scope, bookOf(scope).told, told);
}

/** `known` are the rules from which `told` came to be: what the person changed since goes on top. */
function take(scope: Scope, known: Rules, told: Rules): void {
  const { mine } = bookOf(scope);
  const book: Book = mine && mine !== known ? { told, mine: changeAgain(known, mine, told, tellOf) } : { told };
  useBooks.setState(({ version }) => ({ books: withBook(scope, book), version: version + 1 }));
}

const tellOf = ({ id, when }: PlaybookRule) =>
  toast(
    when
      ? `Your words for ${id} replaced those of another window: “${when}”`
      : `Another window had emptied the words for ${id}. Yours stand.`,
  );

const savers = new Map<Scope, () => Promise<void>>();

/** One at a time, so that what was typed last is saved last. What fails goes along with the next change. */
function save(scope: Scope): void {
  let saver = savers.get(scope);
  if (!saver) {
    saver = oneAtATime(() => run(() => send(scope)));
    savers.set(scope, saver);
  }
  void saver();
}

async function send(scope: Scope): Promise<void> {
  const { told, mine } = bookOf(scope);
  if (!mine) return;
  meanwhile.set(scope, undefined);
  try {
    const now = await qm.library.setPlaybook(scope, [...mine], [...told]);
    meanwhile.delete(scope);
    if (sameRules(now, mine)) return take(scope, mine, now);
    // Another window was first: the changes are made again on what it saved.
    take(scope, told, now);
    save(scope);
  } catch (error) {
    const heard = meanwhile.get(scope);
    meanwhile.delete(scope);
    if (heard) hear(scope, heard);
    throw error;
  }
}

function edit(scope: Scope, change: (rules: Rules) => Rules): void {
  const book = bookOf(scope);
  useBooks.setState({ books: withBook(scope, { ...book, mine: change(rulesIn(book)) }) });
  save(scope);
}

export type RulePatch = Partial<Omit<PlaybookRule, "id">>;

export function changeRule(scope: Scope, id: string, patch: RulePatch): void {
  edit(scope, (rules) => rules.map((rule) => (rule.id === id ? { ...rule, ...patch } : rule)));
}

export function removeRule(scope: Scope, id: string): void {
  edit(scope, (rules) => rules.filter((rule) => rule.id !== id));
}

export function addRule(scope: Scope, id: string): void {
  edit(scope, (rules) => (rules.some((one) => one.id === id) ? rules : [...rules, newRule(id)]));
}

/** A way to mend a rule that doesn't work: by its sentence, by its firmness, or by leaving it to a workflow's step. */
export type RuleFix = "when" | "firm" | "step";

/** What can still be done about a rule: one that left the playbook, or is off, isn't told at all. */
export function fixesFor(rule: PlaybookRule | undefined): RuleFix[] {
  if (!rule || rule.mode === "off") return [];
  const fixes: Record<RuleFix, boolean> = {
    when: rule.mode === "on-demand",
    firm: rule.strength !== "hard",
    step: rule.mode !== "step",
  };
  return (["when", "firm", "step"] as const).filter((fix) => fixes[fix]);
}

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
