/*
 * Checks that a failing step rejects the whole start with an error that names this step, `window`
 * and not `first`, and gives the reason in words a person understands.
 */
import { expect, test } from "vitest";
import { startUp } from "./startUp";

test.each([
  [
    Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" }),
    "The disk is full. Make some",
  ],
  [new Error("There is no browser."), "There is no browser."],
])("a start that fails says why in plain words", async (error, why) => {
  const start = startUp({})
    .step("first", () => ({ one: 1 }))
    .step("window", () => {
      throw error;
    });
  await expect(start.run()).rejects.toThrow(`Quillmoor could not start (window): ${why}`);
});
