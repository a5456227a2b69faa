/*
 * Runs the go-ahead for a push against a real repository and engine, and checks when an agent is
 * told, with which words, and for how long the message still holds. The helper gathers each text
 * together with its stands function; a test commits, approves and then looks at both lists.
 * Commits that an approval should cover are made at least a second before it, since git's commit
 * times are whole seconds. Another call of started stands for the next start of the app.
 */
import { expect, test, vi } from "vitest";
import type { ChatItem } from "../../../shared/chat";
import { flow, tempFolder, testAnswers } from "../fixture";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

vi.setConfig({ testTimeout: 240_000 });

async function pushing(given: Parameters<typeof agentWithGit>[0] = {}) {
  const workflow = flow([{ id: "pr", kind: "pr", name: "Pull request", start: "run" }]);
  const { engine, agent, type, head, attachCommits } = await agentWithGit({ workflow, ...given });
  const said: string[] = [];
  const standing: (() => boolean)[] = [];
  const items: ChatItem[] = [];
  // A new go-ahead remembers no head that it told of, but reads the same conversation items, as
  // after a start of the app.
  const started = () =>
    createGoAhead({
      ...{ workflows: engine, attachCommits, itemsOf: () => items },
      byId: (id) => (id === agent.id ? agent : undefined),
      say(_, text, stands = () => true) {
        said.push(text);
        standing.push(stands);
      },
    });
  const { askForPr, nudge } = started();
  const run = engine.tasks.begin("fox", "Door");
  const approve = async (note?: string) => {
    engine.decisions.approveStep(run, "pr", "approved", { note });
    await askForPr("fox");
  };
  return { agent, run, engine, items, started, approve, askForPr, nudge, said, standing, type, head };
}

test("an agent is told once for each commit that its branch may go, and again when the person asks", async () => {
  const { run, approve, askForPr, nudge, said, type, head } = await pushing();
  await approve();
  await askForPr("fox");
  // Two asks, one text: the second finds the same entry among those already told. The splice
  // empties the list for the checks below.
  expect(said.splice(0)).toEqual([expect.stringContaining("no commit of yours is there for your task yet")]);
  expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
  await askForPr("fox");
  expect(said).toEqual([]);
  // A commit in the very second of the approval would count as made after it.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  await approve("To the test server.");
  await askForPr("fox");
  const commit = `qm/fox (${head().slice(0, 7)})`;
  expect(said).toEqual([
    `The person approved the push of ${commit}. Push a branch whose head is exactly this commit, your own branch or another name for the same commit (git push origin qm/fox:<name>), and open the pull request. Do not add commits first: a branch with other commits is held. They said: To the test server.`,
  ]);
  // A nudge first deletes the head from those told, so the same commit is announced a second time.
  await nudge(run);
  expect(said).toHaveLength(2);
  await expect(nudge("none")).rejects.toThrow("No such run.");
});

test("an agent in a folder without git hears that there is nothing to push", async () => {
  const { agent, approve, said } = await pushing({ inPlace: true });
  // The record is changed after the start, so the next look for a branch head happens where there
  // is no repository.
  agent.cwd = tempFolder();
  await approve("Go");
  expect(said).toEqual([expect.stringMatching(/^The person approved the push of your work, but no commit .* Go$/)]);
});

test("an agent that sleeps meanwhile isn't told what is over by then", async () => {
  const { run, engine, approve, askForPr, standing, type } = await pushing();
  await approve();
  expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
  await askForPr("fox");
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  await approve();
  const said = () => standing.map((stands) => stands());
  // The first text was about having nothing to push; the newest entry is now the commit, so the
  // first is over and the second holds. Ending the run then ends that one too.
  expect(said()).toEqual([false, true]);
  engine.tasks.endRun(run, "");
  expect(said()).toEqual([false, false]);
});

test("an agent that has answered isn't told again after each start of the app, unless the person asks", async () => {
  const { run, approve, items, started, said, standing, type } = await pushing();
  expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  await approve();
  const again = async () => {
    await started().askForPr("fox");
    return standing.at(-1)!();
  };
  expect(await again()).toBe(true);
  items.push({ kind: "user", id: "1", at: 1, text: said[0]! });
  // Only items up to the agent's last answer count as heard. With the user's text alone that part
  // is empty, so the message still stands; the answer at index 1 makes it two items long, the text
  // is found in it, and the message is dropped. A nudge skips this look.
  expect(await again()).toBe(true);
  items.push({ kind: "assistant", id: "2", at: 2, text: "There is no network." });
  expect(await again()).toBe(false);
  await started().nudge(run);
  expect(standing.at(-1)!()).toBe(true);
});

test("an agent in the project's own folder is told of the branch there", async () => {
  // With no branch in the record, the one checked out in the folder is used, here main.
  const { approve, said, type, head } = await pushing({ inPlace: true });
  expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  await approve();
  expect(said).toEqual([expect.stringContaining(`approved the push of main (${head().slice(0, 7)})`)]);
  expect(await type("git push origin main:door")).toBe("");
});

test.each(["the same day", "after a start of the app"])(
  "who refused a push and lets it after all is heard: %s",
  async (when) => {
    const { run, engine, items, started, askForPr, said, standing, type } = await pushing();
    expect(await type("echo 2 >> door.ts && git commit -qam door")).toBe("");
    await new Promise((resolve) => setTimeout(resolve, 1_000));
    const approve = (ask: typeof askForPr) =>
      new Promise<void>((resolve) => {
        testAnswers(engine, { askForPr: ask, wake: () => resolve() }).verdict(run, "pr", "approved");
      });
    await approve(askForPr);
    items.push(
      { kind: "user", id: "1", at: 1, text: said[0]! },
      { kind: "assistant", id: "2", at: 2, text: "No network." },
    );
    // The commit is the same as before, so a plain ask would not get through: the old go-ahead has
    // its head among those told, and a new one would find the text answered in the conversation.
    // Both cases pass only when the verdict asks with again set.
    engine.decisions.declineStep(run, "pr");
    engine.decisions.askAgain(run, "pr");
    await approve(when === "the same day" ? askForPr : started().askForPr);
    expect([said.length, standing.at(-1)!()]).toEqual([2, true]);
  },
);
