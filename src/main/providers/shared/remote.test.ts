/*
 * Feeds one reader screen texts with and without escape codes, and expects the link, the trimmed
 * line that refuses, or null where a line names remote control without refusing it.
 */
import { expect, test } from "vitest";
import { remoteReader } from "./remote";

const read = remoteReader(/https:\/\/example\.com\/code\/session_[\w-]+/);

test.each([
  [
    "\x1b[2m·\x1b[0m \x1b]8;;x\x07https://example.com/code/session_a-1\x1b]8;;\x07 now",
    { link: "https://example.com/code/session_a-1" },
  ],
  ["Hello\n  /remote-control needs a subscription.  \nmore", { unavailable: "/remote-control needs a subscription." }],
  ["Remote Control isn't available here", { unavailable: "Remote Control isn't available here" }],
  ["Remote control starts", null],
])("%j", (text, expected) => expect(read(text)).toEqual(expected));
