// Keeps the board in step with what is said to agents: a request becomes a task that its agent is on, and the end of the
// agent's turn closes it. Work that was cut off isn't done: its task stays, marked as stale.

import { isResting } from "../../shared/agents";
import type { Actor, MessageLink, Todo, TodoBoard } from "../../shared/todos/board";
import { changeTodo, findTodo, isUnfinished, subtasksOf } from "../../shared/todos/find";
import { INBOX, listIfAllowed } from "../../shared/todos/lists";
import { claimTodo, doneTodo, isHeldBy, letGo, markStale, takenAt } from "../../shared/todos/progress";
import { requestText, requestTitle } from "../../shared/todos/requests";
import { addTodo, updateTodo } from "../../shared/todos/tasks";
import type { TurnNow } from "../agents";
import { delegates, doing } from "../agents/agent";
import { type Actors, YOU } from "./actors";
import type { Boards } from "./boards";
import type { Finished } from "./finished";
import type { Messages } from "./messages";

/** What is decided of a request before its task is made. */
interface TrackDecision {
  title?: string;
  list?: string;
  /** The task that it is a part of. */
  parent?: string;
  label?: string;
}

interface TrackingDeps {
  boards: Pick<Boards, "board" | "change">;
  actors: Actors;
  messages: Messages;
  finished: Pick<Finished, "recordWork">;
  /** Undefined while it sleeps. */
  turnOf(agentId: string): Pick<TurnNow, "activity" | "since" | "background"> | undefined;
  /** Its workflow run has steps left: the end of a turn doesn't end the work, which may wait for the person. */
  hasSteps(agentId: string): boolean;
  /** Settles when that is told at once: before, it would take all runs there ever were to be read. */
  ready: Promise<void>;
  /** When it last did something; also known of the time before the app's start. */
  activeAt(agentId: string): number;
  /** So many lists may agents make; 0 is no limit. */
  maxLists(): number;
}

export type Tracking = ReturnType<typeof createTracking>;

/** So much of a long request is kept as the task's notes. */
const NOTES_LENGTH = 1_000;
/** A shorter one says no more than its title. */
const LONG_REQUEST = 120;
const LATE_NOTE = "Closed: its turn had ended";

