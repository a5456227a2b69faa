import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { probe } from "./probe";

vi.setConfig({ testTimeout: 90_000 });
const dir = mkdtempSync(join(tmpdir(), "probe-"));
afterAll(() => rmSync(dir, { recursive: true, force: true }));

/** A server in a file of its own; `answer` gives the result for a method. */
function script(name: string, body: string): string[] {
  const file = join(dir, `${name}.cjs`);
  writeFileSync(file, body);
  return [file];
}

const SERVER = `
const tools = Array.from({ length: 450 }, (_, at) => ({ name: "t" + at, inputSchema: at ? { type: "object", properties: {
  names: { type: "array", items: { type: "string" } }, any: 3, kind: { enum: ["a", "b"] } }, required: ["kind"] } : undefined }));
require("node:readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { id, method, params } = JSON.parse(line);
  if (id === undefined) return;
  const from = Number(params?.cursor ?? 0);
  const result = method === "initialize"
    ? { protocolVersion: params.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: process.env.NAME, version: "2" } }
    : { tools: tools.slice(from, from + 100), ...(from + 100 < 450 && { nextCursor: String(from + 100) }) };
  console.log("not a message");
  console.log(JSON.stringify({ jsonrpc: "2.0", id, result }));
});`;

const options = { timeoutMs: 10_000, environment: { PATH: process.env.PATH, WHO: "docs-of-ann" } };

test("a server's name and tools are told, also when one of them is badly described", async () => {
  const entry = { command: process.execPath, args: script("good", SERVER), env: { NAME: "$" + "{WHO:-nobody}" } };
  const found = await probe(entry, options);
  // What came from the environment is a secret, whoever says it.
  expect(found).toMatchObject({ status: "connected", server: { name: "•••", version: "2" } });
  expect(found.tools).toHaveLength(300);
  expect(found.tools[0]).toEqual({ name: "t0", description: "", params: [] });
  expect(found.tools[1]!.params).toEqual([
    { name: "names", type: "string[]", required: false },
    { name: "any", type: "any", required: false },
    { name: "kind", type: "a | b", required: true },
  ]);
});

test("a server that says nothing is ended with all it started", async () => {
  const pids = join(dir, "pids");
  const silent = `
    const child = require("node:child_process").spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)"]);
    require("node:fs").writeFileSync(${JSON.stringify(pids)}, process.pid + " " + child.pid);
    setInterval(() => {}, 1000);`;
  const found = await probe(
    { command: process.execPath, args: script("silent", silent) },
    { ...options, timeoutMs: 1_000 },
  );
  expect(found).toMatchObject({ status: "timeout", message: "No answer in 1 s.", tools: [] });
  const alive = (pid: string) => {
    try {
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  };
  await vi.waitFor(() => expect(readFileSync(pids, "utf8").split(" ").filter(alive)).toEqual([]));
});

test.each([
  ["lines that are no messages", 'const text = "y\\n".repeat(50_000);'],
  ["a line that never ends", 'const text = "y".repeat(100_000);'],
])("a program that prints %s is given up soon, and keeps nobody waiting", async (name, text) => {
  const body = `${text} const more = () => process.stdout.write(text, more); more();`;
  let longest = 0;
  // In processor time, since others may use the machine; there, the program also needs a while for that much.
  let last = process.cpuUsage();
  const timer = setInterval(() => {
    const { user, system } = process.cpuUsage(last);
    longest = Math.max(longest, (user + system) / 1_000);
    last = process.cpuUsage();
  }, 5);
  const entry = { command: process.execPath, args: script(name.replaceAll(" ", "-"), body) };
  const found = await probe(entry, { ...options, timeoutMs: 60_000 });
  clearInterval(timer);
  expect(found).toMatchObject({ status: "failed", message: "It prints more than an MCP server says." });
  expect(longest).toBeLessThan(1_000);
});

test("nothing starts for one that waited while the app ended", async () => {
  const ran = join(dir, "ran");
  const body = `require("node:fs").writeFileSync(${JSON.stringify(ran)}, "")`;
  const signal = AbortSignal.abort();
  await probe({ command: process.execPath, args: script("late", body) }, { ...options, signal });
  expect(existsSync(ran)).toBe(false);
});

test("what went wrong is told without the entry's secrets", async () => {
  const secret = "long-secret-of-ann";
  const failing = `console.error("no access for " + process.env.TOKEN + " or " + encodeURIComponent(process.env.MORE)); process.exit(1);`;
  const env = { TOKEN: secret, MORE: `${secret}-more` };
  const found = await probe({ command: process.execPath, args: script("failing", failing), env }, options);
  expect(found).toMatchObject({ status: "failed", message: "no access for ••• or •••" });
  expect(await probe({ url: "ftp://a.test" }, options)).toMatchObject({
    message: "The address must start with http:// or https://.",
  });

  const web = createServer((_request, response) => response.writeHead(401).end());
  await new Promise<void>((resolve) => web.listen(0, "127.0.0.1", resolve));
  const url = `http://127.0.0.1:${(web.address() as AddressInfo).port}/mcp?key=${secret}`;
  expect(await probe({ url }, options)).toMatchObject({ status: "signin", message: "The server wants a sign-in." });
  web.close();
});
