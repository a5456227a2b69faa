import { afterEach, expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import type { Commit } from "../../../shared/workflows/fold";
import { newRepo, removeTempFolders } from "../../git/fixture";
import type { Workflows } from "../engine";
import { syncOutgoing } from "./commitLog";

afterEach(removeTempFolders);

test("a history that no remote has is read on as it grows, and anew where something of it is gone", async () => {
  const project = newRepo();
  const agent = { id: "fox", cwd: project.dir } as AgentRecord;
  let found: string[] = [];
  const onBranch = (_id: string, commits: readonly Commit[]) => {
    found = commits.map(({ subject }) => subject);
  };
  const workflows = { commits: { commit() {}, onBranch }, decisions: { branchAt() {} } } as unknown as Workflows;
  const told = () => syncOutgoing(workflows, agent).then(() => found);

  project.commit("one");
  project.commit("two");
  expect(await told()).toEqual(["one", "two"]);
  project.commit("three");
  expect(await Promise.all([told(), told()])).toEqual([
    ["one", "two", "three"],
    ["one", "two", "three"],
  ]);
  project.git("reset", "-q", "--hard", "HEAD~2");
  expect(await told()).toEqual(["one"]);
  project.commit("other");
  expect(await told()).toEqual(["one", "other"]);
  project.git("update-ref", "refs/remotes/origin/main", "HEAD");
  project.git("pack-refs", "--all");
  project.commit("last");
  expect(await told()).toEqual(["last"]);
});
