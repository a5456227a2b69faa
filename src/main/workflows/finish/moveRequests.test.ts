/*
 * Runs the move handlers against a real git repository in temporary folders, with the office's
 * side replaced by stubs. The agent's branch starts from one history, and main is then pointed at
 * another that shares no commit with it. The test goes from a refusal during a turn, through picks
 * that are no commit ids, to a move that succeeds, and reads the note that the agent gets.
 */
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import type { Handler } from "../../../bridge/table";
import type { AgentRecord } from "../../../shared/agents";
import { newRepo, removeTempFolders, repoAt, tempFolder } from "../../git/fixture";
import { moveRequests } from "./moveRequests";

vi.setConfig({ testTimeout: 240_000 });
afterEach(removeTempFolders);

test("a move takes whole commit ids only, waits for the turn's end, and the agent is told of it", async () => {
  const project = newRepo();
  project.commit("start", { a: "1\n" });
  const cwd = join(tempFolder(), "fox");
  project.git("worktree", "add", "-q", "-b", "qm/fox", cwd);
  const fox = repoAt(cwd);
  const sha = fox.commit("door", { door: "1\n" });
  project.git("checkout", "-q", "--orphan", "anew");
  project.commit("start anew", { b: "1\n" });
  // Git won't force a branch that is checked out, so main can be repointed only because the
  // checkout is on anew by now.
  project.git("branch", "-f", "main", "anew");

  const agent = { id: "fox", name: "fox", cwd, repoPath: project.dir, branch: "qm/fox", base: "main" } as AgentRecord;
  const notes: string[] = [];
  // The stub reads this at each call, so setting it to false ends the turn for the handlers made
  // below.
  let working = true;
  const requests = moveRequests({
    byId: () => agent,
    isWorking: () => working,
    identityFor: async () => ({}),
    attachCommits: async () => {},
    tell: (_, note) => void notes.push(note),
    push: () => {},
  });
  // Both values are taken as unknown and cast, so that malformed ones reach the handler's own
  // checks.
  const move = (pick: unknown, head: unknown = sha) =>
    (requests["finish:move"] as Handler<"finish:move">)({ id: "window" }, "fox", pick as string[], head as string);
  const plan = () => (requests["finish:move-plan"] as Handler<"finish:move-plan">)({ id: "window" }, "fox");

  expect((await plan()).blocked).toEqual({ kind: "working" });
  expect(await move([sha])).toEqual({
    ok: false,
    kind: "working",
    message: "fox is working: it can be moved when the turn ends.",
  });
  working = false;
  // This file is uncommitted, yet the plan below is not blocked: it doesn't count as the agent's
  // unsaved work.
  fox.write(".quillmoor/plan.md", "plan");
  expect((await plan()).blocked).toBeUndefined();
  // Passed over, it would be missing on the branch.
  for (const pick of [[sha.slice(0, 7)], [sha, sha.toUpperCase()], undefined, ["--all"]]) {
    expect(await move(pick)).toMatchObject({ ok: false, message: "That is not a commit." });
  }
  expect(fox.git("rev-parse", "HEAD").trim()).toBe(sha);

  const moved = await move([sha]);
  if (!moved.ok) throw new Error(moved.message);
  expect(notes).toEqual([
    "Your branch was moved onto main: it now starts from main's history with 1 of your own commit on top " +
      `(the same files; the old branch is kept as ${moved.backup}). Nothing for you to do.`,
  ]);
});
