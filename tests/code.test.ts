// The Code tab in a real browser, over a made-up repository.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { ContextChip } from "../src/renderer/ui/context";
import { askedOf, holdAnswer } from "./stage/browser";
import { onCodeTab } from "./support/codeTab";
import { onStage } from "./support/stage";

const stage = onStage();
/**
 * Stays unset until a test assigns it from stage.open, so the helpers below are given a function
 * that reads the variable on use instead of its value at load time.
 */
let page: Page;
const { asked, inPage, button, lines, scroll } = onCodeTab(() => page);

const choice = (name: RegExp) => page.getByRole("radio", { name });
/**
 * Matches the title attribute exactly, inside the tree with the given accessible name. The same
 * path can stand in more than one tree, so tests on uncommitted files pass the list. The name goes
 * unescaped into a quoted CSS string and must not contain a double quote.
 */
const row = (name: string, list = "Changed files") =>
  page.getByRole("tree", { name: list }).locator(`.pick[title="${name}"]`);

test("a slow answer for one file never shows under another's name", async () => {
  page = await stage.open("code/pending");
  await choice(/^Branch/).click();
  // A minute is longer than the steps below take, so the first file's answer is still outstanding
  // when the second file is picked.
  await inPage(({ repo }) => {
    repo.slow["cart/order.ts"] = 60_000;
  });
  await row("cart/order.ts").click();
  await row("package.json").click();
  await lines(".diff").getByText("// package.json").waitFor();
  // Waiting for the second file's text is not enough: a leftover editor of the first file would
  // still show up as a second "After" field.
  expect(
    await page
      .locator(".diff")
      .getByRole("textbox", { name: /^After/ })
      .count(),
  ).toBe(1);
  // Emptying the delays lets the outstanding answer through, as the end of this test also relies
  // on. It now arrives late, while package.json is on show.
  await inPage(({ repo }) => {
    repo.slow = {};
  });
  // The expected outcome is that nothing changes, which leaves no event to wait for. The pause
  // gives the late answer time to do its damage before the text is checked.
  await page.waitForTimeout(300);
  expect(await lines(".diff").textContent()).not.toContain("order.ts");
  await inPage(({ repo }) => {
    repo.slow["cart/order.ts"] = 60_000;
  });
  // While a file is read, the one before it is gone from sight.
  await row("cart/order.ts").click();
  // The group takes the new file's name before its text has been read. The old text must therefore
  // be hidden by then, or package.json's lines would stand under the name cart/order.ts.
  await page.getByRole("group", { name: "Diff of cart/order.ts" }).waitFor();
  expect(await lines(".diff").isVisible()).toBe(false);
  await inPage(({ repo }) => {
    repo.slow = {};
  });
  await lines(".diff").getByText("// cart/order.ts").waitFor();
});

test("the keyboard alone stages and commits", async () => {
  page = await stage.open("code/pending");
  const list = "Uncommitted files";
  await row("cart/order.ts", list).click();
  // Space stages the row that has the focus. Two files are staged at the start, so the button's
  // count goes to 3 here and to 4 with the next press.
  await page.keyboard.press("Space");
  await button("Commit 3 staged").waitFor();
  // The next file took the keyboard over.
  await page.keyboard.press("Space");
  await button("Commit 4 staged").waitFor();
  // The outer list holds the requests, the next one the arguments of a request, and the innermost
  // the paths. Two requests with one path apiece show that the second press neither repeated nor
  // undid the first.
  expect(await asked("code:stage")).toEqual([[["cart/order.ts"]], [["cart/total.ts"]]]);
  // Enter leads into the file.
  await row("README.md", list).focus();
  await page.keyboard.press("Enter");
  await page.locator(".diff :focus").waitFor();

  await page.getByRole("textbox", { name: "Commit message" }).fill("Round once");
  await page.keyboard.press("Enter");
  await page.getByText("Committed", { exact: true }).waitFor();
  expect(await asked("code:commit-staged")).toEqual([["Round once"]]);
  expect(await page.getByRole("textbox", { name: "Commit message" }).inputValue()).toBe("");
  await page.getByText("Nothing is staged, so Commit all takes every change above, new files included.").waitFor();
});

