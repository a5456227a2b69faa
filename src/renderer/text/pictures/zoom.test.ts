/*
 * Checks the limits of zooming and stepping with worked numbers.
 */
import { expect, test } from "vitest";
import { galleryShown, stepPicture, wheelFactor, zoomed } from "./zoom";

test("a notch of the wheel changes a tenth at most, a pinch as much as it says", () => {
  // exp(-0.15) ≈ 0.86 would shrink too much, so the lower limit holds.
  expect(wheelFactor({ deltaY: 100, deltaMode: 0, ctrlKey: false })).toBeCloseTo(1 / 1.1);
  // Three lines of 16 pixels: exp(48 × 0.0015).
  expect(wheelFactor({ deltaY: -3, deltaMode: 1, ctrlKey: false })).toBeCloseTo(1.0747, 3);
  expect(wheelFactor({ deltaY: -5, deltaMode: 0, ctrlKey: true })).toBeCloseTo(1.051, 3);
});

test("sets end at both ends", () => {
  expect([stepPicture(3, 1, 4), stepPicture(0, -1, 4), stepPicture(1, 1, 4), stepPicture(0, 1, 1)]).toEqual([
    3, 0, 2, 0,
  ]);
  expect([galleryShown(3), galleryShown(5)]).toEqual([
    { shown: 3, more: 0 },
    { shown: 3, more: 2 },
  ]);
});

test("a picture that fits again stands in its place", () => {
  // At scale 1 the offset is dropped; at the upper limit of 8 it stays.
  expect(zoomed({ scale: 1.1, x: 30, y: 4 }, 0.9)).toEqual({ scale: 1, x: 0, y: 0 });
  expect(zoomed({ scale: 7, x: 30, y: 4 }, 9)).toEqual({ scale: 8, x: 30, y: 4 });
});
