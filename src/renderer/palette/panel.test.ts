/*
 * Checks the pure helpers of the switcher and the palette without drawing anything: how presses
 * move through a list, how projects are ordered, and how a typed line is split.
 */
import { expect, test } from "vitest";
import { readCommand } from "./Palette";
import { spaceOrder, stepped } from "./useSwitcher";

test("presses of the switcher's key lead around the list, and nowhere when there is only one", () => {
  expect(stepped(["a", "b", "c"], "b", [1])).toBe("c");
  // Three steps through three items come back to the start: c, a, b.
  expect(stepped(["a", "b", "c"], "b", [1, 1, 1])).toBe("b");
  // Without a current item a step back starts at the end of the list.
  expect(stepped(["a", "b", "c"], null, [-1])).toBe("c");
  expect(stepped(["a"], "a", [1])).toBe("a");
  expect(stepped([], null, [1])).toBeNull();
});

test("projects are stepped through by their last work; a missing folder is left out", () => {
  const item = (path: string, exists = true) => ({
    path,
    name: path,
    exists,
    git: true,
    repos: 0,
    agents: 0,
    saved: true,
  });
  // "/a" and "/d" have no recorded work; they follow the active ones in the order they were given.
  const activity = new Map([
    ["/b", 5],
    ["/c", 9],
  ]);
  expect(spaceOrder([item("/a"), item("/b"), item("/gone", false), item("/c"), item("/d")], activity)).toEqual([
    "/c",
    "/b",
    "/a",
    "/d",
  ]);
});

test("a command's first word finds it, the rest goes along", () => {
  expect(readCommand("/Review focus on  auth")).toEqual({ word: "review", args: "focus on  auth" });
  expect(readCommand("")).toEqual({ word: "", args: "" });
});
