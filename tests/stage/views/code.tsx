/*
 * Stages the code panel over a made-up repository, either alone at the side of an empty page or
 * inside the whole app. `code` turns a short description into a scene: it makes a repository, lets
 * `change` alter it, builds the answers from it, and returns a `play` that types a commit message
 * and then presses buttons by name, in order. `Panel` holds what the app would otherwise supply
 * and puts setters on `window`, so a test can report work or open a file. The two window scenes
 * write their own `play` and use repositories made at module level.
 */
import { useState } from "react";
import { CodePanel } from "../../../src/renderer/code/CodePanel";
import type { OpenFile } from "../../../src/renderer/code/openFile";
import { App } from "../../../src/renderer/shell/App";
import { showPanel, showView } from "../../../src/renderer/state/layout";
import { AskContext } from "../../../src/renderer/ui/AskContext";
import { useConfirm } from "../../../src/renderer/ui/Modal";
import { Toasts } from "../../../src/renderer/ui/Toasts";
import { crew, stir } from "../crew";
import { codeAnswers, commits, type Repository, repository } from "../repository";
import type { Answers, Scene } from "../stage";

interface CodeScene {
  /**
   * Alters the repository in place, before the answers are built from it.
   */
  change?(repo: Repository): void;
  /**
   * Laid over the repository's answers key by key, so a scene names only what differs.
   */
  answers?: Answers;
  memory?: Record<string, string>;
  /**
   * Only the file open at the start; later ones come through `window.openFile`.
   */
  openFile?: OpenFile;
  /**
   * Swaps the agent's own branch for a plain folder: the panel gets either `own` or `inPlace`,
   * never both.
   */
  inPlace?: boolean;
  /** Typed for the next commit. */
  message?: string;
  /** Names of buttons and rows that are pressed one after another. */
  steps?: string[];
}

/** The panel as the side panel holds it, for an agent that works on. */
function Panel({ openFile, inPlace }: Pick<CodeScene, "openFile" | "inPlace">) {
  // `ask` goes down through the context, and `question` is the dialog itself. It has to be drawn
  // below, or a question asked in the panel would not be seen.
  const [ask, question] = useConfirm();
  const [workDone, setWorkDone] = useState(0);
  const [working, setWorking] = useState(false);
  const [request, setRequest] = useState(openFile);
  // Counts up from the previous value, so two calls of `work` in quick succession still raise 0 to
  // 2.
  Object.assign(window, { work: () => setWorkDone((n) => n + 1), setWorking, openFile: setRequest });
  return (
    <AskContext value={ask}>
      <main style={{ display: "flex", height: "100%" }}>
        <div style={{ flex: 1 }} />
        <aside className={innerWidth > 1100 ? "column" : "drawer"}>
          <CodePanel
            agentId="agent-0"
            agentName="ann"
            workDone={workDone}
            working={working}
            own={inPlace ? undefined : { branch: "qm/ann", base: "main" }}
            inPlace={inPlace ? { path: "/home/kim/shop" } : undefined}
            openFile={request}
            onOpenChat={() => {}}
          />
        </aside>
      </main>
      {question}
      <Toasts />
    </AskContext>
  );
}

function press(name: string): void {
  const all = [...document.querySelectorAll<HTMLElement>(".code-panel button")];
  // Empty labels and titles are passed over too, which is why this uses `||`: a button without
  // either goes by its text.
  const nameOf = (one: HTMLElement) => one.ariaLabel || one.title || one.textContent || "";
  // A full match anywhere wins over an earlier button that merely begins with the name, so
  // "Commit" does not hit "Commit all" when both are there. The looser match serves buttons whose
  // names go on, say with a count. If neither is found nothing is pressed and no error comes, so
  // check a step's spelling by looking at the scene.
  (all.find((one) => nameOf(one) === name) ?? all.find((one) => nameOf(one).startsWith(name)))?.click();
}

/**
 * Runs while `scenes` is being built, so each scene asks for a repository of its own and `change`
 * is done before anything is shown. What is left in `props` goes to `Panel`.
 */
function code({ change, answers, memory, message, steps = [], ...props }: CodeScene = {}): Scene {
  const repo = repository();
  change?.(repo);
  return {
    answers: { ...codeAnswers(repo), ...answers },
    memory,
    view: () => <Panel {...props} />,
    async play() {
      // Done in `play` because all scenes are made at load: `window.repo` should be the one on
      // show, not the last one built.
      Object.assign(window, { repo });
      if (message) {
        // The text goes wherever the focus is, so the field must be focused before it is inserted.
        document.querySelector<HTMLElement>("[aria-label='Commit message']")?.focus();
        document.execCommand("insertText", false, message);
      }
      for (const step of steps) {
        // Waits before the first step as well as between steps, since one press often brings up
        // the button that the next one names. Three steps take about a second.
        await new Promise((resolve) => setTimeout(resolve, 300));
        press(step);
      }
    },
  };
}

/**
 * Returns a function, so the error is thrown when the panel asks and not while the scenes are
 * being defined.
 */
