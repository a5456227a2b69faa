// The agents' domain and the real program as people have it: with their own settings, and with what goes wrong.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { newRepo } from "../../src/main/git/fixture";
import { menuKey } from "../../src/shared/prompts";
import { undeliveredIn } from "../../src/shared/said";
import { type Model, startModel } from "../support/model";
import { type Office, openOffice } from "../support/office";
import { claudeHome, installClaude } from "./program";

let office: Office;
let model: Model;
let root: string;
let id: string;

afterEach(async ({ task }) => {
  if (task.result?.state === "fail") console.log(await office.screen(id));
  await office.close();
  await model.close();
  rmSync(root, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
});

interface Person {
  settings?: object;
  env?: Record<string, string>;
  /** Files in the config folder of the program, and in the project. */
  config?: Record<string, string>;
  project?: Record<string, string>;
  /** The project is that folder inside a repository, which all of this belongs to. */
  part?: string;
}

/** Hires an agent whose program has that person's settings. */
async function hire(person: Person = {}) {
  await open(person);
  await office.ready(id);
}

async function open({ settings = {}, env: more, config = {}, project = {}, part }: Person) {
  const program = await installClaude();
  model = await startModel();
  root = mkdtempSync(join(tmpdir(), "qm-settings-"));
  let env: Record<string, string> = {};
  const configDir = join(root, ".claude");
  office = await openOffice({}, (deps) => {
    deps.binFor = () => program;
    deps.environment = async () => ({ ...env, ...more, CLAUDE_CODE_MAX_RETRIES: "0" });
    const assign = (agent: object) => Object.assign(agent, { account: "own", configDir });
    deps.accounts = { ...deps.accounts, assign, envFor: () => ({}) };
  });
  env = claudeHome(root, model.url, [office.project], settings);
  for (const [name, text] of Object.entries(config)) writeFileSync(join(configDir, name), text);
  for (const [name, text] of Object.entries(project)) {
    mkdirSync(dirname(join(office.project, name)), { recursive: true });
    writeFileSync(join(office.project, name), text);
  }
  if (part !== undefined) newRepo(office.project).commit("Begin");
  const folder = join(office.project, part ?? "");
  ({ id } = await office.ask("add-agent", folder, { permissionMode: "acceptEdits" }));
}

const send = (text: string) => office.ask("chat:send", id, text);
const prompts = () => model.requests.flatMap(({ prompt, answers }) => (answers ? [] : prompt));
const hears = (text: string) => office.until(() => prompts().at(-1)?.includes(text));
const activity = () => office.agents.turnOf(id)?.activity;
const atRest = () => office.until(() => activity() !== "thinking");
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));
/** On a busy machine what its program runs as it starts still counts as a command that it left running. */
const sleep = () => {
  const asked = () => office.ask("agent:sleep", id).then(() => true);
  return office.until(() => asked().catch(() => false));
};
/** Keys of the person in the agent's terminal. */
async function press(...keys: string[]) {
  for (const key of keys) {
    await office.ask("pty-write", id, key);
    await pause(400);
  }
}
async function say(text: string) {
  await send(text);
  await hears(text);
  await atRest();
}

test.each([
  ["with colours", {}],
  ["without colours", { NO_COLOR: "1" }],
])("whatever the empty box suggests, the next message is said: %s", async (_how, env) => {
  await hire({ env });
  for (const text of ["say one", "say two", "fail 529 Overloaded", "say three", "fail 401 No such key"])
    await say(text);
  // A draft in the terminal waits for its writer, a hint doesn't.
  await press("x", "\x7f");
  office.agents.mailbox.fromOffice(id, "say mail");
  await hears("say mail");
});

test("vim's modes and less motion: a long turn goes on, is stopped, and a command keeps its words", async () => {
  await hire({ settings: { editorMode: "vim", prefersReducedMotion: true } });
  await send("!echo from the shell");
  await say("say one");
  await send("wait 60000");
  await hears("wait 60000");
  await pause(5_000);
  expect(activity()).toBe("thinking");
  await office.ask("chat:interrupt", id, "wait 60000");
  await atRest();
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "wait 60000", "stop"]);
  await office.agents.commandTaker(id)!.type({ id: "window" }, "/compact keep only the plan");
  await office.until(() => model.requests.some(({ body }) => body.includes("keep only the plan")));
  expect(prompts().filter((text) => text.startsWith("ct "))).toEqual([]);
});

