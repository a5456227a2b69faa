#!/usr/bin/env node
// Stands in for the agent program in tests: it takes the same arguments, draws the same kind of screen, posts the same
// hooks and writes the same transcript. A test steers it over a loopback socket (STANDIN holds the port; see
// standins.ts); without one it goes its own way and answers what it is told:
//   say TEXT            a line of the answer            wait MS       works that long first
//   call NAME {json}    a tool call, asking first where the program would; the office's own tools really are called
import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, realpathSync } from "node:fs";
import http from "node:http";
import net from "node:net";
import { homedir } from "node:os";
import { dirname, join } from "node:path";

const args = process.argv.slice(2);
/**
 * Gives the argument behind the name, so `--resume abc` yields "abc"; undefined when the name is
 * missing or stands last.
 */
const option = (name) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined);
const configDir = process.env.CLAUDE_CONFIG_DIR || join(homedir(), ".claude");

// This and the sign-in question below are answered before the terminal check, so they work through
// a pipe too. Past that check stdin is a terminal, which setRawMode needs.
if (args[0] === "--version") {
  console.log("2.1.358 (Claude Code)");
  process.exit();
}
if (args[0] === "auth") {
  console.log(JSON.stringify({ loggedIn: true, apiProvider: "firstParty", email: "ann@example.com" }));
  process.exit();
}
if (!process.stdin.isTTY) process.exit(1);

// The conversation: its id, its file, and one record a line.
const projects = join(configDir, "projects");
const fileIn = (folder, id) => join(projects, folder, `${id}.jsonl`);
/**
 * The folder is named after the real path, links resolved, with a dash for whatever isn't a letter
 * or digit: /home/ann/My App becomes -home-ann-My-App.
 */
const ownFolder = realpathSync(process.cwd()).replace(/[^a-zA-Z0-9]/g, "-");
let sessionId = option("--session-id") ?? option("--resume") ?? randomUUID();
let file = fileIn(ownFolder, sessionId);
// A conversation may have begun in another directory, so all project folders are searched for its
// file. A fork copies that file under a new id into the folder of this directory and leaves the
// source as it was.
if (option("--resume")) {
  const folders = existsSync(projects) ? readdirSync(projects) : [];
  const home = folders.find((folder) => existsSync(fileIn(folder, sessionId)));
  if (!home) {
    console.log(`No conversation found with session ID: ${sessionId}`);
    process.exit(1);
  }
  file = fileIn(home, sessionId);
  if (args.includes("--fork-session")) {
    const source = readFileSync(file, "utf8");
    sessionId = randomUUID();
    file = fileIn(ownFolder, sessionId);
    mkdirSync(dirname(file), { recursive: true });
    appendFileSync(file, source);
  }
}
const saved = existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
/**
 * Records form a chain, each naming the one before it. A resumed conversation goes on from the
 * last line of its file; a new one starts with null.
 */
let parentUuid = saved.length ? JSON.parse(saved.at(-1)).uuid : null;
/**
 * The given fields come last and can replace the common ones. The chain moves on to the new uuid
 * after the line is written.
 */
function record(fields) {
  const uuid = randomUUID();
  const common = { parentUuid, isSidechain: false, uuid, sessionId, cwd: process.cwd() };
  mkdirSync(dirname(file), { recursive: true });
  appendFileSync(file, `${JSON.stringify({ ...common, timestamp: new Date().toISOString(), ...fields })}\n`);
  parentUuid = uuid;
}
const userSays = (content) => record({ type: "user", message: { role: "user", content } });
const modelSays = (block) =>
  record({ type: "assistant", message: { role: "assistant", model: "stand-in", content: [block] } });

// Hooks and the status line, as the launch's settings name them.
const settings = option("--settings") ? JSON.parse(readFileSync(option("--settings"), "utf8")) : {};
const modes = ["default", "acceptEdits", "plan", "auto"];
const asked = option("--permission-mode") ?? "default";
let mode = asked === "manual" ? "default" : asked;

/**
 * Posts to the first hook set under that name; with none it resolves at once with an empty body,
 * so callers needn't ask whether there is one. The request for a permission is kept in `held`, for
 * `permitted` to break off.
 */
