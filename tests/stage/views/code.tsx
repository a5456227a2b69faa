import { App } from "../../../src/renderer/shell/App";
import { showPanel, showView } from "../../../src/renderer/shell/state/layout";
import { crew, stir } from "../crew";
import { codeAnswers, commits, type Repository, repository } from "../repository";
import type { Answers, Scene } from "../stage";

const press = (name: string) => {
  const all = [...document.querySelectorAll<HTMLElement>(".code-panel button, .code-panel [role=treeitem]")];
  all.find((one) => (one.ariaLabel ?? one.title ?? "").startsWith(name) || one.textContent?.trim() === name)?.click();
};

interface CodeScene {
  change?(repo: Repository): void;
  answers?: Answers;
  memory?: Record<string, string>;
  /** Pressed one after another. */
  steps?: string[];
  tab?: "changes" | "files";
  path?: string;
}

/** The window with an agent's Code tab open. */
function code({ change, answers, memory, steps = [], tab = "changes", path }: CodeScene = {}): Scene {
  const repo = repository();
  change?.(repo);
  return {
    answers: { ...crew(), ...codeAnswers(repo), ...answers },
    memory: { "qm.selected": "agent-0", ...memory },
    view: () => <App />,
    async play(stage) {
      stir(stage, 3);
      Object.assign(window, { repo });
      showPanel();
      showView("code", { tab, path });
      for (const step of steps) {
        await new Promise((resolve) => setTimeout(resolve, 250));
        press(step);
      }
    },
  };
}

export const scenes: Record<string, Scene> = {
  branch: code({ steps: ["cart/total.ts"] }),
  pending: code({ steps: ["Uncommitted", "money/round.ts"] }),
  history: code({ steps: ["History"] }),
  commit: code({ steps: ["History", "3a", "cart/total.ts"] }),
  binary: code({ memory: { "qm.changes.view": "list" }, steps: ["public/images"] }),
  nothing: code({
    change(repo) {
      Object.assign(repo.changes, { files: [] });
      Object.assign(repo.status, { staged: [], changed: [], untracked: [] });
      repo.log = [];
    },
  }),
  stale: code({
    change(repo) {
      repo.changes.base = "release/2025-06-before-the-big-cleanup";
      repo.changes.hint = { branch: "main", files: 3 };
    },
  }),
  refused: code({
    answers: {
      "code:merge": () => {
        throw new Error("/home/kim/shop has uncommitted changes; commit or stash them before merging.");
      },
    },
    steps: ["Merge into main"],
  }),
  solo: code({ memory: { "qm.officeHidden": "1" }, steps: ["cart/total.ts"] }),
  many: code({
    change(repo) {
      repo.changes.files = Array.from({ length: 650 }, (_, i) => ({
        path: `src/part-${i % 20}/file-${i}.ts`,
        status: i < 3 ? "deleted" : "modified",
      }));
      repo.log = commits(120);
    },
    memory: { "qm.changes.view": "list" },
  }),
  files: code({ tab: "files", path: "cart/total.ts" }),
};
