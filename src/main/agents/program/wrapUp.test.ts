/*
 * Checks `wrapUp` against made-up dependencies, some of which answer by the agent's id or folder,
 * so that one run covers several cases.
 */
import { expect, test, vi } from "vitest";
import { type WrapUpDeps, wrapUp } from "./wrapUp";

const agent = (name: string, ownBranch = true) => ({ id: name, name, folder: `/work/${name}`, ownBranch });

function deps(more: Partial<WrapUpDeps> = {}): WrapUpDeps {
  return {
    pidOf: (id) => (id === "asleep" ? undefined : 10),
    listProcs: async () => [{ pid: 11 }, { pid: 12 }],
    stopProc: async (_root, pid) => pid === 11,
    dirty: async (folder) => folder !== "/work/clean",
    commit: vi.fn(async () => {}),
    ...more,
  };
}

test("stops leftover commands and commits work on branches of its own", async () => {
  const with_ = deps();
  const agents = [agent("ann"), agent("clean"), agent("asleep"), agent("inplace", false)];
  const result = await wrapUp(agents, with_, { timeoutMs: 1_000, commit: true });
  // Three agents have a program, and each loses pid 11 but not 12, which makes 3. `clean` has
  // nothing to commit and `inplace` no branch of its own, while `asleep` is committed without a
  // program. The agents run at once, so the names are sorted before they are compared.
  expect({ ...result, committed: result.committed.toSorted() }).toEqual({
    stopped: 3,
    committed: ["ann", "asleep"],
    failed: [],
  });
  expect(with_.commit).toHaveBeenCalledWith("/work/ann", "chore(ann): work in progress");
});

test("a failure is one line and keeps nothing else back", async () => {
  const fail = async () => {
    throw new Error("no");
  };
  const result = await wrapUp([agent("ann")], deps({ listProcs: fail, commit: fail }), {
    timeoutMs: 1_000,
    commit: true,
  });
  expect(result.failed).toEqual(["ann: could not stop its commands", "ann: could not commit"]);
});

test("never waits longer than it may", async () => {
  // This promise never settles, so only the 20 ms limit can end the call.
  const hanging = deps({ dirty: () => new Promise(() => {}) });
  expect((await wrapUp([agent("ann")], hanging, { timeoutMs: 20, commit: true })).committed).toEqual([]);
});