// In the failing case the commits list is empty: when staging is refused, the commit that waited
// for it must not be sent at all.
test.each([
  { fails: false, says: "Committed", commits: [["Only this"]] },
  { fails: true, says: "Not committed: not all files could be staged or unstaged.", commits: [] },
])("a commit right after staging takes only what was staged: $says", async ({ fails, says, commits }) => {
  page = await stage.open("code/pending");
  if (fails) {
    await inPage(({ stage }) => {
      // The original function is taken out first and still answers the other channels, so the rest
      // of the tab keeps working while staging alone is refused.
      const { ask } = stage.line;
      stage.line.ask = (channel, args) =>
        channel === "code:stage" ? Promise.reject(new Error("No room left.")) : ask(channel, args);
    });
  }
  // Moves the staged entries over to the changed ones, so that nothing is staged at the start.
  // splice(0) empties the array in place and hands back its former content. The void drops the
  // number that push returns.
  await inPage(({ repo }) => void repo.status.changed.push(...repo.status.staged.splice(0)));
  const stages = await holdAnswer(page, "code:stage");
  await button("Refresh").click();
  // The button's wording shows that the refreshed status has arrived. Without this wait the row
  // could be clicked while the view still counts files as staged.
  await button("Commit all").waitFor();
  await row("cart/order.ts", "Uncommitted files").click();
  // The staging request is held from here until stages() is called, so the message and Enter come
  // in while its outcome is unknown. The commit has to wait for that outcome.
  await page.keyboard.press("Space");
  await page.getByRole("textbox", { name: "Commit message" }).fill("Only this");
  await page.keyboard.press("Enter");
  await stages();
  await page.getByText(says, { exact: true }).waitFor();
  // code:commit is what the Commit all button stands for. At the moment of Enter nothing is staged
  // yet as far as the view knows, so choosing the channel too early would take in files nobody
  // picked.
  expect(await asked("code:commit")).toEqual([]);
  expect(await asked("code:commit-staged")).toEqual(commits);
});

test("what takes its time takes the keyboard from nobody who types meanwhile", async () => {
  page = await stage.open("code/pending");
  const stages = await holdAnswer(page, "code:stage");
  await row("cart/order.ts", "Uncommitted files").click();
  await page.keyboard.press("Space");
  const message = page.getByRole("textbox", { name: "Commit message" });
  await message.click();
  // The message is typed in two halves with the staging answer between them. Had the answer moved
  // the focus on to the next row, as it does for someone who stays in the list, "once" would be
  // missing from the field.
  await page.keyboard.type("Round ");
  await stages();
  await button("Commit 3 staged").waitFor();
  await page.keyboard.type("once");
  expect(await message.inputValue()).toBe("Round once");

  await page.getByRole("tab", { name: "Files" }).click();
  await page.getByText("README.md").click();
  // Attached is enough, as the question is where the focus is and not whether the focused element
  // counts as visible.
  await page.getByRole("group", { name: "Editing README.md" }).locator(":focus").waitFor({ state: "attached" });
  // Repeats the check for opening a file, which otherwise puts the focus into the editor. "ord" is
  // typed before the answer and "er" after it, so "order" in the filter proves that the focus
  // stayed.
  const read = await holdAnswer(page, "code:read");
  await page.getByText("package.json").click();
  const filter = page.getByRole("searchbox", { name: "Filter files" });
  await filter.click();
  await page.keyboard.type("ord");
  await read();
  await page.getByRole("group", { name: "Editing package.json" }).waitFor();
  await page.keyboard.type("er");
  expect(await filter.inputValue()).toBe("order");
});

