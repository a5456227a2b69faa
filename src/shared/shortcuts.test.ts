/*
 * Checks how key presses are matched to the shortcut table, with made-up presses instead of real
 * events. Each press carries a character and, where given, a place on the keyboard, since some
 * keys are told by one and some by the other.
 */
import { expect, test } from "vitest";
import type { KeyPress } from "./keyPress";
import { matches, SHORTCUTS, tabNumber } from "./shortcuts";

/** "meta+alt" held, then the character and its place on the keyboard. */
function press(held: string, key: string, code = ""): KeyPress {
  // A plain substring test, so the order and separator of the names in `held` don't matter.
  const has = (name: string) => held.includes(name);
  return { key, code, metaKey: has("meta"), ctrlKey: has("ctrl"), altKey: has("alt"), shiftKey: has("shift") };
}

test("the table holds every shortcut once", () => {
  expect(SHORTCUTS.length).toBe(44);
  expect(new Set(SHORTCUTS.map((row) => row.id)).size).toBe(44);
  // The id is looked up before any key is compared, so even a press that fits nothing throws.
  expect(() => matches(press("", "a"), "nope")).toThrow("No shortcut nope");
});

// With Option held, "ø" still counts as O because its code is KeyO. "Esc" is the table's form,
// while the key reports "Escape", so "close" can't match here.
test.each<[string, KeyPress, string, boolean]>([
  ["Mod is Cmd", press("meta alt", "ø", "KeyO"), "office", true],
  ["Mod is Ctrl on a Mac too", press("ctrl alt", "o", "KeyO"), "office", true],
  ["without a place the character counts", press("ctrl alt", "O"), "office", true],
  ["Ctrl itself", press("ctrl", "r", "KeyR"), "search-sent", true],
  ["Ctrl itself isn't Cmd", press("ctrl meta", "r", "KeyR"), "search-sent", false],
  ["a plain key fails with Ctrl held", press("ctrl", "Enter", "Enter"), "send", false],
  ["Shift must match", press("shift", "Enter", "Enter"), "send", false],
  ["Alt must match", press("alt", "ArrowUp", "ArrowUp"), "history", false],
  ["find follows the layout", press("ctrl", "f", "KeyY"), "chat-find", true],
  ["find isn't told by place", press("ctrl", "u", "KeyF"), "chat-find", false],
  ["full screen is told by place", press("meta alt", "ƒ", "KeyF"), "full-screen", true],
  ["shown forms never match", press("", "Escape", "Escape"), "close", false],
])("%s", (_what, key, id, answer) => expect(matches(key, id)).toBe(answer));

test("tabs are reached by the digit row alone", () => {
  expect(tabNumber(press("meta alt", "¡", "Digit1"))).toBe(1);
  expect(tabNumber(press("ctrl alt", "0", "Digit0"))).toBeUndefined();
  // The pattern wants "Digit" before 1 to 9, so the number pad's 1 gives no tab.
  expect(tabNumber(press("ctrl alt", "1", "Numpad1"))).toBeUndefined();
  expect(tabNumber(press("ctrl alt shift", "!", "Digit1"))).toBeUndefined();
});
