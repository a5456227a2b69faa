/*
 * Checks who holds the library's text of a project and whose plugin stayed silent, with plain
 * functions in place of the app's services. Each agent stands for one reason to be listed or left
 * out, and both requests are asked about the same agents.
 */
import { expect, test } from "vitest";
import type { Answer } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { MailConnection } from "../providers/provider";
import { holderRequests } from "./holders";
import type { Uses } from "./useLog";

const START = 10_000;

test("an agent holds an old text once the playbook changed, and is silent when its plugin never called", async () => {
  const agents = ["ann", "bob", "cat", "dan", "sub", "builder"].map((id) => {
    // These two are hidden agents and must show up in neither answer.
    const hidden = { ...(id === "sub" && { parent: "ann" }), ...(id === "builder" && { builder: true }) };
    return { id, name: id, repoPath: "/shop", ...hidden } as AgentRecord;
  });
  // The later entry for cat wins but keeps its place: it started at 30,000, after the playbook
  // changed at 20,000. The id "gone" has no agent.
  const starts = new Map([...agents.map(({ id }) => [id, START] as const), ["gone", START], ["cat", 3 * START]]);
  const requests = holderRequests({
    playbooks: { changedAt: () => 2 * START },
    log: {
      read: async () => ({ startsIn: (key: string) => (key === "shop" ? starts : new Map()) }) as unknown as Uses,
    },
    byId: (id) => agents.find((agent) => agent.id === id),
    runs: (id) => id !== "bob",
    // Ann was busy exactly 5,000 ms after her start, which is not yet past the limit.
    busyAt: (id) => (id === "ann" ? START + 5_000 : 5 * START),
    calledAt: (id) => (id === "dan" ? START + 1 : undefined),
    keyOf: (project) => project.slice(1),
    providerOf: ({ id }) => ({ id: "claude", ...(id !== "cat" && { mail: {} as MailConnection }) }),
  });
  const asker = { id: "window" };
  const holders = (await requests["library:holders"]!(asker, "/shop")) as Answer<"library:holders">;
  expect(holders.map(({ name, stale }) => `${name} ${stale}`)).toEqual([
    "ann true",
    "bob false",
    "cat false",
    "dan true",
  ]);
  // Bob worked until 50,000 and never called. Dan called at 10,001, after his start, and cat's
  // provider has no mail.
  expect(await requests["library:silent"]!(asker, "/shop")).toEqual([{ id: "bob", name: "bob" }]);
  expect([await requests["library:holders"]!(asker), await requests["library:silent"]!(asker, "/yard")]).toEqual([
    [],
    [],
  ]);
});
