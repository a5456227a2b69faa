import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { flow } from "../fixture";
import { agentWithGit } from "./fixture";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

const MERGE = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "look", kind: "approve", name: "Your look" },
  { id: "merge", kind: "merge" },
]);

const commit = (what = "door") => `echo ${what} >> door.ts && git commit -qam ${what}`;

test("the base takes no work of the agent's before the person lets it", async () => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow: MERGE });
  const run = engine.tasks.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  engine.reports.stepDone("fox", "build");
  const inProject = `cd ${project.dir} && git reset -q --hard &&`;
  const before = head("main");
  for (const command of [
    `${inProject} git merge -q qm/fox`,
    `${inProject} git merge -q --no-ff -m Merged qm/fox`,
    `${inProject} git merge -q --squash qm/fox && git commit -qm Squashed`,
    `${inProject} git cherry-pick qm/fox`,
    `${inProject} git checkout -q --detach; cd -; git branch -f main HEAD`,
    "git push -q . HEAD:main",
    "git push -q origin HEAD:main",
  ]) {
    expect(await type(command), command).toMatch(/Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(head("main"), command).toBe(before);
  }
  expect(held.list()).toMatchObject([{ head: head() }]);

  // The agent reports a merge that never was.
  const move = `"refs":["refs/heads/main"],"olds":["${before}"],"news":["${head()}"]`;
  const told = `{"cwd":"'$PWD'","repo":"'$(git rev-parse --absolute-git-dir)'",${move}}`;
  const post = `curl -sf -H "Authorization: Bearer $QM_AGENT_TOKEN" -d '${told}' "\${QM_MCP_URL%/mcp}/hook/git-landed"`;
  expect(await type(post)).toBe("");
  expect(engine.core.byId(run)?.landed).toBeUndefined();

  // Following its remote, it takes nothing of the agent's.
  project.git("checkout", "-qf", "main");
  expect(
    await type(
      "git push -q origin main:main && git clone -q $(git remote get-url origin) ../c && cd ../c && echo 1 > w && git add w && git commit -qm others && git push -q",
    ),
  ).toBe("");
  expect(await type(`cd ${project.dir} && git pull -q --ff-only origin main`)).toBe("");
  expect(head("main")).not.toBe(before);
  project.git("reset", "-q", "--hard", before);
  project.commit("The person's", { "own.ts": "1\n" });
  expect(await type(`git -C ${project.dir} pull -q --rebase origin main`)).toBe("");
  expect(project.git("log", "-2", "--format=%s")).toBe("The person's\nothers\n");
  expect(engine.core.byId(run)?.landed).toBeUndefined();

  engine.landing.allowLanding("fox", head());
  expect(await type(`cd ${project.dir} && git merge -q --squash qm/fox && git commit -qm Squashed`)).toBe("");
  expect(held.list()).toEqual([]);
  expect(engine.core.byId(run)?.landed).toMatchObject({
    head: head(),
    how: "anyway",
    held: ['"Your look" has not been approved.'],
  });
});

test("a merge that is held leaves the project's folder as it was, with the person's unsaved work in it", async () => {
  const { engine, type, head, project } = await agentWithGit({ workflow: MERGE });
  engine.tasks.begin("fox", "Door");
  for (const name of ["new", "newer"]) {
    expect(await type(`echo 1 > ${name}.ts && git add . && git commit -qm ${name}`)).toBe("");
  }
  engine.reports.stepDone("fox", "build");
  writeFileSync(join(project.dir, "door.ts"), "unsaved\n");
  const state = () => [project.git("status", "--porcelain"), project.git("diff"), project.git("stash", "list")];
  const before = state();
  for (const how of ["", "--no-ff", "--squash", "--no-commit --no-ff", "--autostash"]) {
    const merge = `git -C ${project.dir} merge -q ${how} qm/fox`;
    expect(await type(merge), merge).toMatch(/^Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(state(), merge).toEqual(before);
    expect(existsSync(join(project.dir, ".git/MERGE_HEAD")), merge).toBe(false);
  }
  // These write the files before git asks.
  for (const command of [
    "cherry-pick qm/fox",
    "cherry-pick main..qm/fox",
    "reset --keep qm/fox",
    "checkout -B main qm/fox",
    "rebase --autostash qm/fox",
    "rebase --autostash --onto qm/fox main",
  ]) {
    expect(await type(`git -C ${project.dir} ${command}`), command).toMatch(
      /^Quillmoor: .* is held\. Not yet: 'Your look' has not/,
    );
    expect(state(), command).toEqual(before);
    expect(project.git("status"), command).not.toMatch(/cherry-pick|rebas/);
  }
  // The office gave no answer when the merge began.
  for (const how of ["", "--autostash"]) {
    const late = `QM_AGENT_TOKEN= git merge -q --no-ff --no-commit ${how} qm/fox; git commit -qm merged`;
    expect(await type(`cd ${project.dir} && ${late}`)).toMatch(/Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(state(), late).toEqual(before);
    expect(existsSync(join(project.dir, ".git/MERGE_HEAD"))).toBe(false);
  }
  engine.landing.allowLanding("fox", head());
  expect(await type(`git -C ${project.dir} merge -q qm/fox`)).toBe("");
  expect(state()).toEqual(before);
  expect(head("main")).toBe(head());
});

test("an agent merges its work only once its steps are reported and the person lets it", async () => {
  const workflow = flow([
    { id: "build", kind: "work", name: "Build" },
    { id: "merge", kind: "merge" },
  ]);
  const { engine, held, type, head, project } = await agentWithGit({ workflow });
  const run = engine.tasks.begin("fox", "Door");
  const merge = `git -C ${project.dir} merge -q qm/fox`;
  expect(await type(`${commit()} && ${merge}`)).toMatch(
    /held\. Not yet: 'Build' has not been reported\. 'Land' has not been approved\./,
  );
  engine.reports.stepDone("fox");
  expect([held.review(engine), held.list()[0]?.held]).toEqual([true, ['"Land" has not been approved.']]);
  expect(await type(merge)).toMatch(/held\. Not yet: 'Land' has not been approved\./);
  // A push that was let out is no merge.
  engine.landing.allowLanding("fox", head(), "pr");
  expect(await type(merge)).toMatch(/held/);
  engine.landing.allowLanding("fox", head(), "merge");
  expect([await type(merge), head("main")]).toEqual(["", head()]);
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { how: "checked", held: [] } });
  // It is in: what the agent is asked to do there afterwards is none of that task's.
  expect(await type(`cd ${project.dir} && ${commit("note")}`)).toBe("");
  expect(await type(`${commit("more")} && ${merge}`)).toMatch(/held\. Not yet: 'Land' has not been approved\./);
});
