/*
 * Runs the real office server on a loopback port and talks to it in two ways: raw HTTP requests
 * for status codes and hook answers, and the MCP client for the tools. Plain functions take the
 * place of the app's services, and the token itself carries the caller's name, so `token of otto`
 * calls as otto. Whatever a test opens is pushed on a shared list of ends, which is emptied after
 * each test.
 */
import http from "node:http";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { afterEach, expect, test, vi } from "vitest";
import { z } from "zod";
import { Refusal } from "../../shared/refusal";
import { MAX_BODY, startMcpServer } from "./mcpServer";
import type { McpServerOptions } from "./options";
import { tool } from "./tool";

const ends: (() => unknown)[] = [];
afterEach(async () => {
  vi.restoreAllMocks();
  // Splicing empties the list before the first end is awaited, so one that fails leaves nothing
  // for the next test. Reversed, the clients close before the server they talk to.
  for (const end of ends.splice(0).reverse()) await end();
});

async function open(members: Partial<McpServerOptions> = {}) {
  const options: McpServerOptions = {
    agentForToken: (token) => /^token of (\w+)$/.exec(token)?.[1] ?? null,
    listAgents: (callerId) => [{ name: "otto", activity: "idle", branch: null, you: callerId === "otto" }],
    send: () => "queued",
    remember: () => {},
    recall: () => [],
    ...members,
  };
  const server = await startMcpServer(options);
  ends.push(server.close);
  return server.url;
}

interface Asked {
  path?: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string;
}

/** The status and body of the answer; the error's code when there is none. */
function ask(url: string, { path = "/mcp", method = "POST", headers = {}, body = "{}" }: Asked): Promise<string> {
  return new Promise((resolve) => {
    // The case's headers come last, so an empty `authorization` replaces the default token.
    const all = { authorization: "Bearer token of otto", ...headers };
    const request = http.request(new URL(path, url), { method, headers: all }, (response) => {
      let text = "";
      response.on("data", (chunk) => {
        text += chunk;
      });
      response.on("end", () => resolve(`${response.statusCode} ${text}`.trim()));
    });
    // A cut-off upload shows up under either code, depending on whether the client was still
    // writing, so both are told as one.
    request.on("error", (error: NodeJS.ErrnoException) => resolve(error.code === "EPIPE" ? "ECONNRESET" : error.code!));
    request.end(method === "POST" ? body : undefined);
  });
}

async function agent(url: string, name: string) {
  const client = new Client({ name: "test", version: "1" });
  const headers = { authorization: `Bearer token of ${name}` };
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit: { headers } }) as never);
  ends.push(() => client.close());
  return {
    tools: async () => (await client.listTools()).tools,
    async call(name: string, args: Record<string, unknown> = {}) {
      // A refusal doesn't reject the call: it comes back as a result with `isError`, which the
      // prefix below makes visible.
      const { content, isError } = await client.callTool({ name, arguments: args });
      const [part] = content as { text: string }[];
      return isError ? `error: ${part!.text}` : part!.text;
    },
  };
}

test("only an agent with its launch's token gets in, from this machine, with a body that fits", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: unknown[] = [];
  const url = await open({
    // Covers three ways a hook can end: it throws, it has nothing to say, or it promises an
    // answer. The first two both reach the caller as `200 {}`.
    hook(...call) {
      heard.push(call);
      if (call[1] === "fails") throw new Error("no git here");
      return call[1] === "silent" ? undefined : Promise.resolve({ block: "Not yet." });
    },
  });
  const noToken = { authorization: "" };
  // The order of the server's checks shows here: a GET without a token gets 401, not 405, because
  // the token is looked at before the method. An event's name may have 1 to 20 small letters or
  // hyphens, so `Git` and 21 letters are no path at all. With its two quotes, a string of MAX_BODY
  // - 2 letters is exactly 1,048,576 bytes and still fits; one letter more is cut off without a
  // status.
  const cases: [Asked, string][] = [
    [{ path: "/" }, "404"],
    [{ path: "/mcp?x=1" }, "404"],
    [{ path: "/hook/Git" }, "404"],
    [{ path: `/hook/${"a".repeat(21)}` }, "404"],
    [{ method: "GET", headers: noToken }, "401"],
    [{ headers: { authorization: "Bearer token" } }, "401"],
    [{ headers: { authorization: "Basic token of otto" } }, "401"],
    [{ method: "GET" }, "405"],
    [{ headers: { origin: "http://127.0.0.1:3000" } }, "403"],
    [{ headers: { host: "office.example" } }, "403"],
    [{ body: "" }, "400"],
    [{ path: "/hook/a", body: "" }, "400"],
    [{ path: "/hook/a", body: `"${"a".repeat(MAX_BODY - 2)}"` }, '200 {"block":"Not yet."}'],
    [{ path: "/hook/a", body: `"${"a".repeat(MAX_BODY - 1)}"` }, "ECONNRESET"],
    [{ path: "/hook/git-ref", body: '{"cwd":"/a"}' }, '200 {"block":"Not yet."}'],
    [{ path: "/hook/silent" }, "200 {}"],
    [{ path: "/hook/fails" }, "200 {}"],
  ];
  // One at a time, so that `heard` follows the order of the cases. The request is compared along
  // with its answer, so a failure shows which case it was.
  for (const [asked, answer] of cases) expect([asked, await ask(url, asked)]).toEqual([asked, answer]);
  // The empty and the oversized body don't reach the hook. The first call is thus the long string,
  // which becomes an empty payload because it isn't an object.
  expect(heard.slice(0, 2)).toEqual([
    ["otto", "a", {}],
    ["otto", "git-ref", { cwd: "/a" }],
  ]);
});

