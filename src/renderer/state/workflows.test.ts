/*
 * Checks how the window keeps its copy of the tasks, with a fake main process that answers summary
 * requests and lets a test send pushes. `followWorkflows` starts the asking; each answer is laid
 * over what is known, and the version reached goes along with the next request.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { STANDARD, toRunWorkflow } from "../../shared/workflows/definition";
import { runOf } from "../../shared/workflows/fixture";
import type { WorkflowChanges, WorkflowSummary } from "../../shared/workflows/summary";
import { connect } from "../ui/qm";
import { followWorkflows, useWorkflows } from "./workflows";

const standard = toRunWorkflow(STANDARD);
/**
 * A run without steps, whose title is "Door" unless `more` replaces it.
 */
const run = (id: string, more: object = {}) => ({ ...runOf(standard, []), id, ...more });
const whole: WorkflowSummary = {
  version: "1",
  runs: [run("a"), run("b")],
  open: 2,
  spend: {},
  unapproved: [],
  letOut: [],
};

/**
 * The version sent with each summary request; undefined means the whole is wanted.
 */
let asked: unknown[];
let answer: () => unknown;
let heard: [channel: string, listener: () => void][];
const tell = (name: string) => {
  for (const [channel, listener] of heard) if (channel === name) listener();
};

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  heard = [];
  connect({
    ask: async (channel, args) => {
      // Other requests, such as that for the held merges, get an empty list and aren't counted.
      if (channel !== "workflows:summary") return [];
      asked.push(args[0]);
      return answer();
    },
    tell: () => {},
    hear: (channel, listener) => {
      heard.push([channel, listener as () => void]);
      return () => {};
    },
    pathOf: async () => "",
  });
  // Vitest runs a function returned from this hook after the test.
  return () => vi.useRealTimers();
});
/**
 * Lets pending promises finish without moving the clock.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

test("keeps what didn't change, and asks only for the rest", async () => {
  answer = () => whole;
  const stop = followWorkflows();
  await settle();
  const [a] = useWorkflows.getState().runs;
  const changes: WorkflowChanges = {
    ...whole,
    version: "2",
    since: "1",
    runs: [run("b", { title: "New" })],
    dropped: [],
  };
  answer = () => changes;
  tell("workflows");
  await settle();
  expect(asked).toEqual([undefined, "1"]);
  const { runs } = useWorkflows.getState();
  // The same object, not an equal one: views of run "a" needn't redraw.
  expect(runs[0]).toBe(a);
  expect(runs.map(({ title }) => title)).toEqual(["Door", "New"]);
  stop();
  expect(useWorkflows.getState().runs).toEqual([]);
});

test("what comes in parts shows once all of it is there", async () => {
  const rest: WorkflowChanges = { ...whole, version: "2", since: "1", runs: [run("c")], dropped: [] };
  // The request is noted before this runs, so a length of 1 means the first one.
  answer = () => (asked.length === 1 ? { ...whole, more: true } : rest);
  const shown: string[] = [];
  const unsubscribe = useWorkflows.subscribe(({ runs }) => void shown.push(runs.map(({ id }) => id).join("")));
  const stop = followWorkflows();
  await settle();
  // "ab" never shows: the store is set once, after the last part.
  expect([asked, shown]).toEqual([[undefined, "1"], ["abc"]]);
  unsubscribe();
  stop();
});

test("asks again after a failure, and when the connection is back", async () => {
  answer = () => {
    throw new Error("lost");
  };
  const stop = followWorkflows();
  await settle();
  expect(useWorkflows.getState().runs).toEqual([]);
  answer = () => whole;
  // Time enough for the retry.
  await vi.advanceTimersByTimeAsync(1000);
  expect(useWorkflows.getState().open).toBe(2);
  // Null means nothing new, and what is known stays.
  answer = () => null;
  tell("reconnected");
  await settle();
  expect(asked).toEqual([undefined, undefined, "1"]);
  expect(useWorkflows.getState().open).toBe(2);
  stop();
});

test("pushes that come while it is asking are one more question", async () => {
  let done = (_: unknown) => {};
  answer = () =>
    new Promise((resolve) => {
      done = resolve;
    });
  const stop = followWorkflows();
  // Five pushes during the open request lead to a single further one, sent after the answer.
  for (let i = 0; i < 5; i++) tell("workflows");
  await settle();
  expect(asked.length).toBe(1);
  done(whole);
  await settle();
  expect(asked).toEqual([undefined, "1"]);
  stop();
});
