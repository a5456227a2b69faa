// The agents' domain and the real program with people's own settings, keys and hooks, and with the panels that it opens.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { menuKey } from "../../src/shared/prompts";
import {
  activity,
  atRest,
  hears,
  hire,
  id,
  model,
  office,
  open,
  type Person,
  pause,
  press,
  prompts,
  root,
  say,
  send,
} from "./person";

test.each([
  ["with colours", {}],
  ["without colours", { NO_COLOR: "1" }],
])("whatever the empty box suggests, the next message is said: %s", async (_how, env) => {
  await hire({ env });
  // Two of these turns end in an error, 529 and 401, so the box is also tried after failures and
  // not only after answers.
  for (const text of ["say one", "say two", "fail 529 Overloaded", "say three", "fail 401 No such key"])
    await say(text);
  // A draft in the terminal waits for its writer, a hint doesn't.
  await press("x", "\x7f");
  // The x was typed and deleted again (\x7f is the delete character), so nothing of the person's
  // is left in the box. Mail goes in by the mailbox and not by a send that could be awaited, so
  // the test waits until it is heard.
  office.agents.mailbox.fromOffice(id, "say mail");
  await hears("say mail");
});

test("vim's modes and less motion: a long turn goes on, is stopped, and a command keeps its words", async () => {
  await hire({ settings: { editorMode: "vim", prefersReducedMotion: true } });
  await send("!echo from the shell");
  await say("say one");
  await send("wait 60000");
  await hears("wait 60000");
  // The turn lasts 60000, far longer than this pause, so an agent that shows anything but thinking
  // afterwards was wrongly taken to be done.
  await pause(5_000);
  expect(activity()).toBe("thinking");
  await office.ask("chat:interrupt", id, "wait 60000");
  await atRest();
  // Stopping gives the words back to the composer, with "stop" as the reason. A message that a
  // hook refuses comes back by the same event with "refused".
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "wait 60000", "stop"]);
  await office.agents.commandTaker(id)!.type({ id: "window" }, "/compact keep only the plan");
  await office.until(() => model.requests.some(({ body }) => body.includes("keep only the plan")));
  // In vim's normal mode, letters are commands and not text. Had the first keys of "/compact keep
  // only the plan" been swallowed up to "/compa", the rest would have been said as "ct keep only
  // the plan".
  expect(prompts().filter((text) => text.startsWith("ct "))).toEqual([]);
});

test("a message that a hook of the person's refuses comes back to them, and the next is said alone", async () => {
  // A hook that exits with 2 refuses the prompt, and its stderr is the reason. With "secret" in
  // the input, exit ends the shell before || is reached. For "say one", grep returns 1, the braces
  // are skipped and || true makes it 0, so the prompt passes.
  const guard = "grep -q secret && { echo 'Not that' >&2; exit 2; } || true";
  const hooks = { UserPromptSubmit: [{ hooks: [{ type: "command", command: guard }] }] };
  await hire({ settings: { hooks } });
  // Only the latest prefill is compared, with its agent, text and reason joined by commas. The two
  // refused texts differ, so the second wait can't be met by the first event.
  const refused = (text: string) =>
    office.until(() => office.of("composer-prefill").at(-1)?.join() === `${id},${text},refused`);
  await send("say the secret");
  await refused("say the secret");
  await say("say one");
  await send("wait 3000");
  await hears("wait 3000");
  // The turn of "wait 3000" is still going on here, so this one is refused from behind it and not
  // at rest.
  await send("say a secret from the queue");
  await refused("say a secret from the queue");
  await atRest();
  await say("say two");
  // The whole list is compared: a refused text must not reach the model, neither by itself nor
  // stuck to the message after it.
  expect(prompts()).toEqual(["say one", "wait 3000", "say two"]);
});

