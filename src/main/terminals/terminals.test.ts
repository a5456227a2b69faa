/*
 * Runs real shells in a temporary home and watches what they print; the parts for bash and zsh are
 * skipped where these are missing. Each test gets its own home and terminals, and the output
 * pushed to the windows is gathered in one string that the tests poll until the expected text
 * shows up. A test can still change the environment and the answer to taken after the terminals
 * are made.
 */
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Push } from "../../bridge/table";
import { createTerminals, type Terminals } from "./terminals";

let home: string;
let terminals: Terminals;
let printed: string;
let ended: string[];
let more: Record<string, string>;
let taken: () => Promise<unknown>;

beforeEach(() => {
  // The real path, because the temporary folder may lie behind a link and paths that the shells
  // print are compared as text.
  home = realpathSync(mkdtempSync(join(tmpdir(), "shell-")));
  printed = "";
  more = {};
  taken = async () => {};
  // A terminal of the test before may end only now.
  const mine: string[] = [];
  ended = mine;
  const push = ((channel: string, id: string, text: string, end: number) => {
    if (channel === "pty-exit") mine.push(id);
    else {
      printed += text;
      // Each piece comes with the count of characters printed up to its end, so one that was lost
      // or doubled shows here.
      expect(end).toBe(printed.length);
    }
  }) as Push;
  terminals = createTerminals({
    integrationDir: join(home, "app", "integration"),
    // NOTHING must be left out rather than reach the shell as the word undefined.
    environment: () => ({ PATH: process.env.PATH, HOME: home, LANG: "C.UTF-8", ...more, NOTHING: undefined }),
    identityFor: async (folder) => ({ GIT_AUTHOR_EMAIL: `who@${folder.length}` }),
    push,
    taken: () => taken(),
  });
});
afterEach(async () => {
  terminals.stop();
  vi.unstubAllEnvs();
  // A shell writes its history when it ends.
  await vi.waitFor(() => rmSync(home, { recursive: true, force: true }));
});

const shows = (text: string | RegExp) => vi.waitFor(() => expect(printed).toMatch(text), { interval: 20 });
const put = (path: string, text: string) => {
  mkdirSync(join(home, path, ".."), { recursive: true });
  writeFileSync(join(home, path), text);
};
const mark = (status: number) => new RegExp(`\\x1b\\]133;D;${status}\\x07\\x1b\\]133;A\\x07`);

function open(shell: string): Promise<string> {
  vi.stubEnv("SHELL", shell);
  return terminals.open(home);
}

describe.skipIf(!existsSync("/bin/bash"))("bash", () => {
  test("reads the person's files, marks prompts and keeps their exit code", async () => {
    // Their own PROMPT_COMMAND runs after the marks and still sees the exit code, since the
    // marking function hands it back: own-1 after false.
    put(".bash_profile", "export FROM=profile; PROMPT_COMMAND='echo own-$?'; PS1='> '");
    // Not read, as an earlier file in the order was found, so FROM stays profile.
    put(".profile", "FROM=second");
    const id = await open("/bin/bash");
    await shows(mark(0));
    terminals.write(id, "false\r");
    await shows(mark(1));
    await shows("own-1");
    terminals.write(id, 'echo "[$FROM $GIT_AUTHOR_EMAIL $NOTHING]"\r');
    await shows(`[profile who@${home.length} ]`);
  });

  test("tells what runs in the foreground, and when the shell is gone", async () => {
    // Something that prints while the shell starts isn't what a resting shell looks like.
    put(".bash_profile", "sh -c 'echo hello; sleep 0.1'");
    const id = await open("/bin/bash");
    await shows(mark(0));
    expect(terminals.processes()).toEqual({ [id]: { front: "bash", idle: "bash" } });
    terminals.write(id, "sleep 20\r");
    await vi.waitFor(() => expect(terminals.processes()[id]).toEqual({ front: "sleep", idle: "bash" }));
    expect(terminals.buffer(id)).toEqual({ text: printed, end: printed.length });
    // Control-C ends sleep, and the shell then reads exit.
    terminals.write(id, "\x03exit\r");
    await vi.waitFor(() => expect(ended).toEqual([id]));
    expect([terminals.list(), terminals.buffer(id)]).toEqual([[], undefined]);
  });
});

