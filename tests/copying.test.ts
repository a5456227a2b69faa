// What reaches the clipboard from a drawn reply, and which of its paths become links.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { onStage } from "./support/stage";

const stage = onStage();
/**
 * One page serves the whole file. The table and both link tests begin by replacing the content of
 * #reply, so none leans on markup that an earlier one left there.
 */
let page: Page;

beforeAll(async () => {
  page = await stage.open("reply/empty");
});

/** Copies what lies between the marks "[" and "]" of a reply, or all of it. */
async function copied(html: string): Promise<string> {
  return page.evaluate(async (markup) => {
    const reply = document.querySelector("#reply")!;
    reply.innerHTML = markup;
    const range = document.createRange();
    // The range starts as the whole reply, so a row without marks copies everything. A mark then
    // moves just its own end.
    range.selectNodeContents(reply);
    const walker = document.createTreeWalker(reply, NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
      const start = node.data.indexOf("⟦");
      if (start >= 0) {
        // The mark is cut out before the offset is used, and the end is searched in the shortened
        // text. In the first row ⟦ sits at 11 and ⟧ at 18; once ⟦ is gone, ⟧ is found at 17, and
        // 11 to 17 holds exactly the expected code.
        node.deleteData(start, 1);
        range.setStart(node, start);
      }
      const end = node.data.indexOf("⟧");
      if (end >= 0) {
        node.deleteData(end, 1);
        range.setEnd(node, end);
      }
    }
    getSelection()!.removeAllRanges();
    getSelection()!.addRange(range);
    const data = new DataTransfer();
    // A copy event made by a script leaves the real clipboard alone, so the text is read back from
    // this DataTransfer. The event bubbles to reach listeners above the reply. If no listener
    // writes, the result is an empty string.
    reply.dispatchEvent(new ClipboardEvent("copy", { clipboardData: data, bubbles: true, cancelable: true }));
    return data.getData("text/plain");
  }, html);
}

// The form depends on what is picked: words within a paragraph come plain, whole paragraphs as
// Markdown. A code block alone has no fence, one next to words has. The list that starts at 5 is
// numbered from 1.
test.each([
  ["code alone", "<p>a</p><pre><code>if (x) {\n  ⟦y();\n}⟧\n</code><button>Copy</button></pre>", "y();\n}"],
  ["a whole code block", "<pre><button>Copy</button><code>a\n  b\n</code></pre>", "a\n  b"],
  [
    "the last code of a piece of a long reply",
    "<div><p>a</p><pre><code>⟦b\n  c\n</code></pre></div><div><p>⟧d</p></div>",
    "b\n  c",
  ],
  [
    "lines of a change",
    '<pre><span><i aria-hidden="true">-</i>⟦  a\n</span><span><i aria-hidden="true">+</i>    b⟧\n</span></pre>',
    "  a\n    b",
  ],
  ["a change that is asked about", "<pre><span><i data-aside>+ 4  </i>  a\n</span></pre>", "  a"],
  ["a part of a message", "<div data-typed>fix ⟦this:\n  a  <b>**b**</b>⟧</div>", "this:\n  a  **b**"],
  ["messages", "<p>One  two</p><div data-typed>fix:\n  a</div>", "One two\n\nfix:\n  a"],
  ["a task's mark", '<p>Did <button data-todo="4"><b>todo#4</b> <em>Pay</em></button>, next</p>', "Did todo#4, next"],
  ["words within a paragraph", "<p>One ⟦<b>bold</b>  and <code>code</code>⟧ word</p>", "bold and code"],
  [
    "paragraphs",
    '<p>One <b>bold</b> <i>it</i> <code>c d</code></p><p><a href="https://a.b">link</a></p>',
    "One **bold** *it* `c d`\n\n[link](https://a.b)",
  ],
  ["lists", '<ol start="5"><li>a<ul><li>b</li></ul></li><li>c</li></ol>', "1. a\n  - b\n2. c"],
  [
    "tables",
    "<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1|2</td><td>3</td></tr></tbody></table>",
    "| a | b |\n| --- | --- |\n| 1\\|2 | 3 |",
  ],
  ["quotes", "<blockquote><p>a</p><p>b</p></blockquote><h2>T</h2>", "> a\n>\n> b\n\n## T"],
  ["code among words", "<p>a</p><pre><code>b\n</code></pre><hr>", "a\n\n```\nb\n```\n\n---"],
])("%s", async (_what, html, text) => expect(await copied(html)).toBe(text));

test("paths that exist become links, and nothing else changes", async () => {
  const html = await page.evaluate(async () => {
    const reply = document.querySelector("#reply")!;
    reply.innerHTML =
      "<p>See src/a.ts, gone.ts and src/.</p><p><code>src/a.ts</code> <a href='#'>src/a.ts</a></p><pre>src/a.ts</pre>";
    const { linkify } = window as unknown as { linkify(root: Element, agentId: string): Promise<void> };
    await linkify(reply, "agent-0");
    // The list from querySelectorAll is fixed, so links can be replaced during the loop. Text such
    // as {file-link: a.ts} lets class and label be compared in one string.
    for (const link of reply.querySelectorAll(".file-link"))
      link.replaceWith(`{${link.className}: ${link.textContent}}`);
    return reply.innerHTML;
  });
  expect(html).toBe(
    "<p>See {file-link: a.ts}, gone.ts and {file-link folder-link: src}.</p>" +
      '<p><code>{file-link: a.ts}</code> <a href="#">src/a.ts</a></p><pre>src/a.ts</pre>',
  );
});

test("a path that was named before its file was there becomes a link", async () => {
  const links = await page.evaluate(async () => {
    const reply = document.querySelector("#reply")!;
    reply.innerHTML = "<p>I'll write notes/plan.md and later.md.</p>";
    // The texts go into a new array at each call, so the list taken first stays empty when the
    // page changes later.
    const named = () => [...reply.querySelectorAll(".file-link")].map((link) => link.textContent);
    const { linkify, lookForNamed, there } = window as unknown as {
      linkify(root: Element, agentId: string): Promise<void>;
      lookForNamed(agentId: string): Promise<void>;
      there: Record<string, string>;
    };
    await linkify(reply, "agent-0");
    const before = named();
    // This makes one of the two named paths exist. later.md gets no entry and has to stay plain
    // text.
    there["notes/plan.md"] = "markdown";
    await lookForNamed("agent-0");
    return [before, named()];
  });
  expect(links).toEqual([[], ["plan.md"]]);
});
