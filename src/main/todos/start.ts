import { join } from "node:path";
import type { Agents } from "../agents";
import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import type { WorkSince } from "../agents/work";
import type { Frame } from "../app/start";
import type { ChatFollower } from "../chat/follower";
import type { ProjectMemory } from "../chat/memory";
import { slug } from "../git/worktrees";
import type { Office } from "../office/start";
import { createActors } from "./actors";
import { createAgentsTodos } from "./agents";
import { todoTools } from "./agentTools";
import { createBoards } from "./boards";
import { createFinished } from "./finished";
import { joinAgents } from "./joinAgents";
import { createMessages } from "./messages";
import { createPersonsTodos } from "./person";
import { todoRequests } from "./requests";
import { createTracking } from "./tracking";

interface Needs extends Frame {
  agents: Agents;
  chats: ChatFollower;
  memory: ProjectMemory;
  office: Office;
  records: Records;
  workSince: WorkSince;
}

/** Each project's board of tasks, which the person and the agents share. */
export function startTodos(app: Needs) {
  const { home, push, dispatch, quit, records, prefs } = app;
  const boards = createBoards({
    dir: join(home, "todos"),
    projectKey: slug,
    onChange: (key) => push("todos-changed", key),
  });
  quit.onEnd(boards.close);
  const actors = createActors(records.all);
  const messages = createMessages(app.chats.itemsOf);
  const finished = createFinished({
    boards,
    workSince: app.workSince,
    tidyOne: async () => false,
    remember: app.memory.remember,
  });
  const maxLists = () => prefs.get().todoListLimit;
  const person = createPersonsTodos(boards, actors);
  const ofAgents = createAgentsTodos({ boards, actors, messages, finished, maxLists });
  const tracking = createTracking({
    ...{ boards, actors, messages, finished, maxLists },
    turnOf: app.agents.turnOf,
    activeAt: (id) => {
      const agent = records.byId(id);
      return agent ? (agent.activeAt ?? 0) : Number.POSITIVE_INFINITY;
    },
  });
  const tools = todoTools(ofAgents);
  app.office.offer({ todos: () => tools });
  dispatch.handle(todoRequests({ boards, person, sweep: tracking.sweep }));
  return { todos: { ...boards, ...person, ...ofAgents, ...tracking } };
}

export type Todos = ReturnType<typeof startTodos>["todos"];

/** After the workflows, whose words to agents stand before the board's. */
export function startTracking(app: Needs & { services: Services; todos: Todos }): void {
  const { services, records, prefs, todos } = app;
  joinAgents({
    services,
    byId: records.byId,
    mode: () => prefs.get().todoTracking,
    agents: todos,
    tracking: todos,
    triageRequest: async () => {},
  });
}
