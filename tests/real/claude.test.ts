// The app's road to Claude Code, against the program itself: launch files, hooks, status line, telemetry, screen, keys.
import { randomUUID } from "node:crypto";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { plainApp } from "../../src/main/providers/fixture";
import type { EventHandle, EventOptions } from "../../src/main/providers/provider";
import { providerById } from "../../src/main/providers/registry";
import type { Screen } from "../../src/main/providers/screen";
import type { AgentEvent, PermissionCard, StatusReading } from "../../src/shared/events";
import { asMessage, messageIn, partsOf, unwrapPasted, withoutSigns } from "../../src/shared/pasted";
import { type Model, startModel } from "../support/model";
import { openTerminal, type ProgramTerminal } from "../support/terminal";
import { claudeHome, installClaude } from "./program";

/**
 * The rest object keeps what remains once the screen readers and the keys are taken out; this file
 * uses its events, prepare, args and transcript.
 */
const { screen: ui, keys, ...claude } = providerById("claude");
/**
 * The same token goes into the launch files in launch() and is the one agentForToken maps to
 * "bob". A hook call with another token gets null and belongs to no agent.
 */
const TOKEN = "0123456789abcdef";

let program: string;
let model: Model;
let root: string;
let home: string;
let hooks: EventHandle;
let terminal: ProgramTerminal;
let cwd: string;

const events: AgentEvent[] = [];
const cards: PermissionCard[] = [];
const settled: string[] = [];
const statuses: StatusReading[] = [];
/**
 * Keyed by session id and not emptied between tests. launch() picks a random session id unless
 * told otherwise, so entries of earlier tests don't get in the way.
 */
const transcripts = new Map<string, string>();
/**
 * The hook below empties the four lists but not these mocks, so their calls can add up over the
 * tests. calls[0] may therefore stem from an earlier test, while lastCall is the newest.
 */
const told = {
  onUsage: vi.fn<EventOptions["onUsage"]>(),
  onPrices: vi.fn<EventOptions["onPrices"]>(),
  onReadings: vi.fn<EventOptions["onReadings"]>(),
  onToolFailed: vi.fn<EventOptions["onToolFailed"]>(),
  onPlanWritten: vi.fn<EventOptions["onPlanWritten"]>(),
};

// The program, the model, the home and the hook server are set up once and shared by the tests.
// Each test opens a terminal and a folder of its own through launch().
beforeAll(async () => {
  program = await installClaude();
  model = await startModel();
  root = mkdtempSync(join(tmpdir(), "real-claude-"));
  home = join(root, "home");
  hooks = await claude.events.start({
    ...plainApp,
    agentForToken: (token) => (token === TOKEN ? "bob" : null),
    onEvent: (event) => void events.push(event),
    onPermission: (card) => void cards.push(card),
    onPermissionSettled: (id) => void settled.push(id),
    onStatus: (reading) => void statuses.push(reading),
    onTranscript: (_agent, session, file) => void transcripts.set(session, file),
    // A returned string refuses the edit and is the reason the program gets to see; null lets the
    // edit go on. Only names ending in held.txt are refused.
    blockEdit: (_agent, file) => (file.endsWith("held.txt") ? "That file waits for a plan." : null),
    reminderFor: (_agent, prompt) => (prompt.includes("remind") ? "Mind the gap." : null),
    ...told,
  });
});
// The terminal closes before the lists are emptied, so what the program reports until then is
// cleared too. The lists are emptied in place because the callbacks given to the hook server hold
// on to these very arrays.
afterEach(async () => {
  await terminal?.close();
  for (const list of [events, cards, settled, statuses]) list.length = 0;
});
// The optional calls matter when beforeAll failed halfway and the hook server or the model was
// never set.
afterAll(async () => {
  hooks?.close();
  await model?.close();
  rmSync(root, { recursive: true, force: true });
});

interface Start {
  trusted?: boolean;
  mode?: string;
  sessionId?: string;
  size?: { cols: number; rows: number };
  /** The person's own settings of the program. */
  settings?: object;
}

