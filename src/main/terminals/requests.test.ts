/*
 * Checks the handler behind the terminal menu with a fake clipboard and a fake page, whose answer
 * is the position of the chosen entry or null.
 */
import { expect, test, vi } from "vitest";
import { terminalsRequests } from "./requests";
import type { Terminals } from "./terminals";

test("a terminal's menu copies what is selected, and gives what is to be pasted", async () => {
  let held = "";
  const writeText = vi.fn(async () => {});
  const ask = vi.fn(async (_channel: string, _entries: unknown): Promise<unknown> => 0);
  const requests = terminalsRequests({
    terminals: {} as Terminals,
    clipboard: { readText: async () => held, writeText },
    pageOf: () => ({ ask }),
  });
  const open = (selected: string) => requests["terminal:menu"]!({ id: "window" }, selected);
  ask.mockResolvedValueOnce(null);
  expect(await open("")).toBe(null);
  expect(ask.mock.lastCall![1]).toEqual([{ off: "Paste" }]);
  held = "a word";
  expect(await open("")).toBe("a word");
  // With text selected, Copy is put before Paste, so the default answer 0 copies and nothing is to
  // be pasted.
  expect([await open("selected"), writeText.mock.lastCall]).toEqual([null, ["selected"]]);
  expect(ask.mock.lastCall![1]).toEqual(["Copy", "Paste"]);
});
