import { join } from "node:path";
import type { Frame } from "../app/start";
import { slug } from "../git/worktrees";
import { reachesOffice } from "../providers/mail";
import { providerById } from "../providers/registry";
import { createPlaybooks } from "./playbooks";
import { libraryRequests } from "./requests";
import { createLibrary } from "./store";
import { createUseLog } from "./useLog";

/** What the person keeps for all agents, and the playbooks that say who is given what. */
export function startLibrary({ home, push, dispatch, desktop }: Frame) {
  const root = join(home, "library");
  const library = createLibrary(root);
  const playbooks = createPlaybooks(root, slug);
  const log = createUseLog(join(root, "uses.jsonl"));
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
