/*
 * A given `SHELL` is taken unchecked; an absent or empty one must lead to a file that can be run,
 * or `accessSync` throws.
 */
import { accessSync, constants } from "node:fs";
import { expect, test } from "vitest";
import { loginShell } from "./shell";

test.skipIf(process.platform === "win32")("a shell that can be run is found without being told of one", () => {
  expect(loginShell({ SHELL: "/opt/fish" })).toBe("/opt/fish");
  for (const env of [{}, { SHELL: "" }]) accessSync(loginShell(env), constants.X_OK);
});
