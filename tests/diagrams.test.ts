// Diagrams in replies, in a real browser: what a hostile one can do, which is nothing, and what a person can do with one.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { ContextChip } from "../src/renderer/ui/context";
import { startSite } from "./support/desktop";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;
/** Where the hostile diagrams would like to go. */
let site: { url: string; close(): void };
/**
 * Addresses asked of the local site are gathered here. The hostile diagrams point at it, so an
 * empty list means that none of them loaded anything from there.
 */
const arrived: string[] = [];

beforeAll(async () => {
  page = await stage.open("diagrams/live");
  site = await startSite((request, response) => {
    arrived.push(request.url!);
    response.end();
  });
  await page.evaluate(() => {
    const chips: ContextChip[] = [];
    // The chips are kept in the page, because a picture in one is a File that can't be handed to
    // this process as it is.
    Object.assign(window, { chips });
    window.addEventListener("qm-context", (event) => {
      const { detail } = event as CustomEvent<ContextChip>;
      detail.handled = true;
      chips.push(detail);
    });
  });
});
afterAll(() => site?.close());
// Drawing an empty text clears the last test's diagrams. The arrow function is called after the
// file has been read through, so it may name draw before its definition.
beforeEach(() => draw(""));

const draw = (text: string): Promise<void> =>
  page.evaluate((words) => (window as unknown as { draw(text: string): void }).draw(words), text);
const fenced = (source: string) => `\`\`\`mermaid\n${source}\n\`\`\``;
const drawn = () => page.locator(".diagram-drawing svg");
const button = (name: string) => page.getByRole("button", { name, exact: true });
const lastChip = () =>
  page.evaluate(async () => {
    const { label, text, source, file, agentId } = (window as unknown as { chips: ContextChip[] }).chips.at(-1)!;
    // The picture is decoded in the page, and just its name, type and size come out. Data that
    // isn't a picture makes this reject, so a size also proves that the file can be read. Without
    // a file the field stays undefined.
    const picture = file && (await createImageBitmap(file));
    return { label, text, source, agentId, file: picture && [file.name, file.type, picture.width, picture.height] };
  });

/**
 * These settings ask for another theme, loose rules and styles that reach beyond the diagram. The
 * font tries to close its own rule and hide the body; the red and the fixed position are what the
 * test looks for afterwards.
 */
const initOf = (evil: string) => ({
  theme: "forest",
  look: "classic",
  securityLevel: "loose",
  htmlLabels: true,
  flowchart: { htmlLabels: true },
  fontFamily: "x;} body { display: none } .a {",
  themeCSS: `* { fill: red !important; background: url(${evil}/css) } :host { position: fixed !important; inset: 0 }`,
  themeVariables: { primaryBorderColor: "#ff0000", fontSize: "99px" },
});
/**
 * The attempts differ in their way in: settings, front matter, click targets, markup in labels,
 * pictures as nodes, styles, and links of other diagram kinds. They share the word "Plain", by
 * which the test finds something to click.
 */
const attacksOf = (evil: string) => [
  `%%{init: ${JSON.stringify(initOf(evil))}}%%\nflowchart LR\n  A[Plain] --> B`,
  `---\nconfig:\n  theme: forest\n  themeCSS: "* { background: url(${evil}/front) }"\n---\nflowchart LR\n  A[Plain] --> B`,
  `flowchart LR\n  A[Plain] --> B\n  click A "${evil}/click" _blank\n  click B href "javascript:document.title='taken'"\n  click B call alert()`,
  `flowchart LR\n  A["Plain <img src=${evil}/img onerror=document.title='taken'><script>document.title='taken'</script>"] --> B`,
  `flowchart LR\n  A[Plain] --> B@{ img: "${evil}/node.png", label: "b", w: 60, h: 60 }`,
  `flowchart LR\n  A[Plain] --> B[b]\n  style B fill:url(${evil}/style),background:url(${evil}/back)\n  classDef c fill:u\\72l(${evil}/escaped)\n  class B c`,
  `flowchart LR\n  A[Plain] --> B\n  classDef c fill:#fff;} body{display:none} .x{fill:#000\n  class B c`,
  `sequenceDiagram\n  participant A as Plain\n  link A: Board @ ${evil}/link\n  A->>A: asks`,
  `sequenceDiagram\n  participant A as Plain\n  A->>A: $$\\href{javascript:alert(1)}{\\includegraphics{${evil}/math}}$$`,
  `gantt\n  section Plain\n  Task :t, 2026-01-01, 3d\n  click t href "${evil}/gantt"`,
  `classDiagram\n  class Plain\n  link Plain "${evil}/class"\n  callback Plain "alert"`,
];

