/*
 * Plays the program requests through from a missing program to a signed-in one, with real
 * terminals, accounts and kept answers around a small shell script. The state lives in files: the
 * program counts as installed once its file exists, and as signed in once a run of it has left
 * `signed-in`. `requests` wires the parts together over one shared `keep`, and the tests call its
 * handlers as a window would. What the terminals print and which of them have ended is gathered in
 * `printed` and `ended`.
 */
import { chmodSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Push } from "../../bridge/table";
import type { Detection } from "../../shared/providers";
import { createPreferences } from "../app/preferences";
import { claudeProgram } from "../providers/claude";
import type { AgentProvider } from "../providers/provider";
import { createTerminals } from "../terminals/terminals";
import { createAccounts } from "./accounts";
import { createDetector, createLoginRunner, programKeep } from "./programs";
import { programsRequests } from "./requests";

let home: string;
let printed: string;
let ended: string[];
const asker = { id: "w" };

beforeEach(() => {
  // The temporary folder can be reached through a link, as on macOS; the resolved path is the one
  // that can be compared with a program's $PWD.
  home = realpathSync(mkdtempSync(join(tmpdir(), "programs-")));
  printed = "";
  ended = [];
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

/** The requests over a program that is there once its file is, and signed in once it was run. */
function requests() {
  const program = join(home, "program");
  // It only looks for files and never runs the program, so even an empty file counts as installed.
  const detect = async (): Promise<Detection> => {
    const { existsSync } = await import("node:fs");
    if (!existsSync(program)) return { state: "not-installed", install: "get it" };
    return { state: existsSync(join(home, "signed-in")) ? "ready" : "needs-sign-in", path: program };
  };
  const claude: AgentProvider = {
    ...claudeProgram,
    bin: program,
    detect,
    accounts: {
      ...claudeProgram.accounts,
      // The program's own home is the test's folder too, which keeps the real one out of it.
      ownHome: () => home,
      env: (folder) => ({ LOGIN: folder }),
      // No added account reports a login, so "ready" has to come from the `signed-in` file.
      status: async () => ({ loggedIn: false, email: "" }),
      firstFiles: () => ({}),
    },
  };
  const binFor = () => program;
  // SIGNED tells the installed script which file to touch when it runs.
  const environment = () => ({ PATH: process.env.PATH, SIGNED: join(home, "signed-in") });
  const prefs = createPreferences(join(home, "preferences.json"));
  const accounts = createAccounts({
    home,
    userHome: home,
    providers: [claude],
    prefs,
    binFor,
    environment: async () => environment(),
  });
  const keep = programKeep();
  // An exit is noted by terminal id; the text of any other message is joined to what was printed
  // before, whichever terminal it came from.
  const push = ((channel: string, id: string, text: string) => {
    if (channel === "pty-exit") ended.push(id);
    else printed += text;
  }) as Push;
  const terminals = createTerminals({
    integrationDir: home,
    environment,
    identityFor: async () => ({}),
    push,
    taken: async () => {},
  });
  const runAs = createLoginRunner({ keep, binFor, accounts, cwd: home });
  const detector = createDetector({ keep, binFor, signedIn: accounts.signedIn, runAs });
  const changed = () => {};
  const deps = {
    ...{ home, providers: [claude], detect: detector, keep, binFor, accounts, changed },
    openTerminal: terminals.start,
  };
  const handlers = programsRequests(deps);
  // Asks without the second argument, so a kept detection may answer.
  const state = async () => (await handlers["list-providers"]!(asker))[0]!.detection.state;
  return { handlers, accounts, state };
}

/**
 * The single quotes keep $*, $LOGIN, $PWD and $SIGNED from being filled in during the install;
 * they get their values when the written program runs.
 */
const writeProgram = `printf '#!/bin/sh\\necho "args:$* login:$LOGIN in:$PWD"\\ntouch "$SIGNED"\\n'`;

test("a missing program is installed in a terminal, signed in to in another, and found each time", async () => {
  const { handlers, accounts, state } = requests();
  // installCommand prefers this variable to the "get it" of the detection.
  vi.stubEnv("QM_INSTALL_COMMAND", `${writeProgram} > "${home}/program"; chmod +x "${home}/program"; echo installed`);
  expect(await state()).toBe("not-installed");
  await expect(handlers["provider:sign-in"]!(asker, "claude")).rejects.toThrow("Claude Code is not installed.");

  const install = await handlers["provider:install"]!(asker, "claude");
  // The handler returns the terminal's id. The file is complete only when that terminal has ended,
  // so the state is asked after this.
  await vi.waitFor(() => expect(ended).toEqual([install]));
  expect(printed).toContain("installed");
  // Nothing asks for a fresh look here, though a detection is kept for 15 minutes: the
  // "not-installed" from above must be forgotten by now.
  expect(await state()).toBe("needs-sign-in");
  await expect(handlers["provider:install"]!(asker, "claude")).rejects.toThrow("Claude Code is installed already.");

  const signIn = await handlers["provider:sign-in"]!(asker, "claude");
  await vi.waitFor(() => expect(ended).toEqual([install, signIn]));
  // The program's own login starts it without arguments and with no LOGIN, in a `sign-in` folder
  // under home.
  expect(printed).toContain(`args: login: in:${join(home, "sign-in")}`);
  expect(await state()).toBe("ready");

  const work = accounts.add("claude", "Work");
  // An added account signs in with `auth login` instead, and its folder arrives as LOGIN through
  // the stubbed `env`.
  await handlers["provider:sign-in"]!(asker, "claude", work);
  await vi.waitFor(() => expect(printed).toContain(`args:auth login login:${join(home, "accounts", work)}`));
});

test("an answer that was kept is asked anew when the person wants it", async () => {
  const { handlers, state } = requests();
  expect(await state()).toBe("not-installed");
  writeFileSync(join(home, "program"), "");
  chmodSync(join(home, "program"), 0o755);
  // The file is there now, but the first answer is still kept; only the `true` in the next call
  // brings a new look.
  expect(await state()).toBe("not-installed");
  expect((await handlers["list-providers"]!(asker, true))[0]!.detection.state).toBe("needs-sign-in");
  await expect(handlers["provider:install"]!(asker, "other")).rejects.toThrow("That program is not known.");
});
