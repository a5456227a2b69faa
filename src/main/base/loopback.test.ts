/*
 * Sends two requests over one raw TCP connection, with a rest between them, and expects both to be
 * answered.
 */
import { createServer } from "node:http";
import { createConnection } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { listenHere } from "./loopback";

test("a connection that rested for some seconds takes what comes next", async () => {
  const server = createServer((_request, response) => response.end("heard"));
  const connection = createConnection(await listenHere(server), "127.0.0.1").setEncoding("utf8");
  onTestFinished(() => {
    connection.destroy();
    server.close();
  });
  let answers = "";
  connection.on("data", (text) => {
    answers += text;
  });
  const heard = async () => {
    connection.write("GET / HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n");
    // Splitting gives one part more than there are answers, so one more answer raises the count by
    // one.
    const before = answers.split("heard").length;
    await expect.poll(() => answers.split("heard").length).toBe(before + 1);
  };
  await heard();
  // Longer than the five seconds after which Node's HTTP server closes a resting connection by
  // default; the test's own limit is raised to fit.
  await pause(6_500);
  await heard();
}, 15_000);
