// What the program's reports mean: hooks, status lines, telemetry.
import { describe, expect, test } from "vitest";
import type { ActivityEvent } from "../../../shared/events";
import { describeTool, normalize, planSteps, questionsOf, wholeCall } from "./hookEvents";
import { parseStatus, statusText } from "./statusLine";
import { parseOtlpLogs, parseOtlpPrices, parseOtlpReadings } from "./telemetry";

/**
 * The least that a report needs here, a session and the hook's name. `more` is spread last, so a
 * case adds fields or replaces one of these two.
 */
const event = (name: string, more = {}) => normalize({ session_id: "s", hook_event_name: name, ...more });

describe("hook events", () => {
  // toMatchObject compares the named fields alone, so each case lists just what it is about and
  // the event may carry more. The path /a/b.ts, for instance, has to come out as b.ts.
  test.each([
    [{ tool_name: "MultiEdit" }, { activity: "thinking", tool: "MultiEdit" }],
    [
      { tool_name: "Edit", tool_input: { file_path: "/a/b.ts" } },
      { activity: "implementing", detail: "b.ts" },
    ],
    [
      { tool_name: "LSP", agent_id: "sub" },
      { activity: "researching", subagentId: "sub" },
    ],
    [
      { tool_name: "mcp__docs__search", permission_mode: "plan" },
      { activity: "thinking", mode: "plan" },
    ],
    [
      { tool_name: "SendMessage", tool_input: { to: "ann", message: "hi" } },
      { target: "ann", detail: "→ ann: hi" },
    ],
    [
      { tool_name: "ExitPlanMode", tool_input: { plan: "1. Go" } },
      { type: "plan", steps: ["Go"] },
    ],
  ])("a tool call %j", (call, expected) => expect(event("PreToolUse", call)).toMatchObject(expected));

  // The cast only quiets the types: normalize can also return null, and then reading `sent` throws
  // and fails the case.
  const ran = (command: string, more = {}) => {
    const done = event("PostToolUse", { tool_name: "Bash", tool_input: { command }, ...more }) as ActivityEvent;
    return done.sent;
  };
  // Words inside a quoted message don't count, and of several steps in a chain the furthest one is
  // told: a push after a commit gives "push", a pull request after a push gives "pr". The nine
  // paths take 162 characters, so the commit has to be found far behind the 60 that describeTool
  // keeps. Longer words such as commit-tree and pushd must not match.
  test.each([
    ["git commit -m 'Round once, then git push'", "commit"],
    [`git add ${"src/cart/total.ts ".repeat(9)} && git commit -m x`, "commit"],
    ['git commit -m x && git -C "My shop" push -u origin totals', "push"],
    ["git push && gh pr create --fill", "pr"],
    ["git commit-tree HEAD; git status; git pushd", undefined],
  ])("%s sends off: %s", (command, sent) => expect(ran(command)).toBe(sent));

  test("only the agent's own command, once it has ended well, sends something off", () => {
    // A command moved to the background or interrupted also reports PostToolUse, so the hook's
    // name alone doesn't prove that the push went through.
    const unfinished = [{ backgroundTaskId: "b1" }, { interrupted: true }].map((answer) =>
      ran("git push", { tool_response: answer }),
    );
    expect([...unfinished, ran("git push", { agent_id: "sub" })]).toEqual([undefined, undefined, undefined]);
    const call = { tool_name: "Bash", tool_input: { command: "git push" } };
    // Stricter than undefined: the key itself must be absent before the call has run and after it
    // has failed.
    for (const hook of ["PreToolUse", "PostToolUseFailure"]) expect(event(hook, call)).not.toHaveProperty("sent");
  });

  const task = (type: string, status = "running") => ({ id: "b1", type, status });
  // The template joins the list of subagent ids with the number of commands. One shell and one
  // running subagent give "b1 1"; had the completed one stayed in, it would read "b1,b1 1".
  // Without any tasks the list is empty, hence " 0" with nothing before the space.
  test.each([
    ["Stop", { background_tasks: [task("shell"), task("subagent"), task("subagent", "completed")] }, "b1 1"],
    ["Stop", {}, " 0"],
  ])("%s %j leaves %s at work", (name, more, expected) => {
    const { background } = event(name, more) as ActivityEvent;
    expect(`${background?.subagents} ${background?.commands}`).toBe(expected);
  });

  // `error` wins over `error_type`, underscores become spaces, and with neither the detail is
  // plain "error". Compacting by hand leaves the agent idle, while an automatic one happens amid
  // work, so it goes on thinking.
  test.each([
    ["StopFailure", { error: "rate_limit", error_type: "x" }, { activity: "blocked", detail: "rate limit" }],
    ["StopFailure", { error_type: "server_error" }, { detail: "server error" }],
    ["StopFailure", {}, { detail: "error" }],
    ["PostCompact", { trigger: "manual" }, { activity: "idle" }],
    ["PostCompact", { trigger: "auto" }, { activity: "thinking" }],
    ["SubagentStart", { agent_id: "x" }, { type: "subagent-start", subagentType: "agent" }],
  ])("%s %j", (name, more, expected) => expect(event(name, more)).toMatchObject(expected));

  test("tasks", () => {
    const made = { tool_name: "TaskCreate", tool_input: { subject: "Walls" }, tool_response: { task: { id: "3" } } };
    // The id comes from the tool's response, since the input of a new task has none yet.
    expect(event("PostToolUse", made)).toEqual({
      type: "task",
      sessionId: "s",
      id: "3",
      subject: "Walls",
      status: "pending",
    });
    const blocked = { tool_name: "TaskUpdate", tool_input: { taskId: "3", status: "blocked" } };
    // "blocked" is no status that the event can carry, so it is left out while the task's id still
    // comes through.
    expect(event("PostToolUse", blocked)).toEqual({ type: "task", sessionId: "s", id: "3" });
  });

  test("nothing is made of what can't be read", () => {
    // In order: no session, an empty hook name, a subagent's end that names no subagent, and a
    // notification without content.
    expect([normalize({ hook_event_name: "Stop" }), event(""), event("SubagentStop"), event("Notification")]).toEqual([
      null,
      null,
      null,
      null,
    ]);
    expect(questionsOf({ question: "x" })).toEqual([]);
    // The only option has no label to choose it by, so the whole question goes.
    expect(questionsOf([{ question: "Which?", options: [{ description: "no label" }] }])).toEqual([]);
  });

  test("texts for people", () => {
    expect(planSteps("1. Make `it`\n- **Test** it\nThat is all")).toEqual(["Make it", "Test it"]);
    expect(describeTool({ command: "x".repeat(99) })).toHaveLength(60);
    expect(wholeCall("mcp__db__run", { sql: "drop table x", dry: false })).toBe("sql: drop table x\ndry: false");
    // The dangerous part stands at the very end, after 5,000 characters: whoever approves the call
    // must see it, so wholeCall may not shorten as describeTool does.
    const long = `${"y".repeat(5_000)}; rm -r /`;
    expect(wholeCall("Bash", { command: long })).toBe(long);
  });
});

