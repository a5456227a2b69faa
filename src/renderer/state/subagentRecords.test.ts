/*
 * Answers each request by hand, to show that subagentsNow doesn't settle for a request already
 * under way.
 */
import { expect, test } from "vitest";
import type { SubagentInfo } from "../../shared/chat";
import { connect } from "../ui/qm";
import { subagentsNow, subagentsOf } from "./subagentRecords";

test("one that has just begun is found, whatever was asked a moment before", async () => {
  const info = { agentId: "s1", calls: [], result: "" } as Partial<SubagentInfo> as SubagentInfo;
  const answers: ((infos: SubagentInfo[]) => void)[] = [];
  connect({
    ask: () => new Promise((answer) => answers.push(answer)),
    tell: () => {},
    hear: () => () => {},
    pathOf: async () => "",
  });
  const before = subagentsOf("ann");
  const now = subagentsNow("ann");
  answers[0]!([]);
  expect(await before).toEqual([]);
  // The second request goes out only after the first has settled.
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!([info]);
  expect(await now).toEqual([info]);
  // Served from the fresh record; a third request would stay unanswered.
  expect(await subagentsOf("ann")).toEqual([info]);
});