test.each([
  ["alone", []],
  ["with another behind it", ["say two"]],
])("a message that is just being said when its agent moves to another account is heard there: %s", async (_, more) => {
  // The hook holds each prompt for a second, which leaves a gap between sending a message and the
  // model hearing it. The move is meant to fall into that gap.
  const slow = { hooks: [{ type: "command", command: "sleep 1" }] };
  await hire({ settings: { hooks: { UserPromptSubmit: [slow] } } });
  const sent = ["say one", ...more].map(send);
  await sent[0];
  // The move is not awaited yet, because it has to run while the other messages are still being
  // sent.
  const moved = office.ask("accounts:switch-all", "second", true, [id]);
  await Promise.all(sent);
  expect(await moved).toMatchObject([{ state: "continued" }]);
  for (const text of ["say one", ...more]) await office.until(() => prompts().some((prompt) => prompt.includes(text)));
  await atRest();
  // Resuming on the other account could lose the message or say it twice. The wait above rules out
  // the first, this count the second. It looks for the text inside prompts, since a prompt may
  // hold more than one message.
  expect(prompts().filter((text) => text.includes("say one"))).toHaveLength(1);
});

test.each([
  ["a new session", "SessionStart", 5],
  ["the message before", "UserPromptSubmit", 7],
])("what is said while the person's hooks for %s still run is heard once", async (_what, event, seconds) => {
  const slow = { hooks: [{ type: "command", command: `sleep ${seconds}` }] };
  // The computed key hangs the same slow hook on either event, so the messages meet it before the
  // session has begun or while the first prompt is held.
  await hire({ settings: { hooks: { [event]: [slow] } } });
  for (const text of ["say one", "say two"]) await send(text);
  await hears("say two");
  await atRest();
  // All prompts are joined before counting, so it doesn't matter whether the two messages arrive
  // as one prompt or as two. Each must be there once, and in order.
  expect(
    prompts()
      .join("\n")
      .match(/say \w+/g),
  ).toEqual(["say one", "say two"]);
});

test("a message that a slow hook of the person's still holds is taken back with the others", async () => {
  const slow = { hooks: [{ type: "command", command: "sleep 1" }] };
  await hire({ settings: { hooks: { UserPromptSubmit: [slow] } } });
  // This turn has to outlast both sends and the hook's second, or "say two" would begin and could
  // no longer be taken back.
  await send("wait 6000");
  await hears("wait 6000");
  await send("say two");
  await send("say three");
  // Both come back in the order in which they were sent, also the first, which may already have
  // left the queue for the hook.
  expect(await office.ask("chat:unqueue", id)).toEqual(["say two", "say three"]);
});

/**
 * In the program's key bindings, null takes a key's meaning away. With these, shift+tab no longer
 * changes the mode and escape no longer stops a turn in the chat box.
 */
const noKeys = { "shift+tab": null, escape: null };
const otherKeys = { "ctrl+s": "chat:submit", "ctrl+q": "chat:cycleMode", "ctrl+y": "chat:cancel" };
/**
 * Enter is bound to a line break, so whoever types a message and presses Enter only makes it
 * longer. Sending, changing the mode and stopping must go by the keys in otherKeys.
 */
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
  // The line break belongs to the message and must not send its first half alone.
  await say("say two\nsay three");
  // A bare digit is also how one answers a numbered choice, such as the program's survey. It has
  // to arrive as a message all the same.
  await say("1");
  // Only its hooks tell that.
  await office.until(() => activity() === "idle");
  await send("wait 60000");
  await hears("wait 60000");
  await office.ask("chat:interrupt", id, "wait 60000");
  // The turn itself would last 60000, so words that are back within this much shorter limit come
  // from the stop and not from its end.
  await office.until(() => office.of("composer-prefill").at(-1)?.[1] === "wait 60000", 3_000);
});

// The rebinding is for the Chat context alone, so ctrl+y stops a turn but does nothing in a
// question, and escape does nothing in the chat box. Stopping has to pick its key by what is open.
test("a question is stopped also where the key that stops a turn means nothing to it", async () => {
  await hire({ config: { "keybindings.json": JSON.stringify({ bindings: [ownKeys] }) } });
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  // The event's third value holds the questions, its second whether the card is open. Stopping
  // waits for the questions, as there would be nothing to stop before.
  await office.until(() => office.of("question-menu").at(-1)?.[2]?.length);
  await office.ask("chat:interrupt", id);
  await office.until(() => office.of("question-menu").at(-1)?.[1] === false);
});

