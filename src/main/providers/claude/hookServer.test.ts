import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import http from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentEvent, PermissionCard } from "../../../shared/events";
import { isLooser } from "../../../shared/modes";
import { plainApp } from "../fixture";
import type { EventHandle } from "../provider";
import { startHookServer } from "./hookServer";

let hooks: EventHandle;
let seen: string[];
let cards: PermissionCard[];

beforeEach(async () => {
  seen = [];
  cards = [];
  // An activity is noted by its kind and other events by their type, so entries read "a idle" or
  // "a plan".
  const word = (event: AgentEvent) => (event.type === "activity" ? event.activity : event.type);
  hooks = await startHookServer({
    ...plainApp,
    // Two tokens lead to agent a, so a test can let the same agent begin a second launch. An
    // unknown token gives null.
    agentForToken: (token) => ({ "token-a": "a", "token-b": "b", "token-a2": "a" })[token] ?? null,
    onEvent: (event) => void seen.push(`${event.agentId} ${word(event)}`),
    onPermission: (card) => void cards.push(card),
    // Notes the card by its place in the list, since ids are random: "settled 0" is the first card
    // shown.
    onPermissionSettled: (id) => void seen.push(`settled ${cards.findIndex((card) => card.id === id)}`),
    isAllowed: (_agent, tool) => tool === "mcp__quillmoor__todo_add",
    // The person wants to be asked first.
    mustAskPerson: async (_agent, whats, mode = "default") => isLooser(mode, "default", whats),
    onPlanWritten: (agent, { added, removed }) => void seen.push(`${agent} plan +${added} -${removed}`),
    onStatus: (reading) => void seen.push(`status ${reading.sessionId}`),
    // Just /p/free may be edited at once; other files get a reason to wait.
    blockEdit: (_agent, file) => (file === "/p/free" ? null : "Wait."),
    // The prompt's text picks the case, and isFromTimer is asked for one prompt alone, so the
    // tests can tell who is taken for its sender.
    reminderFor: async (_agent, prompt, { isFromTimer }) => {
      if (prompt === "who says it?") return (await isFromTimer()) ? "The program." : "Somebody.";
      if (prompt === "fail") throw new Error("a fault of the app");
      return prompt === "remind" ? "Mind the gap." : null;
    },
  });
});
// One test closes the server itself, so closing it a second time has to work.
afterEach(() => hooks.close());

interface Reply {
  status: number;
  body: string;
}

function post(
  path: string,
  body: unknown,
  headers: Record<string, string> = {},
  onRequest?: (req: http.ClientRequest) => void,
) {
  return new Promise<Reply>((resolve, reject) => {
    // The server's address ends in /hook; replacing that reaches other paths and keeps the port.
    const url = hooks.url().replace("/hook", path);
    // Given headers come last, so a test can replace the token or the host.
    const all = { authorization: "Bearer token-a", ...headers };
    const request = http.request(url, { method: "POST", headers: all }, async (response) => {
      let text = "";
      for await (const chunk of response) text += chunk;
      resolve({ status: response.statusCode!, body: text });
    });
    request.on("error", reject);
    // Text goes out as it is, which lets a test send broken JSON.
    request.end(typeof body === "string" ? body : JSON.stringify(body));
    // Hands out the open request, so that a test can break the connection while the answer is
    // pending.
    onRequest?.(request);
  });
}

/**
 * The additions come last and may replace the session too.
 */
const hook = (name: string, more = {}) => ({ session_id: "s", hook_event_name: name, ...more });
const bash = { tool_name: "Bash", tool_input: { command: "ls" } };

/** Sends all reports and ends before anybody has taken one. */
const CALLER = `
  const [body, ...urls] = process.argv.slice(1);
  const send = (url) => new Promise((done) => {
    const { host, hostname, port } = new URL(url);
    const head = ["POST /hook HTTP/1.1", "host: " + host, "authorization: Bearer token-a", "content-length: " + body.length];
    require("net").connect(port, hostname).end(head.join("\\r\\n") + "\\r\\n\\r\\n" + body, done);
  });
  Promise.all(urls.map(send)).then(() => process.exit());`;

