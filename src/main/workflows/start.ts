/*
 * Puts the parts of the workflows together when the app starts and joins them to its services,
 * windows and agents. The engine comes first; the parts built on it are then made in the order in
 * which they need each other's functions. From there on, events of the services, requests of the
 * windows and calls of the agents' tools all work on that one engine. Its changes come back
 * through `changed`, which tells the windows and looks at the held merges again. The engine's own
 * questions to the app are answered by `engineDeps`.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import { above } from "../../shared/crew";
import { Refusal } from "../../shared/refusal";
import { namedSkills, toRunWorkflow, type WorkflowDef } from "../../shared/workflows/definition";
import type { WorkflowEntry } from "../../shared/workflows/entries";
import { missingWorkflow } from "../../shared/workflows/notices";
import { defaultWorkflow, enabledHere, pickEntry, usesNoWorkflow } from "../../shared/workflows/prefs";
import { commitsOf } from "../../shared/workflows/run";
import { troubleOf } from "../../shared/workflows/trouble";
import { isFolder } from "../base/files";
import type { With } from "../made";
import { workflowTools } from "./agentTools";
import { type Approvals, createApprovals } from "./approvals";
import { auditRequests } from "./auditRequests";
import { planInstruction as instructionFor } from "./brief";
import { checkRequests } from "./checkRequests";
import type { WorkflowsDeps } from "./core";
import { createDecisionNotes } from "./decisionNotes";
import { createWorkflows } from "./engine";
import { createFollowUp } from "./followUp";
import { createForAgents } from "./forAgents";
import { joinGit } from "./git";
import { createCommitLog } from "./git/commitLog";
import { createGoAhead } from "./git/goAhead";
import { createHeldMerges } from "./heldMerges";
import { inRecords } from "./inRecords";
import { joinAgents } from "./joinAgents";
import { landingRequests } from "./landingRequests";
import { createPersonAnswers } from "./personAnswers";
import { createReplyGates } from "./replyGates";
import { runRequests } from "./requests";
import { checkEnv, runCheck } from "./runCheck";
import { skillStates } from "./skillStates";
import { createStore, type WorkflowStore } from "./store";
import { storeRequests } from "./storeRequests";
import { createSummary } from "./summary";
import { createTaskWaits } from "./taskWaits";

type Needs = With<
  | "agents"
  | "asker"
  | "chats"
  | "environment"
  | "library"
  | "playbooks"
  | "office"
  | "records"
  | "services"
  | "todos"
  | "usage"
  | "workSince"
  | "projects"
> & { handoffNews: { on(name: "handedOver", listener: (author: AgentRecord, to: string) => void): unknown } };

/** The tasks of all agents: how each goes through its workflow, and what the person decides on the way. */
export function startWorkflows(app: Needs) {
  const { home, prefs, push, dispatch, quit, agents, office, records, services, usage, projects, chats } = app;
  const { environment, workSince, library, playbooks } = app;
  const { byId } = records;
  const chosen = () => prefs.get().workflows;
  const store = createStore(join(home, "workflows"));
  const approvals = createApprovals(join(home, "workflow-approvals.json"));
  // Held merges are kept through the agents' records, under a key of their own, as are
  // `askedCodes`, `letThrough` and `letLand` further down.
  const held = createHeldMerges(inRecords(records, "held"));
  /** What the person decides of a task may let out what git held back. */
  const reviewHeld = () => held.review(workflows) && push("landing");
  // Used for the engine's changes and handed to the follow-up and the check requests too, so that
  // a change from there also gets the held merges looked at.
  const changed = () => {
    push("workflows");
    reviewHeld();
  };
  // `reviewHeld` and `changed` read `workflows`, which is set only when this call returns. The
  // engine's news goes through a microtask in `engineDeps`, so even a change reported during the
  // call is told after that.
  const workflows = createWorkflows(join(home, "runs.jsonl"), engineDeps(app, store, approvals, changed));

  const taskWaits = createTaskWaits(workflows, held, agents.attention.refresh);
  app.dropWhenChanged(taskWaits.changed);
  // Held merges are looked at again on a change of preferences as well, not only when a task moves
  // on.
  prefs.onChange(reviewHeld);
  prefs.onChange(taskWaits.changed);

  const { fromOffice: tell, fromPerson: say } = agents.mailbox;
  // The agent may have been removed by the time its branch is known; then there is no record to
  // write to.
  const attachAll = createCommitLog(workflows, (id, branch) => {
    const agent = byId(id);
    if (!agent) return;
    records.change(agent, { branch });
    push("agents");
  });
  // The same for those who have only an id. An agent that is gone is passed over without an error.
  const attachCommits = async (id: string) => {
    const agent = byId(id);
    if (agent) await attachAll(agent);
  };
  // The order from here on matters: `goAhead` gives `askForPr` to the follow-up and the answers,
  // the answers go into the gates, and git takes `startAudit` from the follow-up and `hint` from
  // the gates.
  const goAhead = createGoAhead({ workflows, byId, say, itemsOf: chats.itemsOf, attachCommits: attachAll });
  const { askForPr } = goAhead;
  const followUp = createFollowUp({ workflows, byId, tell, changed, askForPr });
  const answers = createPersonAnswers({ workflows, held, push, askForPr, wake: agents.wake });
  const isRemote = (id: string) => !!byId(id)?.options?.remote;
  const gates = createReplyGates({
    ...{ workflows, held, answers, isRemote, attachCommits },
    codes: inRecords(records, "askedCodes"),
  });
  const git = joinGit({
    ...{ home, workflows, held, services, push, byId, attachCommits: attachAll },
    finishLinked: app.todos.finishLinked,
    letThrough: inRecords(records, "letThrough"),
    environment: environment.whole,
    onEnd: quit.onEnd,
    onSwitch: prefs.onChange,
    review: followUp.startAudit,
    hint: gates.hint,
  });
  office.offer({ hook: git.hook });

  services.answer({
    ready: () => workflows.core.ready,
    inRun: (id) => workflows.core.openRun(id) !== undefined,
    // A run that can't be found, such as a dropped one, counts as called off too.
    calledOff: (run) => (workflows.core.byId(run)?.status ?? "stopped") === "stopped",
    // Goes through all runs of the agent, ended ones included, not only the open one.
    commitsOf: (id) => workflows.core.mine(id).flatMap((run) => commitsOf(run).map(({ sha }) => sha)),
    taskWaits: taskWaits.of,
    blockEdit: workflows.gates.editBlock,
    mayWriteUnasked: workflows.gates.isOwnPlan,
    decided: gates.decided,
  });
  services.on("removed", workflows.tasks.agentGone);
  // The author's commits are attached first and awaited, so that they are in the log before the
  // task passes to the other agent.
  app.handoffNews.on("handedOver", async (agent, to) => {
    await attachAll(agent);
    workflows.tasks.handOver(agent.id, to);
  });
  services.on("removed", goAhead.forget);
  // Only a failed Bash call that has its command as text is looked at, and `troubleOf` decides
  // whether the failure is worth noting on the task.
  services.on("toolFailed", (id, tool, { command }, error) => {
    const trouble = tool === "Bash" && typeof command === "string" && troubleOf(command, error);
    if (trouble) workflows.tasks.trouble(id, trouble);
  });
  services.on("followed", async (id) => {
    // Comes back empty when there is nothing to say; the agent then gets no message.
    const told = await gates.followed(id);
    if (told) tell(id, told);
  });

  const toAgent = { tell, wake: agents.wake };
  const notes = createDecisionNotes({ workflows, push, hint: gates.hint, ...toAgent });
  dispatch.handle(
    runRequests({
      ...{ workflows, answers, notes, tell, attachCommits },
      summary: createSummary({ core: workflows.core, spending: usage.spending }),
      hint: gates.hint,
    }),
  );
  dispatch.handle(landingRequests({ workflows, answers, held, push, nudge: goAhead.nudge, ...toAgent }));
  dispatch.handle(checkRequests({ workflows, approvals, list: store.list, notes, changed, ...followUp }));
  dispatch.handle(auditRequests({ workflows, answers, byId, ...followUp }));

  // The library is asked only for the skills that the steps name, and the project's playbook tells
  // which of those are switched on.
  const skills = (workflow: Pick<WorkflowDef, "steps">, project?: string) =>
    skillStates(workflow, library.skillsNow(namedSkills(workflow)), playbooks.chosenIn(project));
  const joined = joinAgents({ workflows, services, byId, skills, prefs: chosen, list: store.list });
  // An entry without a workflow, or with one that names no skills, is passed on as it is, without
  // an empty `skills` on it.
  const withSkills = (entry: WorkflowEntry, project?: string): WorkflowEntry => {
    const states = entry.workflow ? skills(entry.workflow, project) : {};
    return Object.keys(states).length > 0 ? { ...entry, skills: states } : entry;
  };
  dispatch.handle(
    storeRequests({
      store,
      definitions: (project) => store.list(project).map((entry) => withSkills(entry, project)),
      // An agent is listed only if it belongs to this project, has a start time and `joined` finds
      // it stale; one without a start time has no program that could be behind.
      staleAgents: (project) =>
        records
          .all()
          .filter(
            ({ id, repoPath }) => repoPath === project && agents.startedAt(id) !== undefined && joined.isStale(id),
          )
          .map(({ id, name }) => ({ id, name })),
      // A path that is no folder now, because it was moved or deleted for instance, is left out.
      projectsOf: (windowId) => projects.paths(windowId).filter(isFolder),
    }),
  );
  const forAgents = createForAgents({
    workflows,
    byId,
    itemsOf: chats.itemsOf,
    skills,
    workSince,
    followUp,
    attachCommits,
    finishLinked: app.todos.finishLinked,
    hint: gates.hint,
  });
  const { reopenStep, askSkip } = workflows.reports;
  // The dial is read at each call, so a change in the preferences holds from the next plan on
  // without a restart.
  const planInstruction = () => instructionFor(chosen().dial);
  const tools = workflowTools({ ...forAgents, reopenStep, askSkip, planInstruction, hint: gates.hint });
  // Builders never get the tools. For the others an open run is enough: switching workflows off
  // doesn't take the tools from an agent in the middle of a task.
  const isOffered = (id: string) =>
    !byId(id)?.builder && (chosen().enabled || workflows.core.openRun(id) !== undefined);
  // Decided for each caller when it asks; an empty object means that it has no workflow tools.
  office.offer({ workflows: (callerId) => (isOffered(callerId) ? tools : {}) });
  return {
    workflows,
    workflowStore: store,
    workflowApprovals: approvals,
    skillsOfSteps: skills,
    followUp,
    agentsGit: git,
    goAhead,
  };
}