test("an agent gets the tools that are offered to it, marked as its program needs them", async () => {
  const workflow_propose = tool({
    asks: false,
    description: "Proposes.",
    input: z.object({}),
    run: () => "",
  });
  const none = () => Promise.reject(new Refusal("x1 is not your subagent."));
  const url = await open({
    broadcast: () => ({ id: "b", results: [] }),
    subagents: { spawn: none, wait: none, stop: none },
    // Decides the mark on `spawn_subagent`: otto, who doesn't plan first, sees it as read-only,
    // and bob doesn't.
    plansFirst: (callerId) => callerId === "bob",
    builder: (callerId) => (callerId === "bob" ? { workflow_propose } : {}),
  });
  const [otto, bob] = [await agent(url, "otto"), await agent(url, "bob")];
  const tools = await otto.tools();
  expect(tools.map(({ name }) => name)).toEqual([
    "list_agents",
    "send_message",
    "broadcast_message",
    "spawn_subagent",
    "await_subagents",
    "stop_subagent",
    "remember",
    "recall",
  ]);
  expect(tools.every(({ _meta }) => _meta?.["anthropic/alwaysLoad"] === true)).toBe(true);
  expect(tools.filter(({ annotations }) => annotations?.readOnlyHint).map(({ name }) => name)).toEqual([
    "list_agents",
    "spawn_subagent",
    "await_subagents",
    "recall",
  ]);
  const bobs = await bob.tools();
  expect(bobs.at(-1)!.name).toBe("workflow_propose");
  // Marked as a tool that only reads, it would be asked for in the terminal alone.
  expect(bobs.find(({ name }) => name === "spawn_subagent")!.annotations).toBeUndefined();
  expect(await bob.call("stop_subagent", { id: "x1" })).toBe("error: x1 is not your subagent.");
});

test("a wait hears that its agent has gone away", async () => {
  let left: AbortSignal | undefined;
  const subagents = {
    spawn: () => Promise.reject(),
    stop: () => "",
    wait(_caller: string, _ids: string[], signal?: AbortSignal) {
      left = signal;
      // Never settles, so the signal is the only thing here that can tell the wait to end.
      return new Promise<never>(() => {});
    },
  };
  const otto = await agent(await open({ subagents }), "otto");
  // Not awaited, as no answer will come; the catch takes the rejection that closing the client
  // brings.
  otto.call("await_subagents", { ids: ["x1"] }).catch(() => {});
  // A signal that is there and not yet aborted shows that the request has reached `wait`. Closing
  // the client before that would prove nothing.
  await vi.waitFor(() => expect(left?.aborted).toBe(false));
  // The last end is the client's, since `open` pushed the server's first. Popping it also keeps
  // the cleanup from closing the client twice.
  await ends.pop()!();
  await vi.waitFor(() => expect(left?.aborted).toBe(true));
});

test("what the tools answer is what the agent should read", async () => {
  const said: unknown[][] = [];
  const url = await open({
    send(...mail) {
      said.push(mail);
      if (mail[1] === "nina") throw new Refusal("No agent named nina.");
      return mail[1] === "anna" ? "delivered" : "queued";
    },
    // Months count from 0, so 1 is February. At 23:00 UTC, a clock some hours ahead already shows
    // the next day, so the expected answer holds only for the UTC day.
    recall: (_caller, query) => [{ id: "1", text: `Use npm. ${query}`, by: "anna", at: Date.UTC(2026, 1, 3, 23) }],
  });
  const otto = await agent(url, "otto");
  expect(await otto.call("list_agents")).toBe('[{"name":"otto","activity":"idle","branch":null,"you":true}]');
  expect(await otto.call("send_message", { to: "anna", message: "hi" })).toBe(
    "Delivered to anna; it is working on it now.",
  );
  expect(await otto.call("send_message", { to: "bob", message: "yes", expects_reply: false })).toBe(
    "Queued for bob; it is busy and will get it when its current turn ends.",
  );
  expect(await otto.call("send_message", { to: "nina", message: "hi" })).toBe("error: No agent named nina.");
  // Refused before `send` runs, which is why `said` has three entries and not four. The `s` flag
  // lets the dot match line breaks in the error.
  expect(await otto.call("send_message", { to: "anna", message: "a".repeat(4_001) })).toMatch(/^error: .*message/s);
  // `send` gets true where `expects_reply` was left out. The mail to nina is here too, since it is
  // noted before the throw.
  expect(said).toEqual([
    ["otto", "anna", "hi", true],
    ["otto", "bob", "yes", false],
    ["otto", "nina", "hi", true],
  ]);
  expect(await otto.call("remember", { text: "Use npm." })).toBe("Remembered for this project.");
  expect(await otto.call("recall", { query: "tests" })).toBe("- Use npm. tests (anna, 2026-02-03)");
});