test("where the app is busy, the reports of many agents don't wait for each other", async () => {
  const urls = Array.from({ length: 64 }, hooks.url);
  // This call blocks the test's own process, and with it the server, until the child has ended. So
  // 64 finished reports lie waiting at once when the server gets to run again.
  execFileSync(process.execPath, ["-e", CALLER, JSON.stringify(hook("Stop")), ...urls]);
  let turns = 0;
  // Counts the rounds of the event loop until the reports are in. Taking one per round would need
  // about 64 rounds; the test demands fewer than 32.
  for (; seen.length < urls.length; turns++) await nextTurn();
  expect(turns).toBeLessThan(urls.length / 2);
});

describe("who may report", () => {
  test.each([
    ["an agent", "/hook", {}, 200],
    ["no token", "/hook", { authorization: "" }, 401],
    ["another token", "/hook", { authorization: "Bearer nobody" }, 401],
    ["a web page", "/hook", { origin: "http://evil.example" }, 403],
    ["a host name that was made to point here", "/hook", { host: "evil.example" }, 403],
    ["another path", "/hook?x=1", {}, 404],
  ])("%s", async (_who, path, headers, status) => {
    // A notification of no special kind brings no event, so the status code alone tells who was
    // let in.
    expect((await post(path, hook("Notification"), headers)).status).toBe(status);
  });

  test("what isn't JSON, or no status, is refused", async () => {
    expect((await post("/hook", "{")).status).toBe(400);
    expect((await post("/status", { model: "x" })).status).toBe(400);
    expect(await post("/status", { session_id: "s", model: { display_name: "Opus" } })).toEqual({
      status: 200,
      body: "Quillmoor · Opus",
    });
    // The two refused posts have left no trace; only the good status reached the app.
    expect(seen).toEqual(["status s"]);
  });

  test("a body without end is not read to it", async () => {
    const tooMuch = "x".repeat(11 * 1024 * 1024);
    // The server may cut the connection while the client still writes. Then there is no reply but
    // an error code, and either outcome counts as a refusal.
    const reply = await post("/hook", tooMuch).catch((error) => error.code);
    expect(reply.status ?? reply).toSatisfy(
      (what: unknown) => what === 413 || what === "EPIPE" || what === "ECONNRESET",
    );
  });
});

// Without a patch the lines of the content count as added, blank ones too: "a\n\nb\nc" gives 4.
// With a patch its signs count: one kept, one removed and two added lines give +2 -1.
test.each([
  [
    "a new plan in its task's folder",
    "/shop/.quillmoor/plan.md",
    { content: "a\n\nb\nc", structuredPatch: [] },
    "+4 -0",
  ],
  [
    "its program's own plan",
    "/home/.claude/plans/x.md",
    { structuredPatch: [{ lines: [" a", "-b", "+c", "+d"] }] },
    "+2 -1",
  ],
  ["any other file", "/shop/plan.md", { content: "a", structuredPatch: [] }, undefined],
])("the lines of %s are told apart", async (_what, file_path, tool_response, lines) => {
  const transcript_path = "/home/.claude/projects/shop/s.jsonl";
  await post(
    "/hook",
    hook("PostToolUse", { tool_name: "Write", tool_input: { file_path }, tool_response, transcript_path }),
  );
  expect(seen.filter((what) => what.includes("plan"))).toEqual(lines ? [`a plan ${lines}`] : []);
});

