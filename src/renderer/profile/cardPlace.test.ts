/*
 * Checks where the profile card goes at the exact sizes at which its form, side or height changes.
 */
import { expect, test } from "vitest";
import { cardLayout, cardMaxHeight, gridCardSpot } from "./cardPlace";

// At a width of 860 the middle is 430, so a figure at 431 puts the card on the left. One pixel
// less than 860 by 656 makes it compact, unless the person prefers "full"; below 640 by 456 even
// that gives way to the panel.
test.each([
  [{ w: 859, h: 700, agentX: 400, panel: false }, "compact", "right"],
  [{ w: 860, h: 656, agentX: 431, panel: false }, "full", "left"],
  [{ w: 860, h: 655, agentX: 0, panel: false }, "compact", "right"],
  [{ w: 640, h: 456, agentX: 0, panel: false, prefer: "full" as const }, "full", "right"],
  [{ w: 639, h: 900, agentX: 0, panel: false, prefer: "full" as const }, "panel", "right"],
  [{ w: 2000, h: 455, agentX: 0, panel: false }, "panel", "right"],
  [{ w: 2000, h: 900, agentX: 0, panel: true }, "panel", "right"],
])("in the office: %o", (stage, mode, side) => expect(cardLayout(stage)).toMatchObject({ mode, side }));

test("it leaves the terminals free, and on the left the office's buttons", () => {
  // 700 less two edges of 10 and the drawer's 230 leaves 450; the left side loses another 54.
  expect(cardMaxHeight({ stageH: 700, side: "right", drawerH: 230 })).toBe(450);
  expect(cardMaxHeight({ stageH: 700, side: "left", drawerH: 230 })).toBe(396);
  expect(cardMaxHeight({ stageH: 200, side: "left", drawerH: 230 })).toBe(0);
});

// For the last tile, left would be 754 but stops at 1000 - 292 - 8 = 700, and top stops at 452 to
// keep 240 of height.
test.each([
  ["the first tile", { w: 1000, h: 700 }, { x: 0, y: 0 }, { mode: "full", left: 4, top: 48, maxHeight: 644 }],
  ["the last tile", { w: 1000, h: 700 }, { x: 0.75, y: 0.75 }, { mode: "full", left: 700, top: 452, maxHeight: 240 }],
  ["a small grid", { w: 200, h: 200 }, { x: 0.5, y: 0.5 }, { mode: "compact", left: 4, top: 4, maxHeight: 188 }],
])("in the grid over %s", (_, area, at, spot) => expect(gridCardSpot(area, { w: 0.25, h: 0.25, ...at })).toEqual(spot));
