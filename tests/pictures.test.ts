// A picture that is pasted, drawn on and sent, in the whole app: what was blacked out reaches no agent.
import { mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp, withoutOffice } from "./support/app";
import { coloursIn } from "./support/picture";
import { type Standin, type Standins, startStandins } from "./support/standins";

/**
 * Base64 text of a small picture. The first test writes its decoded bytes under `.png` names, and
 * the spreadsheet test turns it into bytes inside the page.
 */
const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let home: string;
let standins: Standins;
let app: RunningApp;
let page: Page;
let agent: string;
let program: Standin;

beforeAll(async () => {
  home = freshHome();
  mkdirSync(join(home, "shop"));
  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_NO_SETUP: "1" });
  page = app.page;
  await app.ask((qm, folder) => qm.activateWorkspace(folder), join(home, "shop"));
  agent = await app.ask(async (qm, folder) => (await qm.addAgent(folder, {}, "mira")).id, join(home, "shop"));
  program = await standins.run(1);
  await withoutOffice(page);
  await page.getByRole("navigation", { name: "Agents" }).getByText("mira", { exact: true }).first().click();
  await page.locator(".composer .cm-content").waitFor();
});
afterAll(async () => {
  await removeHome(home);
  await standins.close();
});

/**
 * Full paths of what is stored for the agent, without names that start with a dot. `readdirSync`
 * throws when the folder is missing, so call this only after something was attached; several tests
 * delete the folder when they are done.
 */
const copies = () => {
  const folder = join(home, "attachments", agent);
  const names = readdirSync(folder).filter((name) => !name.startsWith("."));
  return names.map((name) => join(folder, name));
};

/** Pastes a white picture of 400 × 300 with a red secret from 100, 100 to 300, 150; with noise around it its file is large. */
const paste = (noisy = false) =>
  page.locator(".composer .cm-content").evaluate(async (box, noisy) => {
    const canvas = document.createElement("canvas");
    Object.assign(canvas, { width: 400, height: 300 });
    const context = canvas.getContext("2d")!;
    // The ground is painted opaque so that colours can be counted exactly: 400 × 300 is 120,000
    // pixels, less 200 × 50 = 10,000 red ones, which leaves 110,000 white.
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, 400, 300);
    if (noisy) {
      const noise = context.getImageData(0, 0, 400, 300);
      // Three of four bytes are random colour; the fourth is alpha and stays 255, so that no pixel
      // is see-through. The height follows from the length of the data.
      context.putImageData(
        new ImageData(
          noise.data.map((_, i) => (i % 4 < 3 ? Math.random() * 255 : 255)),
          400,
        ),
        0,
        0,
      );
    }
    // The red is painted after the noise, so it stays pure and can be counted as "255,0,0" in both
    // kinds of picture.
    context.fillStyle = "#ff0000";
    context.fillRect(100, 100, 200, 50);
    const png = await new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!)));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([png], "shot.png", { type: "image/png" }));
    box.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, noisy);

/**
 * Reads the stored file from the disk in the test's own process; the page only does the decoding.
 * So this judges what was really written, not what the app shows.
 */
const look = (file: string) => coloursIn(page, readFileSync(file).toString("base64"));

const canvas = () => page.getByRole("img", { name: "Picture being edited" });
/** Where a spot of the picture is on the screen. */
async function at(x: number, y: number): Promise<[number, number]> {
  // Measured anew on each call, since zooming changes the box. If the canvas is shown 800 wide
  // with its left edge at 10, then x = 100 is at 10 + 100 × 800 / 400 = 210.
  const { x: left, y: top, width, height } = (await canvas().boundingBox())!;
  return [left + (x * width) / 400, top + (y * height) / 300];
}
async function drag(from: [number, number], to: [number, number]) {
  await page.mouse.move(...(await at(...from)));
  await page.mouse.down();
  // The steps give the editor moves in between, as a hand would, and not one jump to the end.
  await page.mouse.move(...(await at(...to)), { steps: 3 });
  await page.mouse.up();
}
const button = (name: string) => page.getByRole("dialog").getByRole("button", { name, exact: true });

test("a picture that no mention brings along, for its name or size, goes as a copy, and one that is none doesn't go", async () => {
  // The text PIXEL stands for the decoded picture and is swapped for it when the file is written;
  // the other texts are written as they are. The first name has a space and a hash, and the last
  // two files can't be shown as pictures.
  const files = { "issue #12.png": "PIXEL", "large.png": "PIXEL", "empty.png": "", "cut off.png": "\x89PNG" };
  const paths = Object.entries(files).map(([name, text]) => {
    const path = join(home, name);
    writeFileSync(path, text === "PIXEL" ? Buffer.from(PIXEL, "base64") : text);
    // Making a file longer this way fills it with zero bytes. The picture at its start is
    // untouched, but the file now has 300,000 bytes.
    if (name === "large.png") truncateSync(path, 300_000);
    return path;
  });
  await page.locator('.composer input[type="file"]').setInputFiles(paths);
  const attached = page.getByRole("list", { name: "Attached files" });
  await attached.getByText("issue #12.png").waitFor();
  const refused = "empty.png is empty, so it can't be sent. cut off.png can't be read, so it can't be sent.";
  await page.getByText(refused).waitFor();
  expect(await attached.getByRole("listitem").count()).toBe(2);
  // The pattern takes away everything up to the last digits followed by a dash, folder included.
  // What is left shows that the space and the hash each became an underscore, and that the large
  // file was stored as WebP.
  expect(copies().map((path) => path.replace(/.*\d+-/, ""))).toEqual(["issue__12.png", "large.webp"]);
  for (const name of ["issue #12.png", "large.png"]) await page.getByRole("button", { name: `Remove ${name}` }).click();
  // Without this, the next test that lists the copies would count these too.
  rmSync(join(home, "attachments", agent), { recursive: true });
});

