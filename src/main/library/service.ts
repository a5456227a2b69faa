// The library as agents meet it: what each begins with, when it is reminded, and what it does about it.

import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { AgentRecord } from "../../shared/agents";
import { inTurn } from "../../shared/inTurn";
import { isUse, type LibraryUse, type UseHow } from "../../shared/library/uses";
import { matchItems } from "../../shared/matching";
import { TOOL } from "../../shared/mcp/office";
import { writeWhole } from "../base/files";
import { shared } from "../base/once";
import { SOME_TIME } from "../providers/rulebook";
import { buildCatalog, indexOf, type LibraryEntry } from "./agentIndex";
import { APP_IDS, FORMS_ID, VISUALS_ID } from "./builtIn";
import { compileFor } from "./compile";
import type { Playbooks } from "./playbooks";
import { writePluginFolder } from "./pluginFolder";
import type { Library } from "./store";
import type { UseLog } from "./useLog";

const REMINDED_EVERY = 6;
const CATALOG_EVERY = 10;
const LONG_PAUSE_MS = 3_600_000;
/** These speak of what only agents with the office's tools can do or read. */
const FOR_TOOLS = new Set([VISUALS_ID, FORMS_ID]);

interface ServiceDeps {
  library: Library;
  playbooks: Playbooks;
  log: UseLog;
  byId(agentId: string): AgentRecord | undefined;
  /** As the log names the agent's program and account. */
  runsOn(agent: AgentRecord): { provider: string; account: string };
  /** Names the project's files. */
  keyOf(project: string): string;
  /** The skills that the agent's task grants it. */
  grants(agentId: string): readonly string[];
  /** Those of the library's skills that the agent's program finds by itself. */
  ownSkills(agent: AgentRecord): Promise<ReadonlySet<string>>;
  onUse(agentId: string, how: UseHow, itemId: string): void;
  now?(): number;
}

/** What is known of an agent since its last launch. */
interface State {
  launch: number;
  /** How many prompts it has got. */
  turn: number;
  reminder: string;
  /** The rules that the log follows, the hard ones first. */
  firmIds: string[];
  /** Its program has made the conversation shorter: it may have forgotten what there is. */
  catalogDue: boolean;
  lastAt: number;
  /** What it used since it was launched, or since it forgot. */
  read: Set<string>;
}

export type LibraryService = ReturnType<typeof createLibraryService>;

