/*
 * Tests moving an agent's branch onto a base with which it shares no history, with git run in
 * temporary repositories. Before each test `copyBoth` sets up a project and the agent's worktree
 * `fox`; `own` and `old` hold the hashes of the branch's commits. Tests that expect success look
 * at the log, the backup branch and the files, while `refuses` compares a snapshot from before a
 * failed move with one from after it.
 */
import { chmodSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { copied, newRepo, refreshed, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { clearReplay, moveOntoBase, stamp, undoMove, unrelatedPlan } from "./move";

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

let project: TestRepo;
let fox: TestRepo;
let old: string;
let own: string[];

/** An agent's branch of three commits, whose base was written anew and has the first of them. */
const copyBoth = copied(
  (home) => {
    const project = newRepo(join(home, "project"));
    project.commit("start", { a: "1\n", b: "1\n", ".gitignore": ".env\n" });
    project.git("worktree", "add", "-q", "-b", "qm/fox", join(home, "fox"));
    const fox = repoAt(join(home, "fox"));
    own = [
      fox.commit("shared", { shared: "1\n" }),
      fox.commit("door", { door: "1\n", b: "2\n" }),
      fox.commit("lock", { lock: "1\n" }),
    ];
    old = own[2]!;
    // An orphan branch starts without a parent but keeps the index, so the same files are
    // committed again as a new root. That gives equal changes with no common history.
    project.git("checkout", "-q", "--orphan", "anew");
    project.commit("rewritten start", { a: "1\n", b: "1\n", ".gitignore": ".env\n" });
    project.commit("shared", { shared: "1\n" });
    // The project stays on `anew`, so `main` is checked out nowhere and the tests can force it to
    // another commit.
    project.git("branch", "-f", "main", "anew");
  },
  ["fox/.git", "project/.git/worktrees/fox/gitdir"],
);

beforeEach(() => {
  const home = tempFolder();
  copyBoth(home);
  project = refreshed(repoAt(join(home, "project")));
  fox = refreshed(repoAt(join(home, "fox")));
});
afterEach(removeTempFolders);

const head = () => fox.git("rev-parse", "HEAD").trim();
const subjects = () => fox.git("log", "--format=%s").trim().split("\n");
const backups = () => fox.git("for-each-ref", "--format=%(refname:short)", "refs/heads/qm/backup").trim();
/**
 * `options` comes last, so a test can pass an outdated `head` in place of `old`.
 */
const move = (pick: string[], options = {}, base = "main") =>
  moveOntoBase(fox.dir, "qm/fox", base, pick, { head: old, ...options });
/**
 * Ignored files are listed too, and the backups and worktrees show whether a failed move left a
 * branch or a replay folder behind.
 */
const state = () => [
  head(),
  fox.git("symbolic-ref", "HEAD").trim(),
  fox.git("status", "--porcelain", "--ignored"),
  backups(),
  fox.git("worktree", "list").split("\n").length,
];

async function refuses(moving: () => Promise<unknown>, words: string | RegExp | object) {
  const before = state();
  const error = await moving().then(
    () => undefined,
    (error) => error,
  );
  // A RegExp is an object as well, hence the second check. If nothing was thrown, `error` is
  // undefined and either branch fails the test.
  if (typeof words === "object" && !(words instanceof RegExp)) expect(error.refusal).toMatchObject(words);
  else expect(error?.message).toMatch(words);
  expect(state()).toEqual(before);
  expect(existsSync(`${fox.dir}.move`)).toBe(false);
}

it("moves the branch's own commits, keeps the old branch, and puts it back", async () => {
  const plan = await unrelatedPlan(fox.dir, "qm/fox", "main");
  // Four commits are not in `main` by hash: start, shared, door and lock. The first two change the
  // same as commits there, which leaves door and lock as `mine`.
  expect(plan.already).toBe(2);
  expect(plan.mine).toEqual([
    { sha: own[1], subject: "door" },
    { sha: own[2], subject: "lock" },
  ]);
  fox.write(".env", "KEY=1");
  fox.write(".quillmoor/plan.md", "plan");
  // A commit that the base has by now becomes empty, and is passed over.
  const from = stamp(new Date());
  const moved = await move(own, { env: { GIT_AUTHOR_NAME: "Fox", GIT_COMMITTER_NAME: "Fox" } });
  // The cherry-pick keeps the author of the commit, whatever `GIT_AUTHOR_NAME` says; only the
  // committer comes from `env`.
  expect(fox.git("log", "-1", "--format=%an, %cn")).toBe("Ada Lovelace, Fox\n");
  expect(moved).toMatchObject({ moved: 2, head: head() });
  // On a slow machine a minute may pass meanwhile.
  expect([from, stamp(new Date())]).toContain(moved.backup?.replace("qm/backup/fox-", ""));
  expect(subjects()).toEqual(["lock", "door", "shared", "rewritten start"]);
  expect(fox.git("status", "--porcelain").trim()).toBe("?? .quillmoor/");
  expect(readFileSync(join(fox.dir, ".env"), "utf8")).toBe("KEY=1");
  const dates = (...at: string[]) => fox.git("log", "-2", "--format=%ct", ...at);
  // The replay passes each old committer date on, so door and lock have the same dates on both
  // branches.
  expect(dates()).toBe(dates(moved.backup));

  const undo = () => undoMove(fox.dir, "qm/fox", moved.backup, moved.head);
  fox.write("door", "half done");
  // The untracked plan file is still there but isn't counted, so only `door` makes up the 1.
  await refuses(undo, "1 file is not committed");
  fox.git("checkout", "-q", "--", "door");
  fox.git("checkout", "-q", "-b", "other");
  // `other` stands on the same commit, so the head still matches and only the name of the
  // checked-out branch can refuse this.
  await refuses(undo, "qm/fox is not the branch checked out here.");
  fox.git("checkout", "-q", "qm/fox");
  await undo();
  expect([head(), backups()]).toEqual([old, moved.backup]);
  await refuses(undo, "The branch has changed since it was moved, so it is not put back.");

  // Within the same minute, the name is taken.
  const again = await move([]);
  // Undoing kept the first backup, so a second one in the same minute gets `-2` at its end. With
  // no picks, the branch becomes just its base.
  expect(again.backup).not.toBe(moved.backup);
  expect(subjects()).toEqual(["shared", "rewritten start"]);
});

it("moves onto a branch of a remote", async () => {
  project.git("update-ref", "refs/remotes/origin/main", "main");
  // The local `main` now lacks "shared", so finding that commit in the log below proves that the
  // remote's branch was the base.
  project.git("branch", "-f", "main", "main~1");
  await move([own[1]!], {}, "origin/main");
  expect(subjects()).toEqual(["door", "shared", "rewritten start"]);
  expect(fox.git("for-each-ref", "--format=%(upstream)", "refs/heads/qm/fox").trim()).toBe("");
});

it("leaves everything as it was when a commit in the middle is in conflict", async () => {
  project.commit("mine", { b: "other\n" });
  project.git("branch", "-f", "main", "anew");
  // Door changes `b` from 1 to 2 where the base has "other". The file `door` is new and applies,
  // so `b` alone is in conflict.
  const refusal = { kind: "conflict", sha: own[1], subject: "door", files: ["b"] };
  await refuses(() => move(own), { ...refusal, message: `${own[1]!.slice(0, 7)} does not apply on main.` });
  // Without door the rest applies: shared becomes empty and isn't counted, lock is the 1.
  expect(await move([own[0]!, own[2]!])).toMatchObject({ moved: 1 });
});

it("refuses what would lose work", async () => {
  const later = { head: own[1] };
  await refuses(() => move(own, later), "qm/fox has changed since you looked at it.");
  // The limit counts picks, not distinct commits, and is checked before anything is replayed.
  await refuses(() => move(Array(501).fill(own[0])), "No more than 500 commits");
  fox.write("door", "half done");
  fox.write("new", "1");
  await refuses(() => move(own), { kind: "uncommitted", count: 2 });
  fox.git("checkout", "-q", "--", "door");
  fox.git("clean", "-fq");

  project.write(".env", "shared\n");
  // `.gitignore` names this file, so it takes `-f` to commit it. The base then tracks a path that
  // the agent's worktree ignores.
  project.git("add", "-f", ".env");
  project.git("commit", "-qm", "env");
  project.git("branch", "-f", "main", "anew");
  fox.write(".env", "KEY=1");
  await refuses(() => move(own), `This would write over what git ignores in ${fox.dir}: .env.`);
  // The snapshot in `refuses` lists names, not contents, so what the file holds is checked here.
  expect(readFileSync(join(fox.dir, ".env"), "utf8")).toBe("KEY=1");
});

it("passes over no commit that git couldn't make", async () => {
  const gpg = join(tempFolder(), "gpg");
  writeFileSync(gpg, "#!/bin/sh\necho no key >&2\nexit 1\n");
  chmodSync(gpg, 0o755);
  fox.git("config", "gpg.program", gpg);
  fox.git("config", "commit.gpgsign", "true");
  // A failed signature leaves no conflicted file, much like a commit that became empty. The
  // changes still staged tell them apart, so the error must come through instead of the commit
  // being skipped.
  await refuses(() => move([own[1]!]), /failed to sign|no key/);
  // With signing off, the empty name is what makes the next commit fail.
  fox.git("config", "commit.gpgsign", "false");
  fox.git("config", "user.name", "");
  await refuses(() => move([own[1]!]), "empty ident name");
});

it("looks again before its last step", async () => {
  let asked = 0;
  const assertIdle = () => {
    asked++;
    throw new Error("fox is working.");
  };
  // By now the commits are replayed and the backup exists, so this also covers the removal of that
  // backup.
  await refuses(() => move(own, { assertIdle }), "fox is working.");
  expect(asked).toBe(1);
});

it("goes on over what a move left that was cut short", async () => {
  project.git("worktree", "add", "-q", "--detach", `${fox.dir}.move`, "main");
  // Git gives up a locked worktree only when forced twice, so one `--force` would not get past
  // this leftover.
  project.git("worktree", "lock", `${fox.dir}.move`);
  expect(await move([own[2]!])).toMatchObject({ moved: 1 });
  project.git("worktree", "add", "-q", "--detach", `${fox.dir}.move`, "main");
  await clearReplay(fox.dir);
  expect(existsSync(`${fox.dir}.move`)).toBe(false);
  // Deleting the folder alone would leave its entry in git's list, so both are checked.
  expect(fox.git("worktree", "list")).not.toContain("fox.move");
});
