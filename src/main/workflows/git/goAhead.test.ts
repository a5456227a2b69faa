import { expect, test, vi } from "vitest";
import { flow } from "../fixture";
import { syncRunCommits } from "./commitLog";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

vi.setConfig({ testTimeout: 60_000 });

test("an agent is told once for each commit that its branch may go, and again when the person asks", async () => {
  const workflow = flow([{ id: "pr", kind: "pr", name: "Pull request", start: "run" }]);
  const { engine, agent, type, head } = await agentWithGit({ workflow });
  const said: string[] = [];
  const { askForPr, nudge } = createGoAhead({
    workflows: engine,
    byId: (id) => (id === agent.id ? agent : undefined),
    attachCommits: (record) => syncRunCommits(engine, record),
    say: (_, text) => void said.push(text),
  });
  const run = engine.begin("fox", "Door");
  const approve = async () => {
    engine.approveStep(run, "pr", "approved");
    await askForPr("fox");
  };

  // Nothing is there to push yet.
  await approve();
  expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
  await askForPr("fox");
  expect(said).toEqual([]);
  // A commit in the very second of the approval would count as made after it.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  await approve();
  await askForPr("fox");
  const commit = `qm/fox (${head().slice(0, 7)})`;
  expect(said).toEqual([
    `The person approved the push of ${commit}. Push a branch whose head is exactly this commit, your own branch or another name for the same commit (git push origin qm/fox:<name>), and open the pull request. Do not add commits first: a branch with other commits is held.`,
  ]);
  await nudge(run);
  expect(said).toHaveLength(2);
  await expect(nudge("none")).rejects.toThrow("No such run.");
});
