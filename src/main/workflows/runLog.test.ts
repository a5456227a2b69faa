/*
 * Checks the log of runs against real files: events go in through `append` or straight into the
 * file, and the runs folded from them are compared. Several tests open a second log on the same
 * file, to show that what one log holds in memory is what a fresh reading gives. Times are small
 * made-up numbers, so that durations and order can be worked out by hand. A log's version counts
 * the events it has folded, which is what the numbers given to `changedSince` refer to.
 */
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { RunEvent } from "../../shared/workflows/events";
import { tempFolder } from "./fixture";
import { createRunLog } from "./runLog";

const begin = (run: string, t = 1): RunEvent => ({
  k: "begin",
  t,
  run,
  agent: "ann",
  name: "ann",
  project: "/p",
  title: run,
});
const commit = (run: string, sha: string): RunEvent => ({ k: "commit", t: 9, run, round: 1, sha, subject: sha });
const submitted = {
  state: "submitted" as const,
  path: "p",
  readback: { goal: "g", assumptions: [], outOfScope: [], questions: [] },
};

function newLog(...events: RunEvent[]) {
  const file = join(tempFolder(), "home", "runs.jsonl");
  const log = createRunLog(file);
  for (const event of events) log.append(event);
  return { file, log };
}

test("a log that was torn, damaged and written by others still tells the runs", async () => {
  const { file, log } = newLog(begin("a"));
  // None of these lines may count: no JSON, an empty line, an unknown kind, a time that is a
  // string, a "seen" without its other fields, and a "begin" that lacks most of its own.
  appendFileSync(
    file,
    'nonsense\n\n{"k":"dance","t":1,"run":"a"}\n{"k":"done","t":"1","run":"a"}\n{"k":"seen","t":1,"run":"a"}\n{"k":"begin","t":1,"run":"b","workflow":{}}\n',
  );
  // First an event of a run that never began, then a line that breaks off without a line break at
  // its end.
  appendFileSync(file, '{"k":"done","t":5,"run":"x"}\n{"k":"item","t":2,"run":"a","tit');
  expect(log.runs()).toMatchObject([{ id: "a", status: "open", items: [] }]);
  // The app was killed while it wrote; the next one goes on in a line of its own.
  const next = createRunLog(file);
  // This await also lets the first log's microtask run, after which it looks at the file again.
  // Without that it couldn't know the two events that `next` appends.
  await next.ready;
  next.append({ k: "item", t: 3, run: "a", title: "Window" });
  next.append({ k: "done", t: 4, run: "a", summary: "Mended" });
  expect(next.byId("a")).toMatchObject({ status: "done", endedAt: 4, summary: "Mended", items: [{ title: "Window" }] });
  expect(log.runs()).toEqual(next.runs());
});

test("no log, a log that is gone, and one put in its place", async () => {
  const { file, log } = newLog();
  expect([log.runs(), log.version(), log.openRun("ann")]).toEqual([[], 0, undefined]);
  log.append(begin("a"));
  log.append(begin("b"));
  // Version 1 is the log after "a" began, so only "b" has changed since.
  const before = log.changedSince(1);
  writeFileSync(file, `${JSON.stringify(begin("c"))}\n`);
  // A log looks at the file once until its microtask has run. Without this turn it would still
  // answer with "a" and "b".
  await null;
  expect(log.runs().map(({ id }) => id)).toEqual(["c"]);
  // The new file has one event, so the version is back at 1: nothing has changed since 1, and 2
  // lies ahead of the log, which gives undefined and not an empty list.
  expect([before, log.changedSince(1), log.changedSince(2)]).toEqual([["b"], [], undefined]);
});

test("what is decided together counts at once, and is written whole or not at all", () => {
  const { file, log } = newLog(begin("a"));
  const before = readFileSync(file, "utf8");
  const decide = (and: () => void) =>
    log.together(() => {
      log.append(commit("a", "a1"));
      log.append({ k: "done", t: 10, run: "a" });
      // Inside `together` the log already answers with the new events while the file is still as
      // it was.
      expect([log.runWith("a1")?.status, readFileSync(file, "utf8")]).toEqual(["done", before]);
      and();
    });
  const fail = () => {
    throw new Error("refused");
  };
  expect(() => decide(fail)).toThrow("refused");
  // The two events had been folded already. The failure makes the log fold the file's events from
  // the start, which takes them out of memory again.
  expect([log.byId("a")?.status, log.runWith("a1"), readFileSync(file, "utf8")]).toEqual(["open", undefined, before]);
  decide(() => {});
  log.append({ k: "reopen", t: 11, run: "a" });
  expect(log.runs()).toMatchObject([{ status: "open", reopened: 1, rounds: [{ commits: [{ sha: "a1" }] }] }]);
  expect(log.runs()).toEqual(createRunLog(file).runs());
});

