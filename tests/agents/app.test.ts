import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, removeHome, startApp } from "../support/app";
import { type Standins, startStandins } from "../support/standins";

let home: string;
let standins: Standins;
afterEach(async () => {
  await standins?.close();
  await removeHome(home);
});

test("an agent that could not start says why; one that ran is back after a quick restart, in the same conversation", async () => {
  home = freshHome();
  const project = join(home, "My App");
  mkdirSync(project);
  standins = await startStandins({ hold: true });
  const env = {
    ...standins.env,
    QM_CLAUDE_PROJECTS: join(home, "person/.claude/projects"),
  };

  const first = await startApp(home, env);
  await first.ask((qm, folder) => qm.addAgent(folder), project);
  (await standins.run(1)).exit(1, "There is no room left on this disk.");
  await first.page.getByText("isn't running: There is no room left on this disk.").waitFor();

  // Switched off before the wake: run 2 is to begin by itself, while run 1 was held so that it
  // could end before it began.
  standins.options.hold = false;
  await first.ask(async (qm) => qm.wakeAgent((await qm.listAgents())[0]!.id));
  const program = await standins.run(2);
  await first.ask(async (qm) => qm.chatSend((await qm.listAgents())[0]!.id, "say remembered"));
  await program.until(({ prompts }) => prompts.length === 1);
  await expect
    .poll(
      () => first.ask(async (qm) => (await qm.chatGet((await qm.listAgents())[0]!.id)).items.map(({ kind }) => kind)),
      { timeout: 60_000 },
    )
    .toEqual(["user", "assistant"]);
  const notes = await first.ask(async (qm) => qm.saveNotes((await qm.listAgents())[0]!.id));
  expect(readFileSync(notes, "utf8")).toMatch(/## Asked\n\n1\. say remembered\n[\s\S]*## How it ended/);
  expect(await first.quit()).toBe(0);
  expect(program.ended).toBe(true);

  const second = await startApp(home, env);
  const again = await standins.run(3);
  // The id under which run 2 began its conversation is the one run 3 has to resume; a new id would
  // mean an empty conversation.
  expect(again.option("--resume")).toBe(program.option("--session-id"));
  await expect
    .poll(() => second.ask(async (qm) => (await qm.listAgents())[0]), { timeout: 60_000 })
    .toMatchObject({ online: true });
  await second.quit();
});
