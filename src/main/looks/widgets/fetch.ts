// One load of a widget's data: text from the public internet, within limits.
import { readFileSync } from "node:fs";
import type { IncomingHttpHeaders, IncomingMessage } from "node:http";
import { request as ask } from "node:https";
import { isRecord } from "../../../shared/clean";
import type { FeedResult } from "../../../shared/looks/state";
import { feedProblem } from "../checks/feedAddress";
import { guardedLookup } from "./netGuard";

/**
 * Exactly this many bytes still pass; one more makes the answer too big.
 */
const MAX_BYTES = 1_000_000;
/**
 * Three redirects mean up to four requests.
 */
const MAX_REDIRECTS = 3;
/** Without a sign of the site, and in all: one that never stops sending would hold its place for ever. */
const IDLE_MS = 10_000;
const WHOLE_MS = 60_000;
const TOO_SLOW = "The site took too long to answer.";
const HEADERS = {
  "user-agent": "Mozilla/5.0 (compatible; QuillmoorWidget/1.0)",
  accept: "application/json, text/plain;q=0.9, */*;q=0.5",
  // What is counted is then the text itself.
  "accept-encoding": "identity",
};
/**
 * A 304 is left out on purpose of the check in `load`: it leads nowhere, so it ends as "The site
 * answered 304."
 */
const REDIRECTS = [301, 302, 303, 307, 308];
/**
 * Tied to the start only, so that parameters may follow: "application/json; charset=utf-8" passes,
 * and so does "application/vnd.api+json" by its ending.
 */
const TEXT = /^(?:text\/|application\/(?:json|xml|x-ndjson|[a-z0-9.+-]*\+(?:json|xml)))/i;

interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
  tooBig: boolean;
}

type Transport = (address: URL, stop: AbortSignal) => Promise<Answer>;

/** Says what went wrong, and which status the site gave. */
class Failure extends Error {
  constructor(
    message: string,
    readonly status = 0,
  ) {
    super(message);
  }
}

/** Always gives a result, however the load went. */
export async function fetchPublic(url: string, { transport = net, now = Date.now } = {}): Promise<FeedResult> {
  const limit = new AbortController();
  // Rejects only when the timer aborts. The timer is cleared in the `finally` below, so a load
  // that ends early doesn't leave a rejection behind that nobody handles.
  const late = new Promise<never>((_, fail) => {
    limit.signal.addEventListener("abort", () => fail(new Failure(TOO_SLOW)));
  });
  const timer = setTimeout(() => limit.abort(), WHOLE_MS);
  try {
    const problem = feedProblem(url);
    if (problem) throw new Failure(problem);
    // The network is used only when no answers file is named. The race ends the wait even if a
    // transport doesn't heed the signal, and gives the message about slowness rather than that of
    // the aborted request.
    const { status, body } = stubbed(url) ?? (await Promise.race([load(url, transport, limit.signal), late]));
    return { ok: true, status, text: body, at: now() };
  } catch (error) {
    const { message, status = 0 } = error as Failure;
    // A `Failure` brings the status the site gave, if there was one. Other errors, such as a
    // refused lookup or a broken connection, have none and count as 0.
    return { ok: false, status, text: "", at: now(), error: message || "The load failed." };
  } finally {
    clearTimeout(timer);
  }
}

async function load(url: string, transport: Transport, stop: AbortSignal): Promise<Pick<Answer, "status" | "body">> {
  let address = new URL(url);
  // Runs for 0, 1, 2 and 3. A redirect in the fourth answer still gets its address checked, but
  // then the loop is over and the load fails.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const { status, headers, body, tooBig } = await transport(address, stop);
    if (REDIRECTS.includes(status) && headers.location) {
      address = new URL(headers.location, address);
      const problem = feedProblem(address.href);
      if (problem) throw new Failure(`The site sent us to an address that is not allowed (${problem})`, status);
      continue;
    }
    // Comes after the redirects, whose bodies don't matter, and before the status, so a huge error
    // page is reported as too big.
    if (tooBig) throw new Failure(`The answer is too big (over ${MAX_BYTES} bytes).`, status);
    checkStatus(status);
    const type = headers["content-type"];
    if (!TEXT.test(type ?? ""))
      throw new Failure(`The site sent ${type || "something with no type"}, not text.`, status);
    return { status, body };
  }
  throw new Failure("Too many redirects.");
}

function checkStatus(status: number): void {
  if (status < 200 || status > 299) throw new Failure(`The site answered ${status}.`, status);
}

/** One request, to wherever the guard lets the name lead. */
export const net: Transport = (address, stop) =>
  new Promise((resolve, reject) => {
    const request = ask(
      {
        hostname: address.hostname,
        port: address.port || 443,
        path: address.pathname + address.search,
        headers: HEADERS,
        timeout: IDLE_MS,
        signal: stop,
        // Each connection is looked up anew.
        agent: false,
        lookup: guardedLookup(undefined, { allowLocal: process.env.QM_WIDGET_ALLOW_LOCAL === "1" }),
      },
      (response) => read(response).then(resolve, reject),
    );
    request.on("timeout", () => {
      // The event only tells that the connection was idle; the request goes on until it is
      // destroyed. Rejecting first keeps this message, as a promise settles once and later errors
      // change nothing.
      reject(new Error(TOO_SLOW));
      request.destroy();
    });
    request.on("error", reject);
    request.end();
  });

async function read(response: IncomingMessage): Promise<Answer> {
  const { statusCode: status = 0, headers } = response;
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of response as AsyncIterable<Buffer>) {
    size += part.length;
    // Leaving the loop closes the connection.
    if (size > MAX_BYTES) return { status, headers, body: "", tooBig: true };
    parts.push(part);
  }
  // The parts are joined before they are decoded, because a character of several bytes may be
  // split between two of them.
  return { status, headers, body: Buffer.concat(parts).toString("utf8"), tooBig: false };
}

/** Tests answer from a file in the network's place; undefined where none is named. */
function stubbed(url: string): Pick<Answer, "status" | "body"> | undefined {
  const file = process.env.QM_WIDGET_FETCH_STUB;
  if (!file) return undefined;
  let answers: unknown;
  try {
    answers = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    throw new Failure("No answers file.");
  }
  // The file maps whole addresses to answers. An address it doesn't hold becomes a 404, which
  // `checkStatus` turns into a failure like a real one. An entry without a status counts as 200.
  const found = isRecord(answers) && Object.hasOwn(answers, url) ? answers[url] : { status: 404 };
  const { status = 200, body = "" } = found as { status?: number; body?: string };
  checkStatus(status);
  return { status, body };
}