function hook(name, payload = {}) {
  const target = settings.hooks?.[name]?.[0]?.hooks?.[0];
  if (!target) return Promise.resolve({ status: 0, body: "" });
  const common = { session_id: sessionId, transcript_path: file, cwd: process.cwd(), permission_mode: mode };
  return post(target, { ...common, hook_event_name: name, ...payload }, (request) => {
    held = name === "PermissionRequest" ? request : held;
  });
}
/**
 * A request that can't connect, or is destroyed while it waits, resolves with status 0 and an
 * empty body instead of rejecting. `permitted` relies on that when the terminal answers first.
 */
function post(target, body, onRequest = () => {}) {
  return new Promise((resolve) => {
    const headers = { "content-type": "application/json", ...target.headers };
    const request = http.request(target.url, { method: "POST", headers }, async (response) => {
      let text = "";
      for await (const chunk of response) text += chunk;
      resolve({ status: response.statusCode, body: text });
    });
    request.on("error", () => resolve({ status: 0, body: "" }));
    request.end(JSON.stringify(body));
    onRequest(request);
  });
}
let held;

function status(figures = {}) {
  if (!settings.statusLine?.command) return;
  const child = spawn("sh", ["-c", settings.statusLine.command], { stdio: ["pipe", "ignore", "ignore"] });
  // The command may end without reading its input; without a listener, that write error would end
  // this program.
  child.stdin.on("error", () => {});
  const model = { id: "stand-in", display_name: "Stand-in" };
  const cost = { total_cost_usd: 0, total_lines_added: 0, total_lines_removed: 0 };
  child.stdin.end(JSON.stringify({ session_id: sessionId, transcript_path: file, model, cost, ...figures }));
}

// The office's tools: as real ones they are listed at the start, and called under this name.
const OFFICE_TOOL = "mcp__quillmoor__";
const office = option("--mcp-config") && JSON.parse(readFileSync(option("--mcp-config"), "utf8")).mcpServers.quillmoor;
async function askOffice(method, params = {}) {
  const headers = { accept: "application/json, text/event-stream", ...office.headers };
  const { body } = await post({ ...office, headers }, { jsonrpc: "2.0", id: 1, method, params });
  return body && JSON.parse(body).result;
}

// The screen: the conversation, then either a menu or the input box, last.
const lines = [];
const queue = [];
let box = "";
let menu = null;
/**
 * The running turn's own object. Code that waited compares it with the one it began with, to see
 * whether its turn was interrupted or ended meanwhile.
 */
let working = null;
/**
 * A screen given by the test, drawn instead of the conversation and the box. While it is set, keys
 * are reported but do nothing.
 */
let raw = null;

const footers = {
  default: "⏸ manual mode on",
  acceptEdits: "⏵⏵ accept edits on",
  plan: "⏸ plan mode on",
  auto: "⏵⏵ auto mode on",
  dontAsk: "⏵⏵ don't ask on",
};

/** From its second turn on the program guesses what comes next. */
const saidBefore = () => lines.filter((line) => line.startsWith("❯ ")).length > 1 && !working;

/**
 * Paints the whole screen from the state above, so whatever changes that state calls this
 * afterwards. The lower part is built first, and the conversation gets the rows left: of 30 rows,
 * a one-line box with its two rules and footer takes 4, which leaves the last 26 lines.
 */
function draw() {
  const { columns = 100, rows = 30 } = process.stdout;
  const rule = "─".repeat(columns);
  const isShell = box.startsWith("!");
  const boxed = (isShell ? box.slice(1) : box).split("\n");
  let below = [rule, ...boxed.map((line, n) => (n ? `  ${line}` : `${isShell ? "!" : "❯"}\u00a0${line}`)), rule];
  // An empty box shows a hint, in grey but for the letter under the cursor.
  const hint = queue.length ? "Press up to edit queued messages" : saidBefore() ? "run the tests" : "";
  // Index 1 is the box's first line only until the working line is put in front below, so the hint
  // has to be added before that.
  if (!box) below[1] += hint;
  below.push(
    isShell ? "  ! for shell mode" : `  ${footers[mode]} · ${working ? "esc to interrupt" : "? for shortcuts"}`,
  );
  if (working) below.unshift("✽ Effecting… ", "");
  if (menu) {
    const choice = (label, n) => ` ${n === menu.at ? "❯" : " "} ${menu.plain ? "" : `${n + 1}. `}${label}`;
    below = [rule, ...menu.head.map((line) => ` ${line}`), "", ...menu.options.map(choice), "", ` ${menu.hint}`];
  }
  const waiting = queue.length ? [...queue.map((text) => `❯ ${text}`), "  ⎿  Queued · ctrl+x ctrl+s to send now"] : [];
  const above = [...lines, ...waiting, ""].flatMap((line) => line.split("\n")).slice(-(rows - below.length));
  const shown = raw === null ? [...above, ...below] : raw.split("\n");
  const isHint = (line) => !box && hint && line === `❯\u00a0${hint}`;
  const grey = (line) => line.replace(/^(..)(.)(.*)/, "$1\x1b[7m$2\x1b[0;2m$3\x1b[0m");
  // Lines are cut to the width before colours go in, as escape sequences would count as letters
  // and could be cut in half.
  const cut = (line) => (isHint(line) ? grey(line.slice(0, columns)) : line.slice(0, columns));
  const drawn = shown.slice(0, rows).map((line) => `${cut(line)}\x1b[K`);
  // Draws over the old picture from the top left, clearing the rest of each line and then what is
  // below, all within one synchronized update so that no half-drawn screen shows.
  process.stdout.write(`\x1b[?2026h\x1b[H${drawn.join("\r\n")}\x1b[J\x1b[?2026l`);
}

