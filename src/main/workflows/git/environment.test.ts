/*
 * Checks what git is told at an agent's launch and how its log is read back. The settings and the
 * log lines are plain data handed straight to gitEnv and parseCommitLog, while the lookup of the
 * repository's own hooks runs against a real temporary repository.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { newRepo, removeTempFolders, tempFolder } from "../../git/fixture";
import { parseCommitLog } from "./commitLog";
import { gitEnv, launchEnv } from "./environment";

// Settings are counted from 0, so a count of "2" means that keys 0 and 1 are taken: the folder
// goes to GIT_CONFIG_KEY_2 and the count becomes 3. Whatever isn't a whole number above zero is
// treated as no settings at all.
test.each([
  [undefined, 0],
  ["2", 2],
  ["-1", 0],
  ["1.5", 0],
  ["many", 0],
])("the hooks' folder goes behind %s settings that git has from the environment", (count, at) => {
  expect(gitEnv({ GIT_CONFIG_COUNT: count }, "/hooks", "/own")).toEqual({
    GIT_CONFIG_COUNT: `${at + 1}`,
    [`GIT_CONFIG_KEY_${at}`]: "core.hooksPath",
    [`GIT_CONFIG_VALUE_${at}`]: "/hooks",
    QM_ORIG_HOOKS: "/own",
  });
});

test("the repository's own hooks are found from any folder in it", async () => {
  onTestFinished(removeTempFolders);
  const repo = newRepo();
  repo.commit("Start", { "deep/er/file": "" });
  const own = async (cwd = join(repo.dir, "deep/er")) =>
    (await launchEnv({}, "/hooks", { cwd, branch: null })).QM_ORIG_HOOKS;
  expect(await own()).toBe(join(repo.dir, ".git/hooks"));
  repo.git("config", "core.hooksPath", ".husky/_");
  expect(await own()).toBe(join(repo.dir, ".husky/_"));
  repo.git("config", "core.hooksPath", "~/hooks");
  expect(await own()).toBe(join(homedir(), "hooks"));
  expect(await own(tempFolder())).toBe("");
});

test("git's log is read line by line, whatever the subjects hold", () => {
  // The first two lines survive: their seconds become milliseconds, and a tab after the third one
  // belongs to the subject.
  const output = [
    "a1\t1700000000\t1600000000\tOne\tand a tab",
    "b2\t1700000001\t1700000001\t",
    "c3\t1700000002",
    "Z9\t1\tx",
    "d4\t\tx",
    "",
  ];
  expect(parseCommitLog(output.join("\n"))).toEqual([
    { sha: "a1", at: 1_700_000_000_000, made: 1_600_000_000_000, subject: "One\tand a tab" },
    { sha: "b2", at: 1_700_000_001_000, made: 1_700_000_001_000, subject: "" },
  ]);
});
