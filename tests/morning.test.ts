// A morning in the library, in the whole app: once by mouse, once by keyboard alone. Nothing changes but what was asked for.
import { lstatSync, mkdirSync, readdirSync, readFileSync, readlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { freshHome, openProject, type RunningApp, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

let home: string;
let standins: Standins;
let app: RunningApp | undefined;
afterEach(async () => {
  await app?.quit();
  await removeHome(home);
  await standins.close();
});

const skillText = (name: string) =>
  `---\nname: ${name}\ndescription: About ${name}\nallowed-tools: Read, Grep\n---\n\n# ${name}\n\nDo it well.\n`;

function write(files: Record<string, string>): void {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(home, path)), { recursive: true });
    writeFileSync(join(home, path), text);
  }
}

/** All files and links below a folder, with what they hold; the browser's own are none of ours. */
function below(folder: string): Record<string, string> {
  const found: Record<string, string> = {};
  for (const name of readdirSync(join(home, folder), { recursive: true }) as string[]) {
    if (/^\.(cache|config)/.test(name)) continue;
    const path = join(home, folder, name);
    const entry = lstatSync(path);
    if (entry.isSymbolicLink()) found[name] = `→ ${readlinkSync(path)}`;
    else if (entry.isFile()) found[name] = readFileSync(path, "utf8");
  }
  return found;
}

type Use = (control: Locator) => Promise<void>;

const byMouse: Use = (control) => control.click();

/** Goes there with Tab, and with the arrows through bars, lists and tabs; then presses it. */
const byKeyboard = (page: Page): Use =>
  async function press(control) {
    await control.waitFor();
    for (let step = 0; step < 200; step++) {
      const key = await control.evaluate((element) => {
        const active = document.activeElement!;
        if (active === element) return "Space";
        const group = active.closest('.list, [role="tablist"]');
        const isOneStop = (element as HTMLElement).tabIndex < 0;
        if (isOneStop && active.closest('[role="toolbar"]')?.contains(element)) return "ArrowRight";
        const isPick = element.matches(".pick-box") && active.parentElement === element.parentElement;
        if (group?.contains(element) && !isPick) return "ArrowDown";
        return active.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING ? "Shift+Tab" : "Tab";
      });
      await page.keyboard.press(key);
      if (key === "Space") return;
    }
    throw new Error(`The keyboard doesn't reach ${control}.`);
  };

test.each(["mouse", "keyboard"])("found, edited, linked, exchanged, removed and deleted by %s", async (hand) => {
  home = freshHome();
  write({
    "person/.claude/skills/house-style/SKILL.md": skillText("house-style"),
    "person/.claude/skills/house-style/words.md": "Say basket.\n",
    "person/.claude/skills/money/SKILL.md": skillText("money"),
    "person/.agents/skills/release-notes/SKILL.md": skillText("release-notes"),
    "person/.agents/skills/pdf-tools/SKILL.md": skillText("pdf-tools"),
    "person/.agents/skills/old-one/SKILL.md": skillText("old-one"),
    "person/.agents/skills/invoice/SKILL.md": skillText("invoice"),
    "library/skills/invoice/SKILL.md": skillText("invoice"),
    "shop/README.md": "A shop\n",
  });
  const before = below("person");
  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_NO_SETUP: "1" });
  await openProject(app, join(home, "shop"));
  const { page } = app;
  const use = hand === "mouse" ? byMouse : byKeyboard(page);
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const library = () => below("library/skills");
  const agents = (name: string) => `→ ${join(home, "person/.agents/skills", name)}`;

  await use(button("Playbook and tools"));
  await use(button("Import skills from device…"));
  await use(page.getByRole("checkbox", { name: /^Select all/ }));
  await use(button("Add 5 as links"));
  await page.getByText("Added 5.").waitFor();
  await use(button("Back to skills"));
  expect(library()["release-notes"]).toBe(agents("release-notes"));

  await use(button("Open house-style"));
  await use(button("Edit"));
  await page.getByLabel("Item description").fill("writing words that customers read");
  await page.keyboard.press("Control+Enter");
  await page.getByText("Saved house-style.").waitFor();

  await use(button("Open release-notes"));
  const outside = page.getByRole("switch", { name: "Linked into Claude (outside the app)" });
  const linked = join(home, "person/.claude/skills/release-notes");
  await use(outside);
  await expect.poll(() => outside.isChecked()).toBe(true);
  expect(lstatSync(linked).isSymbolicLink()).toBe(true);
  await use(outside);
  await expect.poll(() => outside.isChecked()).toBe(false);
  await use(page.getByRole("switch", { name: "Linked into This project (Claude Code)" }));
  await expect.poll(() => Object.keys(below("shop"))).toContain(".claude/skills/release-notes");

  await use(page.getByRole("button", { name: /^Global/ }));
  await page.getByText("It is not linked into any of those folders.").waitFor();
  await use(page.getByRole("button", { name: /^This project/ }));
  await use(page.getByRole("alertdialog").getByRole("button", { name: "Remove" }));
  await expect.poll(() => Object.keys(below("shop"))).toEqual(["README.md"]);

  await use(button("Open invoice"));
  await use(button("Use the original, delete the copy"));
  await expect.poll(() => library().invoice).toBe(agents("invoice"));

  await use(button("Select…"));
  for (const name of ["money", "pdf-tools"]) await use(page.getByLabel(`Select ${name}`));
  await use(button("Remove 2"));
  await use(button("Yes, remove 2"));
  await page.getByText("Removed 2.").waitFor();
  await use(button("Back to skills"));

  await use(button("Open old-one"));
  await use(page.getByRole("button", { name: /^Delete…/ }));
  await use(page.getByRole("alertdialog").getByRole("button", { name: /^Delete/ }));
  await button("Open old-one").waitFor({ state: "detached" });

  const { ".agents/skills/old-one/SKILL.md": _gone, ...left } = before;
  const edited = skillText("house-style").replace("About house-style", "writing words that customers read");
  expect(below("person")).toEqual({ ...left, ".claude/skills/house-style/SKILL.md": edited });
  const ofTheApp = ["quillmoor-guide", "preview-browser"];
  const own = readdirSync(join(home, "library/skills")).filter((id) => !ofTheApp.includes(id));
  expect(own.sort()).toEqual(["house-style", "invoice", "release-notes"]);
});
