import type { Records } from "../agents/records";
import type { Services } from "../agents/services";
import { appFolder } from "../app/home";
import type { Frame } from "../app/start";
import { listFolderFiles } from "../base/folderFiles";
import { useGit } from "./git";
import { chooseGit } from "./program";
import { createGitRequests } from "./requests";
import { pvdHint } from "./worktrees";

export const startGit = () => useGit(chooseGit(appFolder));

/** What agents changed, for the Code tab. */
export function startCode({ dispatch, records }: Frame & { records: Records }): void {
  dispatch.handle(
    createGitRequests({
      agent: records.byId,
      setBase(id, base) {
        const agent = records.byId(id);
        if (agent) agent.base = base;
        records.persist();
      },
      listFolderFiles: async (folder) => listFolderFiles(folder),
    }),
  );
}

/** Agents are told of the specification that lies in their folder. */
export function startSpecifications({ services }: { services: Services }): void {
  services.addToLaunch(({ cwd }) => ({ opening: pvdHint(cwd) }));
}
