// The office's server: the way by which agents, and the small programs beside them, reach back into the app. It keeps
// nothing between requests; the token alone says who calls.
import http, { type IncomingMessage, type ServerResponse } from "node:http";
import { isRecord, parseJson } from "../../shared/clean";
import { bearerToken, isFromHere, listenHere, readBody } from "../base/loopback";
import { officeTools } from "./agentTools";
import type { McpServerOptions } from "./options";

export const MAX_BODY = 1_048_576;

export interface OfficeServer {
  /** Where the tools are served; beside it, `/hook/` and the name of an event. */
  url: string;
  close(): void;
}

export async function startMcpServer(options: McpServerOptions, tools = officeTools(options)): Promise<OfficeServer> {
  async function serve(req: IncomingMessage, res: ServerResponse): Promise<void> {
    const refuse = (status: number) => void res.writeHead(status).end();
    const event = /^\/hook\/([a-z-]{1,20})$/.exec(req.url ?? "")?.[1];
    if (!event && req.url !== "/mcp") return refuse(404);
    if (!isFromHere(req)) return refuse(403);
    const token = bearerToken(req);
    const callerId = token && options.agentForToken(token);
    if (!callerId) return refuse(401);
    if (req.method !== "POST") return refuse(405);
    const body = await readJson(req);
    if (body === undefined) return refuse(400);
    if (event) {
      if (!event.startsWith("git-")) options.onPluginCall?.(callerId);
      await answerHook(res, options, callerId, event, body);
    } else {
      // The MCP library takes its time to load: the app's start does without.
      const { answerMcp } = await import("./mcp");
      await answerMcp(tools, req, res, callerId, body);
      if (isRecord(body) && body.method === "tools/list") options.onToolsListed?.(callerId);
    }
  }

  const server = http.createServer((req, res) => {
    serve(req, res).catch((error) => {
      // The caller went away, or the answer couldn't be written.
      if (!res.destroyed) console.error("office:", error);
      res.destroy();
    });
  });
  const port = await listenHere(server);
  return {
    url: `http://127.0.0.1:${port}/mcp`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** Undefined for what isn't JSON; whoever sends too much is cut off. */
async function readJson(req: IncomingMessage): Promise<unknown> {
  const text = await readBody(req, MAX_BODY);
  if (text === null) req.destroy();
  return parseJson(text ?? "");
}

async function answerHook(
  res: ServerResponse,
  { hook }: McpServerOptions,
  callerId: string,
  event: string,
  body: unknown,
): Promise<void> {
  const payload = typeof body === "object" && body !== null ? (body as Record<string, unknown>) : {};
  let answer: object | null | undefined;
  try {
    answer = await hook?.(callerId, event, payload);
  } catch (error) {
    // A fault of the app's own must not stop the agent's work.
    console.error(`office: ${event}:`, error);
  }
  res.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(answer ?? {}));
}
