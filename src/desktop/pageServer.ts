import { createReadStream, realpathSync, statSync } from "node:fs";
import { request as ask, type IncomingMessage, type ServerResponse } from "node:http";
import { connect } from "node:net";
import { extname, join, sep } from "node:path";
import { type Duplex, pipeline } from "node:stream";
import type { DesktopOptions, HostHandler } from "./types";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".gif": "image/gif",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
};

interface PageServer {
  answer: HostHandler;
  /** Sockets other than the bridge's: only a development server has any. */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

/**
 * Answers for the host of the app's page, from the built page's folder or through a development server. A window asks
 * for its page as soon as it is there, and gets it once everything is in place for it.
 */
export function servePage(
  page: DesktopOptions["page"],
  origin: string,
  ready: (window: string) => Promise<void>,
): PageServer {
  const source = "folder" in page ? serveFolder(page.folder, contentPolicy(origin)) : serveDevelopment(page.address);
  return {
    ...source,
    async answer(request, response) {
      const window = /^\/\?(?:.*&)?window=(\d+)(?:&|$)/.exec(request.url ?? "")?.[1];
      if (window) await ready(window);
      source.answer(request, response);
    },
  };
}

/** Scripts come from the app alone, pictures also from the web, and other sites stand only in frames. */
function contentPolicy(origin: string): string {
  return [
    "default-src 'self'",
    // Editors, terminals and diagrams write their own style elements.
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob: https: http://localhost:* http://*.localhost:* http://127.0.0.1:*",
    "font-src 'self' data:",
    "media-src 'self' data: blob:",
    `connect-src 'self' data: blob: ${origin.replace("http", "ws")}`,
    "worker-src 'self' blob:",
    "frame-src http: https: blob:",
    "object-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join("; ");
}

function serveFolder(folder: string, policy: string): PageServer {
  return {
    answer(request, response) {
      if (request.method !== "GET" && request.method !== "HEAD") return void response.writeHead(405).end();
      const file = fileFor(folder, request.url ?? "/");
      if (!file) return void response.writeHead(404).end();
      response.writeHead(200, {
        "content-type": TYPES[extname(file.path).toLowerCase()] ?? "application/octet-stream",
        "content-length": file.size,
        "content-security-policy": policy,
        "cross-origin-resource-policy": "same-origin",
        "x-content-type-options": "nosniff",
        "referrer-policy": "no-referrer",
        // Built files have their content's hash in their names.
        "cache-control": file.hashed ? "max-age=31536000, immutable" : "no-store",
      });
      if (request.method === "HEAD") response.end();
      else pipeline(createReadStream(file.path), response, () => {});
    },
  };
}

function fileFor(folder: string, address: string): { path: string; size: number; hashed: boolean } | undefined {
  try {
    const path = decodeURIComponent(address.split("?")[0] as string);
    const root = realpathSync(folder);
    const real = realpathSync(join(root, path === "/" ? "index.html" : path));
    const state = statSync(real);
    if (!real.startsWith(root + sep) || !state.isFile()) return undefined;
    return { path: real, size: state.size, hashed: path.startsWith("/assets/") };
  } catch {
    return undefined;
  }
}

/** The page keeps its own address while developing, so that its memory and its secret stay the same. */
function serveDevelopment(address: string): PageServer {
  const { hostname, port } = new URL(address);
  const headersFor = (request: IncomingMessage) => ({
    ...request.headers,
    host: `${hostname}:${port}`,
    ...(request.headers.origin ? { origin: new URL(address).origin } : {}),
  });
  return {
    answer(request: IncomingMessage, response: ServerResponse) {
      const { method, url: path } = request;
      const onward = ask({ hostname, port, path, method, headers: headersFor(request) }, (answer) => {
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        pipeline(answer, response, () => {});
      });
      onward.on("error", () => {
        if (!response.headersSent) response.writeHead(502, { "content-type": "text/plain" });
        response.end("The development server doesn't answer.");
      });
      request.pipe(onward);
    },
    upgrade(request, socket, head) {
      const onward = connect(Number(port), hostname, () => {
        const lines = Object.entries(headersFor(request)).map(([name, value]) => `${name}: ${value}`);
        onward.write(`GET ${request.url} HTTP/1.1\r\n${lines.join("\r\n")}\r\n\r\n`);
        onward.write(head);
        pipeline(socket, onward, socket, () => {});
      });
      onward.on("error", () => socket.destroy());
    },
  };
}
