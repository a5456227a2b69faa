// What agents do on their project's board.
import { matcher } from "../../shared/matching";
import type { Actor, MessageLink, NewTodo, Todo, TodoBoard, TodoPatch, TodoStatus } from "../../shared/todos/board";
import { changeTodo, findTodo, isUnfinished } from "../../shared/todos/find";
import { areaLists, INBOX, listFor } from "../../shared/todos/lists";
import {
  claimTodo,
  currentTodoOf,
  type DoneExtra,
  doneTodo,
  isHeldBy,
  letGo,
  NOTE_MAX,
} from "../../shared/todos/progress";
import {
  alikeOpen,
  type DoneBefore,
  knownWork,
  type SearchOptions,
  searcher,
  type TodoHit,
} from "../../shared/todos/search";
import { addTodo, patchTodo, updateTodo } from "../../shared/todos/tasks";
import { inPieces } from "../base/pieces";
import type { Actors } from "./actors";
import type { Boards } from "./boards";
import type { Finished } from "./finished";
import type { Messages } from "./messages";

/** So many prompts later an agent may be pointed to the same task again. */
const POINT_GAP = 10;
/** All that is known of a task whose run ended with its landing, until the agent says what was done. */
const RUN_OVER = "Finished with its run";

interface TodoFilter {
  status?: TodoStatus;
  list?: string;
  /** Only what the agent holds. */
  mine?: boolean;
}

interface AgentsTodosDeps {
  boards: Pick<Boards, "board" | "boardNow" | "change">;
  actors: Actors;
  messages: Pick<Messages, "last" | "saidWith">;
  finished: Pick<Finished, "recordWork">;
  /** So many lists may agents make; 0 is no limit. */
  maxLists(): number;
}

export type AgentsTodos = ReturnType<typeof createAgentsTodos>;

