import type { DesktopWindow, Off, WebPage } from "../../desktop";
import type { PreviewSight } from "../../shared/preview";

interface LooksDeps {
  pageOf(agentId: string): WebPage | undefined;
  windowWith(id: string): DesktopWindow | undefined;
  /** A window left: the page gets the size that it has in another one. */
  resize(agentId: string, sight: PreviewSight): void;
}

/** Which windows look at which Previews: pictures go to no others, and a page that nobody looks at sends none. */
interface Looks {
  begin(windowId: string, agentId: string, sight: PreviewSight): void;
  end(windowId: string, agentId: string): void;
  /** The agent's page may be another one now. */
  follow(agentId: string): void;
  at(agentId: string): boolean;
}

interface Look {
  windowId: string;
  agentId: string;
  sight: PreviewSight;
  page?: WebPage;
  stop: Off;
}

export function createLooks({ pageOf, windowWith, resize }: LooksDeps): Looks {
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
    begin(windowId, agentId, sight) {
      // Whoever asks again has nothing to show yet.
      drop(find(windowId, agentId));
      const look: Look = { windowId, agentId, sight, stop: () => {} };
      looks.add(look);
      watch(look);
    },
    end: (windowId, agentId) => leave(find(windowId, agentId)),
    follow(agentId) {
      for (const look of looks) if (look.agentId === agentId) watch(look);
    },
    at: (agentId) => [...looks].some((look) => look.agentId === agentId),
  };
}