/** What the engine asks of the app. */
function engineDeps(app: Needs, store: WorkflowStore, approvals: Approvals, tellWindows: () => void): WorkflowsDeps {
  const { prefs, quit, asker, environment } = app;
  const { byId } = app.records;
  const chosen = () => prefs.get().workflows;
  // Aborted when the app ends. A check that is running is then killed and its promise never
  // settles, so the interrupted command isn't taken for a failed one.
  const ending = new AbortController();
  quit.onEnd(() => ending.abort());

  let telling = false;
  return {
    // Commands that a project brings along run only once the person has approved them.
    approved: ({ scope, hash }) => scope !== "project" || approvals.has(hash),
    cwd: (id) => byId(id)?.cwd,
    pick(id, requested) {
      const project = byId(id)?.repoPath;
      // Without an agent or a project there is nothing to choose from, and the run goes without a
      // workflow.
      if (!project) return undefined;
      const all = store.list(project);
      const byDefault = defaultWorkflow(chosen(), project);
      // Chosen only from the entries that are enabled for this project, with the request and the
      // default to go by. An entry that has no workflow gives none.
      const entry = pickEntry(enabledHere(chosen(), project, all), requested, byDefault);
      if (!entry?.workflow) return undefined;
      // Worked out only if the entry isn't the one that was asked for, and from the whole list,
      // disabled entries included. The key is left off when nothing is missing.
      const missing = entry.id === requested ? undefined : missingWorkflow(all, chosen(), project, byDefault);
      // The scope is recorded only when it isn't "built-in"; the hash goes along, so the run keeps
      // which text of the workflow it began with.
      const workflow = toRunWorkflow(entry.workflow, entry.hash, entry.scope === "built-in" ? undefined : entry.scope);
      return { ...workflow, ...(missing && { missing }) };
    },
    enabled: () => chosen().enabled,
    noWorkflow(id) {
      const agent = byId(id);
      return !!agent && usesNoWorkflow(chosen(), agent.repoPath);
    },
    since: () => chosen().since,
    dial: () => chosen().dial,
    canAsk: async () => (await asker.ready()).length > 0,
    // The environment is fetched anew for each command, and `checkEnv` takes out the names that
    // start with "QM_".
    run: async (command, folder) =>
      runCheck(command, folder, { env: checkEnv(await environment.whole()), signal: ending.signal }),
    // The function is async, so an unknown agent shows as a rejected promise and not as a throw at
    // the call.
    async ask(id, prompt, model) {
      const agent = byId(id);
      if (!agent) throw new Refusal("Unknown agent.");
      return asker.ask(agent, prompt, model);
    },
    now: Date.now,
    // The first group of a UUID: eight hex digits, without a hyphen.
    newId: () => randomUUID().slice(0, 8),
    todoOf: app.todos.currentOf,
    // Nobody waits for this. A failure is written to the console, since otherwise it would be an
    // unhandled rejection, and the run goes on.
    letGo: (id, todos) => void app.todos.letGoLinked(id, todos).catch((error) => console.error("todos:", error)),
    // Undefined for an unknown agent. `above` has the ids of those over it and is left off when
    // there are none.
    who(id) {
      const agent = byId(id);
      const parents = above(app.records.all(), id).map((parent) => parent.id);
      return agent && { name: agent.name, project: agent.repoPath, ...(parents.length > 0 && { above: parents }) };
    },
    letLand: inRecords(app.records, "letLand"),
    changed() {
      // What is logged together is told once.
      if (telling) return;
      telling = true;
      queueMicrotask(() => {
        // Cleared before the telling, so that a change made during it is told in a turn of its
        // own. Three changes in one go give one telling; a fourth that comes while the windows are
        // told gives a second.
        telling = false;
        tellWindows();
      });
    },
  };
}