/** Starts the program as the app does, in a folder of its own. */
async function launch({ trusted = true, mode = "manual", sessionId = randomUUID(), size, settings }: Start = {}) {
  // The folder's name has spaces in it, so paths that aren't quoted properly would break here. It
  // is kept in a variable of the module because the tests look for the files their commands leave
  // behind.
  cwd = mkdtempSync(join(root, "My App "));
  const agent = { id: "bob", name: "bob", sessionId, repoPath: cwd, cwd, branch: null, base: null, started: false };
  // This has to come before the arguments and the environment are put together, as both take
  // something from the files it returns.
  const files = await claude.prepare({
    dir: join(root, "agents", "bob"),
    cwd,
    hookUrl: hooks.url(),
    mcpUrl: "",
    agentToken: TOKEN,
    platform: process.platform,
    rules: { allow: [], ask: [], deny: [] },
    folders: [],
  });
  const options = { permissionMode: mode };
  const args = claude.args({
    agent,
    files,
    options,
    houseRules: "Be kind.",
    pluginDirs: [],
    allowTools: [],
  });
  // The environment from the launch files is spread last and wins where both set the same name.
  // With an empty list of trusted folders the program asks its trust question.
  const env = { ...claudeHome(home, model.url, trusted ? [cwd] : [], settings), ...files.env };
  terminal = openTerminal(program, args, { cwd, env, ...size });
  // An untrusted start returns without waiting, since the input box isn't ready before the trust
  // prompt is answered. That is left to the test.
  if (trusted) await terminal.until(ui.inputReady);
  return agent;
}

/**
 * Enter is a write of its own, sent only after the pasted text shows in the box and a short delay
 * has passed. The box has to be empty beforehand: with older text in it the wait would end at
 * once, and both texts would be sent as one.
 */
async function send(text: string) {
  terminal.write(keys.paste(text));
  await terminal.until((screen: Screen) => ui.typedText(screen) !== "");
  await terminal.sleep(keys.submitDelayMs);
  terminal.write("\r");
}

async function emptyBox() {
  // One press need not empty a box of several lines, so the box is read again after each. Waiting
  // until the text differs from what stood there before the press keeps the loop from acting on a
  // stale screen. An empty box gets no key at all.
  for (let text = ui.typedText(terminal.screen()); text; text = ui.typedText(terminal.screen())) {
    terminal.write(keys.clearInput);
    await terminal.until((screen: Screen) => ui.typedText(screen) !== text);
  }
}

/**
 * Polls by throwing until an item matches, for a minute at most, and puts the whole list into the
 * error. It searches from the start of the list, so an old entry satisfies it at once; tests that
 * wait for something new empty the list first or exclude what they know.
 */
const seen = <T>(list: T[], what: (item: T) => unknown) =>
  vi.waitFor(() => {
    const found = list.find(what);
    if (!found) throw new Error(`Not seen among ${JSON.stringify(list)}`);
    return found;
  }, 60_000);
const isIdle = (event: AgentEvent) => event.type === "activity" && event.activity === "idle";

test("the trust prompt is answered, and the first message reaches the model with the app's instructions", async () => {
  await launch({ trusted: false });
  await terminal.until(ui.trustPrompt);
  expect(ui.trustPrompt(terminal.screen())?.path).toBe(cwd);
  expect(await ui.answerTrust(terminal, true)).toBe(true);
  await terminal.until(ui.inputReady);
  // A message is also the script for the model: "say Hello there" makes it answer with those
  // words. The word "remind" in the first line is what makes reminderFor add its sentence, which
  // has to turn up in the same request.
  await send("remind me\nsay Hello there");
  await terminal.until("● Hello there");
  const { body } = model.requests.at(-1)!;
  expect(body).toContain("Be kind.");
  expect(body).toContain("Mind the gap.");
});

