import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { dirname, join } from "node:path";
import type { Duplex } from "node:stream";
import type { WebSocket } from "ws";
import { servePage } from "./pageServer";
import type { DesktopOptions, HostHandler } from "./types";

/** The app's page; every other host name of the app is a site of its own, never one below this. */
const PAGE_NAME = "quillmoor";
const BRIDGE_PATH = "/bridge";
const LOOPBACKS = ["127.0.0.1", "::1"];
/** Below the ports that systems hand out themselves. */
const FIRST_PORT = 21_000;
const PORTS = 9_000;
const TRIES = 50;
const MAX_FRAME = 512 * 1024 * 1024;

export interface DesktopServer {
  readonly port: number;
  readonly origin: string;
  serve(name: string, handler: HostHandler): string;
  /** Whether the address is one of those that `serve` answers for. */
  serves(url: string): boolean;
  close(): Promise<void>;
}

interface ServerDeps {
  home: string;
  page: DesktopOptions["page"];
  /** Who takes the socket that a page opens with this secret; nobody for a secret that isn't one. */
  lineFor(secret: string): ((socket: WebSocket) => void) | undefined;
  /** Resolves when the window with that number may load its page. */
  readyFor(window: string): Promise<void>;
}

/** The app's one loopback server. Its port is kept and taken again, since the page's memory hangs on it. */
export async function startServer(deps: ServerDeps): Promise<DesktopServer> {
  const hosts = new Map<string, HostHandler>();
  // Loads while the browser comes up, which then asks for the first socket.
  const loading = import("ws").then(
    ({ WebSocketServer }) => new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME, perMessageDeflate: false }),
  );
  const { port, servers } = await listenAgain(join(deps.home, "desktop", "port"));
  const host = (name: string) => `${name}.localhost:${port}`;
  const origin = `http://${host(PAGE_NAME)}`;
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

  for (const server of servers) server.on("request", onRequest).on("upgrade", onUpgrade);

  return {
    port,
    origin,
    serve(name, handler) {
      if (!/^[a-z][a-z0-9-]*$/.test(name) || name === PAGE_NAME) throw new Error(`${name} can't be a host name.`);
      hosts.set(host(name), handler);
      return `http://${host(name)}`;
    },
    serves: (url) => URL.canParse(url) && new URL(url).origin !== origin && hosts.has(new URL(url).host),
    async close() {
      for (const socket of (await loading).clients) socket.terminate();
      await Promise.all(
        servers.map((server) => {
          const closed = new Promise((resolve) => server.close(resolve));
          server.closeAllConnections();
          return closed;
        }),
      );
    },
  };
}

/** Takes the port of the last start, or the next free one after it: the same again at the next start. */
async function listenAgain(file: string): Promise<{ port: number; servers: Server[] }> {
  let kept: number | undefined;
  try {
    kept = Number(readFileSync(file, "utf8"));
  } catch {
    // The first start.
  }
  const known = kept !== undefined && Number.isInteger(kept) && kept > 1023 && kept <= 65_535 - TRIES;
  const first = known ? (kept as number) : FIRST_PORT + Math.floor(Math.random() * PORTS);
  for (let port = first; port < first + TRIES; port++) {
    const servers = await listenAt(port);
    if (!servers) continue;
    if (!known) {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, String(port));
    }
    return { port, servers };
  }
  throw new Error(`No port between ${first} and ${first + TRIES} is free for the app's own server.`);
}

/**
 * Both loopback addresses, since the browser tries both: on the other one another person's program could answer in the
 * app's name. Undefined when one of them is taken.
 */
async function listenAt(port: number): Promise<Server[] | undefined> {
  const servers: Server[] = [];
  for (const address of LOOPBACKS) {
    const server = createServer();
    const failure = await new Promise<string | undefined>((resolve) => {
      server.once("error", (error: NodeJS.ErrnoException) => resolve(error.code ?? "error"));
      server.listen({ port, host: address, exclusive: true }, () => resolve(undefined));
    });
    if (!failure) servers.push(server);
    // A computer without IPv6 has nothing to take there.
    else if (address === "::1" && (failure === "EADDRNOTAVAIL" || failure === "EAFNOSUPPORT")) continue;
    else {
      for (const one of servers) one.close();
      return undefined;
    }
  }
  return servers;
}
