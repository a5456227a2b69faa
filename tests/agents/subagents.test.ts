/*
 * Spawns subagents under one parent agent and checks what they report, what removing the parent
 * does to them, and which mode they follow. The service under test comes from startSubagents,
 * which is given a hand-made set of members and passes the service back through office.offer into
 * the shared variable. Every test starts with a fresh office and one ready parent. The office has
 * to be opened first, because its callback is what fills the records and services that
 * startSubagents needs.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Records } from "../../src/main/agents/crew/records";
import type { OwnServices } from "../../src/main/agents/services";
import type { SubagentService } from "../../src/main/office/options";
import { startSubagents } from "../../src/main/subagents/start";
import type { AgentRecord } from "../../src/shared/agents";
import { DEFAULT_PREFS } from "../../src/shared/preferences";
import { BUILT_IN_ROLES } from "../../src/shared/roles";
import { type Office, openOffice } from "../support/office";

let office: Office;
let records: Records;
let services: OwnServices;
let subagents: SubagentService;
let parent: AgentRecord;
/**
 * Collected through quit.onEnd while a test runs, and called in that order by afterEach.
 */
let ends: (() => unknown)[];

beforeEach(async () => {
  ends = [];
  office = await openOffice({}, (deps) => {
    ({ records, services } = deps);
    const { assign } = deps.accounts;
    // The original assignment still runs; the account is then written on the record as well, where
    // the first test reads it back.
    deps.accounts.assign = (agent, account) => {
      assign(agent, account);
      agent.account = account;
    };
  });
  startSubagents({
    records,
    services,
    agents: office.agents,
    detect: async () => ({ state: "ready" }),
    office: { offer: (members: { subagents: SubagentService }) => ({ subagents } = members) },
    prefs: { get: () => DEFAULT_PREFS },
    push: () => {},
    quit: { onEnd: (end: () => unknown) => ends.push(end) },
    dispatch: { handle: () => {} },
  } as never);
  parent = await office.ask("add-agent", office.project, {}, "otto");
  await office.ready(parent.id);
});
afterEach(async () => {
  // One after another and before the close, so that each still finds the office open.
  for (const end of ends) await end();
  await office.close();
});

test("only what it says about its task is its answer, whatever mail came before or waits for its turn's end", async () => {
  const { mailbox } = office.agents;
  // Others may write to it as soon as it is there.
  services.addToLaunch((agent) => {
    // Only an agent with a parent gets mail here, so otto's own launch sends none. "Noted." must
    // not turn up in the report.
    if (agent.parent) mailbox.broadcast(parent.id, "say Noted.", { expectsReply: false });
    return undefined;
  });
  // The wait keeps the turn open, so the mail can arrive before the answer is spoken.
  const task = "wait 2000\nsay All green.";
  // Its agent was moved there.
  records.byId(parent.id)!.account = "work";
  const { id } = await subagents.spawn(parent.id, { provider: "claude", task, background: true });
  // The subagent takes the account that its parent has at the time of the spawn.
  expect(records.byId(id)!.account).toBe("work");
  expect(await subagents.wait(parent.id, [id])).toMatchObject({ status: "done", report: "All green." });
});

test("an agent that is removed leaves no subagent behind, not even one that is just being made", async () => {
  const request = { provider: "claude", task: "wait 60000", background: true } as const;
  const { id } = await subagents.spawn(parent.id, request);
  // Not awaited, so this spawn is still under way when the removal begins.
  const late = subagents.spawn(parent.id, request);
  // The rejection is expected in the same step as the removal; awaited later, it could count as
  // unhandled.
  await Promise.all([office.agents.remove(parent.id), expect(late).rejects.toThrow("Unknown agent.")]);
  expect([records.all(), office.agents.running()]).toEqual([[], []]);
  await expect(subagents.wait(parent.id, [id])).rejects.toThrow(`${id} is not your subagent.`);
});

test("one that works goes on as freely as its parent may from now on", async () => {
  const git = (...args: string[]) => execFileSync("git", ["-C", office.project, ...args]);
  git("init", "-q", "-b", "main");
  // The name and address are given here so that the commit doesn't depend on the machine's git
  // settings.
  git("-c", "user.name=Ann", "-c", "user.email=ann@example.com", "commit", "-q", "--allow-empty", "-m", "First");
  const turn = (mode: string) => office.ask("chat:set-mode", parent.id, mode);
  await turn("auto");
  const { id } = await subagents.spawn(parent.id, { provider: "claude", task: "wait 60000", background: true });
  await office.ready(id);
  const takes = async (role: string | null) => {
    await office.ask("agent-set-role", parent.id, BUILT_IN_ROLES.find(({ id }) => id === role) ?? null);
    await office.ready(parent.id);
  };
  // The rows build on each other: the role's row starts from "auto", and dropping the role has to
  // lead back to it.
  for (const [change, its, shown] of [
    [() => turn("default"), "default", "manual mode on"],
    [() => turn("acceptEdits"), "acceptEdits", "accept edits on"],
    [() => turn("auto"), "auto", "auto mode on"],
    // It brings a mode of its own, which goes with it.
    [() => takes("reviewer"), "default", "manual mode on"],
    [() => takes(null), "auto", "auto mode on"],
  ] as const) {
    await change();
    expect(office.agents.modeOf(id)).toBe(its);
    await office.until(async () => (await office.screen(id)).includes(shown));
  }
  // Its folder is still being made.
  const hook = join(office.project, ".git", "hooks", "post-checkout");
  mkdirSync(dirname(hook), { recursive: true });
  // Git runs this hook after a checkout. It reports by "begun" and then blocks until "go" exists,
  // which holds the spawn halfway.
  writeFileSync(
    hook,
    `#!/bin/sh\ntouch "${office.home}/begun"\nwhile [ ! -e "${office.home}/go" ]; do sleep 0.05; done\n`,
    { mode: 0o755 },
  );
  const late = subagents.spawn(parent.id, { provider: "claude", task: "wait 60000", background: true });
  await office.until(() => existsSync(join(office.home, "begun")));
  // The spawn began under "auto"; the change comes before its folder is done, and must still reach
  // it.
  await turn("default");
  writeFileSync(join(office.home, "go"), "");
  expect(office.agents.modeOf((await late).id)).toBe("default");
});