test("a message that a hook of the person's refuses comes back to them, and the next is said alone", async () => {
  const guard = "grep -q secret && { echo 'Not that' >&2; exit 2; } || true";
  const hooks = { UserPromptSubmit: [{ hooks: [{ type: "command", command: guard }] }] };
  await hire({ settings: { hooks } });
  const refused = (text: string) =>
    office.until(() => office.of("composer-prefill").at(-1)?.join() === `${id},${text},refused`);
  await send("say the secret");
  await refused("say the secret");
  await say("say one");
  await send("wait 3000");
  await hears("wait 3000");
  await send("say a secret from the queue");
  await refused("say a secret from the queue");
  await atRest();
  await say("say two");
  expect(prompts()).toEqual(["say one", "wait 3000", "say two"]);
});

test.each([
  ["alone", []],
  ["with another behind it", ["say two"]],
])("a message that is just being said when its agent moves to another account is heard there: %s", async (_, more) => {
  const slow = { hooks: [{ type: "command", command: "sleep 1" }] };
  await hire({ settings: { hooks: { UserPromptSubmit: [slow] } } });
  const sent = ["say one", ...more].map(send);
  await sent[0];
  const moved = office.ask("accounts:switch-all", "second", true, [id]);
  await Promise.all(sent);
  expect(await moved).toMatchObject([{ state: "continued" }]);
  for (const text of ["say one", ...more]) await office.until(() => prompts().some((prompt) => prompt.includes(text)));
  await atRest();
  expect(prompts().filter((text) => text.includes("say one"))).toHaveLength(1);
});

test("what is said while the person's hooks for a new session still run is heard once", async () => {
  const slow = { matcher: "startup", hooks: [{ type: "command", command: "sleep 5" }] };
  await hire({ settings: { hooks: { SessionStart: [slow] } } });
  for (const text of ["say one", "say two"]) await send(text);
  await hears("say two");
  await atRest();
  expect(
    prompts()
      .join("\n")
      .match(/say \w+/g),
  ).toEqual(["say one", "say two"]);
});

test("a message that a slow hook of the person's still holds is taken back with the others", async () => {
  const slow = { hooks: [{ type: "command", command: "sleep 1" }] };
  await hire({ settings: { hooks: { UserPromptSubmit: [slow] } } });
  await send("wait 6000");
  await hears("wait 6000");
  await send("say two");
  await send("say three");
  expect(await office.ask("chat:unqueue", id)).toEqual(["say two", "say three"]);
});

test("a shell command that is stopped comes back to the person, and the chat goes on", async () => {
  await hire();
  await send("!sleep 30");
  await office.until(async () => (await office.screen(id)).includes("esc to interrupt"));
  await office.ask("chat:interrupt", id, "!sleep 30");
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "stop"]);
  await say("say next");
});

test.each([
  ["a shell command", "!sleep 1", "<bash-input>sleep 1", () => {}],
  ["a message that is stopped", "wait 9000", "wait 9000", () => office.ask("chat:interrupt", id, "wait 9000")],
  ["a message before a new start", "say two", "say two", () => office.ask("agent:restart", id)],
])("%s whose program breaks down right behind it is in the conversation or comes back", async (_, text, its, then) => {
  await hire();
  await say("say one");
  await send(text);
  await then();
  const pid = office.agents.pidOf(id)!;
  process.kill(pid, "SIGKILL");
  await office.until(() => office.agents.pidOf(id) !== pid);
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say next");
  const back = office.of("composer-prefill").filter(([, words]) => words === text);
  const heard = model.requests.at(-1)!.body.split(its).slice(1);
  expect([...back, ...heard]).toHaveLength(1);
});