test("a long shell command runs, and what is said behind one that stands in the terminal is said", async () => {
  await hire();
  // The command is five lines long, and the file of its last line, e.txt, shows that it ran to the
  // end.
  await send(`!${["a", "b", "c", "d", "e"].map((name) => `touch ${name}.txt`).join("\n")}`);
  await office.until(() => existsSync(join(office.project, "e.txt")));
  // No Enter follows, so a shell command stands unsent in the terminal. The next message must
  // neither be added to it nor wait for it. Further down, a lone "!" tries shell mode with nothing
  // typed.
  await press("!", "touch never.txt");
  await say("say next");
  await press("!");
  await say("say more");
});

test("where hooks are switched off for the person's own, the conversation tells what the agent does and asks", async () => {
  // This hook leaves a file behind whenever a turn ends. That it's missing at the end of the test
  // shows that the person's hooks really stayed off.
  const hooks = { Stop: [{ hooks: [{ type: "command", command: "echo Never >> stopped.txt" }] }] };
  await hire({ settings: { disableAllHooks: true, hooks } });
  const told = (type: string) => office.until(() => office.of("agent-event").some(([event]) => event.type === type));
  await say("say one");
  // Everything below relies on the agent being known to have no hooks, so the first turn is used
  // to find that out.
  await office.until(() => office.agents.byId(id)?.hooksOff);
  // In this mode the program asks before it runs a command, which is what the next step needs.
  await office.ask("chat:set-mode", id, "default");
  await send('call Bash {"command":"touch made.txt","description":"Make a file"}');
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  expect(activity()).toBe("permission");
  // The answer is the option's index together with the key of the menu it was read from, which
  // ties it to that very menu.
  await office.ask("menu:answer", id, 0, menuKey(menu!));
  await office.until(() => activity() === "idle");
  // What a clone asks first comes before its conversation is known.
  const clone = await office.ask("clone-agent", id);
  await office.ready(clone.id);
  await office.ask("chat:send", clone.id, 'call Bash {"command":"touch cloned.txt","description":"Make a file"}');
  // The event starts with the agent's id. Without comparing it, the menu of the first agent,
  // answered above, would do as well.
  await office.until(() => office.of("terminal-menu").at(-1)?.[0] === clone.id);

  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await office.until(() => office.of("question-menu").at(-1)?.[2]?.length);
  // Picks count from 0, so [1] in Red, Blue is Blue. The results in the model's last request then
  // show that the choice got through.
  await office.ask("answer-question", id, [{ picks: [1] }]);
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results).toContain("Blue");

  await office.ask("chat:set-mode", id, "plan");
  await send('call Write {"file_path":"PLANFILE","content":"# Two files"}\nthen\ncall ExitPlanMode {}');
  await told("plan");
  // The plan must have the written file's text, which came from the call before ExitPlanMode, as
  // that call has no input of its own.
  expect(office.of("agent-event").findLast(([{ type }]) => type === "plan")).toMatchObject([{ plan: "# Two files" }]);
  await office.until(() => office.of("plan-menu").at(-1)?.[1] === true);
  await office.ask("answer-plan", id, 1);
  await office.until(() => activity() === "idle");

  // The id is kept before /clear, which starts a new session. Comparing with it later shows that
  // the agent follows the new conversation and not the old one.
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
  // Only this key changes and the others are written back. The program was started with its hooks
  // on, so what was known of it then no longer holds.
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), disableAllHooks: true }));
  // The program looks at its settings now and then.
  await pause(3_000);
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  await office.until(() => office.of("question-menu").at(-1)?.[2]?.length);
  // A question already shows here although no hook can have announced it, so the switch must have
  // been noticed while the program ran.
  expect(office.agents.byId(id)?.hooksOff).toBe(true);
  await office.ask("answer-question", id, [{ picks: [1] }]);
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results).toContain("Blue");
});

/**
 * Two servers are named so that the program has something to ask about. The command hardly
 * matters, as only the question at the start is tested.
 */
const servers = { mcpServers: { one: { command: "cat" }, two: { command: "cat" } } };
test.each<[string, Person, string]>([
  ["servers of the project", { project: { ".mcp.json": JSON.stringify(servers) } }, "Enable selected"],
  ["settings that nobody can read", { config: { "settings.json": "{" } }, "Continue without these settings"],
  ["another way to draw", { env: { CLAUDE_CODE_FORCE_FULLSCREEN_UPSELL: "1" } }, "Not now"],
])("what the program asks at its start is answered in the window: %s", async (_what, person, answer) => {
  await open(person);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  // The option is looked up by its exact words, so its place in the menu may change. A label that
  // isn't there would give -1.
  await office.ask("menu:answer", id, menu!.options.indexOf(answer), menuKey(menu!));
  await say("say one");
});