const zsh = ["/bin/zsh", "/usr/bin/zsh"].find(existsSync);
describe.skipIf(!zsh)("zsh", () => {
  // Shows which files were read and in what order, and whether the variables used on the way are
  // gone: an unset one prints unset, an empty one nothing.
  const SAY = `echo "<$SEEN|\${ZDOTDIR-unset}|\${QM_USER_ZDOTDIR-unset}|$HISTFILE>"\r`;
  /** Files that note that they were read, in one folder. */
  const files = (folder: string, more: Record<string, string> = {}) => {
    for (const name of ["zshenv", "zprofile", "zshrc", "zlogin"]) {
      put(join(folder, `.${name}`), `SEEN+=${folder || "home"}/${name},; ${more[name] ?? ""}\n`);
    }
  };
  const all = (folder: string, names = "zshenv,zprofile,zshrc,zlogin") =>
    names
      .split(",")
      .map((name) => `${folder}/${name},`)
      .join("");

  const history = (folder: string) => join(home, folder, ".zsh_history");

  test.each([
    {
      name: "without a folder of their own",
      own: undefined,
      result: () => `<${all("home")}|unset|unset|${history("")}>`,
    },
    {
      name: "with a folder of their own",
      own: "z",
      result: () => `<${all("z")}|${join(home, "z")}|unset|${history("z")}>`,
    },
    {
      name: "with a folder that their first file names",
      own: undefined,
      moved: true,
      // Only the first file comes from home; it names z, and the next three are read there.
      result: () => `<home/zshenv,${all("z", "zprofile,zshrc,zlogin")}|${join(home, "z")}|unset|${history("z")}>`,
    },
  ])("reads the files of a person $name", async ({ own, moved, result }) => {
    // Both folders hold all four files, so one read from the wrong place would show up in SEEN.
    files("", moved ? { zshenv: 'ZDOTDIR="$HOME/z"' } : {});
    // Settings that the start-up code must survive: set -u turns the use of an unset variable into
    // an error, and ksh_arrays makes a bare array name mean its first element.
    files("z", { zshrc: "set -u; setopt ksh_arrays; precmd_functions=(mine); mine() { : $((N += 1)) }" });
    vi.stubEnv("ZDOTDIR", own && join(home, own));
    // Some systems put the history beside the start-up files before the person's own are read.
    more.HISTFILE = join(home, "app", "integration", "zsh", ".zsh_history");
    const id = await open(zsh!);
    await shows(mark(0));
    terminals.write(id, SAY);
    await vi.waitFor(() => expect(printed).toContain(result()));
    terminals.write(id, "false\r");
    await shows(mark(1));
  });
});

test("a program that floods its terminal waits for the windows", async () => {
  let go = () => {};
  // Stays pending until go is called, as if no window had taken the output.
  taken = () => new Promise<void>((done) => (go = done));
  const id = await open("/bin/sh");
  terminals.write(id, "yes\r");
  await vi.waitFor(() => expect(printed.length).toBeGreaterThan(100_000));
  const held = printed.length;
  await new Promise((resolve) => setTimeout(resolve, 300));
  // Output already under way may still arrive, so the bound is loose instead of zero.
  expect(printed.length - held).toBeLessThan(200_000);
  go();
  await vi.waitFor(() => expect(printed.length - held).toBeGreaterThan(100_000), 1_500);
});

test("any other shell starts as a login shell, and only in a folder that is there", async () => {
  // Read by a login shell only, so its words prove how sh was started.
  put(".profile", "echo from-profile");
  const id = await open("/bin/sh");
  await shows("from-profile");
  terminals.close(id);
  // Gone from the list at once, without waiting for the shell's end to be reported.
  expect(terminals.list()).toEqual([]);
  await vi.waitFor(() => expect(ended).toEqual([id]));
  await expect(terminals.open(join(home, "gone"))).rejects.toThrow("That folder is not there any more.");
});

test("why a program ended at once can still be read, until its terminal is closed", async () => {
  let known = false;
  const program = { file: "/bin/sh", args: ["-c", "echo no network"], folder: home };
  const id = terminals.start({ ...program, onEnd: () => (known = true) });
  await vi.waitFor(() => expect(ended).toEqual([id]));
  expect(known).toBe(true);
  expect(terminals.list()).toEqual([]);
  // Unlike the bash shell that exits above, a program started this way keeps its output until
  // close.
  expect(terminals.buffer(id)?.text).toContain("no network");
  terminals.close(id);
  expect(terminals.buffer(id)).toBeUndefined();
});
