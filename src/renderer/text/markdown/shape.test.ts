/*
 * Feeds small pieces of HTML to `shapeReply` and compares what comes out. The first table pairs an
 * input with its whole result, the second asks of single cells whether they count as numbers, and
 * the last test builds tables to see when a heading follows its column.
 */
import { expect, test } from "vitest";
import { shapeReply } from "./shape";

/**
 * The expected row has a `data-lang` that the command step doesn't write itself: a later
 * replacement in the same chain adds it. The code has to be passed in escaped.
 */
const row = (code: string) => `<pre class="cmd" data-lang="sh"><code class="language-sh">${code}</code></pre>`;
const note = (kind: string, title: string, words: string) =>
  `<div class="markdown-alert markdown-alert-${kind}"><p class="markdown-alert-title">${title}</p><p>${words}</p></div>`;

// Pairs with two equal sides guard what must stay as it is: capitals, a colon outside the bold,
// code that is no known program, and a lead with code of its own.
test.each([
  ["<p>Note: it waits.</p>", note("note", "Note", "It waits.")],
  ["<p><strong>Warning:</strong> it <em>fails</em>.</p>", note("warning", "Warning", "It <em>fails</em>.")],
  ["<p>NOTE: it waits.</p>", "<p>NOTE: it waits.</p>"],
  ["<p><strong>Note</strong>: it waits.</p>", "<p><strong>Note</strong>: it waits.</p>"],
  ["<p><code>git push</code> sends it.</p>", `${row("git push")}<p class="cmd-why">Sends it.</p>`],
  ["<p><code>total()</code> adds.</p>", "<p><code>total()</code> adds.</p>"],
  ["<p>Now run: <code>npm test &amp;&amp; ls</code>.</p>", `<p>Now run:</p>${row("npm test &amp;&amp; ls")}`],
  ["<p>In <code>a.ts</code> run: <code>npm test</code></p>", "<p>In <code>a.ts</code> run: <code>npm test</code></p>"],
  ["<p>First.</p><p>Then: <code>ls</code></p>", `<p>First.</p><p>Then:</p>${row("ls")}`],
  [
    '<pre><code class="language-bash">ls -la\n</code></pre>',
    '<pre class="cmd" data-lang="bash"><code class="language-bash">ls -la\n</code></pre>',
  ],
  [
    '<pre><code class="language-bash">ls\ncd ..\n</code></pre>',
    '<pre data-lang="bash"><code class="language-bash">ls\ncd ..\n</code></pre>',
  ],
  ['<pre><code class="language-Bash">ls\n</code></pre>', '<pre><code class="language-Bash">ls\n</code></pre>'],
  ["<li><strong>Cart</strong> adds</li>", '<li class="has-term"><strong class="term">Cart</strong> adds</li>'],
  ['<ol start="3"><li>c</li></ol>', '<ol start="3" style="counter-reset: step 2"><li>c</li></ol>'],
])("%s", (html, shaped) => expect(shapeReply(html)).toBe(shaped));

// "1.2.3" fails for its second point, "v2" for its first letter, and "3 files" because the word is
// no known unit.
test.each([
  ["1,234,567", true],
  ["\u22123.5", true],
  ["€12.50", true],
  ["40 ms", true],
  ["2 GiB", true],
  ["1.5×", true],
  ["<strong>20.00</strong>", true],
  ["1.2.3", false],
  ["v2", false],
  ["3 files", false],
  ["", false],
])("%j as a number: %s", (text, number) => {
  expect(shapeReply(`<td>${text}</td>`)).toBe(number ? `<td class="num">${text}</td>` : `<td>${text}</td>`);
});

test("a heading follows its column when every cell is a number", () => {
  // Takes the cells of each body row as HTML. Inside the map, `row` is such a string and hides the
  // helper of that name above.
  const table = (rows: string[]) =>
    `<table><thead><tr><th>Name</th><th>Size</th></tr></thead><tbody>${rows.map((row) => `<tr>${row}</tr>`).join("")}</tbody></table>`;
  const whole = table(["<td>a</td><td>1</td>", "<td>b</td><td>2</td>"]);
  expect(shapeReply(whole)).toContain('<th>Name</th><th class="num">Size</th>');
  // The second row has no cell under "Size", which counts as not a number.
  expect(shapeReply(table(["<td>a</td><td>1</td>", "<td>b</td>"]))).toContain("<th>Size</th>");
  // Without body rows nothing speaks for a column of numbers, so even a heading that reads "1"
  // stays plain.
  expect(shapeReply("<table><thead><tr><th>1</th></tr></thead></table>")).toBe(
    "<table><thead><tr><th>1</th></tr></thead></table>",
  );
});
