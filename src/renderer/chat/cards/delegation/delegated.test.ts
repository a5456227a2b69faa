/*
 * Tests how delegation calls find their subagent's record and which state and words follow from
 * the two. `child` builds records, `spawn` and `launch` build calls; these go through
 * `pairSubagents` or straight into `delegated`.
 */
import { expect, test } from "vitest";
import type { SubagentInfo } from "../../../../shared/chat";
import type { SubagentResult } from "../../../../shared/subagents";
import type { DelegationCall } from "../../row";
import { delegated, pairSubagents } from "./delegated";

/**
 * A fixed time that also serves as now, so that no outcome depends on the real clock.
 */
const T = 1_000_000;
/**
 * Its `toolUseId` never equals the `use-` ids of `spawn`, so pairing here has to rest on the
 * answer's id or the start time.
 */
const child = (id: string, startedAt: number, more: Partial<SubagentInfo> = {}): SubagentInfo => ({
  agentId: id,
  toolUseId: `spawn:${id}`,
  type: "claude",
  description: "Run the tests",
  startedAt,
  updatedAt: startedAt,
  done: false,
  calls: [],
  result: "",
  depth: 1,
  background: false,
  spawns: [],
  stopped: false,
  ...more,
});
/**
 * An answer gives a result with its JSON as text, a refusal gives an error result, and with
 * neither the call has no result yet.
 */
const spawn = (at: number, answer?: Partial<SubagentResult>, refusal?: string): DelegationCall => {
  const text = refusal ?? JSON.stringify(answer);
  const result = (answer || refusal) && { text, isError: refusal !== undefined };
  return {
    toolUseId: `use-${at}`,
    description: "Run the tests",
    subagentType: "claude",
    run: { id: "", at, name: "mcp__quillmoor__spawn_subagent", input: {}, ...(result && { result }) },
    ...(answer && { answer: answer as SubagentResult }),
  };
};

/**
 * A call that has a result but no `answer`, so nothing in it names the subagent.
 */
const launch = (at: number): DelegationCall => {
  const call = spawn(at);
  return { ...call, run: { ...call.run, name: "Agent", result: { text: "Launched", isError: false } } };
};

test("a call that was stopped while it ran shows what its subagent does since", () => {
  const call = spawn(T, undefined, "You stopped it.");
  // Only `cutOff` sets this apart from the plain refusal in `call`, which must pair with nothing
  // although a child began at the same moment.
  const stopped = { ...call, run: { ...call.run, result: { ...call.run.result!, cutOff: "stopped" as const } } };
  const [info] = pairSubagents([stopped], [child("a", T)]);
  expect(delegated(stopped, info, true, T)).toMatchObject({ info: { agentId: "a" }, state: "working" });
  expect(delegated(stopped, undefined, true, T)).toMatchObject({ state: "stopped", said: "You stopped it." });
  expect(pairSubagents([call], [child("a", T)])).toEqual([undefined]);
});

test("a call shows the subagent that its answer names; without one, the next that began after it", () => {
  const infos = [child("first", T), child("second", T + 100), child("third", T + 200)];
  const ids = (...calls: DelegationCall[]) => pairSubagents(calls, infos).map((info) => info?.agentId);
  expect(ids(spawn(T + 50))).toEqual(["second"]);
  // The named "third" is taken out first. The other two calls then share what is left in order of
  // start, and a child that began at the very time of the call counts.
  expect(ids(spawn(T, { id: "third" }), spawn(T), spawn(T))).toEqual(["third", "first", "second"]);
  // All three children began before this call, so none is its own.
  expect(ids(spawn(T + 300))).toEqual([undefined]);
});

// Each row holds a name, the call, its record, the expected state and the expected words. The two
// launches differ only in age: without a record, one from just now waits, while one from a minute
// ago counts as done.
test.each<[string, DelegationCall, SubagentInfo | undefined, string, string | undefined]>([
  ["no record yet", spawn(T), undefined, "waiting", undefined],
  ["a refusal", spawn(T, undefined, "Unknown agent."), undefined, "stopped", "Unknown agent."],
  ["a record", spawn(T, { id: "a", status: "working" }), child("a", T), "working", undefined],
  [
    "a record that went after the answer",
    spawn(T, { id: "a", status: "done", report: "Green" }),
    undefined,
    "done",
    "Green",
  ],
  ["no record yet of what runs in the background", launch(T), undefined, "waiting", undefined],
  ["no record any more", launch(T - 60_000), undefined, "done", "Launched"],
  ["a record that went without one", spawn(T, { id: "a", status: "working" }), undefined, "stopped", undefined],
])("%s", (_name, call, info, state, said) => {
  // Words are compared only where the row gives some; undefined there leaves `said` unchecked.
  expect(delegated(call, info, true, T)).toMatchObject({ state, ...(said && { said }) });
});