test("a package's own rules and a list of addresses that hooks may call hold for an agent in a worktree", async () => {
  // Paths in these rules are relative: ./secrets is the one in the package, and keys.txt is meant
  // wherever it lies, here in shop/deep.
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
  // The agent's folder is the root of its worktree, which is why the package's files are found
  // under shop/ in it.
  const { cwd } = office.agents.byId(id)!;
  const [made, keys] = [join(cwd, "made.txt"), join(cwd, "shop/deep/keys.txt")];
  // One call for each rule: touch, mkdir, keys.txt and secrets. The mkdir rule stands only in the
  // uncommitted file, so it must be carried into the worktree. Write has no rule of its own but
  // falls under Edit(keys.txt).
  const calls = [
    ["Bash", { command: "touch made.txt", description: "Make" }],
    ["Bash", { command: "mkdir made", description: "Make" }],
    ["Write", { file_path: keys, content: "x" }],
    ["Read", { file_path: join(cwd, "shop/secrets/door.txt") }],
  ];
  await say(calls.map(([name, input]) => `call ${name} ${JSON.stringify(input)}`).join("\n"));
  await office.until(() => activity() === "idle");
  expect(model.requests.at(-1)!.results.match(/denied/g)).toHaveLength(4);
  // The word "denied" alone could mislead, so the files are looked at too: nothing was made, and
  // the keys are unchanged.
  expect([existsSync(made), readFileSync(keys, "utf8")]).toEqual([false, "secret"]);
  // A list of addresses for hooks limits only those that call a URL. It must not be taken for
  // hooks being switched off.
  expect(office.agents.byId(id)!.hooksOff).toBeUndefined();
});