export function createAgentsTodos({ boards, actors, messages, finished, maxLists }: AgentsTodosDeps) {
  const boardOf = (agentId: string): Promise<TodoBoard> => boards.board(actors.known(agentId).folder);

  /** The list that an agent names; nothing when it names none. */
  const listIn = (board: TodoBoard, list = ""): string | undefined =>
    list.trim() ? listFor(board, list, maxLists()) : undefined;

  /** What an agent does to a task. Whoever is gone for good holds it no more. */
  async function edit(
    agentId: string,
    id: string,
    operation: (board: TodoBoard, by: Actor, at: number) => TodoBoard,
  ): Promise<Todo> {
    const { actor, folder } = actors.known(agentId);
    const { board } = await boards.change(folder, (board) => ({
      board: operation(actors.released(board, id), actor, Date.now()),
    }));
    return findTodo(board, id);
  }

  /** How many prompts each agent got, and with which of them it was pointed to a task. */
  const prompts = new Map<string, { count: number; pointed: Map<string, number> }>();

  return {
    async listForAgent(agentId: string, { status, list, mine }: TodoFilter): Promise<Todo[]> {
      const { todos } = await boardOf(agentId);
      return todos
        .filter((todo) => (status ? todo.status === status : isUnfinished(todo)))
        .filter((todo) => (!list || todo.list === list) && (!mine || todo.claimedBy?.id === agentId))
        .sort((one, other) => one.order - other.order);
    },

    getForAgent: async (agentId: string, id: string): Promise<Todo> => findTodo(await boardOf(agentId), id),

    labelsOf: async (agentId: string): Promise<string[]> =>
      ((await boardOf(agentId)).labels ?? []).map(({ name }) => name),

    listsOf: async (agentId: string): Promise<string[]> => areaLists(await boardOf(agentId)),

    async addByAgent(agentId: string, asked: NewTodo, callId?: string): Promise<Todo> {
      const { actor, folder } = actors.known(agentId);
      const link = await messages.saidWith(agentId, callId);
      const { todo } = await boards.change(folder, (board) => {
        const list = listIn(board, asked.list) ?? INBOX;
        return addTodo(board, { ...asked, list }, actor, Date.now(), link);
      });
      return todo;
    },

    claimByAgent: (agentId: string, id: string): Promise<Todo> =>
      edit(agentId, id, (board, by, at) => claimTodo(board, id, by, at)),

    updateByAgent: (agentId: string, id: string, patch: TodoPatch): Promise<Todo> =>
      edit(agentId, id, (board, by, at) =>
        updateTodo(board, id, { ...patch, list: listIn(board, patch.list) }, by, at),
      ),

    /** Its title, list and umbrella may be given with its end: most requests have only the person's words until then. */
    async doneByAgent(
      agentId: string,
      id: string,
      note: string,
      { title, list, parent, ...extra }: DoneExtra & Pick<TodoPatch, "title" | "list" | "parent"> = {},
      callId?: string,
    ): Promise<Todo> {
      const { actor, folder } = actors.known(agentId);
      const link = await messages.saidWith(agentId, callId);
      const done = await edit(agentId, id, (board, by, at) => {
        const patch = { title, list: listIn(board, list), parent: parent?.trim() || undefined };
        const isSorted = [title, list, parent].some((given) => given?.trim());
        const sorted = isSorted ? patchTodo(board, id, patch, by, at) : board;
        return doneTodo(sorted, id, by, note, at, link, extra);
      });
      finished.recordWork(actor, folder, [id], callId ? "known" : undefined);
      return done;
    },

    /** The task that an agent is on. */
    currentOf(agentId: string): string | undefined {
      const agent = actors.find(agentId);
      const board = agent && boards.boardNow(agent.folder);
      return board && currentTodoOf(board, agentId)?.id;
    },

    /** A workflow run is over: finishes those of its tasks that the agent is still on. */
    async finishLinked(agentId: string, ids: readonly string[], summary = ""): Promise<void> {
      const agent = actors.find(agentId);
      if (!agent || ids.length === 0) return;
      const { actor, folder } = agent;
      const note = [RUN_OVER, summary.trim()].filter(Boolean).join(": ").slice(0, NOTE_MAX);
      const link: MessageLink | undefined = messages.last(agentId);
      const isUntold = ({ doneNote, doneBy }: Todo) =>
        note !== RUN_OVER && doneNote === RUN_OVER && doneBy?.id === agentId;
      const isLinked = (todo: Todo) => ids.includes(todo.id) && (isHeldBy(todo, agentId) || isUntold(todo));
      const linked = (await boards.board(folder)).todos.filter(isLinked);
      if (linked.length === 0) return;
      await boards.change(folder, (board) => {
        const finish = (left: TodoBoard, { id }: Todo) => {
          const todo = left.todos.find((each) => each.id === id);
          if (!todo || !isLinked(todo)) return left;
          if (isUntold(todo)) return changeTodo(left, id, () => ({ ...todo, doneNote: note }));
          return doneTodo(left, id, actor, note, Date.now(), link);
        };
        return { board: linked.reduce(finish, board) };
      });
      const fresh = linked.filter(isUnfinished).map(({ id }) => id);
      if (fresh.length > 0) finished.recordWork(actor, folder, fresh);
    },

    /** A workflow run was called off: nobody works on those of its tasks that the agent was on. */
    async letGoLinked(agentId: string, ids: readonly string[]): Promise<void> {
      const folder = actors.find(agentId)?.folder;
      if (folder && ids.length > 0) await boards.change(folder, (board) => ({ board: letGo(board, agentId, ids) }));
    },

    async searchForAgent(agentId: string, query: string, options: SearchOptions): Promise<TodoHit[]> {
      const { todos } = await boardOf(agentId);
      const { add, best } = searcher(query, options);
      await inPieces(todos, add);
      return best();
    },

    similarOpen: async (agentId: string, title: string) => alikeOpen(await boardOf(agentId), title),

    /** Finished tasks that look like what an agent was just told, but for those it heard of lately. */
    async similarDone(agentId: string, prompt: string): Promise<DoneBefore[]> {
      const agent = actors.find(agentId);
      if (!agent) return [];
      const heard = prompts.get(agentId) ?? { count: 0, pointed: new Map<string, number>() };
      prompts.set(agentId, heard);
      heard.count += 1;
      const now = heard.count;
      const { todos } = await boards.board(agent.folder);
      const { add, best } = matcher(prompt);
      await inPieces(knownWork(todos), add);
      const fresh = best(2).filter(({ id }) => {
        const last = heard.pointed.get(id);
        return last === undefined || now - last >= POINT_GAP;
      });
      for (const { id } of fresh) heard.pointed.set(id, now);
      return fresh.map(({ id, name }) => ({
        id,
        title: name,
        by: todos.find((todo) => todo.id === id)?.doneBy?.name ?? "someone",
      }));
    },
  };
}
