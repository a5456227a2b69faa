import { afterEach, beforeEach, expect, test } from "vitest";
import type { OwnServices } from "../../src/main/agents/services";
import type { TaskWait } from "../../src/shared/workflows/waits";
import { type Office, openOffice } from "../support/office";

let office: Office;
let services: OwnServices;
let notices: string[];
let badge: number;
let tasks: Record<string, TaskWait[]>;

beforeEach(async () => {
  notices = [];
  badge = 0;
  tasks = {};
  office = await openOffice({ steer: true }, (deps) => {
    services = deps.services;
    deps.desktop = {
      ...deps.desktop,
      hidden: false,
      // Keeps the first word of the title, which is the agent's name in the notices expected
      // below.
      notify: ({ title, body }) => void notices.push(`${title.split(" ")[0]}: ${body}`),
      setBadge(count) {
        badge = count;
      },
    };
  });
  // Looks the tasks up at each call, so a test can fill them in after the office has opened.
  services.answer({ taskWaits: (id) => tasks[id] ?? [] });
});
afterEach(() => office.close());

const waits = async () => {
  // An id without an agent stays as it is, like "scout" below; a missing one becomes empty and is
  // filtered out of the line.
  const names = (id = "") => office.agents.byId(id)?.name ?? id;
  const all = await office.ask("agents:waits");
  return all.map(({ agentId, subagentId, kind }) =>
    [names(agentId), names(subagentId), kind].filter(Boolean).join(" "),
  );
};

test("what programs, subagents and tasks ask is one list, one number and one notice each", async () => {
  const ann = await office.ask("add-agent", office.project, {}, "ann");
  // Programs are numbered in the order they start. Waiting for each before the next agent is added
  // ties 1 to ann, 2 to bob and 3 to the kid.
  const one = await office.standins.run(1);
  const bob = await office.ask("add-agent", office.project, {}, "bob");
  await office.standins.run(2);
  const kid = { folder: office.project, name: "kid", provider: "claude", options: {}, place: async () => null };
  const { id: kidId } = await office.agents.hiring.takeOn({ ...kid, parent: bob.id, task: "Look" });
  await office.agents.launch(kidId);
  await Promise.all([ann.id, bob.id, kidId].map(office.ready));

  const three = await office.standins.run(3);
  const chosen = one.choose(["Use this server?"], ["Yes", "No"]);
  // The menu has to be there before the permission is asked, or the order of the notices would be
  // left to chance.
  await office.until(() => office.of("terminal-menu").length === 1);
  void three.hook("PermissionRequest", { tool_name: "Bash", tool_input: { command: "make" } });
  await office.until(() => office.of("permission").length === 1);
  tasks[ann.id] = [{ kind: "approve", run: "r" }];
  office.agents.attention.refresh();
  // Three waits make a badge of 2: ann's menu and approval count once, and the kid's request is
  // listed under bob.
  expect(await waits()).toEqual(["ann menu", "ann approve", "bob kid permission"]);
  expect([badge, notices.slice(0, 2)]).toEqual([
    2,
    ["ann: Its program asks you something.", "bob: Wants to use Bash: kid (subagent) wants: make"],
  ]);

  await office.ask("menu:answer", ann.id, 0);
  await chosen;
  await office.ask("decide", office.of("permission")[0]![0].id, "allow");
  await office.until(async () => (await waits()).length === 1);
  expect([badge, await waits()]).toEqual([1, ["ann approve"]]);

  // A subagent inside its program.
  void one.hook("PermissionRequest", { agent_id: "scout", tool_name: "Bash", tool_input: { command: "make" } });
  // The list grows to two, yet the badge stays at 1, as both waits are ann's.
  await office.until(async () => (await waits()).length === 2);
  expect([badge, await waits()]).toEqual([1, ["ann scout permission", "ann approve"]]);
});

test("what a task asks while its agent goes on is told when the turn ends, in place of its end", async () => {
  const { id } = await office.ask("add-agent", office.project, {}, "ann");
  await office.ready(id);
  const program = await office.standins.run(1);
  await office.ask("chat:send", id, "plan it");
  await program.until(({ prompts }) => prompts.length === 1);
  await office.until(() => office.agents.turnOf(id)?.activity === "thinking");
  tasks[id] = [{ kind: "plan", run: "r" }];
  office.agents.attention.refresh();
  // In the middle of a turn the plan is listed and counted at once, but no notice is sent.
  expect([await waits(), badge, notices]).toEqual([["ann plan"], 1, []]);
  program.done();
  await office.until(() => notices.length > 0);
  // Another refresh must not repeat the notice. The exact list also shows that the turn's end got
  // none of its own.
  office.agents.attention.refresh();
  expect(notices).toEqual(["ann: Its plan waits for your approval."]);
});