test("permissions are held until decided, and edits that have to wait are refused", async () => {
  const { sessionId } = await launch();
  // "then" parts one answer of the model from the next, and RESULT is filled with what the tool
  // gave back. The command prints "allowed", so the second answer reads "It said allowed".
  await send(
    'call Bash {"command":"echo allowed > a.txt && cat a.txt","description":"write"}\nthen\nsay It said RESULT',
  );
  const card = await seen(cards, () => true);
  expect(card).toMatchObject({ agentId: "bob", sessionId, tool: "Bash", detail: "echo allowed > a.txt && cat a.txt" });
  expect(hooks.hasPending("bob")).toBe(true);
  // The program shows its own menu while the hook still holds the request. The decision is given
  // through the hook server, without a key pressed in that menu.
  await terminal.until(ui.anyMenu);
  hooks.decide(card.id, "allow");
  await terminal.until("It said allowed");
  await seen(events, isIdle);

  await send('call Bash {"command":"echo no > b.txt","description":"write"}');
  // The first card is still in the list, so the second is told apart by its id.
  const second = await seen(cards, (each) => each.id !== card.id);
  hooks.decide(second.id, "deny");
  await vi.waitFor(() => expect(settled).toEqual([card.id, second.id]));
  // The idle event of the first turn is still among the events, so waiting for one would end at
  // once. The screen is asked instead.
  await terminal.until(ui.inputReady);

  // No card is decided here: blockEdit refuses the edit, and its reason appears on the screen. Of
  // the three files only a.txt exists in the end, because the second command was denied and this
  // edit never took place.
  await send('call Write {"file_path":"held.txt","content":"x"}\nthen\nsay Told: RESULT');
  await terminal.until("That file waits for a plan.");
  expect([existsSync(join(cwd, "a.txt")), existsSync(join(cwd, "b.txt")), existsSync(join(cwd, "held.txt"))]).toEqual([
    true,
    false,
    false,
  ]);
});

test("what an agent sends off is told once its command has succeeded", async () => {
  await launch();
  // Joins the lists that activity events carry. An event of another type, or one without such a
  // list, adds nothing.
  const sent = () => events.flatMap((event) => (event.type === "activity" && event.sent) || []);
  /** Each with a person who decides. */
  const run = async (command: string, decision: "allow" | "deny") => {
    // Cards pile up within this test, so their number before the command is the place of the card
    // the command will bring. The rejected promise makes waitFor try again until that place is
    // filled.
    const before = cards.length;
    events.length = 0;
    await send(`call Bash ${JSON.stringify({ command, description: "git" })}\nthen\nsay done`);
    const card = await vi.waitFor(() => cards[before] ?? Promise.reject(new Error("no card")), 60_000);
    hooks.decide(card.id, decision);
    // Each earlier run settled its one card, so the two lists grow in step and one more than
    // before means this request is done.
    await vi.waitFor(() => expect(settled).toHaveLength(before + 1));
    await terminal.until(ui.inputReady);
    if (decision === "allow") await seen(events, isIdle);
    return sent();
  };
  const identity = "-c user.name=bob -c user.email=bob@example.com";
  // The commit message contains "git push", yet only a commit may be reported. The identity is
  // passed on the command line, so git needs no settings of its own, and the bare repository made
  // beside the folder is what the later pushes go to.
  const commit = `git init -q -b main . && git init -q --bare ../taken.git && git ${identity} commit -q --allow-empty -m 'git push later'`;
  expect(await run(commit, "allow")).toEqual(["commit"]);
  expect(await run("git push -q ../taken.git main", "allow")).toEqual(["push"]);
  // The command was allowed, but there is no such repository and git fails, so nothing counts as
  // sent. In the next line the push would work but is denied, with the same outcome.
  expect(await run("git push -q ../nowhere.git main", "allow")).toEqual([]);
  expect(await run("git push -q ../taken.git main", "deny")).toEqual([]);
});

test("a request that is answered in the terminal lets the card go", async () => {
  await launch();
  await send('call Bash {"command":"touch c.txt","description":"touch"}');
  const card = await seen(cards, () => true);
  await terminal.until(ui.anyMenu);
  // Option 0 is the first one in the program's menu. hooks.decide isn't called in this test, so
  // the card can only be settled by what happens in the terminal.
  expect(await ui.answerMenu(terminal, ui.genericMenu, 0)).toBe(true);
  await seen(settled, (id) => id === card.id);
  await vi.waitFor(() => expect(existsSync(join(cwd, "c.txt"))).toBe(true));
  // Checked after the command has run, so that a second report for the same card would show up as
  // well.
  expect(settled).toHaveLength(1);
});

