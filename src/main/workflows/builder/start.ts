import { join } from "node:path";
import type { Detection } from "../../../shared/providers";
import type { Agents } from "../../agents";
import type { Records } from "../../agents/crew/records";
import type { Services } from "../../agents/services";
import type { Frame } from "../../app/start";
import type { Playbooks } from "../../library/playbooks";
import type { Library } from "../../library/store";
import type { Office } from "../../office/start";
import type { Accounts } from "../../programs/accounts";
import type { Projects } from "../../projects/projects";
import type { AgentProvider } from "../../providers/provider";
import { providerOf, providers } from "../../providers/registry";
import type { Approvals } from "../approvals";
import type { WorkflowStore } from "../store";
import { builderTools } from "./agentTools";
import { createBuilder } from "./builder";
import { createDrafts } from "./drafts";
import { createHistory } from "./history";
import { leaveRemovedLogins } from "./logins";
import { createOpening } from "./opening";
import { builderRequests } from "./requests";
import type { BuilderSkills } from "./skills";

interface Needs extends Frame {
  accounts: Accounts;
  agents: Agents;
  detect(provider: AgentProvider): Promise<Detection>;
  library: Library;
  office: Office;
  playbooks: Playbooks;
  records: Records;
  services: Services;
  skillsOfSteps: BuilderSkills["statesOf"];
  workflowApprovals: Approvals;
  workflowStore: WorkflowStore;
  projects: Projects;
}

/** An agent in each project with whom the person makes its workflows. */
export function startBuilder(app: Needs): void {
  const { home, push, prefs, dispatch, quit, agents, records, services, office, library, playbooks } = app;
  const { byId } = records;
  const changed = () => push("workflows");
  const skills: BuilderSkills = {
    items: library.list,
    playbook: playbooks.chosenIn,
    statesOf: app.skillsOfSteps,
  };
  const builder = createBuilder({
    store: app.workflowStore,
    approvals: app.workflowApprovals,
    drafts: createDrafts(join(home, "workflow-proposals.json")),
    history: createHistory(join(home, "workflow-history")),
    skills,
  });
  const { open, takeIntro } = createOpening({
    ...{ agents, records, builder, changed },
    providers: providers(),
    detect: app.detect,
    defaultProvider: () => prefs.get().setup.defaultProvider,
    rememberProject: app.projects.remember,
  });
  dispatch.handle(builderRequests({ builder, open, changed }));

  const tools = builderTools({ builder, skills, list: app.workflowStore.list, byId, changed });
  office.offer({ builder: (callerId) => (byId(callerId)?.builder ? tools : {}) });
  services.addToLaunch((agent) => (agent.builder ? { rules: { deny: providerOf(agent).reading.deny } } : undefined));
  services.addToPrompt(takeIntro);

  const leaveRemoved = () =>
    leaveRemovedLogins({
      ...{ agents, records, accounts: app.accounts },
      loginOf: (provider) => prefs.get().defaults.accounts[provider],
    });
  quit.onEnd(prefs.onChange(() => leaveRemoved().catch((error) => console.error("builder's login:", error))));
}