test("what the person forbids on their own login holds on another one, whatever else stands there", async () => {
  const own = mkdtempSync(join(tmpdir(), "qm-own-"));
  const guard = { type: "command", command: "/bin/sh", args: ["-c", "grep -q secret && exit 2 || true"] };
  // Rules in many forms stand side by side, well formed and broken, such as "Bash(rm" without its
  // end. One that can't be used must not take the others with it: Bash(touch *) is tested below.
  const known = ["Bash(touch *)", "WebFetch(domain:a.example)", "mcp__a__b(x:y)", "Read(~/.ssh/**)", "*(x)"];
  const bad = ["", "bash(rm)", "Bash(rm", "Bash()", "Bash(:*)", "Bash(rm\\)", "Read(src/:*)", "mcp__a(*)"];
  const others = ["WebFetch(a.example)", "WebFetch(domain:ftp://a.example)", "WebSearch(a*)", "mcp__a__b(*)"];
  const deny = [...known, ...bad, ...others];
  // The same guard stands here once as it should be and once with a timeout of 0, next to an entry
  // of an unknown type. The first must still work.
  const hooks = { PreToolUse: [{ matcher: "Bash", hooks: [guard, { ...guard, timeout: 0 }, { type: "typo" }] }] };
  const limits = { network: { allowedDomains: "a", allowLocalBinding: true }, filesystem: { denyRead: ["~/.ssh"] } };
  // Several values have the wrong type on purpose: 0 for a boolean, true for a list and, in
  // limits, a string for a list.
  const sandbox = { ...limits, enabled: 0, excludedCommands: true, ripgrep: {} };
  const ways = {
    language: "german",
    theme: "light",
    attribution: "none",
    cleanupPeriodDays: 0,
    allowedHttpHookUrls: [],
  };
  writeFileSync(join(own, "settings.json"), JSON.stringify({ ...ways, sandbox, permissions: { deny }, hooks }));
  // This has to come before hire, so that the folder is already the person's own login when the
  // agent is set up.
  vi.stubEnv("CLAUDE_CONFIG_DIR", own);
  try {
    await hire();
    const calls = ["touch made.txt", "echo secret"].map((command) => ({ command, description: "Try" }));
    await say(calls.map((input) => `call Bash ${JSON.stringify(input)}`).join("\n"));
    await office.until(() => activity() === "idle");
    // One match is for touch, denied by its rule, the other for "echo secret", stopped by the
    // hook.
    expect(model.requests.at(-1)!.results.match(/denied|hook error/g)).toHaveLength(2);
    expect(model.requests.at(-1)!.body).toContain("german");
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
  await office.until(() => office.of("question-menu").at(-1)?.[2]?.length);
  // Nobody answers or stops anything here. The program's own limit of 3000 ends the question, and
  // the card must close by that alone.
  await office.until(() => office.of("question-menu").at(-1)?.[1] === false);
  await atRest();
  await say("say next");
});

test("auto mode without its checks is left by the key that the program has for that", async () => {
  await hire();
  await office.ask("chat:set-mode", id, "auto");
  await send(`call Bash ${JSON.stringify({ command: "touch made.txt && git add -A", description: "Add it" })}`);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  // The option is found by a part of its words, and the mode awaited afterwards proves that the
  // right one was chosen.
  const leaves = menu!.options.findIndex((option) => option.includes("accept edits mode"));
  await office.ask("menu:answer", id, leaves, menuKey(menu!));
  await office.until(() => office.agents.modeOf(id) === "acceptEdits");
  await say("say next");
});

test("a long command that the terminal alone asks about is asked, read and answered in the window", async () => {
  await hire();
  await office.ask("chat:set-mode", id, "plan");
  // This gives forty lines, touch 0.txt to touch 39.txt, too many for a small terminal. The menu
  // must show them in full, and 39.txt shows that the last one ran.
  const command = Array.from({ length: 40 }, (_, n) => `touch ${n}.txt`).join("\n");
  await send(`call Bash ${JSON.stringify({ command, description: "Make files" })}`);
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  expect(menu!.context).toContain(command);
  await office.ask("menu:answer", id, menu!.options.indexOf("Yes"), menuKey(menu!));
  await office.until(() => existsSync(join(office.project, "39.txt")));
});

test("a subagent that is open in the terminal gets nothing that was meant for the agent", async () => {
  await hire();
  // It runs in the background and for long, so the agent's own turn can end while the subagent
  // stays in the list.
  const input = { description: "nap", prompt: "wait 60000", subagent_type: "general-purpose", run_in_background: true };
  await say(`call Agent ${JSON.stringify(input)}`);
  const shows = (what: string) => office.until(async () => (await office.screen(id)).includes(what));
  // Two steps down and Enter open the subagent. The filled circle marks whose view is open, so "◯
  // main" means that the agent's own is not. Within this test the name hides the imported open.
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
  // The subagent is opened again, now during a turn of the agent, so that the stop is tried from
  // the wrong view as well.
  await open();
  await office.ask("chat:interrupt", id);
  await atRest();
  // The view is back on main and the subagent is still listed, so the stop went to the agent's
  // turn.
  expect(await office.screen(id)).toMatch(/● main\n. ◯ general-purpose/);
});

test("any number of side questions, one right after the other, holds no message up", async () => {
  await hire();
  // No answer is awaited in between, so a question may come while the panel of the one before is
  // still open.
  for (let asked = 0; asked < 12; asked++) await send("/btw what is this");
  await say("say next");
});

test("a side question that stays open keeps nothing from beginning, and its answer stays in the window", async () => {
  await hire();
  await say("say one");
  // The turn of 3000 keeps the agent busy while a message and then a side question come in behind
  // it. The message must begin although the side question's panel is open.
  await send("wait 3000\nsay two");
  await send("say three");
  await send("/btw what is this");
  await hears("say three");
  await atRest();
  expect(office.of("btw").at(-1)?.[1]?.answer).toBeTruthy();
  // This one is left open too, now with the agent at rest, and is followed by mail instead of a
  // message of the person's.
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
  // The latest menu whose text fits is taken, so a half-drawn one is passed over. For /cost either
  // wording will do, as the pattern is an alternation.
  const [, menu] = await office.until(() =>
    office.of("terminal-menu").findLast(([, menu]) => shown.test(menu?.context ?? "")),
  );
  expect(menu).toMatchObject({ options: [], hint: expect.stringContaining("esc to") });
  // This is undefined only if neither field is set, so the panel must be one that the window can
  // close itself.
  expect(menu?.terminalOnly ?? menu?.cancellable).toBeUndefined();
  await office.ask("menu:cancel", id, menuKey(menu!));
  await say("say next");
});
