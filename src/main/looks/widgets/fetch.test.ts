import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { fetchPublic, net } from "./fetch";

// The site of these tests has no certificate.
vi.mock("node:https", () => import("node:http"));

const servers: Server[] = [];
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  // `splice(0)` empties the list as it hands the servers over, so the next test doesn't close them
  // again. Open connections have to be cut as well, since a response that was begun but not ended
  // would keep its server from closing.
  for (const server of servers.splice(0)) server.close().closeAllConnections();
});

async function site(answer: RequestListener): Promise<URL> {
  const server = createServer(answer);
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // The host is a name, not a number, so that the connection has to go through the guarded lookup.
  // The `#part` must not reach the server, which is to see only `/quotes?of=all`.
  return new URL(`https://localhost:${(server.address() as AddressInfo).port}/quotes?of=all#part`);
}

interface Given {
  status?: number;
  type?: string;
  location?: string;
  tooBig?: boolean;
}

/** Loads from sites that answer one after the other. */
async function load(...answers: Given[]) {
  const asked: string[] = [];
  const result = await fetchPublic("https://site.org/a", {
    now: () => 7,
    async transport(address) {
      asked.push(address.href);
      // The count of requests so far picks the answer, and one past the end of the list gets a
      // plain 200.
      const { status = 200, type = "text/plain", location, tooBig = false } = answers[asked.length - 1] ?? {};
      return { status, headers: { "content-type": type || undefined, location }, body: "text", tooBig };
    },
  });
  return { ...result, asked };
}

test.each(["application/json; charset=utf-8", "application/vnd.api+json", "text/csv", "application/x-ndjson"])(
  "takes %s",
  async (type) => {
    expect(await load({ type })).toMatchObject({ ok: true, status: 200, text: "text", at: 7 });
  },
);

const to = (location: string): Given => ({ status: 302, location });
const notAllowed = "The site sent us to an address that is not allowed";

test.each<[string, Given[], number, string]>([
  ["no text", [{ type: "image/png" }], 200, "The site sent image/png, not text."],
  ["no type", [{ type: "" }], 200, "The site sent something with no type, not text."],
  ["a refusal", [{ status: 404 }], 404, "The site answered 404."],
  ["a redirect to nowhere", [{ status: 304 }], 304, "The site answered 304."],
  ["too much", [{ tooBig: true }], 200, "The answer is too big (over 1000000 bytes)."],
  ["a way out of https", [to("http://site.org/b")], 302, `${notAllowed} (url must be https.)`],
  ["a way to another port", [to("//site.org:8443/")], 302, `${notAllowed} (url must use the standard https port.)`],
  ["four redirects", [to("/b"), to("/c"), to("/d"), to("/e")], 0, "Too many redirects."],
])("doesn't take %s", async (_, answers, status, error) => {
  expect(await load(...answers)).toMatchObject({ ok: false, status, text: "", error });
});

test("follows three redirects, each from where the last one led", async () => {
  const { ok, asked } = await load(to("/b"), to("https://other.org/x/"), to("c"), {});
  expect(ok).toBe(true);
  expect(asked).toEqual(["https://site.org/a", "https://site.org/b", "https://other.org/x/", "https://other.org/x/c"]);
});

test("a site that never comes to an end fails after a minute", async () => {
  vi.useFakeTimers();
  // This transport ignores the abort signal, so only the race inside `fetchPublic` can end the
  // load.
  const transport = () => new Promise<never>(() => {});
  const loading = fetchPublic("https://site.org/", { transport });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await loading).toMatchObject({ ok: false, status: 0, error: "The site took too long to answer." });
});

test("asks without cookies or packing, and reads no more than a million bytes", async () => {
  vi.stubEnv("QM_WIDGET_ALLOW_LOCAL", "1");
  const seen: unknown[] = [];
  // The server reads this at each request, so raising it by one later tries the first size over
  // the limit.
  let size = 1_000_000;
  const address = await site(({ url, headers }, response) => {
    seen.push(url, Object.keys(headers).sort());
    response.end("x".repeat(size));
  });
  const { signal } = new AbortController();
  const { status, tooBig, body } = await net(address, signal);
  expect({ status, tooBig, size: body.length }).toEqual({ status: 200, tooBig: false, size });
  expect(seen).toEqual(["/quotes?of=all", ["accept", "accept-encoding", "connection", "host", "user-agent"]]);
  size++;
  expect(await net(address, signal)).toMatchObject({ status: 200, tooBig: true, body: "" });
});

test("no name leads to this computer, and a load that is given up lets go of the site", async () => {
  let closed = false;
  const address = await site((request, response) => {
    request.on("close", () => {
      closed = true;
    });
    response.write("more");
  });
  // Only the exact value "1" opens local addresses, so "true" still has to be refused.
  vi.stubEnv("QM_WIDGET_ALLOW_LOCAL", "true");
  const stop = new AbortController();
  await expect(net(address, stop.signal)).rejects.toThrow("localhost leads to a private or local address");
  vi.stubEnv("QM_WIDGET_ALLOW_LOCAL", "1");
  const loading = net(address, stop.signal);
  setTimeout(() => stop.abort(), 100);
  await expect(loading).rejects.toThrow();
  // The server hears of the closed connection some time after the load has failed here, hence the
  // wait.
  await vi.waitFor(() => expect(closed).toBe(true));
});
