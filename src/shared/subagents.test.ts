/*
 * Checks which office figures go or come back as subagents end and resume, how model ids read, and
 * that a task survives its prompt. Time is a fixed number handed in, so limits can be tested to
 * the millisecond.
 */
import { expect, test } from "vitest";
import type { SubagentInfo } from "./chat";
import { modelLabel } from "./models";
import { parseSubagentPrompt, resumedUnseen, staleInterns, subagentPrompt } from "./subagents";

const NOW = 10_000_000;
/**
 * The cast lets a record lack required fields; only those that the tested functions read need to
 * be here.
 */
const info = (agentId: string, more: Partial<SubagentInfo> = {}) =>
  ({ agentId, updatedAt: NOW, ...more }) as SubagentInfo;

test("figures go whose subagents are over, also without a word", () => {
  const infos = [
    info("works"),
    info("done", { done: true }),
    info("stopped", { stopped: true }),
    info("quiet", { updatedAt: NOW - 600_001 }),
    info("hidden", { done: true }),
  ];
  // "quiet" is one millisecond past the limit of 600,000. "hidden" is over but has no figure, and
  // "unknown" has no record to say that it ended.
  expect(staleInterns(["works", "done", "stopped", "quiet", "unknown"], infos, NOW)).toEqual([
    "done",
    "stopped",
    "quiet",
  ]);
});

test("figures come back whose subagents work again", () => {
  const infos = ["soon", "again", "shown", "never", "done"].map((id) => info(id, { done: id === "done" }));
  const sentAway = new Map([
    ["soon", NOW - 1_500],
    ["again", NOW - 2_500],
    ["shown", NOW - 2_500],
    ["done", NOW - 2_500],
  ]);
  // Each was last written at NOW: "soon" only 1,500 ms after it was sent away, within the 2,000
  // allowed for its end, "again" 2,500 ms after.
  expect(resumedUnseen(infos, ["shown"], sentAway, NOW).map(({ agentId }) => agentId)).toEqual(["again"]);
});

test.each([
  ["claude-opus-4-1-20250805", "Opus 4.1"],
  ["claude-sonnet-4-20250514", "Sonnet 4"],
  ["claude-haiku-4-5", "Haiku 4.5"],
  ["claude-3-5-sonnet-20241022", "claude-3-5-sonnet-20241022"],
  ["", ""],
])("%s reads as %s", (id, label) => expect(modelLabel(id)).toBe(label));

test("a subagent's task is read back out of what it was told", () => {
  // The task quotes the prompt's own closing words, so the parser must cut at the last such place,
  // not the first.
  const task = "Test it.\n\nYou work on your own branch, I think.";
  expect(["qm/ada", null].map((branch) => parseSubagentPrompt(subagentPrompt("bob", task, branch)))).toEqual([
    task,
    task,
  ]);
  expect(parseSubagentPrompt("Look at this")).toBeUndefined();
});
