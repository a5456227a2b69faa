/*
 * Connects the file features to the running app: the page server, the requests about files, and
 * the opening of pages that agents open themselves. `startPages` comes first, since `startFiles`
 * needs the server it returns.
 */
import type { Frame } from "../app/start";
import type { With } from "../made";
import { resolveFile } from "./localFiles";
import { createOpenedPages } from "./openedPages";
import { startPageServer } from "./pageServer";
import { filesRequests } from "./requests";

/** Serves local pages; the desktop has to know it. */
export async function startPages({ quit }: Pick<Frame, "quit">) {
  const pages = await startPageServer();
  quit.onEnd(pages.close);
  return { pages };
}

type Needs = With<"records" | "services"> & { pages: Awaited<ReturnType<typeof startPages>>["pages"] };

export function startFiles(app: Needs): void {
  const { dispatch, desktop, pageOf, pages, prefs, records, services, windows } = app;
  dispatch.handle(
    filesRequests({
      // Looked up at each request, so an id without a record gives undefined and the handlers
      // answer accordingly.
      folderOf: (id) => records.byId(id)?.cwd,
      pages,
      openPath: desktop.openPath,
      showInFolder: desktop.showInFolder,
      pageOf,
      revealLog: process.env.QM_REVEAL_LOG,
    }),
  );
  const opened = createOpenedPages((id, written) => {
    const folder = records.byId(id)?.cwd;
    return folder === undefined ? undefined : resolveFile(folder, written);
  });
  services.on("toolInput", (id, json) => {
    // Asked before `opened`, so that calls made while the setting is off aren't remembered as
    // already opened.
    if (!prefs.get().openPagesInApp) return;
    for (const path of opened(id, json)) windows.showing(records.byId(id)?.repoPath)?.push("open-page", id, path);
  });
}
