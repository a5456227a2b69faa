/*
 * Exercises the subagent service against an office held in a few module variables: records,
 * running turns, conversations and a clock. The fake dependencies read these variables when they
 * are called, so a test assigns to them and then asks the service again. Sleeping only moves the
 * clock on and runs the jobs that have fallen due, so long waits take no real time. Records are
 * changed in place, which lets a second service made from the same dependencies stand for the app
 * after a restart.
 */
import { beforeEach, describe, expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem, SubagentInfo } from "../../shared/chat";
import { type SpawnRequest, subagentState, workedFor } from "../../shared/subagents";
import { MINUTE } from "../../shared/times";
import type { TurnNow } from "../agents";
import { progressOf } from "./progress";
import { subagentRequests } from "./requests";
import { staleSubagents } from "./rules";
import { createSubagents, type SubagentsDeps } from "./subagents";

let now: number;
let records: AgentRecord[];
/**
 * An entry means that the program runs; an id without one counts as not running.
 */
let turns: Map<string, TurnNow>;
let talks: Map<string, ChatItem[]>;
/** What happens while somebody sleeps, by the time at which it does. */
let later: [at: number, job: () => void][];
let announced: string[];
let told: Map<string, string>;
let limits: { maxDepth: number; maxRunning: number };

const agent = (id: string, more: Partial<AgentRecord> = {}): AgentRecord => ({
  id,
  name: id,
  sessionId: `s-${id}`,
  repoPath: "/shop",
  cwd: "/shop",
  branch: null,
  base: null,
  started: true,
  ...more,
});
const user = (text: string): ChatItem => ({ id: text, at: 1, kind: "user", text });
const says = (text: string): ChatItem => ({ id: text, at: 2, kind: "assistant", text });
/**
 * Leaves an agent idle from this moment with its last words in the conversation; an empty text
 * leaves the task alone, without an answer.
 */
const ends = (id: string, text: string, more: Partial<TurnNow> = {}) => {
  talks.set(id, [user("the task"), ...(text ? [says(text)] : [])]);
  turns.set(id, { activity: "idle", since: now, ...more });
};

beforeEach(() => {
  now = 1_000 * MINUTE;
  records = [agent("otto", { branch: "qm/otto" })];
  turns = new Map([["otto", { activity: "thinking", since: 0 }]]);
  [talks, told] = [new Map(), new Map()];
  [later, announced] = [[], []];
  limits = { maxDepth: 2, maxRunning: 3 };
});

const deps: SubagentsDeps = {
  agents: () => records,
  async create(parent, { task, worktree }) {
    // The gap lets other calls run while there is no record yet, as when several are spawned at
    // once or one is stopped while being made.
    await Promise.resolve();
    // The id handed in by the service is ignored for a readable one: with otto alone in the list,
    // the first child is sub1.
    const name = `sub${records.length}`;
    const child = agent(name, { parent: parent.id, task, branch: worktree === false ? null : `qm/${name}` });
    records = [...records, child];
    return child;
  },
  async launch({ id }) {
    // Set before the promise is returned: the service looks for a turn right after calling launch
    // and hands over the task only if there is one.
    turns.set(id, { since: now });
  },
  deliver: (_parent, child, text) => void told.set(child.id, text),
  items: async ({ id }) => talks.get(id) ?? [],
  turnOf: (id) => turns.get(id),
  ranUntil: () => undefined,
  stop: (id) => void turns.delete(id),
  limits: () => limits,
  modelOf: () => undefined,
  announce: (what, parent, child) => void announced.push(`${what} ${child.id} of ${parent.id}`),
  save: () => {},
  // The service takes this for its steady clock too, so its deadlines follow the fake time.
  now: () => now,
  async sleep(ms) {
    now += ms;
    // The filtered list is a copy, so entries can be taken out of later while the loop runs.
    for (const entry of later.filter(([at]) => at <= now)) {
      later.splice(later.indexOf(entry), 1);
      entry[1]();
    }
  },
};
const request = (more: Partial<SpawnRequest> = {}): SpawnRequest => ({ provider: "claude", task: "Test it", ...more });
const after = (ms: number, job: () => void) => void later.push([now + ms, job]);

