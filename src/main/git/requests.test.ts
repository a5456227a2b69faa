// Where a window's requests work: in the agent's folder, and nowhere else.
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { type SentText, textOf } from "../../shared/code";
import { decode, encode } from "../../shared/wire";
import { newRepo, oddSettings, removeTempFolders, tempFolder } from "./fixture";
import { ask, hire } from "./fixtures/requests";

vi.setConfig({ testTimeout: 90_000 });
afterAll(removeTempFolders);

test("a request keeps to the folder of a project inside a larger repository", async () => {
  const whole = newRepo();
  whole.commit("base", { "app ü/a": "1", "app ü/b": "1", other: "1" });
  oddSettings(whole);
  const app = join(whole.dir, "app ü");
  // Hired an hour ago, so that the commits made during the test fall after it.
  hire("sub", app, { hiredAt: Date.now() - 3_600_000 });
  for (const path of ["app ü/a", "app ü/new", "other"]) whole.write(path, "2");
  // Staged outside the agent's folder: it must show up in no answer, go into no commit and still
  // be staged at the end.
  whole.git("add", "other");
  const modified = { path: "a", status: "modified" };
  expect(await ask("code:status", "sub")).toEqual({
    staged: [],
    changed: [modified],
    untracked: [{ path: "new", status: "added" }],
  });
  expect(await ask("code:dirty-diff", "sub", "a")).toEqual({ original: "1", current: "2" });
  await ask("code:discard", "sub", "a");
  await ask("code:stage", "sub", ["new"]);
  // Written after the discard and after `new` was staged: the commit has to take both, the staged
  // file and the one that is merely changed.
  whole.write("app ü/a", "3");
  await ask("code:commit", "sub", "app only");
  // The M in the first column means staged: `other` is as it was, and of the agent's folder
  // nothing is left over.
  expect(whole.git("status", "--porcelain")).toBe("M  other\n");
  await expect(ask("code:commit-staged", "sub", "x")).rejects.toThrow("Nothing is staged.");
  whole.write("app ü/b", "2");
  await ask("code:stage", "sub", ["b"]);
  // A commit of the index would take `other` along with `b`, so it is refused as a whole and names
  // what is in the way.
  await expect(ask("code:commit-staged", "sub", "x")).rejects.toThrow("Outside this folder more is staged: other.");
  await ask("code:discard", "sub", "b");
  const { commits, sinceHire } = await ask("code:log", "sub", { search: "APP ONLY" });
  // One commit matches the search, whatever its case, and it holds two files, `a` and `new`. The
  // count since the hire isn't narrowed by the search, so it is 2.
  expect([commits.length, commits[0]?.files, sinceHire?.count]).toEqual([1, 2, 2]);
  const detail = await ask("code:commit-detail", "sub", commits[0]!.hash);
  expect(detail.files).toEqual([modified, { path: "new", status: "added" }]);
  expect(await ask("code:files", "sub")).toEqual(["a", "b", "new"]);
});

test("a request finds the repositories inside a plain folder, and refuses what has none", async () => {
  const folder = tempFolder();
  const child = newRepo(join(folder, "one repo"));
  child.commit("x", { a: "1" });
  child.write("a", "2");
  mkdirSync(join(folder, "none"));
  hire("plain", folder);
  expect(await ask("code:repos", "plain")).toEqual([{ name: "one repo", branch: "main", dirty: 1 }]);
  expect((await ask("code:status", "plain", "one repo")).changed).toHaveLength(1);
  // The folder has no file of this name: the answer comes from `listFolderFiles`, which stands in
  // for git where there is no repository.
  expect(await ask("code:files", "plain")).toEqual(["walked"]);
  await ask("code:write", "plain", "deep/new", "text");
  expect(await ask("code:read", "plain", "deep/new")).toBe("text");
  expect(await ask("code:place", "plain")).toEqual({ git: false, branch: "" });
  expect(await ask("code:mention-files", "nobody")).toEqual([]);

  const inPlace = `plain works directly in ${folder}, not in a git worktree.`;
  await expect(ask("code:status", "plain")).rejects.toThrow(inPlace);
  await expect(ask("code:merge", "plain")).rejects.toThrow(inPlace);
  await expect(ask("code:status", "nobody")).rejects.toThrow("Unknown agent.");
  await expect(ask("code:status", "plain", "../x")).rejects.toThrow("../x is not a repository in this folder.");
  // An empty name is not the same as none: without a name the agent's own folder is meant, while
  // an empty one is looked up and refused.
  await expect(ask("code:status", "plain", "")).rejects.toThrow("That folder is not a repository in this folder.");
});

