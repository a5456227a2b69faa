/*
 * Builds the parts of the task board and ties them to the rest of the app, in two stages. The
 * first makes the boards and what works directly on them, offers the agents' tools, and hands its
 * parts on. The second needs those parts and the workflows, so it must run later; it registers the
 * request handlers and joins the tracking to the agents.
 */
import { join } from "node:path";
import { isTurnOver } from "../../shared/agents";
import { latestRound } from "../../shared/workflows/run";
import { doing } from "../agents/agent";
import { slug } from "../git/worktrees";
import type { With } from "../made";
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

type Needs = With<"agents" | "asker" | "chats" | "memory" | "office" | "records" | "workSince">;

/** Each project's board of tasks, which the person and the agents share. */
export function startTodos(app: Needs) {
  const { home, push, quit, records, prefs } = app;
  const boards = createBoards({
    dir: join(home, "todos"),
    projectKey: slug,
    // Only the project's key goes out, not the board.
    onChange: (key) => push("todos-changed", key),
  });
  // A board writes its file a moment after a change, so closing at the end gets the last changes
  // onto the disk.
  quit.onEnd(boards.close);
  const actors = createActors(records.all);
  const messages = createMessages(app.chats.itemsOf);
  // A function rather than a number: the setting is read at each use, so a new limit holds at
  // once.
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
  // An agent without a turn is not at work, and neither is one whose turn is over. Only from an
  // agent for which this is true is a task not taken away.
  const works = (id: string) => {
    const turn = app.agents.turnOf(id);
    return turn !== undefined && !isTurnOver(doing(turn));
  };
  const person = createPersonsTodos(boards, actors, works);
  const ofAgents = createAgentsTodos({ boards, actors, messages, finished, maxLists });
  const tools = todoTools(ofAgents);
  // The same tools are handed out at each call, since they hold no state of a single agent here.
  app.office.offer({ todos: () => tools });
  // Later spreads win, so a method of the agents with the name of a person's one would silently
  // replace it. Names have to differ across the three.
  return {
    todos: { ...boards, ...person, ...ofAgents },
    todoParts: { person, actors, messages, naming, finished, ask },
  };
}

type TrackingNeeds = Needs &
  With<"services" | "todos" | "workflows"> &
  Pick<ReturnType<typeof startTodos>, "todoParts">;

/** After the workflows, whose words to agents stand before the board's. */
export function startTracking(app: TrackingNeeds): void {
  // `boards` is the merged object from the first stage here, so it carries the person's and the
  // agents' methods as well.
  const { services, records, prefs, push, dispatch, todos: boards, workflows } = app;
  const { person, actors, messages, naming, finished, ask } = app.todoParts;
  const tracking = createTracking({
    ...{ boards, actors, messages, finished },
    maxLists: () => prefs.get().todoListLimit,
    turnOf: app.agents.turnOf,
    hasSteps: (id) => workflows.tasks.currentStep(id) !== undefined,
    ready: workflows.core.ready,
    // An agent without a record counts as active later than any moment, one that was never active
    // as earlier than any.
    activeAt: (id) => {
      const agent = records.byId(id);
      return agent ? (agent.activeAt ?? 0) : Number.POSITIVE_INFINITY;
    },
  });
  dispatch.handle(todoRequests({ boards, person, pads: createPads(boards), sweep: tracking.sweep }));
  const tidy = createTidy({
    boards,
    // Asked anew each time, since a login can come or go while the app runs.
    canAsk: async () => (await app.asker.ready()).includes("claude"),
    ask: (folder, prompt) => ask(folder, prompt, TIDY_MS),
  });
  const tidyInbox = async (folder: string) => {
    // The sweep closes what ended turns left open, so it goes first: naming then reads the board
    // with those requests in it.
    await tracking.sweep(folder);
    return naming.nameAll(folder);
  };
  dispatch.handle(tidyRequests({ tidy, tidyInbox, push }));
  const triage = createTriage({
    ...{ boards, actors, messages, tracking },
    // Runs under the record of the agent that got the message, unlike `ask` above, which takes the
    // project's first.
    ask: (id, prompt) => app.asker.askHaiku(records.byId(id), prompt, TRIAGE_MS),
    runOf: (id) => workflows.core.openRun(id)?.title,
  });
  /** Its agent is often quicker than the small model: the run that it began meanwhile belongs to the task. */
  const triageRequest = async (id: string, prompt: string, isOwn: () => Promise<boolean>) => {
    // Taken before the wait for the model. If the message came at 1000, a round begun at 1500 is
    // linked to the task, while one from 900 was there already and is left alone.
    const toldAt = Date.now();
    const todo = await triage.triageRequest(id, prompt, isOwn);
    const run = todo && workflows.core.openRun(id);
    // A run can go through several rounds, so the start of the latest one counts, not that of the
    // run.
    if (run && latestRound(run).startedAt >= toldAt) workflows.tasks.link(run.id, id, run.todos);
  };
  joinAgents({
    services,
    byId: records.byId,
    mode: () => prefs.get().todoTracking,
    agents: boards,
    tracking,
    triageRequest,
  });
}