test("an agent gets its subagent's last words as the answer, and the program ends then", async () => {
  const service = createSubagents(deps);
  // Queued before the spawn, which returns only with the answer. At 1,500 ms a poll the job runs
  // on the fourth, 6,000 ms in.
  after(5_000, () => ends("sub1", " All green. "));
  expect(await service.spawn("otto", request())).toEqual({
    id: "sub1",
    name: "sub1",
    status: "done",
    branch: "qm/sub1",
    report: "All green.",
  });
  expect(told.get("sub1")).toMatch(
    /^otto asked you to do this as a subagent:\n\nTest it\n\nYou work on your own branch, qm\/sub1,/,
  );
  // The second tick must change nothing: the first took the id out of the set of those still to be
  // announced as gone.
  await service.tick();
  await service.tick();
  expect([announced, turns.has("sub1")]).toEqual([["start sub1 of otto", "stop sub1 of otto"], false]);
  // The restarted app knows it, too.
  const [info] = await createSubagents(deps).infos("otto");
  expect(info).toMatchObject({
    agentId: "sub1",
    done: true,
    stopped: false,
    result: "All green.",
    description: "Test it",
  });
});

test("those of one reply work side by side, up to the limit, and only so deep", async () => {
  const service = createSubagents(deps);
  const background = request({ background: true });
  // All four calls get as far as creating before any record exists, so the attempts under way are
  // what is counted: 0, 1 and 2 pass, and the fourth meets 3.
  const spawns = await Promise.allSettled([1, 2, 3, 4].map(() => service.spawn("otto", background)));
  expect(spawns.map((spawn) => (spawn.status === "fulfilled" ? spawn.value.status : spawn.reason.message))).toEqual([
    "working",
    "working",
    "working",
    "This agent already has 3 subagents working, which is the most at once. Wait for one to finish (await_subagents), then start the next.",
  ]);
  const { id } = await service.spawn("sub1", background);
  await expect(service.spawn(id, background)).rejects.toThrow("Subagents nest 2 deep at most");
  await expect(service.spawn("nobody", background)).rejects.toThrow("Unknown agent.");
  ends("sub2", "Done");
  // Gives the turn time to settle, so that the tick notes the end and a place becomes free.
  now += MINUTE;
  await service.tick();
  await expect(service.spawn("otto", background)).resolves.toMatchObject({ status: "working" });
});

test("waiting gives what is new, the first in the order given, and a note when time is up", async () => {
  const service = createSubagents(deps);
  const start = () => service.spawn("otto", request({ background: true }));
  const [a, b] = [(await start()).id, (await start()).id];
  const began = now;
  expect(await service.wait("otto", [a, b])).toMatchObject({
    id: a,
    status: "working",
    note: expect.stringContaining(a),
  });
  // Thirty polls of 1,500 ms, exactly the default wait.
  expect(now - began).toBe(45_000);
  ends(a, "First");
  // The person stopped the agent while it waited: the answer reached nobody.
  await service.wait("otto", [a, b], AbortSignal.abort());
  // A wait that was given up doesn't mark the end as told, so it is still news here.
  expect(await service.wait("otto", [a, b])).toMatchObject({ id: a, report: "First" });
  after(10_000, () => ends(b, "Second"));
  expect(await service.wait("otto", [a, b])).toMatchObject({ id: b, report: "Second" });
  // With both ended and both told there is nothing to wait for, and the first in the list is given
  // again.
  expect(await service.wait("otto", [a, b])).toMatchObject({ id: a, report: "First" });
  await expect(service.wait("sub1", [b])).rejects.toThrow(`${b} is not your subagent.`);
});

