/*
 * Checks where roles come from and what happens to an agent's options when its role changes. The
 * first two tests use a store over a temporary folder with one `.claude/agents` for a project and
 * one for the person's home. The last two call `withRole` on plain values and need no files.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { BUILT_IN_ROLES, withRole } from "../../shared/roles";
import { createRoles, type Roles } from "./roles";

let dir: string;
let roles: Roles;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "roles-"));
  for (const folder of ["project", "home"]) mkdirSync(join(dir, folder, ".claude", "agents"), { recursive: true });
  // "opus" is the only model known here; the `inherit` in the home's file is expected to leave no
  // model behind.
  roles = createRoles({ file: join(dir, "roles.json"), ownHome: () => join(dir, "home", ".claude"), models: ["opus"] });
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const define = (where: string, name: string, text: string) =>
  writeFileSync(join(dir, where, ".claude", "agents", name), text);

test("definition files of the project and of the person become roles", async () => {
  // Takes in Windows line ends, a quoted name, a capital in a key and a description that is cut
  // from 200 characters to 160.
  define(
    "project",
    "b.md",
    `---\r\nname: "Judge"\r\nDescription: ${"d".repeat(200)}\r\nmodel: opus\r\n---\r\nBe fair.\r\n`,
  );
  // Doesn't begin with a header, so the later dashes are part of the text and the file's name
  // gives the title.
  define("project", "a.md", "Just words.\n---\nmore");
  // The first two lines of dashes close an empty header; the third belongs to the instructions.
  define("project", "c.md", "---\n---\nOne.\n---\nTwo.");
  define("project", "notes.txt", "no");
  // It never ends, and a cloned project can bring it along.
  symlinkSync("/dev/zero", join(dir, "project", ".claude", "agents", "endless.md"));
  // Has the same name as the project's Judge. Both are kept, as the source is part of the id. The
  // text is cut from 7000 characters to 6000.
  define("home", "judge.md", `---\nname: Judge\nmodel: inherit\n---\n${"x".repeat(7000)}`);
  const found = (await roles.list(join(dir, "project"))).slice(BUILT_IN_ROLES.length);
  // The project's roles follow their file names, so "Judge" from b.md stands between "a" and "c";
  // the person's own come after them.
  expect(found).toEqual([
    {
      id: "project:a",
      title: "a",
      blurb: "",
      source: "project",
      options: { role: "a", instructions: "Just words.\n---\nmore" },
    },
    {
      id: "project:Judge",
      title: "Judge",
      blurb: "d".repeat(160),
      source: "project",
      options: { role: "Judge", model: "opus", instructions: "Be fair." },
    },
    {
      id: "project:c",
      title: "c",
      blurb: "",
      source: "project",
      options: { role: "c", instructions: "One.\n---\nTwo." },
    },
    {
      id: "your:Judge",
      title: "Judge",
      blurb: "",
      source: "your",
      options: { role: "Judge", instructions: "x".repeat(6000) },
    },
  ]);
  // For a folder that isn't there, even the Judge from the home is left out.
  expect(await roles.list(join(dir, "nowhere"))).toEqual(BUILT_IN_ROLES);
});

test("a saved role replaces the one of the same name, in any script", async () => {
  const save = (title: string) => roles.save({ title, blurb: "", options: { role: "old", model: "opus" } }).id;
  // Spaces around the name and the exclamation mark don't count, and capitals become small, so "my
  // role" below gets the same id.
  expect(save(" My Role! ")).toBe("saved:my-role");
  // None of these has a Latin letter. An id made of such letters alone would be the same for all
  // five, and each would replace the one before.
  const others = ["Ревизор", "审查", "测试", "🚀", "🔥"].map(save);
  expect(new Set(others).size).toBe(5);
  save("my role");
  const saved = (await roles.list()).slice(BUILT_IN_ROLES.length);
  // The replaced role moves to the end instead of keeping its place.
  expect(saved.map(({ title }) => title)).toEqual(["Ревизор", "审查", "测试", "🚀", "🔥", "my role"]);
  // The title also overrides the "old" that was given as the role in the options.
  expect(saved.at(-1)!.options).toEqual({ role: "my role", model: "opus" });
  for (const id of others) roles.delete(id);
  expect((await roles.list()).slice(BUILT_IN_ROLES.length)).toHaveLength(1);
  expect(() => save("  ")).toThrow("Give the role a name.");
});

test("a new job replaces what the old one brought and leaves the rest", () => {
  // Model, effort and account are the agent's own and stay; permission mode, instructions and role
  // come with a job.
  const before = {
    model: "opus",
    effort: "high",
    permissionMode: "auto",
    instructions: "old",
    role: "Old",
    account: "work",
  };
  const reviewer = BUILT_IN_ROLES.find(({ id }) => id === "reviewer")!;
  const after = withRole(before, reviewer);
  expect(after).toMatchObject({
    model: "opus",
    effort: "high",
    permissionMode: "plan",
    role: "Reviewer",
    account: "work",
  });
  expect(after.instructions).toMatch(/^You are a code reviewer\. Read and run/);
  // Without a new role, everything the job brought is taken away.
  expect(withRole(before, null)).toEqual({ model: "opus", effort: "high", account: "work" });
});

test("what the person told an agent themselves outlives its jobs", () => {
  const [explorer, , tester] = BUILT_IN_ROLES;
  // There was no role before, so these words are the person's own and are kept below the job's
  // text.
  const first = withRole({ instructions: "Mind the tax." }, explorer!);
  // The third argument is the role being left. Its text is what has to be taken out, so that only
  // the tester's stands above the person's words.
  const second = withRole(first, tester!, explorer);
  expect([first, second].map(({ instructions }) => instructions)).toEqual(
    [explorer, tester].map((role) => `${role!.options.instructions}\n\nMind the tax.`),
  );
  expect(withRole(second, null, tester)).toEqual({ instructions: "Mind the tax." });
  // This role was saved with the explorer's text and the person's sentence together; applying it
  // must not add that sentence a second time.
  const saved = { ...explorer!, title: "Mine", options: first };
  expect(withRole(first, saved, explorer)).toEqual({ ...first, role: "Mine" });
});
