/*
 * Checks the zoom arithmetic and the matching of keys as plain functions, with no page involved.
 */
import { expect, test } from "vitest";
import { zoomKey, zoomTo } from "./embedded";

test("zooms an embedded page by steps", () => {
  // From 0.7, which is no step itself, the nearest step in the asked direction is taken; at 3 and
  // 0.25 the factor stays.
  const cases = [
    ["out", 1.25, 1.1],
    ["reset", 1.25, 1],
    ["in", 3, 3],
    ["out", 0.25, 0.25],
    ["in", 0.7, 0.8],
    ["out", 0.7, 0.67],
  ] as const;
  for (const [step, from, to] of cases) expect(zoomTo(step, from), `${step} from ${from}`).toBe(to);
});

test("takes zoom keys with the system's own modifier only", () => {
  const press = { key: "=", code: "Equal", metaKey: false, ctrlKey: true, altKey: false, shiftKey: false };
  expect(zoomKey(press, false)).toBe("in");
  expect(zoomKey(press, true)).toBeUndefined();
  expect(zoomKey({ ...press, altKey: true }, false)).toBeUndefined();
  expect(zoomKey({ ...press, key: "x" }, false)).toBeUndefined();
});
