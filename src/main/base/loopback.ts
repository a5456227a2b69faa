// What the app's own servers ask of whoever calls them: that it runs on this machine, and who it is.
import type { IncomingMessage, Server } from "node:http";
import type { AddressInfo } from "node:net";

/** Takes a free port that only this machine reaches. */
export async function listenHere(server: Server): Promise<number> {
  // Programs keep their connection for what comes next. One that rested for some seconds would be closed otherwise, and what
  // is sent at that moment is lost: agents' telemetry, which comes about as often.
  server.keepAliveTimeout = 0;
  await new Promise<void>((done, fail) => {
    server.once("error", fail);
    server.listen(0, "127.0.0.1", done);
  });
  return (server.address() as AddressInfo).port;
}

/** A web page in a browser can reach loopback, too: it names its origin, or a host name that it made point here. */
export function isFromHere({ headers, socket }: IncomingMessage): boolean {
  const port = socket.localPort;
  return headers.origin === undefined && (headers.host === `127.0.0.1:${port}` || headers.host === `localhost:${port}`);
}

export const bearerToken = ({ headers }: IncomingMessage): string | undefined =>
  headers.authorization?.match(/^Bearer (.+)$/)?.[1];

/** The body as text; null once it is longer than `max` bytes: the rest isn't read then. */
export async function readBody(req: IncomingMessage, max: number): Promise<string | null> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of req.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > max) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString("utf8");
}