test("a commit that a hook refused, after a while, shows what it has staged", async () => {
  page = await stage.open("code/pending");
  await inPage(({ stage, repo }) => {
    const { ask } = stage.line;
    repo.status.changed.push(...repo.status.staged.splice(0));
    // Plays a commit that stages everything first and is refused later by a hook. Both lists are
    // moved before the wait, so a status read after the refusal reports the files as staged.
    stage.line.ask = async (channel, args) => {
      if (channel !== "code:commit") return ask(channel, args);
      repo.status.staged.push(...repo.status.changed.splice(0), ...repo.status.untracked.splice(0));
      // The promise's resolve function is put on the window under the name fail. Calling it does
      // not reject anything: it ends the wait, and the next line then throws.
      await new Promise((fail) => Object.assign(window, { fail }));
      throw new Error("The tests fail.");
    };
  });
  await button("Refresh").click();
  await button("Commit all").waitFor();
  await page.getByRole("textbox", { name: "Commit message" }).fill("All");
  await page.keyboard.press("Enter");
  await page.getByText("Still under way").waitFor();
  // Given as a string, the call runs in the page's global scope, where the function was put. It
  // may be called only after the commit has been asked for, which the wait for "Still under way"
  // ensures.
  await page.evaluate("fail()");
  await page.getByText("The tests fail.").waitFor();
  await button(/^Commit \d+ staged$/).waitFor();
  expect(await page.getByText("Still under way").count()).toBe(0);
  // One reads it while one mends the files.
  const looks = (await asked("code:status")).length;
  await button("Refresh").click();
  await expect.poll(async () => (await asked("code:status")).length).toBeGreaterThan(looks);
  await row("cart/order.ts", "Uncommitted files").click();
  // The refused commit left this file staged, so the same key now takes it out again. Even that
  // success must not replace the hook's message, which goes when Close is pressed.
  await page.keyboard.press("Space");
  await page.getByText("Unstaged").waitFor();
  expect(await page.getByText("The tests fail.").isVisible()).toBe(true);
  await button("Close").click();
  expect(await page.getByText("The tests fail.").count()).toBe(0);
});

test("who has turned to another view by then is told all the same what a hook refused", async () => {
  page = await stage.open("code/pending");
  // The answer is held first and the wrapper put around it afterwards. The wrapper awaits the
  // inner answer, so the refusal is thrown once hook() has let that answer go, when another view
  // is already open.
  const hook = await holdAnswer(page, "code:commit-staged");
  await inPage(({ stage }) => {
    const { ask } = stage.line;
    stage.line.ask = async (channel, args) => {
      const answer = await ask(channel, args);
      if (channel === "code:commit-staged") throw new Error("1 error\nThe tests fail.");
      return answer;
    };
  });
  await page.getByRole("textbox", { name: "Commit message" }).fill("All");
  await page.keyboard.press("Enter");
  await page.getByText("Still under way").waitFor();
  await page.getByRole("tab", { name: "Files" }).click();
  await hook();
  const told = page.getByRole("alert").filter({ hasText: "ann's Code tab" });
  await told.getByText("The tests fail.").waitFor();
  // That goes by itself: who comes back finds it where the commit began, until it is closed.
  const elsewhereAndBack = async () => {
    for (const name of ["Files", "Changes"]) await page.getByRole("tab", { name }).click();
    await row("cart/order.ts", "Uncommitted files").waitFor();
  };
  const kept = page.getByRole("status").getByText("The tests fail.");
  // One return could show the message and use it up. The second round proves that looking at it
  // does not remove it.
  for (let i = 0; i < 2; i++) {
    await elsewhereAndBack();
    await kept.waitFor();
  }
  await button("Close").click();
  await elsewhereAndBack();
  expect(await kept.count()).toBe(0);
});

test("where the branch that it is compared with has another history, another one can be chosen", async () => {
  page = await stage.open("code/unrelated");
  await page.getByText("does not come from main's history.").waitFor();
  await inPage(({ stage, repo }) => {
    const { ask } = stage.line;
    // Setting a base records the chosen branch, taken from the second argument, and passes the
    // request on. From then on code:changes is answered with the repository's own changes. While
    // the base is still main, the original answer stands, which is the one without a common
    // history.
    stage.line.ask = (channel, args) => {
      if (channel === "code:set-base") repo.changes.base = String(args[1]);
      return channel === "code:changes" && repo.changes.base !== "main"
        ? Promise.resolve(repo.changes)
        : ask(channel, args);
    };
  });
  await button("Compared with").click();
  // Takes whichever branch comes first that does not begin with main, so the test does not depend
  // on the names in the list.
  await page.getByRole("option").filter({ hasNotText: /^main/ }).first().click();
  await row("cart/total.ts").waitFor();
  expect(await page.getByText("does not come from main's history.").count()).toBe(0);
});

