// What the lines of the use log add up to. Each line is counted once, as it comes: the log only grows.
import {
  type AgentStats,
  type ItemStats,
  type ItemUsage,
  isUse,
  type LibraryStats,
  type LibraryUse,
  type UseCounts,
  type UsesByProgram,
} from "../../shared/library/uses";
import { DAY } from "../../shared/times";

const DAYS = 30;
const { compare } = new Intl.Collator();

const none = (): UseCounts => ({
  delivered: 0,
  triggered: 0,
  answered: 0,
  used: 0,
  declined: 0,
  related: 0,
  relatedAnswered: 0,
});

interface ItemTally extends UseCounts {
  id: string;
  reasons: string[];
  /**
   * By provider id; these counters rise together with the item's own.
   */
  providers: Map<string, UseCounts & { id: string }>;
  /** Once for each turn of an agent. */
  uses: LibraryUse[];
  /**
   * Stays when old uses are dropped; 0 means that no use was counted.
   */
  lastUse: number;
}

const newItem = (id: string): ItemTally => ({
  ...none(),
  id,
  reasons: [],
  providers: new Map(),
  uses: [],
  lastUse: 0,
});

/** A launch of an agent, as far as its lines are counted. */
interface Launch {
  /**
   * Tells one launch of an agent from the next; lines without a launch share undefined.
   */
  at: number | undefined;
  /** The last turn in which it used each item. */
  used: Map<string, number>;
  /** Where it was pointed at items and hasn't used them yet. */
  open: { id: string; turn: number; count(): void }[];
}

export type Tally = ReturnType<typeof createTally>;

/**
 * Lines must be added in the order they were logged: whether a pointing is answered depends on the
 * uses seen before and after it. Items and agents keep their counters for good, while for each
 * agent only the latest launch is remembered.
 */
