/*
 * Puts the workflow builder together and plugs it into the app. One builder object, with drafts
 * and history under the home folder, is shared by the person's requests, the agent's tools and
 * opening, so all of them see the same draft. The rest hooks into launches, prompts and preference
 * changes.
 */
import { join } from "node:path";
import type { With } from "../../made";
import { providerOf, providers } from "../../providers/registry";
import { builderTools } from "./agentTools";
import { createBuilder } from "./builder";
import { createDrafts } from "./drafts";
import { createHistory } from "./history";
import { leaveRemovedLogins } from "./logins";
import { createOpening } from "./opening";
import { builderRequests } from "./requests";
import type { BuilderSkills } from "./skills";

type Needs = With<
  | "accounts"
  | "agents"
  | "detect"
  | "library"
  | "office"
  | "playbooks"
  | "records"
  | "services"
  | "skillsOfSteps"
  | "workflowApprovals"
  | "workflowStore"
  | "projects"
>;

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
  // Looked up by caller when asked, so agents that are not builders get no tools from here.
  office.offer({ builder: (callerId) => (byId(callerId)?.builder ? tools : {}) });
  // Adds the deny rules of the agent's own program to a builder's launch; other agents get nothing
  // added.
  services.addToLaunch((agent) => (agent.builder ? { rules: { deny: providerOf(agent).reading.deny } } : undefined));
  services.addToPrompt(takeIntro);

  const leaveRemoved = () =>
    leaveRemovedLogins({
      ...{ agents, records, accounts: app.accounts },
      loginOf: (provider) => prefs.get().defaults.accounts[provider],
    });
  // Runs after any preference change and returns early when no builder has lost its login. The
  // catch keeps a failed move from becoming an unhandled rejection.
  quit.onEnd(prefs.onChange(() => leaveRemoved().catch((error) => console.error("builder's login:", error))));
}
