/*
 * Pins down that a newer version is an update, that an older one, or one after something
 * unreadable, is merely learnt, and that equal numbers are neither, even with a beta suffix.
 */
import { expect, test } from "vitest";
import { justUpdated, learnsVersion } from "./versions";

test.each([
  ["0.15.0", "0.16.0", true, false],
  ["0.9.9", "0.10.0", true, false],
  ["0.15.0", "0.15.0", false, false],
  ["0.15.0", "0.15.0-beta.2", false, false],
  ["1.0.0", "0.16.0", false, true],
  ["", "0.15.0", false, true],
  ["rubbish", "0.15.0", false, true],
  ["", "", false, false],
])("from %j to %j", (seen, running, updated, learns) => {
  expect([justUpdated(seen, running), learnsVersion(seen, running)]).toEqual([updated, learns]);
});