test("a shell command that waited comes back to the person when its program breaks down twice", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  await send("!sleep 30");
  for (const isSaid of [() => true, () => !undeliveredIn(office.agents.byId(id)!.said).length]) {
    await office.until(isSaid);
    process.kill(office.agents.pidOf(id)!, "SIGKILL");
    await office.until(() => !office.agents.pidOf(id));
    await office.ask("wake-agent", id);
    await office.ready(id);
  }
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "refused"]);
});

test("a shell command that a stop let run comes back to the person when its program breaks down", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  await send("!sleep 30");
  await office.ask("chat:interrupt", id);
  await office.until(async () => (await office.screen(id)).includes("! sleep 30"));
  await pause(1_000);
  process.kill(office.agents.pidOf(id)!, "SIGKILL");
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "stop"]);
});

test.each([0, 100, 300])("of messages whose program breaks down %i ms behind them none is lost", async (ms) => {
  await hire();
  const texts = ["say first of these", "say second of these", "say third of these"];
  const refused: string[] = [];
  for (const text of texts) void send(text).catch(() => refused.push(text));
  await hears(texts[0]!);
  await pause(ms);
  process.kill(office.agents.pidOf(id)!, "SIGKILL");
  await office.until(() => !office.agents.pidOf(id));
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say next");
  const { messages } = JSON.parse(model.requests.at(-1)!.body) as { messages: { role: string }[] };
  const heard = JSON.stringify(messages.filter(({ role }) => role !== "assistant"));
  // What came while no program ran is the person's again.
  expect(texts.map((text) => heard.split(text).length - 1)).toEqual(
    texts.map((text) => (refused.includes(text) ? 0 : 1)),
  );
});

const noKeys = { "shift+tab": null, escape: null };
const otherKeys = { "ctrl+s": "chat:submit", "ctrl+q": "chat:cycleMode", "ctrl+y": "chat:cancel" };
const ownKeys = { context: "Chat", bindings: { enter: "chat:newline", ...noKeys, ...otherKeys } };
test.each<[string, Person]>([
  [
    "Enter breaks the line, and other keys change the mode and stop the program",
    { config: { "keybindings.json": JSON.stringify({ bindings: [ownKeys] }) } },
  ],
  ["screen readers are served", { settings: { axScreenReader: true, env: { CLAUDE_AX_SCREEN_READER: "1" } } }],
  ["the whole screen is used", { settings: { tui: "fullscreen" } }],
  ["there are 16 colours", { settings: { theme: "light-ansi" } }],
  ["the program asks how it does", { env: { CLAUDE_FORCE_DISPLAY_SURVEY: "1" } }],
  ["hooks are switched off", { settings: { disableAllHooks: true } }],
])("messages are said and stopped where %s", async (_what, person) => {
  await hire(person);
  await office.ask("chat:set-mode", id, "default");
  await say("say one");
  await say("say two\nsay three");
  await say("1");
  // Only its hooks tell that.
  await office.until(() => activity() === "idle");
  await send("wait 60000");
  await hears("wait 60000");
  await office.ask("chat:interrupt", id, "wait 60000");
  await office.until(() => office.of("composer-prefill").at(-1)?.[1] === "wait 60000", 3_000);
});

test("a question is stopped also where the key that stops a turn means nothing to it", async () => {
  await hire({ config: { "keybindings.json": JSON.stringify({ bindings: [ownKeys] }) } });
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await office.until(() => office.of("question-menu").at(-1)?.[1] === true);
  await office.ask("chat:interrupt", id);
  await office.until(() => office.of("question-menu").at(-1)?.[1] === false);
});

test("one stop leaves the next turn alone, also where long messages take all of the screen", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  const texts = ["one", "two", "three"].map((word) => `wait 4000\nsay ${`${word} and `.repeat(250)}`);
  for (const text of texts) await send(text);
  await office.ask("chat:interrupt", id);
  await hears("three");
  // The app presses Esc again where the first one seems to have done nothing.
  await pause(2_000);
  await atRest();
  expect(office.of("composer-prefill")).toEqual([]);
  expect(model.requests.at(-1)!.body.split("interrupted by user")).toHaveLength(2);
});

