import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { usualKeys } from "../fixture";
import { boundKeys } from "./boundKeys";

const chat = (bindings: object) => JSON.stringify({ bindings: [{ context: "Chat", bindings }] });
const newline = { enter: "chat:newline" };

test.each([
  ["no file", undefined, "\r"],
  ["one that is no JSON", "{", "\r"],
  ["Enter left as it is", chat({ "ctrl+s": "chat:submit" }), "\r"],
  ["another key", chat({ ...newline, "ctrl+s": "chat:submit" }), "\x1b[115;5u"],
  ["Enter with another one", chat({ ...newline, "Shift+Enter": "chat:submit" }), "\x1b[13;2u"],
  ["two keys, one after the other", chat({ ...newline, "ctrl+x tab": "chat:submit" }), "\x1b[120;5u\t"],
  ["no key that can be pressed here", chat({ ...newline, f5: "chat:submit" }), "\r"],
  ["another place", chat({}).replace("Chat", "Settings").replace("{}", JSON.stringify(newline)), "\r"],
])("key bindings with %s", async (_what, file, key) => {
  const dir = mkdtempSync(join(tmpdir(), "keys-"));
  if (file) writeFileSync(join(dir, "keybindings.json"), file);
  expect(await boundKeys(dir)).toEqual({ ...(await usualKeys()), submit: key });
  rmSync(dir, { recursive: true });
});

test("the keys that lead to the next mode, and stop", async () => {
  const dir = mkdtempSync(join(tmpdir(), "keys-"));
  const own = { "shift+tab": null, "ctrl+q": "chat:cycleMode", escape: null, "ctrl+g": "chat:cancel" };
  const agents = { "ctrl+x ctrl+k": null, "ctrl+x x": "chat:killAgents" };
  writeFileSync(join(dir, "keybindings.json"), chat({ ...own, ...agents }));
  expect(await boundKeys(dir)).toEqual({
    submit: "\r",
    nextMode: "\x1b[113;5u",
    stop: "\x1b[103;5u",
    stopAgents: "\x1b[120;5ux",
  });
  rmSync(dir, { recursive: true });
});
