import type { Desktop, DesktopWindow, WindowOptions } from "../../desktop";

interface WindowsDeps {
  desktop: Pick<Desktop, "openWindow">;
  hidden: boolean;
  /** The project that the window with this id shows. */
  projectOf(windowId: string): string | null;
  onOpened(window: DesktopWindow): void;
  onClosed(window: DesktopWindow): void;
  /** The person closed the last one. */
  onAllClosed(): void;
}

/** The main windows: all show the same page over the same agents. */
export type Windows = ReturnType<typeof createWindows>;

const SIZE = { width: 1440, height: 900 };
/** A window without a frame of its own has the size of what a shown one has inside. */
const HIDDEN_SIZE = { width: 1440, height: 868 };
const LEAST = { width: 980, height: 640 };
const STEP = 32;

export function createWindows(deps: WindowsDeps) {
  const windows = new Set<DesktopWindow>();
  let opening = 0;
  let closedByPerson = false;
  /** Those that are there, in the order they were opened. */
  const live = () => [...windows].filter((window) => !window.destroyed);
  let last: DesktopWindow | undefined;
  /** The one that had the focus last, else the first. */
  const front = () => live().find((window) => window === last) ?? live()[0];

  /** The first that shows the project, else the front one. */
  const showing = (project?: string) =>
    (project === undefined ? undefined : live().find((window) => deps.projectOf(window.id) === project)) ?? front();

  function endWithLast() {
    if (closedByPerson && !opening && live().length === 0) deps.onAllClosed();
  }

  function add(window: DesktopWindow) {
    windows.add(window);
    if (window.isFocused()) last = window;
    window.on("focus", () => {
      last = window;
    });
    window.on("closed", ({ byPerson }) => {
      windows.delete(window);
      deps.onClosed(window);
      closedByPerson ||= byPerson;
      endWithLast();
    });
    deps.onOpened(window);
  }

  return {
    async open() {
      const options: WindowOptions = {
        title: "Quillmoor",
        size: deps.hidden ? HIDDEN_SIZE : SIZE,
        least: LEAST,
      };
      opening++;
      try {
        const before = await front()?.bounds();
        if (before) options.position = { x: before.x + STEP, y: before.y + STEP };
        const window = await deps.desktop.openWindow(options);
        // A person may be quicker than the window's page.
        if (window.destroyed) closedByPerson = true;
        else add(window);
        return window;
      } finally {
        opening--;
        endWithLast();
      }
    },
    live,
    front,
    showing,
    withId: (id: string) => live().find((window) => window.id === id),
    /** Brings a window to the person; with an agent the one that shows its project, where the agent is selected. */
    comeForward(agent?: { id: string; repoPath: string }) {
      const window = showing(agent?.repoPath);
      void window?.focus();
      if (agent) window?.push("select-agent", agent.id);
    },
  };
}