test("a stop gives back what it stopped, not what an earlier one left in the conversation", async () => {
  await hire();
  await send("wait 60000");
  await hears("wait 60000");
  const next = "wait 50000\nsay what is long enough for a box";
  await send(next);
  await office.ask("chat:interrupt", id);
  await hears("wait 50000");
  await pause(2_000);
  await office.ask("chat:interrupt", id, next);
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, next, "stop"]);
});

test("what was taken back by a stop or a rewind isn't heard again after a new start", async () => {
  // It stands behind the message in the conversation.
  const tells = { hooks: [{ type: "command", command: "echo On main" }] };
  await hire({ settings: { hooks: { UserPromptSubmit: [tells] } } });
  const isBack = (text: string) => office.until(() => office.of("composer-prefill").at(-1)?.[1] === text);
  const startAgain = async () => {
    const pid = office.agents.pidOf(id);
    await office.ask("agent:restart", id);
    await office.until(() => office.agents.pidOf(id) && office.agents.pidOf(id) !== pid);
    await office.ready(id);
  };
  await send("wait 50000");
  await hears("wait 50000");
  await office.ask("chat:interrupt", id, "wait 50000");
  await isBack("wait 50000");
  await startAgain();
  await say("say one");
  await send("wait 60000");
  await hears("wait 60000");
  await office.ask("chat:interrupt", id, "wait 60000");
  await isBack("wait 60000");
  await startAgain();
  await say("say two");
  await say("say three");
  expect(model.requests.at(-1)!.body).not.toMatch(/wait [56]0000/);
  await office.until(() => activity() === "idle");
  await office.ask("rewind-to", id, "say two");
  const menu = await office.until(() => office.of("terminal-menu").at(-1)?.[1]);
  await office.ask("menu:answer", id, 0, menuKey(menu));
  await isBack("say two");
  await startAgain();
  await say("say four");
  const said = JSON.parse(model.requests.at(-1)!.body).messages.map(({ content }: { content: unknown }) =>
    JSON.stringify(content),
  );
  expect(said.join().match(/say \w+/g)).toEqual(["say one", "say four"]);
});

test("a rewind that is stopped at its confirmation leaves nothing open", async () => {
  await hire();
  await say("say one");
  await office.ask("rewind-to", id, "say one");
  await office.until(() => office.of("terminal-menu").at(-1)?.[1]?.title === "Rewind");
  await office.ask("chat:interrupt", id);
  await office.until(async () => (await office.screen(id)).includes("accept edits on"));
  await say("say next");
});

test("a long shell command runs, and what is said behind one that stands in the terminal is said", async () => {
  await hire();
  await send(`!${["a", "b", "c", "d", "e"].map((name) => `touch ${name}.txt`).join("\n")}`);
  await office.until(() => existsSync(join(office.project, "e.txt")));
  await press("!", "touch never.txt");
  await say("say next");
  await press("!");
  await say("say more");
});

test.each([
  ["was killed before it wrote down a message", '{"type":"queue-operation","operation":"enqueue"}\n'],
  ["could write down nothing on a full disk", ""],
])("an agent whose program %s starts all the same", async (_why, written) => {
  await hire();
  await sleep();
  await office.until(() => !office.agents.running().includes(id));
  const { cwd, sessionId } = office.agents.byId(id)!;
  const folder = join(root, ".claude", "projects", cwd.replace(/[^a-zA-Z0-9]/g, "-"));
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, `${sessionId}.jsonl`), written);
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say one");
});

