/*
 * Checks small helpers of the interface on plain values, without drawing a component: batching,
 * hover menus, toasts, shortcuts, widths, picked rows, icons and colours. Timers are faked around
 * each test, so a delay passes only through advanceTimersByTime and the milliseconds below are
 * exact. The toasts live in a store outside the tests, so the test that makes them also dismisses
 * them.
 */
import { readFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PROVIDER_IDS } from "../../shared/providers";
import { createBatcher } from "./batch";
import { ICONS } from "./icons";
import { pickList, pickRange } from "./picks";
import { createHoverMenu, type HoverState } from "./popups";
import { clampSide } from "./SideSizer";
import { findShortcuts, hint, keysOf } from "./shortcuts";
import { dismissToast, toast, useToasts } from "./toasts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a batch runs whole and in order, its wait counted from the first", () => {
  const ran: number[] = [];
  const batch = createBatcher<number>(150, (updates) => ran.push(...updates));
  for (const i of [1, 2, 3]) {
    batch.later(i);
    vi.advanceTimersByTime(10);
  }
  // The loop took 30 ms, 10 after each number. 119 more make 149, one short of the batch's 150;
  // the next one fills it. Counted from the last number, added at 20, the wait would end at 170.
  vi.advanceTimersByTime(119);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(ran).toEqual([1, 2, 3]);
  // Stopping drops what still waits: 4 doesn't run, however long it takes.
  batch.later(4);
  batch.stop();
  vi.advanceTimersByTime(1000);
  expect(ran).toEqual([1, 2, 3]);
});

test("a hover menu opens after a rest, closes after a while, and a click or typing in it pins it", () => {
  const states: HoverState[] = [];
  let typed = false;
  const menu = createHoverMenu({ onChange: (state) => states.push(state), isTyped: () => typed });
  menu.enter();
  // 100 ms are too short a rest to open it, and leaving calls the opening off.
  vi.advanceTimersByTime(100);
  menu.leave();
  vi.advanceTimersByTime(1000);
  expect(states).toEqual([]);

  // A rest of 150 ms opens it. Coming back 200 ms after leaving calls the closing off, so no
  // second state is told.
  menu.enter();
  vi.advanceTimersByTime(150);
  menu.leave();
  vi.advanceTimersByTime(200);
  menu.enter();
  vi.advanceTimersByTime(1000);
  expect(states).toEqual([{ open: true, pinned: false }]);

  // Leaving while something is typed pins the menu instead of closing it, and it stays pinned once
  // the text is gone. Then a click closes it, and the next one opens it pinned.
  typed = true;
  menu.leave();
  vi.advanceTimersByTime(1000);
  expect(states.at(-1)).toEqual({ open: true, pinned: true });
  typed = false;
  menu.leave();
  vi.advanceTimersByTime(1000);
  expect(states.at(-1)).toEqual({ open: true, pinned: true });
  menu.click();
  expect(states.at(-1)).toEqual({ open: false, pinned: false });
  menu.click();
  expect(states.at(-1)).toEqual({ open: true, pinned: true });
  menu.dispose();
  menu.click();
  expect(states.length).toBe(4);
});

test("toasts show a refusal's own sentence, each once, the newest four", () => {
  // What Electron puts before an error from the main process is cut off, so the first two are the
  // same text in the same tone and make one toast. Another tone makes another toast.
  toast(new Error("Error invoking remote method 'agent:sleep': Error: No such agent."));
  toast("No such agent.");
  toast("No such agent.", "ok");
  expect(useToasts.getState().toasts.map((one) => [one.text, one.tone])).toEqual([
    ["No such agent.", "bad"],
    ["No such agent.", "ok"],
  ]);
  // Two were there and three come, which is five: the oldest goes.
  for (const text of ["a", "b", "c"]) toast(text);
  expect(useToasts.getState().toasts.map((one) => one.text)).toEqual(["No such agent.", "a", "b", "c"]);
  for (const { id } of useToasts.getState().toasts) dismissToast(id);
  expect(useToasts.getState().toasts).toEqual([]);
});

test("shortcuts read as the person's keyboard names them", () => {
  expect([hint("shortcuts", true), hint("shortcuts", false)]).toEqual([
    "Show these shortcuts (⌘/)",
    "Show these shortcuts (Ctrl+/)",
  ]);
  // The last argument chooses the Mac signs. A shortcut with two key combinations reads as both,
  // with a space between.
  expect(keysOf("latest", true)).toBe("⌘⌥↓");
  expect(keysOf("workspace-switch", false)).toBe("Shift+Ctrl+[ Shift+Ctrl+]");
  // A search goes by the keys too, whatever the case and with a blank in front. One combination
  // may find several rows, and an empty search gives the whole group.
  expect(findShortcuts(" ctrl+k", undefined, false).map((row) => row.id)).toEqual(["palette"]);
  expect(findShortcuts("⌘k", undefined, true).map((row) => row.id)).toEqual(["palette", "term-clear"]);
  expect(findShortcuts("", "Terminal", false).map((row) => row.id)).toEqual(["term-open"]);
});

test("the left list keeps room for its neighbour", () => {
  // Of 600, the list gets at most 360, which leaves 240. In a room of 300 it still gets 140, the
  // same as for a wish of 10: the least width comes before the neighbour's room.
  expect([clampSide(500, 300), clampSide(500, 600), clampSide(10, 600)]).toEqual([140, 360, 140]);
});

// The x is picked beforehand and isn't among the rows, so it shows that earlier picks stay.
// Without a usable anchor the clicked row alone is added.
test.each([
  ["forwards", "a", "c", "abcx"],
  ["backwards", "c", "a", "abcx"],
  ["from a row that is no longer drawn", "z", "b", "bx"],
  ["from nowhere", undefined, "b", "bx"],
])("a range of rows is picked %s and lets nothing go", (_, anchor, clicked, picked) =>
  expect([...pickRange(["a", "b", "c", "d"], anchor, clicked, new Set("x"))].sort().join("")).toBe(picked),
);

test("a whole list is picked, and let go only once all of it is", () => {
  // Each letter stands for a row. With "ax" some of "abc" is missing, so the rest is added; with
  // "abcx" nothing is, so those three go and x stays. An empty list changes nothing.
  const pick = (list: string, picked: string) => [...pickList([...list], new Set(picked))].sort().join("");
  expect([pick("abc", "ax"), pick("abc", "abcx"), pick("", "x")]).toEqual(["abcx", "x", "x"]);
});

// The number is fixed: whoever adds or removes an icon changes it here as well.
test("every icon is there", () => expect(Object.keys(ICONS).length).toBe(65));

test("each agent program has a colour", () => {
  // The search is for the exact text, two blanks in front and one after the colon, so another
  // layout of the stylesheet fails here too. A failure lists the programs without a colour.
  const tokens = readFileSync(new URL("tokens.css", import.meta.url), "utf8");
  expect(PROVIDER_IDS.filter((id) => !tokens.includes(`  --${id}: `))).toEqual([]);
});
