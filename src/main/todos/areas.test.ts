/*
 * Checks that folders count before file names, that docs and build output don't count, and that
 * letters beyond ASCII survive.
 */
import { expect, test } from "vitest";
import { areaOfFiles } from "./areas";

test.each([
  [["src/main/library/a.ts", "src/renderer/LibraryReach/b.tsx", "src/chat/c.ts"], "Library"],
  [["docs/library/a.md", "dist/x/y.js"], undefined],
  [["src/index.ts"], undefined],
  [["src/main/billingPlan.test.ts"], "Billing"],
  [["src/main/настройки/a.ts"], "Настройки"],
])("the files %j belong to %j", (files, area) => {
  expect(areaOfFiles(files)).toBe(area);
});
