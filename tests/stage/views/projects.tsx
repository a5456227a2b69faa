/*
 * Draws the project lobby, the projects menu and the welcome view over invented workspaces. A list
 * of names becomes workspace records, whose flags follow from the index, and these are laid over a
 * crew's answers together with the active folder. Scenes that need one particular project build
 * the records again and compare paths, which works because the same index gives the same path.
 */
import { Welcome } from "../../../src/renderer/setup/Welcome";
import { App } from "../../../src/renderer/shell/App";
import type { WorkspaceItem } from "../../../src/shared/projects";
import { crew, FOLDER, makeAgents, stir } from "../crew";
import type { Answers, Scene } from "../stage";

const NAMES = [
  "shop",
  "api-gateway",
  "design-system",
  "notes",
  "infrastructure",
  "billing",
  "mobile-app",
  "website",
  "old-blog",
];

/**
 * The index decides the details. With i = 3, notes lies directly in work, because 3 % 3 is 0, and
 * has no git; with i = 7, website lies under acme and holds 3 repos. From the sixth name on,
 * agents falls back to 0. A count above nine still gives nine items.
 */
function items(count: number): WorkspaceItem[] {
  return NAMES.slice(0, count).map((name, i) => ({
    path: `/home/kim/work/${i % 3 ? "acme/" : ""}${name}`,
    name,
    exists: name !== "old-blog",
    git: i % 4 !== 3,
    repos: i === 7 ? 3 : 0,
    agents: [3, 1, 0, 0, 12][i] ?? 0,
    saved: true,
  }));
}

function projects(count: number, active: string | null): Answers {
  const all = items(count);
  // Moves the first item to the active path, so that the active project is in the list; it keeps
  // the name shop.
  if (active) all[0] = { ...all[0]!, path: active };
  return {
    ...crew({ folder: active }),
    "workspaces:get": () => ({ active, items: all }),
    "workspaces:forget": (path) => ({ active, items: all.filter((item) => item.path !== path) }),
  };
}

const nothing = () => {};

export const scenes: Record<string, Scene> = {
  lobby: { answers: projects(5, null), view: () => <App /> },
  "lobby-many": { answers: projects(9, null), view: () => <App /> },
  menu: {
    answers: projects(9, FOLDER),
    view: () => <App />,
    play(stage) {
      stir(stage, 3);
      // Waits for the app to draw its menu button. If there is none after 400 ms, nothing is
      // clicked and the menu stays shut.
      setTimeout(() => document.querySelector<HTMLElement>(".projects-menu button")?.click(), 400);
    },
  },
  /** The next project has an agent, too; the one after that can't be opened. */
  each: {
    answers: {
      ...projects(9, FOLDER),
      "workspaces:activate": (path) => {
        // items(3)[2] is design-system, so activating its path fails with this message, while any
        // other path is accepted and becomes active.
        if (path === items(3)[2]!.path) throw new Error("Its folder can't be read.");
        return { active: path, items: items(9) };
      },
      "list-agents": () => [...makeAgents(1), { ...makeAgents(2, items(2)[1]!.path)[1]!, activity: "idle" }],
    },
    memory: { "qm.selected": "agent-0", [`qm.selected.${items(2)[1]!.path}`]: "agent-1" },
    view: () => <App />,
  },
  "welcome-no-folder": {
    view: () => (
      <div
        style={{
          width: 520,
          maxWidth: "100%",
          height: "100%",
          marginLeft: "auto",
          display: "flex",
          background: "var(--panel)",
        }}
      >
        <Welcome folder={null} onPick={nothing} onHire={nothing} onCrew={nothing} onHistory={nothing} />
      </div>
    ),
  },
  welcome: { answers: crew({ count: 0 }), view: () => <App /> },
};
