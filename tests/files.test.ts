// The files of the Code tab, and the editor, in a real browser over a made-up repository.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { holdAnswer } from "./stage/browser";
import { onCodeTab, type StageWindow } from "./support/codeTab";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;
const { asked, inPage, button, lines, scroll } = onCodeTab(() => page);

test("an open file shows what the agent writes, where the person reads it, but never over their edits", async () => {
  page = await stage.open("code/plain");
  // Replaces the whole file on the made-up disk: `first` is its first line, and `extra` lines go
  // in between that and the 400 numbered ones. It covers the `write` further down, which types
  // into the editor instead.
  const write = (first: string, extra = 0) =>
    page.evaluate(
      ([head, count]) => {
        const { repo, work } = window as unknown as StageWindow;
        const many = (word: string, length: number) => Array.from({ length }, (_, i) => `${word} ${i}`);
        repo.disk["notes.txt"] = [head, ...many("more", count), ...many("line", 400)].join("\n");
        // The list gets the name once, however often the file is written.
        if (!repo.files.includes("notes.txt")) repo.files.push("notes.txt");
        work();
      },
      [first, extra] as const,
    );
  await write("first");
  await button("Refresh the file list").click();
  await page.getByRole("treeitem", { name: "notes.txt" }).click();
  await lines(".editor-text").getByText("first").waitFor();
  await write("second");
  await lines(".editor-text").getByText("second").waitFor();
  expect(await button("Save").isDisabled()).toBe(true);

  await scroll(".editor-area");
  const line = lines(".editor-text").getByText("line 80", { exact: true });
  await line.waitFor();
  await page.waitForTimeout(300);
  // The place to compare with later. A line that still moves here would make that comparison fail,
  // hence the pause before it.
  const { y } = (await line.boundingBox())!;
  await write("third", 50);
  // Its number tells that the new lines came in above it.
  await page.locator(".editor-text .line-numbers").getByText("132", { exact: true }).waitFor();
  // The line may move by less than two pixels, so the view has to scroll along with the 50 new
  // lines.
  expect(Math.abs((await line.boundingBox())!.y - y)).toBeLessThan(2);

  await line.click();
  await page.keyboard.type("mine ");
  await write("fourth");
  // That something does not happen can't be polled for, so "fourth" gets a fixed time to arrive
  // and do harm.
  await page.waitForTimeout(500);
  expect(await lines(".editor-text").textContent()).toContain("mine");
  expect(await asked("code:write")).toEqual([]);
});

/**
 * Types at the very start of the open file. The click gives the editor the keyboard, and
 * Control+Home is needed because the click leaves the caret wherever it hit.
 */
const write = async (text: string) => {
  await page.locator(".editor-text .view-line").first().click();
  await page.keyboard.press("Control+Home");
  await page.keyboard.type(text);
};

test("a saved file keeps its line ends and byte-order mark, and nobody else's change is written over unasked", async () => {
  page = await stage.open("code/plain");
  await inPage(({ repo }) => {
    // The line ends are mixed on purpose of the check: an editor that made them all alike would
    // fail the comparison after the save. The mark has to stay ahead of "zero ", though that is
    // typed at the very start.
    repo.disk["notes.txt"] = "\uFEFFone\r\ntwo\nthree\r\n";
    repo.files.push("notes.txt");
  });
  await button("Refresh the file list").click();
  await page.getByRole("treeitem", { name: "notes.txt" }).click();
  await lines(".editor-text").getByText("three").waitFor();
  await write("zero ");
  await page.keyboard.press("Control+s");
  await expect.poll(() => asked("code:write")).toEqual([["notes.txt", "\uFEFFzero one\r\ntwo\nthree\r\n"]]);

  // The edit has to come before the change on disk. Without unsaved edits the editor would just
  // take over the new text, as the first test shows, and there would be no question.
  await write("my ");
  await inPage(({ repo }) => {
    repo.disk["notes.txt"] = "the agent's\n";
  });
  await button("Save •").click();
  const question = page.getByRole("alert");
  await question.getByText("changed on disk since you opened it").waitFor();
  // Still only the write from the first save: the second press asked instead of writing.
  expect(await asked("code:write")).toHaveLength(1);
  await question.getByRole("button", { name: "Load the other" }).click();
  await lines(".editor-text").getByText("the agent's").waitFor();
  expect(await button("Save").isDisabled()).toBe(true);
  // Loading the other text is a step that can be undone, so the person's own words are not lost by
  // that choice.
  await page.keyboard.press("Control+z");
  await lines(".editor-text").getByText("my zero").waitFor();
  await page.keyboard.press("Control+s");
  // The second write may not be there yet while this polls, hence the `?.`. Each entry is a path
  // and a text.
  await expect.poll(async () => (await asked("code:write"))[1]?.[1]).toContain("my zero one");
});

