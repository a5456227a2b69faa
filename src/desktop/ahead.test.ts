/*
 * Starts `beginAhead` with a shell script in the browser's place and a fresh home for each test.
 * The script leaves its traces in a file there, from which the tests learn what ran and with which
 * switches. Whether a process is still alive is read from `/proc`.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { beginAhead } from "./ahead";
import { pageAddress, pageOrigin } from "./door";

let home: string;
let options: Parameters<typeof beginAhead>[0];
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "ahead-"));
  options = { home, hidden: true, browser: join(home, "browser") };
  // A script that starts what answers nothing, and tells who that is and what it was started with.
  writeFileSync(options.browser!, `#!/bin/sh\nsleep 60 &\necho "$! $*" > "${home}/began"\nwait\n`, { mode: 0o755 });
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

/** The browser's number and its switches, once it runs. */
async function begunBrowser(): Promise<string> {
  // The shell creates the file before `echo` fills it. An empty text counts as not yet, so the
  // poll goes on until the line is there.
  await expect.poll(() => existsSync(join(home, "began")) && readFileSync(join(home, "began"), "utf8")).toBeTruthy();
  return readFileSync(join(home, "began"), "utf8");
}

test("what was called off leaves no browser, and port and folder to the next", async () => {
  const first = await beginAhead(options);
  // This is the number of the `sleep`, not of the script. It ends only if the whole process group
  // is killed, since the script's death alone would leave it running.
  const [pid] = (await begunBrowser()).split(" ");
  // The first start still holds the lock, so a second one gets nothing.
  expect(await beginAhead(options)).toBeUndefined();
  await first!.callOff();
  await expect(first!.browser).rejects.toThrow("could not be started");
  await expect.poll(() => existsSync(`/proc/${pid}`)).toBe(false);

  const second = await beginAhead(options);
  expect(second!.door.port).toBe(first!.door.port);
  await second!.callOff();
});

test("no browser starts any more when it was called off while a killed app's browser still ended", async () => {
  const profile = join(home, "desktop", "browser");
  mkdirSync(profile, { recursive: true });
  // The switch does nothing for the shell; it only makes the command line look like a browser on
  // this profile. The `:` after `sleep` keeps the shell from replacing itself with `sleep`, which
  // would lose that command line.
  const former = spawn("/bin/sh", ["-c", "sleep 0.3; :", "browser", `--user-data-dir=${profile}`, "about:blank"]);
  symlinkSync(`computer-${former.pid}`, join(profile, "SingletonLock"));
  const ahead = await beginAhead(options);
  await ahead!.callOff();
  // Over, though this process may not have heard of it yet.
  expect(existsSync(`/proc/${former.pid}`) && readFileSync(`/proc/${former.pid}/cmdline`, "utf8")).toBeFalsy();
  // "aborted" comes from the check before the spawn. A browser that was started and then killed
  // would fail with "could not be started" instead.
  await expect(ahead!.browser).rejects.toThrow("aborted");
});

test("the browser asks for the first window's page, and waits until somebody answers", async () => {
  const ahead = await beginAhead(options);
  const { port, answerWith } = ahead!.door;
  expect(await begunBrowser()).toContain(`--app=${pageAddress(pageOrigin(port), "1")}`);
  const asked = fetch(`http://127.0.0.1:${port}/early`).then((answer) => answer.text());
  // Gives the request time to reach the door while nobody answers there yet; without the pause it
  // might come after `answerWith` and prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 50));
  answerWith((request, response) => void response.end(`here is ${request.url}`));
  expect(await asked).toBe("here is /early");
  await ahead!.callOff();
});
