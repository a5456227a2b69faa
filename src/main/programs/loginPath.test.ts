/*
 * Checks how the login shell's PATH is cut out of the output, extended, cached and read again. The
 * cache is tested with a hand-moved clock and prepared answers, the reader with real shell scripts
 * as the login shell.
 */
import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cachedLoginPath, extendedPath, loginPathReader, parseLoginPath } from "./loginPath";

test("the PATH stands between the markers, whatever is printed around it", () => {
  expect(parseLoginPath("hello\n__QM__/a:/b\n/c__QM__bye")).toBe("/a:/b\n/c");
  // Markers with nothing between them count as no answer, so an empty PATH can't replace a good
  // one.
  for (const none of ["", "/a:/b", "__QM____QM__"]) expect(parseLoginPath(none)).toBeUndefined();
  // Empty entries go, and a repeated folder keeps its first place.
  expect(extendedPath("/a::/b:/a", "/home/x")).toBe("/a:/b:/home/x/.local/bin:/opt/homebrew/bin:/usr/local/bin");
});

test("nobody waits for a later look, and there is one at a time", async () => {
  let time = 0;
  const answers: (string | undefined | Error)[] = ["/first", "/new", undefined, new Error("slow")];
  let reads = 0;
  const path = cachedLoginPath({
    own: "/own",
    read: async () => {
      const answer = answers[reads++];
      if (answer instanceof Error) throw answer;
      return answer;
    },
    now: () => time,
    ttlMs: 10,
  });
  expect(path()).toBe("/own");
  await path.ready;
  // Each round moves the clock 11 ms, just past the 10 ms that an answer stays fresh. The first
  // call starts a read and still returns the old value; the second finds it running and starts
  // none. The later rounds read undefined and an error, and both leave "/new" in place.
  for (let round = 0; round < 3; round++) {
    time += 11;
    expect([path(), path()]).toEqual(round ? ["/new", "/new"] : ["/first", "/first"]);
    await new Promise((settled) => setImmediate(settled));
    expect(path()).toBe("/new");
    expect(reads).toBe(round + 2);
  }
});

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "login-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

/** A shell whose start-up files do what `lines` say before it runs the command. */
function shell(lines: string): string {
  const file = join(dir, "shell");
  // The shell is called with its flags and then the command, so shift drops the flags and eval
  // runs the command under the PATH set above it.
  writeFileSync(file, `#!/bin/sh\n${lines}\nshift\neval "$1"\n`);
  chmodSync(file, 0o755);
  return file;
}

async function read(SHELL: string): Promise<string> {
  const path = loginPathReader({ env: { PATH: "/usr/bin:/bin", SHELL } });
  await path.ready;
  return path();
}

test("reads a real shell, and has the app's own PATH when there is none", async () => {
  expect(await read(shell("echo Welcome; PATH=/mine:$PATH"))).toBe("/mine:/usr/bin:/bin");
  expect(await read(join(dir, "missing"))).toBe("/usr/bin:/bin");
});

test("start-up files can't hold up the app, neither by asking nor by leaving something running", async () => {
  expect(await read(shell("read answer; PATH=/asked$answer"))).toBe("/asked");
  // The sleep outlasts the five seconds of patience: had the reader waited for it, the app's own
  // PATH would have come back.
  expect(await read(shell("PATH=/mine:$PATH; sleep 8 &"))).toBe("/mine:/usr/bin:/bin");
});

test("slow start-up files are left to finish, and count once they have", async () => {
  const done = join(dir, "done");
  // touch stands before the PATH is set, as it could not be found under /late.
  const SHELL = shell(`sleep 1; touch "${done}"; PATH=/late`);
  const path = loginPathReader({ env: { PATH: "/usr/bin:/bin", SHELL }, patienceMs: 100 });
  await path.ready;
  // `ready` settles after 100 ms while the shell still sleeps, so the app's own PATH serves until
  // then.
  expect([path(), existsSync(done)]).toEqual(["/usr/bin:/bin", false]);
  await vi.waitFor(() => expect(path()).toBe("/late"));
  expect(existsSync(done)).toBe(true);
});
