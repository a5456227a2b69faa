/*
 * Starts the real server on a temporary home folder and asks it over loopback, with the host name
 * given as a header. The tests cover which hosts and paths are answered, the wait for a window,
 * and the choice of port. They share the home folder and the `ready` gate, and each closes its
 * servers so that the next can start.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createGate } from "./gate";
import { startServer } from "./server";

let home: string;
let folder: string;
beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), "server-"));
  folder = join(home, "page");
  mkdirSync(join(folder, "assets"), { recursive: true });
  writeFileSync(join(folder, "index.html"), "the page");
  writeFileSync(join(folder, "assets/a b.js"), "code");
  writeFileSync(join(home, "secret"), "secret");
  // The link lies inside the page's folder but leads out of it, so a check of the path as written
  // would let it through.
  symlinkSync(join(home, "secret"), join(folder, "link"));
});
afterAll(() => rmSync(home, { recursive: true }));

/**
 * `readyFor` reads this variable at the time of the request, so a test can put a fresh gate here.
 */
let ready = createGate();
const start = () => startServer({ home, page: { folder }, lineFor: () => undefined, readyFor: () => ready.opened });

function get(port: number, host: string, path: string, method = "GET"): Promise<{ status?: number; body: string }> {
  return new Promise((resolve, reject) => {
    const asked = request(
      { host: "127.0.0.1", port, path, method, agent: false, headers: { host } },
      async (answer) => {
        const chunks = await answer.toArray();
        resolve({ status: answer.statusCode, body: Buffer.concat(chunks).toString() });
      },
    );
    asked.on("error", reject).end();
  });
}

test("answers only under its own names, and only with the page's files", async () => {
  const server = await start();
  const { port } = server;
  const page = `quillmoor.localhost:${port}`;
  server.serve("quillmoor-files", (asked, response) => void response.end(`file ${asked.url}`));
  // `/../secret` leads to a file that exists, so its 404 comes from the check against the root;
  // `/%zz` fails at decoding. None of these addresses names a window, so the closed gate doesn't
  // hold them up.
  const cases: [string, string, number, string?][] = [
    [page, "/", 200, "the page"],
    [page, "/assets/a%20b.js?x", 200, "code"],
    [page, "/../secret", 404],
    [page, "/%2e%2e/secret", 404],
    [page, "/link", 404],
    [page, "/assets", 404],
    [page, "/%zz", 404],
    [`quillmoor-files.localhost:${port}`, "/a/../b", 200, "file /a/../b"],
    [`127.0.0.1:${port}`, "/", 403],
    [`evil.example:${port}`, "/", 403],
    [`x.${page}`, "/", 403],
  ];
  for (const [host, path, status, body = ""] of cases) {
    // Host and path stand on both sides so that a failure shows which case it was.
    expect([host, path, await get(port, host, path)]).toEqual([host, path, { status, body }]);
  }
  expect((await get(port, page, "/", "POST")).status).toBe(405);
  expect(() => server.serve("quillmoor", () => {})).toThrow();
  await server.close();
});

test("a window's page waits until the window is ready for it", async () => {
  ready = createGate();
  const server = await start();
  let page = "";
  const asked = get(server.port, `quillmoor.localhost:${server.port}`, "/?part=two&window=1").then(({ body }) => {
    page = body;
  });
  // Gives a server that doesn't wait the time to answer, else the empty page below would prove
  // nothing.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(page).toBe("");
  ready.open();
  await asked;
  expect(page).toBe("the page");
  await server.close();
});

test("takes its port again, and the same other one while that is taken", async () => {
  const first = await start();
  await first.close();
  const again = await start();
  expect(again.port).toBe(first.port);
  await again.close();

  const stranger = createServer().listen(first.port, "127.0.0.1");
  await new Promise((resolve) => stranger.once("listening", resolve));
  const other = await start();
  // Has to be closed before the next start, which could not get the same port otherwise. The
  // stranger keeps the first one throughout.
  await other.close();
  const otherAgain = await start();
  expect([other.port, otherAgain.port]).toEqual([first.port + 1, first.port + 1]);
  await otherAgain.close();
  stranger.close();
});
