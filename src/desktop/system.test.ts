/*
 * Puts shell scripts in front of the system's programs on `PATH` and checks what they were called
 * with. Each script adds a line to the file `calls`, which is never emptied, so the first test
 * compares the whole list and the later ones look only at its end.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { keepAwake, openExternal, openInOwnBrowser, openPath, showInFolder } from "./system";

// Stand-ins for the system's programs, which note what they are given.
let folder: string;
/**
 * Read before `beforeAll` changes it, so that `afterAll` can put it back.
 */
const path = process.env.PATH;
const calls = () => readFileSync(join(folder, "calls"), "utf8").split("\n").filter(Boolean);
const program = (name: string, script: string) => {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
  chmodSync(join(folder, name), 0o755);
};

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "system-"));
  // The shell fills in the script's name and arguments at each call. `$*` joins the arguments with
  // spaces, so the notes don't show where one ends.
  const note = `echo "$(basename "$0") $*" >> "${folder}/calls"`;
  for (const name of ["open", "xdg-open"]) program(name, `${note}; case "$*" in *refuse*) exit 3;; esac`);
  // It fails after noting the call, which is why `showInFolder` leaves two lines: this one and an
  // `xdg-open` of the folder around the file.
  program("dbus-send", `${note}; exit 1`);
  // Drops the leading arguments that start with `--` and then becomes the command behind them, so
  // the process lives as long as that command.
  program("systemd-inhibit", `${note}; while [ "\${1#--}" != "$1" ]; do shift; done; exec "$@"`);
  process.env.PATH = `${folder}${delimiter}${path}`;
});
afterAll(() => {
  process.env.PATH = path;
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === "linux")("things are opened as addresses, and refusals are told", async () => {
  writeFileSync(join(folder, "-refuse me"), "");
  mkdirSync(join(folder, "a b"));
  await openExternal("HTTPS://Example.org/a b");
  expect(await openPath(join(folder, "a b"))).toBe("");
  expect(await openPath(join(folder, "-refuse me"))).toBe("No program on this computer opens that.");
  expect(await openPath(join(folder, "nothing"))).toBe("That file is not there any more.");
  await showInFolder(join(folder, "calls"));
  await expect(openExternal("file:///etc/passwd")).rejects.toThrow("file:");
  // The missing file and the `file:` address have no line here: both are turned down before a
  // program is started.
  expect(calls()).toEqual([
    "xdg-open https://example.org/a%20b",
    `xdg-open file://${folder}/a%20b`,
    `xdg-open file://${folder}/-refuse%20me`,
    expect.stringContaining(`array:string:file://${folder}/calls`),
    `xdg-open file://${folder}`,
  ]);
});

test("on a Mac a page goes to the person's own browser, not back to the app's", async () => {
  const { platform } = process;
  // `process.platform` can't be assigned to, so it is redefined, and put back even when a check
  // fails.
  Object.defineProperty(process, "platform", { value: "darwin" });
  try {
    await openInOwnBrowser(
      "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
      "https://example.org/?a=1&b",
    );
    await openInOwnBrowser(join(folder, "xdg-open"), "https://example.org/");
  } finally {
    Object.defineProperty(process, "platform", { value: platform });
  }
  // A program inside an `.app` is opened through its bundle, with the path cut after `.app`; the
  // other is started directly.
  expect(calls().slice(-2)).toEqual([
    "open -na /Applications/Google Chrome.app --args https://example.org/?a=1&b",
    "xdg-open https://example.org/",
  ]);
});

test.runIf(process.platform === "linux")("the computer is kept awake until told otherwise", async () => {
  const blocker = keepAwake("Agents work.");
  await expect.poll(() => calls().at(-1)).toContain("--why=Agents work.");
  expect(blocker.held).toBe(true);
  blocker.stop();
  // `held` may stay true for a moment after `stop`, so it is polled.
  await expect.poll(() => blocker.held).toBe(false);
});
