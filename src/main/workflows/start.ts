import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { toRunWorkflow } from "../../shared/workflows/definition";
import type { WorkflowEntry } from "../../shared/workflows/entries";
import { defaultWorkflow, enabledHere, pickEntry, usesNoWorkflow } from "../../shared/workflows/prefs";
import { skillStates } from "../../shared/workflows/skills";
import { troubleOf } from "../../shared/workflows/trouble";
import type { Agents } from "../agents";
import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import type { Frame } from "../app/start";
import { isFolder } from "../base/files";
import type { ChatFollower } from "../chat/follower";
import type { Asker } from "../programs/ask";
import type { Workspaces } from "../projects/workspaces";
import type { Usage } from "../usage/usage";
import { createWorkflows } from ".";
import { createForAgents } from "./forAgents";
import { createHeldMerges } from "./heldMerges";
import { landingRequests } from "./landingRequests";
import { runRequests } from "./requests";
import { createStore } from "./store";
import { storeRequests } from "./storeRequests";
import { createSummary } from "./summary";

interface Needs extends Frame {
  agents: Agents;
  asker: Asker;
  chats: ChatFollower;
  records: Records;
  services: Services;
  usage: Usage;
  workspaces: Workspaces;
}

/** The tasks of all agents: how each goes through its workflow, and what the person decides on the way. */
export function startWorkflows(app: Needs) {
  const { home, prefs, push, dispatch, agents, asker, records, services, usage, workspaces, chats } = app;
  const chosen = () => prefs.get().workflows;
  const store = createStore(join(home, "workflows"));

  let telling = false;
  const workflows = createWorkflows(join(home, "runs.jsonl"), {
    // Commands that a project brings along run only once the person has approved them.
    approved: ({ scope }) => scope !== "project",
    cwd: (id) => records.byId(id)?.cwd,
    pick(id, requested) {
      const project = records.byId(id)?.repoPath;
      if (!project) return undefined;
      const entries = enabledHere(chosen(), project, store.list(project));
      const entry = pickEntry(entries, requested, defaultWorkflow(chosen(), project));
      if (!entry?.workflow) return undefined;
      return toRunWorkflow(entry.workflow, entry.hash, entry.scope === "built-in" ? undefined : entry.scope);
    },
    enabled: () => chosen().enabled,
    noWorkflow(id) {
      const agent = records.byId(id);
      return !!agent && usesNoWorkflow(chosen(), agent.repoPath);
    },
    since: () => chosen().since,
    dial: () => chosen().dial,
    canAsk: async () => (await asker.ready()).length > 0,
    async ask(id, prompt, model) {
      const agent = records.byId(id);
      if (!agent) throw new Refusal("Unknown agent.");
      return asker.ask(agent, prompt, model);
    },
    now: Date.now,
    newId: () => randomUUID().slice(0, 8),
    // Until there is a board.
    todoOf: () => undefined,
    who(id) {
      const agent = records.byId(id);
      return agent && { name: agent.name, project: agent.repoPath };
    },
    changed() {
      // What is logged together is told once.
      if (telling) return;
      telling = true;
      queueMicrotask(() => {
        telling = false;
        push("workflows");
      });
    },
  });

  services.answer({ inRun: (id) => workflows.openRun(id) !== undefined, blockEdit: workflows.editBlock });
  services.on("toolFailed", (id, tool, { command }, error) => {
    const trouble = tool === "Bash" && typeof command === "string" && troubleOf(command, error);
    if (trouble) workflows.trouble(id, trouble);
  });

  const held = createHeldMerges();
  dispatch.handle(landingRequests({ workflows, held, push }));

  /** Until there is a library, it has no skill. */
  const withSkills = (entry: WorkflowEntry): WorkflowEntry => {
    const skills = entry.workflow ? skillStates(entry.workflow, [], new Set()) : {};
    return Object.keys(skills).length > 0 ? { ...entry, skills } : entry;
  };
  dispatch.handle(
    runRequests({
      workflows,
      summary: createSummary({ workflows, ledger: usage.events }),
      push,
      tell: agents.mailbox.fromOffice,
      hint: () => "",
      approved: () => {},
    }),
  );
  dispatch.handle(
    storeRequests({
      store,
      prefs: chosen,
      definitions: (project) => store.list(project).map(withSkills),
      agentsIn: (project) =>
        records
          .all()
          .filter(({ repoPath, builder }) => repoPath === project && !builder)
          .map(({ id, name }) => {
            const launchedAt = agents.startedAt(id);
            return { id, name, online: launchedAt !== undefined, launchedAt: launchedAt ?? 0 };
          }),
      projectsOf: (windowId) => workspaces.paths(windowId).filter(isFolder),
    }),
  );
  const forAgents = createForAgents({
    workflows,
    byId: records.byId,
    itemsOf: chats.itemsOf,
    skills: (workflow) => skillStates(workflow, [], new Set()),
    hint: () => "",
  });
  return { workflows, workflowStore: store, forAgents, heldMerges: held };
}
