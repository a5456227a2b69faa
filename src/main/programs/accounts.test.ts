/*
 * Runs the account store against a real temporary folder with preferences on disk, then the
 * detector and the answer keep that build on sign-in state. One provider with scripted account
 * functions takes the place of a real program: it counts status questions, records conversation
 * moves and reads who is signed in from a set. Before each test the folder, store, clock and
 * records are made anew, so no login or kept answer carries over. The scripted functions read
 * these variables at call time, which lets a test sign a login in or move the clock after the
 * store exists. Time moves only by hand, so ages of kept answers are exact.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { Detection } from "../../shared/providers";
import { createPreferences, type PreferencesStore } from "../app/preferences";
import { claudeProgram } from "../providers/claude";
import type { AgentProvider } from "../providers/provider";
import { type Accounts, createAccounts } from "./accounts";
import { createDetector, installCommand, installLaunch, programKeep } from "./programs";

let dir: string;
let prefs: PreferencesStore;
let accounts: Accounts;
/** From where, to where, and which conversation. */
let moved: (string | undefined)[][];
/**
 * Counts status questions, so a test can tell a kept answer from a fresh one.
 */
let asked: number;
/** Folders whose login is signed in; "own" for the program's own. With "cloud" none needs a sign-in. */
let signedIn: Set<string>;
let time: number;

const claude: AgentProvider = {
  ...claudeProgram,
  accounts: {
    // A function, because dir gets its value only in beforeEach, after this object is built.
    ownHome: () => join(dir, "user", ".claude"),
    shared: ["CLAUDE.md", "skills"],
    env: (folder) => ({ CONFIG: folder }),
    reach: (env) => ({ env, settings: {} }),
    // The theme differs from the one a test writes itself, which shows whose value wins in a
    // merge.
    firstFiles: () => ({ "config.json": '{"answered":true,"theme":"dark"}' }),
    signInArgs: ["auth", "login"],
    status: async (program, env) => {
      asked++;
      // The store turns a failed status into "signed out", so a wrong program path would show up
      // as a login that is out, not as this error.
      if (program !== "/bin/claude") throw new Error("not there");
      // The own login runs without CONFIG, because envFor gives nothing when there is no folder.
      const loggedIn = signedIn.has(env.CONFIG ?? "own");
      return { loggedIn, email: loggedIn ? "a@b" : "", ...(signedIn.has("cloud") && { cloud: true }) };
    },
    // An undefined folder, as from or to, means the program's own login.
    shareConversation: ({ sessionId }, from, to) => void moved.push([from, to, sessionId]),
  },
};

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "accounts-"));
  mkdirSync(join(dir, "user", ".claude", "skills"), { recursive: true });
  // Not among the shared names, so it must never turn up in an account's folder.
  writeFileSync(join(dir, "user", ".claude", "login.json"), "secret");
  prefs = createPreferences(join(dir, "preferences.json"));
  moved = [];
  asked = 0;
  time = 0;
  signedIn = new Set();
  accounts = createAccounts({
    home: dir,
    userHome: join(dir, "user"),
    providers: [claude],
    prefs,
    binFor: () => "/bin/claude",
    environment: async () => ({ PATH: "/bin" }),
    // Reads the variable at each call, so raising time ages the answers that the store keeps.
    now: () => time,
  });
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

/**
 * Mirrors where the store puts accounts as long as QM_ACCOUNTS_DIR is unset.
 */
const folder = (id: string) => join(dir, "accounts", id);
const agent = (name: string, account?: string, more = {}) => ({ name, account, ...more }) as AgentRecord;