test("where hooks are switched off for the person's own, the conversation tells what the agent does and asks", async () => {
  const hooks = { Stop: [{ hooks: [{ type: "command", command: "echo Never >> stopped.txt" }] }] };
  await hire({ settings: { disableAllHooks: true, hooks } });
  const told = (type: string) => office.until(() => office.of("agent-event").some(([event]) => event.type === type));
  await say("say one");
  await office.until(() => office.agents.byId(id)?.hooksOff);
  await office.ask("chat:set-mode", id, "default");
  await send('call Bash {"command":"touch made.txt","description":"Make a file"}');
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  expect(activity()).toBe("permission");
  await office.ask("menu:answer", id, 0, menuKey(menu!));
  await office.until(() => activity() === "idle");
  // What a clone asks first comes before its conversation is known.
  const clone = await office.ask("clone-agent", id);
  await office.ready(clone.id);
  await office.ask("chat:send", clone.id, 'call Bash {"command":"touch cloned.txt","description":"Make a file"}');
  await office.until(() => office.of("terminal-menu").at(-1)?.[0] === clone.id);

  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await told("question");
  await office.until(() => office.of("question-menu").at(-1)?.[1] === true);
  await office.ask("answer-question", id, [{ picks: [1] }]);
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results).toContain("Blue");

  await office.ask("chat:set-mode", id, "plan");
  await send('call Write {"file_path":"PLANFILE","content":"# Two files"}\nthen\ncall ExitPlanMode {}');
  await told("plan");
  expect(office.of("agent-event").findLast(([{ type }]) => type === "plan")).toMatchObject([{ plan: "# Two files" }]);
  await office.until(() => office.of("plan-menu").at(-1)?.[1] === true);
  await office.ask("answer-plan", id, 1);
  await office.until(() => activity() === "idle");

  const { sessionId } = office.agents.byId(id)!;
  await send("/clear");
  await say("say two");
  await office.until(() => office.agents.byId(id)!.sessionId !== sessionId);
  expect(existsSync(join(office.project, "stopped.txt"))).toBe(false);
});

test("a question is answered in the window, too, where its program was told to call no hooks while it ran", async () => {
  await hire();
  await say("say one");
  const file = join(root, ".claude", "settings.json");
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), disableAllHooks: true }));
  // The program looks at its settings now and then.
  await pause(3_000);
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await office.until(() => office.of("agent-event").some(([event]) => event.type === "question"));
  expect(office.agents.byId(id)?.hooksOff).toBe(true);
  await office.ask("answer-question", id, [{ picks: [1] }]);
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results).toContain("Blue");
});

const servers = { mcpServers: { one: { command: "cat" }, two: { command: "cat" } } };
test.each<[string, Person, string]>([
  ["servers of the project", { project: { ".mcp.json": JSON.stringify(servers) } }, "Enable selected"],
  ["settings that nobody can read", { config: { "settings.json": "{" } }, "Continue without these settings"],
  ["another way to draw", { env: { CLAUDE_CODE_FORCE_FULLSCREEN_UPSELL: "1" } }, "Not now"],
])("what the program asks at its start is answered in the window: %s", async (_what, person, answer) => {
  await open(person);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  await office.ask("menu:answer", id, menu!.options.indexOf(answer), menuKey(menu!));
  await say("say one");
});

test("a package's own rules and a list of addresses that hooks may call hold for an agent in a worktree", async () => {
  const permissions = { deny: ["Bash(touch *)", "Edit(keys.txt)", "Read(./secrets/**)"] };
  await hire({
    part: "shop",
    project: {
      "shop/.claude/settings.json": JSON.stringify({ permissions }),
      "shop/deep/keys.txt": "secret",
      "shop/secrets/door.txt": "4711",
      ".gitignore": "*.local.json\n/.claude/",
      // Not committed, and so not in the worktree.
      ".claude/settings.json": JSON.stringify({ permissions: { deny: ["Bash(mkdir *)"] } }),
      // The program reads it for all worktrees.
      ".claude/settings.local.json": JSON.stringify({ allowedHttpHookUrls: ["https://hooks.example/*"] }),
    },
  });
  const { cwd } = office.agents.byId(id)!;
  const [made, keys] = [join(cwd, "made.txt"), join(cwd, "shop/deep/keys.txt")];
  const calls = [
    ["Bash", { command: "touch made.txt", description: "Make" }],
    ["Bash", { command: "mkdir made", description: "Make" }],
    ["Write", { file_path: keys, content: "x" }],
    ["Read", { file_path: join(cwd, "shop/secrets/door.txt") }],
  ];
  await say(calls.map(([name, input]) => `call ${name} ${JSON.stringify(input)}`).join("\n"));
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results.match(/denied/g)).toHaveLength(4);
  expect([existsSync(made), readFileSync(keys, "utf8")]).toEqual([false, "secret"]);
  expect(office.agents.byId(id)!.hooksOff).toBeUndefined();
});

