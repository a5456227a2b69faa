// Moving a branch onto its base, in a real browser, over made-up answers.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";
import { read } from "./support/window";

const stage = onStage();
let page: Page;

/**
 * Gives one entry per move asked for, in order of asking: the ids from the request's second
 * argument, cut to two characters so that expectations stay short.
 */
const moves = () =>
  page.evaluate(() =>
    (window as unknown as { stage: Stage }).stage.asked
      .filter(({ channel }) => channel === "finish:move")
      .map(({ args }) => (args[1] as string[]).map((sha) => sha.slice(0, 2))),
  );
/** Its answers wait until they are read. */
const press = async (name: string) => {
  await read(page);
  await page.getByRole("button", { name }).click();
};

test("what is unticked stays behind, and what the list doesn't show comes along", async () => {
  page = await stage.open("landing/long");
  await page.getByText("and 5 more (all are moved when ticked)").waitFor();
  await read(page);
  // Unticking two leaves 43 of 45, and `press` finds its button only if the label says 43. The
  // last id, "cd", has to arrive too, though the list shows 5 fewer than there are.
  for (const name of [/^a1c/, /^a2c/]) await page.getByRole("checkbox", { name }).uncheck();
  await press("Move 43 commits onto main");
  const [pick] = await moves();
  expect([pick?.length, pick?.[0], pick?.at(-1)]).toEqual([43, "a3", "cd"]);
});

test("a commit that doesn't apply is left out, or left to the agent", async () => {
  page = await stage.open("landing/stopped");
  await press("Skip this commit and move the other 2");
  // The test clicks only the skip, so the first move belongs to the opened stage. The second
  // repeats it without "a2".
  await expect.poll(moves).toEqual([
    ["a1", "a2", "a3"],
    ["a1", "a3"],
  ]);
  await press("Ask ann to move it");
  await page.getByRole("button", { name: "Move onto main…" }).waitFor();
});

test("a double click looks at the branch and moves nothing", async () => {
  page = await stage.open("landing/unrelated");
  await read(page);
  await page.getByRole("button", { name: "Move onto main…" }).dblclick();
  // Once this button is there the click has been handled, so the empty list below isn't just read
  // too early.
  await page.getByRole("button", { name: "Move 3 commits onto main" }).waitFor();
  expect(await moves()).toEqual([]);
});