test("a slow save asks about its own file, and writes no other", async () => {
  page = await stage.open("code/files");
  await lines(".editor-text").getByText("What a customer pays").waitFor();
  await write("// mine\n");
  await page.getByRole("treeitem", { name: "LICENSE" }).click();
  await lines(".editor-text").getByText("// LICENSE").waitFor();
  await write("my licence ");
  // Both files change on disk and both have edits, so a question or a write that went to the wrong
  // one would show.
  await inPage(({ repo }) => {
    repo.disk.LICENSE = "the agent's licence";
    repo.disk["cart/total.ts"] = "the agent's total";
    // Holds the save of total.ts open while the person moves on to LICENSE. Emptying `slow` below
    // lets it go on.
    repo.slow["cart/total.ts"] = 60_000;
  });
  await page.getByRole("tab", { name: "total.ts" }).click();
  await page.keyboard.press("Control+s");
  await page.getByRole("tab", { name: "LICENSE" }).click();
  await inPage(({ repo }) => {
    repo.slow = {};
  });
  // LICENSE was the last tab picked, yet the question names the file whose save raised it.
  await page.getByRole("alert").getByText("total.ts changed on disk since you opened it").waitFor();
  await button("Save mine").click();
  await expect.poll(() => page.evaluate(() => document.activeElement?.closest(".editor-text") !== null)).toBe(true);
  // One write in all: the edit in LICENSE stays unsaved, although that file was in front when the
  // answer came.
  await expect.poll(() => asked("code:write")).toEqual([["cart/total.ts", expect.stringMatching(/^\/\/ mine/)]]);
});

test("saves that follow at once don't take each other for someone else's change", async () => {
  page = await stage.open("code/files");
  await lines(".editor-text").getByText("What a customer pays").waitFor();
  await inPage(({ repo }) => {
    // Makes the first save last long enough for the second to begin before it is done.
    repo.slow["cart/total.ts"] = 200;
  });
  await write("1");
  await page.keyboard.press("Control+s");
  // The caret still stands behind the "1", so the file now begins with "12". The second save must
  // compare the disk with what the first one wrote, not with the text as it was opened, or it
  // would ask about its own change.
  await page.keyboard.type("2");
  await page.keyboard.press("Control+s");
  await expect
    .poll(async () => (await asked("code:write")).map(([, text]) => String(text).slice(0, 2)))
    .toHaveLength(2);
  await expect.poll(() => button("Save").isDisabled()).toBe(true);
  expect(await page.locator(".file-question").count()).toBe(0);
  expect(await inPage(({ repo }) => repo.disk["cart/total.ts"]!.slice(0, 2))).toBe("12");
});

test("a file that comes late doesn't take the place of the one in the editor", async () => {
  page = await stage.open("code/files");
  await lines(".editor-text").getByText("What a customer pays").waitFor();
  await inPage(({ repo }) => {
    // LICENSE is asked for but not answered while the person leaves the view and comes back, which
    // puts total.ts in the editor.
    repo.slow.LICENSE = 60_000;
  });
  await page.getByRole("treeitem", { name: "LICENSE" }).click();
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await page.getByRole("group", { name: "Editing cart/total.ts" }).waitFor();
  await inPage(({ repo }) => {
    repo.slow = {};
  });
  // The tab tells that the late file has arrived. Only from here on does it mean anything that
  // total.ts is still in the editor.
  await page.getByRole("tab", { name: "LICENSE" }).waitFor();
  await page.getByRole("group", { name: "Editing cart/total.ts" }).waitFor();
  await lines(".editor-text").getByText("What a customer pays").waitFor();
  await page.getByRole("tab", { name: "LICENSE" }).click();
  await lines(".editor-text").getByText("// LICENSE").waitFor();
});

