import type { DesktopWindow, Off, WebPage } from "../../desktop";
import type { PreviewSight } from "../../shared/preview";

interface LooksDeps {
  pageOf(agentId: string): WebPage | undefined;
  windowWith(id: string): DesktopWindow | undefined;
  /** A window left: the page gets the size that it has in another one. */
  resize(agentId: string, sight: PreviewSight): void;
}

interface Look {
  windowId: string;
  agentId: string;
  sight: PreviewSight;
  page?: WebPage;
  stop: Off;
}

/** Which windows look at which Previews: pictures go to no others, and a page that nobody looks at sends none. */
export function createLooks({ pageOf, windowWith, resize }: LooksDeps) {
  const looks = new Set<Look>();
  const find = (windowId: string, agentId: string) =>
    [...looks].find((look) => look.windowId === windowId && look.agentId === agentId);
  const drop = (look: Look | undefined) => {
    look?.stop();
    if (look) looks.delete(look);
  };
  const leave = (look: Look | undefined) => {
    drop(look);
    const other = [...looks].findLast(({ agentId }) => agentId === look?.agentId);
    if (other) resize(other.agentId, other.sight);
  };

  function watch(look: Look): void {
    const page = pageOf(look.agentId);
    if (look.page === page) return;
    look.stop();
    look.page = page;
    const stop = page?.watch(async (picture) => {
      const window = windowWith(look.windowId);
      if (!window) return leave(look);
      window.push("preview-picture", { agentId: look.agentId, ...picture });
      // The next picture waits until this one has arrived: a slow window gets fewer, never late ones.
      await window.taken();
    });
    look.stop = stop ?? (() => {});
  }

  return {
    begin(windowId: string, agentId: string, sight: PreviewSight) {
      // Whoever asks again has nothing to show yet.
      drop(find(windowId, agentId));
      const look: Look = { windowId, agentId, sight, stop: () => {} };
      looks.add(look);
      watch(look);
    },
    end: (windowId: string, agentId: string) => leave(find(windowId, agentId)),
    /** The agent's page may be another one now. */
    follow(agentId: string) {
      for (const look of looks) if (look.agentId === agentId) watch(look);
    },
    at: (agentId: string) => [...looks].some((look) => look.agentId === agentId),
  };
}
