// The real program explains with a diagram; two of its boxes are picked, drawn on and asked about.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openChat, openShop } from "./shop";

/**
 * The same text goes into way.md and is later looked for, character by character, in the prompt.
 * Cart and Stock are A and C, two boxes that no arrow joins directly.
 */
const SOURCE = "flowchart LR\n  A[Cart] --> B[Checkout]\n  B --> C[Stock]\n  B --> D[Mail]";

let app: RunningApp;
let model: Model;
let home: string;
let id: string;

const page = () => app.page;
/**
 * Runs the function again every 100 ms until the matcher holds, and fails after 40 seconds. It has
 * to be awaited, or the test goes on before the check is done.
 */
const soon = (what: () => Promise<unknown>) => expect.poll(what, { timeout: 40_000, interval: 100 });
const shoot = (name: string) =>
  process.env.SHOTS ? page().screenshot({ path: join(process.env.SHOTS, `real-diagram-${name}.png`) }) : undefined;

beforeAll(async () => {
  const files = { "way.md": `So it goes:\n\n\`\`\`mermaid\n${SOURCE}\n\`\`\`\n` };
  // With Bash allowed, the cat runs without a permission question, which this test has no step to
  // answer.
  const shop = await openShop({ files, settings: { permissions: { allow: ["Bash"] } } });
  ({ home, model, app } = shop);
  ({ id } = await openChat(app, shop.project));
});
afterAll(() => closeShop({ app, model, home }));

test("boxes of a diagram are asked about, and the agent hears which", async () => {
  const ask = 'call Bash {"command":"cat way.md","description":"Read it"}\nthen\nsay RESULT';
  await app.ask((qm, agent, words) => qm.chatSend(agent, words), id, ask);
  const drawing = page().locator(".chat:visible .diagram-drawing svg");
  await drawing.waitFor({ timeout: 40_000 });
  await drawing.getByText("Cart").click();
  await drawing.getByText("Stock").click();
  await shoot("picked");
  await page().getByRole("button", { name: "Ask about them" }).click();
  // The message box has the keyboard.
  await page().keyboard.type("say fine, why these two?");
  await shoot("asked");
  await page().keyboard.press("Enter");
  await soon(async () => model.requests.at(-1)!.prompt).toContain("picked these boxes in the diagram");
  expect(model.requests.at(-1)!.prompt).toContain("Cart, Stock.");
  expect(model.requests.at(-1)!.prompt).toContain(SOURCE);

  await page().getByRole("button", { name: "Expand" }).first().click();
  await shoot("large");
  await page().getByRole("button", { name: "Draw", exact: true }).click();
  const canvas = (await page().getByRole("img", { name: "Picture being edited" }).boundingBox())!;
  // The box gives the canvas corner in the page, so the stroke goes from 20,20 to 200,60 inside
  // it. The five steps send several move events while the button is down, not one jump.
  await page().mouse.move(canvas.x + 20, canvas.y + 20);
  await page().mouse.down();
  await page().mouse.move(canvas.x + 200, canvas.y + 60, { steps: 5 });
  await page().mouse.up();
  await page().getByRole("button", { name: "Save", exact: true }).click();
  // The picture has to be there before Enter, or the message could leave without it.
  await page().getByRole("button", { name: "Preview diagram.png" }).waitFor();
  await page().locator(".chat:visible .cm-content").click();
  await page().keyboard.type("say seen");
  await shoot("drawn");
  await page().keyboard.press("Enter");
  await soon(async () => model.requests.at(-1)!.prompt).toMatch(/attachments\/\S*diagram\S*\.png/);
  // The match begins at a slash and ends with the file name, so it is the absolute path the agent
  // was given, and it must lead to a file on disk.
  const [path] = /\/\S*attachments\/\S*diagram\S*\.png/.exec(model.requests.at(-1)!.prompt)!;
  expect(existsSync(path!)).toBe(true);
});