describe("a held permission", () => {
  // Sends a permission request and returns once its card is there. The reply can't be awaited
  // here, as it stays open until somebody decides. Inside an object it isn't awaited by accident
  // either, which a bare promise returned from an async function would be.
  async function ask(more = {}) {
    let request: http.ClientRequest | undefined;
    const before = cards.length;
    const reply = post("/hook", hook("PermissionRequest", { ...bash, ...more }), {}, (req) => (request = req));
    // Catches at once, because a broken connection would otherwise be an unhandled rejection
    // before the test looks at the reply.
    const failed = reply.catch((error) => error.code);
    await vi.waitFor(() => expect(cards).toHaveLength(before + 1));
    return { reply: failed, request: request!, card: cards[before]! };
  }
  const empty = { status: 200, body: "" };

  test("is decided by the person, however long that takes", async () => {
    // Faked before the request, so that a time limit set for it would run on this clock. Twenty
    // days are 1,728,000,000 ms, still within the roughly 24.8 days that a timer can hold.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const { reply, card } = await ask();
    vi.advanceTimersByTime(20 * 24 * 3_600_000);
    vi.useRealTimers();
    // The choice of an option is no answer to a permission, so the request stays held.
    hooks.decide(card.id, { option: 1 });
    expect(hooks.hasPending("a")).toBe(true);
    hooks.decide(card.id, "allow");
    // The first decision has removed the request; the second finds nothing and must change
    // nothing.
    hooks.decide(card.id, "deny");
    expect(JSON.parse(((await reply) as Reply).body)).toEqual({
      hookSpecificOutput: { hookEventName: "PermissionRequest", decision: { behavior: "allow" } },
    });
    // The card goes before the tool is reported as running. Reported the other way round, the open
    // request would turn that report into "permission" again.
    expect(seen).toEqual(["a permission", "settled 0", "a running"]);
  });

  // Whichever of them comes, and whatever comes after it, the card goes once.
  test.each<[string, (ask: { request: http.ClientRequest }) => unknown]>([
    ["its tool ran", () => post("/hook", hook("PostToolUse", { ...bash, tool_use_id: "t1" }))],
    ["the turn ended", () => post("/hook", hook("Stop"))],
    ["it was answered in the terminal", () => hooks.dismiss("a")],
    ["the program gave up", ({ request }) => request.destroy()],
    ["the app ends", () => hooks.close()],
  ])("ends without an answer when %s", async (_why, finish) => {
    // The request below names no call id. The server learns t1 from this report and finds it again
    // by the equal tool and input, which is what lets the later end of t1 settle the request.
    await post("/hook", hook("PreToolUse", { ...bash, tool_use_id: "t1" }));
    const asked = await ask();
    // Neither the end of another agent's turn nor the end of a different call may touch this
    // request.
    await post("/hook", hook("Stop"), { authorization: "Bearer token-b" });
    await post("/hook", hook("PostToolUse", { ...bash, tool_use_id: "t0" }));
    expect(hooks.hasPending("a")).toBe(true);
    await finish(asked);
    await vi.waitFor(() => expect(hooks.hasPending("a")).toBe(false));
    // The server ends the request with an empty body, which leaves the question to the terminal.
    // Where the client itself broke off, there is only the error code.
    expect([empty, "ECONNRESET"]).toContainEqual(await asked.reply);
    // The late decision and the dismissal find no request, so the card isn't settled twice.
    hooks.decide(asked.card.id, "allow");
    hooks.dismiss("a");
    expect(seen.filter((what) => what === "settled 0")).toHaveLength(1);
  });

  test("of a subagent outlasts the turn and the conversation that began it, and what is answered in the terminal", async () => {
    // With an agent_id the request belongs to a subagent, which may go on in the background after
    // its agent's turn. What ends the agent's own requests passes it by.
    const { request } = await ask({ agent_id: "sub" });
    await post("/hook", hook("Stop"));
    await post("/hook", hook("UserPromptSubmit"));
    hooks.dismiss("a");
    await post("/hook", hook("SessionEnd", { reason: "clear" }));
    expect(hooks.hasPending("a")).toBe(true);
    // Once the subagent's connection breaks, nobody waits for the answer, and the card has to go.
    request.destroy();
    await vi.waitFor(() => expect(seen.filter((what) => what === "settled 0")).toHaveLength(1));
  });

  test("stays while a message is queued, and while another one is answered", async () => {
    await post("/hook", hook("PreToolUse", { ...bash, prompt_id: "p1" }));
    const first = await ask({ prompt_id: "p1" });
    const second = await ask({ prompt_id: "p1" });
    // It carries the id of the running turn, so it is a message put into the queue and no new
    // turn. A new turn would have ended both requests.
    await post("/hook", hook("UserPromptSubmit", { prompt: "and then?", prompt_id: "p1" }));
    hooks.decide(first.card.id, "allow");
    await post("/hook", hook("PostToolUse", { ...bash, prompt_id: "p1" }));
    // While the second request is open, reports of the agent's own work are turned into
    // "permission". So "running" after the allowed call and "thinking" after its end must not
    // show. The first entry is left out because it is the call before any request.
    expect(new Set(seen.slice(1))).toEqual(new Set(["a permission", "settled 0"]));
    hooks.decide(second.card.id, "deny");
    // With the last request gone, the agent's real activity shows again.
    expect(seen.slice(-2)).toEqual(["settled 1", "a thinking"]);
  });

  // The commands are equal in both cases. Subagents differ by their id, which is part of what
  // calls are compared by. For one agent the order decides: the first request takes t1, the second
  // t2, since a call that has asked is no longer looked at.
  test.each([
    ["two subagents", { agent_id: "one" }, { agent_id: "two" }],
    ["one agent, side by side", {}, {}],
  ])("ends with its own call, not with an equal one of %s", async (_whose, one, other) => {
    // Both calls are announced before either asks; otherwise there would be nothing to mix up.
    for (const [whose, tool_use_id] of [
      [one, "t1"],
      [other, "t2"],
    ] as const)
      await post("/hook", hook("PreToolUse", { ...bash, ...whose, tool_use_id }));
    for (const whose of [one, other]) await ask(whose);
    await post("/hook", hook("PostToolUse", { ...bash, ...one, tool_use_id: "t1" }));
    expect(seen.filter((what) => what.startsWith("settled"))).toEqual(["settled 0"]);
  });

  test("shows everything that would run", async () => {
    // Far longer than the 60 characters of the status line, with the part that matters at its end.
    const command = `echo ${"x".repeat(500)} && rm -rf build`;
    const { card } = await ask({ tool_input: { command, description: "Say x" } });
    // The command stands alone: the harmless description is not what the person decides on.
    expect(card.detail).toBe(command);
  });

  test("is nobody's business for an allowed tool that the program asks about only because it plans", async () => {
    const about = (tool_name: string) => hook("PermissionRequest", { permission_mode: "plan", tool_name });
    const { body } = await post("/hook", about("mcp__quillmoor__todo_add"));
    // Allowed at once and without a card, because the app already allows this tool and the program
    // asks just for being in plan mode.
    expect(JSON.parse(body).hookSpecificOutput.decision).toEqual({ behavior: "allow" });
    expect(cards).toEqual([]);
    // Each condition alone is not enough: the allowed tool outside plan mode gets a card, and so
    // does Bash within it.
    await ask({ permission_mode: "default", tool_name: "mcp__quillmoor__todo_add" });
    await ask({ permission_mode: "plan" });
    await vi.waitFor(() => expect(cards).toHaveLength(2));
  });

  test("is left to the program where it has a menu of its own", async () => {
    // The empty answer lets the program show its own menu. The office still learns that the agent
    // waits, but gets no card for it.
    expect(await post("/hook", hook("PermissionRequest", { tool_name: "ExitPlanMode" }))).toEqual(empty);
    expect(seen).toEqual(["a permission"]);
    expect(cards).toEqual([]);
  });
});

