// What the office shows while the real agent program works: who is there, who comes by car, and what they do.
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let home: string;
let model: Model;
let app: RunningApp;

beforeAll(async () => {
  const shop = await openShop({ office: true });
  ({ home, model, app } = shop);
  await app.ask((qm, folder) => qm.activateWorkspace(folder), shop.project);
  await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), shop.project);
  await app.page.reload();
});
afterAll(() => closeShop({ app, model, home }));

const LONG = { timeout: 60_000 };

/** What the office publishes on its element. */
const shown = <T>(name: string): Promise<T> =>
  app.page.$eval(".stage", (stage, key) => JSON.parse(stage.getAttribute(`data-${key}`) ?? "null"), name);
const crew = () => shown<unknown[]>("crew");
const visits = () => shown<{ key: string; rider: string }[]>("visits");
const books = async () => (await shown<{ agentId: string }[] | null>("books"))?.map(({ agentId }) => agentId);
const role = () => app.page.locator(".roster-row .role").innerText();

test("a subagent comes by car when one starts, and is gone when it has ended; so is an agent that sleeps", async () => {
  // Without the keyboard's focus the office draws a few frames a second only, and everybody is slow.
  const browser = await app.page.context().newCDPSession(app.page);
  await browser.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  const [agent] = await app.ask((qm) => qm.listAgents());
  const { id } = agent!;
  await expect.poll(books, LONG).toEqual([id]);
  expect([await crew(), await visits(), await role()]).toEqual([[], [], "senior"]);

  // The subagent stays until its command is answered.
  await app.page.evaluate("qm.onPermission((card) => Object.assign(window, { card }))");
  const prompt = 'call Bash {"command":"touch made.txt","description":"Make a file"}\nthen\nsay done';
  const task = { description: "Look", subagent_type: "general-purpose", prompt };
  const text = `call Agent ${JSON.stringify(task)}\nthen\nsay sent`;
  // It is said for a second only.
  const help = app.page.waitForSelector('.stage[data-shouts*="HELP!"]', LONG);
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
  await help;
  await expect.poll(visits, LONG).toMatchObject([{ rider: "inside" }]);
  const { key } = (await visits())[0]!;
  expect(await crew()).toMatchObject([{ key, seat: 0, subagents: 1 }]);
  expect([key.startsWith(`${id}/`), await role()]).toEqual([true, "boss"]);

  await expect.poll(() => app.page.evaluate("Boolean(window.card)"), LONG).toBe(true);
  await app.page.evaluate('qm.decide(card.id, "allow")');
  await expect.poll(visits, LONG).toEqual([]);
  expect([await crew(), await role()]).toEqual([[], "senior"]);
  await app.ask((qm, id) => qm.sleepAgent(id), id);
  await expect.poll(books, LONG).toEqual([]);
});