test("a file that is dropped into the chat is attached, and one that misses it doesn't open in its place", async () => {
  // Hides the outer `drag` inside this test. It gives back whether the app called
  // `preventDefault`; if nobody does, a browser may open a dropped file in place of the page.
  const drag = (type: string, selector: string) =>
    page.evaluate(
      ([type, selector]) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File(["1"], "prices.csv"));
        const event = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
        document.querySelector(selector)!.dispatchEvent(event);
        return event.defaultPrevented;
      },
      [type, selector] as const,
    );
  expect(await drag("dragover", "header")).toBe(true);
  expect(await drag("drop", ".chat:not([hidden]) .chat-log")).toBe(true);
  await page.getByRole("button", { name: "Remove prices.csv" }).click();
  rmSync(join(home, "attachments", agent), { recursive: true });
});

test("copied cells of a spreadsheet come as their text, a copied file as itself", async () => {
  // Puts a text and a picture on the same clipboard event, as programs do that offer a copy in
  // several forms. Which of them the app takes is what the two calls below tell apart.
  const paste = (text: string, name: string) =>
    page.locator(".composer .cm-content").evaluate(
      async (box, [text, name, pixel]) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData("text/plain", text);
        const bytes = await (await fetch(`data:image/png;base64,${pixel}`)).arrayBuffer();
        clipboardData.items.add(new File([bytes], name, { type: "image/png" }));
        box.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
      },
      [text, name, PIXEL] as const,
    );
  await paste("Cart\t12\nMail\t3\n", "image.png");
  await expect
    .poll(() => page.locator(".composer .cm-content").getAttribute("data-text"))
    .toContain("Cart\t12\nMail\t3");
  expect(await page.getByRole("list", { name: "Attached files" }).count()).toBe(0);
  // The editor has to be empty again, because the last check expects that the second paste adds no
  // text.
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Backspace");
  // Here the text is just the path of the file that comes with it, so the file is attached and the
  // path isn't written into the message.
  await paste("/home/kim/receipt.png", "receipt.png");
  await page.getByRole("button", { name: "Remove receipt.png" }).click();
  expect(await page.locator(".composer .cm-content").getAttribute("data-text")).toBe("");
  rmSync(join(home, "attachments", agent), { recursive: true });
});

test("what was blacked out is in no file that the agent is given or could find", async () => {
  await paste();
  await page.getByRole("button", { name: "Preview shot.png" }).click();
  // There is one copy at this point. Its path is kept to show later that the file is gone and was
  // never named to the agent.
  const [original] = copies() as [string];
  expect((await look(original)).colors).toEqual({ "255,255,255": 110_000, "255,0,0": 10_000 });

  await page.keyboard.press("e");
  await canvas().waitFor();
  // As a narrowed window does, or a notification that leads elsewhere.
  const panel = page.locator("main > aside");
  await panel.evaluate((aside) => aside.toggleAttribute("hidden", true));
  // Nothing is marked yet, so there is nothing to save.
  expect(await button("Save").isDisabled()).toBe(true);
  await page.getByRole("radio", { name: "Hide (black out an area)" }).click();
  // Closer, from the far corner, and across pixels.
  await page.keyboard.press("+");
  // The area from 99.6 to 300.4 and from 99.6 to 150.4 covers its outermost pixels only in part.
  // Black blended with red or white there would show up as a third colour below.
  await drag([300.4, 150.4], [99.6, 99.6]);
  await button("Save").click();
  await canvas().waitFor({ state: "detached" });

  const [marked, ...others] = copies() as [string, ...string[]];
  expect([marked === original, others]).toEqual([false, []]);
  const { size, colors } = await look(marked);
  expect(size).toEqual([400, 300]);
  // Nothing of the red shows through, not even at the edges.
  expect(Object.keys(colors).sort()).toEqual(["0,0,0", "255,255,255"]);
  // The area touches pixels 99 to 300 across and 99 to 150 down, which is 202 × 52 = 10,504. The
  // limit of 11,016 leaves about one more pixel on each side, so the black can't spread far over
  // the rest.
  expect(colors["0,0,0"]).toBeLessThan(204 * 54);

  await panel.evaluate((aside) => aside.toggleAttribute("hidden", false));
  await page.locator(".composer .cm-content").click();
  await page.keyboard.type("What is wrong here?");
  await page.keyboard.press("Enter");
  // This has to come first: that the old path is in no prompt says something only once the prompt
  // with the new path has arrived.
  await program.until(({ prompts }) => prompts.some((prompt) => prompt.includes(marked)));
  expect(program.prompts.join()).not.toContain(original);
});