test("a session that was split off into the background is not taken for the agent's own", async () => {
  const config = mkdtempSync(join(tmpdir(), "claude-"));
  const from = (id: string) => ({ session_id: id, transcript_path: join(config, "projects", "-p", `${id}.jsonl`) });
  // Folders under jobs are named by the first eight characters of a session id. The own session
  // has one as well, so the folder alone can't decide; that this session reported first counts
  // too.
  const [own, split, cleared] = [from("11111111-own"), from("22222222-split"), from("33333333-cleared")];
  // The launched one may have run in the background once.
  for (const name of ["11111111", "22222222"]) mkdirSync(join(config, "jobs", name), { recursive: true });
  try {
    await post("/status", own);
    await post("/status", split);
    await post("/hook", hook("UserPromptSubmit", split));
    const asked = post("/hook", hook("PermissionRequest", { ...bash, ...split }));
    // The split session may still ask, but its card carries the own session's id.
    await vi.waitFor(() => expect(cards).toMatchObject([{ agentId: "a", sessionId: "11111111-own" }]));
    // The own turn ends while the split session's request is open. That neither settles the
    // request nor hides the idle state behind it.
    await post("/hook", hook("Stop", own));
    await post("/hook", hook("SessionEnd", split));
    hooks.decide(cards[0]!.id, "allow");
    expect((await asked).body).toContain("allow");
    // A further session without a job folder is taken as the agent's own, as after clearing a
    // conversation. The status, prompt and end of the split one are missing from the list.
    await post("/status", cleared);
    expect(seen.filter((what) => /status|idle/.test(what))).toEqual([
      "status 11111111-own",
      "a idle",
      "status 33333333-cleared",
    ]);
  } finally {
    rmSync(config, { recursive: true });
  }
});

