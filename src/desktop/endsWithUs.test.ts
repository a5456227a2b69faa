/*
 * Runs a real shell to see that its command waits for the keeper's word.
 */
import { spawn } from "node:child_process";
import type { Writable } from "node:stream";
import { text } from "node:stream/consumers";
import { expect, test } from "vitest";
import { endsWithUs, letBegin, ONCE_KEPT } from "./endsWithUs";

/**
 * The fourth stream is the pipe that `ONCE_KEPT` reads; `detached` gives the shell its own group.
 */
const start = () =>
  spawn(`${ONCE_KEPT}echo ran`, { shell: true, detached: true, stdio: ["ignore", "pipe", "ignore", "pipe"] });

test.skipIf(process.platform === "win32")(
  "a command begins once its keeper knows it, and never without one",
  async () => {
    const kept = endsWithUs(start, 0, letBegin);
    expect(await text(kept.stdout!)).toBe("ran\n");
    // As when we are killed right behind its start.
    const left = start();
    // Closed without a line, the pipe makes `read` fail, and the shell exits before `echo`.
    (left.stdio[3] as Writable).destroy();
    expect(await text(left.stdout!)).toBe("");
  },
);
