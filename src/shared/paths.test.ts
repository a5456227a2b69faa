/*
 * Checks that a backslash splits names only in paths that start with a drive or two backslashes.
 */
import { expect, test } from "vitest";
import { baseName } from "./paths";

test.each([
  ["/home/kim/shop", "shop"],
  ["src/lib/", "lib"],
  ["notes.md", "notes.md"],
  ["/", "/"],
  ["", ""],
  ["C:\\Users\\kim\\shop\\", "shop"],
  ["\\\\server\\files/plan.txt", "plan.txt"],
  ["src/one\\two.ts", "one\\two.ts"],
])("the last name of %j is %j", (path, name) => expect(baseName(path)).toBe(name));
