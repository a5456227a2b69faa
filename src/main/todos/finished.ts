// What happens to a task after an agent finished it: its work is looked up and kept with it, and told to the project.
import { setTimeout as wait } from "node:timers/promises";
import type { MessageLink, Todo, TodoBoard } from "../../shared/todos/board";
import { changeTodo } from "../../shared/todos/find";
import { attachWork, knowledgeLine, type TaskWork, workedSince } from "../../shared/todos/progress";
import { removeTodo } from "../../shared/todos/tasks";
import { isYou } from "./actors";
import type { Boards } from "./boards";
import type { Messages } from "./messages";

/** A turn's last reply may be read a moment after its end. */
const REPLY_MS = 500;
/** A commit often comes later still. */
const LATE_MS = 1_500;

interface FinishedDeps {
  boards: Pick<Boards, "board" | "change">;
  messages: Pick<Messages, "last">;
  workSince(agentId: string, since: number): Promise<TaskWork>;
  /** Gives a finished request a title and a list; false when it didn't. */
  tidyOne(folder: string, id: string): Promise<boolean>;
  /** Notes a line for all agents of the project. */
  remember(folder: string, text: string, by: string): void;
  pause?(ms: number): Promise<unknown>;
}

export type Finished = ReturnType<typeof createFinished>;

const find = ({ todos }: TodoBoard, id: string): Todo | undefined => todos.find((todo) => todo.id === id);
const isEmpty = ({ commits, files }: TaskWork): boolean => commits.length === 0 && files.length === 0;
/** Nobody said that it was done, gave it a name or, as the person, did anything to it: it may have been a question. */
const isUnclaimed = ({ auto, closedAtTurnEnd, named, history }: Todo): boolean =>
  !!auto && !!closedAtTurnEnd && !named && !history.some(({ by, what }) => isYou(by) && what !== "created");
/** How an earlier turn did it is known. */
const hasWork = ({ doneHow, doneFiles, doneCommits }: Todo): boolean => !!(doneHow || doneFiles || doneCommits);

/** What the agent said when it finished a task then. */
function withReply(
  board: TodoBoard,
  id: string,
  doneAt: number | undefined,
  reply: MessageLink | undefined,
): TodoBoard {
  const todo = find(board, id);
  if (!reply || !todo || todo.doneAt !== doneAt || todo.doneLink?.itemId === reply.itemId) return board;
  const history = todo.history.map((entry) =>
    entry.what === "done" && entry.at === doneAt ? { ...entry, link: reply } : entry,
  );
  return changeTodo(board, id, () => ({ ...todo, doneLink: reply, history }));
}

export function createFinished({ boards, messages, workSince, tidyOne, remember, pause = wait }: FinishedDeps) {
  const jobs = new Set<Promise<void>>();

  async function record(
    agent: { id: string; name: string },
    folder: string,
    id: string,
    reply?: "known",
  ): Promise<void> {
    const todo = find(await boards.board(folder), id);
    if (!todo) return;
    if (!reply && todo.closedBy !== "stopped") {
      await pause(REPLY_MS);
      const last = messages.last(agent.id, todo.doneAt);
      await boards.change(folder, (board) => ({ board: withReply(board, id, todo.doneAt, last) }));
    }
    const look = () => workSince(agent.id, workedSince(todo)).catch((): TaskWork => ({ commits: [], files: [] }));
    let work = await look();
    if (isEmpty(work) && isUnclaimed(todo)) {
      await pause(LATE_MS);
      work = await look();
    }
    const { isKept } = await boards.change(folder, (board) => {
      const now = find(board, id);
      if (!now) return { board, isKept: false };
      if (!isEmpty(work)) return { board: attachWork(board, id, work), isKept: true };
      // One that was noticed only after its turn has been looked at by the small model, and stays.
      const isKept = !isUnclaimed(now) || now.closedBy !== "turn" || hasWork(now);
      return { board: isKept ? board : removeTodo(board, id), isKept };
    });
    if (!isKept) return;
    await tidyOne(folder, id);
    const last = find(await boards.board(folder), id);
    const line = last?.status === "done" && knowledgeLine(last);
    if (line) remember(folder, line, agent.name);
  }

  return {
    /** Goes on in the background. `reply` tells that the tasks point to what the agent said already. */
    recordWork(agent: { id: string; name: string }, folder: string, ids: readonly string[], reply?: "known") {
      for (const id of ids) {
        const job = record(agent, folder, id, reply)
          .catch((error) => console.error("todos:", error))
          .finally(() => jobs.delete(job));
        jobs.add(job);
      }
    },
    /** Nothing of it goes on any more. */
    async settled() {
      while (jobs.size > 0) await Promise.all(jobs);
    },
  };
}
