import { afterEach, describe, expect, test, vi } from "vitest";
import type { HireOptions } from "../../shared/agents";
import { type Office, openOffice } from "./fixture";

vi.setConfig({ testTimeout: 20_000 });

let office: Office;
// Returning the result lets the runner wait for the closing; the `?.` covers a first office that
// never opened.
afterEach(() => office?.close());

const hire = (options: HireOptions = {}, name?: string) => office.ask("add-agent", office.project, options, name);
/**
 * Compared with false, so that an agent without a state yet doesn't pass as ready.
 */
const ready = (id: string) => office.until(() => office.agents.stateOf(id)?.starting === false);

describe("prompts", () => {
  test("the trust prompt is answered from the window, and a message sent before it waits", async () => {
    office = await openOffice({ trust: true });
    const { id } = await hire();
    // Not awaited here: the message waits for the trust answer, which is given only below.
    const sent = office.ask("chat:send", id, "hello");
    await office.until(() => office.of("trust-prompt").length === 1);
    expect(office.of("trust-prompt")).toEqual([[id, office.project]]);
    await office.ask("answer-trust", id, true);
    await sent;
    const program = await office.standins.run(1);
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["hello"]);
    expect(office.of("trust-prompt")).toEqual([
      [id, office.project],
      [id, null],
    ]);
  });

  test("an answer counts only for the menu that was offered", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    program.choose(["Remove a.txt?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    expect(office.of("terminal-menu")[0]![1]).toMatchObject({ title: "Remove a.txt?", options: ["Yes", "No"] });
    // Both menus have "Yes" at 0, so an answer meant for the first would remove everything if only
    // its index counted.
    const other = program.choose(["Remove everything?"], ["Yes", "No"]);
    await office.until(() => office.agents.stateOf(id)!.screen.includes("everything"));
    await expect(office.ask("menu:answer", id, 0)).rejects.toThrow("That menu is gone.");
    expect(program.typed()).toBe("");
    await office.until(() => office.of("terminal-menu").length === 2);
    await office.ask("menu:answer", id, 0);
    expect(await other).toBe(0);
    expect(office.of("agent-event").map(([event]) => "activity" in event && event.activity)).toContain("permission");
  });

  test("stopping an agent refuses what it had asked for", async () => {
    office = await openOffice();
    const { id, sessionId } = await hire();
    await ready(id);
    const card = { id: "r1", agentId: id, sessionId, tool: "Bash", detail: "rm -r build" };
    // Handed in directly, so no program has to ask.
    office.agents.events.onPermission(card);
    expect(office.of("permission")).toEqual([[card]]);
    await office.ask("chat:interrupt", id);
    expect(office.decided).toEqual([["r1", "deny"]]);
  });

  test("a mode is switched live, or by a restart when the program can't", async () => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("chat:set-mode", id, "plan");
    expect(office.of("agent-event").at(-1)).toMatchObject([{ type: "mode", mode: "plan" }]);
    await office.ask("chat:set-mode", id, "dontAsk");
    // A second run exists only if the mode change restarted the program.
    const second = await office.standins.run(2);
    expect(second.option("--permission-mode")).toBe("dontAsk");
  });
});
