// The whole app with a stand-in agent program: the way to an agent from a phone, and the news of a newer version.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import readQr from "jsqr";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

const LINK = "https://claude.ai/code/session_01AbCdEfGhIjKlMnOpQrStUv";
/**
 * Read relative to the working directory, so the tests have to run from the project's root.
 */
const { version } = JSON.parse(readFileSync("package.json", "utf8"));

/**
 * Shared by both tests: the app and its one agent live on from the first to the second.
 */
let home: string;
let standins: Standins;
let app: RunningApp;
beforeAll(async () => {
  home = freshHome();
  const project = join(home, "My App");
  mkdirSync(project);
  // Has to be written before the app starts. The old seenVersion is what makes the running version
  // news.
  writeFileSync(join(home, "preferences.json"), JSON.stringify({ seenVersion: "0.1.0", setup: { done: true } }));
  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_CLAUDE_PROJECTS: join(home, "person/.claude/projects") });
  await app.ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    const { id } = await qm.addAgent(folder, {}, "ann");
    localStorage.setItem("qm.selected", id);
  }, project);
  await app.page.evaluate(() => localStorage.setItem("qm.officeHidden", "1"));
});
afterAll(async () => {
  // The start may have failed halfway, so either may be unset. The home goes last, once nothing
  // runs in it.
  await app?.quit();
  await standins?.close();
  await removeHome(home);
});

test("a newer version is told once, with what the changelog says about it", async () => {
  const { page } = app;
  const banner = page.getByText(`Updated to Quillmoor ${version}.`);
  await banner.waitFor();
  await page.getByRole("button", { name: "See what's new" }).click();
  const notes = page.getByRole("dialog", { name: "What's new" });
  const { notes: section } = await app.ask((qm) => qm.appInfo());
  // The section that the app shows must stand in the changelog word for word.
  expect(readFileSync("CHANGELOG.md", "utf8")).toContain(section!.body);
  expect((await notes.innerText()).length).toBeGreaterThan(20);
  await page.keyboard.press("Escape");
  await notes.waitFor({ state: "detached" });

  await page.reload();
  await page.getByRole("button", { name: "Settings" }).waitFor();
  // A count doesn't wait, so a banner that wrongly came back late gets time to appear first.
  await page.waitForTimeout(500);
  expect(await banner.count()).toBe(0);
});

/** What a phone's camera would read there. */
async function readFrom(page: Page): Promise<string | undefined> {
  const picture = (await page.screenshot()).toString("base64");
  // As text: a list of a million numbers keeps the driver busy for half a minute.
  const { pixels, width, height } = await page.evaluate(async (picture) => {
    const bytes = Uint8Array.from(atob(picture), (char) => char.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes], { type: "image/png" }));
    const context = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
    context.drawImage(image, 0, 0);
    const { data, width, height } = context.getImageData(0, 0, image.width, image.height);
    // This decoder makes one character of each byte and keeps the byte in the low eight bits: 0xFF
    // becomes U+F7FF. Encoding as latin1 outside the page cuts it back to 0xFF.
    return { pixels: new TextDecoder("x-user-defined").decode(data), width, height };
  }, picture);
  // Undefined if no code is found in the picture.
  return readQr(Uint8ClampedArray.from(Buffer.from(pixels, "latin1")), width, height)?.data;
}

test("with the office hidden an agent is put on the phone: its code is the link that its program printed", async () => {
  const { page } = app;
  const entry = async (name: RegExp) => {
    await page.getByRole("button", { name: "Conversation tools" }).click();
    await page.getByRole("menuitem", { name }).click();
  };
  await standins.run(1);
  await page.reload();
  await entry(/^Remote control/);
  await page.getByRole("button", { name: /urn on$/ }).click();
  // Turning it on starts the agent's program a second time, now with the option that carries its
  // name.
  const program = await standins.run(2);
  expect(program.option("--remote-control")).toBe("ann");
  await page.getByRole("button", { name: "Starting" }).waitFor();
  // The link arrives in two pieces, cut right after "session", and has to be put together again
  // before it can be offered.
  program.write(`\r\nContinue from your phone: ${LINK.slice(0, 30)}`);
  program.write(`${LINK.slice(30)}\r\n`);
  // Without exact, the name would also match longer ones that contain it.
  await page.getByRole("button", { name: "Remote", exact: true }).waitFor();

  await entry(/^Show QR code/);
  const panel = page.getByRole("dialog", { name: "Remote control for ann" });
  await panel.waitFor();
  // The picture is taken once and not retried, so the panel gets a moment to be fully drawn.
  await page.waitForTimeout(300);
  expect(await readFrom(page)).toBe(LINK);

  // The link is dead once its program has ended, and the code goes with it.
  await app.ask(async (qm) => qm.restartAgent((await qm.listAgents())[0]!.id));
  await panel.waitFor({ state: "detached" });
});