test("a large picture stays whole beside the copy that goes along, outlives the page, and both go when something in it is blacked out", async () => {
  rmSync(join(home, "attachments", agent), { recursive: true });
  await paste(true);
  await page.getByRole("button", { name: "Preview shot.png" }).waitFor();
  // The attachment has to come back from outside the page, since a reload drops all that its
  // scripts held.
  await page.reload();
  await page.getByRole("button", { name: "Preview shot.png" }).click();
  const before = copies().sort();
  expect(before.map((path) => path.replace(/.*\d+-/, ""))).toEqual(["shot.png", "shot.png.webp"]);
  // At least, not exactly: a pixel of the noise can be pure red by chance.
  expect((await look(before[0]!)).colors["255,0,0"]).toBeGreaterThanOrEqual(10_000);

  await page.keyboard.press("e");
  await canvas().waitFor();
  await page.getByRole("radio", { name: "Hide (black out an area)" }).click();
  await drag([301, 151], [99, 99]);
  await button("Save").click();
  await canvas().waitFor({ state: "detached" });
  const after = copies();
  expect(after.filter((path) => before.includes(path))).toEqual([]);
  // A colour that doesn't occur has no entry and counts as 0. A few red pixels are allowed because
  // the noise outside the black area may hold some.
  for (const path of after) expect((await look(path)).colors["255,0,0"] ?? 0).toBeLessThan(10);
  await page.getByRole("button", { name: "Remove shot.png" }).click();
});

test("marks are drawn, written, undone and left by mouse and keys", async () => {
  await paste();
  await page.getByRole("button", { name: "Preview shot.png" }).click();
  await page.getByRole("button", { name: "Draw" }).click();
  const save = button("Save");
  // The whole canvas as a string, so two equal strings mean the same pixels. `bare` is taken
  // before any mark and is what undoing and clearing must lead back to.
  const marks = () => canvas().evaluate((shown) => (shown as HTMLCanvasElement).toDataURL());
  const bare = await canvas().waitFor().then(marks);

  // A line that goes nowhere is none; a dot of the pen is one.
  await page.getByRole("radio", { name: "Line" }).click();
  await page.mouse.click(...(await at(50, 50)));
  await expect.poll(() => save.isDisabled()).toBe(true);
  // The arrow moves the choice from Line to the Pen beside it, so the same click in the same spot
  // now leaves a dot.
  await page.keyboard.press("ArrowLeft");
  await page.getByRole("radio", { name: "Pen", checked: true }).waitFor();
  await page.mouse.click(...(await at(50, 50)));
  await expect.poll(() => save.isEnabled()).toBe(true);
  await page.keyboard.press("Control+z");
  await expect.poll(async () => [await save.isDisabled(), await marks()]).toEqual([true, bare]);
  await page.keyboard.press("Control+Shift+Z");
  await expect.poll(marks).not.toBe(bare);
  await button("Clear all marks").click();
  await expect.poll(marks).toBe(bare);

  // Keys that are written do nothing else.
  await page.getByRole("radio", { name: "Text" }).click();
  await page.mouse.click(...(await at(20, 200)));
  // The plus and the "e" are keys that zoom and open the editor in other tests. In the text field
  // they must only be written; that zooming out is still disabled shows that the plus didn't zoom.
  await page.keyboard.type("1+1=2 e0");
  const text = page.getByRole("textbox", { name: "Text to add" });
  await expect.poll(() => text.inputValue()).toBe("1+1=2 e0");
  await expect.poll(() => button("Zoom out").isDisabled()).toBe(true);
  // With a text field open, Escape drops only the text and the editor stays. Further down, with no
  // field open, the same key leaves the editor.
  await page.keyboard.press("Escape");
  await expect.poll(async () => [await text.count(), await marks()]).toEqual([0, bare]);
  await page.mouse.click(...(await at(20, 200)));
  await page.keyboard.type("here");
  await page.keyboard.press("Enter");
  await expect.poll(async () => [await text.count(), await save.isEnabled()]).toEqual([0, true]);

  // The agent may fall asleep meanwhile.
  const before = copies();
  await app.ask((qm, id) => qm.sleepAgent(id), agent);
  await page.getByText("mira is asleep.").waitFor({ state: "attached" });
  await expect.poll(() => save.isEnabled()).toBe(true);
  await page.keyboard.press("Escape");
  await canvas().waitFor({ state: "detached" });
  // Leaving by Escape saves nothing: the same files are there as before, though Save was enabled.
  expect(copies()).toEqual(before);
});