/** Shows a menu and gives the chosen position, -1 after Esc, -2 when another menu took its place. */
function choose(head, options, extra = {}) {
  // A menu still open is settled with -2, or whoever waits for it would wait forever.
  menu?.resolve(-2);
  return new Promise((resolve) => {
    menu = { head, options, at: 0, hint: "enter to confirm · esc to cancel", resolve, ...extra };
    draw();
  });
}
function closeMenu(choice) {
  const { resolve } = menu;
  menu = null;
  draw();
  resolve(choice);
}

// One turn: what it was told, and what it does about it.
async function turn(text, waited = false) {
  // `said` tells whether the turn has led to anything yet, and `stop` lets a steered turn go on to
  // its end.
  const mine = { text, said: false, stop: null };
  working = mine;
  lines.push(`❯ ${text.replaceAll("\n", "\n  ")}`);
  draw();
  userSays(text);
  // Of what waited it told when that was typed.
  if (!waited) await hook("UserPromptSubmit", { prompt: text });
  tell({ event: "prompt", text });
  // Without a test the text itself holds the orders. With one, the turn stays open until endTurn
  // or interrupt calls `stop`; the check below then keeps a turn that is already over from ending
  // twice.
  if (!steered) await act(text, mine);
  else await new Promise((resolve) => (mine.stop = resolve));
  if (working === mine) await endTurn();
}

/**
 * What waits in the queue starts only once the Stop hook has been answered, so the hooks of two
 * turns don't mix.
 */
async function endTurn() {
  working?.stop?.();
  working = null;
  draw();
  status();
  await hook("Stop");
  next();
}

/** A shell command stands in the queue's record without its mark. */
const withoutMark = (text) => text.replace(/^!/, "");

/**
 * Empties the queue with a record for each text and joins them: "a" and "b" typed during a turn
 * become the single prompt "a\nb", or go back into the box as two lines.
 */
function unqueue(operation) {
  const texts = queue.splice(0);
  for (const text of texts) record({ type: "queue-operation", operation, content: withoutMark(text) });
  return texts.join("\n");
}

function next() {
  if (working || queue.length === 0) return;
  turn(unqueue("dequeue"), true);
}

function say(text) {
  if (working) working.said = true;
  lines.push(`● ${text}`);
  modelSays({ type: "text", text });
  draw();
}

/**
 * Carries out the lines in order, or echoes the text if none is an order. The turn is checked
 * before and after a wait: with "wait 500" and then "say bye", Esc during the wait means "bye" is
 * never said.
 */
async function act(text, mine) {
  const orders = text.split("\n").map((line) => line.match(/^(say|call|wait) (.*)$/));
  if (!orders.some(Boolean)) say(`You said: ${text}`);
  for (const [, word, rest] of orders.filter(Boolean)) {
    if (working !== mine) return;
    if (word === "wait") await new Promise((resolve) => setTimeout(resolve, Number(rest)));
    if (working !== mine) return;
    if (word === "say") say(rest);
    if (word === "call") await call(rest.split(" ")[0], JSON.parse(rest.slice(rest.indexOf(" "))));
  }
}

const asksFirst = new Set(["Bash", "Write", "Edit", "WebFetch"]);
/**
 * The transcript gets the call before any hook runs, and its result before PostToolUse, which a
 * refused call doesn't get. Only the default mode asks, and only for the tools listed above.
 */