export function createTally() {
  const items = new Map<string, ItemTally>();
  const agents = new Map<string, AgentStats>();
  const launches = new Map<string, Launch>();

  function add(use: LibraryUse): void {
    if (use.how === "started") return;
    const { item, counts } = countersOf(use);
    // One line raises the same counter three times: for the item, for its provider within the
    // item, and for the agent.
    const count = (key: keyof UseCounts) => {
      for (const each of counts) each[key]++;
    };
    if (use.how === "delivered") count("delivered");
    if (use.how === "triggered") countPointing(use, count);
    if (use.how === "skipped") {
      count("declined");
      if (use.reason) item.reasons.push(use.reason);
    }
    if (isUse(use.how)) {
      count("used");
      countUse(use, item);
    }
  }

  function countersOf({ id, agent, name, provider }: LibraryUse) {
    const item = items.get(id) ?? newItem(id);
    const ofProvider = item.providers.get(provider) ?? { ...none(), id: provider };
    // An agent keeps the name and provider of its first counted line.
    const ofAgent = agents.get(agent) ?? { ...none(), id: agent, name, provider };
    items.set(id, item);
    item.providers.set(provider, ofProvider);
    agents.set(agent, ofAgent);
    return { item, counts: [item, ofProvider, ofAgent] };
  }

  function launchOf({ agent, launch }: LibraryUse): Launch {
    const last = launches.get(agent);
    if (last && last.at === launch) return last;
    // A new launch replaces the last one, and pointings still open there stay unanswered.
    const next: Launch = { at: launch, used: new Map(), open: [] };
    launches.set(agent, next);
    return next;
  }

  /** It is answered by a use of the item in the same turn or later, before the agent's program ends. */
  function countPointing(use: LibraryUse, count: (key: keyof UseCounts) => void): void {
    const { id, turn, related } = use;
    count("triggered");
    if (related) count("related");
    // Without a turn there is no telling what came later, so it counts as triggered and can't be
    // answered.
    if (turn === undefined) return;
    const answered = () => {
      count("answered");
      if (related) count("relatedAnswered");
    };
    const { used, open } = launchOf(use);
    // The use may be logged before the pointing. If the item was last used in turn 4, a pointing
    // in turn 4 is answered at once, while one in turn 5 waits. The -1 stands for an item not used
    // yet.
    if ((used.get(id) ?? -1) >= turn) answered();
    else open.push({ id, turn, count: answered });
  }

  function countUse(use: LibraryUse, item: ItemTally): void {
    const { id, turn, t } = use;
    if (turn !== undefined) {
      const launch = launchOf(use);
      const again = launch.used.get(id) === turn;
      launch.used.set(id, turn);
      // One use can answer several: a use in turn 4 closes pointings from turns 2 and 3, but not
      // one from turn 5.
      const isAnswer = (pointing: Launch["open"][number]) => pointing.id === id && pointing.turn <= turn;
      for (const pointing of launch.open.filter(isAnswer)) pointing.count();
      launch.open = launch.open.filter((pointing) => !isAnswer(pointing));
      // A second use in the same turn has already raised `used`, but isn't listed again. So `used`
      // in stats can be higher than `used` in usage.
      if (again) return;
    }
    item.uses.push(use);
    item.lastUse = Math.max(item.lastUse, t);
  }

  const used = () =>
    [...items.values()].filter((item) => item.used > 0).sort((a, b) => b.used - a.used || compare(a.id, b.id));

  return {
    add,
    stats: (): LibraryStats => ({
      items: [...items.values()].map(shown),
      agents: [...agents.values()],
      top: used().map(shown),
    }),
    byProgram: (): UsesByProgram[] =>
      used().map(({ id, providers, used: total }) => {
        // Uses by other providers are in the total only, so the two needn't add up to it.
        const by = (provider: string) => providers.get(provider)?.used ?? 0;
        return { id, claude: by("claude"), agy: by("agy"), total };
      }),
    /** The last 30 days. */
    usage: (now: number): ItemUsage[] =>
      [...items.values()].flatMap((item) => {
        // Older uses are dropped for good, which keeps the list short. An item whose uses are all
        // older is still shown, with 0 uses and its last time.
        item.uses = item.uses.filter(({ t }) => t >= now - DAYS * DAY);
        return item.lastUse > 0 ? usageOf(item, now) : [];
      }),
  };
}

/**
 * Leaves out what only usage needs, and turns the map of providers into a list.
 */
const shown = ({ uses, lastUse, providers, ...item }: ItemTally): ItemStats => ({
  ...item,
  providers: [...providers.values()],
});

function usageOf({ id, uses, lastUse }: ItemTally, now: number): ItemUsage {
  const days = Array<number>(DAYS).fill(0);
  const who = new Map<string, string>();
  const projects = new Map<string, number>();
  for (const { t, agent, name, workspace } of uses) {
    const daysAgo = Math.max(0, Math.floor((now - t) / DAY));
    // The last place is the newest day, counted back from now. A use 2.5 days ago has daysAgo 2
    // and goes to place 27; one exactly 30 days ago would get -1 and is put in place 0. A time in
    // the future counts as today.
    days[Math.max(0, DAYS - 1 - daysAgo)]!++;
    // Each agent is listed once, under the name in its first remaining use, while `agents` below
    // holds every different name.
    if (!who.has(agent)) who.set(agent, name);
    projects.set(workspace, (projects.get(workspace) ?? 0) + 1);
  }
  const different = (names: (string | undefined)[]) => [...new Set(names.filter((name) => name !== undefined))].sort();
  return {
    id,
    used: uses.length,
    last: lastUse,
    days,
    agents: different(uses.map(({ name }) => name)),
    accounts: different(uses.map(({ account }) => account)),
    who: [...who].map(([id, name]) => ({ id, name })).sort((a, b) => compare(a.name, b.name)),
    projects: [...projects].map(([key, used]) => ({ key, used })),
  };
}