describe("the end of a turn", () => {
  // Made while the tests are being collected, so it exists before the first of them runs. The
  // files in it have different names and don't mix.
  const folder = mkdtempSync(join(tmpdir(), "claude-"));
  afterAll(() => rmSync(folder, { recursive: true }));
  // One line of a conversation as the program writes it. Without content, as for "dequeue", the
  // field is left out.
  const change = (operation: string, content?: string) =>
    `${JSON.stringify({ type: "queue-operation", operation, content, timestamp: new Date().toISOString() })}\n`;

  // The changes are those written after the turn has been reported as ended. Only a message that
  // still waits and is no command keeps the agent thinking.
  test.each<[string, string[][], string]>([
    ["nothing else was said", [], "idle"],
    ["a message waits", [["enqueue", "and then?"]], "thinking"],
    [
      "a message went into the turn",
      [
        ["enqueue", "and then?"],
        ["remove", "and then?"],
      ],
      "idle",
    ],
    ["a command waits, which may begin no turn", [["enqueue", "/clear"]], "idle"],
  ])("when %s", async (_what, changes, activity) => {
    const transcript_path = join(folder, `${randomUUID()}.jsonl`);
    const told = (name: string, more = {}) => post("/hook", hook(name, { transcript_path, prompt_id: "p1", ...more }));
    // What an earlier run left in its queue is nobody's.
    writeFileSync(transcript_path, change("enqueue", "long ago"));
    // The server notes the file's size here and reads on from there, so "long ago" doesn't count.
    await told("UserPromptSubmit");
    // The same prompt id again means a queued message. Its arrival makes the server wait at the
    // turn's end, as the conversation may not show it yet.
    if (changes.length) await told("UserPromptSubmit");
    // Not awaited: the server holds back its answer while it looks for a queued message, and the
    // lines below have to arrive in that time.
    const ended = told("Stop");
    // The program writes late.
    for (const [operation, content] of changes) appendFileSync(transcript_path, change(operation!, content));
    await ended;
    // The queued prompt adds no second "thinking", since it begins no turn.
    expect(seen).toEqual(["a thinking", `a ${activity}`]);
    // The next program begins with an empty queue.
    const next = { authorization: "Bearer token-a2" };
    // The other token means a new launch, which starts at the file's present end. The message that
    // still waits in the second case is therefore forgotten.
    for (const name of ["UserPromptSubmit", "Stop"])
      await post("/hook", hook(name, { transcript_path, prompt_id: "p2" }), next);
    expect(seen.at(-1)).toBe("a idle");
  });

  test("when a message waits that was said before the conversation began", async () => {
    const [old, cleared] = ["old", "cleared"].map((name) => join(folder, `${name}.jsonl`));
    // The path also serves as session and prompt id, so the two files are two conversations, each
    // with a turn of its own.
    const told = (name: string, transcript_path?: string) =>
      post("/hook", hook(name, { transcript_path, session_id: transcript_path, prompt_id: transcript_path }));
    writeFileSync(old!, "");
    await told("UserPromptSubmit", old);
    // Of the three queued texts the first, /clear, is taken out by the next line, which leaves a
    // and b.
    appendFileSync(old!, change("enqueue", "/clear") + change("enqueue", "a") + change("enqueue", "b"));
    appendFileSync(old!, change("dequeue"));
    // Written before the server hears of this file. A conversation new to a known launch is read
    // from its beginning, so this line counts and takes out a; b still waits.
    writeFileSync(cleared!, change("dequeue"));
    await told("UserPromptSubmit", cleared);
    await told("Stop", cleared);
    expect(seen.at(-1)).toBe("a thinking");
    // Takes out b. The queue spans both files and is now empty, so the same report ends in idle.
    appendFileSync(cleared!, change("dequeue"));
    await told("Stop", cleared);
    expect(seen.at(-1)).toBe("a idle");
  });

  test("when the last message began its turn, but nothing tells that it left the queue", async () => {
    const transcript_path = join(folder, `${randomUUID()}.jsonl`);
    writeFileSync(transcript_path, "");
    const told = (name: string) => post("/hook", hook(name, { transcript_path, prompt_id: name }));
    await told("UserPromptSubmit");
    const queued = change("enqueue", "a");
    // Not a moment before it was queued.
    const timestamp = new Date().toISOString();
    // A user message with the queued text is the sole sign that it left the queue. Were it
    // ignored, "a" would seem to wait and the agent would stay thinking.
    const begun = { type: "user", timestamp, sentAtMs: Date.now(), uuid: "1", message: { role: "user", content: "a" } };
    appendFileSync(transcript_path, `${queued}${JSON.stringify(begun)}\n`);
    await told("Stop");
    expect(seen.at(-1)).toBe("a idle");
  });
});

