import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";
import { isFromHere, listenHere } from "../base/loopback";
import { inShortTurns } from "../base/pieces";
import type { ToolLine } from "./toolLine";

export interface EndpointDeps {
  /** The agent may use the browser tool now. */
  mayUse(agentId: string): boolean;
  /** Its tool is there: gives who hears it, and what is called when it has left. */
  connect(agentId: string, send: (message: string | Buffer) => void, leave: () => void): Promise<ToolLine>;
}

export interface Endpoint {
  /** The agent's own address, the same until the app ends. */
  urlFor(agentId: string): string;
  /** Cuts off the tools of that agent, or of all. */
  disconnect(agentId?: string): void;
  forget(agentId: string): void;
  close(): void;
}

const REFUSED = "Not allowed here, or browser tools are switched off in Settings";
const MAX_MESSAGE = 64 * 1024 * 1024;

/** Where agents' browser tools find the Preview: an address for each, which only its own agent knows. */
export async function startEndpoint(deps: EndpointDeps): Promise<Endpoint> {
  const tokens = new Map<string, string>();
  const connected = new Map<WebSocket, string>();
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE, perMessageDeflate: false });
  // Tools send scripts of hundreds of kilobytes to each new page, and many agents may open one at the same moment.
  const share = inShortTurns();
  const server = createServer((_request, response) => {
    response.writeHead(403, { "content-type": "text/plain" }).end(REFUSED);
  });

  function onUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on("error", () => {});
    const token = /^\/([0-9a-f]{32})\/?$/.exec(request.url ?? "")?.[1];
    const agentId = [...tokens].find(([, each]) => each === token)?.[0];
    // A web page could find this port, too, but not the token.
    if (!isFromHere(request) || agentId === undefined || !deps.mayUse(agentId)) {
      const head = ["HTTP/1.1 403 Forbidden", "Content-Type: text/plain", `Content-Length: ${REFUSED.length}`];
      return void socket.end(`${[...head, "Connection: close"].join("\r\n")}\r\n\r\n${REFUSED}`);
    }
    sockets.handleUpgrade(request, socket, head, (tool) => void welcome(agentId, tool));
  }

  async function welcome(agentId: string, tool: WebSocket): Promise<void> {
    connected.set(tool, agentId);
    tool.on("error", () => {});
    const line = deps.connect(
      agentId,
      (message) => tool.send(message, { binary: false }),
      () => tool.close(),
    );
    // What it says before its page is there waits for that.
    tool.on("message", (data) => {
      line.then(({ receive }) => share(() => receive(String(data)))).catch(() => {});
    });
    tool.on("close", () => {
      connected.delete(tool);
      line.then(({ end }) => share(end)).catch(() => {});
    });
    line.catch((error) => tool.close(1011, String((error as Error).message).slice(0, 100)));
  }

  server.on("upgrade", onUpgrade);
  const port = await listenHere(server);

  const disconnect = (agentId?: string) => {
    for (const [tool, of] of connected) if (agentId === undefined || of === agentId) tool.terminate();
  };
  return {
    urlFor(agentId) {
      const token = tokens.get(agentId) ?? randomBytes(16).toString("hex");
      tokens.set(agentId, token);
      return `ws://127.0.0.1:${port}/${token}`;
    },
    disconnect,
    forget(agentId) {
      tokens.delete(agentId);
      disconnect(agentId);
    },
    close() {
      disconnect();
      server.close();
      server.closeAllConnections();
    },
  };
}

/** What the agent's program is given, and with it every browser tool that it runs. */
export const browserEnv = (url: string, agentId: string) => ({
  QM_BROWSER_CDP: url,
  AGENT_BROWSER_CDP: url,
  AGENT_BROWSER_SESSION: `qm-${agentId}`,
});
