// A todo service for tests: boards in an empty folder, and agents that are what the test says.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { TaskWork } from "../../shared/todos/progress";
import type { TurnNow } from "../agents";
import { createActors } from "./actors";
import { createAgentsTodos } from "./agents";
import { createBoards } from "./boards";
import { createFinished } from "./finished";
import { createMessages } from "./messages";
import { createPersonsTodos } from "./person";
import { createTracking } from "./tracking";

export const FOLDER = "/work/shop";

/** Agents are known by their names. `ready`: all runs have been read. */
export function testTodos(names = ["rue", "fen"], ready = Promise.resolve()) {
  const dir = mkdtempSync(join(tmpdir(), "todos-"));
  const pushed: string[] = [];
  const noted: string[] = [];
  const tidied: string[] = [];
  const items: ChatItem[] = [];
  // An agent without an entry here has no turn, which is how does() puts it to sleep.
  const turns = new Map<string, Pick<TurnNow, "activity" | "since" | "background">>();
  const none: TaskWork = { commits: [], files: [] };
  // The test changes this object, and the callbacks below read it at each call, so a change made
  // after testTodos returned still counts. With workedAt at infinity, office.work is found for
  // whatever since; with workedAt 100, a look since 101 finds none.
  const office = { work: none, workedAt: Number.POSITIVE_INFINITY, maxLists: 0, hasSteps: false, meanwhile: () => {} };
  const records = names.map((name) => ({ id: name, name, repoPath: FOLDER }) as AgentRecord);

  // The key is the folder without its leading slash, so pushed collects "work/shop" for FOLDER.
  const boards = createBoards({ dir, projectKey: (folder) => folder.slice(1), onChange: (key) => pushed.push(key) });
  onTestFinished(async () => {
    // Closing is awaited before the folder is removed, so that the boards don't lose it while they
    // still finish something.
    await boards.close();
    rmSync(dir, { recursive: true, force: true });
  });
  const actors = createActors(() => records);
  const messages = createMessages(() => items);
  const finished = createFinished({
    ...{ boards, messages },
    workSince: async (_, since) => (since <= office.workedAt ? office.work : none),
    // push returns the new length, at least 1, so this notes the id and reports success.
    tidyOne: async (_, id) => tidied.push(id) > 0,
    remember: (_, text) => noted.push(text),
    // Nothing waits here: meanwhile runs in place of the pause, so a test can change the board or
    // the work between two looks of finished.
    pause: async () => office.meanwhile(),
  });
  const maxLists = () => office.maxLists;
  const shared = { boards, actors, messages, finished, maxLists, ready };
  return {
    ...{ office, pushed, noted, tidied, items, records, boards, finished, actors, messages },
    ...createPersonsTodos(boards, actors, (id) => turns.get(id)?.activity === "thinking"),
    ...createAgentsTodos(shared),
    ...createTracking({ ...shared, turnOf: (id) => turns.get(id), hasSteps: () => office.hasSteps, activeAt: () => 0 }),
    /** What an agent does from now on; nothing while it sleeps. */
    does(id: string, activity?: TurnNow["activity"], ...subagents: string[]) {
      // One millisecond ahead, the turn starts later than whatever was stamped just before this
      // call, even within the same millisecond.
      if (activity) turns.set(id, { activity, since: Date.now() + 1, background: { subagents, commands: 0 } });
      else turns.delete(id);
    },
    /** The board in a line: each task's number, state and marks. */
    async tasks() {
      const { todos } = await boards.board(FOLDER);
      return todos
        .map(({ id, status, stale, closedBy }) => [id, status, stale && "stale", closedBy].filter(Boolean).join(" "))
        .join(", ");
    },
  };
}
