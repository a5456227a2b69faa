// With full tracking a small model decides for each message that may be work whether it is a task. The agent waits for
// nothing of this: it begins meanwhile, and may be done before the answer comes.
import type { Todo } from "../../shared/todos/board";
import { areaLists } from "../../shared/todos/lists";
import { currentTodoOf } from "../../shared/todos/progress";
import { requestText } from "../../shared/todos/requests";
import { alikeOpen } from "../../shared/todos/search";
import type { Actors } from "./actors";
import type { Boards } from "./boards";
import type { Messages } from "./messages";
import { parseTriage, triagePrompt } from "./model/askTriage";
import type { Tracking } from "./tracking";

const RECENT = 5;

interface TriageDeps {
  boards: Pick<Boards, "board">;
  actors: Pick<Actors, "known">;
  messages: Pick<Messages, "last">;
  tracking: Pick<Tracking, "goesOn" | "trackRequest" | "closeLate">;
  /** Asks under the agent's own login. */
  ask(agentId: string, prompt: string): Promise<string>;
  /** The title of the agent's open workflow run. */
  runOf(agentId: string): string | undefined;
}

export function createTriage({ boards, actors, messages, tracking, ask, runOf }: TriageDeps) {
  /** What is asked for each agent now. */
  const asked = new Map<string, Promise<unknown>>();

  async function triage(agentId: string, prompt: string, message: string, toldAt: number): Promise<Todo | undefined> {
    const { folder } = actors.known(agentId);
    const board = await boards.board(folder);
    const own = board.todos
      .filter(({ claimedBy, doneBy }) => claimedBy?.id === agentId || doneBy?.id === agentId)
      .sort((one, other) => one.updatedAt - other.updatedAt || Number(one.id) - Number(other.id));
    const question = triagePrompt({
      message,
      current: currentTodoOf(board, agentId),
      recent: own.slice(-RECENT),
      said: messages.last(agentId)?.excerpt,
      alike: alikeOpen(board, message).filter(({ id }) => !own.some((todo) => todo.id === id)),
      run: runOf(agentId),
      lists: areaLists(board),
    });
    const answer = await ask(agentId, question);

    const { todos } = await boards.board(folder);
    const decided = parseTriage(
      answer,
      todos.map(({ id }) => id),
    );
    if (decided.action === "none") return undefined;
    const { action: _, ...decision } = decided;
    if ("parent" in decision) {
      const { id, parent = id } = todos.find((todo) => todo.id === decision.parent)!;
      decision.parent = parent;
    }
    const todo = await tracking.trackRequest(agentId, prompt, decision, toldAt);
    if (todo && !tracking.goesOn(agentId)) await tracking.closeLate(agentId, todo.id, toldAt);
    return todo;
  }

  return {
    /**
     * One at a time for each agent: the next message may belong to the task of this one. What an agent has its program say
     * to it later (`isOwn`) asks for nothing new.
     */
    async triageRequest(agentId: string, prompt: string, isOwn = async () => false): Promise<Todo | undefined> {
      const request = requestText(prompt);
      if (!request) return undefined;
      const toldAt = Date.now();
      const own = isOwn().catch(() => false);
      const before = asked.get(agentId);
      const triaged = Promise.resolve(before)
        .then(async () => ((await own) ? undefined : triage(agentId, prompt, request.text, toldAt)))
        // No model, no time, no umbrella any more: a task less, and the agent works all the same.
        .catch((error) => void console.error("todos: the triage of a message:", error));
      asked.set(agentId, triaged);
      const todo = await triaged;
      if (asked.get(agentId) === triaged) asked.delete(agentId);
      return todo;
    },
  };
}
