/*
 * Follows one removed login from the refusal to the move. Real preferences, accounts and the
 * request handler work in a temporary folder, while the provider only notes which conversation
 * would be shared. Three agents sit on the old login; once the ordinary one is gone the removal
 * succeeds, and leaveRemovedLogins then has to bring both builders to the default login.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import { createPreferences } from "../../app/preferences";
import { createAccounts } from "../../programs/accounts";
import { accountsRequests } from "../../programs/accountsRequests";
import { claudeProgram } from "../../providers/claude";
import type { AgentProvider } from "../../providers/provider";
import { tempFolder } from "../fixture";
import { leaveRemovedLogins } from "./logins";

test("a builder keeps no login from being removed, and goes on with the one that new agents get", async () => {
  const home = tempFolder();
  mkdirSync(join(home, "own"));
  const prefs = createPreferences(join(home, "preferences.json"));
  const moved: unknown[] = [];
  const provider: AgentProvider = {
    ...claudeProgram,
    accounts: {
      ...claudeProgram.accounts,
      ownHome: () => join(home, "own"),
      // Notes the two folders instead of touching conversation files, so the test can compare them
      // at the end.
      shareConversation: ({ name }, from, to) => void moved.push([name, from, to]),
    },
  };
  const accounts = createAccounts({
    ...{ home, userHome: home, providers: [provider], prefs },
    binFor: () => "",
    environment: async () => ({}),
  });
  const [old, next] = [accounts.add("claude", "Old"), accounts.add("claude", "Next")];
  // Makes the second login the default, which loginOf reads below as the target of the move.
  prefs.change({ defaults: { ...prefs.get().defaults, accounts: { claude: next } } });
  const hired = (name: string, more: object) => {
    const agent = { id: name, name, provider: "claude", started: true, ...more } as AgentRecord;
    accounts.assign(agent, old);
    return agent;
  };
  const all = [hired("busy", { builder: true }), hired("idle", { builder: true }), hired("fox", {})];
  // The agents are read through a function at each call, so the pop below is enough to let the
  // second attempt through.
  const remove = () => accountsRequests({ accounts, agents: () => all })["accounts:remove"]!({ id: "w" }, old);
  expect(remove).toThrow("fox still runs on it.");
  all.pop();
  remove();
  const relaunched: string[] = [];
  await leaveRemovedLogins({
    records: { all: () => all, persist: () => {} },
    accounts,
    loginOf: (id) => prefs.get().defaults.accounts[id],
    agents: {
      // A text means the agent can't be stopped now, an empty one that it can. So "busy" is moved
      // but not relaunched.
      sleepBlocker: async (id) => (id === "busy" ? "It works." : ""),
      relaunch: (id) => void relaunched.push(id),
    },
  });
  const [from, to] = [join(home, "accounts", old), join(home, "accounts", next)];
  expect(moved).toEqual(all.map(({ name }) => [name, from, to]));
  expect([all.map(({ account }) => account), relaunched]).toEqual([[next, next], ["idle"]]);
});
