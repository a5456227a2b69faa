/*
 * Starts the app's pieces three times over one temporary folder to show what survives. Agents'
 * records lie in agents.json and task runs in runs.jsonl, and every start builds fresh objects
 * from them, so nothing can pass from one start to the next through memory.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import { createRecords } from "../agents/crew/records";
import { flow, tempFolder, testEngine } from "./fixture";
import { createHeldMerges } from "./heldMerges";
import { inRecords } from "./inRecords";

// The first start holds a1 with b1 along, and the second must still find it held. The second then
// clears the entry and allows the landing, so the third must read back both an empty list and a
// hold of null.
test("what git held, and the person's word on it, outlive the app", () => {
  const folder = tempFolder();
  const agent = { id: "fox", name: "fox", sessionId: "s", started: true, repoPath: "/p", cwd: "/p" };
  createRecords(join(folder, "agents.json")).add({ ...agent, branch: null, base: null } satisfies AgentRecord);
  const workflow = flow([{ id: "pr", kind: "pr", name: "Pull request", start: "run" }]);
  const started = () => {
    const records = createRecords(join(folder, "agents.json"));
    const letLand = inRecords(records, "letLand");
    const { engine } = testEngine({ workflow, letLand, file: join(folder, "runs.jsonl"), now: Date.now });
    return { engine, held: createHeldMerges(inRecords(records, "held")) };
  };
  const first = started();
  first.engine.tasks.begin("fox", "Door");
  first.held.hold("fox", "a1", ["It waits."], "pr", ["b1"]);
  const second = started();
  expect(second.held.list()).toEqual(first.held.list());
  expect(second.engine.landing.landingHold("fox", "a1")).toEqual(['"Pull request" has not been approved.']);
  second.held.clear("fox");
  second.engine.landing.allowLanding("fox", "a1", "pr");
  const third = started();
  expect([third.held.list(), third.engine.landing.landingHold("fox", "a1")]).toEqual([[], null]);
});
