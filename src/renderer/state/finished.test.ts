/*
 * Checks how a rise in an agent's count of ended work becomes a mark, and which mark wins. Each
 * test builds its own tracker or plain input, so none depends on another.
 */
import { expect, test } from "vitest";
import { ACTIVITIES } from "../../shared/agents";
import { agentDot, agentMarks, createDoneTracker, isNews, projectDot } from "./finished";

const agent = (id: string, ended: number, repoPath = "/a") => ({ id, ended, repoPath });

test("finished is said of who rests since, not of who works, asks, has failed or was cut off", () => {
  const said = ACTIVITIES.filter((activity) => isNews(activity, "done"));
  expect(said).toEqual(["idle", "waiting", "asleep"]);
  expect(ACTIVITIES.filter((activity) => isNews(activity, "done", true))).toEqual([]);
});

test("opening the project clears its mark, looking at the agent clears the agent's", () => {
  const tracker = createDoneTracker();
  // A first sighting only sets the count to compare with: y's 2 is no news, its later 3 is.
  tracker.observe([agent("x", 0, "/b"), agent("y", 2, "/b")]);
  tracker.observe([agent("x", 1, "/b"), agent("y", 3, "/b")]);
  expect([...tracker.projects()]).toEqual(["/b"]);
  tracker.opened("/b");
  expect([[...tracker.projects()], [...tracker.agents()]]).toEqual([[], ["x", "y"]]);
  tracker.selected("x");
  // y is missing from this list, so the tracker drops it along with its mark.
  tracker.observe([agent("x", 1, "/b")]);
  expect([...tracker.agents()]).toEqual([]);
});

test("who waits for the person wins over who finished, and what is looked at has no mark", () => {
  const agents = ["a", "b", "c", "d"].map((id) => ({ id, asks: id < "c" }));
  const marks = agentMarks({ selected: "a", agents, finished: new Set(["a", "b", "c"]) });
  expect([...marks]).toEqual([
    ["b", "need"],
    ["c", "done"],
  ]);
  expect(agentDot(marks)).toBe("need");
  const activity = { "/a": { waiting: 2, working: 0 }, "/b": { waiting: 0, working: 1 } };
  // The open project never counts: the two waiting in /a are ignored while /a is open, but give
  // "need" once /b is.
  expect(projectDot("/a", activity, new Set(["/b"]))).toBe("done");
  expect(projectDot("/b", activity, new Set())).toBe("need");
  expect(projectDot("/a", activity, new Set(["/a"]))).toBeUndefined();
});
