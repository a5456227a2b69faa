/*
 * Pins how names of modes resolve through modeInfo, and how isLooser ranks two modes by the
 * freedom that each has in edits and in commands.
 */
import { expect, test } from "vitest";
import { isLooser, MODES, modeInfo, PICKABLE_MODES } from "./modes";

test("a mode is found in every program's words, and an unknown one asks first", () => {
  expect(modeInfo("skip-permissions").id).toBe("bypassPermissions");
  expect(modeInfo("accept-edits").id).toBe("acceptEdits");
  // "manual" is an alias of default; "toString" is no mode at all and falls back to the first row
  // of MODES, so that row has to stay default.
  for (const none of [undefined, null, "", "manual", "toString"]) expect(modeInfo(none).id).toBe("default");
  expect(PICKABLE_MODES.map(({ id }) => id)).toEqual(["default", "acceptEdits", "plan", "auto", "dontAsk"]);
});

// Plan and default stand in each other's lists: plan goes further in commands (2 over 1), default
// in edits (1 over 0).
test.each([
  ["dontAsk", []],
  ["plan", ["dontAsk", "default", "acceptEdits"]],
  ["default", ["dontAsk", "plan"]],
  ["acceptEdits", ["dontAsk", "plan", "default"]],
  ["auto", ["dontAsk", "plan", "default", "acceptEdits"]],
  ["bypassPermissions", ["dontAsk", "plan", "default", "acceptEdits", "auto"]],
])("%s does more by itself, in edits or commands, than these", (mode, expected) => {
  const all = ["dontAsk", "plan", "default", "acceptEdits", "auto", "bypassPermissions"];
  expect(all.filter((than) => isLooser(mode, than))).toEqual(expected);
});

test("pictures are five by five", () => {
  for (const { glyph } of MODES) for (const row of glyph ?? []) expect(row).toMatch(/^[#.]{5}$/);
  expect(MODES.filter(({ glyph }) => glyph?.length === 5)).toHaveLength(5);
});