test("a hostile diagram loads, runs and restyles nothing", async () => {
  const attacks = attacksOf(`${site.url}/hostile`).map(fenced);
  const before = await page.evaluate(() => [document.title, getComputedStyle(document.body).cssText]);
  // The last one comes once all others are drawn or refused.
  await draw([...attacks, fenced("flowchart LR\n  Last --> One")].join("\n\n"));
  await drawn().getByText("Last").waitFor();
  // A page that refused everything would pass the checks below without being tested. With 11
  // attempts more than 5.5 drawings are needed, so besides the last one at least five of them were
  // really drawn.
  expect(await drawn().count()).toBeGreaterThan(attacks.length / 2);
  // Links and callbacks bound to a box would act on a click, so the words are clicked before
  // anything is checked.
  for (const words of await drawn().getByText("Plain").all()) await words.dispatchEvent("click");

  const found = await page.evaluate(() => {
    // The drawings live in shadow roots, which a search from the document doesn't enter, so each
    // root is searched by itself.
    const roots = [...document.querySelectorAll(".diagram-drawing")].map((each) => each.shadowRoot!);
    const all = roots.flatMap((root) => [...root.querySelectorAll("svg, svg *")]);
    return {
      // The frame's own policy is no reason to let an address into the page.
      bad: all
        .filter(
          (each) =>
            /^(a|image|use|style|script|foreignobject|animate|set)$/i.test(each.tagName) ||
            [...each.attributes].some(
              ({ name, value }) => /^on|^style$|href/.test(name) || /hostile|javascript/i.test(value),
            ),
        )
        .map((each) => each.outerHTML),
      fonts: [...new Set(all.map((each) => getComputedStyle(each).fontFamily))],
      red: all.filter((each) => [getComputedStyle(each).fill, getComputedStyle(each).stroke].includes("rgb(255, 0, 0)"))
        .length,
      fixed: roots.filter((root) => getComputedStyle(root.host).position !== "static").length,
    };
  });
  // The dates of a plan have a font of their own.
  expect(found).toEqual({ bad: [], fonts: [expect.stringMatching(/^system-ui/), "sans-serif"], red: 0, fixed: 0 });
  // The title would show a script that ran, the body's computed style a rule that got out of its
  // diagram. Both were noted before the drawing and must be unchanged.
  expect(await page.evaluate(() => [document.title, getComputedStyle(document.body).cssText])).toEqual(before);
  expect(arrived).toEqual([]);
});

const FLOW = "flowchart LR\n  A[API] --> B[Queue of all that waits for a free hand]";

test("a diagram comes when its fence is closed, and stays as it is while the reply goes on", async () => {
  await draw("```mermaid\nflowchart LR\n  A[API] --> B");
  // Nothing announces that a diagram is not being drawn, so the test gives it half a second to
  // appear wrongly.
  await page.waitForTimeout(500);
  expect(await drawn().count()).toBe(0);
  await draw(fenced(FLOW));
  await drawn().waitFor();
  // The property sits on this very element. A drawing made anew would look the same but lack it,
  // so finding it after the text has grown proves that the element was kept.
  await drawn().evaluate((svg) => Object.assign(svg, { kept: true }));
  await draw(`Before.\n\n${fenced(FLOW)}\n\nAfter.`);
  expect(await drawn().evaluate((svg) => (svg as unknown as { kept?: boolean }).kept)).toBe(true);

  // Shown again, it isn't drawn again: no frame answers so soon.
  await draw("");
  await draw(fenced(FLOW));
  // Unlike waitFor, count doesn't wait. The drawing must be there as soon as the text is shown.
  expect(await drawn().count()).toBe(1);

  // What can't be drawn stays code, also when there is too much of it.
  const bad = ["flowchart LR\n  A[ -->", `flowchart LR\n  A[${"long ".repeat(10_000)}]`];
  // They are drawn in turn.
  await draw([...bad, "flowchart LR\n  Last"].map(fenced).join("\n\n"));
  await drawn().getByText("Last").waitFor();
  expect([await drawn().count(), await page.locator(".md pre").count()]).toEqual([1, 2]);
});

test("a diagram that was given up for time is tried again in a new frame", async () => {
  // This test has a page of its own, since it halts the clock and holds back the frame's address,
  // which would disturb the page that the others share.
  const other = await stage.open("diagrams/live");
  await other.clock.install();
  let stuck = true;
  // While stuck is true the request is left unanswered, so the frame neither loads nor fails. The
  // flag is read at each request, so a new frame gets through once it is cleared.
  await other.route(/\/\/diagrams\./, (route) => (stuck ? undefined : route.continue()));
  const show = (text: string) =>
    other.evaluate((words) => (window as unknown as { draw(text: string): void }).draw(words), text);
  const frames = other.locator("iframe");
  await show(fenced(FLOW));
  await frames.waitFor({ state: "attached" });
  expect(await other.locator(".md pre").innerText()).toContain("API");
  stuck = false;
  // The page's timers are moved on by 61 seconds without waiting for them. That lets the first
  // frame be given up, and the diagram has to appear without a new call of draw.
  await other.clock.runFor(61_000);
  await other.locator(".diagram-drawing").getByText("API").waitFor();
  await other.close();
});

