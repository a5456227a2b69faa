import { expect, test } from "vitest";
import { askModel, pickAsker } from "./askedModels";

test("who answers the app's questions, and with which model", () => {
  expect([pickAsker("agy", ["claude", "agy"]), pickAsker("x", ["agy"]), pickAsker("x", [])]).toEqual([
    "agy",
    "agy",
    undefined,
  ]);
  expect(askModel("claude", "max", undefined, [])).toBe("sonnet");
  expect(askModel("agy", "max", "haiku", ["pro"])).toBe("gemini-3.8-flash-high");
  expect(askModel("claude", "economy", "haiku", [])).toBeUndefined();
});
