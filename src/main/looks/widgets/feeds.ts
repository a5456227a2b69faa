import type { ChatMod, FetchEntry } from "../../../shared/looks/look";
import type { ChatModState, FeedResult, Feeds } from "../../../shared/looks/state";

const AT_ONCE = 2;
/** The longest wait of an address that fails. */
const MAX_WAIT_MS = 600_000;

/** What one widget wants to be loaded. */
export interface Wanted {
  /** "current:" or "draft:" and the widget's id. */
  key: string;
  fetch: FetchEntry[];
}

interface Job {
  key: string;
  entry: FetchEntry;
  /** In a row. */
  fails: number;
  result?: FeedResult;
  stop(): void;
  stopped: boolean;
}

interface FeedsDeps {
  /** Always gives a result. */
  fetch(url: string): Promise<FeedResult>;
  onUpdate(key: string, feed: string, result: FeedResult): void;
}

/** The widgets that load data now: a draft's only once the person let it. */
export function loadingWidgets({ current, draft, draftData }: ChatModState): Wanted[] {
  const of = (which: string, look: ChatMod | null) =>
    (look?.widgets ?? [])
      .filter(({ fetch }) => fetch.length > 0)
      .map(({ id, fetch }) => ({ key: `${which}:${id}`, fetch }));
  return [...of("current", current), ...of("draft", draftData ? draft : null)];
}

/** Loads what widgets want, again and again, and a failing address less and less often. */
export function createWidgetFeeds({ fetch, onUpdate }: FeedsDeps) {
  const jobs = new Map<string, Job>();
  const queue: Job[] = [];
  let running = 0;

  function begin(): void {
    while (running < AT_ONCE) {
      const job = queue.shift();
      if (!job) return;
      if (!job.stopped) void load(job);
    }
  }

  async function load(job: Job): Promise<void> {
    running++;
    const result = await fetch(job.entry.url);
    running--;
    // Nobody wants it any more.
    if (!job.stopped) {
      job.result = result;
      job.fails = result.ok ? 0 : job.fails + 1;
      const { every, id } = job.entry;
      const wait = every * 1000 * 2 ** job.fails;
      const timer = setTimeout(again, result.ok ? wait : Math.min(wait, MAX_WAIT_MS), job);
      job.stop = () => clearTimeout(timer);
      onUpdate(job.key, id, result);
    }
    begin();
  }

  function again(job: Job): void {
    queue.push(job);
    begin();
  }

  function drop(name: string, job: Job): void {
    job.stopped = true;
    job.stop();
    jobs.delete(name);
  }

  return {
    /** Begins what is new, stops what isn't wanted any more, and leaves the rest as it is. */
    sync(wanted: Wanted[]): void {
      const now = new Map<string, Pick<Job, "key" | "entry">>();
      for (const { key, fetch } of wanted) for (const entry of fetch) now.set(`${key}/${entry.id}`, { key, entry });
      for (const [name, job] of jobs) {
        const entry = now.get(name)?.entry;
        if (entry?.url !== job.entry.url || entry.every !== job.entry.every) drop(name, job);
      }
      for (const [name, next] of now) {
        if (jobs.has(name)) continue;
        const job: Job = { ...next, fails: 0, stop() {}, stopped: false };
        jobs.set(name, job);
        queue.push(job);
      }
      begin();
    },
    /** The latest result of each load. */
    state(): Feeds {
      const feeds: Feeds = {};
      for (const { key, entry, result } of jobs.values()) {
        if (result) feeds[key] = { ...feeds[key], [entry.id]: result };
      }
      return feeds;
    },
    stop(): void {
      for (const [name, job] of jobs) drop(name, job);
    },
  };
}
