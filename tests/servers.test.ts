// The window of MCP servers over the real main process: a server is added, tried and taken out again, and what a project
// ships starts only as it was shown.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp, withoutOffice } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

let home: string;
let standins: Standins;
let app: RunningApp | undefined;
// The app goes first, as it works in the home that is removed next. It may be undefined when a
// test fails before the start.
afterEach(async () => {
  await app?.quit();
  await removeHome(home);
  await standins.close();
});

/** Leaves a file where it started, and has one tool. */
const SERVER = `
require("node:fs").writeFileSync(process.argv[2], "");
require("node:readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { id, method, params } = JSON.parse(line);
  if (id === undefined) return;
  const tools = [{ name: "look_up", description: "Looks something up.", inputSchema: { type: "object" } }];
  const result = method === "initialize"
    ? { protocolVersion: params.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: "shelf", version: "1" } }
    : { tools };
  console.log(JSON.stringify({ jsonrpc: "2.0", id, result }));
});`;

test("a server is added, tried, switched off and removed; a project's own runs only as it was shown", async () => {
  home = freshHome();
  const [own, shop] = [join(home, "person/.claude.json"), join(home, "shop")];
  mkdirSync(shop);
  writeFileSync(join(home, "server.cjs"), SERVER);
  // Runs under the same Node as the tests. The last argument is the file that the server writes
  // when it starts, so whether that file exists tells if this entry was ever run.
  const entry = (ran: string, more: object = {}) => ({
    command: process.execPath,
    args: [join(home, "server.cjs"), join(home, ran)],
    ...more,
  });
  // Writing the project's file again with another name changes the command, which is how the test
  // alters an entry between showing and running it.
  const shipped = (ran: string) =>
    writeFileSync(join(shop, ".mcp.json"), JSON.stringify({ mcpServers: { shipped: entry(ran) } }));
  shipped("first");

  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_NO_SETUP: "1" });
  await withoutOffice(app.page);
  const { page } = app;
  await app.ask((qm, folder) => qm.activateWorkspace(folder), shop);
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  await button("Playbook and tools").click();
  await page.getByRole("tab", { name: "MCP servers" }).click();

  await button("Add server…").click();
  // Typed without choosing a field, so it relies on the name field having the focus once the
  // dialog opens.
  await page.keyboard.type("shelf");
  const text = page.getByLabel("Entry (JSON)");
  await text.fill(JSON.stringify(entry("own", { env: { TOKEN: "hunter2-of-ann" } })));
  await button("Test connection").click();
  await page.getByText("Connected: 1 tool.").waitFor();
  // A test of the connection runs the entry but must not save it.
  expect(existsSync(own) && readFileSync(own, "utf8")).not.toContain("shelf");
  await button("Save").click();
  await button("Connect shelf").click();
  await page.getByRole("tab", { name: "Tools (1)" }).click();
  await button("Show look_up").waitFor();

  await page.getByRole("tab", { name: "Entry (JSON)" }).click();
  // The editor shows the secret masked, so from here on the text that gets saved holds dots in
  // place of the value.
  await expect.poll(() => text.inputValue()).toContain('"TOKEN": "••••••••"');
  await page.getByLabel("Name").fill("shelf-2");
  await button("Save").click();
  await page.getByRole("heading", { name: "shelf-2" }).waitFor();
  // Saved under a new name and with the dots in its text, the entry must still end up with the
  // real value on disk and not with the mask.
  expect(JSON.parse(readFileSync(own, "utf8")).mcpServers["shelf-2"].env).toEqual({ TOKEN: "hunter2-of-ann" });
  // Switching a server off is noted in the app's own policy file, which is read until the change
  // has arrived.
  await page.getByRole("switch", { name: "shelf-2 for Claude agents" }).first().click();
  await expect.poll(() => readFileSync(join(home, "tool-policy.json"), "utf8")).toContain('"off":["shelf-2"]');
  await button("Remove…").click();
  await button("Yes, remove it").click();
  await button("Open shelf-2").waitFor({ state: "detached" });

  await button("Open shipped").click();
  await button("Connect shipped").click();
  // The question shows the command with its arguments, and is open while the project's file
  // changes underneath it.
  await page.getByRole("alertdialog").getByText(join(home, "first")).waitFor();
  shipped("second");
  // Agrees to what was shown, `first`, while the file now says `second`. The run is refused, and
  // the entry has to be shown again.
  await button("Run it").click();
  await page.getByText("It runs only what you were shown").waitFor();
  await button("Connect shipped").click();
  await page.getByRole("alertdialog").getByText(join(home, "second")).waitFor();
  // Neither file exists, so showing an entry starts nothing, and the refused run started neither
  // the old command nor the new one.
  expect(["first", "second"].filter((ran) => existsSync(join(home, ran)))).toEqual([]);
  // Nothing has changed since this question opened, so the server starts and leaves `second`
  // behind. The "shelf 1" that follows is the name and version it reports itself.
  await button("Run it").click();
  await page.getByText("shelf 1 · connected in").waitFor();
  expect(existsSync(join(home, "second"))).toBe(true);
});