test("a new account has a folder of its own that links what is shared, never the sign-in", () => {
  // The trimmed name is cut to 40 characters and trimmed again, which leaves eight times "Work".
  // The id is then cut to 24 characters, exactly five times "work" with four dashes.
  expect(accounts.add("claude", ` ${"Work ".repeat(10)}`)).toBe("work-work-work-work-work");
  const made = folder("work-work-work-work-work");
  expect(readlinkSync(join(made, "skills"))).toBe(join(dir, "user", ".claude", "skills"));
  // CLAUDE.md is shared, but the user has none yet, and a link is made only for what exists.
  expect(["CLAUDE.md", "login.json"].filter((name) => existsSync(join(made, name)))).toEqual([]);
  // What the person writes for all their agents later holds there, too.
  writeFileSync(join(dir, "user", ".claude", "CLAUDE.md"), "Be kind.");
  // Asking for the environment also prepares the folder, which adds the link that was not possible
  // before.
  accounts.envFor("claude", made);
  expect(readFileSync(join(made, "CLAUDE.md"), "utf8")).toBe("Be kind.");
  // One that somebody deleted is made anew before the program makes a bare one.
  rmSync(made, { recursive: true });
  expect(accounts.envFor("claude", made)).toEqual({ CONFIG: made });
  expect(existsSync(join(made, "skills"))).toBe(true);
  // Neither name has a letter or digit, so both fall back to "account", and the second gets a
  // number.
  expect(["!!!", "???"].map((name) => accounts.add("claude", name))).toEqual(["account", "account-2"]);
  // A second store on the same file proves that the accounts reached the disk.
  expect(createPreferences(join(dir, "preferences.json")).get().accounts).toHaveLength(3);
});

test("a folder that a running program made anew gets its first answers back, and keeps what it has", () => {
  const made = folder(accounts.add("claude", "Work"));
  rmSync(made, { recursive: true });
  mkdirSync(made);
  writeFileSync(join(made, "config.json"), '{"theme":"light","turns":3}');
  accounts.envFor("claude", made);
  const config = JSON.parse(readFileSync(join(made, "config.json"), "utf8"));
  // The first answers go in beneath what the file has: "answered" is added, "light" beats "dark",
  // and "turns" stays.
  expect(config).toEqual({ answered: true, theme: "light", turns: 3 });
  expect(existsSync(join(made, "skills"))).toBe(true);
});

test("names stay apart within a program", () => {
  const work = accounts.add("claude", "Work");
  // Labels are compared without regard to case, and the own login's label counts as well. An empty
  // id in a rename means the own login.
  const refused: [() => unknown, string][] = [
    [() => accounts.add("claude", "work"), "An account with that name exists."],
    [() => accounts.add("claude", "  "), "Give the account a name."],
    [() => accounts.add("agy", "Work"), "That program does not keep separate accounts."],
    [() => accounts.rename(work, "this COMPUTER", ""), "An account with that name exists."],
    [() => accounts.rename("", "WORK", "claude"), "An account with that name exists."],
    [() => accounts.rename("", "Mine", "other"), "That program is not known."],
    [() => accounts.rename("gone", "Mine", ""), "That account was removed."],
  ];
  for (const [act, sentence] of refused) expect(act).toThrow(sentence);
  // This has to come before the next rename: once the own login is called "Mine", "This computer"
  // is free for the account.
  expect(accounts.rename("", "Mine", "claude").ownNames).toEqual({ claude: "Mine" });
  expect(accounts.rename(work, "This computer", "").accounts).toEqual([
    { id: work, name: "This computer", provider: "claude" },
  ]);
});

test("an account goes only when no agent runs on it, and is nobody's default then", () => {
  const work = accounts.add("claude", "Work");
  // Makes the account the default, so that its removal has an entry to clear.
  prefs.change({ defaults: { ...prefs.get().defaults, accounts: { claude: work } } });
  expect(() => accounts.remove(work, [agent("ann", work), agent("bob", work)])).toThrow(
    "ann, bob still run on it. Move them to another account first.",
  );
  expect(() => accounts.remove(work, [agent("ann", work)])).toThrow(
    "ann still runs on it. Move it to another account first.",
  );
  // An agent without an account runs on the own login and doesn't hold up the removal.
  const left = accounts.remove(work, [agent("cy")]);
  expect([left.accounts, left.defaults.accounts]).toEqual([[], {}]);
  expect(lstatSync(folder(work)).isDirectory()).toBe(true);
  // Its sign-in is still there: who signed in with the wrong one begins anew.
  expect(accounts.add("claude", "Work")).toBe(`${work}-2`);
});

