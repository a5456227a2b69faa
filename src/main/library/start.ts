/*
 * Sets the library up in two steps. The first opens the store, the playbooks and the use log in
 * one folder, syncs the built-in items and then answers requests; its result is what the second
 * step needs. The second builds the service that agents read through, joins it to their launches,
 * offers its tools to the office and answers who holds what.
 */
import { join } from "node:path";
import { accountName } from "../../shared/accounts";
import { appFolder } from "../app/home";
import type { Frame } from "../app/start";
import { slug } from "../git/worktrees";
import type { With } from "../made";
import { reachesOffice } from "../providers/reachesOffice";
import { providerById, providerOf } from "../providers/registry";
import { libraryTools } from "./agentTools";
import { syncBrowserSkill, syncGuide, syncVisuals } from "./builtInSync";
import { holderRequests } from "./holders";
import { joinAgents } from "./joinAgents";
import { skillsOfClaude } from "./ownSkills";
import { createPlaybooks } from "./playbooks";
import { libraryRequests } from "./requests";
import { createLibraryService } from "./service";
import { createLibrary } from "./store";
import { createUseLog } from "./useLog";

/** What the person keeps for all agents, and the playbooks that say who is given what. */
export async function startLibrary({ home, push, dispatch, desktop }: Frame) {
  const root = join(home, "library");
  const library = createLibrary(root);
  const playbooks = createPlaybooks(root, slug);
  const log = createUseLog(join(root, "uses.jsonl"));
  // Requests are handled only after all three syncs have settled. Each catches its own failure, so
  // one that fails holds back neither the next nor the app's start.
  await syncGuide({ library, playbooks }, join(appFolder, "docs", "guide")).catch((error) =>
    console.error("guide:", error),
  );
  await syncBrowserSkill({ library, playbooks }).catch((error) => console.error("browser skill:", error));
  await syncVisuals({ library, playbooks }).catch((error) => console.error("visuals:", error));
  dispatch.handle(
    libraryRequests({
      ...{ library, playbooks, log, push },
      canFetch: (provider) => reachesOffice(providerById(provider)),
      openPath: desktop.openPath,
      showInFolder: desktop.showInFolder,
      revealLog: process.env.QM_REVEAL_LOG,
    }),
  );
  return { library, playbooks, libraryLog: log };
}

type Needs = With<"agents" | "services" | "office" | "workflows" | "library" | "playbooks" | "libraryLog">;

/** What agents are told of the library, and read there. */
export function startLibraryForAgents(app: Needs): void {
  const { agents, services, office, workflows, library, playbooks, libraryLog: log, prefs, push, dispatch } = app;
  const { byId } = agents;
  // A function and not a value, so that a change of the setting is seen at the next call.
  const isOn = () => prefs.get().libraryEnabled;
  const service = createLibraryService({
    ...{ library, playbooks, log, byId },
    ownSkills(agent) {
      // An agent without a config folder of its own is looked up in its provider's own home.
      const login = agent.configDir ?? providerOf(agent).accounts.ownHome();
      return skillsOfClaude(library, login, agent.cwd, agent.repoPath);
    },
    runsOn(agent) {
      const { id } = providerOf(agent);
      const { accounts, ownNames } = prefs.get();
      return { provider: id, account: accountName(accounts, agent.account ?? "", id, ownNames) };
    },
    keyOf: slug,
    grants: workflows.tasks.skillsOf,
    onUse: (agentId, how, itemId) => push("library-use", agentId, how, itemId),
  });
  joinAgents({ library, service, services, byId, isOn });
  const tools = libraryTools({ library, byId, ...service });
  // When each agent last made a plugin call. It is held in memory only, so after a restart
  // calledAt gives undefined until the agent calls again.
  const calls = new Map<string, number>();
  office.offer({
    library: () => (isOn() ? tools : {}),
    onPluginCall: (agentId) => void calls.set(agentId, Date.now()),
  });
  dispatch.handle(
    holderRequests({
      ...{ playbooks, log, byId },
      runs: (id) => agents.startedAt(id) !== undefined,
      busyAt: agents.busyAt,
      calledAt: (id) => calls.get(id),
      keyOf: slug,
      providerOf,
    }),
  );
}