test("what the person forbids on their own login holds on another one, whatever else stands there", async () => {
  const own = mkdtempSync(join(tmpdir(), "qm-own-"));
  const guard = { type: "command", command: "/bin/sh", args: ["-c", "grep -q secret && exit 2 || true"] };
  const known = ["Bash(touch *)", "WebFetch(domain:a.example)", "mcp__a__b(x:y)", "Read(~/.ssh/**)", "*(x)"];
  const bad = ["", "bash(rm)", "Bash(rm", "Bash()", "Bash(:*)", "Bash(rm\\)", "Read(src/:*)", "mcp__a(*)"];
  const others = ["WebFetch(a.example)", "WebFetch(domain:ftp://a.example)", "WebSearch(a*)", "mcp__a__b(*)"];
  const deny = [...known, ...bad, ...others];
  const hooks = { PreToolUse: [{ matcher: "Bash", hooks: [guard, { ...guard, timeout: 0 }, { type: "typo" }] }] };
  writeFileSync(join(own, "settings.json"), JSON.stringify({ permissions: { deny }, hooks }));
  vi.stubEnv("CLAUDE_CONFIG_DIR", own);
  try {
    await hire();
    const calls = ["touch made.txt", "echo secret"].map((command) => ({ command, description: "Try" }));
    await say(calls.map((input) => `call Bash ${JSON.stringify(input)}`).join("\n"));
    await office.until(() => activity() === "idle");
    expect(model.requests.at(-1)!.results.match(/denied|hook error/g)).toHaveLength(2);
  } finally {
    vi.unstubAllEnvs();
    rmSync(own, { recursive: true });
  }
});

test("a question that the program gives up by itself leaves no card behind", async () => {
  await hire({ env: { CLAUDE_AFK_TIMEOUT_MS: "3000" } });
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await office.until(() => office.of("question-menu").at(-1)?.[1] === true);
  await office.until(() => office.of("question-menu").at(-1)?.[1] === false);
  await atRest();
  await say("say next");
});

test("a stopped message comes back, however low the terminal's view is", async () => {
  await hire();
  await office.ask("pty-resize", id, 100, 4);
  const text = "wait 20000\nsay never";
  await send(text);
  await hears("never");
  await office.ask("chat:interrupt", id, text);
  await office.until(() => office.of("composer-prefill").at(-1)?.[1] === text);
  await atRest();
});

test("auto mode without its checks is left by the key that the program has for that", async () => {
  await hire();
  await office.ask("chat:set-mode", id, "auto");
  await send(`call Bash ${JSON.stringify({ command: "touch made.txt && git add -A", description: "Add it" })}`);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  const leaves = menu!.options.findIndex((option) => option.includes("accept edits mode"));
  await office.ask("menu:answer", id, leaves, menuKey(menu!));
  await office.until(() => office.agents.modeOf(id) === "acceptEdits");
  await say("say next");
});

test("a long command that the terminal alone asks about is asked, read and answered in the window", async () => {
  await hire();
  await office.ask("chat:set-mode", id, "plan");
  const command = Array.from({ length: 40 }, (_, n) => `touch ${n}.txt`).join("\n");
  await send(`call Bash ${JSON.stringify({ command, description: "Make files" })}`);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  expect(menu!.context).toContain(command);
  await office.ask("menu:answer", id, menu!.options.indexOf("Yes"), menuKey(menu!));
  await office.until(() => existsSync(join(office.project, "39.txt")));
});

/** Its program knows usage limits. */
async function hireWithLogin() {
  const login = {
    accessToken: "stand-in",
    refreshToken: "stand-in",
    scopes: ["user:inference"],
    subscriptionType: "max",
  };
  const claudeAiOauth = { ...login, expiresAt: Date.now() + 3_600_000 };
  await hire({
    env: { ANTHROPIC_API_KEY: "", _CLAUDE_CODE_ASSUME_FIRST_PARTY_BASE_URL: "1" },
    config: { ".credentials.json": JSON.stringify({ claudeAiOauth }) },
  });
}

