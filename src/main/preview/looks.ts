import type { DesktopWindow, Off, WebPage } from "../../desktop";

interface LooksDeps {
  pageOf(agentId: string): WebPage | undefined;
  windowWith(id: string): DesktopWindow | undefined;
}

/** Which windows look at which Previews: pictures go to no others, and a page that nobody looks at sends none. */
export interface Looks {
  begin(windowId: string, agentId: string): void;
  end(windowId: string, agentId: string): void;
  /** The agent's page may be another one now. */
  follow(agentId: string): void;
  at(agentId: string): boolean;
}

interface Look {
  windowId: string;
  agentId: string;
  page?: WebPage;
  stop: Off;
}

export function createLooks({ pageOf, windowWith }: LooksDeps): Looks {
  const looks = new Set<Look>();
  const find = (windowId: string, agentId: string) =>
    [...looks].find((look) => look.windowId === windowId && look.agentId === agentId);
  const drop = (look: Look | undefined) => {
    look?.stop();
    if (look) looks.delete(look);
  };

  function watch(look: Look): void {
    const page = pageOf(look.agentId);
    if (look.page === page) return;
    look.stop();
    look.page = page;
    const stop = page?.watch(async (picture) => {
      const window = windowWith(look.windowId);
      if (!window) return drop(look);
      window.push("preview-picture", { agentId: look.agentId, ...picture });
      // The next picture waits until this one has arrived: a slow window gets fewer, never late ones.
      await window.taken();
    });
    look.stop = stop ?? (() => {});
  }

  return {
    begin(windowId, agentId) {
      // Whoever asks again has nothing to show yet.
      drop(find(windowId, agentId));
      const look: Look = { windowId, agentId, stop: () => {} };
      looks.add(look);
      watch(look);
    },
    end: (windowId, agentId) => drop(find(windowId, agentId)),
    follow(agentId) {
      for (const look of looks) if (look.agentId === agentId) watch(look);
    },
    at: (agentId) => [...looks].some((look) => look.agentId === agentId),
  };
}