async function call(name, input) {
  const id = `toolu_${randomUUID()}`;
  working.said = true;
  modelSays({ type: "tool_use", id, name, input });
  await hook("PreToolUse", { tool_name: name, tool_input: input, tool_use_id: id });
  const allowed = !asksFirst.has(name) || mode !== "default" || (await permitted(name, input));
  let content = allowed ? "done" : "The person refused this call.";
  if (allowed && office && name.startsWith(OFFICE_TOOL)) {
    const tool = name.slice(OFFICE_TOOL.length);
    ({ content } = await askOffice("tools/call", { name: tool, arguments: input }));
  }
  userSays([{ type: "tool_result", tool_use_id: id, content, is_error: !allowed }]);
  lines.push(allowed ? `● ${name}` : `● ${name} refused`);
  if (allowed) await hook("PostToolUse", { tool_name: name, tool_input: input, tool_use_id: id, tool_response: {} });
  tell({ event: "call", name, input, allowed });
}

/** Asks in the terminal and over the hook at once; the first answer counts. */
async function permitted(name, input) {
  const head = [`${name} command`, String(input.command ?? input.file_path ?? ""), "", "Do you want to proceed?"];
  // A choice in the terminal destroys the open hook request, which then resolves empty. Anything
  // but the first option refuses, Esc included.
  const here = choose(head, ["Yes", "No"]).then((choice) => {
    held?.destroy();
    return choice === 0;
  });
  const there = hook("PermissionRequest", { tool_name: name, tool_input: input }).then(({ body }) => {
    const behavior = body && JSON.parse(body).hookSpecificOutput?.decision?.behavior;
    // The hook's answer closes the menu as a key would, which settles `here`. An empty or
    // undecided answer leaves the menu to the person.
    if (behavior && menu) closeMenu(behavior === "allow" ? 0 : 1);
  });
  const answer = await here;
  await there;
  return answer;
}

/**
 * No Stop hook runs here: `working` is cleared first, so the turn that `stop` releases finds it is
 * no longer the current one and ends quietly. What was queued starts right away.
 */
function interrupt() {
  const stopped = working;
  working = null;
  lines.push("  ⎿  Interrupted · What should Claude do instead?");
  // What led to nothing yet goes back into the box.
  if (!stopped.said && queue.length === 0) box = stopped.text + box;
  else userSays("[Request interrupted by user]");
  stopped.stop?.();
  draw();
  next();
}

// Keys.
function submit() {
  const text = box.trim();
  box = "";
  if (text === "/clear") {
    // A new id and file begin a new chain. The file itself appears with the first record.
    sessionId = randomUUID();
    file = fileIn(ownFolder, sessionId);
    parentUuid = null;
    lines.length = 0;
    status();
  } else if (text === "/plan") {
    mode = "plan";
    // Behind a turn, or behind what waited for it and is about to begin.
  } else if (text && (working || queue.length)) {
    queue.push(text);
    // The hook is told now, while the text waits; the turn that later takes it from the queue is
    // started as `waited` and doesn't tell it again.
    hook("UserPromptSubmit", { prompt: text });
    record({ type: "queue-operation", operation: "enqueue", content: withoutMark(text) });
  } else if (text) turn(text);
  draw();
}

/**
 * The order of the cases matters: an Enter to be ignored goes first, then an open menu takes all
 * keys, and only then the box. Enter behind a backslash makes a new line. Ctrl+U clears the last
 * line and, pressed again, the line break: "one\ntwo" becomes "one\n", then "one".
 */
function press(key) {
  if (key === "\r" && deaf > 0) deaf--;
  else if (menu) {
    if (key === "\r") closeMenu(menu.at);
    else if (key === "\x1b") closeMenu(-1);
    else if (key === "\x1b[A") menu.at = Math.max(0, menu.at - 1);
    else if (key === "\x1b[B") menu.at = Math.min(menu.options.length - 1, menu.at + 1);
  } else if (key === "\r" && box.endsWith("\\")) box = `${box.slice(0, -1)}\n`;
  else if (key === "\r") submit();
  else if (key === "\x15" || key === "\x1b[117;5u")
    box = box.endsWith("\n") ? box.slice(0, -1) : box.slice(0, box.lastIndexOf("\n") + 1);
  else if (key === "\x7f") box = box.slice(0, -1);
  else if (key === "\x1b[Z") mode = modes[(modes.indexOf(mode) + 1) % modes.length];
  else if (key === "\x1b[A" && queue.length) box = unqueue("popAll");
  else if ((key === "\x1b" || key === "\x03") && working) interrupt();
  else if (key >= " " && key !== "\x7f" && key[0] !== "\x1b") box += key;
}

