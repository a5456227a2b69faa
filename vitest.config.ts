import { defineConfig } from "vitest/config";

// A start that has to build first takes too long for a test, all the more when several do it side by side.
const globalSetup = ["tests/support/built.mjs"];

/** What has to be seen comes late on a busy machine. */
const expect = { poll: { timeout: 20_000 } };

// Unit tests stand beside what they test; tests/ holds what needs the whole app or the system's browser.
export default defineConfig({
  test: {
    projects: [
      {
        test: { name: "unit", include: ["src/**/*.test.{ts,tsx}"], environment: "node" },
      },
      {
        test: {
          name: "app",
          include: ["tests/**/*.test.ts"],
          exclude: ["tests/real/**"],
          environment: "node",
          globalSetup,
          expect,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 4,
        },
      },
      {
        test: {
          name: "real",
          include: ["tests/real/**/*.test.ts"],
          environment: "node",
          globalSetup,
          expect,
          testTimeout: 240_000,
          hookTimeout: 300_000,
          maxWorkers: 2,
        },
      },
    ],
  },
});