/** A limit cuts its turn off, and the person has it wait. */
async function waitsOut() {
  await send("limit 300000 week");
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  const waits = menu!.options.findIndex((option) => option.includes("continue automatically"));
  await office.ask("menu:answer", id, waits, menuKey(menu!));
  await office.until(() => office.agents.byId(id)?.goesOnLater && activity() === "blocked");
}

test("a turn that a usage limit cut off goes on later, also when the program ends before that", async () => {
  await hireWithLogin();
  await waitsOut();
  expect(office.agents.awake()[0]?.idle).toBe(false);
  await sleep();
  await office.until(() => undeliveredIn(office.agents.byId(id)?.said)[0]?.text === "continue");
  await office.ask("wake-agent", id);
  await hears("continue");
  // The limit still holds: what they chose is for the whole turn.
  const asked = office.of("terminal-menu").length;
  await office.until(() => office.agents.byId(id)?.goesOnLater && activity() === "blocked");
  expect(office.of("terminal-menu")).toHaveLength(asked);
});

test("who chose to wait out a limit is asked again about what they say next", async () => {
  await hireWithLogin();
  await waitsOut();
  await sleep();
  await office.until(() => undeliveredIn(office.agents.byId(id)?.said).length);
  await office.ask("chat:unqueue", id);
  await office.ask("wake-agent", id);
  await office.ready(id);
  const asked = office.of("terminal-menu").length;
  await send("limit 300000 week");
  const menu = await office.until(() => office.of("terminal-menu").slice(asked).at(-1)?.[1]);
  expect(menu!.options).toContainEqual(expect.stringContaining("continue automatically"));
});

test("a subagent that is open in the terminal gets nothing that was meant for the agent", async () => {
  await hire();
  const input = { description: "nap", prompt: "wait 60000", subagent_type: "general-purpose", run_in_background: true };
  await say(`call Agent ${JSON.stringify(input)}`);
  const shows = (what: string) => office.until(async () => (await office.screen(id)).includes(what));
  const open = async () => {
    await shows("◯ general-purpose");
    await press("\x1b[B", "\x1b[B", "\r");
    await shows("◯ main");
  };
  await open();
  await say("say for the agent");
  expect(await office.screen(id)).toContain("● main");
  await send("wait 50000");
  await hears("wait 50000");
  await open();
  await office.ask("chat:interrupt", id);
  await atRest();
  expect(await office.screen(id)).toMatch(/● main\n. ◯ general-purpose/);
});

test("any number of side questions, one right after the other, holds no message up", async () => {
  await hire();
  for (let asked = 0; asked < 12; asked++) await send("/btw what is this");
  await say("say next");
});

test("a side question that stays open keeps nothing from beginning, and its answer stays in the window", async () => {
  await hire();
  await say("say one");
  await send("wait 3000\nsay two");
  await send("say three");
  await send("/btw what is this");
  await hears("say three");
  await atRest();
  expect(office.of("btw").at(-1)?.[1]?.answer).toBeTruthy();
  await send("/btw what is that");
  office.agents.mailbox.fromOffice(id, "say mail");
  await hears("say mail");
});

test.each([
  ["/cost", "Total cost|Estimated cost"],
  ["/config", "Auto-compact"],
  ["/effort", "Faster"],
])("the panel of %s is read and closed in the window", async (command, shows) => {
  await hire();
  await send(command);
  // A slow program may draw it in pieces, and then it is offered again.
  const shown = new RegExp(shows);
  const [, menu] = await office.until(() =>
    office.of("terminal-menu").findLast(([, menu]) => shown.test(menu?.context ?? "")),
  );
  expect(menu).toMatchObject({ options: [], hint: expect.stringContaining("esc to") });
  expect(menu?.terminalOnly ?? menu?.cancellable).toBeUndefined();
  await office.ask("menu:cancel", id, menuKey(menu!));
  await say("say next");
});
