/*
 * Sends three messages through one link, joins what the pipe carried and feeds it to a second link
 * in pieces of the given size. What is heard there must equal what was sent.
 */
import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { openLink } from "./link";

test.each([1, 7, 1_000_000])("messages arrive whole and in order in pieces of %i bytes", async (size) => {
  const pipe = new PassThrough();
  const told: string[] = [];
  const send = openLink<object, object>(
    pipe.on("data", (text) => told.push(text)),
    () => {},
  );
  const sent: [object, string][] = [
    [{ id: 1 }, "one\nä🙂\x1b[31m"],
    [{ id: 2, keys: "\n" }, ""],
    [{ id: 3 }, "x".repeat(300)],
  ];
  for (const [message, text] of sent) send(message, text);
  pipe.end();
  const bytes = Buffer.from(told.join(""));

  const other = new PassThrough();
  const heard: [object, string][] = [];
  openLink<object, object>(other, (message, text) => heard.push([message, text]));
  // Pieces of one byte cut the emoji's four bytes apart, and lengths from their messages; the
  // largest size brings all three messages in one piece.
  for (let at = 0; at < bytes.length; at += size) other.write(bytes.subarray(at, at + size));
  await expect.poll(() => heard).toEqual(sent);
});
