/*
 * Checks the pure size functions and isBusy with fixed numbers, without rendering a drawer.
 */
import { expect, test } from "vitest";
import { isBusy } from "../text/terminal/shells";
import { dragHeight, dragWidth, keyWidth, sideWidth } from "./sizes";

test("the drawer's sizes, and when a shell is busy", () => {
  expect([sideWidth(undefined, 2000), sideWidth(9999, 2000), sideWidth(1, 2000)]).toEqual([800, 1400, 320]);
  // In a window of 400 the upper bound of 280 lies below the least width, and the least wins: 320.
  expect([sideWidth(undefined, 400), sideWidth(900, 400), dragWidth(50, 400)]).toEqual([360, 320, 320]);
  expect([keyWidth(500, "ArrowLeft", 2000), keyWidth(500, "ArrowRight", 2000), keyWidth(500, "a", 2000)]).toEqual([
    520,
    480,
    null,
  ]);
  // 200 + 500 - 900 is -200, raised to 110.
  expect([dragHeight(200, 500, 450), dragHeight(200, 500, 900)]).toEqual([250, 110]);
  const busy = [
    ["zsh", "-zsh"],
    ["-zsh", "/usr/bin/node"],
    ["zsh", ""],
  ].map(([idle = "", front = ""]) => isBusy({ idle, front }));
  expect(busy).toEqual([false, true, false]);
});
