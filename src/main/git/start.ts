import { join } from "node:path";
import type { Records } from "../agents/crew/records";
import type { Services } from "../agents/services";
import { appFolder } from "../app/home";
import type { Frame } from "../app/start";
import { isFile } from "../base/files";
import { listFolderFiles } from "../base/folderFiles";
import { NOTE } from "./begun";
import { useGit } from "./git";
import { gitFolders } from "./gitFiles";
import { mergesOver, settleIn } from "./merge";
import { forgetNewFiles } from "./newFiles";
import { dropOldLocks } from "./oldLocks";
import { chooseGit } from "./program";
import { createGitRequests, type GitRequestsDeps } from "./requests";
import { unsavedEdits } from "./unsavedEdits";
import { pvdHint } from "./worktrees";

interface CodeNeeds extends Frame {
  records: Records;
  projects: { all(): string[] };
  identity: { envFor: GitRequestsDeps["identityFor"] };
  merged: GitRequestsDeps["merged"];
  committed: GitRequestsDeps["committed"];
  services: Services;
}

export const startGit = async () => useGit(await chooseGit(appFolder));

/** What agents changed, for the Code tab, and merging it. */
export function startCode(app: CodeNeeds): void {
  const { home, desktop, dispatch, quit, records, projects, identity, merged, committed, services } = app;
  quit.onEnd(mergesOver);
  // The app may have been ended in the midst of one, or the computer in the midst of any git command.
  const settle = async (folder: string) => {
    await dropOldLocks(folder);
    const found = await gitFolders(folder);
    if (found) forgetNewFiles(found).catch((error) => console.error("a commit:", error));
    if (!found || !isFile(join(found.own, NOTE)) || !(await settleIn(folder))) return;
    const body = `What was edited in its files meanwhile is in git's stash in ${folder}.`;
    await desktop.notify({ title: "A merge that was cut short is taken back", body });
  };
  const folders = [...projects.all(), ...records.all().flatMap(({ repoPath, cwd }) => [repoPath, cwd])];
  for (const folder of new Set(folders)) settle(folder).catch((error) => console.error("merge:", error));
  const unsaved = unsavedEdits(join(home, "unsaved"), (id) => records.byId(id) !== undefined);
  services.on("removed", unsaved.forget);
  services.answer({ unsavedFiles: unsaved.files });
  dispatch.handle(unsaved.handlers);
  dispatch.handle(
    createGitRequests({
      agent: records.byId,
      setBase(id, base) {
        const agent = records.byId(id);
        if (agent) records.change(agent, { base });
      },
      merged,
      committed,
      identityFor: identity.envFor,
      listFolderFiles: (folder) => listFolderFiles(folder),
    }),
  );
}

/** Agents are told when the product is described in their folder. */
export function startSpecifications({ services }: { services: Services }): void {
  services.addToLaunch(({ cwd }) => ({ opening: pvdHint(cwd) }));
}
