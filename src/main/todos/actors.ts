import type { AgentRecord } from "../../shared/agents";
import { topOf } from "../../shared/crew";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { Actor, TodoBoard } from "../../shared/todos/board";
import { changeTodo, findTodo, without } from "../../shared/todos/find";

/** The person. */
export const YOU: Actor = { kind: "human", name: "you" };
export const isYou = ({ kind, name }: Actor): boolean => kind === YOU.kind && name === YOU.name;
/** What neither the person nor an agent did. */
export const APP: Actor = { kind: "human", name: "app" };

/** An agent as boards write it down, and the project whose board it uses. */
interface BoardAgent {
  actor: Actor & { id: string };
  folder: string;
}

export type Actors = ReturnType<typeof createActors>;

export function createActors(agents: () => readonly AgentRecord[]) {
  function actorOf(agent: AgentRecord): BoardAgent["actor"] {
    const { id, name, provider = DEFAULT_PROVIDER } = agent;
    return { kind: "agent", id, name, provider, ...(agent.parent && { forMain: topOf(agents(), agent).name }) };
  }

  const find = (agentId: string): BoardAgent | undefined => {
    const agent = agents().find(({ id }) => id === agentId);
    return agent && { actor: actorOf(agent), folder: agent.repoPath };
  };

  return {
    find,
    /** For what an agent alone can do. */
    known(agentId: string) {
      const found = find(agentId);
      if (!found) throw new Refusal("Only an agent in this office can use the todo board.");
      return found;
    },
    /** The board where a task isn't held any more by an agent that is gone for good, or that doesn't keep it. */
    released(board: TodoBoard, id: string, keeps: (holderId: string) => boolean = () => true) {
      const holder = findTodo(board, id).claimedBy?.id;
      return holder && !(find(holder) && keeps(holder))
        ? changeTodo(board, id, (todo) => without(todo, "claimedBy"))
        : board;
    },
    /** The agent of that name in a project. */
    named(folder: string, name: string) {
      const agent = agents().find((each) => each.repoPath === folder && each.name === name);
      return agent && actorOf(agent);
    },
  };
}
