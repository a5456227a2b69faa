// Shows a local page or PDF in the Preview: a loopback server that gives out the folder it lies in, under a random address.
import { randomBytes } from "node:crypto";
import { createReadStream, realpathSync, statSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { homedir } from "node:os";
import { basename, dirname, extname, relative, resolve } from "node:path";
import { pipeline } from "node:stream";
import { isBelow } from "../base/folders";
import { listenHere } from "../base/loopback";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".htm": "text/html; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".pdf": "application/pdf",
  ".txt": "text/plain; charset=utf-8",
  ".md": "text/plain; charset=utf-8",
};

/** One folder given out; both are real paths. */
interface Share {
  root: string;
  /** What was opened. */
  file: string;
  /** The folder is too broad to be shared: only the file is. */
  alone: boolean;
}

/** Passwords and a repository's own files lie there, and a page could send them anywhere. */
const isHidden = (root: string, path: string) => /(?:^|[/\\])\./.test(relative(root, path));

export interface PageServer {
  port: number;
  /** Shares a file's folder and gives the file's address. */
  urlFor(file: string): string;
  /** The real file behind an address of this server. */
  pathOf(address: string): string | undefined;
  close(): Promise<void>;
}

export async function startPageServer(home = homedir()): Promise<PageServer> {
  const shares = new Map<string, Share>();

  /** The real file behind the raw path of an address, or the code that refuses it. */
  function find(rawPath: string): string | 400 | 403 | 404 {
    const [, token, rest] = /^\/([0-9a-f]{32})\/(.*)$/.exec(rawPath) ?? [];
    const share = shares.get(token ?? "");
    if (!share) return 404;
    let below: string;
    try {
      below = decodeURIComponent(rest!);
    } catch {
      return 400;
    }
    const named = resolve(share.root, below);
    const shared = share.alone ? named === share.file : named === share.root || isBelow(share.root, named);
    if (!shared) return 403;
    let file: string;
    try {
      file = realpathSync(named);
      if (!statSync(file).isFile()) return 404;
    } catch {
      return 404;
    }
    // A link must not lead out of what was shared.
    if (share.alone ? file !== share.file : !isBelow(share.root, file)) return 403;
    if (file !== share.file && isHidden(share.root, file)) return 403;
    return file;
  }

  const server = createServer((request, response) => {
    const { port } = server.address() as AddressInfo;
    const own = `127.0.0.1:${port}`;
    const { host, origin } = request.headers;
    // Another name for this machine, or a page from elsewhere that asks.
    if (host !== own || (origin !== undefined && origin !== `http://${own}`)) return refuse(response, 403);
    if (request.method !== "GET") return refuse(response, 404);
    const file = find(request.url!.split("?", 1)[0]!);
    if (typeof file === "number") return refuse(response, file);
    const stream = createReadStream(file);
    stream.once("error", () => !response.headersSent && refuse(response, 404));
    stream.once("open", () => {
      response.writeHead(200, {
        "content-type": TYPES[extname(file).toLowerCase()] ?? "application/octet-stream",
        "cache-control": "no-store",
      });
      // A file that can't be read to its end closes the connection, so that nobody takes its half for the whole.
      pipeline(stream, response, () => {});
    });
  });
  const port = await listenHere(server);

  return {
    port,
    urlFor(file) {
      const real = realpathSync(file);
      const root = dirname(real);
      const realHome = realpathSync(home);
      const alone = realHome === root || isBelow(root, realHome) || root === dirname(root);
      const token = randomBytes(16).toString("hex");
      shares.set(token, { root, file: real, alone });
      return `http://127.0.0.1:${port}/${token}/${encodeURIComponent(basename(real))}`;
    },
    pathOf(address) {
      const url = URL.canParse(address) ? new URL(address) : undefined;
      if (url?.protocol !== "http:" || url.host !== `127.0.0.1:${port}`) return undefined;
      const file = find(url.pathname);
      return typeof file === "string" ? file : undefined;
    },
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

function refuse(response: ServerResponse, code: number): void {
  response.writeHead(code).end();
}
