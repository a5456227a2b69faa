/*
 * Checks when tookInterrupt counts a stop as taken although the program has drawn nothing since
 * it.
 */
import { expect, test } from "vitest";
import { steadyNow } from "../../base/clock";
import { claudeProgram } from "../../providers/claude";
import { shown } from "../../providers/claude/fixtures/screens";
import type { Stint } from "../program/stint";
import { tookInterrupt } from "./typing";

const rule = "─".repeat(60);
const screen = (above: string) => shown([above, "", rule, "❯\u00a0", rule, "  ? for shortcuts"].join("\n"));
const rests = screen("● Done.");
const works = screen("✽ Effecting… (3s · esc to interrupt)");

test.each([
  ["that rested has nothing to say of it", rests, 60_000, true],
  ["that worked hasn't come to it yet", works, 60_000, false],
  ["may not have come to the Enter before it yet", rests, 100, false],
])("a program without a word since a stop %s", (_what, before, submittedAgo, took) => {
  // 600 ms of silence is under NO_OUTPUT_MS, so only a program that had rested can pass: an Enter
  // 100 ms before the stop is too recent for that, one 60,000 ms before is not.
  const at = steadyNow() - 600;
  const stint = { screen: () => before, lastOutput: at - 50, submittedAt: at - submittedAgo } as Stint;
  expect(tookInterrupt(stint, { at, before, done: false }, claudeProgram)).toBe(took);
});
