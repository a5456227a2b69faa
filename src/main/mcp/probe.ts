// Connects with a server for as long as it takes to hear its name and its tools. Only the person asks for that.

import { UnauthorizedError } from "@modelcontextprotocol/sdk/client/auth.js";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { SSEClientTransport } from "@modelcontextprotocol/sdk/client/sse.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { z } from "zod";
import { isRecord } from "../../shared/clean";
import { reasonOf, systemWords } from "../../shared/failure";
import type { ProbeResult, ServerTool } from "../../shared/mcp/connection";
import { Refusal } from "../../shared/refusal";
import { steadyNow } from "../base/clock";
import type { Environment } from "../providers/provider";
import { filledIn } from "./filledIn";
import { addressOf, type McpServerEntry } from "./masks";
import { hide, longestFirst, secretsOf } from "./secrets";
import { type ServerProcess, serverProcess } from "./serverProcess";
import { serverText, serverTool } from "./serverTool";

/**
 * Nothing here falls back on this value: probe takes its limit from timeoutMs, so a caller has to
 * pass it.
 */
export const PROBE_MS = 20_000;
/**
 * The longest wait for closing. It must stay above GRACE_MS of serverProcess (1,000), or connect
 * would return before a started server's group is ended.
 */
const CLOSE_MS = 2_500;
const MAX_TOOLS = 300;
const MAX_MESSAGE = 300;

interface ProbeOptions {
  timeoutMs: number;
  /** What agents start from. A server gets its PATH, and what its entry names. */
  environment: Environment;
  cwd?: string;
  /** The app ends: so does the server. */
  signal?: AbortSignal;
}

/**
 * What connect knows by itself. The status is certain, and probe adds ms and at, and an empty tool
 * list where there is none.
 */
type Outcome = Partial<ProbeResult> & Pick<ProbeResult, "status">;
type Clean = <T>(value: T) => T;

/**
 * Takes its words first and the error later, so that failed(clean) can be handed to a catch. A
 * complaint that isn't empty wins over the error's own message. Secrets are hidden before
 * serverText cuts the text to 300 characters.
 */
const failed =
  (clean: Clean, complaint = "") =>
  (error: Error): Outcome => ({
    status: "failed",
    message: serverText(clean(complaint || whyOf(error)), MAX_MESSAGE),
  });

/** A failed request says why only in its cause. */
function whyOf(error: Error): string {
  const { message, cause } = error;
  // With the message "fetch failed" and the reason "connection refused", the result is "fetch
  // failed: connection refused". A message that already includes its reason isn't given it twice.
  const why = systemWords(cause) ?? (cause instanceof Error ? cause.message : undefined);
  return why && !message.includes(why) ? `${message}: ${why}` : reasonOf(error);
}

/** Never fails, and never tells a value of the entry's. */
export async function probe(given: McpServerEntry, options: ProbeOptions): Promise<ProbeResult> {
  const began = steadyNow();
  const { entry, filled } = filledIn(given, options.environment);
  // Both lists are sorted together once more, because the longest must be hidden first: of
  // "abcdef" and "abcdefgh", hiding the short one first would leave "gh" readable.
  const secrets = longestFirst([...filled, ...secretsOf(entry)]);
  // Before anything is cut: a part of a secret is one, too.
  const clean: Clean = (value) => hide(value, secrets);
  // connect is async, so also a Refusal that transportFor throws arrives here as a rejection and
  // becomes a "failed" result.
  const outcome = await connect(entry, options, clean).catch(failed(clean));
  // The empty list comes before the outcome, so that the tools of a connected server replace it.
  return { tools: [], ...outcome, ms: steadyNow() - began, at: Date.now() };
}

/**
 * An address wins over a command if the entry has both. Nothing is started or connected yet: that
 * happens when the client connects.
 */