export function createLibraryService(deps: ServiceDeps) {
  const { library, playbooks, log, byId, now = Date.now } = deps;
  const states = new Map<string, State>();
  /** Agents of one project that are prompted at the same moment share the look at its items. */
  const indexes = shared<LibraryEntry[]>(0);
  const noting = inTurn();

  /** What cannot be written or read here costs only itself: the agent is told all the rest. */
  async function attempt<T>(what: string, work: () => T | Promise<T>): Promise<T | undefined> {
    try {
      return await work();
    } catch (error) {
      console.error(`library, ${what}:`, error);
      return undefined;
    }
  }

  async function indexFor({ id, repoPath }: AgentRecord): Promise<LibraryEntry[]> {
    const granted = deps.grants(id);
    return indexes.get(JSON.stringify([repoPath, granted]), async () => {
      const rules = playbooks.rulesFor(repoPath);
      return indexOf(rules, granted, await library.some([...rules.map((rule) => rule.id), ...granted]));
    });
  }

  function note(agent: AgentRecord, uses: Pick<LibraryUse, "id" | "how" | "mode" | "words" | "reason" | "related">[]) {
    const { turn, launch } = states.get(agent.id) ?? {};
    const { provider, account } = deps.runsOn(agent);
    const who = { agent: agent.id, name: agent.name, provider, account, workspace: deps.keyOf(agent.repoPath) };
    log.add(...uses.map((use) => ({ ...who, ...use, turn, launch })));
    for (const { how, id } of uses) deps.onUse(agent.id, how, id);
  }

  /** Its skills: those that a rule names, and all others that are neither switched off for Claude nor ruled out. */
  async function skillsFor(agent: AgentRecord, ruled: readonly string[]) {
    const ruledOff = playbooks.rulesFor(agent.repoPath).filter(({ mode }) => mode === "off");
    const off = new Set([...library.claudeOff(), ...ruledOff.map(({ id }) => id)]);
    const [known, own] = await Promise.all([library.skillIds(), deps.ownSkills(agent)]);
    const given = new Set([...ruled, ...known.filter((id) => !off.has(id))]);
    return [...given].filter((id) => !own.has(id)).map((id) => ({ id, dir: library.skillDir(id) }));
  }

  async function prepare(agent: AgentRecord, canFetch: boolean) {
    const launch = now();
    const rules = playbooks.rulesFor(agent.repoPath).filter(({ id }) => canFetch || !FOR_TOOLS.has(id));
    const { core, reminder, hardIds, mediumIds, skills } = await compileFor(library, rules, { canFetch });
    const firmIds = [...hardIds, ...mediumIds];
    const state = { launch, turn: 0, reminder, firmIds, catalogDue: false, lastAt: launch, read: new Set<string>() };
    states.set(agent.id, state);

    const index = await indexFor(agent);
    const catalog = canFetch && index.some(({ mode }) => mode === "on-demand") && buildCatalog(index);
    const file = join(library.root, "catalog", `${deps.keyOf(agent.repoPath)}.md`);
    const written = await attempt("catalog", () => {
      if (catalog) writeWhole(file, `${catalog}\n`);
      return !!catalog;
    });
    const text = [core, written && whereCatalogLies(file)].filter(Boolean).join("\n\n");

    // Of the app's own items nobody needs to hear that agents were told of them.
    const theirs = index.filter(({ id }) => !APP_IDS.has(id));
    await attempt("log", () =>
      note(agent, [
        { id: "", how: "started", ...(theirs.length > 0 && { words: text }) },
        ...theirs
          .filter(({ mode }) => mode === "always")
          .map(({ id, mode }) => ({ id, how: "delivered" as const, mode })),
      ]),
    );
    const pluginFolder = await attempt("plugin folder", async () => {
      const ruled = skills.map(({ id }) => id);
      return writePluginFolder(join(library.root, "run"), agent.id, await skillsFor(agent, ruled));
    });
    return { text, pluginFolder };
  }

  async function remind(agentId: string, prompt: string): Promise<string> {
    const agent = byId(agentId);
    const state = states.get(agentId);
    if (!agent || !state) return "";
    state.turn++;
    const { turn, catalogDue, lastAt, reminder } = state;
    const due = turn % REMINDED_EVERY === 1 || catalogDue || now() - lastAt > LONG_PAUSE_MS;
    state.lastAt = now();
    const catalogTurn = catalogDue || turn % CATALOG_EVERY === 0;
    if (!due && !catalogTurn) return "";

    const index = await indexFor(agent);
    if (due) {
      // One agent after the other, with room for everybody else between them.
      await noting(() => nextTurn());
      await attempt("log", () => notePointings(agent, state, index, prompt));
    }
    const catalog = catalogTurn && index.some(({ mode }) => mode === "on-demand") && buildCatalog(index);
    if (catalog) state.catalogDue = false;
    return [due && reminder, catalog].filter(Boolean).join("\n");
  }

  /** Of the prompt, only whether it has words in common with the item is kept. */
  function notePointings(agent: AgentRecord, { firmIds, read }: State, index: LibraryEntry[], prompt: string): void {
    const entries = new Map(index.map((entry) => [entry.id, entry]));
    const pointed = firmIds.flatMap((id) => (read.has(id) ? [] : (entries.get(id) ?? [])));
    if (pointed.length === 0) return;
    const related = new Set(matchItems(prompt, index, index.length).map(({ id }) => id));
    note(
      agent,
      pointed.map(({ id, mode, when }) => {
        const words = `${id} (${when || SOME_TIME})`;
        return { id, how: "triggered", mode, words, related: related.has(id) };
      }),
    );
  }

  return {
    indexFor,
    prepare,
    remind,
    /** Its program made the conversation shorter: with the next prompt it is told all of it again. */
    refresh(agentId: string): void {
      const state = states.get(agentId);
      if (!state) return;
      state.catalogDue = true;
      state.read.clear();
    },
    /** It used an item, or passed it over. */
    record(agent: AgentRecord, id: string, how: UseHow, reason?: string): void {
      note(agent, [{ id, how, reason }]);
      if (isUse(how)) states.get(agent.id)?.read.add(id);
    },
    /** It is gone, or begins without the library. */
    async forget(agentId: string): Promise<void> {
      states.delete(agentId);
      await attempt("plugin folder", () => writePluginFolder(join(library.root, "run"), agentId, []));
    },
  };
}

const whereCatalogLies = (file: string): string =>
  `If you cannot recall what the library holds, read ${file}. The rules above say when each applies: you decide which apply to your task, read the one that does before the work it covers, and say with ${TOOL.library_skip} when you pass one over.`;
