// The library's views of other programs' skills in a real browser: nothing is changed that the person didn't read.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf } from "./stage/browser";
import { onStage } from "./support/stage";
import { read } from "./support/window";

const stage = onStage();

/**
 * With `exact` a string must match the whole name, case included, so "Remove 1" doesn't also find
 * "Yes, remove 1". Playwright ignores the option for a regular expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });

test("an install that fails keeps what was ticked, and offers the way into Claude's folder once it is done", async () => {
  const page = await stage.open("library-skills/found");
  // The spaces around the name are typed on purpose: the request checked at the end holds
  // "acme/skills" without them.
  await page.getByLabel("A GitHub repository or a link").fill(" acme/skills ");
  await page.keyboard.press("Enter");
  await page.getByLabel("pdf-tools").check();
  // Set only now, after the repository's skills were listed, so that it is the install that fails.
  // The test never sets it back, and the second click still gets through.
  await page.evaluate(() => {
    (window as never as { failing: boolean }).failing = true;
  });
  await button(page, "Install 1 skill").click();
  await page.getByRole("alert").getByText("npx was not found.").waitFor();
  expect(await page.getByLabel("pdf-tools").isChecked()).toBe(true);
  await button(page, "Install 1 skill").click();
  await page.getByText("Plain Claude Code does not see it yet.").waitFor();
  // Two equal requests, the failed one and its repeat, show that the tick and the repository
  // outlived the error without being entered again.
  expect(await askedOf(page, "library:install")).toEqual(Array(2).fill(["acme/skills", ["pdf-tools"]]));
  await page.close();
});

test("a removal shows what it would change, and says when the folders changed meanwhile", async () => {
  const page = await stage.open("library-skills/overview");
  await button(page, /^Everywhere/).click();
  const question = page.getByRole("alertdialog", { name: "Remove release-notes?" });
  await question.getByText("links it here first, so one global stays · Claude (outside the app)").waitFor();
  // Checked while the question is open and before Remove is clicked: showing what would change
  // must not ask for the removal itself.
  expect(await askedOf(page, "library:skill-removal")).toEqual([]);
  await question.getByRole("button", { name: "Remove" }).click();
  // The refusal appears inside the same question, which stays open until Cancel closes it.
  await question.getByText("The folders changed since you were shown them. Look again.").waitFor();
  await question.getByRole("button", { name: "Cancel" }).click();
  await question.waitFor({ state: "detached" });
  await page.close();
});

test("deleting what git tracks takes two answers, and a double click is one", async () => {
  const page = await stage.open("library-skills/delete");
  await button(page, "Delete anyway…").dblclick();
  // The second half of the double click must not count as the second answer, so no deletion may
  // have been asked for yet.
  expect(await askedOf(page, "library:delete")).toEqual([]);
  await read(page);
  await button(page, "Delete 47 KB").click();
  expect(await askedOf(page, "library:delete")).toEqual([["money", true]]);
  await page.close();
});

test("many skills at once: what a search hides stays, and another tick asks again", async () => {
  const page = await stage.open("library-skills/remove");
  await button(page, "Yes, remove 2").waitFor();
  // The stage opens with two skills ticked and the question already asked. A third tick takes that
  // question back, so the count has to be confirmed anew.
  await page.getByLabel("Select seed-data").check();
  await page.getByLabel("Find").fill("money");
  // Three are ticked, but the search leaves only "money" in view, so the button offers 1 and not
  // 3.
  await button(page, "Remove 1").click();
  await page.getByText("1 link is unlinked, its folder stays.").waitFor();
  await read(page);
  await button(page, "Yes, remove 1").click();
  await page.getByText("Removed money.").waitFor();
  await page.close();
});

test("the keyboard finds and adds an item, and passes over those that are there", async () => {
  const page = await stage.open("library-skills/menu");
  await page.keyboard.type("how we");
  // Enter acts on the list as it is filtered at that moment, so the filter has to be done first.
  await page.getByText("1 of 14").waitFor();
  await page.keyboard.press("Enter");
  // Selects and deletes the old search in the same field. `ControlOrMeta` is Meta on macOS and
  // Control elsewhere.
  for (const key of ["ControlOrMeta+a", "Backspace"]) await page.keyboard.press(key);
  await page.keyboard.type("acme");
  // Four steps down and one up, so that items already there are passed over in both directions
  // before Enter adds one.
  for (const key of ["ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown", "ArrowUp", "Enter"])
    await page.keyboard.press(key);
  await page.getByText("Added release-notes").waitFor();
  await button(page, "Add an item…").press("Enter");
  // Opened again, the menu starts with an empty search, although "acme" was typed before the last
  // item was added.
  expect(await page.getByLabel("Search items").inputValue()).toBe("");
  await page.close();
});
