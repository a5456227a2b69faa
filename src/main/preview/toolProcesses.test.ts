/*
 * Checks that a fresh start finds the sockets of an earlier one and orders the processes behind
 * them to close, with a small server in the tool's place.
 */
import { randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createToolProcesses } from "./toolProcesses";

// With 120 letters the path is too long for a socket, so outside Windows a short folder under /tmp
// takes over, which the second call must find again.
test.each([1, 120])(
  "the next start ends the tools that a killed app left, with %i letters in its path",
  async (long) => {
    const place = mkdtempSync(join(tmpdir(), "tools-"));
    const folder = join(place, "a".repeat(long));
    const sockets = createToolProcesses(folder).env().AGENT_BROWSER_SOCKET_DIR!;
    const orders: string[] = [];
    const tool = createServer((socket) =>
      socket.on("data", (data) => {
        orders.push(JSON.parse(String(data)).action);
        // The order is done when the socket closes; without this it would wait out its two
        // seconds.
        socket.end("{}");
      }),
    );
    await new Promise<void>((done) => tool.listen(join(sockets, `qm-${randomUUID()}.sock`), done));
    await createToolProcesses(folder).endAll();
    expect(orders).toEqual(["close"]);
    tool.close();
    // The short folder lies outside the first one; otherwise it is gone with it already, which
    // force allows.
    for (const made of [place, sockets]) rmSync(made, { recursive: true, force: true });
  },
);
