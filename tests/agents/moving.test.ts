/*
 * Moves agents between two logins of the same program, one at a time or all at once, and checks
 * what happens to their conversations. `open` builds an office whose accounts include a second
 * login, and the tests hire agents there while they are still on the first. The shared `signedOut`
 * is read whenever the login's status is asked for, so a test can change it midway. A move shows
 * in three places: the report that comes back, the listed account, and the options and environment
 * of the program that is started next.
 */
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { createPreferences } from "../../src/main/app/preferences";
import { createAccounts } from "../../src/main/programs/accounts";
import { claudeProgram } from "../../src/main/providers/claude";
import type { SwitchReport } from "../../src/shared/accounts";
import { type Office, openOffice } from "../support/office";

let office: Office;
let signedOut: boolean;
afterEach(async () => {
  // Comes before closing, so that the changed HOME is gone for the next test even if closing
  // fails.
  vi.unstubAllEnvs();
  await office?.close();
});

/** An office with one more login, "work". */
async function open(options = {}) {
  // A test that failed halfway may have left this true.
  signedOut = false;
  office = await openOffice(options, (deps) => {
    // The program's own login lies in the test's folder, too.
    vi.stubEnv("HOME", deps.home);
    const status = async () => ({ loggedIn: !signedOut, email: "" });
    const provider = { ...claudeProgram, accounts: { ...claudeProgram.accounts!, status } };
    const prefs = createPreferences(join(deps.home, "preferences.json"));
    const environment = async () => ({});
    const given = { home: deps.home, userHome: deps.home, providers: [provider], prefs, binFor: () => "", environment };
    let now = 0;
    // Every look at the clock moves it on by a minute: 60,000, then 120,000. Time passes between
    // two checks without the test having to wait.
    deps.accounts = createAccounts({ ...given, now: () => (now += 60_000) });
    (deps.accounts as ReturnType<typeof createAccounts>).add("claude", "Work");
  });
}
const hire = async (name: string) => {
  const { id } = await office.ask("add-agent", office.project, {}, name);
  await office.ready(id);
  return id;
};
const listed = async () => (await office.ask("accounts:agents")).map(({ name, account }) => [name, account]);
/**
 * The error goes before the state, so a refused move shows its reason.
 */
const told = (reports: SwitchReport[]) => reports.map(({ name, state, error }) => [name, error ?? state]);

test("nobody is moved to a login that is signed out, or in the middle of a turn", async () => {
  await open({ steer: true });
  const ann = await hire("ann");
  signedOut = true;
  await expect(office.ask("agent-set-account", ann, "work")).rejects.toThrow("Work is signed out.");
  // Moving a single agent rejects, while moving all resolves and puts the reason into the report,
  // so that one refusal doesn't hide what became of the others.
  expect(told(await office.ask("accounts:switch-all", "work", true))).toEqual([
    ["ann", expect.stringContaining("Work is signed out.")],
  ]);
  signedOut = false;
  await expect(office.ask("agent-set-account", ann, "gone")).rejects.toThrow("That account was removed.");
  await office.ask("chat:send", ann, "work on it");
  await office.until(async () => (await office.ask("accounts:agents"))[0]?.activity === "thinking");
  await expect(office.ask("agent-set-account", ann, "work")).rejects.toThrow("Wait until it finishes its turn.");
  // An agent in the middle of its turn is left out here and isn't reported as failed.
  expect(told(await office.ask("accounts:switch-all", "work", false))).toEqual([]);
  // The empty account is the login it began with, and the single program shows that no attempt
  // restarted anything.
  expect([await listed(), office.standins.all.length]).toEqual([[["ann", ""]], 1]);
});

test("one whose program asks something before any work isn't told to go on", async () => {
  await open();
  const ann = await hire("ann");
  void office.standins.all[0]!.choose(["Another default?"], ["Yes", "No"]);
  await office.until(() => office.of("terminal-menu").at(-1)?.[1]);
  expect(told(await office.ask("accounts:switch-all", "work", true, [ann]))).toEqual([["ann", "moved"]]);
  await office.ask("chat:send", ann, "say hello");
  await office.until(() => office.standins.all[1]!.prompts.length > 0);
  expect(office.standins.all[1]!.prompts.join()).not.toContain("continue");
});

test("one that sleeps isn't woken, one that was trusted isn't asked again, and one that can't start says why", async () => {
  await open();
  const [ann, bob, cy] = [await hire("ann"), await hire("bob"), await hire("cy")];
  await office.ask("chat:send", ann, "say hello");
  await office.until(() => office.standins.all[0]!.prompts.length > 0);
  // Ann must have finished her turn, as an agent at work can't be moved.
  await office.until(async () => (await office.ask("accounts:agents"))[0]?.activity === "idle");
  await office.ask("agent:sleep", bob);
  await office.until(() => !office.agents.running().includes(bob));

  // Programs started from here on would ask for trust. None may reach the person, since the folder
  // was trusted under the old login.
  office.standins.options.trust = true;
  await office.ask("accounts:switch-all", "work", true, [ann, bob]).then((reports) => {
    expect(told(reports)).toEqual([
      ["ann", "moved"],
      ["bob", "moved"],
    ]);
  });
  expect([office.of("trust-prompt"), office.agents.running().includes(bob)]).toEqual([[], false]);
  const moved = office.standins.all.at(-1)!;
  // The conversation goes along: the new program resumes the same session under the other login's
  // folder.
  expect(moved.option("--resume")).toBe(office.agents.byId(ann)!.sessionId);
  expect(moved.env.CLAUDE_CONFIG_DIR).toBe(join(office.home, "accounts", "work"));

  office.standins.options.trust = false;
  // Holds the next program back before it is ready, so that it can be made to end during its
  // start.
  office.standins.options.hold = true;
  const report = office.ask("accounts:switch-all", "work", true, [cy]);
  // The report can't be awaited first, since it settles when this program has started or ended.
  const next = await office.standins.run();
  // It had no conversation yet that knows how freely it may work.
  expect([moved, next].map((run) => run.option("--permission-mode"))).toEqual([undefined, "default"]);
  next.exit(1, "Error: the key is not valid");
  expect(told(await report)).toEqual([["cy", "Its program ended. Error: the key is not valid"]]);
});

test("a conversation that can't be taken along keeps its agent where it is", async () => {
  await open();
  const ann = await hire("ann");
  await office.ask("chat:send", ann, "say hello");
  await office.until(async () => existsSync(join(office.home, ".claude", "projects")));
  await office.until(async () => (await office.ask("accounts:agents"))[0]?.activity === "idle");
  // Nothing can be made in its place.
  writeFileSync(join(office.home, "accounts", "work", "projects"), "");
  await expect(office.ask("agent-set-account", ann, "work")).rejects.toThrow();
  // The old program was already ended for the move, so the agent gets a second one, which must run
  // under its first login and resume the same session.
  const again = await office.standins.run(2);
  expect([await listed(), again.env.CLAUDE_CONFIG_DIR]).toEqual([[["ann", ""]], undefined]);
  expect(again.option("--resume")).toBe(office.agents.byId(ann)!.sessionId);
});