export function createTracking(deps: TrackingDeps) {
  const { boards, actors, messages, finished, turnOf, hasSteps, ready, activeAt, maxLists } = deps;
  const startedAt = Date.now();
  /** When something was last said to each agent since then. */
  const toldAt = new Map<string, number>();

  /** It works, or its own subagents do; a turn that failed has left work, too. */
  const goesOn = (agentId: string) => {
    const turn = turnOf(agentId);
    return turn !== undefined && !isResting(doing(turn));
  };

  /** What the person gave it is begun when the agent was told of it. */
  function isBegun({ history }: Todo, agentId: string): boolean {
    const taken = history.findLast(({ what }) => what === "claimed" || what === "assigned");
    const lastTold = toldAt.get(agentId) ?? Math.min(activeAt(agentId), startedAt);
    return taken?.what !== "assigned" || taken.at <= lastTold;
  }

  /** What the app made of requests and an agent works on. */
  const inHand = ({ todos }: TodoBoard, agentId: string): Todo[] =>
    todos.filter((todo) => todo.auto && !todo.stale && isHeldBy(todo, agentId) && isBegun(todo, agentId));

  const wasCutOff = (todo: Todo, agentId: string) => messages.wasCutOff(agentId, takenAt(todo));

  /** Changes a board only where there is something to change. */
  async function changeIfNeeded<Result extends { board: TodoBoard }>(
    folder: string,
    operation: (board: TodoBoard) => Result,
  ): Promise<Result> {
    const board = await boards.board(folder);
    const found = operation(board);
    return found.board === board ? found : boards.change(folder, operation);
  }

  return {
    goesOn,
    /** Something is said to the agent now. */
    told: (agentId: string) => void toldAt.set(agentId, Date.now()),

    /** Makes the task of a request, which came at that time, or finds the one that it has; undefined for what is none. */
    async trackRequest(agentId: string, prompt: string, decided: TrackDecision = {}, toldAt: number = Date.now()) {
      const { actor, folder } = actors.known(agentId);
      const request = requestText(prompt);
      if (!request) return undefined;
      const text = request.text.trim();
      const title = decided.title || requestTitle(text);
      const link = messages.request(agentId, prompt);
      const sender = request.from;
      const by: Actor = sender ? (actors.named(folder, sender) ?? { kind: "agent", name: sender }) : YOU;
      const { todo } = await boards.change(folder, (board) => {
        const at = Date.now();
        const isKnown = (todo: Todo) => todo.auto && isUnfinished(todo) && todo.claimedBy?.id === agentId;
        const known = board.todos.find((todo) => isKnown(todo) && todo.title === title);
        // What was cut off is taken up again.
        if (known) return known.stale ? claimed(board, known.id, actor, at, toldAt) : { board, todo: known };
        const asked = {
          title,
          list: listIfAllowed(board, decided.list, maxLists()) ?? INBOX,
          parent: decided.parent,
          labels: decided.label ? [decided.label] : undefined,
          notes: text.length > LONG_REQUEST ? text.slice(0, NOTES_LENGTH) : "",
          auto: true,
        };
        const made = addTodo(board, asked, by, at, link);
        return claimed(made.board, made.todo.id, actor, at, toldAt);
      });
      return todo;
    },

    /** Closes a task that was made when the turn of its request, which came at that time, had ended already. */
    async closeLate(agentId: string, id: string, toldAt: number) {
      const { actor, folder } = actors.known(agentId);
      if (turnOf(agentId) && hasSteps(agentId)) return;
      const isCutOff = !turnOf(agentId) || messages.wasCutOff(agentId, toldAt);
      await boards.change(folder, (board) => ({
        board: isCutOff
          ? markStale(board, agentId, (todo) => todo.id === id)
          : closed(board, id, actor, LATE_NOTE, "stopped"),
      }));
      if (!isCutOff) finished.recordWork(actor, folder, [id]);
    },

    async turnEnded(agentId: string, { interrupted }: { interrupted: boolean }) {
      const agent = actors.find(agentId);
      const turn = turnOf(agentId);
      // The end of its subagents begins another turn.
      if (!agent || (turn && delegates(turn) && !interrupted)) return;
      const { actor, folder } = agent;
      const { ended } = await changeIfNeeded(folder, (board) => {
        const tasks = inHand(board, agentId);
        const cut = tasks.filter((todo) => interrupted || wasCutOff(todo, agentId));
        const ended = hasSteps(agentId) ? [] : partsFirst(tasks.filter((todo) => !cut.includes(todo)));
        const link = messages.last(agentId);
        const next = ended.reduce(
          (left, { id }) => closed(left, id, actor, "Closed when its turn ended", "turn", link),
          markStale(board, agentId, (todo) => cut.includes(todo)),
        );
        return { board: next, ended };
      });
      const ids = ended.map(({ id }) => id);
      finished.recordWork(actor, folder, ids);
    },

    /** The agent's program ended, or starts: no turn goes on. */
    async cutOff(agentId: string) {
      await ready;
      const agent = actors.find(agentId);
      // What waits for the person isn't cut off when its agent goes to sleep.
      if (!agent || hasSteps(agentId)) return;
      await changeIfNeeded(agent.folder, (board) => ({
        board: markStale(board, agentId, (todo) => isBegun(todo, agentId)),
      }));
    },

    /** The agent was removed. */
    async gone(agentId: string, folder: string) {
      toldAt.delete(agentId);
      await changeIfNeeded(folder, (board) => ({ board: letGo(board, agentId) }));
    },

    /** Closes what the ends of turns left open; gives how many tasks that were. */
    async sweep(folder: string) {
      await ready;
      const { count } = await changeIfNeeded(folder, (board) => {
        const holders = new Map(
          board.todos.flatMap(({ claimedBy }) => (claimedBy?.id ? [[claimedBy.id, claimedBy]] : [])),
        );
        let next = board;
        let count = 0;
        for (const [agentId, actor] of holders) {
          const turn = turnOf(agentId);
          if (goesOn(agentId) || (turn && !turn.activity)) continue;
          const tasks = inHand(next, agentId);
          const isCut = (todo: Todo) => (!turn && !hasSteps(agentId)) || wasCutOff(todo, agentId);
          const cut = tasks.filter(isCut);
          const isOver = (todo: Todo) => !hasSteps(agentId) && takenAt(todo) < turn!.since;
          const ended = tasks.filter((todo) => !cut.includes(todo) && isOver(todo));
          next = markStale(next, agentId, (todo) => cut.includes(todo));
          for (const { id } of partsFirst(ended)) next = closed(next, id, actor, LATE_NOTE, "stopped");
          count += ended.length;
        }
        return { board: next, count };
      });
      return count;
    },
  };
}

function claimed(
  board: TodoBoard,
  id: string,
  actor: Actor,
  at: number,
  since: number,
): { board: TodoBoard; todo: Todo } {
  const next = claimTodo(board, id, actor, at, since);
  return { board: next, todo: findTodo(next, id) };
}

const partsFirst = (todos: readonly Todo[]): Todo[] =>
  [...todos].sort((one, other) => Number(!one.parent) - Number(!other.parent));

/**
 * The app finishes a task, since nobody did. One that needs the person isn't finished, and one with unfinished parts would
 * finish them, too: those go back to open.
 */
function closed(
  board: TodoBoard,
  id: string,
  actor: Actor,
  note: string,
  closedBy: "turn" | "stopped",
  link?: MessageLink,
): TodoBoard {
  const at = Date.now();
  const todo = findTodo(board, id);
  if ((todo.needsYou && isUnfinished(todo)) || subtasksOf(board, id).some(isUnfinished)) {
    return updateTodo(board, id, { status: "open" }, actor, at);
  }
  // With its last part it may be finished already.
  const done = isUnfinished(findTodo(board, id)) ? doneTodo(board, id, actor, note, at, link) : board;
  return changeTodo(done, id, (todo) => ({ ...todo, closedAtTurnEnd: true, closedBy }));
}