test("a question that comes late takes no key from who writes meanwhile, nor a key for its answer", async () => {
  page = await stage.open("code/branch");
  // The question before a merge waits for this status read. Holding it opens a gap in which the
  // person can go on to write elsewhere.
  const reads = await holdAnswer(page, "code:status");
  await button("Merge into main").click();
  const search = page.getByRole("searchbox", { name: "Search changed files" });
  await search.click();
  await page.keyboard.type("cart");
  await reads();
  const question = page.getByRole("alertdialog");
  await question.waitFor();
  // Typed while the question is open. The space and the letters must neither press one of its
  // buttons nor get lost: with "cart" from before, the search field has to end up with "cart order
  // 1".
  await page.keyboard.type(" order 1");
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  await expect.poll(() => search.inputValue()).toBe("cart order 1");
  // One more key after the question has closed shows that the focus is still in the field, with
  // the caret at the end of the text.
  await page.keyboard.type("2");
  expect(await search.inputValue()).toBe("cart order 12");

  // In the field of another view, and where nothing was typed over the question.
  const again = await holdAnswer(page, "code:status");
  await button("Merge into main").click();
  await page.getByRole("tab", { name: "Files" }).click();
  await page.getByRole("treeitem", { name: "README.md" }).click();
  const editor = lines(".editor-text");
  await editor.getByText("README.md").waitFor();
  await page.keyboard.type("1");
  await again();
  await question.waitFor();
  // The editor already holds "1" in front of its first line. With these three characters added,
  // "1" and " 2 " and "// README.md" make the line awaited below. A lost space would break the
  // match.
  await page.keyboard.type(" 2 ");
  await page.keyboard.press("Escape");
  await editor.getByText("1 2 // README.md").waitFor();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  const last = await holdAnswer(page, "code:status");
  await button("Merge into main").click();
  await search.click();
  await last();
  await question.waitFor();
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  const before = await search.inputValue();
  await page.keyboard.type("3");
  // Comparing lengths shows that the one key arrived and that the text already there was neither
  // replaced nor selected, wherever the caret stands.
  expect((await search.inputValue()).length).toBe(before.length + 1);

  // Who only looks on answers it by keyboard, as any other.
  await button("Merge into main").click();
  // Joins two conditions on one element: it is the Cancel button and it has the focus. A careless
  // Enter therefore cancels and does not merge.
  await question.getByRole("button", { name: "Cancel" }).and(page.locator(":focus")).waitFor();
});

test("the question before a merge says what stays behind, and its refusal outlasts the agent's work", async () => {
  page = await stage.open("code/refused");
  await inPage(({ stage }) => {
    const { ask } = stage.line;
    // Reports a worktree on a branch other than the agent's own, and refuses the merge. The
    // question has to name the first, and the second has to stay readable afterwards.
    stage.line.ask = (channel, args) => {
      if (channel === "code:place") return Promise.resolve({ git: true, branch: "try-out" });
      if (channel === "code:merge") return Promise.reject(new Error("/home/kim/shop has uncommitted changes."));
      return ask(channel, args);
    };
  });
  await button("Merge into main").click();
  const question = page.getByRole("alertdialog", { name: "Merge qm/ann into main in your checkout?" });
  await question.getByText("7 listed files are not committed and stay behind.").waitFor();
  await question.getByText("The worktree stands on try-out, not on qm/ann.").waitFor();
  await question.getByRole("button", { name: "Merge" }).click();
  const refusal = page.getByRole("status").getByText("/home/kim/shop has uncommitted changes.");
  await refusal.waitFor();
  // The count is taken before the agent's work is signalled. Once it has grown, the tab has read
  // the changes anew, and the refusal must have survived that.
  const before = (await asked("code:changes")).length;
  await inPage(({ work }) => work());
  await expect.poll(async () => (await asked("code:changes")).length).toBeGreaterThan(before);
  expect(await refusal.isVisible()).toBe(true);
});

test("a folder that becomes a repository, and gets its first commit, is shown as it is then", async () => {
  page = await stage.open("code/plain");
  await page.getByRole("note", { name: "No git worktree" }).waitFor();
  await inPage(({ stage }) => {
    const { ask } = stage.line;
    // Empty as long as there is no commit, which the header shows as "(no commits yet)". The
    // closure keeps it between requests, so the place reported changes with the first commit.
    let branch = "";
    stage.line.ask = (channel, args) => {
      if (channel === "code:place") return Promise.resolve({ git: true, branch });
      // The prefix covers both code:commit and code:commit-staged, so it does not matter which of
      // them the Enter below leads to.
      if (channel.startsWith("code:commit")) branch = "main";
      return ask(channel, args);
    };
    // Returning to the window is what makes the tab ask again where it stands. Without the event
    // it would go on showing the plain folder.
    window.dispatchEvent(new Event("focus"));
  });
  const header = page.locator(".on-branch");
  await header.getByText("(no commits yet)").waitFor();
  await page.getByRole("textbox", { name: "Commit message" }).fill("First");
  await page.keyboard.press("Enter");
  await header.getByText("main").waitFor();
});