/**
 * Input not yet taken apart, kept between chunks because a long paste can arrive in several.
 */
let unread = "";
/**
 * How many of the next Enters are swallowed, as set by the test.
 */
let deaf = 0;
function keys(data) {
  tell({ event: "keys", at: Date.now(), data });
  if (raw !== null) return;
  unread += data;
  while (unread) {
    // Pasted text goes into the box whole, so its line breaks don't submit. Until the closing mark
    // has come, everything stays in `unread`. With a menu open the paste is dropped.
    if (unread.startsWith("\x1b[200~")) {
      const end = unread.indexOf("\x1b[201~");
      if (end < 0) return;
      if (!menu) box += unread.slice(6, end);
      unread = unread.slice(end + 6);
    } else {
      // Takes one key at a time: a whole escape sequence, a terminal's reply up to its bell, or a
      // single character; the u flag keeps an emoji in one piece.
      const key = unread.match(/^(?:\x1b\[[0-9;?]*[A-Za-z~]|\x1b\][^\x07]*\x07|[\s\S])/u)[0];
      unread = unread.slice(key.length);
      press(key);
    }
  }
  draw();
}

// The test's hand.
let control = null;
let steered = false;
const tell = (message) => control?.write(`${JSON.stringify(message)}\n`);

async function begin({ trust = false, steer = false } = {}) {
  steered = steer;
  if (trust) {
    const head = ["Trust this folder?", "", process.cwd(), "", "Files here can run code without asking."];
    // The cursor starts on "No, exit", so an Enter sent blindly ends the program; one step down
    // comes first to trust the folder.
    const answer = await choose(head, ["No, exit", "Yes, I trust this folder"], { plain: true });
    if (answer !== 1) process.exit(1);
  }
  draw();
  status();
  if (office) await askOffice("tools/list");
}

/**
 * What a test can send, by the name in `do`. Nobody awaits these, so a later order runs while an
 * earlier one, such as a call waiting for permission, is still open.
 */
const orders = {
  begin,
  screen: ({ text }) => {
    raw = text;
    draw();
  },
  box: () => {
    raw = null;
    draw();
  },
  write: ({ data }) => process.stdout.write(data),
  deaf: ({ enters }) => {
    deaf = enters;
  },
  say: ({ text }) => say(text),
  call: ({ name, input }) => call(name, input),
  choose: ({ head, options }) => choose(head, options).then((choice) => tell({ event: "chosen", choice })),
  done: () => endTurn(),
  hook: async ({ id, name, payload }) => tell({ event: "answer", id, ...(await hook(name, payload)) }),
  status: ({ figures }) => status(figures),
  record: ({ fields }) => record(fields),
  exit: ({ code, last }) => {
    if (last) process.stdout.write(`\r\n${last}\r\n`);
    process.exit(code ?? 0);
  },
};

process.stdin.setRawMode(true);
process.stdin.setEncoding("utf8");
process.stdin.on("data", keys);
process.stdout.on("resize", draw);
// Turns on bracketed paste, whose marks `keys` looks for, and clears the screen.
process.stdout.write("\x1b[?2004h\x1b[2J");

if (process.env.STANDIN) {
  // With a test at the other end nothing is drawn until it sends "begin"; this side just reports
  // its start.
  control = net.connect(Number(process.env.STANDIN), "127.0.0.1");
  control.setEncoding("utf8");
  let rest = "";
  control.on("data", (chunk) => {
    const parts = (rest + chunk).split("\n");
    // A chunk can end in the middle of a line, so the last piece is kept for the next one; after a
    // full line it is empty.
    rest = parts.pop();
    for (const part of parts) {
      const order = JSON.parse(part);
      orders[order.do](order);
    }
  });
  control.on("error", () => process.exit(1));
  // When the test goes away the program ends too, rather than staying behind in its terminal.
  control.on("close", () => process.exit(1));
  tell({ event: "start", pid: process.pid, args, cwd: process.cwd(), env: process.env, sessionId });
} else begin({ trust: Boolean(process.env.STANDIN_TRUST) });
