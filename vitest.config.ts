import { resolve } from "node:path";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { findBrowser } from "./src/desktop/find.js";

// A start that has to build first takes too long for a test, all the more when several do it side by side.
const globalSetup = ["tests/support/built.mjs"];

/** Where it is there, most tests look at their pages in it; `npm test` installs it where it may. */
const light = !process.env.QM_BROWSER && findBrowser("chromium-headless-shell");
const env: Record<string, string> = light ? { QM_LIGHT_BROWSER: resolve("tests/support/light-browser") } : {};

/** What has to be seen comes late on a busy machine. */
const expect = { poll: { timeout: 60_000 } };

/** These take longest, in this order, and begin first: one that begins late keeps everybody waiting at the end. */
const LONGEST = [
  ..."window code looks previews agents/chat agents/stops agents/ends waits grid chat widgets morning start".split(" "),
  ..."panels previewTab office brokenMerge landingMerges agents/launch landings randomMerges notes".split(" "),
  ..."refusedMerge merge commits move finish worktrees begun hooks agents/menus pictures agents/hire".split(" "),
  ..."workflow-editor desktop quit bar stuck heldMerge moving todos windows diagrams agents/app".split(" "),
  ..."terminalView replies gates servers usage prompts answers reading keyboard".split(" "),
];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const placeOf = ({ moduleId }: TestSpecification) => {
      const place = LONGEST.findIndex((name) => moduleId.endsWith(`/${name}.test.ts`));
      return place < 0 ? LONGEST.length : place;
    };
    return (await super.sort(files)).sort((a, b) => placeOf(a) - placeOf(b));
  }
}

// Unit tests stand beside what they test; tests/ holds what needs the whole app or the system's browser.
export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: "unit",
          include: ["src/**/*.test.{ts,tsx}"],
          environment: "node",
          expect: { poll: { timeout: 20_000 } },
          setupFiles: ["tests/support/fresh.ts", "tests/support/models.ts"],
          testTimeout: 20_000,
          // The start of a process takes longer than most of these files.
          isolate: false,
          maxWorkers: "100%",
        },
      },
      {
        test: {
          name: "app",
          include: ["tests/**/*.test.ts"],
          exclude: ["tests/real/**"],
          environment: "node",
          env,
          globalSetup,
          setupFiles: ["tests/support/models.ts"],
          expect,
          testTimeout: 240_000,
          hookTimeout: 240_000,
          isolate: false,
          maxWorkers: "100%",
        },
      },
      {
        test: {
          name: "real",
          include: ["tests/real/**/*.test.ts"],
          environment: "node",
          env,
          globalSetup,
          expect,
          testTimeout: 400_000,
          hookTimeout: 300_000,
          maxWorkers: "75%",
        },
      },
    ],
  },
});