test("work that goes on while the changes are read is looked at once more, not once each", async () => {
  page = await stage.open("code/branch");
  await row("cart/total.ts").waitFor();
  const before = (await asked("code:changes")).length;
  await inPage(async ({ repo, work }) => {
    repo.slow[""] = 1000;
    // Five signals, 30 ms apart, fall within about 150 ms, much less than the second that was set
    // as the delay.
    for (let i = 0; i < 5; i++) {
      work();
      await new Promise((resolve) => setTimeout(resolve, 30));
    }
  });
  // The list changes after the last signal and without one of its own. last.ts can therefore
  // appear only through a look that was already due, which shows that the late signals were not
  // dropped.
  await inPage(({ repo }) => {
    repo.changes.files = [{ path: "last.ts", status: "added" }];
  });
  await row("last.ts").waitFor();
  // Leaves time for surplus reads to be made and counted. A read for each of the five signals
  // would give 5 and fail, while up to 3 pass.
  await page.waitForTimeout(1500);
  // On a slow machine the five signals can fall into two looks.
  expect((await asked("code:changes")).length - before).toBeLessThan(4);
});

test("what a long command writes shows while it runs, and what nobody changed stays as the person left it", async () => {
  page = await stage.open("code/many");
  await choice(/^History/).click();
  await button("Show older commits (70 more)").click();
  await button("Show older commits (20 more)").waitFor();
  // Signals work once and then leaves the agent marked as working, with no further signal. What is
  // shown later must come from looks made while that state lasts.
  await inPage(({ work, setWorking }) => {
    work();
    setWorking(true);
  });
  await page.waitForTimeout(1500);
  // The list was unfolded by hand, and 20 is what was left of the 70. If a look in between had
  // rebuilt the history, the button would be back at its first count.
  expect(await button("Show older commits (20 more)").isVisible()).toBe(true);

  await choice(/^Branch/).click();
  await page.getByRole("group", { name: "Changed files", exact: true }).locator(".pick").nth(3).click();
  await lines(".diff").getByText("export const now = 2;").waitFor();
  await inPage(({ repo }) => {
    const { path } = repo.changes.files.find((file) => file.status === "modified")!;
    // Gives the files the same new text, so the open diff must change whichever file the fourth
    // row is.
    for (const file of repo.changes.files)
      repo.texts[file.path] = { original: "old\n", current: "written on the way\n" };
    repo.changes.files = [
      { path, status: "modified" },
      { path: "early.txt", status: "added" },
    ];
  });
  await page.locator(".pick[title='early.txt']").waitFor();
  await lines(".diff").getByText("written on the way").waitFor();

  await inPage(({ setWorking }) => setWorking(false));
  await page.waitForTimeout(300);
  // The 300 ms before this let a last look after the work finish. From here the count must stand
  // still, or an idle tab would go on reading.
  const before = (await asked("code:changes")).length;
  await page.waitForTimeout(1500);
  expect(await asked("code:changes")).toHaveLength(before);

  // The person committed in a terminal, and comes back.
  await inPage(({ repo }) => {
    repo.changes.files = [{ path: "late.txt", status: "added" }];
    window.dispatchEvent(new Event("focus"));
  });
  await page.locator(".pick[title='late.txt']").waitFor();
});

