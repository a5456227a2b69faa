/*
 * Checks which author and token a project's programs are given, and how `gh` is asked for them.
 * Each test has a temporary folder of its own for the identity file. One test replaces `gh` with a
 * function, another puts a slow script on the PATH so that a real process runs.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createIdentity, parseGhLogins } from "./identity";

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "identity-"));
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(dir, { recursive: true, force: true });
});

const profile = (id: string, gitName = "Ann") => ({ id, name: id, login: id, gitName, gitEmail: `${id}@x` });

test("reads the logins gh holds, and none from anything else", () => {
  // Two of the four rows count: the third failed and the last has no login. "yes" is not `true`,
  // so bob is not active. The same rows under another host would show up as duplicates if they
  // were read.
  const rows = [
    { state: "success", login: "ann", active: true },
    { state: "success", login: "bob", active: "yes" },
    { state: "error", login: "out", active: false },
    { state: "success" },
  ];
  expect(parseGhLogins(JSON.stringify({ hosts: { "github.com": rows, "other.host": rows } }))).toEqual([
    { login: "ann", active: true },
    { login: "bob", active: false },
  ]);
  for (const other of ["", "unknown flag: --json", "[]", '{"hosts":null}']) expect(parseGhLogins(other)).toEqual([]);
});

test("a project's programs get its author and token; the token is never written", async () => {
  const file = join(dir, "identity.json");
  // The line break stands for what a command prints after its answer; the expected token is
  // without it.
  const held = new Map([["ann", "secret-1\n"]]);
  const store = createIdentity(file, async (args) => {
    // The login is the last argument when a token is asked for.
    const token = held.get(args.at(-1)!);
    if (!token) throw new Error("no token");
    return token;
  });
  await store.save({
    profiles: [profile("ann"), profile("out", "")],
    byProject: { "/p": "ann", "/q": "out" },
  });
  // A folder inside "/p" belongs to that project too.
  expect(await store.envFor("/p/sub")).toEqual({
    GIT_AUTHOR_NAME: "Ann",
    GIT_COMMITTER_NAME: "Ann",
    GIT_AUTHOR_EMAIL: "ann@x",
    GIT_COMMITTER_EMAIL: "ann@x",
    GH_TOKEN: "secret-1",
    GITHUB_TOKEN: "secret-1",
  });
  // No token and an empty Git name: those variables are left out rather than set empty, and the
  // address stays.
  expect(await store.envFor("/q")).toEqual({ GIT_AUTHOR_EMAIL: "out@x", GIT_COMMITTER_EMAIL: "out@x" });
  expect(await store.envFor("/other")).toEqual({});
  for (const name of readdirSync(dir)) expect(readFileSync(join(dir, name), "utf8")).not.toContain("secret");

  held.clear();
  // Without this the store would go on answering from memory. The refresh drops the token, and the
  // next launch asks again in vain.
  await store.refreshTokens();
  expect(await store.envFor("/p")).not.toHaveProperty("GH_TOKEN");
  // A second store on the same file shows that the record itself was written.
  expect(createIdentity(file).get().byProject).toEqual({ "/p": "ann", "/q": "out" });
});

test("a gh that hangs holds up only the launch that waits for its token", async () => {
  const bin = join(dir, "bin");
  mkdirSync(bin);
  // As the real one does without a network.
  writeFileSync(join(bin, "gh"), "#!/bin/sh\nsleep 1; echo late\n", { mode: 0o755 });
  writeFileSync(join(dir, "identity.json"), JSON.stringify({ profiles: [profile("ann")], byProject: { "/p": "ann" } }));
  // The script's folder comes first, so its `gh` is found before an installed one; the rest still
  // provides `sleep`.
  vi.stubEnv("PATH", `${bin}:${process.env.PATH}`);
  const store = createIdentity(join(dir, "identity.json"));
  let ticks = 0;
  const clock = setInterval(() => ticks++, 20);
  // The script's one second lies within the three that a launch waits.
  const launches = await Promise.all(["/p", "/p"].map(store.envFor));
  clearInterval(clock);
  expect(launches.map(({ GH_TOKEN }) => GH_TOKEN)).toEqual(["late", "late"]);
  // About fifty ticks fit into that second. A call that blocked the process would leave next to
  // none; five leaves room for a slow machine.
  expect(ticks).toBeGreaterThan(5);
});
