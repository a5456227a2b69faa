/*
 * Checks the plain functions behind the diagram views, without rendering anything: the label and
 * text that a message gets from the picks, the steps and ends of the zoom, and the slip that turns
 * a click into a drag.
 */
import { expect, it } from "vitest";
import { diagramContext } from "./context";
import { CLOSEST, FARTHEST, FITTED, isClick, zoomed } from "./zoom";

/**
 * The line breaks at both ends are there to be trimmed away.
 */
const SOURCE = "\nflowchart LR\n  API --> Queue\n";
const BLOCK = "The diagram (Mermaid):\n```mermaid\nflowchart LR\n  API --> Queue\n```";

it.each([
  [[], "diagram", ""],
  [
    ["API", " Queue ", "API", ""],
    "diagram, picked API, Queue",
    "I picked these boxes in the diagram (the words written on them): API, Queue. Arrows cannot be picked, so my question is about these boxes and how they connect in the diagram below.\n\n",
  ],
  [
    ["a", "b", "c", "d", "message 2: asks"],
    "diagram, picked a, b, c and 2 more",
    "I picked these boxes in the diagram (the words written on them): a, b, c, d, message 2: asks. Arrows cannot be picked, so my question is about these boxes and how they connect in the diagram below. The message numbers count the arrows from the top of the diagram, in the order they are written below.\n\n",
  ],
])("a message with the picks %j says what they are", (picked, label, about) => {
  expect(diagramContext(SOURCE, picked)).toEqual({ label, text: about + BLOCK });
});

it("the large view zooms in steps to its ends, keeps its place, and comes back to where it began", () => {
  let view = { ...FITTED, x: 30, y: -4 };
  const percents = Array.from({ length: 6 }, () => {
    view = zoomed(view, 1 / 1.25);
    return Math.round(view.scale * 100);
  });
  // Each step divides by 1.25: 80, 64, 51.2, 40.96. The fifth would come to about 33 and is held
  // at 40.
  expect(percents).toEqual([80, 64, 51, 41, 40, 40]);
  expect(view).toEqual({ scale: FARTHEST, x: 30, y: -4 });
  expect(zoomed(view, 100).scale).toBe(CLOSEST);
  // Back at full size the offset of 5 and 5 is dropped too, not only the scale.
  expect(zoomed(zoomed({ scale: 1, x: 5, y: 5 }, 1.25), 1 / 1.25)).toEqual(FITTED);
});

it("a press that slips far is a drag", () => {
  const at = (clientX: number, clientY: number) => ({ clientX, clientY });
  // The straight distance counts: 5 across and 5 down make about 7.07, past the limit, though
  // neither does so alone.
  expect([isClick(at(0, 0), at(6, 0)), isClick(at(0, 0), at(7, 0)), isClick(at(0, 0), at(5, 5))]).toEqual([
    true,
    false,
    false,
  ]);
});