const refuse = (sentence: string) => () => {
  throw new Error(sentence);
};
const shop = repository();
/** A generated list of prices, made anew: long ones stand in two columns. */
const priced = (rate: number) =>
  `// Made by prices/build.ts\nexport const PRICES = {\n${Array.from({ length: 2_400 }, (_, i) => `  "item-${i}": { cents: ${(i + 90) * rate}, name: "Coffee from the hills, roasted on a ${i % 2 ? "Monday" : "Thursday, ground for a small espresso machine"}" },\n`).join("")}};\n`;
const rebuilt = repository();
// The two rates make every price differ: `item-0` goes from 9000 to 10710. All 2,400 entries count
// as changed, while the lines around them stay the same. The spread keeps the other files' texts.
rebuilt.texts = { ...rebuilt.texts, "cart/total.ts": { original: priced(100), current: priced(119) } };
const asList = { "qm.changes.view": "list" };

export const scenes: Record<string, Scene> = {
  branch: code({ steps: ["cart/total.ts"] }),
  list: code({ memory: asList, steps: ["public/images/receipt@2x.png"] }),
  pending: code({ steps: ["Uncommitted", "money/round.ts"] }),
  history: code({ steps: ["History"] }),
  commit: code({ steps: ["History", "4", "cart/total.test.ts"] }),
  nothing: code({
    // Files, status and log are emptied together; any one left full would still give the panel
    // something to list.
    change(repo) {
      repo.changes.files = [];
      Object.assign(repo.status, { staged: [], changed: [], untracked: [] });
      repo.log = [];
    },
  }),
  merging: code({
    change: (repo) => void Object.assign(repo.status, { staged: [], changed: [], untracked: [], merging: true }),
    steps: ["Uncommitted"],
  }),
  stale: code({
    change(repo) {
      repo.changes.base = "release/2025-06-before-the-big-cleanup";
      repo.changes.hint = { branch: "main", files: 3 };
    },
  }),
  unrelated: code({ answers: { "code:changes": refuse("qm/ann does not come from main's history.") } }),
  refused: code({
    answers: {
      "code:commit": refuse(
        "money/round.ts still holds conflict markers: settle the conflict before you commit everything.",
      ),
    },
  }),
  hook: code({
    message: "Round once",
    steps: ["Commit all"],
    answers: {
      "code:commit": refuse(
        [
          "Running tasks for staged files...",
          "eslint --fix [FAILED]",
          ...[7, 12, 31, 40].map((line) => `  money/round.ts:${line}  error  'half' is never used`),
          "4 problems (4 errors, 0 warnings)",
          "husky - pre-commit script failed (code 1)",
        ].join("\n"),
      ),
    },
  }),
  merge: code({
    change(repo) {
      repo.changes.files.push({ path: "vendor/money", status: "added", repository: true });
    },
    steps: ["Merge into main"],
  }),
  finish: code({ steps: ["More ways to finish"] }),
  many: code({
    // Spreads 650 files over 20 folders, so `file-23.ts` lies in `src/part-3`. The first three are
    // deleted and the rest modified.
    change(repo) {
      repo.changes.files = Array.from({ length: 650 }, (_, i) => ({
        path: `src/part-${i % 20}/file-${i}.ts`,
        status: i < 3 ? "deleted" : "modified",
      }));
      repo.log = commits(120);
    },
    memory: asList,
  }),
  "in-place": code({
    inPlace: true,
    answers: { "code:place": () => ({ git: true, branch: "main" }) },
    steps: ["Commits"],
  }),
  repositories: code({
    inPlace: true,
    answers: {
      "code:place": () => ({ git: false, branch: "" }),
      "code:repos": () => [
        { name: "billing-service-with-a-long-name", branch: "main", dirty: 0 },
        { name: "shop", branch: "feature/round-once-at-the-end", dirty: 8 },
        { name: "site", branch: "", dirty: 2 },
      ],
    },
    memory: { "qm.repo.agent-0": "shop" },
  }),
  plain: code({
    inPlace: true,
    answers: { "code:place": () => ({ git: false, branch: "" }), "code:repos": () => [] },
  }),
  picture: code({ openFile: { path: "public/images/receipt@2x.png" } }),
  files: code({ openFile: { path: "cart/total.ts", range: { from: 6, to: 9 } } }),
  window: {
    answers: { ...crew(), ...codeAnswers(shop) },
    memory: { "qm.selected": "agent-0" },
    view: () => <App />,
    // Puts the same repository on `window` that the answers were built from. The file can only be
    // pressed once the code view has drawn its list, hence the half second after it is opened.
    play(stage) {
      Object.assign(window, { repo: shop });
      stir(stage, 3);
      showPanel();
      showView("code");
      setTimeout(() => press("cart/total.ts"), 500);
    },
  },
  /** Most of a long file changed, read in the whole window. */
  "window-columns": {
    answers: { ...crew(), ...codeAnswers(rebuilt) },
    memory: { "qm.selected": "agent-0", "qm.officeHidden": "1" },
    view: () => <App />,
    play(stage) {
      stir(stage, 3);
      showView("code");
      setTimeout(() => press("cart/total.ts"), 500);
    },
  },
};