test("a run that was given out never changes; the next look finds another", () => {
  const { log } = newLog(begin("a"), begin("b"));
  const [a, b] = log.runs();
  const seen = JSON.stringify(a);
  log.append({ k: "step", t: 2, run: "a", round: 1, step: "build", state: "done" });
  log.append({ k: "start", t: 3, run: "a", round: 1, step: "pr" });
  expect(JSON.stringify(a)).toBe(seen);
  expect(log.byId("a")?.rounds[0]).toMatchObject({ steps: [{ step: "build" }], starts: { pr: 3 } });
  // The very same object, not an equal one: events of "a" leave the record of "b" alone, so
  // whoever holds it can compare by identity.
  expect(log.byId("b")).toBe(b);
  expect(log.changedSince(2)).toEqual(["a"]);
});

test("what a run goes through", () => {
  // Round 7 doesn't exist. Its commit still ends up in the round that is there, while its step is
  // dropped. Of the two reopenings, one after "done" and one after "stop", the count has one.
  const { log } = newLog(
    begin("a"),
    { k: "plan", t: 10, run: "a", round: 1, ...submitted },
    { k: "plan", t: 15, run: "a", round: 1, state: "changes", note: "Smaller" },
    { k: "plan", t: 20, run: "a", round: 1, ...submitted },
    { k: "plan", t: 27, run: "a", round: 1, state: "approved" },
    { k: "plan", t: 90, run: "a", round: 1, state: "released" },
    { k: "commit", t: 30, run: "a", round: 7, sha: "s", subject: "s" },
    { k: "step", t: 30, run: "a", round: 7, step: "build", state: "done" },
    { k: "done", t: 40, run: "a", summary: "Done" },
    { k: "reopen", t: 41, run: "a" },
    { k: "stop", t: 50, run: "a" },
    { k: "reopen", t: 51, run: "a" },
    { k: "round", t: 60, run: "a" },
    { k: "plan", t: 61, run: "a", round: 2, state: "released" },
  );
  const run = log.byId("a");
  expect(run).toMatchObject({ status: "open", reopened: 1 });
  expect(run).not.toHaveProperty("endedAt");
  expect(run).not.toHaveProperty("summary");
  const [first, second] = run!.rounds;
  expect(first).toMatchObject({ n: 1, endedAt: 50, steps: [], commits: [{ sha: "s" }] });
  // Released after it was approved: it didn't wait for the person in between.
  expect(first?.plan).toEqual({
    ...submitted,
    state: "released",
    submittedAt: 20,
    decidedAt: 90,
    waitedMs: 12,
    sentBack: 1,
  });
  // This plan was released without ever being submitted, so it has an empty path and the release
  // gives both times.
  expect(second).toMatchObject({
    n: 2,
    startedAt: 60,
    plan: { state: "released", path: "", submittedAt: 61, decidedAt: 61 },
  });
});

test("findings are seen only in the audit that they belong to, and a dropped run is forgotten", () => {
  const findings = [{ kind: "goal-unmet" as const, text: "x" }];
  const audit = { k: "audit", t: 2, run: "a", state: "done", findings, files: 1, lines: 1, truncated: false } as const;
  // The audit is of head "h"; a "seen" for "old" speaks of another audit and marks nothing.
  const { log } = newLog(begin("a"), { ...audit, head: "h" }, { k: "seen", t: 3, run: "a", head: "old", which: [0] });
  expect(log.byId("a")?.audit).toMatchObject({ findings: [{ seen: false }] });
  // There is one finding, so index 4 points at none and is passed over.
  log.append({ k: "seen", t: 3, run: "a", head: "h", which: [0, 4] });
  expect(log.byId("a")?.audit).toMatchObject({ findings: [{ seen: true }] });
  log.append({ k: "drop", t: 4, run: "a" });
  log.append({ k: "done", t: 5, run: "a" });
  // The "done" after the drop doesn't bring the run back. The drop is the fifth event, so
  // `changedSince(4)` still names "a": that is how others learn that it is gone.
  expect([log.runs(), log.mine("ann"), [...log.open()], log.changedSince(4)]).toEqual([[], [], [], ["a"]]);
});

test("a branch head belongs to the task that committed it, unless a later one had begun by then", () => {
  const { log } = newLog(begin("a"), commit("a", "early"), begin("b"), commit("a", "late"), commit("b", "own"));
  const owner = (head?: string) => log.ownerOf("ann", head)?.id;
  // "late" was committed by "a", but only after "b" had begun, so it counts for "b". An unknown
  // head, or none, falls to the newest run.
  expect([owner("early"), owner("late"), owner("own"), owner("unknown"), owner()]).toEqual(["a", "b", "b", "b", "b"]);
  // `runWith` goes by the commit alone and so still finds "a" for "late".
  expect([log.runWith("late")?.id, log.runWith("unknown"), log.ownerOf("bob")]).toEqual(["a", undefined, undefined]);
});

test("the file has one line for each event, and nothing else", () => {
  const { file } = newLog(begin("a"), commit("a", "s"));
  expect(readFileSync(file, "utf8")).toBe(`${JSON.stringify(begin("a"))}\n${JSON.stringify(commit("a", "s"))}\n`);
});
