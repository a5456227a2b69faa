// A form in a reply of the real program: refused, answered, and read again after a restart.
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let env: Record<string, string>;
let project: string;
let id: string;

const page = () => app.page;
const soon = (what: () => Promise<unknown>) => expect.poll(what, { timeout: 40_000, interval: 100 });
const say = (text: string) => app.ask((qm, agent, words) => qm.chatSend(agent, words), id, text);
const atRest = () => soon(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity)).toBe("idle");
const log = () => page().locator(".chat-log:visible");
/**
 * Looked up anew at each use, in the page of the app that runs now, so it still works after the
 * restart. The last form is the newest one.
 */
const form = () => page().locator(".chat:visible .form").last();
const told = () => model.requests.at(-1)!.prompt;
const shoot = (name: string) =>
  process.env.SHOTS ? page().screenshot({ path: join(process.env.SHOTS, `real-forms-${name}.png`) }) : undefined;

/**
 * A field and the button's action name the same path, so what is picked under /db is what the
 * button sends as db.
 */
const bound = (path: string) => ({ path });
/**
 * The list is flat and the tree is made by ids: root holds all, all holds title, db, key and go,
 * and go holds goText. An id that is changed here must be changed where it is named, too.
 */
const components = [
  { id: "root", component: "Card", child: "all" },
  { id: "all", component: "Column", children: ["title", "db", "key", "go"] },
  { id: "title", component: "Text", text: "Which database?", variant: "h3" },
  {
    ...{ id: "db", component: "ChoicePicker", label: "Database", variant: "mutuallyExclusive", value: bound("/db") },
    options: ["SQLite", "Postgres"].map((label) => ({ label, value: label.toLowerCase() })),
  },
  { id: "key", component: "TextField", label: "Password", variant: "obscured", value: bound("/key") },
  {
    ...{ id: "go", component: "Button", child: "goText", variant: "primary" },
    action: { event: { name: "choose", context: { db: bound("/db"), key: bound("/key") } } },
  },
  { id: "goText", component: "Text", text: "Use it" },
];
/**
 * The surface is created before it gets its components, and both messages must name the same
 * surfaceId.
 */
const messages = [{ createSurface: { surfaceId: "db" } }, { updateComponents: { surfaceId: "db", components } }];
const FORM = `I need two things:\n\n\`\`\`a2ui\n${JSON.stringify(messages)}\n\`\`\`\n`;

async function open(): Promise<void> {
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project);
  const known = await app.ask((qm) => qm.listAgents());
  // On the first call there is no agent and one is added. After the restart the known one is
  // taken, so that the test comes back to the conversation with the answered form.
  id = known[0]?.id ?? (await app.ask((qm, folder) => qm.addAgent(folder, {}, "ann"), project)).id;
  await page().reload();
  const ann = page().getByText("ann", { exact: true }).filter({ visible: true }).first();
  // The window remembers what stood open in it.
  await ann.or(log()).first().waitFor();
  // If the chat is open already after the reload, its log is there and the click is left out.
  if (!(await log().count())) await ann.click();
  await log().waitFor();
}

beforeAll(async () => {
  ({ home, project, model, env, app } = await openShop({ files: { "form.md": FORM } }));
  await open();
});
afterAll(() => closeShop({ app, model, home }));

test("a refused answer can be sent again as it was filled in; then it locks, also after a restart", async () => {
  await say('call Bash {"command":"cat form.md","description":"Read the form"}\nthen\nsay RESULT');
  await form().waitFor({ timeout: 40_000 });
  await atRest();
  await form().getByRole("radio", { name: "Postgres" }).check();
  await form().getByLabel("Password").fill("hunter2");
  await shoot("filled");

  // Sleep is what makes the answer be refused. The window has to show it before the button is
  // pressed, or the press could still count as one to an agent that is awake.
  await app.ask((qm, agent) => qm.sleepAgent(agent), id);
  await page().locator(".chat[data-asleep]:visible").waitFor();
  await form().getByRole("button", { name: "Use it" }).click();
  await page().locator(".chat-banner", { hasText: "Wake it first" }).waitFor();
  expect(await form().getByLabel("Password").inputValue()).toBe("hunter2");
  await shoot("refused");

  await app.ask((qm, agent) => qm.wakeAgent(agent), id);
  await page().locator(".chat:not([data-asleep]):visible").waitFor();
  // Nothing is filled in again before this second press, so the values checked below are those
  // from before the refusal.
  await form().getByRole("button", { name: "Use it" }).click();
  await soon(async () => told()).toContain('A2UI action "choose"');
  // The choice comes as a list even though only one can be picked, and with the option's value in
  // small letters, not its label. The password reaches the model as it was typed.
  expect(told()).toContain('"context":{"db":["postgres"],"key":"hunter2"}}}');
  const card = () => page().getByRole("article", { name: "Your answer to the form" });
  await atRest();
  await soon(() => page().locator(".msg.pending").count()).toBe(0);
  // Run before and after the restart, so the card, the choice and the lock must all come from what
  // was kept, not from the open window.
  const answered = async () => {
    expect(await card().innerText()).toMatch(/Which database\?[\s\S]*Database\s*Postgres\s*Password\s*••••••/);
    expect(await form().getByRole("radio", { name: "Postgres" }).isChecked()).toBe(true);
    expect(await form().getByRole("button", { name: "Use it" }).isDisabled()).toBe(true);
    // The markup is searched, not just the visible text, so a password left in an attribute would
    // be found as well.
    expect(await page().locator(".chat:visible").innerHTML()).not.toContain("hunter2");
  };
  await answered();
  await shoot("answered");
  await app.quit();
  // The same home and env let the new app find what the first one stored.
  app = await startApp(home, env);
  await open();
  await card().waitFor({ timeout: 40_000 });
  await answered();
});
