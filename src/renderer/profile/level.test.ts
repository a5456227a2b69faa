/*
 * Checks levelOf around its thresholds: 47 lines are 97% towards level 2, 48 reach it.
 */
import { expect, test } from "vitest";
import { levelOf } from "./level";

test.each([
  [0, 1, 0],
  [12, 1, 0],
  [47, 1, 97],
  [48, 2, 0],
  [100, 2, 87],
  [300, 5, 0],
  [12 * 99 ** 2, 99, 0],
  [1e9, 99, 99],
])("%d lines", (lines, level, percent) => expect(levelOf(lines)).toEqual({ level, percent }));
