/*
 * Runs the tool policy and the tool log on real files, in a fresh temporary folder for each test.
 * The first test starts from a policy file with bad entries, changes it through the setters and
 * follows the result into both programs' rules. The second prunes a log while a call is added,
 * then checks the counts under a fixed clock.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { DAY } from "../../shared/times";
import { createToolLog } from "./toolLog";
import { agyDenies, claudeRules, createToolPolicy } from "./toolPolicy";

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "tools-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

test("the person's rules reach Claude Code, and a file changed by hand smuggles none in", () => {
  const file = join(dir, "policy.json");
  // One a.b is left: its double, the office's own server, the number and the name with a space are
  // dropped. No tool is left, since a key must begin with a letter and hold no bracket, and yes is
  // no policy.
  writeFileSync(
    file,
    JSON.stringify({
      off: ["a.b", "a.b", "quillmoor", 3, "x y"],
      policy: { "Bash(rm *)": "allow", Read: "yes", _a: "ask" },
    }),
  );
  const policy = createToolPolicy(file);
  expect(policy.get()).toEqual({ off: ["a.b"], policy: {} });
  policy.setTool("Bash", "ask");
  policy.setTool("constructor", "deny");
  policy.setTool("mcp__S__T", "allow");
  policy.setServer("S", false);
  expect(() => policy.setServer("quillmoor", true)).toThrow("cannot be turned off");
  expect(() => policy.setTool("Bash", "maybe")).toThrow("A tool is told Allow, Ask or Deny.");
  // A second policy reads the same file, which proves that the changes were written.
  const kept = createToolPolicy(file).get();
  expect(claudeRules(kept.policy, kept.off)).toEqual({
    allow: ["mcp__S__T"],
    ask: ["Bash"],
    deny: ["mcp__a_b", "mcp__S", "constructor"],
  });
  expect(["constructor", "Bash", "toString"].filter((tool) => agyDenies(kept.policy, tool))).toEqual(["constructor"]);
  policy.setTool("constructor", null);
  expect(policy.get().policy).toEqual({ Bash: "ask", mcp__S__T: "allow" });
});

test("calls of 30 days are counted by day, project and agent, and older ones go", async () => {
  const file = join(dir, "calls.jsonl");
  const now = 100 * DAY;
  const call = (days: number, tool: string, agent = "a") =>
    JSON.stringify({ t: now - days * DAY, agent, project: "shop", provider: "claude", tool });
  const kept = [
    call(30, "Bash"),
    call(29.5, "Bash", "b"),
    "{broken",
    call(1, "mcp__db__get_row"),
    call(0, "constructor"),
  ];
  writeFileSync(file, [call(31, "Bash"), ...kept].map((line) => `${line}\n`).join(""));
  const log = createToolLog(file, () => now);
  const pruned = log.prune();
  // Added before the prune is awaited; the one call for docs below shows that the rewrite doesn't
  // lose it.
  log.add({ agent: "a", project: "docs", provider: "claude", tool: "Bash" });
  await pruned;
  expect(readFileSync(file, "utf8")).not.toContain(call(31, "Bash"));
  const usage = await log.usage((id) => (id === "a" ? "ann" : undefined));
  expect(usage.tools.Bash).toMatchObject({
    n: 3,
    last: now,
    projects: { shop: 2, docs: 1 },
    agents: { a: { name: "ann", n: 2 }, b: { name: "removed agent", n: 1 } },
  });
  // Slot 29 is today and slot 0 the oldest day: the calls 30 and 29.5 days old share slot 0.
  expect(usage.tools.Bash!.days.map((n, day) => n && [day, n]).filter(Boolean)).toEqual([
    [0, 2],
    [29, 1],
  ]);
  expect(usage.servers.db!.days[28]).toBe(1);
  expect(Object.hasOwn(usage.tools, "constructor")).toBe(true);
});
