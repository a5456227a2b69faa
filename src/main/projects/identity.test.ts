import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createIdentity, parseGhLogins } from "./identity";

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "identity-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const profile = (id: string, gitName = "Ann") => ({ id, name: id, login: id, gitName, gitEmail: `${id}@x` });

test("reads the logins gh holds, and none from anything else", () => {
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
  const held = new Map([["ann", "secret-1\n"]]);
  const asked: string[] = [];
  const store = createIdentity(
    file,
    async (args) => {
      const token = held.get(args.at(-1)!);
      if (!token) throw new Error("no token");
      return token;
    },
    (args) => {
      asked.push(args.at(-1)!);
      return "";
    },
  );
  await store.save({
    profiles: [profile("ann"), profile("out", "")],
    byProject: { "/p": "ann", "/q": "out" },
  });
  expect(store.envFor("/p/sub")).toEqual({
    GIT_AUTHOR_NAME: "Ann",
    GIT_COMMITTER_NAME: "Ann",
    GIT_AUTHOR_EMAIL: "ann@x",
    GIT_COMMITTER_EMAIL: "ann@x",
    GH_TOKEN: "secret-1",
    GITHUB_TOKEN: "secret-1",
  });
  expect(store.envFor("/q")).toEqual({ GIT_AUTHOR_EMAIL: "out@x", GIT_COMMITTER_EMAIL: "out@x" });
  expect(store.envFor("/other")).toEqual({});
  expect(asked).toEqual(["out"]);
  for (const name of readdirSync(dir)) expect(readFileSync(join(dir, name), "utf8")).not.toContain("secret");

  held.clear();
  await store.refreshTokens();
  expect(store.envFor("/p")).not.toHaveProperty("GH_TOKEN");
  expect(createIdentity(file).get().byProject).toEqual({ "/p": "ann", "/q": "out" });
});