test("a save keeps the old text until the new one is written in full", async () => {
  const folder = tempFolder();
  hire("saver", folder);
  const file = join(folder, "run.sh");
  writeFileSync(file, "old", { mode: 0o750 });
  // An open file stays tied to the old content only if the save puts a new file in its place. Were
  // the same file written over, this would read "new".
  const before = openSync(file, "r");
  await ask("code:write", "saver", "run.sh", "new");
  // A save that failed halfway would have emptied it.
  expect([readFileSync(before, "utf8"), readFileSync(file, "utf8")]).toEqual(["old", "new"]);
  closeSync(before);
  // Nothing else lies beside the file after the save, and the new one has the old one's
  // permissions.
  expect([readdirSync(folder), statSync(file).mode & 0o777]).toEqual([["run.sh"], 0o750]);
  mkdirSync(join(folder, "deep"));
  await expect(ask("code:write", "saver", "deep", "new")).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(["deep", "run.sh"]);
});

test("a read gives a text of any length to the page such that it goes back as it was", async () => {
  const folder = tempFolder();
  hire("reader", folder);
  // The repeated part has 22 bytes and what stands before it 13, so the texts are 35 and 2,200,013
  // bytes long.
  for (const times of [1, 100_000]) {
    const before = Buffer.from(`\uFEFF\u0001bytes:0\r\n${"ü – 概要 🦊\r\nb\n".repeat(times)}`);
    writeFileSync(join(folder, "text"), before);
    const sent = decode(encode(await ask("code:read", "reader", "text"))) as SentText;
    await ask("code:write", "reader", "text", textOf(sent));
    expect(before.equals(readFileSync(join(folder, "text")))).toBe(true);
    // The page locks what would be lost by saving it.
    writeFileSync(join(folder, "text"), Buffer.from("Gr\xfc\xdfe\r\n".repeat(times * 2), "latin1"));
    const damaged = decode(encode(await ask("code:read", "reader", "text"))) as SentText;
    // The two Latin-1 bytes are not valid UTF-8, so the page gets the same replacement characters
    // that Node puts there when it decodes the file.
    expect(textOf(damaged)).toBe(readFileSync(join(folder, "text"), "utf8"));
  }
});

test("a request never leaves the agent's folder", async () => {
  const outside = join(tempFolder(), "secret");
  writeFileSync(outside, "secret");
  const own = newRepo();
  own.commit("x", { "a/b": "1", target: "inner" });
  symlinkSync(outside, join(own.dir, "out"));
  symlinkSync("target", join(own.dir, "in"));
  // A link to what doesn't exist yet: writing through it would create the file outside.
  symlinkSync(join(outside, "../nothing"), join(own.dir, "nowhere"));
  rmSync(join(own.dir, "a"), { recursive: true });
  // Git still knows `a/b` as a file of the repository, but on the disk its folder now leads
  // outside. A check of the name alone would let it pass.
  symlinkSync(join(outside, ".."), join(own.dir, "a"));
  hire("eve", own.dir);
  for (const path of [outside, "../x", "out", "nowhere", "a/secret", "a/new"]) {
    const refusal = `${path} is outside the agent's worktree`;
    await expect(ask("code:read", "eve", path), path).rejects.toThrow(refusal);
    await expect(ask("code:write", "eve", path, "x"), path).rejects.toThrow(refusal);
  }
  // A link that stays inside the folder is followed.
  expect(await ask("code:read", "eve", "in")).toBe("inner");
  await expect(ask("code:discard", "eve", "a/secret")).rejects.toThrow("outside the agent's worktree");
  await expect(ask("code:discard", "eve", "a/b")).rejects.toThrow("outside the agent's worktree");
  await ask("code:discard", "eve", "out");
  // `existsSync` follows links and the target is still there, so false means that the link itself
  // was removed.
  expect([existsSync(join(own.dir, "out")), readFileSync(outside, "utf8")]).toEqual([false, "secret"]);
});