describe("what the program is told", () => {
  // Makes /home/ann/.claude the config folder, so the plans folder in it holds the program's own
  // plans.
  const transcript_path = "/home/ann/.claude/projects/-p/s.jsonl";
  const edit = (file_path: string) =>
    hook("PreToolUse", { tool_name: "Write", tool_input: { file_path }, cwd: "/p", transcript_path });
  test("an edit that has to wait is refused, any other goes on", async () => {
    expect((await post("/hook", edit("/p/held"))).body).toContain('"permissionDecision":"deny"');
    expect((await post("/hook", edit("/p/free"))).body).toBe("");
    // The program's own plan is no work.
    expect((await post("/hook", edit("/home/ann/.claude/plans/a-door.md"))).body).toBe("");
    // In plan mode the project's plans folder is open too, while other files of the project still
    // have to wait.
    const planning = (file: string) => post("/hook", { ...edit(file), permission_mode: "plan" });
    expect((await planning("/p/docs/plans/a-door.md")).body).toBe("");
    expect((await planning("/p/door.ts")).body).toContain("Wait.");
    // The exception is for plans, not for the whole config folder.
    expect((await post("/hook", edit("/home/ann/.claude/settings.json"))).body).toContain("deny");
  });

  test("the person is asked where the mode of the program goes past their word, but not about its own plan", async () => {
    const call = async (tool_name: string, tool_input: object, permission_mode: string) =>
      (await post("/hook", { ...hook("PreToolUse", { tool_name, tool_input, transcript_path }), permission_mode }))
        .body;
    const ask = '"permissionDecision":"ask"';
    // This file is free to edit, so the question comes from the mode alone: acceptEdits would
    // write without asking.
    expect(await call("Write", { file_path: "/p/free" }, "acceptEdits")).toContain(ask);
    // That mode loosens edits and not commands; auto loosens commands as well, so the same call
    // asks there.
    expect(await call("Bash", { command: "ls" }, "acceptEdits")).toBe("");
    expect(await call("Bash", { command: "ls" }, "auto")).toContain(ask);
    expect(await call("EnterPlanMode", {}, "default")).toContain(ask);
    expect(await call("Write", { file_path: "/home/ann/.claude/plans/a-door.md" }, "acceptEdits")).toBe("");
    // Reading changes nothing, so even auto goes no further than the person's word.
    expect(await call("Read", { file_path: "/p/free" }, "auto")).toBe("");
  });

  test("a reminder goes with a prompt; a fault of the app stops nothing", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    // The program marks what was typed in one go.
    const pasted = '<pasted_content id="37b2">\nremind\n</pasted_content id="37b2">';
    // The reminder is for the exact prompt "remind", so the marks around it have to be gone before
    // the app sees the text.
    expect((await post("/hook", hook("UserPromptSubmit", { prompt: pasted }))).body).toContain("Mind the gap.");
    // The app's part throws here. The program still gets a good status and an empty body, and the
    // prompt goes on.
    expect(await post("/hook", hook("UserPromptSubmit", { prompt: "fail" }))).toEqual({ status: 200, body: "" });
  });

  test("what the program says by itself after a usage limit isn't the person's", async () => {
    const says = async () => (await post("/hook", hook("UserPromptSubmit", { prompt: "who says it?" }))).body;
    // Announces that the next prompt comes from the program itself.
    await post("/hook", hook("Notification", { notification_type: "quota_auto_resume_fired" }));
    expect(await says()).toContain("The program.");
    // The notice is used up by one prompt; the same text again counts as somebody else's.
    expect(await says()).toContain("Somebody.");
  });
});