test("what subagents ask in the background waits for the person, past the end of the turn", async () => {
  await launch();
  // The subagent's prompt is a script too. JSON.stringify turns its line breaks into \n within one
  // line, so its "then" doesn't split the script of the main agent.
  const ask = (n: number) => {
    const prompt = `call Bash {"command":"touch ${n}.txt","description":"touch"}\nthen\nsay made`;
    return `call Agent ${JSON.stringify({ description: `job ${n}`, subagent_type: "general-purpose", prompt })}`;
  };
  await send(`${ask(1)}\n${ask(2)}\nthen\nsay sent them`);
  await vi.waitFor(() => expect(cards).toHaveLength(2), 60_000);
  // The main turn ends with both cards undecided. The events are then emptied so that the next
  // wait sees the end of the second turn, after which still nothing may be settled.
  await seen(events, isIdle);
  events.length = 0;
  await send("say meanwhile");
  await seen(events, isIdle);
  expect(settled).toEqual([]);
  for (const card of cards) hooks.decide(card.id, "allow");
  await vi.waitFor(() => expect([1, 2].every((n) => existsSync(join(cwd, `${n}.txt`)))).toBe(true), 60_000);
  expect(settled).toHaveLength(2);
});

test("what is written arrives as it is, whatever it ends or begins with", async () => {
  await launch();
  // A backslash at the end can turn Enter into a line break, and a slash at the start looks like a
  // command. Both texts have to reach the model as plain messages.
  for (const text of ["the folder C:\\", "/tmp/a is broken"]) {
    events.length = 0;
    await send(text);
    await seen(events, isIdle);
    expect(model.requests.at(-1)?.prompt.trim()).toBe(text);
  }
  // The program folds a text of so many lines.
  await send("/btw what\nis\nall\nof\nthis");
  // The question is given on five lines and read back with spaces in place of the line breaks.
  expect(ui.btwOverlay(await terminal.until(ui.btwOverlay))).toMatchObject({ question: "what is all of this" });
});

// Runs with the program's usual settings, with vim keys, and with the other way of drawing its
// screen.
test.each([{}, { editorMode: "vim" }, { tui: "default" }])(
  "what was typed is the person's own word, and leaves the box at once: %o",
  async (settings: { editorMode?: string }) => {
    await launch({ settings });
    // Numbers its lines from 0: lines(3, "typed") gives "typed 0", "typed 1" and "typed 2".
    const lines = (count: number, word: string) => Array.from({ length: count }, (_, n) => `${word} ${n}`).join("\n");
    // Each family is one picture made of five code points, or eight UTF-16 units, so counting
    // characters and counting columns give different results. With the space that is nine units,
    // and 900 for the hundred of them, enough to wrap over several rows.
    const family = "👩‍👩‍👧 ".repeat(100);
    const typed = `say ok\n${lines(150, "typed")}\n${"─".repeat(20)}\n${family}\n`;
    const message = asMessage([
      { typed: true, text: typed },
      { typed: false, text: lines(9, "pasted") },
      { typed: true, text: " and\nso on" },
    ]);
    // Escape puts vim into normal mode, where plain letters would be commands, so the paste has to
    // work from there too.
    if (settings.editorMode === "vim") terminal.write("\x1b");
    terminal.write(keys.paste(message));
    await terminal.until((screen: Screen) => ui.holdsText(screen, message));
    // The spy is set after the paste and counts only what clearBox writes. Fewer than eight writes
    // for a message of more than 150 lines rules out clearing it line by line.
    const write = vi.spyOn(terminal, "write");
    expect(await ui.clearBox(terminal)).toBe(true);
    expect(write.mock.calls.length).toBeLessThan(8);
    await send(message);
    await terminal.until("● ok");
    const { prompt } = model.requests.at(-1)!;
    // The prompt is expected to have a line break before " and", where the typed text follows the
    // pasted part. A string pattern replaces only the first match, and neither kind of numbered
    // line holds " and".
    expect(partsOf(messageIn(prompt))).toEqual(partsOf(message.replace(" and", "\n and")));
    expect(prompt).toContain(typed);
  },
);

