import { existsSync, lstatSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import { claudeAccounts } from "./accounts";
import { listCommands } from "./commands";
import { configJsonPaths, detectClaude, parseSignIn, signInState } from "./detect";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "claude-"));
  vi.stubEnv("HOME", root);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true, force: true });
});

function write(path: string, content: string | object, mode?: number) {
  const file = join(root, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content), { mode });
  return file;
}

/** A program that prints its version, and does `auth` when asked who is signed in. */
const program = (auth: string, version = "echo '2.1.358 (Claude Code)'") =>
  write("claude", `#!/bin/sh\ncase "$1" in --version) ${version};; auth) ${auth};; esac\n`, 0o755);

describe("detection", () => {
  test("someone signed in, with and without the first-run questions answered", async () => {
    const status = JSON.stringify({
      loggedIn: true,
      apiProvider: "firstParty",
      configDirectory: join(root, ".claude"),
    });
    const path = program(`echo '${status}'`);
    expect(await detectClaude(path)).toEqual({ state: "ready", version: "2.1.358", path });
    write(".claude.json", { hasCompletedOnboarding: false });
    expect(await detectClaude(path)).toMatchObject({
      state: "needs-sign-in",
      hint: expect.stringContaining("first-run"),
    });
    write(".claude/.claude.json", { hasCompletedOnboarding: true });
    expect((await detectClaude(path)).state).toBe("ready");
  });

  test("signed out, which the program tells with a failure", async () => {
    const path = program(`echo '{"loggedIn":false}'; exit 1`);
    expect(await detectClaude(path)).toMatchObject({
      state: "needs-sign-in",
      path,
      hint: expect.stringContaining("not signed in"),
    });
  });

  test("no program", async () => {
    expect(await detectClaude(join(root, "nothing"))).toMatchObject({
      state: "not-installed",
      install: expect.any(String),
    });
  });

  test("a program that hangs holds nobody up for long", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const hangs = (args: string[]) => (args[0] === "auth" ? new Promise<string>(() => {}) : Promise.resolve("2.1.3"));
    const answer = detectClaude("claude", hangs);
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await answer).toMatchObject({ state: "ready", version: "2.1.3" });
    vi.useRealTimers();
  });

  test("another provider has no login to ask for; an older program doesn't know the question", () => {
    expect(signInState({ loggedIn: false, apiProvider: "bedrock" }, "unknown").state).toBe("ready");
    expect(signInState(parseSignIn("unknown command"), "unknown").state).toBe("ready");
    expect(configJsonPaths("/home/ann/.claude-work", "/home/ann")).toEqual(["/home/ann/.claude-work/.claude.json"]);
  });
});

test("a conversation is shared with another login, once", () => {
  const agent = { cwd: join(root, "moved"), sessionId: "s1" } as AgentRecord;
  const file = write("a/projects/-old-folder/s1.jsonl", "one\n");
  write("a/projects/-old-folder/s1/subagents/x.jsonl", "sub\n");
  const target = join(root, "b/projects/-old-folder/s1.jsonl");
  for (let again = 0; again < 2; again++) claudeAccounts.shareConversation(agent, join(root, "a"), join(root, "b"));
  writeFileSync(target, "two\n", { flag: "a" });
  expect(readFileSync(file, "utf8")).toBe("one\ntwo\n");
  expect(lstatSync(target).isSymbolicLink()).toBe(true);
  expect(existsSync(join(root, "b/projects/-old-folder/s1/subagents/x.jsonl"))).toBe(true);

  // What its subagents do under the other login is there when it comes back.
  write("b/projects/-p/s2.jsonl", "one\n");
  const late = { ...agent, sessionId: "s2" };
  claudeAccounts.shareConversation(late, join(root, "b"), join(root, "a"));
  write("a/projects/-p/s2/subagents/y.jsonl", "sub\n");
  claudeAccounts.shareConversation(late, join(root, "a"), join(root, "b"));
  expect(readFileSync(join(root, "b/projects/-p/s2/subagents/y.jsonl"), "utf8")).toBe("sub\n");

  claudeAccounts.shareConversation({ ...agent, sessionId: "none" }, join(root, "a"), join(root, "c"));
  expect(existsSync(join(root, "c"))).toBe(false);
});

