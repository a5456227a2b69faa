import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import type { WebSocket } from "ws";
import { type Door, openDoor, PAGE_NAME, pageOrigin } from "./door";
import { servePage } from "./pageServer";
import type { DesktopOptions, HostHandler } from "./types";

const BRIDGE_PATH = "/bridge";
const MAX_FRAME = 512 * 1024 * 1024;

export type DesktopServer = Awaited<ReturnType<typeof startServer>>;

interface ServerDeps {
  home: string;
  /** The one that was opened already. */
  door?: Door;
  page: DesktopOptions["page"];
  /** Who takes the socket that a page opens with this secret; nobody for a secret that isn't one. */
  lineFor(secret: string): ((socket: WebSocket) => void) | undefined;
  /** Resolves when the window with that number may load its page. */
  readyFor(window: string): Promise<void>;
}

/** The app's one loopback server. */
export async function startServer(deps: ServerDeps) {
  const hosts = new Map<string, HostHandler>();
  // Loads while the browser comes up, which then asks for the first socket.
  const loading = import("ws").then(
    ({ WebSocketServer }) => new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME, perMessageDeflate: false }),
  );
  const door = deps.door ?? (await openDoor(deps.home));
  const { port } = door;
  const host = (name: string) => `${name}.localhost:${port}`;
  const origin = pageOrigin(port);
  const page = servePage(deps.page, origin, deps.readyFor);
  hosts.set(host(PAGE_NAME), page.answer);

  function onRequest(request: IncomingMessage, response: ServerResponse): void {
    // Another host name that leads here is some web page's trick to read the app's files as its own.
    const handler = hosts.get(request.headers.host ?? "");
    if (handler) handler(request, response);
    else response.writeHead(403).end();
  }

  async function onUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    socket.on("error", () => {});
    const refuse = () => socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n");
    if (request.headers.host !== host(PAGE_NAME) || request.headers.origin !== origin) return void refuse();
    if (request.url !== BRIDGE_PATH) return void (page.upgrade ? page.upgrade(request, socket, head) : refuse());
    const connect = deps.lineFor(request.headers["sec-websocket-protocol"] ?? "");
    if (!connect) return void refuse();
    const sockets = await loading;
    if (!socket.destroyed) sockets.handleUpgrade(request, socket, head, connect);
  }

  for (const server of door.servers) server.on("upgrade", onUpgrade);
  door.answerWith(onRequest);

  return {
    port,
    origin,
    serve(name: string, handler: HostHandler): string {
      if (!/^[a-z][a-z0-9-]*$/.test(name) || name === PAGE_NAME) throw new Error(`${name} can't be a host name.`);
      hosts.set(host(name), handler);
      return `http://${host(name)}`;
    },
    /** Whether the address is one of those that `serve` answers for. */
    serves: (url: string) => URL.canParse(url) && new URL(url).origin !== origin && hosts.has(new URL(url).host),
    async close() {
      for (const socket of (await loading).clients) socket.terminate();
      await door.close();
    },
  };
}