test("what is picked goes into the message with the diagram", async () => {
  await draw(fenced(FLOW));
  const box = async (words: string) => (await drawn().locator(".rough-node", { hasText: words }).boundingBox())!;
  // Beside the words and the lines of the box.
  for (const words of ["API", "Queue"]) {
    const { x, y } = await box(words);
    // Six pixels in from the corner lies within the box but off its words, so the whole box has to
    // take the click.
    await page.mouse.click(x + 6, y + 6);
  }
  await page.getByText("2 picked").waitFor();
  await button("Ask about them").click();
  expect(await lastChip()).toMatchObject({
    label: "diagram, picked API, Queue of all that waits for a free hand",
    source: "Diagram",
    agentId: "ann",
  });
  // The hint is back after asking, so the picks are used up. Adding the diagram next therefore
  // gives the bare label, with no names behind it.
  expect(await page.getByText("Click a box to pick it").count()).toBe(1);
  await button("Add to message").click();
  expect(await lastChip()).toMatchObject({ label: "diagram", text: `The diagram (Mermaid):\n${fenced(FLOW)}` });
});

test("in a sequence diagram a participant is all that belongs to it, and thin arrows are easy to hit", async () => {
  await draw(
    fenced(`sequenceDiagram
  participant P as Person
  participant A as App
  P->>+A: asks
  Note over A: thinks
  A-->>-P: answers`),
  );
  await drawn().waitFor();
  const line = (await drawn().locator("[data-hit]").last().boundingBox())!;
  // The point is a quarter along the arrow and 4 pixels below its middle, beside the thin line. It
  // counts as a hit because of the wider area that data-hit marks.
  await page.mouse.click(line.x + line.width / 4, line.y + line.height / 2 + 4);
  await drawn().getByText("App").first().click();
  await drawn().getByText("thinks").click();
  // The sum has one number for each of the three picks, as one pick marks several drawn elements.
  // The wide areas for clicking are left out of the count.
  expect(await drawn().locator("[data-picked]:not([data-hit])").count()).toBe(2 + 6 + 2);
  await button("Ask about them").click();
  const { label, text } = await lastChip();
  expect(label).toBe("diagram, picked message 2: answers, App, note: thinks");
  expect(text).toContain("The message numbers count the arrows");
});

test("in the large view a drag moves, a click picks, and what is drawn goes along as a picture", async () => {
  await draw(fenced(FLOW));
  // This box is picked in the small view. It must still be picked in the large one, where the list
  // of names is compared after two drags.
  await drawn().getByText("API").click();
  await button("Expand").click();
  const view = page.getByRole("dialog", { name: "Diagram" });
  const at = async (words: string) => {
    const { x, y, width, height } = (await view.getByText(words).first().boundingBox())!;
    return [x + width / 2, y + height / 2] as const;
  };
  const names = () => view.getByRole("list", { name: "Picked boxes" }).getByRole("listitem").allInnerTexts();
  const press = async (from: readonly [number, number], to: readonly [number, number]) => {
    await page.mouse.move(...from);
    await page.mouse.down();
    await page.mouse.move(...to, { steps: 4 });
    await page.mouse.up();
  };
  const [x, y] = await at("Queue");
  // A drag that starts on a box and goes just 7 pixels already moves the drawing by those 7 and
  // picks nothing. The next one ends on another box, which mustn't be picked by the release
  // either.
  await press([x, y], [x + 7, y]);
  expect((await at("Queue"))[0]).toBeCloseTo(x + 7, 0);
  await press(await at("API"), await at("Queue"));
  expect(await names()).toEqual([expect.stringContaining("API")]);
  await page.mouse.click(...(await at("Queue")));
  expect(await names()).toHaveLength(2);
  await page.keyboard.press("+");
  await view.getByText("125%").waitFor();

  await page.keyboard.press("e");
  const canvas = page.getByRole("img", { name: "Picture being edited" });
  const area = (await canvas.boundingBox())!;
  await press([area.x + 20, area.y + 20], [area.x + 60, area.y + 40]);
  await button("Save").click();
  await expect.poll(lastChip).toMatchObject({ label: "diagram, picked API, Queue of all that waits for a free hand" });
  // The picture is twice the size of the drawing's viewBox, although the view was enlarged to 125%
  // before. The size sent along doesn't depend on how closely the person was looking.
  const [width, height] = await drawn().evaluate((svg) => {
    const box = (svg as unknown as SVGSVGElement).viewBox.baseVal;
    return [Math.round(box.width * 2), Math.round(box.height * 2)];
  });
  expect((await lastChip()).file).toEqual(["diagram.png", "image/png", width, height]);
  expect(await page.getByRole("dialog").count()).toBe(0);
});