test.each([
  ["the own login, never asked", undefined, {}, true],
  ["the own login's settings, turned down", undefined, { rejected: ["00000000000000000001"] }, false, true],
  ["the own login, turned down", undefined, { rejected: ["00000000000000000001"] }, false],
  ["a further login, never asked", "work", {}, false],
  ["a further login's own settings, never asked", "work", {}, true, true],
  ["a further login, let in", "work", { approved: ["00000000000000000001"] }, true],
])(
  "the app's own questions use an API key as the person said: %s",
  (_, folder, customApiKeyResponses, used, isSet = false) => {
    write(`${folder ?? ""}/.claude.json`, { customApiKeyResponses });
    const key = "sk-ant-00000000000000000001";
    const variables = { ANTHROPIC_API_KEY: key };
    if (isSet) write(`${folder ?? ".claude"}/settings.json`, { env: variables });
    const { env } = claudeAccounts.reach(isSet ? {} : variables, folder && join(root, folder));
    expect(env.ANTHROPIC_API_KEY).toBe(used ? key : "");
  },
);

test("the app's own questions take the way to the model that the person's settings name, and find the program as before", () => {
  const env = { ANTHROPIC_BASE_URL: "https://gateway.example", PATH: "/opt" };
  const others = { awsAuthRefresh: "aws sso login", hooks: {}, outputStyle: "Learning" };
  write(".claude/settings.json", { env: { ...env, CLAUDE_CODE_USE_BEDROCK: 1 }, apiKeyHelper: "my-key", ...others });
  expect(claudeAccounts.reach({ PATH: "/home/ann/bin" })).toEqual({
    env: { ...env, PATH: "/home/ann/bin", CLAUDE_CODE_USE_BEDROCK: "1" },
    settings: { apiKeyHelper: "my-key" },
  });
});

test("a new login begins with what was answered under the own one, and nothing else of it", () => {
  const folder = join(root, "new");
  expect(claudeAccounts.firstFiles(folder)).toEqual({});
  write(".claude.json", { hasCompletedOnboarding: true, theme: "light", oauthAccount: { emailAddress: "ann@b" } });
  const given = () => Object.entries(claudeAccounts.firstFiles(folder)).map(([name, text]) => [name, JSON.parse(text)]);
  const answers = [[".claude.json", { hasCompletedOnboarding: true, theme: "light" }]];
  expect(given()).toEqual(answers);
  // A program that still ran there brought a deleted folder back, with a part of them.
  write("new/.claude.json", { numStartups: 1 });
  expect(given()).toEqual(answers);
  write("new/.claude.json", { hasCompletedOnboarding: true });
  expect(given()).toEqual([]);
});

test("the palette lists what the program would take, nearest first", async () => {
  write("shop/.claude/skills/review/SKILL.md", "hidden by the built-in one");
  write("shop/.claude/skills/Code Review/SKILL.md", "can't be typed");
  write("shop/.claude/skills/ship/SKILL.md", '---\nname: Ship it\ndescription: "Ships it"\n---\n# Title\nText');
  write("shop/.claude/skills/group/deep/SKILL.md", "too deep here");
  write("shop/.claude/commands/db/reset.md", "# Reset\n\nEmpties the database.");
  write(".claude/commands/ship.md", "hidden by the project's");
  write(".claude/commands/mine.md", "---\r\ndescription: >-\r\n  Mine,\r\n  all mine\r\nmodel: opus\r\n---\r\n");
  const plugin = join(root, "plugins/tools");
  write("plugins/tools/.claude-plugin/plugin.json", { skills: "../../shop", commands: ["./one.md", "more"] });
  write("plugins/tools/skills/a/b/SKILL.md", "Grouped");
  write("plugins/tools/one.md", "One");
  write("plugins/tools/more/two.md", "Two");
  const installed = { "tools@market": [{ installPath: plugin }], "off@market": [{ installPath: plugin }] };
  write(".claude/plugins/installed_plugins.json", { plugins: installed });
  write(".claude/settings.json", {
    enabledPlugins: { "tools@market": true, "off@market": false, "gone@market": true },
  });

  const found = await listCommands(join(root, "shop"), join(root, ".claude"));
  expect(found.filter(({ name }) => name === "review")).toMatchObject([{ source: "built-in" }]);
  expect(
    found
      .filter(({ source }) => source !== "built-in")
      .map(({ name, description, source }) => [name, description, source]),
  ).toEqual([
    ["ship", "Ships it", "project skill"],
    ["db:reset", "Empties the database.", "project command"],
    ["mine", "Mine, all mine", "your command"],
    ["tools:b", "Grouped", "plugin skill"],
    ["tools:one", "One", "plugin command"],
    ["tools:two", "Two", "plugin command"],
  ]);
  expect((await listCommands("/nowhere", "/nowhere")).every(({ source }) => source === "built-in")).toBe(true);
});
