// What the library tells the real agent program, and what the program does about it.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { PlaybookRule } from "../../src/shared/library/playbook";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

/**
 * Checks what an agent learns from the library by reading the requests that its program sends to
 * the model, and what the app logged about each item. The setup fills the library, sets the
 * playbook and only then hires the one agent that the tests share. A test scripts the agent's
 * steps, looks into the requests that came of them, and compares the log entries added since the
 * last look. The tests need their order: the log's turn numbers and the agent's conversation run
 * on from one to the next, so a message more or less shifts the numbers expected later.
 */
let home: string;
let model: Model;
let app: RunningApp;
let project: string;
let id: string;

const SOON = { timeout: 60_000 };
/**
 * Makes one scripted step: "skip" becomes a call to mcp__quillmoor__library_skip with its
 * arguments as JSON.
 */
const library = (tool: string, args: object = {}) => `call mcp__quillmoor__library_${tool} ${JSON.stringify(args)}`;
const rule = (id: string, mode: PlaybookRule["mode"], strength: PlaybookRule["strength"], when = "") => ({
  ...{ id, mode, strength, when },
});
const rules = [
  rule("tests-first", "always", "soft"),
  rule("release-notes", "on-demand", "hard", "you write release notes (or change them)"),
  rule("migrations", "on-demand", "hard", "you change the database"),
];
const setPlaybook = (rules: PlaybookRule[]) =>
  app.ask((qm, folder, rules) => qm.library.setPlaybook(folder, rules), project, rules);
const holders = () => app.ask((qm, folder) => qm.library.holders(folder), project);

/** Has the agent do that, one step after the other; gives the requests that its program made for it. */
async function does(...steps: string[]) {
  // Taken before sending, so that requests of earlier turns stay out of the result.
  const from = model.requests.length;
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, steps.join("\nthen\n"));
  // The count is awaited before the rest: right after sending, the agent may still read as idle
  // from the turn before. Three steps make at least three requests; the first carries the message,
  // and each later one the result of the step before it.
  await expect.poll(() => model.requests.length, SOON).toBeGreaterThanOrEqual(from + steps.length);
  await expect.poll(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity), SOON).toBe("idle");
  return model.requests.slice(from);
}
/**
 * How many log entries the tests have seen so far. It is the starting point of the next look and
 * is shared by all tests here.
 */
let held = 0;
/** What the log says since the last look. */
async function news() {
  const { uses } = await app.ask((qm, id, held) => qm.library.uses(id, held), id, held);
  held += uses.length;
  // An entry without an item would end in a space; trimmed, it reads "0 started".
  return uses.map(({ turn, how, id, related }) => `${turn} ${how} ${id}${related ? " related" : ""}`.trim());
}

beforeAll(async () => {
  const orders = "---\nname: Old orders\ndescription: How orders are kept\n---\n\nNever delete one.\n";
  ({ home, project, model, app } = await openShop({ files: { ".claude/skills/orders/SKILL.md": orders } }));
  // Lies outside the project and has a space and square brackets in its name, which patterns for
  // paths treat specially. A later test reads a file through this path.
  const linked = join(home, "person", ".agents", "skills", "Migrations [old]");
  mkdirSync(join(linked, "docs"), { recursive: true });
  writeFileSync(
    join(linked, "SKILL.md"),
    "---\nname: Migrations\ndescription: Move tables\n---\n\nNever drop a column.\n",
  );
  writeFileSync(join(linked, "docs", "steps.md"), "Step one: look.\n");
  await app.ask((qm, folder) => qm.library.import(folder, [`${folder}/.claude/skills/orders`]), project);
  await app.ask(async (qm, linked) => {
    const tests = { kind: "instruction", name: "Tests first", description: "", body: "Write the failing test first." };
    // The colon and the # in the description would mean something else in unquoted YAML. A later
    // test expects the description back whole.
    const notes = {
      kind: "skill",
      name: "Release notes",
      description: "Notes: one for each issue #",
      body: "One line a change.",
    };
    for (const item of [tests, notes]) await qm.library.save(item as never);
    await qm.library.import(undefined, [linked]);
  }, linked);
  // The rules name items by id, such as "release-notes" for "Release notes", so the items are
  // there first. The agent is hired last and so begins with this playbook.
  await setPlaybook(rules);
  ({ id } = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }, "fox"), project));
});
afterAll(() => closeShop({ app, model, home }));

