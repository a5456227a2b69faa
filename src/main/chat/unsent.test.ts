/*
 * Runs the store of unsent messages against a real JSON file in a temporary folder. Calling
 * start() again on that folder plays a restart of the app: the new store knows only what the file
 * holds. The set of open windows is read at each call, so deleting a name closes that window for
 * stores already made, too. What is pushed to pages is collected in told.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { written } from "../../shared/pasted";
import { createUnsent } from "./unsent";

/** Starts on the same folder again and again, over the windows that are open. */
function starts(open: Set<string>) {
  const folder = mkdtempSync(join(tmpdir(), "unsent-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const told: string[][] = [];
  const start = () =>
    createUnsent({
      file: join(folder, "unsent.json"),
      isOpen: (window) => open.has(window),
      // With undefined, giveBack() pushes nothing and files the words under no window. What is
      // collected is agent, text, reason and id, without the channel.
      windowFor: ({ id }) =>
        open.has(id) ? { id, push: (_channel, ...args) => void told.push(args as string[]) } : undefined,
      arrived: async (_agent, text) => text === "arrived",
    });
  return { start, told };
}

test("what wasn't sent comes back once: to its own window, or after that is gone to the next", async () => {
  const open = new Set(["1", "2"]);
  const { start } = starts(open);
  const ann = (...boxed: string[]) => ({ agent: "ann", boxed, back: [] });
  const leaving = ["arrived", "lost"].map((text) => ({ parts: text, text, at: 0 }));

  let unsent = start();
  unsent.keep("1", "ann", { boxed: ["first"], leaving: [] });
  unsent.keep("2", "ann", { boxed: ["second"], leaving });
  unsent.keep("2", "bob", { boxed: ["to bob"], leaving: [] });
  expect(await unsent.take("1")).toEqual([ann("first")]);
  // The app still brings the others to the agent.
  expect(await unsent.take("2")).toEqual([ann("second"), { ...ann("to bob"), agent: "bob" }]);
  unsent.forget("bob");

  open.delete("2");
  unsent = start();
  for (const _ of ["a start", "a reload"]) {
    // Ann has two entries, as take() moves what window 2 left to window 1 without merging it. The
    // new store dropped "arrived" and put "lost" before "second". Taking removes nothing, so a
    // reload gets the same.
    expect(await unsent.take("1")).toEqual([ann("first"), ann("lost", "second")]);
  }
  // Saving merges both entries of ann into one, and an empty one is dropped.
  unsent.keep("1", "ann", { boxed: [], leaving: [] });
  expect(await start().take("1")).toEqual([]);
});

test("what goes back to a message box is kept until it stands there, whatever becomes of the page and the app", async () => {
  const open = new Set(["1"]);
  const { start, told } = starts(open);
  const ann = { id: "ann", repoPath: "/shop" };
  let unsent = start();
  unsent.giveBack({ id: "1" }, ann, "fix it", "queue");
  // The page is told, and goes before it has heard; or it heard, and saves its box just then.
  unsent.keep("1", "ann", { boxed: ["a draft"], leaving: [] });
  const [[, text, reason, id]] = told as [string[]];
  // keep() replaced only the draft and what was leaving, so the words given back outlast a reload
  // and a new store until isBack() names their id.
  for (const _ of ["a reload", "a start"]) {
    expect(await unsent.take("1")).toEqual([{ agent: "ann", boxed: ["a draft"], back: [{ id, text, reason }] }]);
    expect(await unsent.holds("ann", "fix it")).toBe(true);
    unsent = start();
  }
  unsent.isBack(id!);
  expect(await unsent.take("1")).toEqual([{ agent: "ann", boxed: ["a draft"], back: [] }]);

  // A page that was sending something went before it heard that it was refused.
  const leaving = ["said", "refused"].map((text) => ({ parts: text, text, at: 0 }));
  unsent.keep("1", "ann", { boxed: [], leaving });
  unsent.sending("ann", "said", Promise.resolve());
  unsent.sending("ann", "refused", Promise.reject(new Error("A menu shows.")));
  const before = told.length;
  // It may be loaded twice until then.
  await Promise.all([unsent.take("1"), unsent.take("1")]);
  // Both takes wait for the same refusal, but only the one that deletes it from the sends gives
  // the text back: one push. take() doesn't wait for that, so the test polls.
  await expect.poll(() => told.slice(before).map((one) => one.slice(0, 3))).toEqual([["ann", "refused", "refused"]]);
  unsent.isBack(told.at(-1)![3]!);
  unsent.keep("1", "ann", { boxed: ["a draft"], leaving: [] });

  // With no window there, the next one gets it.
  open.delete("1");
  unsent.giveBack({ id: "1" }, ann, "and that", "stop");
  expect(await unsent.take("2")).toMatchObject([{ boxed: ["a draft"] }, { back: [{ text: "and that" }] }]);
});

test("a message that is stopped just as the app ends comes back once", async () => {
  const open = new Set(["1"]);
  const { start } = starts(open);
  const unsent = start();
  // "look" is a whole line of what is given back below, so the next start doesn't restore it a
  // second time. "lo" is only part of a line and didn't arrive either, so it becomes a draft.
  const leaving = ["look", "lo"].map((text) => ({ parts: text, text, at: 0 }));
  unsent.keep("1", "ann", { boxed: [], leaving });
  open.delete("1");
  unsent.giveBack({ id: "1" }, { id: "ann", repoPath: "/shop" }, written("look\nand that"), "stop");
  const all = await start().take("2");
  expect(all.flatMap(({ boxed, back }) => [...boxed, ...back.map(({ text }) => text)])).toEqual([
    written("look\nand that"),
    "lo",
  ]);
});

test("what was heard is no draft later on, though its page went before it knew", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { start } = starts(new Set(["1"]));
  const unsent = start();
  unsent.keep("1", "ann", { boxed: [], leaving: [{ parts: "heard", text: written("heard "), at: 0 }] });
  unsent.sending("ann", "heard", Promise.resolve());
  // After these 5 seconds the store takes the message off what is leaving. Otherwise the next
  // start would ask arrived(), hear no and make a draft of it.
  await vi.advanceTimersByTimeAsync(5_000);
  // Its conversation may be another one by then.
  expect(await start().take("1")).toEqual([]);
});
