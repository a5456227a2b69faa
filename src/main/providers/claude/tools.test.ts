import { expect, test } from "vitest";
import { tools } from "./tools";

test("the program's lists are read, without the secrets in addresses and arguments", () => {
  const servers = `Checking MCP server health…

docs: https://ann:pw@docs.test/mcp?key=abc (HTTP) - ✔ Connected
local: node a - b.js - ✘ Failed to connect
db: npx db --api-key k1 --header Authorization: Bearer b1 --token=t1 postgres://ann:pw@db.test/ - ✔ Connected
new one: npx -y x - ⏸ Pending approval
No MCP servers configured.`;
  const plugins = '[{"id":"a@b","version":"1.0","scope":"user","enabled":true},{"id":"c"}]';
  expect(tools.parse(servers, plugins)).toEqual({
    mcp: [
      {
        name: "docs",
        target: "https://ann:••••••••@docs.test/mcp?key=•••••••• (HTTP)",
        health: "ok",
        status: "Connected",
      },
      { name: "local", target: "node a - b.js", health: "failed", status: "Failed to connect" },
      {
        name: "db",
        target:
          "npx db --api-key •••••••• --header Authorization: •••••••• --token=•••••••• postgres://ann:••••••••@db.test/",
        health: "ok",
        status: "Connected",
      },
      { name: "new one", target: "npx -y x", health: "attention", status: "Pending approval" },
    ],
    plugins: [
      { id: "a@b", version: "1.0", scope: "user", enabled: true },
      { id: "c", version: "", scope: "", enabled: false },
    ],
  });
  expect(tools.parse("", "broken").plugins).toEqual([]);
});

test("a change becomes the program's own command, and no name is taken for an option", () => {
  const add = { kind: "mcp-add-stdio", name: "db", command: " db ", args: ["--port", "1"] };
  expect(tools.manage(add)).toEqual(["mcp", "add", "--scope", "local", "db", "--", "db", "--port", "1"]);
  expect(tools.manage({ kind: "plugin-enable", id: "a@b" })).toEqual(["plugin", "enable", "a@b"]);
  expect(() => tools.manage({ kind: "mcp-remove", name: "--all" })).toThrow('"--all" is not a valid name.');
  expect(() => tools.manage({ kind: "plugin-marketplace", id: "x" })).toThrow("can't be changed");
});
