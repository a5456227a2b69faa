// The port at which the browser finds the app. It is taken before the browser starts, and before anybody can answer there.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener, type Server } from "node:http";
import { dirname, join } from "node:path";

/** The app's page; every other host name of the app is a site of its own, never one below this. */
export const PAGE_NAME = "quillmoor";
const LOOPBACKS = ["127.0.0.1", "::1"];
/** Below the ports that systems hand out themselves. */
const FIRST_PORT = 21_000;
const PORTS = 9_000;
const TRIES = 50;

export interface Door {
  readonly port: number;
  readonly servers: Server[];
  /** Says who answers; what was asked sooner has waited for that. */
  answerWith(answer: RequestListener): void;
  close(): Promise<void>;
}

/** Windows are numbered from here on. */
export const FIRST_WINDOW = 1;

export const pageOrigin = (port: number) => `http://${PAGE_NAME}.localhost:${port}`;

/** What the window with that number asks for first. */
export const pageAddress = (origin: string, window: string | number) => `${origin}/?window=${window}`;

/** Takes the port of the last start, or the next free one after it: the page's memory hangs on it. */
export async function openDoor(home: string): Promise<Door> {
  const file = join(home, "desktop", "port");
  let answerWith = (_answer: RequestListener) => {};
  const answer = new Promise<RequestListener>((resolve) => {
    answerWith = resolve;
  });
  let kept: number | undefined;
  try {
    kept = Number(readFileSync(file, "utf8"));
  } catch {
    // The first start.
  }
  const known = kept !== undefined && Number.isInteger(kept) && kept > 1023 && kept <= 65_535 - TRIES;
  const first = known ? (kept as number) : FIRST_PORT + Math.floor(Math.random() * PORTS);
  for (let port = first; port < first + TRIES; port++) {
    const servers = await listenAt(port, async (request, response) => (await answer)(request, response));
    if (!servers) continue;
    if (!known) {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, String(port));
    }
    return { port, servers, answerWith, close: () => closeAll(servers) };
  }
  throw new Error(`No port between ${first} and ${first + TRIES} is free for the app's own server.`);
}

/**
 * Both loopback addresses, since the browser tries both: on the other one another person's program could answer in the
 * app's name. Undefined when one of them is taken.
 */
async function listenAt(port: number, answer: RequestListener): Promise<Server[] | undefined> {
  const servers: Server[] = [];
  for (const address of LOOPBACKS) {
    const server = createServer(answer);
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

async function closeAll(servers: Server[]): Promise<void> {
  await Promise.all(
    servers.map((server) => {
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      return closed;
    }),
  );
}
