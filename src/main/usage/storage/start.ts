/*
 * Connects the measuring of folders with the windows: one request gives the last report, another
 * starts a measurement, and changes are pushed. When the app quits, the signal given to the
 * measuring is aborted.
 */
import { join } from "node:path";
import { withoutBuilders } from "../../../shared/crew";
import { isFolder } from "../../base/files";
import { slug } from "../../git/worktrees";
import type { With } from "../../made";
import { createMeasure } from "./measure";
import { createStorage } from "./storage";

export function startStorage({ home, dispatch, quit, push, records, projects }: With<"records" | "projects">): void {
  const end = new AbortController();
  quit.onEnd(() => end.abort());
  const storage = createStorage({
    home,
    worktreesOf: (project) => join(home, "worktrees", slug(project)),
    projects: () => projects.paths().filter(isFolder),
    agents: () => withoutBuilders(records.all()),
    measure: createMeasure(end.signal),
    onChange: () => push("storage"),
  });
  dispatch.handle({
    "storage:report": (asker) => ({ ...storage.report(), active: projects.of(asker.id) }),
    "storage:measure": () => {
      // Not awaited, so the request returns at once. An error after the abort is expected and
      // isn't logged.
      storage.measure().catch((error) => {
        if (!end.signal.aborted) console.error("storage measure failed:", error);
      });
    },
  });
}