test("lists every login with who is signed in and how many agents run on it", async () => {
  const work = accounts.add("claude", "Work");
  signedIn.add(folder(work));
  // The first agent names neither provider nor account and counts for the own login of the default
  // program. The third belongs to another program and counts in neither row.
  const rows = await accounts.list([agent("a"), agent("b", work), agent("c", undefined, { provider: "agy" })]);
  expect(rows).toEqual([
    {
      id: "",
      name: "This computer",
      provider: "claude",
      dir: join("~", ".claude"),
      loggedIn: false,
      email: "",
      agents: 1,
    },
    { id: work, name: "Work", provider: "claude", dir: folder(work), loggedIn: true, email: "a@b", agents: 1 },
  ]);
});

test("windows that ask again and again who has to sign in don't start the program each time", async () => {
  const work = accounts.add("claude", "Work");
  signedIn.add(folder(work));
  // The last question comes at 14 minutes, within the 15 that an answer is kept. So the two logins
  // are asked once each, and the one still waiting is the own login.
  for (let minute = 0; minute < 15; minute++, time += 60_000) expect(await accounts.needingSignIn()).toBe(1);
  expect(asked).toBe(2);
  // Whoever looks at the list sees how it is now, and so does everybody after that.
  signedIn.add("own");
  // The list drops the kept answers and asks both logins again, which brings the count to 4. The
  // next question is served from those.
  await accounts.list([]);
  expect([await accounts.needingSignIn(), asked]).toEqual([0, 4]);
  signedIn.delete("own");
  // At exactly 15 minutes the answers no longer count as known, so the sign-out is noticed.
  time += 15 * 60_000;
  expect(await accounts.needingSignIn()).toBe(1);
});

test("agents work on a login that is signed in, or needs no sign-in", async () => {
  const work = accounts.add("claude", "Work");
  const refused: [string, string, string][] = [
    ["agy", "", "That program does not keep separate accounts."],
    ["claude", "gone", "That account was removed."],
    ["claude", "", "This computer is signed out."],
    ["claude", work, "Work is signed out. Sign in to it first, in Settings under Accounts."],
  ];
  for (const [program, id, sentence] of refused) {
    await expect(accounts.checkSignIn(program, id)).rejects.toThrow(sentence);
  }
  signedIn.add(folder(work)).add("cloud");
  // The clock stands still, so without this the "signed out" answers from the loop above would
  // still hold.
  accounts.lookAgain();
  await accounts.checkSignIn("claude", work);
  // The own login is still signed out; it passes because its status says cloud.
  await accounts.checkSignIn("claude", "");
  expect(await accounts.needingSignIn()).toBe(0);
});

test("an agent moves with its conversation, and falls back to the own login", () => {
  const work = accounts.add("claude", "Work");
  const ann = agent("ann", undefined, { sessionId: "s" });
  // The second move stays in the same folder and shares nothing. The removed id leads back to the
  // own login, so three calls leave two records.
  for (const id of [work, work, "gone"]) accounts.moveConversation(ann, id);
  expect(moved).toEqual([
    [undefined, folder(work), "s"],
    [folder(work), undefined, "s"],
  ]);
  expect(ann).toEqual({ name: "ann", sessionId: "s" });
  // A clone that was told nothing yet begins from another one's.
  accounts.moveConversation(agent("clone", undefined, { sessionId: "new", forkOf: "old" }), work);
  // The clone's own conversation goes first, then the one it begins from.
  expect(moved.slice(2)).toEqual([
    [undefined, folder(work), "new"],
    [undefined, folder(work), "old"],
  ]);
});

