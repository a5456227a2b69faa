// The log of all tasks. It is read once and then only what was added, what the app itself wrote as well.
import { setImmediate as nextTurn } from "node:timers/promises";
import { type RunEvent, runEvent } from "../../shared/workflows/events";
import { type Commit, createFold, type RunFold } from "../../shared/workflows/fold";
import { jsonLog } from "../base/files";
import { logReader } from "../base/logReader";

/** So many events are folded without a pause. */
const PIECE = 2_000;

/** Runs are read-only: one that goes on becomes a new record. */
export function createRunLog(file: string) {
  const log = jsonLog(file);
  const reader = logReader(file, runEvent);
  let events: readonly RunEvent[] = [];
  let fold = createFold();
  let isRead = false;
  /** What is being decided. */
  let decided: RunEvent[] | undefined;

  /** Who goes through a branch's commits asks thousands of times in one go: the file is looked at once for all of that. */
  function readOn(): void {
    if (isRead) return;
    isRead = true;
    queueMicrotask(() => {
      isRead = false;
    });
    const read = reader.readNow();
    if (read === events) return;
    events = read;
    fold = createFold();
  }

  /** The runs as the file has them now, or after so many events more. */
  function now(most = Number.POSITIVE_INFINITY): RunFold {
    readOn();
    const end = Math.min(events.length, fold.version() + most);
    for (let at = fold.version(); at < end; at += 1) fold.add(events[at]!);
    return fold;
  }

  /** A long log is gone through in pieces: the app starts meanwhile. */
  async function readAll(): Promise<void> {
    await reader.read();
    while (now(PIECE).version() < events.length) await nextTurn();
  }

  /** The agent's runs, newest first. */
  const mine = (agentId: string) => now().ofAgent(agentId);
  return {
    /** Settles when a long log has been read; until then whoever asks has to wait for it. */
    ready: readAll(),
    /** What is given together is written at one stroke: an app that is killed leaves all of it or nothing. */
    append(...added: RunEvent[]): void {
      isRead = false;
      if (decided) {
        for (const event of added) now().add(event);
        decided.push(...added);
      } else log.append(...added);
    },
    /** The same for all that is appended while it decides, which counts at once. */
    together(decide: () => void): void {
      decided = [];
      try {
        decide();
        log.append(...decided);
      } catch (error) {
        // What didn't get into the file never was.
        if (decided.length > 0) events = [];
        throw error;
      } finally {
        decided = undefined;
        isRead = false;
      }
    },
    // What each of these tells, `fold.ts` says.
    runs: () => now().all(),
    byId: (runId: string) => now().byId(runId),
    mine,
    /** The newest of its runs that is open. */
    openRun: (agentId: string) => mine(agentId).find(({ status }) => status === "open"),
    open: () => now().open,
    version: () => now().version(),
    changedSince: (version: number, until?: number) => now().changedSince(version, until),
    runWith: (sha?: string) => now().runWith(sha),
    workIn: (commit: Commit) => now().workIn(commit),
    ownerOf: (agentId: string, head?: string) => now().ownerOf(agentId, head),
  };
}