test("an agent begins with the playbook, reads one item, passes another over, and is told again what it forgot", async () => {
  const [first, read, passed] = await does(
    `say I write the release notes.\n${library("get", { id: "release-notes" })}`,
    library("skip", { id: "migrations", reason: "No table changes." }),
    "say done",
  );
  // The body is raw JSON, where a line break is a backslash and an n; that is what the pattern
  // matches. The results further down are plain text with real line breaks.
  expect(first!.body).toMatch(/Always follow:\\n- Chat visuals: .*\\n- Tests first: Write the failing test first\./);
  expect(first!.body).toContain("Reminder: release-notes (you write release notes (or change them)); migrations (you");
  expect(read!.results).toContain("# Release notes\n\nOne line a change.");
  expect(passed!.results).toContain("Noted: migrations does not apply.");
  // The "always" rule is delivered at the start, turn 0, and the two "on-demand" ones are
  // triggered by the first message. Only release-notes is marked as related, as the message speaks
  // of writing release notes.
  expect(await news()).toEqual([
    "0 started",
    "0 delivered tests-first",
    "1 triggered release-notes related",
    "1 triggered migrations",
    "1 fetched release-notes",
    "1 skipped migrations",
  ]);

  // Its conversation says with which message the rulebook went along.
  const told = async () => {
    const { items } = await app.ask((qm, id) => qm.chatGet(id), id);
    return items[items.findIndex((item) => item.kind === "user") + 1];
  };
  await expect.poll(async () => (await told())?.kind, SOON).toBe("told");
  // Asks for the log without a starting point and leaves the counter alone, so the next look still
  // begins where the last one ended.
  const { uses } = await app.ask((qm, id) => qm.library.uses(id), id);
  expect((await told())!.at).toBeGreaterThanOrEqual(uses.find(({ how }) => how === "triggered")!.t);

  // A request carries the conversation so far, so a reminder given again in this turn would be
  // found twice.
  expect((await does("say on"))[0]!.body.match(/Reminder: release-notes/g)).toHaveLength(1);
  await app.ask((qm, id) => qm.chatSend(id, "/compact"), id);
  const isCompacted = async () =>
    (await app.ask((qm, id) => qm.chatGet(id), id)).items.some(
      (item) => item.kind === "note" && item.event === "compact",
    );
  await expect.poll(isCompacted, SOON).toBe(true);
  const [after] = await does("say and on");
  expect(after!.body).toContain("Library items and when each applies");
  // Covers two turns: nothing was logged for turn 2, "say on", and the reminders came again in
  // turn 3, after the conversation had been compacted.
  expect(await news()).toEqual(["3 triggered release-notes", "3 triggered migrations"]);
});

test("its program runs the skills and reads their files without asking", async () => {
  const steps = join(home, "person", ".agents", "skills", "Migrations [old]", "docs", "steps.md");
  const inLibrary = join(home, "library", "skills", "migrations", "SKILL.md");
  // The first request only carries the message. The skill's text is in the second, after the call.
  const [, skill] = await does('call Skill {"skill":"quillmoor-library:migrations"}');
  expect(skill!.body).toContain("Never drop a column.");
  expect(skill!.body).toContain("quillmoor-library:release-notes: Notes: one for each issue #");
  // What the project brings itself isn't given to it once more, and goes by its folder's name.
  expect(skill!.body.match(/[\w:-]+: How orders are kept/g)).toEqual(["orders: How orders are kept"]);
  const offered = await app.ask((qm, id) => qm.listCommands(id), id);
  expect(offered.filter(({ source }) => source === "project skill").map(({ name }) => name)).toEqual(["orders"]);
  const read = (file: string) => `call Read ${JSON.stringify({ file_path: file })}`;
  const [, file, own] = await does(read(steps), read(inLibrary), "say done");
  expect(file!.results).toContain("Step one");
  expect(own!.results).toContain("Never drop");
  // Two files were read in turn 5, yet one entry stands for both.
  expect(await news()).toEqual(["4 skill migrations", "5 read migrations"]);
});

test("a changed playbook reaches it with a restart, and the old text is gone", async () => {
  expect(await holders()).toMatchObject([{ name: "fox", stale: false }]);
  await setPlaybook([rule("migrations", "always", "soft")]);
  // The agent still runs with the playbook it began with, so saving another marks it as stale
  // until it is restarted.
  expect(await holders()).toMatchObject([{ name: "fox", stale: true }]);
  // No option changes here; the call is made for the restart. That takes a while, so the mark is
  // polled.
  await app.ask((qm, id) => qm.reconfigure(id, {}), id);
  await expect.poll(holders, SOON).toMatchObject([{ stale: false }]);
  const [next] = await does("say anew");
  // As an "always" rule, the item now comes with its text and not just with a condition.
  expect(next!.body).toContain("- Migrations: Never drop a column.");
  expect(next!.body).not.toContain("Write the failing test first.");
});
