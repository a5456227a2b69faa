// The road through the Workflows window with the real agent program: a workflow is described, its builder's question
// answered, a step changed on the chart, saved, and opened again.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { TestRepo } from "../../src/main/git/fixture";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { read } from "../support/window";
import { closeShop, openShop } from "./shop";

let home: string;
let model: Model;
let app: RunningApp;
let project: TestRepo;

beforeAll(async () => {
  ({ home, repo: project, model, app } = await openShop({ trusted: false }));
  await app.ask((qm) => qm.setPrefs({ workflows: { enabled: true } } as never));
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project.dir);
  await app.page.reload();
  await app.page.setViewportSize({ width: 1440, height: 900 });
});
afterAll(() => closeShop({ app, model, home }));

const SOON = { timeout: 60_000 };
const TIDY = {
  version: 1,
  id: "tidy",
  name: "Tidy",
  steps: [
    { id: "tidy", kind: "work", name: "Tidy up" },
    { id: "land", kind: "merge" },
  ],
};
const options = ["Yes", "No"].map((label) => ({ label, description: label }));
const questions = [{ question: "Does it land?", header: "Landing", multiSelect: false, options }];
const WORDS = [
  `call AskUserQuestion ${JSON.stringify({ questions })}`,
  `call mcp__quillmoor__workflow_propose ${JSON.stringify({ file: JSON.stringify(TIDY) })}`,
  "say Done.",
].join("\nthen\n");

test("a workflow is made in the window", async () => {
  const { page } = app;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await button("Workflows").click(SOON);
  await page.getByRole("tab", { name: "Workflows" }).click();
  await button("New workflow").click();
  await page.getByRole("menuitem", { name: /^Describe/ }).click();
  await page.keyboard.insertText(WORDS);
  await page.keyboard.press("Enter");

  // The builder is the first agent here: all that it stops at is answered in its chat.
  const chat = page.locator(".builder-chat");
  /** A prompt takes no answer before it can have been read. */
  const answer = async (role: "button" | "radio", name: string | RegExp) => {
    await chat.getByRole(role, { name }).waitFor(SOON);
    await read(page);
    await chat.getByRole(role, { name }).click();
  };
  await answer("button", "Trust folder");
  await answer("radio", /Yes/);
  expect(await chat.getByText("Answer in terminal").count()).toBe(0);
  await answer("button", "Send answers");

  await page.locator(".react-flow__node").first().click(SOON);
  const settings = page.getByRole("dialog", { name: "Settings of step 1" });
  await settings.getByRole("textbox").first().fill("Sweep");
  // Before the change is checked: a press then counts, too.
  await button("Save to shop").dispatchEvent("click");

  await button("Edit with the builder").click(SOON);
  await page.getByText("Editing Tidy").waitFor(SOON);
  // It begins a conversation of its own, and is awake for it.
  await chat.getByRole("textbox", { name: "Message builder" }).waitFor(SOON);
  const saved = JSON.parse(readFileSync(join(project.dir, ".quillmoor/workflows/tidy.json"), "utf8"));
  expect(saved.steps[0].name).toBe("Sweep");
});
