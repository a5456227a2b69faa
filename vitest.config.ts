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
const expect = { poll: { timeout: 20_000 } };

/** These take longest, so they begin first: one that begins last keeps everybody waiting while all others are done. */
const LONGEST =
  /(?:src\/.*\/git\/(?:merge|refusedMerge|brokenMerge|randomMerges|landings|landingMerges|code|commits)|tests\/(?:real\/)?(?:accounts|workflows|window|panels|terminalView|code|looks|chat|grid|morning|preview|gates|agents|office|todos|waits|workflow-editor|settings|claude))\.test/;

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ moduleId }: TestSpecification) => Number(LONGEST.test(moduleId));
    return (await super.sort(files)).sort((a, b) => isLong(b) - isLong(a));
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
          expect,
          setupFiles: ["tests/support/fresh.ts"],
          testTimeout: 20_000,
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
          expect,
          testTimeout: 120_000,
          hookTimeout: 120_000,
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
          testTimeout: 240_000,
          hookTimeout: 300_000,
          maxWorkers: "75%",
        },
      },
    ],
  },
});
