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
import type { Asker } from "../programs/ask";
import { createActors } from "./actors";
import { createAgentsTodos } from "./agents";
import { todoTools } from "./agentTools";
import { createBoards } from "./boards";
import { createFinished } from "./finished";
import { joinAgents } from "./joinAgents";
import { createMessages } from "./messages";
import { createNaming } from "./naming";
import { createPads } from "./pads";
import { createPersonsTodos } from "./person";
import { todoRequests } from "./requests";
import { createTidy } from "./tidy";
import { tidyRequests } from "./tidyRequests";
import { createTracking } from "./tracking";
import { createTriage } from "./triage";

/** How long the small model may think about a message, about a task's name, and about sixty titles. */
const TRIAGE_MS = 30_000;
const NAMING_MS = 60_000;
const TIDY_MS = 90_000;

interface Needs extends Frame {
  agents: Agents;
  asker: Asker;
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
  const maxLists = () => prefs.get().todoListLimit;
  /** Under the login of the project's first agent. */
  const ask = (folder: string, prompt: string, timeoutMs: number) =>
    app.asker.askHaiku(
      records.all().find(({ repoPath }) => repoPath === folder),
      prompt,
      timeoutMs,
    );
  const naming = createNaming({ boards, maxLists, ask: (folder, prompt) => ask(folder, prompt, NAMING_MS) });
  const finished = createFinished({
    ...{ boards, messages },
    workSince: app.workSince,
    tidyOne: naming.tidyOne,
    remember: app.memory.remember,
  });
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
  dispatch.handle(todoRequests({ boards, person, pads: createPads(boards), sweep: tracking.sweep }));
  const tidy = createTidy({
    boards,
    canAsk: async () => (await app.asker.ready()).includes("claude"),
    ask: (folder, prompt) => ask(folder, prompt, TIDY_MS),
  });
  const tidyInbox = async (folder: string) => {
    await tracking.sweep(folder);
    return naming.nameAll(folder);
  };
  dispatch.handle(tidyRequests({ tidy, tidyInbox, push }));
  return { todos: { ...boards, ...person, ...ofAgents, ...tracking } };
}

export type Todos = ReturnType<typeof startTodos>["todos"];

interface TrackingNeeds extends Needs {
  services: Services;
  todos: Todos;
  workflows: { openRun(agentId: string): { title: string } | undefined };
}

/** After the workflows, whose words to agents stand before the board's. */
export function startTracking(app: TrackingNeeds): void {
  const { services, records, prefs, todos } = app;
  const triage = createTriage({
    boards: todos,
    actors: createActors(records.all),
    messages: createMessages(app.chats.itemsOf),
    tracking: todos,
    ask: (id, prompt) => app.asker.askHaiku(records.byId(id), prompt, TRIAGE_MS),
    runOf: (id) => app.workflows.openRun(id)?.title,
  });
  joinAgents({
    services,
    byId: records.byId,
    mode: () => prefs.get().todoTracking,
    agents: todos,
    tracking: todos,
    triageRequest: triage.triageRequest,
  });
}
