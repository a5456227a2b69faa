/*
 * Follows a dev server from printed text to the agents it is offered to. Address finding and the
 * ownership rule are checked on plain data, the watch on a clock and ports that the test sets by
 * hand. Only the last test opens real sockets and asks the system who listens.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, realpathSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { DevServer } from "../../shared/devServer";
import { findLocalServers } from "./findServers";
import { isFor, type Listener, listenersAt } from "./owners";
import { createServerWatch } from "./watch";

test("finds the addresses that dev servers print", () => {
  const found = (text: string) => findLocalServers(text).map(({ url }) => url);
  // The colour codes sit inside the address, between the colon and the port, so it is found only
  // once they are taken out.
  const vite = "  ➜  Local:   \x1b[36mhttp://localhost:\x1b[1m5173\x1b[22m/\x1b[39m\n";
  // The first of each row is the text, the rest are the addresses expected. The last row expects
  // none: https, port 80 below 1024, port 70000 above 65535, and a host that isn't local.
  for (const [text, ...urls] of [
    [vite, "http://localhost:5173/"],
    ["http://0.0.0.0:8000/app and http://127.0.0.1:8000/", "http://localhost:8000/app"],
    ['{"command":"curl \\"http://[::1]:3000\\""}', "http://localhost:3000/"],
    [
      "Open http://localhost:4000/docs. Then (http://localhost:4001)",
      "http://localhost:4000/docs",
      "http://localhost:4001/",
    ],
    ["https://localhost:3000 http://localhost:80 http://localhost:70000 http://example.com:3000"],
  ] as const)
    expect(found(text), text).toEqual(urls);
});

/**
 * The watch reads `up` and `foreign` anew at each look, so a test changes them in place to start a
 * server or hand a port to another agent.
 */
function watched({ foreign = [] as number[] } = {}) {
  let time = 0;
  const up = new Set<number>();
  const told: Record<string, DevServer[]>[] = [];
  let looks = 0;
  const watch = createServerWatch({
    answers: async (port) => up.has(port),
    isFor: async (_, port) => {
      looks++;
      return !foreign.includes(port);
    },
    onChange: (servers) => told.push(servers),
    now: () => time,
  });
  return {
    ...{ watch, up, told, foreign },
    looks: () => looks,
    // The clock has to move before the probe, which compares it with the times kept for each
    // server.
    async later(seconds: number) {
      time += seconds * 1_000;
      await watch.probe();
    },
  };
}

test("follows a server from its first line to its end", async () => {
  const { watch, up, told, later } = watched();
  watch.note("ann", "Ready on http://local");
  watch.note("ann", "host:3000/\n");
  await later(1);
  expect(watch.list()).toEqual({ ann: [{ port: 3000, url: "http://localhost:3000/", alive: false }] });
  up.add(3000);
  await later(3);
  expect(told.at(-1)).toEqual({ ann: [{ port: 3000, url: "http://localhost:3000/", alive: true }] });
  const before = told.length;
  await later(3);
  expect(told).toHaveLength(before);
  up.clear();
  await later(3);
  expect(told.at(-1)!.ann![0]!.alive).toBe(false);
  // It last answered at second 7 and this is second 41: 34 seconds without an answer are more than
  // the 30 it is kept. The agent stays in the list with no servers.
  await later(31);
  expect(told.at(-1)).toEqual({ ann: [] });
});

test("what another agent serves is not offered, also when it took the port over", async () => {
  const { watch, up, foreign, later, looks } = watched({ foreign: [3000] });
  up.add(3000).add(4000);
  watch.note("ann", "http://localhost:3000 http://localhost:4000 ");
  await later(1);
  expect(watch.list().ann!.map(({ port }) => port)).toEqual([4000]);
  const before = looks();
  // The address is still in the last output, and is found again with each word.
  for (let i = 0; i < 20; i++) watch.note("ann", ".");
  // Port 3000 stays noted though it isn't offered. Forgetting it would make each printed word
  // start another ownership check.
  expect(looks()).toBe(before);
  foreign.push(4000);
  // An owner is believed for 60 seconds while the port answers, so after 61 it is asked for again.
  await later(61);
  expect(watch.list()).toEqual({ ann: [] });
});

test("tells whose a server is by what it runs under, else by its folder", () => {
  const programs = [
    { agentId: "ann", pid: 10, folder: "/shop-ann" },
    { agentId: "bob", pid: 20, folder: "/shop-bob" },
    { agentId: "cleo", folder: "/shop" },
    { agentId: "dev", folder: "/shop" },
  ];
  const offered = (...listeners: Listener[]) =>
    ["ann", "bob", "cleo", "dev"].filter((id) => isFor(id, listeners, programs, 1));
  // Process 10 above it is ann's, and that settles it before bob's folder is looked at.
  expect(offered({ pid: 12, above: [11, 10, 2, 1], folder: "/shop-bob" })).toEqual(["ann"]);
  expect(offered({ pid: 12, above: [2], folder: "/shop-bob/web" })).toEqual(["bob"]);
  expect(offered({ pid: 12, above: [2], folder: "/shop" })).toEqual(["cleo", "dev"]);
  // Being under the app, process 1 here, rules nothing out; only the app's own process does, as in
  // the last case.
  expect(offered({ pid: 12, above: [2, 1], folder: "/elsewhere" })).toHaveLength(4);
  expect(offered()).toHaveLength(4);
  expect(offered({ pid: 1, above: [], folder: "/shop" })).toEqual([]);
});

test("finds who answers at a real port", { timeout: 20_000 }, async () => {
  const own = createServer().listen(0, "127.0.0.1");
  await once(own, "listening");
  const { port } = own.address() as { port: number };
  expect((await listenersAt(port)).map(({ pid }) => pid)).toEqual([process.pid]);
  own.close();

  // The system reports a working folder with its links resolved, and the temporary folder may be
  // reached through one.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "served-")));
  // The port is printed only once it listens, so the first output also tells that it can be looked
  // up.
  const script = "const s = require('net').createServer().listen(0, '127.0.0.1', () => console.log(s.address().port))";
  const child = spawn(process.execPath, ["-e", script], { cwd: folder });
  const [line] = await once(child.stdout, "data");
  const [listener] = await listenersAt(Number(line));
  expect(listener).toMatchObject({ pid: child.pid, folder });
  expect(listener!.above[0]).toBe(process.pid);
  child.kill();
});
