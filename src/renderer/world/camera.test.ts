/*
 * Pins down the camera's scales and limits, the zoom steps, the frame rate for each situation and
 * the cap on elapsed time. Sizes and times are passed in as plain numbers, so no real display or
 * clock is involved.
 */
import { describe, expect, test } from "vitest";
import { Camera, officeScale, type Placed, sceneScale } from "./camera";
import { elapsedSince, frameCap } from "./pacer";
import { lensFor, nextZoom, wheelSteps } from "./zoom";

test.each([
  [2560, 1600, 4, 5.2],
  [1280, 800, 2, 2.6],
  [900, 733, 2, 1.8],
  [300, 1, 1, 1],
])("a stage of %i by %i device pixels stands at %i, the office alone at %f", (w, h, scene, office) => {
  // The scene's scale must match exactly, the office's within 0.05.
  expect(sceneScale(w, h)).toBe(scene);
  expect(officeScale(w, h)).toBeCloseTo(office, 1);
});

test.each([
  [1, 1.2, 2],
  [1.6, 1.2, 2],
  [2, 1.2, 2],
  [5.2, 2, 6],
  [1, 2.4, 3],
])("where the office stands at %f on a display of density %f, a name's pixels are %i wide", (scale, ratio, tag) => {
  expect(lensFor(scale, ratio).tag).toBe(tag);
});

describe("zoom", () => {
  // Zooms eight times in one direction; the set drops the repeats that come once the end of the
  // range is reached.
  const steps = (from: number, dir: number) => {
    const seen = [from];
    for (let i = 0; i < 8; i++) seen.push(nextZoom(seen.at(-1)!, dir));
    return [...new Set(seen)];
  };

  test("goes by whole scales, about a quarter at a time", () => {
    expect(steps(1, 1)).toEqual([1, 2, 3, 4, 5, 6, 8, 10]);
    expect(steps(10, -1)).toEqual([10, 8, 6, 5, 4, 3, 2, 1]);
    // From a scale between two whole ones, a step goes to the neighbour on that side.
    expect([nextZoom(3.4, 1), nextZoom(3.4, -1)]).toEqual([4, 3]);
  });

  test("a notch is a step, a swipe one step at most in its time, a pause forgets what was swiped", () => {
    const count = wheelSteps();
    // Mode 1 counts in lines, mode 0 in pixels. Scrolling down zooms out, hence the minus.
    expect(count(3, 1, 0)).toBe(-1);
    expect([count(-90, 0, 100), count(-90, 0, 200)]).toEqual([0, 0]);
    // By 300 the swipe has come to 240 pixels, yet it gives no step until 350.
    expect([count(-60, 0, 300), count(-60, 0, 350)]).toEqual([0, 1]);
    // After the pause the sum starts afresh: 60 and 120 pixels give nothing, 180 give a step.
    expect([count(60, 0, 1000), count(60, 0, 1300), count(60, 0, 1350)]).toEqual([0, 0, -1]);
  });
});

describe("the camera", () => {
  // Records each placement the camera reports. The first `layout` ensures that `last` has
  // something to return.
  const make = (w: number, h: number, ratio = 1) => {
    const seen: Placed[] = [];
    const camera = new Camera(
      () => ({ w, h, ratio }),
      (placed) => seen.push(placed),
    );
    camera.layout();
    return { camera, last: () => seen.at(-1)! };
  };

  test("keeps what is in the view's middle while it zooms, and stays on whole device pixels", () => {
    const { camera, last } = make(1501, 1000, 1.2);
    camera.zoomBy(1);
    camera.zoomBy(1);
    camera.drag(-60, 31);
    // The scene point under the middle of the view, found by undoing offset and scale.
    const middle = () => ({ x: (1501 / 2 - last().x) / last().scale, y: (500 - last().y) / last().scale });
    const before = middle();
    camera.zoomBy(1);
    // Half a unit of tolerance leaves room for the rounding to whole pixels.
    expect(middle().x).toBeCloseTo(before.x, 0);
    expect(middle().y).toBeCloseTo(before.y, 0);
    // The remainder of a negative whole number is -0, which `toEqual` tells apart from 0;
    // `closeTo` accepts both.
    expect([last().x % 1, last().y % 1]).toEqual([-0, 0].map((zero) => expect.closeTo(zero)));
  });

  test("never shows what lies past the grounds, and doesn't move what fits", () => {
    const { camera, last } = make(1200, 900);
    const fitted = last();
    camera.drag(300, 300);
    expect(last()).toEqual(fitted);
    for (let i = 0; i < 4; i++) camera.zoomBy(1);
    camera.drag(1e6, 1e6);
    // Dragged as far as it goes, the view's corner shows the scene point -48, -94.
    expect(last()).toMatchObject({ x: 48 * last().scale, y: 94 * last().scale });
    camera.resetView();
    expect(last()).toEqual(fitted);
  });

  test("fits the office above what covers the stage's bottom", () => {
    const { camera, last } = make(984, 900);
    camera.fitOffice();
    expect(last().scale).toBe(2);
    camera.setInset(616);
    // The inset leaves 284 of 900 pixels, whose middle is 142; the scale drops from 2 to 1 to fit.
    expect(last()).toMatchObject({ scale: 1, y: 142 - 136 });
  });
});

// Each row changes a base of a visible, focused window last active 1000 ms ago, which gets 20
// frames. Activity 500 ms ago raises that to 60, but typing holds it at 5.
test.each([
  [{ hidden: true }, 0],
  [{ shown: false }, 0],
  [{ focused: false }, 5],
  [{ lastActive: 500 }, 60],
  [{ lastActive: 500, typing: true }, 5],
  [{}, 20],
])("in the situation %o, %i frames are drawn a second", (situation, fps) => {
  expect(frameCap({ hidden: false, focused: true, lastActive: 0, now: 1000, ...situation })).toBe(fps);
});

test("a machine that slept doesn't make everything happen at once", () => {
  // Without an earlier time nothing has elapsed, and a gap of 600,000 ms counts as 120,000.
  expect([elapsedSince(5, null), elapsedSince(600_005, 5), elapsedSince(60, 5)]).toEqual([0, 120_000, 55]);
});