describe("a turn's end", () => {
  // Name, last words, what differs in the turn, time passed since it ended, and the expected
  // result. A running command holds the answer back at 9 minutes and no longer at 11.
  const cases: [string, string, Partial<TurnNow>, number, object][] = [
    [
      "with its own subagents at work is no answer",
      "Started.",
      { background: { subagents: ["a1"], commands: 0 } },
      20 * MINUTE,
      { status: "working" },
    ],
    [
      "with a command at work is none yet",
      "Wait.",
      { background: { subagents: [], commands: 1 } },
      9 * MINUTE,
      { status: "working" },
    ],
    [
      "with a server left running is one",
      "It runs.",
      { background: { subagents: [], commands: 1 } },
      11 * MINUTE,
      { status: "done", report: "It runs." },
    ],
    ["that only its screen shows may be none", "Let me see.", { seen: true }, 5_000, { status: "working" }],
    [
      "that failed says why",
      "API Error: 400",
      { activity: "blocked" },
      1_000,
      { status: "stopped", report: "API Error: 400" },
    ],
    [
      "without a word is told as such",
      "",
      {},
      1_000,
      { status: "stopped", report: "The subagent ended without answering." },
    ],
  ];
  test.each(cases)("%s", async (_name, text, turn, passed, expected) => {
    // With no time to wait the service looks once and doesn't sleep, so the clock stands where the
    // case puts it.
    const service = createSubagents({ ...deps, waitMs: 0 });
    const { id } = await service.spawn("otto", request({ background: true }));
    ends(id, text, turn);
    now += passed;
    expect(await service.wait("otto", [id])).toMatchObject(expected);
  });
});

test("one that is stopped while it is being made never begins", async () => {
  const service = createSubagents(deps);
  // Not awaited: the attempt is noted but has no record yet when the stop arrives, so the stop can
  // only mark the attempt. The mark is read before the launch.
  const spawn = service.spawn("otto", request());
  service.stopAll("otto");
  expect(await spawn).toMatchObject({ status: "stopped", report: "The subagent was stopped before it answered." });
  expect([turns.has("sub1"), told.size, announced]).toEqual([false, 0, []]);
});

test("one whose folder is still being made hasn't ended, though no program of it runs", async () => {
  const service = createSubagents({
    ...deps,
    // Unlike the shared fake, this one uses the id handed in, which is how the service recognises
    // the record as one still being made.
    async create(parent, { task }, id) {
      const child = agent(id, { parent: parent.id, task });
      records = [...records, child];
      // Without that, the tick would find no turn and note a silent end for good.
      await service.tick();
      expect(await service.infos(parent.id)).toMatchObject([{ stopped: false }]);
      return child;
    },
  });
  const { id, status } = await service.spawn("otto", request({ background: true }));
  expect([status, told.has(id)]).toEqual(["working", true]);
});

test("a stopped one stops with all that work for it, and stays stopped whatever its conversation says", async () => {
  const service = createSubagents(deps);
  const { id } = await service.spawn("otto", request({ background: true }));
  const below = (await service.spawn(id, request({ background: true, worktree: false }))).id;
  expect(told.get(below)).toContain("You share the folder with the agent that asked, so only read");
  expect(service.stop("otto", id)).toBe(`Stopped ${id}.`);
  expect([turns.has(id), turns.has(below)]).toEqual([false, false]);
  // A late answer changes nothing, because the first end noted on a record is kept.
  ends(id, "Half of it");
  const report = "The subagent was stopped before it answered.";
  expect(await service.wait("otto", [id])).toMatchObject({ status: "stopped", report });
  const stoppedAt = now;
  now += MINUTE;
  expect((await service.infos("otto"))[0]).toMatchObject({ stopped: true, endedAt: stoppedAt });
});

test("one that the app's end cut off worked until then, though it had long written nothing", async () => {
  const { id } = await createSubagents(deps).spawn("otto", request({ background: true }));
  talks.set(id, [user("the task")]);
  // The last time its program was known to run, eight seconds after the start. With no turn left,
  // the end is dated by this and not by the restart 20 minutes after the start.
  const seen = now + 8_000;
  turns.clear();
  now += 20 * MINUTE;
  const restarted = createSubagents({ ...deps, ranUntil: (one) => (one === id ? seen : undefined) });
  await restarted.tick();
  expect((await restarted.infos("otto"))[0]).toMatchObject({ stopped: true, endedAt: seen });
});

test("what an agent's own program had at work when it ended is over, and nobody says for how long it worked", async () => {
  const info = { startedAt: 10, updatedAt: 20, done: false, stopped: false } as SubagentInfo;
  const own = [info, { ...info, updatedAt: 40 }, { ...info, done: true, endedAt: 20 }];
  const states = async (more: Partial<AgentRecord>) => {
    const list = subagentRequests({
      subagents: createSubagents(deps),
      byId: (id) => agent(id, more),
      providerOf: () => ({ transcript: { subagents: async () => own } }) as never,
      stopOwn: async () => {},
      waits: () => [],
    })["subagents:list"]!;
    const infos = (await list({} as never, "otto")) as SubagentInfo[];
    return infos.map((one) => [subagentState(one, 50), workedFor(one, 50)]);
  };
  const done = ["done", 10];
  // Of the unfinished ones, the first was updated at 20, before queueSince, and the second at 40,
  // after it; at time 50 that one has worked 50 - 10 = 40. The finished one took 20 - 10 = 10.
  expect(await states({ queueSince: 30 })).toEqual([["stopped", undefined], ["working", 40], done]);
  expect(await states({})).toEqual([["stopped", undefined], ["stopped", undefined], done]);
});