describe("status lines", () => {
  test("figures that are missing are told apart from zero", () => {
    // A percentage without its reset time is no usable limit, so fiveHour becomes null despite the
    // 4.
    const reading = parseStatus({ session_id: "s", rate_limits: { five_hour: { used_percentage: 4 } } })!;
    expect(reading).toMatchObject({
      model: null,
      contextPct: null,
      costUsd: 0,
      fast: false,
      limits: { fiveHour: null },
    });
    expect(reading.tokenTotals).toBeUndefined();
    expect(statusText(reading)).toBe("Quillmoor");
  });
  test("a full one", () => {
    const reading = parseStatus({
      session_id: "s",
      model: { display_name: "Opus" },
      context_window: { used_percentage: 41.6 },
      cost: { total_cost_usd: 1.234 },
      rate_limits: { seven_day: { used_percentage: 4, resets_at: 1700 } },
    })!;
    // The reset time arrives in seconds and is kept in milliseconds: 1700 becomes 1,700,000.
    expect(reading.limits.sevenDay).toEqual({ pct: 4, resetsAt: 1_700_000 });
    expect(statusText(reading)).toBe("Quillmoor · Opus · context 42% · $1.23");
  });
});

describe("telemetry", () => {
  // Wraps plain records in the nesting of an OTLP export. The null in front makes each test that
  // uses it also check that a broken entry doesn't cost the ones after it.
  const logs = (...records: Record<string, object>[]) => ({
    resourceLogs: [
      null,
      {
        scopeLogs: [
          {
            logRecords: records.map((record) => ({
              attributes: Object.entries(record).map(([key, value]) => ({ key, value })),
            })),
          },
        ],
      },
    ],
  });
  // Numbers come as text, integer or double on purpose, and the model is missing, which the parser
  // reports as "unknown".
  const request = {
    "event.name": { stringValue: "api_request" },
    "event.timestamp": { stringValue: "2026-01-02T03:04:05Z" },
    request_id: { stringValue: "r1" },
    input_tokens: { stringValue: "120" },
    output_tokens: { intValue: 7 },
    cost_usd: { doubleValue: 0.25 },
    "session.id": { stringValue: "s1" },
  };

  test("a request is counted exactly, or not at all", () => {
    const at = Date.UTC(2026, 0, 2, 3, 4, 5);
    expect(parseOtlpLogs(logs(request))).toEqual([{ id: "r1", at, model: "unknown", input: 120, output: 7 }]);
    expect(parseOtlpReadings(logs(request))).toEqual([
      { kind: "request", at, v: { input: 120, output: 7, costUsd: 0.25 } },
    ]);
    // A negative count or an id without a value drops the whole record; nothing is counted in
    // part.
    expect(parseOtlpLogs(logs({ ...request, input_tokens: { intValue: -1 } }, { ...request, request_id: {} }))).toEqual(
      [],
    );
    for (const odd of [null, [], { resourceLogs: {} }, { resourceLogs: [{ scopeLogs: [{ logRecords: [1] }] }] }]) {
      expect(parseOtlpLogs(odd)).toEqual([]);
    }
  });
  test("what requests cost is told apart by the program's own numbers, and repeated as it was", () => {
    // With the request's id emptied, the sequence numbers 3 and 4 are all that differs between the
    // two records.
    const body = logs(...[3, 4].map((intValue) => ({ ...request, request_id: {}, "event.sequence": { intValue } })));
    const prices = parseOtlpPrices(body);
    expect(prices).toMatchObject([3, 4].map(() => ({ usd: 0.25, conversation: "s1" })));
    // The same body parsed twice gives four prices but two ids, so a repeated delivery can be
    // recognised by id.
    expect(new Set([...prices, ...parseOtlpPrices(body)].map(({ id }) => id)).size).toBe(2);
  });
  test("a tool result tells whether it failed", () => {
    const tool = { "event.name": { stringValue: "tool_result" }, tool_name: { stringValue: "Bash" } };
    // The third record doesn't say how it went and gives no reading, so three records leave two.
    const readings = parseOtlpReadings(
      logs({ ...tool, success: { boolValue: false } }, { ...tool, success: { stringValue: "true" } }, tool),
    );
    expect(readings.map(({ tool: name, v }) => [name, v.failed])).toEqual([
      ["Bash", 1],
      ["Bash", 0],
    ]);
  });
});
