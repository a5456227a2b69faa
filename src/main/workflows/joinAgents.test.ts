import { expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import { switchWorkflows, type WorkflowPrefs } from "../../shared/workflows/prefs";
import type { Services } from "../agents/services";
import { joinAgents } from "./joinAgents";

const agent = { id: "ann", repoPath: "/shop" } as AgentRecord;

test("agents that began with the tools for tasks are reminded of them, and the others have to start again", async () => {
  // Replaced by turn and read through a function, so a switch reaches joinAgents without building
  // it again.
  let prefs: WorkflowPrefs = { enabled: false, dial: "balanced", since: 0, defaults: {} };
  const launches: Parameters<Services["addToLaunch"]>[0][] = [];
  const prompts: Parameters<Services["addToPrompt"]>[0][] = [];
  const { isStale } = joinAgents({
    workflows: {
      core: { openRun: () => undefined },
      tasks: { currentStep: () => undefined },
      decisions: { turnOver: () => {} },
    } as never,
    services: {
      addToLaunch: (add: (typeof launches)[number]) => launches.push(add),
      addToPrompt: (add: (typeof prompts)[number]) => prompts.push(add),
      on: () => {},
    } as never,
    byId: () => agent,
    skills: () => ({}),
    prefs: () => prefs,
    list: () => [],
  });
  // Office must be true here: otherwise the agent is never listed as equipped and can't become
  // stale.
  const launch = () => Promise.all(launches.map((add) => add(agent, { office: true })));
  const told = async () => (await Promise.all(prompts.map((add) => add("ann", "hello", {} as never)))).join("");
  const turn = (on: boolean) => {
    prefs = switchWorkflows(prefs, on, 1);
  };

  await launch();
  expect(isStale("ann")).toBe(false);
  turn(true);
  // The launch noted false while workflows were off, so switching on gives no reminder and asks
  // for a restart.
  expect([await told(), isStale("ann")]).toEqual(["", true]);
  await launch();
  expect([await told(), isStale("ann")]).toEqual([expect.stringContaining("task_begin"), false]);
  turn(false);
  expect([await told(), isStale("ann")]).toEqual(["", false]);
});