test("one of an agent's own program that waits for the person hasn't stopped, however long they are away", async () => {
  // The handler is given no clock, so these times are taken from the real one.
  const at = Date.now() - 20 * MINUTE;
  const info = { startedAt: at, updatedAt: at, done: false, stopped: false } as SubagentInfo;
  const own = ["asks", "fell silent"].map((agentId) => ({ ...info, agentId }));
  const list = subagentRequests({
    subagents: createSubagents(deps),
    byId: (id) => agent(id, { queueSince: at }),
    providerOf: () => ({ transcript: { subagents: async () => own } }) as never,
    stopOwn: async () => {},
    waits: () => [{ agentId: "otto", kind: "permission", subagentId: "asks" }],
  })["subagents:list"]!;
  const infos = (await list({} as never, "otto")) as SubagentInfo[];
  // Both were silent for 20 minutes and differ only in their ids; the entry in waits keeps the
  // first from counting as stopped.
  expect(infos.map((one) => subagentState(one, Date.now()))).toEqual(["working", "stopped"]);
});

test("who works for a subagent is listed, read and stopped from the agent at the top, too", async () => {
  const service = createSubagents(deps);
  const { id } = await service.spawn("otto", request({ background: true }));
  const below = (await service.spawn(id, request({ background: true }))).id;
  const other = (await service.spawn("otto", request({ background: true }))).id;
  ends(below, "Found it");
  const infos = await service.infos("otto");
  // Direct children come first, so below is last although it was made before other; spawns names
  // only the next level down.
  expect(infos.map(({ agentId, toolUseId, spawns }) => [agentId, toolUseId, spawns])).toEqual([
    [id, `spawn:${id}`, [`spawn:${below}`]],
    [other, `spawn:${other}`, []],
    [below, `spawn:${below}`, []],
  ]);
  expect(await service.conversation("otto", below)).toHaveLength(2);
  expect(await service.conversation(other, below)).toEqual([]);
  // Waiting is for the direct parent alone, while reading and stopping are open to whoever stands
  // above in the tree.
  await expect(service.wait("otto", [below])).rejects.toThrow(`${below} is not your subagent.`);
  expect(() => service.stop(other, below)).toThrow(`${below} is not your subagent.`);
  expect(service.stop("otto", below)).toBe(`Stopped ${below}.`);
});

test("records go an hour after the end, but not under the feet of others", () => {
  const end = (minutes: number) => ({ how: "answered" as const, text: "", at: now - minutes * MINUTE });
  const list = [
    agent("top"),
    agent("old", { parent: "top", taskEnd: end(61) }),
    agent("young", { parent: "top", hiredAt: 1, taskEnd: end(59) }),
    agent("needed", { parent: "top", taskEnd: end(61) }),
    agent("below", { parent: "needed" }),
  ];
  // The limit is 60 minutes after the end: old is past it at 61, young isn't at 59, and needed
  // stays because below, which the callback picks out, still hangs under it.
  expect(staleSubagents(list, (id) => id === "below", now).map(({ id }) => id)).toEqual(["old"]);
});

test("a call is named by what it is about, on one line", () => {
  const call = (input: Record<string, unknown>): ChatItem => ({
    id: "",
    at: 5,
    kind: "tool",
    toolUseId: "",
    name: "X",
    input,
  });
  const inputs = [{ note: "n", command: "a\n  b" }, { n: 1, other: "x".repeat(90) }, { file_path: "" }];
  // The command is preferred to the note and its white space becomes one blank, a number is passed
  // over, 90 letters are cut to 60, and an empty path gives an empty name.
  expect(progressOf(inputs.map(call)).calls.map(({ detail }) => detail)).toEqual(["a b", "x".repeat(60), ""]);
});