test("in a repository inside the folder, git gets its own paths and the outside gets the whole ones", async () => {
  page = await stage.open("code/repositories");
  const file = row("cart/order.ts", "Uncommitted files");
  await file.click();
  // The request carries the path inside the repository and, apart from it, the repository's
  // folder. The row's data-reveal joins the two into shop/cart/order.ts.
  expect(await asked("code:dirty-diff")).toEqual([["cart/order.ts", "shop"]]);
  expect(await file.getAttribute("data-reveal")).toBe("shop/cart/order.ts");

  // The old lines are known once both sides were compared.
  await page.locator(".diff .line-insert").first().waitFor();
  await lines(".diff").getByText("export const now = 2;").click();
  // Keeps the event's detail on the window, because the event itself is gone by the time the test
  // can ask. The listener must be in place before the button is pressed.
  await inPage((there) => {
    there.addEventListener("qm-context", (event) => Object.assign(there, { offered: (event as CustomEvent).detail }));
  });
  await page.keyboard.press("Home");
  await page.keyboard.press("Shift+End");
  await button("Ask ann").click();
  const offered = await inPage((there) => (there as unknown as { offered: ContextChip }).offered);
  expect(offered).toMatchObject({ label: "order.ts:2", jump: { path: "shop/cart/order.ts", from: 2, to: 2 } });
  expect(offered.text).toBe(
    [
      "Code from shop/cart/order.ts, line 2 (after the change):",
      "```ts\nexport const now = 2;\n```",
      "Before the change, line 2 was:",
      "```ts\nexport const old = 1;\n```",
    ].join("\n"),
  );

  // A new file had no lines before.
  await row("cart/total.test.ts", "Uncommitted files").click();
  await lines(".diff").getByText("expect(").first().click();
  await page.keyboard.press("Home");
  await page.keyboard.press("Shift+End");
  await button("Ask ann").click();
  const asking = await inPage((there) => (there as unknown as { offered: ContextChip }).offered.text);
  // A dot does not match a line break, so exactly one line may stand between the fences. The
  // closing anchor rules out a "Before the change" part after them.
  expect(asking).toMatch(/^Code from shop\/cart\/total\.test\.ts, line \d+ \(after the change\):\n```ts\n.*\n```$/);
});

test("a review is found again where it was left to ask in the chat", async () => {
  page = await stage.open("code/window");
  const view = (name: string) => page.getByRole("tablist", { name: "Agent view" }).getByRole("tab", { name }).click();
  await lines(".diff").getByText("What a customer pays").first().waitFor();
  await inPage(({ repo }) => {
    // A line differs where i is a multiple of 90, since the remainder 0 counts as false. That
    // gives ten changed lines, 0, 90 and so on up to 810, with long equal stretches between them.
    const text = (word: string) => Array.from({ length: 900 }, (_, i) => (i % 90 ? `line ${i}` : `${word} ${i}`));
    repo.texts["cart/order.ts"] = { original: text("old").join("\n"), current: text("new").join("\n") };
  });
  await row("cart/order.ts").click();
  await lines(".diff").getByText("new 0", { exact: true }).waitFor();
  await page.getByRole("radio", { name: "Show", exact: true }).click();
  await scroll(".diff");
  // Finds the topmost line that begins at or below the diff's upper edge, with its distance from
  // that edge. The lines are sorted by position because their order in the document need not be
  // the order on screen.
  const place = () =>
    page.evaluate(() => {
      const { top } = document.querySelector(".diff")!.getBoundingClientRect();
      const all = [...document.querySelectorAll(".diff .modified .view-line")];
      const seen = all.map((line) => ({ text: line.textContent, at: line.getBoundingClientRect().top - top }));
      return seen.filter(({ at }) => at >= 0).sort((a, b) => a.at - b.at)[0];
    });
  await expect.poll(async () => Number(/\d+/.exec((await place())?.text ?? "")?.[0])).toBeGreaterThan(40);
  const before = await place();
  await view("Chat");
  await view("Code");
  await page.getByRole("group", { name: "Diff of cart/order.ts" }).waitFor();
  await expect.poll(place).toEqual(before);
  // The place is right once already, but a layout that settles late could still shift it. The
  // second look half a second later would catch that.
  await page.waitForTimeout(500);
  expect(await place()).toEqual(before);
  // By keyboard, too: Enter leads back into it.
  await page.locator(".pick[title='cart/order.ts']:focus").press("Enter");
  await page.locator(".diff :focus").waitFor();
});

test("a half-typed commit message waits while the person is elsewhere", async () => {
  page = await stage.open("code/pending");
  const message = page.getByRole("textbox", { name: "Commit message" });
  await message.fill("Round on");
  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  await choice(/^Uncommitted/).click();
  expect(await message.inputValue()).toBe("Round on");
  // Puts the caret behind the restored text, so that "ce" completes "Round on" to "Round once".
  await message.press("End");
  await page.keyboard.type("ce");
  // In a large repository the look at what is left takes a while.
  const look = await holdAnswer(page, "code:status");
  await page.keyboard.press("Enter");
  await page.getByText("Committed", { exact: true }).waitFor();
  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  // The status read is still held here. The message must be emptied by the commit's success and
  // not by the look that follows it, or the old text would be back after the change of view.
  expect(await message.inputValue()).toBe("");
  await look();
});