function transportFor(entry: McpServerEntry, { environment, cwd }: ProbeOptions): Transport | ServerProcess {
  const address = addressOf(entry);
  if (address !== undefined) {
    const url = new URL(address);
    if (!/^https?:$/.test(url.protocol)) throw new Refusal("The address must start with http:// or https://.");
    const init = { requestInit: { headers: textsOf(entry.headers) } };
    // Their types differ in what may be left out.
    return (
      entry.type === "sse" ? new SSEClientTransport(url, init) : new StreamableHTTPClientTransport(url, init)
    ) as Transport;
  }
  const { command, args } = entry;
  if (typeof command !== "string" || !command) throw new Refusal("The entry has no command or address.");
  // PATH is set before the entry's own variables, so an entry that names a PATH gets its own.
  const path = environment.PATH;
  return serverProcess({
    command,
    args: Array.isArray(args) ? args.map(String) : [],
    env: { ...(path !== undefined && { PATH: path }), ...textsOf(entry.env) },
    cwd,
  });
}

const textsOf = (map: unknown): Record<string, string> =>
  Object.fromEntries(Object.entries(isRecord(map) ? map : {}).map(([name, value]) => [name, String(value)]));

/**
 * Races the talk with the server against the timer and the abort signal, and closes the connection
 * whichever comes first. The caller gets the outcome only after closing, which may add up to
 * CLOSE_MS.
 */
async function connect(entry: McpServerEntry, options: ProbeOptions, clean: Clean): Promise<Outcome> {
  const { timeoutMs, signal } = options;
  // One that waited for its turn while the app ended.
  signal?.throwIfAborted();
  const transport = transportFor(entry, options);
  const client = new Client({ name: OWN_NAME, version: "1" }, { capabilities: {} });
  // The promise below runs its function at once, so giveUp already has its real value when the
  // timer and the signal receive it.
  let giveUp = () => {};
  const late = new Promise<Outcome>((resolve) => {
    giveUp = () => resolve({ status: "timeout", message: `No answer in ${Math.round(timeoutMs / 1000)} s.` });
  });
  const timer = setTimeout(giveUp, timeoutMs);
  // An abort resolves the same promise as the timer, so the finally block runs without waiting for
  // the server.
  signal?.addEventListener("abort", giveUp);
  // The catch belongs to met itself, not to the race: when the time is up first, closing may still
  // make meet fail, and that late rejection is handled here.
  const met = meet(client, transport, clean).catch((error: Error & { code?: unknown }): Outcome => {
    const refused = error instanceof UnauthorizedError || error.code === 401;
    if (refused || /\b401\b|unauthori[sz]ed/i.test(error.message)) {
      return { status: "signin", message: "The server wants a sign-in." };
    }
    // When a started server ends early, the error says no more than that the connection closed.
    // The last line it wrote to its error output tells more.
    const complaint = "complaint" in transport && /closed/i.test(error.message) ? transport.complaint() : "";
    return failed(clean, complaint)(error);
  });
  try {
    return await Promise.race([met, late]);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", giveUp);
    // allSettled, since an error while closing would otherwise replace the outcome that is being
    // returned.
    const closed = Promise.allSettled([client.close(), transport.close()]);
    await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, CLOSE_MS))]);
  }
}

const OWN_NAME = "quillmoor";
/** A server with one tool that isn't well described still has others. */
const PAGE = z.looseObject({ tools: z.array(z.unknown()), nextCursor: z.string().optional() });

async function meet(client: Client, transport: Transport, clean: Clean): Promise<Outcome> {
  await client.connect(transport);
  const tools: ServerTool[] = [];
  // The first request has no cursor, so more starts as true. With pages of 200 tools the loop
  // stops after the second, at 400, and the slice at the end leaves 300. A server that gives
  // cursors without end is stopped only by the number of usable tools or by the timer in connect.
  for (let cursor: string | undefined, more = true; more; more = cursor !== undefined && tools.length < MAX_TOOLS) {
    const page = await client.request({ method: "tools/list", params: cursor === undefined ? {} : { cursor } }, PAGE);
    tools.push(
      ...clean(page.tools)
        .map(serverTool)
        .filter((tool) => tool !== undefined),
    );
    // Taken from the page as it came, not from a cleaned copy: the server must get back exactly
    // the cursor it gave.
    cursor = page.nextCursor;
  }
  const own = clean(client.getServerVersion());
  // A name with no text left after cutting leaves server out of the result altogether.
  const server = own && { name: serverText(own.name, 80), version: serverText(own.version, 40) };
  return { status: "connected", tools: tools.slice(0, MAX_TOOLS), ...(server?.name && { server }) };
}
