/*
 * Drives the handlers of `officeRequests` against a program whose list of servers is a plain
 * array, so that connecting, forgetting and repairing change state that later requests see. `open`
 * sets up two providers: `agy`, which needs a connection in that list, and `claude`, whose own
 * mail capability means that it needs none. The tests call each handler by its channel through
 * `ask` and compare the answers, and the commands that ran.
 */
import { expect, test } from "vitest";
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { Capabilities } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { MailConnection } from "../providers/provider";
import { officeRequests } from "./requests";

/** A program that keeps one list of servers, as a person's own would stand there; every change to it is noted. */
function listed(entries: string[]) {
  const ran: string[] = [];
  // Each entry not called `office` counts as left behind. It is worked out anew on each call, so a
  // removal shows at once.
  const stale = () => entries.filter((name) => name !== "office").map((name) => ({ name, program: "/old/app" }));
  const mail: MailConnection = {
    status: () => (entries.includes("office") ? "connected" : "missing"),
    problem() {
      // Left-behind names are looked at first: a list with an old entry and no `office` is
      // `left-behind`, and turns `missing` only when the old entry is gone.
      const names = stale().map(({ name }) => name);
      if (names.length) return { kind: "left-behind", program: "/old/app", names };
      return entries.includes("office") ? null : { kind: "missing", names: [] };
    },
    plan: () => ({ files: ["servers.json"], commands: ["other mcp add office"], note: "" }),
    stale,
    async removeStale(bin, name) {
      if (!stale().some((entry) => entry.name === name)) throw new Refusal(`${name} is not one left behind.`);
      ran.push(`${bin} remove ${name}`);
      entries.splice(entries.indexOf(name), 1);
    },
    async connect(bin) {
      ran.push(`${bin} connect`);
      if (!entries.includes("office")) entries.push("office");
    },
    async disconnect(bin) {
      ran.push(`${bin} disconnect`);
      entries.splice(entries.indexOf("office"), 1);
    },
  };
  return { ran, mail };
}

function open(entries: string[]) {
  const { ran, mail } = listed(entries);
  const other = { id: "agy" as const, bin: "other", capabilities: { mail: false } as Capabilities, mail };
  const native = { id: "claude" as const, bin: "native", capabilities: { mail: true } as Capabilities };
  const handlers = officeRequests({
    providers: [other, native],
    byId: (id) => (id === "nobody" ? undefined : ({ id } as AgentRecord)),
    // Only the agent with the id `claude` runs on the native provider; `bob` therefore runs on
    // `agy`.
    providerOf: ({ id }) => (id === "claude" ? native : other),
    binFor: ({ bin }) => `/bin/${bin}`,
  });
  // Some handlers answer at once and others with a promise; `ask` makes a promise of both.
  const ask = async (channel: keyof Handlers, ...args: unknown[]) =>
    (handlers[channel] as (...all: unknown[]) => unknown)({ id: "window" }, ...args);
  return { ran, ask };
}

test("a connection that a removed build left behind is shown with what mends it, and mended", async () => {
  const { ran, ask } = open(["office of old"]);
  // The name has spaces, so the command to be typed quotes it, while `removeStale` gets it bare,
  // as `ran` shows below.
  expect(await ask("agent:office-check", "bob")).toEqual({
    problem: "left-behind",
    program: "/old/app",
    commands: ["other mcp remove 'office of old'", "other mcp add office"],
  });
  expect(await ask("agent:office-repair", "bob")).toEqual({ problem: null, commands: [] });
  expect(ran).toEqual(["/bin/other remove office of old", "/bin/other connect"]);
  // The second repair finds no problem, so it neither removes nor connects, and the count stays at
  // two.
  await ask("agent:office-repair", "bob");
  expect(ran).toHaveLength(2);
});

test("the person connects and disconnects a program", async () => {
  const { ask } = open(["gone"]);
  expect(await ask("provider:mail-plan", "agy")).toMatchObject({ commands: ["other mcp add office"] });
  await expect(ask("provider:mail-forget", "agy", "theirs")).rejects.toThrow("theirs is not one left behind.");
  expect(await ask("provider:mail-stale", "agy")).toEqual([{ name: "gone", program: "/old/app" }]);
  expect(await ask("provider:mail-forget", "agy", "gone")).toEqual([]);
  // Forgetting `gone` left the list empty, so what remains is a missing connection.
  expect(await ask("agent:office-check", "bob")).toMatchObject({ problem: "missing" });
  expect(await ask("provider:mail-set", "agy", true)).toBe("connected");
  expect(await ask("provider:mail-set", "agy", false)).toBe("missing");
});

test("a program that reaches the office by itself has nothing to connect or mend", async () => {
  const { ask } = open([]);
  // Two ways to the same answer: claude's provider has no connection to make, and `nobody` has no
  // agent record.
  for (const id of ["claude", "nobody"]) {
    expect(await ask("agent:office-check", id)).toEqual({ problem: null, commands: [] });
    await expect(ask("agent:office-repair", id)).rejects.toThrow("There is nothing to repair for this agent.");
  }
  expect([await ask("provider:mail-plan", "claude"), await ask("provider:mail-stale", "claude")]).toEqual([null, []]);
  await expect(ask("provider:mail-forget", "claude", "a")).rejects.toThrow("That provider has nothing to clean up.");
  await expect(ask("provider:mail-set", "claude", true)).rejects.toThrow("That provider has nothing to connect.");
});