test("lines that end like a picture's name stay in their places", async () => {
  await launch();
  // One name is bare and one stands in quotes. Both end in a picture's extension, and both must
  // stay text at their place between the other lines.
  const names = "shots/a.png\n'b.jpg'\n";
  // The names come once within typed text and once within a pasted part, as the two are marked
  // differently in the message.
  for (const parts of [
    [{ typed: true, text: `Look at\n${names}and\nsay so` }],
    [
      { typed: true, text: "Look at\n" },
      { typed: false, text: `these\nfiles\n${names}` },
      { typed: true, text: "and\nsay so" },
    ],
  ]) {
    const message = asMessage(parts);
    events.length = 0;
    await send(message);
    await seen(events, isIdle);
    // The marks around the parts are taken off on both sides, so what is compared is the wording
    // and its order.
    expect(unwrapPasted(model.requests.at(-1)!.prompt)).toBe(withoutSigns(message));
  }
});

test.each([
  { cols: 100, rows: 30 },
  { cols: 60, rows: 16 },
])("questions are answered: one choice, several, and words of one's own, in $cols x $rows", async (size) => {
  await launch({ size });
  // The description begins like a numbered option. Reading the menu must not take it for a second
  // choice.
  const option = (label: string) => ({ label, description: `2. ${label}` });
  const questions = [
    { question: "Which colour?", header: "Colour", multiSelect: false, options: [option("Red"), option("Blue")] },
    { question: "Which parts?", header: "Parts", multiSelect: true, options: ["Doors", "Walls", "Roof"].map(option) },
    { question: "How high?", header: "Height", multiSelect: false, options: [option("Low"), option("High")] },
  ];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}\nthen\nsay RESULT`);
  await terminal.until(ui.parseAsk);
  const asked = await seen(events, (event) => event.type === "question");
  expect(asked).toMatchObject({ questions });
  // Picks count from 0: [1] is Blue, [0, 2] are Doors and Roof with words added, and the last
  // question has words alone. The "2" in those words has to arrive as text and not pick an option.
  const answers = [{ picks: [1] }, { picks: [0, 2], other: "a cellar" }, { picks: [], other: "as high as 2 trees" }];
  expect(await ui.driveAnswers(terminal, questions, answers)).toBe(true);
  await vi.waitFor(() => expect(model.requests.at(-1)?.results).toContain("as high as 2 trees"));
  // The s flag lets the dot match line breaks, so the answers may stand on several lines but must
  // keep the order of the questions.
  expect(model.requests.at(-1)?.results).toMatch(/Blue.*Doors.*Roof.*a cellar/s);
});

test("a plan goes back with words, and is then approved", async () => {
  await launch({ mode: "plan" });
  const plan = 'call Write {"file_path":"PLANFILE","content":"# Plan\\n\\n1. Make a file\\n2. Test it\\n"}\nthen\n';
  await send(`${plan}call ExitPlanMode {}\nthen\nsay RESULT`);
  await terminal.until(ui.planMenu);
  const words = "use two files,\nnot one";
  // Option 2 is the third in the menu, the one that takes words. They contain a line break, which
  // must not send them off early.
  expect(await ui.answerPlan!(terminal, 2, words)).toBe(true);
  await vi.waitFor(() => expect(model.requests.at(-1)?.results).toContain("use two files"));
  await terminal.until(ui.inputReady);
  // The steps are the numbered lines of the plan without their numbers; the heading isn't one of
  // them.
  expect(await seen(events, (event) => event.type === "plan")).toMatchObject({ steps: ["Make a file", "Test it"] });
  // As many as its status counts for it.
  const written = told.onPlanWritten.mock.lastCall?.[1].added;
  expect(written).toBeGreaterThan(2);
  expect(await seen(statuses, ({ linesAdded }) => linesAdded > 0)).toMatchObject({ linesAdded: written });

  await send("call ExitPlanMode {}\nthen\nsay off we go");
  const { options } = ui.planMenu(await terminal.until(ui.planMenu))!;
  // Looked up by its wording rather than its place. Choosing it leaves plan mode, and the screen
  // then reads as "default".
  const manually = options.findIndex((option) => option.includes("manually"));
  expect(await ui.answerPlan!(terminal, manually, "")).toBe(true);
  await terminal.until("off we go");
  expect(ui.readMode(terminal.screen())).toBe("default");
});

test("modes are switched on the screen", async () => {
  await launch();
  for (const mode of ["plan", "default", "acceptEdits"]) {
    expect(await ui.setMode(terminal, mode)).toBe(true);
    expect(ui.readMode(terminal.screen())).toBe(mode);
  }
  // A mode that can't be reached on the screen gives false, and the call must come back rather
  // than go on pressing keys.
  expect(await ui.setMode(terminal, "dontAsk")).toBe(false);
});

test("queued messages are taken back; an interrupt stops the turn and nothing is sent glued to another", async () => {
  await launch();
  await send("wait 20000\nsay never");
  await terminal.until(ui.looksWorking);
  // The model holds its answer back for 20 seconds, so both messages are queued while the turn
  // runs. The first has two lines, so the queue takes more than one row for each message.
  for (const text of ["first in line\nwith two lines", "second in line"]) await send(text);
  await terminal.until("Press up to edit queued messages");
  let pressed = 0;
  // Each step looks at the screen and names the next key, or none when the queue is empty. The
  // flag is false for the first press and true afterwards. At most 23 presses are allowed, so a
  // step that never finishes fails the test.
  for (let key = keys.unqueueStep!(terminal.screen(), false); key; key = keys.unqueueStep!(terminal.screen(), true)) {
    expect(++pressed).toBeLessThan(24);
    terminal.write(key);
    await terminal.sleep(250);
  }
  expect(ui.typedText(terminal.screen())).toBe("");

  const before = terminal.screen();
  terminal.write((await keys.bound()).stop);
  await terminal.until((screen: Screen) => !ui.looksWorking(screen));
  await terminal.sleep(500);
  // A stop may show in one of two ways: the screen tells of it compared with the one before, or
  // the stopped message is back in the box. Either will do.
  expect(keys.interrupted!(before, terminal.screen()) || ui.typedText(terminal.screen())).toBeTruthy();
  // A message that came back has to go first, otherwise the next paste would be glued to it and
  // the exact comparison below would fail.
  await emptyBox();
  await send("say only this");
  await terminal.until("● only this");
  expect(model.requests.at(-1)?.prompt).toBe("say only this");
});

test("the conversation goes back to the chosen one of messages that begin alike", async () => {
  // The transcript is read from the folder of settings inside the home that launch() gave to the
  // program.
  const agent = { ...(await launch({ size: { cols: 60, rows: 24 } })), configDir: join(home, ".claude") };
  const startedAt = Date.now() - 60_000;
  const say = async (text: string) => {
    events.length = 0;
    await send(text);
    await seen(events, isIdle);
  };
  /** Goes back to before the message said at that place, and tells what the model heard since then. */
  const goBack = async (place: number) => {
    // The place counts only the person's messages, from 0. The items are read anew each time
    // because an earlier return has changed the conversation.
    const items = await claude.transcript.readAll(agent);
    const said = items.filter((item) => item.kind === "user");
    const { id, text } = said[place]!;
    expect(await ui.openRewindList(terminal)).toBeNull();
    expect(await ui.driveRewind(terminal, { id, items, startedAt })).toBe(true);
    await terminal.until((screen: Screen) => ui.genericMenu(screen)?.title === "Rewind");
    expect(ui.genericMenu(terminal.screen())!.options[0]).toBe("Restore conversation");
    expect(await ui.answerMenu(terminal, ui.genericMenu, 0)).toBe(true);
    // The program puts the message it went back to into the box again. It is removed before
    // something new is said, as send() needs an empty box.
    await terminal.until((screen: Screen) => ui.holdsText!(screen, text));
    await emptyBox();
    await say("say now");
    const { messages } = JSON.parse(model.requests.at(-1)!.body) as { messages: { role: string; content: unknown }[] };
    // Takes the person's words from the JSON text, where a line break is a backslash and an n:
    // "say two\nlines" is found as one piece. A message with a tag right after "say " isn't
    // matched.
    const heard = JSON.stringify(messages.filter(({ role }) => role === "user")).match(/say [\w ]+(?:\\n\w+)*/g);
    // A text found more than once counts once, except "say go on", which was really said several
    // times and whose number matters.
    return heard!.filter((words, at) => heard!.indexOf(words) === at || words === "say go on");
  };
  // The two long messages share their first 154 characters and differ only in the last letter, far
  // beyond the first row of a screen 60 columns wide.
  const long = `say ${"long ".repeat(30)}`;
  const texts = [
    "say go on",
    "say two\nlines",
    "say go on",
    "say two\nmore",
    "say two",
    "say go on",
    `${long}a`,
    `${long}b`,
  ];
  for (const text of [...texts, "say three", "say go on", "say <i>four</i> 👩‍👩‍👧", "say five"]) await say(text);
  // Going back has to work with something already typed in the box.
  terminal.write("a draft");
  await terminal.until((screen: Screen) => ui.typedText(screen) === "a draft");
  // Place 10 is the message with the tag, so "say go on" at place 9 is the last that stays. The
  // later calls go further back: place 3 keeps the first three messages, place 2 the first two.
  expect((await goBack(10)).slice(-2)).toEqual(["say go on", "say now"]);
  expect((await goBack(6)).at(-2)).toBe("say go on");
  expect(await goBack(3)).toEqual(["say go on", "say two\\nlines", "say go on", "say now"]);
  expect(await goBack(2)).toEqual(["say go on", "say two\\nlines", "say now"]);
});

test("without its full screen the program is read as well: a side question, a menu, the conversation gone back", async () => {
  const agent = { ...(await launch({ settings: { tui: "default" } })), configDir: join(home, ".claude") };
  for (const text of ["say one", "say two"]) {
    events.length = 0;
    await send(text);
    await seen(events, isIdle);
  }
  await send("/btw what now");
  expect(ui.btwOverlay(await terminal.until(ui.btwOverlay))).toMatchObject({ question: "what now" });
  // The side question covers the input box, and the list of messages can only be opened once it is
  // closed.
  terminal.write(keys.cancel);
  await terminal.until(ui.inputReady);
  const items = await claude.transcript.readAll(agent);
  // The first message of the person is chosen, so "say one" is expected back in the box.
  const { id } = items.find((item) => item.kind === "user")!;
  expect(await ui.openRewindList(terminal)).toBeNull();
  expect(await ui.driveRewind(terminal, { id, items, startedAt: 0 })).toBe(true);
  await terminal.until((screen: Screen) => ui.genericMenu(screen)?.title === "Rewind");
  expect(await ui.answerMenu(terminal, ui.genericMenu, 0)).toBe(true);
  await terminal.until((screen: Screen) => ui.holdsText!(screen, "say one"));
});

test("a side question is read and closed; status line, transcript and telemetry arrive", async () => {
  const { sessionId } = await launch();
  await send("say hello");
  await seen(events, isIdle);
  // Typed directly instead of pasted, so a fixed pause keeps Enter apart from the text.
  terminal.write("/btw what now");
  await terminal.sleep(400);
  terminal.write("\r");
  // The overlay appears before its answer does, hence the wait for the answer itself.
  await terminal.until((screen: Screen) => ui.btwOverlay(screen)?.answer);
  expect(ui.btwOverlay(terminal.screen())).toMatchObject({ question: "what now" });
  // While the side question is open it counts as a menu, and the box must not count as ready, or a
  // message could be typed into it.
  expect([ui.anyMenu(terminal.screen()), ui.inputReady(terminal.screen())]).toEqual([true, false]);
  terminal.write(keys.cancel);
  await terminal.until(ui.inputReady);

  await terminal.until(/Quillmoor · Opus/);
  // A reading can come before the first answer has cost anything, so one with a cost is awaited.
  const reading = await seen(statuses, (status) => status.sessionId === sessionId && status.costUsd > 0);
  expect(reading).toMatchObject({ tokenTotals: { input: 1200, output: 40 } });
  const file = transcripts.get(sessionId)!;
  expect(readFileSync(file, "utf8")).toContain("say hello");
  // These calls may include some from earlier tests, so the first one is checked for its agent and
  // for the size of a request, not for a session. The 1200 and 40 tokens are the same as in the
  // status line above.
  await vi.waitFor(() => expect(told.onUsage).toHaveBeenCalled(), 20_000);
  const [agentId, records] = told.onUsage.mock.calls[0]!;
  expect(agentId).toBe("bob");
  expect(records).toContainEqual(expect.objectContaining({ id: expect.any(String), input: 1200, output: 40 }));
  expect(told.onReadings.mock.calls.flatMap(([, readings]) => readings)).toContainEqual(
    expect.objectContaining({ kind: "request" }),
  );
});
