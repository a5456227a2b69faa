/*
 * Connects the git side to the running app. Starting the Code tab's part tidies the known folders
 * in the background, while the request handlers are registered without waiting for that. The agent
 * records are shared by both: they name folders to settle, tell whether an agent's id still
 * exists, and take a changed base.
 */
import { join } from "node:path";
import { appFolder } from "../app/home";
import { isFile } from "../base/files";
import { listFolderFiles } from "../base/folderFiles";
import type { With } from "../made";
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

type CodeNeeds = With<"records" | "projects" | "identity" | "services"> & Pick<GitRequestsDeps, "merged" | "committed">;

export const startGit = async () => useGit(await chooseGit(appFolder));

/** What agents changed, for the Code tab, and merging it. */
export function startCode(app: CodeNeeds): void {
  const { home, desktop, dispatch, quit, records, projects, identity, merged, committed, services } = app;
  quit.onEnd(mergesOver);
  // The app may have been ended in the midst of one, or the computer in the midst of any git command.
  const settle = async (folder: string) => {
    await dropOldLocks(folder);
    const found = await gitFolders(folder);
    // Not awaited and caught on its own: a failure here is logged and doesn't keep the merge below
    // from being settled.
    if (found) forgetNewFiles(found).catch((error) => console.error("a commit:", error));
    // Goes on only where the note lies in the checkout's own git folder; the person is told only
    // if `settleIn` gives a truthy answer.
    if (!found || !isFile(join(found.own, NOTE)) || !(await settleIn(folder))) return;
    const body = `What was edited in its files meanwhile is in git's stash in ${folder}.`;
    await desktop.notify({ title: "A merge that was cut short is taken back", body });
  };
  const folders = [...projects.all(), ...records.all().flatMap(({ repoPath, cwd }) => [repoPath, cwd])];
  // A project and several agents can name the same path; the Set has it settled once, and one
  // folder's failure doesn't stop the others.
  for (const folder of new Set(folders)) settle(folder).catch((error) => console.error("merge:", error));
  const unsaved = unsavedEdits(join(home, "unsaved"), (id) => records.byId(id) !== undefined);
  services.on("removed", unsaved.forget);
  services.answer({ unsavedFiles: unsaved.files });
  dispatch.handle(unsaved.handlers);
  dispatch.handle(
    createGitRequests({
      agent: records.byId,
      // An id without a record is passed over silently.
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
export function startSpecifications({ services }: With<"services">): void {
  services.addToLaunch(({ cwd }) => ({ opening: pvdHint(cwd) }));
}
