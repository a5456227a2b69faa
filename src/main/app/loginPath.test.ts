/*
 * Checks how the login shell's PATH is parsed, cached and read. The cache runs on a clock and
 * answers that the test sets; the reader runs real scripts from a temporary folder, so that
 * hanging, missing and noisy shells are tried in earnest.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { cachedLoginPath, extendedPath, loginPathReader, parseLoginPath } from "./loginPath";

test("the PATH stands between the markers, whatever is printed around it", () => {
  expect(parseLoginPath("hello\n__QM__/a:/b\n/c__QM__bye")).toBe("/a:/b\n/c");
  // Nothing between the markers counts as no answer, so that the app's own PATH can serve instead.
  for (const none of ["", "/a:/b", "__QM____QM__"]) expect(parseLoginPath(none)).toBeUndefined();
  expect(extendedPath("/a::/b:/a", "/home/x")).toBe("/a:/b:/home/x/.local/bin:/opt/homebrew/bin:/usr/local/bin");
});

test("only the first call waits; later ones refresh in the background, one at a time", async () => {
  let time = 0;
  // What the background reads give in turn: a new PATH, none, a failure. The last two must leave
  // `/new` in place.
  const answers: (string | undefined | Error)[] = ["/new", undefined, new Error("slow")];
  let reads = 0;
  const path = cachedLoginPath({
    own: "/own",
    readSync: () => "/first",
    readAsync: async () => {
      const answer = answers[reads++];
      if (answer instanceof Error) throw answer;
      return answer;
    },
    now: () => time,
    ttlMs: 10,
  });
  expect([path(), path()]).toEqual(["/first", "/first"]);
  for (let round = 0; round < 3; round++) {
    // 11 is past the 10 that a value stays fresh: the first call starts a read and returns the old
    // value, the second finds that read under way and starts no other.
    time += 11;
    expect([path(), path()]).toEqual(round ? ["/new", "/new"] : ["/first", "/first"]);
    // Lets the read settle. The clock stands still, so the next call finds a fresh value and
    // `reads` grows by just one a round.
    await new Promise((settled) => setImmediate(settled));
    expect(path()).toBe("/new");
    expect(reads).toBe(round + 1);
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
  // The reader passes `-ilc` and then the command; `shift` drops the flags, so `$1` is the
  // command.
  writeFileSync(file, `#!/bin/sh\n${lines}\nshift\neval "$1"\n`);
  chmodSync(file, 0o755);
  return file;
}

const read = (SHELL: string, timeoutMs = 5_000) => loginPathReader({ PATH: "/usr/bin:/bin", SHELL }, timeoutMs)();

test("reads a real shell, and has its own PATH when there is none", () => {
  expect(read(shell("echo Welcome; PATH=/mine:$PATH"))).toBe("/mine:/usr/bin:/bin");
  expect(read(join(dir, "missing"))).toBe("/usr/bin:/bin");
  expect(read("/bin/bash")).toMatch(/^\//);
});

test("a PATH that was read ahead needs no blocking look, even when there was none", async () => {
  for (const [SHELL, path] of [
    [shell("PATH=/mine"), "/mine"],
    [join(dir, "missing"), "/bin"],
  ]) {
    const login = loginPathReader({ PATH: "/bin", SHELL });
    await login.load();
    // From here on this shell would take three seconds, so a blocking read would show in the time
    // measured below.
    writeFileSync(join(dir, "shell"), "#!/bin/sh\nsleep 3\n");
    const start = Date.now();
    expect(login()).toBe(path);
    expect(Date.now() - start).toBeLessThan(100);
  }
});

test("start-up files can't hold up the app: neither by asking, hanging nor leaving something running", () => {
  // The shell's input is closed to it: `read` ends at once with an empty answer.
  expect(read(shell("read answer; PATH=/asked$answer"))).toBe("/asked");
  const start = Date.now();
  // The script ignores a polite end and never prints the markers, so it is killed after 300 ms and
  // the own PATH serves.
  expect(read(shell("trap '' TERM; while :; do sleep 1; done"), 300)).toBe("/usr/bin:/bin");
  // The background `sleep` holds the output open until the time is up, but the PATH was printed
  // before and still counts.
  expect(read(shell("PATH=/mine:$PATH; sleep 4 &"), 300)).toBe("/mine:/usr/bin:/bin");
  expect(Date.now() - start).toBeLessThan(2_000);
});