test("a conversation that its login lost is looked for under all others", () => {
  const work = accounts.add("claude", "Work");
  const spare = accounts.add("claude", "Spare");
  // With the folder gone, the search has to make it again before it can receive a conversation.
  rmSync(folder(spare), { recursive: true });
  accounts.findConversation(agent("ann", spare, { sessionId: "s", configDir: folder(spare) }));
  // The own login is tried first, then the other accounts; the agent's own folder is skipped.
  expect(moved).toEqual([
    [undefined, folder(spare), "s"],
    [folder(work), folder(spare), "s"],
  ]);
  expect(existsSync(join(folder(spare), "skills"))).toBe(true);
  accounts.findConversation(agent("bob", undefined, { sessionId: "t" }));
  // Bob is on the own login, so this time that one is skipped and both accounts are searched.
  expect(moved.slice(2).map(([from]) => from)).toEqual([folder(work), folder(spare)]);
});

test("a program whose own login is out is ready on a signed-in account", async () => {
  const out: Detection = { state: "needs-sign-in", version: "2.1.0", hint: "Sign in." };
  let looks = 0;
  const keep = programKeep(() => time);
  const detect = createDetector({
    keep,
    binFor: () => "/bin/claude",
    signedIn: accounts.signedIn,
    runAs: () => async () => "",
  });
  const look = async () => {
    looks++;
    return out;
  };
  const program = { ...claude, detect: look };
  // No account has been added yet, so the program's own answer comes through unchanged.
  expect(await detect(program)).toEqual(out);

  signedIn.add(folder(accounts.add("claude", "Work")));
  asked = 0;
  time += 5_000;
  expect(await detect(program)).toEqual({ state: "ready", version: "2.1.0" });
  time += 4_999;
  await detect(program);
  // Three detections looked at the program once. The account was asked once too, since its answer
  // was 4,999 ms old and holds for 5,000.
  expect([looks, asked]).toEqual([1, 1]);
  // Forgets the kept detection, so the next one looks at the program again.
  keep.refresh();
  await detect(program);
  expect(looks).toBe(2);
});

test("answers of programs are kept per login, failures are not", async () => {
  let runs = 0;
  const keep = programKeep(() => time);
  const run = async (_: string, args: string[]) => {
    runs++;
    if (args[0] === "bad") throw new Error("bad");
    // The answer is the number of the run, so its value tells whether it was kept.
    return `${runs}`;
  };
  expect(await keep.ask(run, "")("p", ["a", "b"])).toBe("1");
  expect(await keep.ask(run, "")("p", ["a", "b"])).toBe("1");
  expect(await keep.ask(run, "work")("p", ["a", "b"])).toBe("2");
  // Arguments "a", "b" and a single "ab" are different questions, so this one runs anew.
  expect(await keep.ask(run, "")("p", ["ab"])).toBe("3");
  // Both rounds reach the program, which makes five runs together with the three that succeeded.
  for (let n = 0; n < 2; n++) await expect(keep.ask(run, "")("p", ["bad"])).rejects.toThrow("bad");
  expect(runs).toBe(5);
});

test("only a missing program gets installed, by its own command", () => {
  const missing: Detection = { state: "not-installed", install: "get it" };
  expect(installCommand(missing, {})).toBe("get it");
  expect(installCommand(missing, { QM_INSTALL_COMMAND: "test it" })).toBe("test it");
  // The variable replaces a command that the detection has; it doesn't supply one where there is
  // none.
  expect(installCommand({ state: "not-installed" }, { QM_INSTALL_COMMAND: "test it" })).toBeUndefined();
  expect(installCommand({ ...missing, state: "ready" }, {})).toBeUndefined();
  expect(installLaunch("get it", "linux", undefined)).toEqual({ file: "/bin/sh", args: ["-lc", "get it"] });
  // On Windows there is no launch for this command, so callers must expect undefined.
  expect(installLaunch("get it", "win32", undefined)).toBeUndefined();
});
