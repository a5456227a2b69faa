import type { AgentRecord } from "../../shared/agents";
import type { Frame } from "../app/start";
import { startPageServer } from "./pageServer";
import { filesRequests } from "./requests";

/** Serves local pages; the desktop has to know it. */
export async function startPages({ quit }: Pick<Frame, "quit">) {
  const pages = await startPageServer();
  quit.onEnd(pages.close);
  return { pages };
}

interface Needs extends Frame {
  pages: Awaited<ReturnType<typeof startPages>>["pages"];
  records: { byId(id: string): AgentRecord | undefined };
}

export function startFiles({ dispatch, desktop, pageOf, pages, records }: Needs): void {
  dispatch.handle(
    filesRequests({
      folderOf: (id) => records.byId(id)?.cwd,
      pages,
      openPath: desktop.openPath,
      showInFolder: desktop.showInFolder,
      pageOf,
      revealLog: process.env.QM_REVEAL_LOG,
    }),
  );
}
