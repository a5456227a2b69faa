import { expect, test } from "vitest";
import { isBelow, isInside } from "./folders";

test.each([
  ["/home", "/home", true, false],
  ["/home", "/home/a/b", true, true],
  ["/home", "/home/..a", true, true],
  ["/home", "/homes", false, false],
  ["/home/a", "/home", false, false],
])("%s holds %s: %s, below itself: %s", (folder, path, inside, below) => {
  expect([isInside(folder, path), isBelow(folder, path)]).toEqual([inside, below]);
});