test("a half-typed commit message outlives its view, its window and the app, until it is committed", async () => {
  page = await stage.open("code/pending");
  const message = page.getByRole("textbox", { name: "Commit message" });
  // Picks the second argument of each request to keep a text, in the order they were made. The
  // first entry is thus the earliest saved state and the last one the current state.
  const kept = async () => (await askedOf(page, "writing:keep")).map(([, value]) => value);
  await message.pressSequentially("Round on");
  await expect.poll(async () => (await kept()).at(-1)).toEqual({ text: "Round on" });
  // The browser may be killed between two letters.
  expect((await kept())[0]).toEqual({ text: "R" });
  // A window that closes right away takes nothing along.
  await message.fill("Round on, and on");
  // The next line checks without polling, on purpose: a window that is closing has no later moment
  // in which a delayed save could still run.
  await inPage(() => dispatchEvent(new Event("pagehide")));
  expect((await kept()).at(-1)).toEqual({ text: "Round on, and on" });

  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  expect(await message.inputValue()).toBe("Round on, and on");
  await message.press("Enter");
  await page.getByText("Committed", { exact: true }).waitFor();
  // A last kept value of null shows that the stored draft was given up with the commit. Otherwise
  // the next start would bring back a message that has already been used.
  expect([await asked("code:commit-staged"), (await kept()).at(-1)]).toEqual([[["Round on, and on"]], null]);
});

test("who comes back before a commit has ended finds it under way, and then an empty message", async () => {
  page = await stage.open("code/pending");
  const message = page.getByRole("textbox", { name: "Commit message" });
  await message.fill("Round once");
  const hook = await holdAnswer(page, "code:commit-staged");
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  // As long as the commit has not been answered, its message stays in view and the button stays
  // off, so returning cannot send the same commit twice.
  expect(await message.inputValue()).toBe("Round once");
  expect(await page.locator(".commit-box button").isDisabled()).toBe(true);
  await page.getByText("Still under way").waitFor();
  // The look at what is left may take long.
  await inPage(({ stage }) => {
    const { ask } = stage.line;
    // A promise that is never settled stands for a status read without end. The message has to be
    // emptied all the same once the commit is answered.
    stage.line.ask = (channel, args) => (channel === "code:status" ? new Promise(() => {}) : ask(channel, args));
  });
  await hook();
  await expect.poll(() => message.inputValue()).toBe("");
});

test("a file that was written anew from end to end does not fill the page with its old lines", async () => {
  page = await stage.open("code/branch");
  await inPage(({ repo }) => {
    // The two texts share no line, so the 5000 old lines and the 5000 new ones are one single
    // change.
    const lines = (word: string) => Array.from({ length: 5000 }, (_, i) => `${word} ${i}`).join("\n");
    repo.texts["cart/order.ts"] = { original: lines("old"), current: lines("new") };
  });
  await row("cart/order.ts").click();
  await page.locator(".diff .line-delete").first().waitFor();
  // The new text must be in view near the top. If the 5000 old lines were laid out before it, "new
  // 7" would lie far below and not be drawn.
  await lines(".diff").getByText("new 7", { exact: true }).waitFor();
  expect(await page.locator(".diff .view-line").count()).toBeLessThan(500);
});

test("a double click asks once, and its second half is no answer", async () => {
  page = await stage.open("code/branch");
  // The second click may land when the question is already open and must not answer it. The double
  // click on Merge below tests the other half: it may send one request only.
  await button("Merge into main").dblclick();
  await page.getByRole("alertdialog").getByRole("button", { name: "Merge" }).dblclick();
  await page.getByText("Merged into: main").waitFor();
  expect(await asked("code:merge")).toHaveLength(1);
});

