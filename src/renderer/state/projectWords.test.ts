/*
 * Pins how parent folders are shortened: four path parts bring the ellipsis, three don't.
 */
import { expect, test } from "vitest";
import { parentOf } from "./projectWords";

test("the folders above a project", () => {
  expect(["/work/code/app", "/a/b/c/app", "/app", "C:\\work\\app"].map(parentOf)).toEqual([
    "/work/code",
    "…/b/c",
    "/",
    "/C:/work",
  ]);
});