test("unsaved edits outlive the view, and go only when the person says so", async () => {
  page = await stage.open("code/files");
  await lines(".editor-text").getByText("What a customer pays").waitFor();
  await write("// mine\n");
  // Going to the other tab and back takes the editor away and builds the view again; the edit has
  // to come through that.
  await page.getByRole("tab", { name: "Changes", exact: true }).click();
  await page.getByRole("tab", { name: "Files", exact: true }).click();
  await lines(".editor-text").getByText("// mine").waitFor();
  await page.getByTitle("Unsaved changes").waitFor();
  await button("Close total.ts").click();
  await page.getByRole("alert").getByText("Discard unsaved changes to total.ts?").waitFor();
  await button("Keep editing").click();
  // The key has to raise the same question as the close button did, since "Discard" is pressed
  // below without another press on close.
  await page.keyboard.press("Control+w");
  // The last word on what is kept for later: a path with the edited and the saved text, or with
  // null once the edits are gone.
  const kept = async () => (await asked("code:keep-unsaved")).at(-1);
  await expect
    .poll(kept)
    .toEqual(["cart/total.ts", { text: expect.stringMatching(/^\/\/ mine/), saved: expect.any(String) }]);
  await button("Discard").click();
  await page.getByText("Pick a file to edit it").waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Filter files");
  // A window that ends now must not bring it back.
  expect(await kept()).toEqual(["cart/total.ts", null]);
});

test("a picture shows as one, and a text's pictures are looked for beside it", async () => {
  page = await stage.open("code/plain");
  await inPage(({ repo }) => {
    // Both paths are relative to docs/. The first is asked for as docs/img/receipt.png, and the
    // second goes out as docs/../plan.svg, joined but not shortened.
    repo.disk["docs/guide.md"] = "![The receipt](img/receipt.png) ![The plan](../plan.svg)";
    repo.files.push("docs/guide.md");
  });
  await button("Refresh the file list").click();
  await page.getByLabel("Filter files").fill("receipt");
  await page.getByRole("treeitem", { name: "receipt@2x.png" }).click();
  await page.getByRole("img", { name: "receipt@2x.png" }).waitFor();
  // The picture was shown without its file being read as text.
  expect(await asked("code:read")).toEqual([]);
  await page.getByLabel("Filter files").fill("guide");
  await page.getByRole("treeitem", { name: "guide.md" }).click();
  await button("Preview").click();
  await page.getByRole("img", { name: "The receipt" }).waitFor();
  expect(await asked("read-image")).toEqual([["docs/img/receipt.png"]]);
  expect((await asked("file:image")).at(-1)).toContain("docs/../plan.svg");
});

test("what is not text can be read but not typed into, and an archive isn't shown", async () => {
  page = await stage.open("code/plain");
  await inPage(({ repo }) => {
    // U+FFFD is what decoding leaves in place of bytes that aren't UTF-8. LICENSE has it among
    // plain words and can still be read; README.md has control characters as well and is refused,
    // whatever its name promises.
    repo.disk.LICENSE = "latin \uFFFD text";
    repo.disk["README.md"] = "PK\x03\0\uFFFD";
  });
  await page.getByRole("treeitem", { name: "README.md" }).click();
  await page.getByText("This file isn’t text in UTF-8, so it can’t be shown here.").waitFor();
  expect(await lines(".editor-text").isVisible()).toBe(false);
  await page.getByRole("treeitem", { name: "LICENSE" }).click();
  await page.getByText("read only").waitFor();
  // This would go in at the very start, so a text that still begins with "latin" took nothing.
  await write("x");
  expect(await lines(".editor-text").textContent()).toMatch(/^latin/);
});

test("what is typed while a file opens is written into it; one without text leaves the keyboard where it was", async () => {
  page = await stage.open("code/plain");
  await inPage(({ repo }) => {
    repo.disk["notes.txt"] = "one";
    repo.disk["README.md"] = "PK\x03\0\uFFFD";
    repo.files.push("notes.txt");
  });
  await button("Refresh the file list").click();
  const archive = page.getByRole("treeitem", { name: "README.md" });
  await archive.click();
  await page.getByText("This file isn’t text").waitFor();
  expect(await archive.evaluate((row) => row.contains(document.activeElement))).toBe(true);
  // Answers to reads are held back from here until `reads()` is called, so both files are still
  // opening while the keys come.
  const reads = await holdAnswer(page, "code:read");
  await page.getByRole("treeitem", { name: "LICENSE" }).click();
  // These keys belong to LICENSE and the next ones to notes.txt. Each file has to get its own,
  // also when the person has moved on before it opened.
  await page.keyboard.type("First ");
  await page.getByRole("treeitem", { name: "notes.txt" }).click();
  await page.keyboard.type("Zero, ");
  await reads();
  await lines(".editor-text").getByText("Zero, one").waitFor();
  // The caret has to stand behind what was typed early: "Zero, " before "one", then "and " between
  // the two.
  await page.keyboard.type("and ");
  await lines(".editor-text").getByText("Zero, and one").waitFor();
  await page.getByRole("tab", { name: "LICENSE" }).click();
  await lines(".editor-text").getByText("First").waitFor();
});