test("a branch is pushed and proposed from the menu beside the merge", async () => {
  page = await stage.open("code/branch");
  await button("More ways to finish").click();
  // The first row has the keyboard.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  const question = page.getByRole("alertdialog");
  await question.getByText("Push qm/ann to origin and open a pull request against main?").waitFor();
  await question.getByRole("button", { name: "Push" }).click();
  await page.getByText("Pull request: https://github.com/example/shop/pull/7").waitFor();
  // One request without arguments gives a list holding one empty list. The plain empty list beside
  // it shows that no merge was asked for.
  expect([await asked("code:pr"), await asked("code:merge")]).toEqual([[[]], []]);
});

test("the list's edge stays where a quick drag lets it go", async () => {
  page = await stage.open("code/files");
  const edge = page.getByRole("separator", { name: "Resize the list" });
  const { x, y } = (await edge.boundingBox())!;
  // The edge is pressed at x + 2 and let go at x + 62, a way of 60 pixels. The check below asks
  // for more than 50, which leaves room for rounding.
  const at = { x: x + 62, y: y + 50, button: "left" } as const;
  await page.mouse.move(x + 2, at.y);
  await page.mouse.down();
  // The raw browser protocol lets the move and the release go out together. Awaiting page.mouse
  // for one after the other would give the page time between them, and the drag would no longer be
  // quick.
  const client = await page.context().newCDPSession(page);
  await Promise.all([
    client.send("Input.dispatchMouseEvent", { type: "mouseMoved", buttons: 1, ...at }),
    client.send("Input.dispatchMouseEvent", { type: "mouseReleased", clickCount: 1, ...at }),
  ]);
  await expect.poll(async () => Math.round((await edge.boundingBox())!.x - x)).toBeGreaterThan(50);
});

test("what is typed while a commit is under way is the next message alone", async () => {
  page = await stage.open("code/branch");
  const commit = await holdAnswer(page, "code:commit");
  const message = page.getByRole("textbox", { name: "Commit message" });
  await message.fill("All");
  await message.press("Enter");
  // Typed while "All" is still being committed. The result must be "Next": "AllNext" would mean
  // the old text was kept, and an empty field that the commit wiped the new one.
  await message.pressSequentially("Next");
  await commit();
  await expect.poll(() => message.inputValue()).toBe("Next");
});

test("what a commit says moves no button under the pointer, nor does what a hook said", async () => {
  page = await stage.open("code/branch", "narrow");
  const merge = button("Merge into main");
  await page.getByRole("textbox", { name: "Commit message" }).fill("All");
  const before = await merge.boundingBox();
  // The button is pressed by key, so the test can also see where the focus goes when the button
  // turns itself off.
  await button("Commit all").press("Enter");
  await page.locator(".code-done").waitFor();
  expect(await merge.boundingBox()).toEqual(before);
  // It is off now. The keyboard goes on from where the next message is written.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Commit message");

  await page.getByRole("textbox", { name: "Commit message" }).fill("All");
  const again = await merge.boundingBox();
  await inPage(({ stage }) => {
    const { ask } = stage.line;
    stage.line.ask = async (channel, args) => {
      if (channel !== "code:commit") return ask(channel, args);
      await new Promise((fail) => Object.assign(window, { fail }));
      throw new Error(Array.from({ length: 200 }, (_, i) => `${i}: expected 1 to be 2`).join("\n"));
    };
  });
  await button("Commit all").click();
  await page.getByText("Still under way").waitFor();
  expect(await merge.boundingBox()).toEqual(again);
  await page.evaluate("fail()");
  const fold = page.getByText("195 lines before that");
  const folded = await fold.boundingBox();
  expect(await merge.boundingBox()).toEqual(again);
  await fold.click();
  await page.getByText("194: expected").waitFor();
  // The fold's own line must stay put when it opens, so that a second click at the same spot would
  // close it again.
  expect(await fold.boundingBox()).toEqual(folded);
});

test("in a low window a press on the button beside a message takes it, too", async () => {
  page = await stage.open("code/branch", "narrow");
  await page.setViewportSize({ width: 980, height: 300 });
  await page.getByRole("textbox", { name: "Commit message" }).fill("All");
  const commit = button("Commit all");
  await commit.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await commit.boundingBox())!;
  // Clicks the measured centre of the button with the bare mouse. A locator's click would first
  // scroll and wait for the button to hold still, and so hide a layout that moves between press
  // and release.
  await page.mouse.click(x + width / 2, y + height / 2);
  await page.locator(".code-done").waitFor();
});
