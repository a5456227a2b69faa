/*
 * Prepares launches in a temporary folder and reads back the settings written there, then checks
 * the command line and the environment built for the program. Most tests vary a common input, call
 * prepare and compare the parsed settings file or the returned values. They share the variable
 * root, which gets a new folder before each test and loses it afterwards. Two tests also point
 * CLAUDE_CONFIG_DIR at a folder of their own and have to undo that at their end. One goes further
 * and runs the written status command in a real shell against a local server.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import http from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { LaunchInput, PrepareInput } from "../provider";
import { agentEnv, launchArgs, prepare } from "./launch";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "launch-"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/**
 * The working folder is root, so a test that writes root/.claude/settings.local.json changes the
 * project settings prepare finds. What a test passes in replaces a default whole: rules given here
 * are not merged with the three empty lists.
 */
const input = (more: Partial<PrepareInput> = {}): PrepareInput => ({
  dir: join(root, "agents", "a"),
  hookUrl: "http://127.0.0.1:1/hook",
  mcpUrl: "http://127.0.0.1:2/mcp",
  agentToken: "secret",
  platform: "linux",
  rules: { allow: [], ask: [], deny: [] },
  folders: [],
  cwd: root,
  ...more,
});

describe("launch files", () => {
  test("are for the person alone, and name the token nowhere on a command line", async () => {
    const files = await prepare(input());
    const settings = JSON.parse(readFileSync(files.settingsFile!, "utf8"));
    for (const file of [files.settingsFile!, files.mcpFile!, join(root, "agents/a/status-curl.cfg")]) {
      // The mask drops the file type bits from the mode; 0o600 leaves reading and writing to the
      // owner and nothing to others.
      expect(statSync(file).mode & 0o777).toBe(0o600);
    }
    // Other users of a computer can often see the command lines of running processes, so the token
    // has to reach the status command by another way.
    expect(settings.statusLine.command).not.toContain("secret");
    // Hook timeouts are in seconds. The server holds a permission request open until somebody
    // decides, so this one must outlast a week, 604,800 seconds, while a Stop report gets 5.
    expect(settings.hooks.PermissionRequest[0].hooks[0].timeout).toBeGreaterThan(7 * 24 * 3_600);
    expect(settings.hooks.Stop[0].hooks[0]).toMatchObject({
      type: "http",
      timeout: 5,
      headers: { Authorization: "Bearer secret" },
    });
    expect(settings.permissions).toBeUndefined();
    // The address comes from hookUrl: host and port stay and the path becomes /v1/logs, one of
    // those the hook server accepts.
    expect(files.env.OTEL_EXPORTER_OTLP_LOGS_ENDPOINT).toBe("http://127.0.0.1:1/v1/logs");
  });

  test("its reports get through whatever the person's settings say, beside those that go elsewhere", async () => {
    // Each call overwrites the project's local settings and prepares anew, then returns the two
    // values that decide whether telemetry and hooks get through.
    const given = async (own: object) => {
      mkdirSync(join(root, ".claude"), { recursive: true });
      writeFileSync(join(root, ".claude/settings.local.json"), JSON.stringify(own));
      const said = JSON.parse(readFileSync((await prepare(input())).settingsFile!, "utf8"));
      return [said.env.CLAUDE_CODE_ENABLE_TELEMETRY, said.allowedHttpHookUrls];
    };
    expect(await given({})).toEqual(["1", undefined]);
    // A "0" of the person's is overruled, and a list of allowed addresses, even one without
    // entries, gains the hook address. In the case before there was no list, and none was written.
    expect(await given({ env: { CLAUDE_CODE_ENABLE_TELEMETRY: "0" }, allowedHttpHookUrls: [] })).toEqual([
      "1",
      ["http://127.0.0.1:1/hook"],
    ]);
    // Telemetry the person turned on is left alone. These settings stay on disk, and the next
    // prepare reads them again, which is why its env has to come out empty.
    expect(await given({ env: { CLAUDE_CODE_ENABLE_TELEMETRY: "1" } })).toEqual([undefined, undefined]);
    // An address in the environment would take the logs from where they are to go.
    expect((await prepare(input())).env).toEqual({});
  });

  test("what an organisation settles is seen to as well", async () => {
    // The folder goes to prepare as its second argument, so the test needs no access to the place
    // where a computer keeps its managed settings.
    const managed = join(root, "managed");
    mkdirSync(join(managed, "managed-settings.d"), { recursive: true });
    writeFileSync(
      join(managed, "managed-settings.json"),
      JSON.stringify({ allowedHttpHookUrls: ["https://a.example"] }),
    );
    // Here "true" counts as turned on, just like "1" in the test before. It stands in a file of
    // the managed-settings.d folder, so that folder must be read beside the main file.
    const env = { CLAUDE_CODE_ENABLE_TELEMETRY: "true" };
    writeFileSync(join(managed, "managed-settings.d", "logs.json"), JSON.stringify({ env, hooks: { Stop: [] } }));
    const files = await prepare(input(), managed);
    expect(files.env).toEqual({});
    expect(JSON.parse(readFileSync(files.settingsFile!, "utf8"))).toMatchObject({
      allowedHttpHookUrls: ["http://127.0.0.1:1/hook"],
    });
  });

  // The repository was opened at one path and the agent works in a copy at another. Rules about
  // files therefore have to be rewritten to the copy's path, or they would match nothing the agent
  // touches.
  test("a package's rules hold above it, for its own files", async () => {
    const [here, opened] = [join(root, "tree", "pkg"), join(root, "repo", "pkg")];
    const write = (folder: string, name: string, permissions: object) => {
      mkdirSync(join(folder, ".claude"), { recursive: true });
      writeFileSync(join(folder, ".claude", name), JSON.stringify({ permissions }));
    };
    // The "allow" here must not be carried over: the expected list stays empty, as the package may
    // narrow what an agent does but not widen it.
    write(opened, "settings.json", { allow: ["Bash"], deny: ["Bash(rm *)", "Read(.env)", "Edit(/dist/**)"] });
    write(opened, "settings.local.json", { ask: ["Read(./docs/a.md)", "Read(//etc/**)", "Read(~/x)", 7] });
    write(here, "settings.json", { deny: ["Bash(rm *)", "Edit(locks/**)", "Grep(*)"] });
    const rules = { allow: [], ask: ["Bash(git *)"], deny: [] };
    const { settingsFile } = await prepare(input({ rules, places: [{ here, opened }] }));
    expect(JSON.parse(readFileSync(settingsFile!, "utf8")).permissions).toEqual({
      allow: [],
      ask: ["Bash(git *)", `Read(/${here}/docs/a.md)`, "Read(//etc/**)", "Read(~/x)"],
      deny: ["Bash(rm *)", `Edit(/${here}/**/locks/**)`, "Grep(*)", `Read(/${here}/**/.env)`, `Edit(/${here}/dist/**)`],
    });
  });

  test("what the person forbids on the program's own login holds on another one, and their hooks run there", async () => {
    const guard = { type: "command", command: "./guard.sh", args: ["-q"], timeout: 5 };
    const asked = { type: "http", url: "https://guard.example/", headers: { Key: "$KEY" }, allowedEnvVars: ["KEY"] };
    // Good entries are mixed with broken ones. Of the hooks, the unknown type, the command without
    // a text and the address "nowhere" must vanish; the copy of guard must lose its bad timeout,
    // async and args but still run. Of the deny rules, 7 and the lower-case "bash(rm *)" go.
    const own = {
      permissions: { allow: ["Bash"], ask: ["WebFetch"], deny: ["Bash(rm *)", 7, "bash(rm *)"] },
      hooks: {
        PreToolUse: [
          { matcher: "Bash", hooks: [guard, { type: "typo" }, { ...guard, timeout: 0, async: "no", args: [1] }] },
          ...["typo", { hooks: [{ type: "command" }, { type: "http", url: "nowhere" }] }, { hooks: [asked] }],
        ],
        Stop: [{ hooks: [guard] }],
      },
    };
    writeFileSync(join(root, "settings.json"), JSON.stringify(own));
    // This makes root the program's own login. A stub stays until it is undone, and later tests
    // would otherwise look for settings here.
    vi.stubEnv("CLAUDE_CONFIG_DIR", root);
    const given = async (more: Partial<PrepareInput>) => {
      const { permissions, hooks } = JSON.parse(readFileSync((await prepare(input(more))).settingsFile!, "utf8"));
      // The first group of each hook is the app's own; what follows it was carried over from the
      // person.
      return [permissions, hooks.PreToolUse.slice(1), hooks.Stop.slice(1)];
    };
    // On the program's own login nothing is copied. With another configDir the ask and deny rules
    // and the hooks come along, but the allowed "Bash" does not.
    expect(await given({})).toEqual([undefined, [], []]);
    expect(await given({ configDir: join(root, "work") })).toEqual([
      { allow: [], ask: ["WebFetch"], deny: ["Bash(rm *)"] },
      [{ matcher: "Bash", hooks: [guard, { type: "command", command: "./guard.sh" }] }, { hooks: [asked] }],
      [{ hooks: [guard] }],
    ]);
    vi.unstubAllEnvs();
  });

  test("the person's own ways hold on another login, where nothing nearer says otherwise", async () => {
    const [own, work] = [join(root, "own"), join(root, "work")];
    const write = (folder: string, settings: object) => {
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, "settings.json"), JSON.stringify(settings));
    };
    const sandbox = { enabled: true, network: { allowedDomains: ["a.example"] } };
    // Values of the wrong kind or range, none of which may reach the other login; outputStyle
    // below is another.
    const bad = { theme: ["dark"], cleanupPeriodDays: 0, attribution: { commit: 1 } };
    const ways = { ...bad, language: "german", outputStyle: 7, includeCoAuthoredBy: false, sandbox };
    // The key and the model must stay behind, too, while the default mode is carried over with the
    // permissions.
    write(own, { ...ways, env: { ANTHROPIC_API_KEY: "k" }, model: "opus", permissions: { defaultMode: "plan" } });
    vi.stubEnv("CLAUDE_CONFIG_DIR", own);
    const given = async (more: Partial<PrepareInput>) => {
      const read = JSON.parse(readFileSync((await prepare(input(more))).settingsFile!, "utf8"));
      // Takes out what has its own check or is of no interest here, so that others holds just the
      // ways carried over, and a setting too many makes the comparison fail.
      const {
        permissions,
        sandbox,
        hooks: _,
        axScreenReader: _a,
        disableAgentView: _d,
        statusLine: _s,
        env,
        ...others
      } = read;
      return [others, env.ANTHROPIC_API_KEY, permissions, sandbox];
    };
    // In a sandbox the program's hooks, and git's, would ask about the way to the app.
    const office = ["127.0.0.1:1", "127.0.0.1:2"];
    // Both entries are the host and port of hookUrl and mcpUrl in the common input. They come
    // after the person's own domains, and also where the person has no sandbox settings.
    const reached = (...others: string[]) => ({ network: { allowedDomains: [...others, ...office] } });
    expect(await given({})).toEqual([{}, undefined, undefined, reached()]);
    const permissions = { allow: [], ask: [], deny: [], defaultMode: "plan" };
    const held = { enabled: true, ...reached("a.example") };
    expect(await given({ configDir: work })).toEqual([
      { language: "german", includeCoAuthoredBy: false },
      undefined,
      permissions,
      held,
    ]);
    write(own, { ...ways, allowedHttpHookUrls: ["https://a.example/*"] });
    expect((await given({ configDir: work }))[0].allowedHttpHookUrls).toEqual(["https://a.example/*", input().hookUrl]);
    write(own, ways);
    // The other login now has a language and a default mode of its own, so neither is carried
    // over. It says nothing of the sandbox or of includeCoAuthoredBy, and those still come from
    // the person's usual login.
    write(work, { language: "french", permissions: { defaultMode: "auto" } });
    expect(await given({ configDir: work })).toEqual([{ includeCoAuthoredBy: false }, undefined, undefined, held]);
    vi.unstubAllEnvs();
  });

  test("rules are written whole; without an address there is nothing to connect to", async () => {
    const files = await prepare(input({ hookUrl: "", mcpUrl: "", rules: { allow: [], ask: ["Bash"], deny: [] } }));
    expect(JSON.parse(readFileSync(files.settingsFile!, "utf8")).permissions).toEqual({
      allow: [],
      ask: ["Bash"],
      deny: [],
    });
    // toEqual passes over keys whose value is undefined, so mcpFile may be missing or undefined,
    // but must not name a file.
    expect(files).toEqual({ settingsFile: files.settingsFile, env: {}, opening: "" });
  });

  test("an agent in a worktree is told what the person wrote for the project's agents and didn't commit", async () => {
    const [here, opened] = [join(root, "tree"), join(root, "repo")];
    const write = (folder: string, name: string, text: string) => {
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, name), text);
    };
    // Both folders have a CLAUDE.md and the texts differ, yet the opening must not mention it: the
    // worktree has its own. CLAUDE.local.md exists in the opened folder alone.
    write(here, "CLAUDE.md", "Committed.");
    write(opened, "CLAUDE.md", "Committed, and changed since.");
    write(opened, "CLAUDE.local.md", "Ask me on Fridays.\n");
    const opening = async () => (await prepare(input({ places: [{ here, opened }] }))).opening;
    expect(await opening()).toBe("The person's CLAUDE.local.md says:\n\nAsk me on Fridays.");
    // With one argument that is too long no program starts.
    for (const name of ["CLAUDE.local.md", ".claude/CLAUDE.md"])
      write(dirname(join(opened, name)), basename(name), "語".repeat(40_000));
    // The limit counts bytes, not characters. Each of the two files has 40,000 characters of three
    // bytes in UTF-8, 240,000 bytes together, so the text has to be cut; a check of the string's
    // length could let far too much through.
    expect(Buffer.byteLength(await opening())).toBeLessThan(70_000);
  });

  // Brackets in a folder's name are escaped, since they would otherwise be read as part of the
  // rule. A Windows drive turns into a lower-case first folder, C: into /c. The platform is passed
  // in, so both cases run on any computer.
  test.each([
    ["linux", "/home/ann/My App (1)/seen", "Read(//home/ann/My App \\(1\\)/seen/**)"],
    ["win32", "C:\\Users\\Ann\\seen", "Read(//c/Users/Ann/seen/**)"],
  ])("on %s a folder may be read by a rule, without a question", async (platform, folder, rule) => {
    const { settingsFile } = await prepare(input({ platform, folders: [folder] }));
    expect(JSON.parse(readFileSync(settingsFile!, "utf8")).permissions.allow).toEqual([rule]);
  });

  test("the status command works from a folder of any name, and past a proxy", async () => {
    const got: unknown[] = [];
    const server = http.createServer((req, res) => {
      got.push([req.url, req.headers.authorization]);
      res.end("hello");
    });
    await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
    // If the shell expanded this name, it would run touch in root, its working folder, and leave
    // the file that the last check looks for.
    const dir = join(root, 'My "App" $(touch hacked) `x` \\ end');
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/hook`;
    const files = await prepare(input({ dir, hookUrl: url }));
    const { command } = JSON.parse(readFileSync(files.settingsFile!, "utf8")).statusLine;
    // A request sent by way of this proxy would not show up in got, so the command has to go
    // around it.
    const env = { ...process.env, http_proxy: "http://127.0.0.1:9" };
    const child = spawn("sh", ["-c", command], { cwd: root, env });
    child.stdin.end("{}");
    let printed = "";
    for await (const chunk of child.stdout) printed += chunk;
    server.close();
    // The server's answer must be printed unchanged, as it becomes the status line. Exactly one
    // request may arrive, at /status although hookUrl ends in /hook, and with the token in its
    // header.
    expect([printed, got]).toEqual(["hello", [["/status", "Bearer secret"]]]);
    expect(existsSync(join(root, "hacked"))).toBe(false);
  });
});

describe("arguments", () => {
  // Joins the arguments with spaces for easy comparison, so the borders between them can't be seen
  // here. House rules of a single space count as none: the plain calls below expect no
  // --append-system-prompt.
  const args = (more: object = {}, agent: object = {}) =>
    launchArgs({
      agent: { id: "a", name: "Ann", sessionId: "s1", started: false, ...agent },
      files: { settingsFile: "set", env: {} },
      options: {},
      houseRules: " ",
      pluginDirs: [],
      allowTools: [],
      ...more,
    } as unknown as LaunchInput).join(" ");

  // A clone resumes the conversation it came from just once, and forks it. After it has started it
  // resumes its own, s1, even though forkOf is still set; forking again would lose what was said
  // since.
  test("a new, a cloned and a known conversation", () => {
    const end = " --settings set --disallowedTools EnterWorktree";
    expect(args()).toBe(`--session-id s1 --name Ann${end}`);
    expect(args({}, { forkOf: "s0" })).toBe(`--resume s0 --fork-session --name Ann${end}`);
    expect(args({}, { forkOf: "s0", started: true })).toBe(`--resume s1${end}`);
  });
  test("the permission mode of the agent goes before the app's, also when it is the program's default", () => {
    expect(args({ permissionMode: "plan" })).toContain("--permission-mode plan");
    // The agent's options name a mode here, so the app's "plan" must give way, and the flag is
    // left out altogether.
    expect(args({ permissionMode: "plan", options: { permissionMode: "" } })).not.toContain("--permission-mode");
  });
  // The instructions are trimmed and follow the house rules after a blank line, in one argument.
  test("everything else, in its order", () => {
    const options = { remote: true, model: "opus", effort: "high", instructions: " be kind ", chrome: true };
    const lists = { pluginDirs: ["/y"], allowTools: ["Bash(ls:*)", "Read"], houseRules: "rules" };
    expect(args({ options, ...lists })).toBe(
      "--session-id s1 --name Ann --settings set --remote-control Ann --model opus --effort high " +
        "--append-system-prompt rules\n\nbe kind --chrome --plugin-dir /y --allowedTools Bash(ls:*) Read " +
        "--disallowedTools EnterWorktree",
    );
  });
});

// The prefix CLAUDE_CODE_ alone doesn't decide: the Bedrock settings, the login token and the
// subagent model have it and must stay, while the entry point, telemetry and editor port have it
// and must go.
test("an app started from a session of the program, or an editor's terminal, doesn't pass their marks on", () => {
  const kept = {
    PATH: "/bin",
    CLAUDE_CONFIG_DIR: "/c",
    CLAUDE_CODE_USE_BEDROCK: "1",
    CLAUDE_CODE_SKIP_BEDROCK_AUTH: "1",
  };
  const marks = {
    CLAUDECODE: "1",
    CLAUDE_CODE_ENTRYPOINT: "cli",
    CLAUDE_CODE_ENABLE_TELEMETRY: "1",
    CLAUDE_PREVIEW_X: "1",
  };
  expect(agentEnv({ ...kept, ...marks })).toEqual(kept);
  const own = { ...kept, CLAUDE_CODE_OAUTH_TOKEN: "secret", CLAUDE_CODE_SUBAGENT_MODEL: "haiku" };
  expect(agentEnv(own)).toEqual(own);
  expect(agentEnv({ ...own, CLAUDE_CODE_SSE_PORT: "45555", ENABLE_IDE_INTEGRATION: "true" })).toEqual(own);
});
