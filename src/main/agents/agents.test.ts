/*
 * Puts agents through launches, restarts, chat, mail, menus and permission prompts by sending an
 * office the requests of a window. It then checks both ends: what the agent's program was given,
 * and which events the windows were told. Each test opens its own office into one shared variable,
 * which is closed after the test, so the tests must run one after the other. They wait for a state
 * or an event where something has to happen; the fixed pauses stand where something must not
 * happen, and give it time to go wrong.
 */
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test, vi } from "vitest";
import type { HireOptions } from "../../shared/agents";
import { type Office, openOffice } from "./fixture";

vi.setConfig({ testTimeout: 20_000 });

let office: Office;
// Nothing is assigned yet if the very first `openOffice` fails, hence the `?.`.
afterEach(() => office?.close());

/**
 * Resolves before the program takes input, so a test that depends on that waits with `ready` or
 * for the program itself.
 */
const hire = (options: HireOptions = {}, name?: string) => office.ask("add-agent", office.project, options, name);
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Compared with `false` on purpose: an agent without a state gives undefined, which must count
 * neither as ready nor, below, as asleep.
 */
const ready = (id: string) => office.until(() => office.agents.stateOf(id)?.starting === false);
const asleep = (id: string) => office.until(() => office.agents.stateOf(id)?.running === false);

describe("a launch", () => {
  test("runs one program with a token of its own, and again with another", async () => {
    office = await openOffice();
    const { id } = await hire({ model: "opus" });
    const first = await office.standins.run(1);
    await ready(id);
    // Waking an agent that is awake must launch nothing; the count of two programs after the
    // restart would be three otherwise.
    await office.ask("wake-agent", id);
    expect(first.cwd).toBe(office.project);
    expect(first.option("--model")).toBe("opus");
    const token = first.env.QM_AGENT_TOKEN!;
    expect(token).toMatch(/^[0-9a-f]{48}$/);
    expect(office.agents.events.agentForToken(token)).toBe(id);

    // The position where the output ends now. It has to grow across the restart, so the second
    // program's output is added to the first's and doesn't begin at zero again.
    const before = (await office.ask("pty-buffer", id)).end;
    await office.ask("pty-resize", id, 90, 25);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    await ready(id);
    expect(office.standins.all).toHaveLength(2);
    // A token is worth nothing once its program was replaced, while the new one leads to the same
    // agent.
    expect(office.agents.events.agentForToken(token)).toBeNull();
    expect(office.agents.events.agentForToken(second.env.QM_AGENT_TOKEN!)).toBe(id);
    expect((await office.ask("pty-buffer", id)).end).toBeGreaterThan(before);
    // The windows hear of no exit, since to them a restart is one continuous terminal.
    expect(office.of("pty-exit")).toEqual([]);
    expect((await office.ask("peek", [id]))[id]!.at(-1)).toContain("manual mode on");
  });

  // The restart has only been asked for when the second request arrives. Either request has to
  // take back the pending launch, so that one exit is told and no second program follows.
  test.each(["agent:sleep", "remove-agent"] as const)("%s during a restart is the end of it", async (request) => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("agent:restart", id);
    await office.ask(request, id);
    await office.until(() => office.of("pty-exit").length === 1);
    // A launch that was still pending would come after the exit, so the count is taken a little
    // later.
    await pause(300);
    expect(office.standins.all).toHaveLength(1);
    expect(office.agents.running()).toEqual([]);
  });

  test("an agent woken while it still goes to sleep comes back", async () => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("agent:sleep", id);
    // Sent without waiting for `asleep`, so the wake can meet a program that is still ending. It
    // must not get lost: the second run comes only if it is remembered.
    await office.ask("wake-agent", id);
    await office.standins.run(2);
    await ready(id);
  });

  test("a restart that can't start leaves the agent asleep, and says why", async () => {
    let servers = true;
    office = await openOffice({}, (deps) => {
      // Taken out before it is replaced, as the new function would otherwise call itself. It looks
      // at `servers` on each call, so the first launch succeeds and the restart finds nothing.
      const { eventsOf } = deps;
      deps.eventsOf = (provider) => (servers ? eventsOf(provider) : undefined);
    });
    const { id } = await hire();
    await ready(id);
    servers = false;
    await office.ask("agent:restart", id);
    await office.until(() => office.of("pty-exit").length === 1);
    expect(office.of("agent-event").at(-1)).toMatchObject([
      { type: "session-end", lastLine: "Local servers are not running yet." },
    ]);
    // The failed restart must not spoil the agent: once the servers are back, an ordinary wake is
    // enough.
    servers = true;
    await office.ask("wake-agent", id);
    await ready(id);
  });

  test("a program that ends before it is ready shows its last line", async () => {
    // With `hold` the program doesn't get ready by itself, so the exit below surely comes before
    // that.
    office = await openOffice({ hold: true });
    const { id } = await hire();
    (await office.standins.run(1)).exit(1, "No conversation found with session ID: 7");
    await asleep(id);
    await office.until(() => office.of("pty-exit").length === 1);
    const [listed] = await office.ask("list-agents");
    expect(listed).toMatchObject({ online: false, lastLine: "No conversation found with session ID: 7" });
  });
});

describe("what the person says", () => {
  test("waits for the input box of a new agent, and goes in its order", async () => {
    office = await openOffice({ hold: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    // All three are sent without waiting for one another. The last holds the mark that ends a
    // bracketed paste, and a bell: left in, the mark would close the paste early and the rest
    // would count as keys. Only "third" may arrive.
    const sent = ["first\nwith two lines", "1. second", "\x1b[201~third\x07"].map((text) =>
      office.ask("chat:send", id, text),
    );
    await pause(300);
    expect(program.typed()).toBe("");
    office.standins.begin(program);
    await Promise.all(sent);
    await program.until(({ prompts }) => prompts.length === 3);
    expect(program.prompts).toEqual(["first\nwith two lines", "1. second", "third"]);
  });

  test("never goes into a menu, not even when it comes up behind the paste", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The promise gives the index of the chosen entry, so 1 is "No"; a menu that is cancelled
    // gives -1.
    const choice = program.choose(["Delete it all?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    await expect(office.ask("chat:send", id, "hello")).rejects.toThrow("Claude is showing a menu. Answer it first");
    expect(program.typed()).toBe("");
    await office.ask("menu:answer", id, 1);
    expect(await choice).toBe(1);

    // The error is caught right here, since the refusal may come while the test still waits for
    // other things and would then count as unhandled.
    const sent = office.ask("chat:send", id, "hello").catch((error: Error) => error.message);
    await program.until((now) => now.typed().includes("hello"));
    // The text is in the box by now, but not sent. An Enter at this moment would choose an entry
    // of the menu, so the message has to be refused even this late.
    const sudden = program.choose(["Allow that?"], ["Yes", "No"]);
    expect(await sent).toContain("Claude is showing a menu");
    await office.until(() => office.of("terminal-menu").length === 3);
    await office.ask("menu:cancel", id);
    expect(await sudden).toBe(-1);
    // What stayed in the program's box is not sent along.
    await office.ask("chat:send", id, "something else");
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["something else"]);
  });

  test("after a stop goes alone, and the stopped prompt comes back to the window that asked", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build\nthe wrong thing");
    await program.until(({ prompts }) => prompts.length === 1);
    // The window passes the prompt along, and gets the same text back for its composer, with
    // "stop" as the reason.
    await office.ask("chat:interrupt", id, "build\nthe wrong thing");
    await office.ask("chat:send", id, "build the right thing");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts[1]).toBe("build the right thing");
    expect(office.of("composer-prefill")).toEqual([[id, "build\nthe wrong thing", "stop"]]);
    // Long enough for a late second Esc to show. The pattern counts only a bare Esc: one followed
    // by "[" begins a sequence, such as the marks around a paste.
    await pause(900);
    // The second Esc would have stopped the new turn.
    expect(program.typed().match(/\x1b(?!\[)/g)).toHaveLength(1);
  });

  test("is taken back while it waits in the program's queue", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "work");
    await program.until(({ prompts }) => prompts.length === 1);
    // The turn of "work" isn't done yet, so this message and the next wait in the program's queue.
    await office.ask("chat:send", id, "also this");
    await office.ask("chat:send", id, "and that");
    expect(await office.ask("chat:unqueue", id)).toBe(true);
    // The first call took back both messages, so nothing is left for a second one.
    expect(await office.ask("chat:unqueue", id)).toBe(false);
    // The end of the turn is when queued messages would be sent, so only now can it show that they
    // are gone.
    program.done();
    await pause(200);
    expect(program.prompts).toEqual(["work"]);
  });

  test("a mail waits for the person's draft in the terminal", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // Without an Enter this stays a draft. Mail typed now would be joined to it and sent as the
    // person's words.
    await office.ask("pty-write", id, "half a thou");
    const mail = office.agents.deliver(id, "[Quillmoor] News");
    await pause(1_200);
    expect(program.typed()).toBe("half a thou");
    // The "\r" is Enter: it sends "half a thought" and empties the box, which lets the mail go.
    await office.ask("pty-write", id, "ght\r");
    expect(await mail).toBe("typed");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["half a thought", "[Quillmoor] News"]);
  });
});

describe("prompts", () => {
  test("the trust prompt is answered from the window, and a message sent before it waits", async () => {
    office = await openOffice({ trust: true });
    const { id } = await hire();
    // Not awaited, because it can't settle before the question of trust is answered below.
    const sent = office.ask("chat:send", id, "hello");
    await office.until(() => office.of("trust-prompt").length === 1);
    expect(office.of("trust-prompt")).toEqual([[id, office.project]]);
    await office.ask("answer-trust", id, true);
    await sent;
    const program = await office.standins.run(1);
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["hello"]);
    // The folder opens the question in the window, and null takes it away again.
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
    const other = program.choose(["Remove everything?"], ["Yes", "No"]);
    // Waits for the screen and not for the event: the program already shows the second menu while
    // the window was offered only the first. Answer 0, meant for "Remove a.txt?", would now say
    // "Yes" to removing everything.
    await office.until(() => office.agents.stateOf(id)!.screen.includes("everything"));
    await expect(office.ask("menu:answer", id, 0)).rejects.toThrow("That menu is gone.");
    expect(program.typed()).toBe("");
    await office.until(() => office.of("terminal-menu").length === 2);
    // The same answer counts as soon as the window has been offered the menu that is on the
    // screen.
    await office.ask("menu:answer", id, 0);
    expect(await other).toBe(0);
    expect(office.of("agent-event").map(([event]) => "activity" in event && event.activity)).toContain("permission");
  });

  test("stopping an agent refuses what it had asked for", async () => {
    office = await openOffice();
    const { id, sessionId } = await hire();
    await ready(id);
    const card = { id: "r1", agentId: id, sessionId, tool: "Bash", detail: "rm -r build" };
    // The request is reported directly, without the program, so that it is surely open when the
    // agent is stopped.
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
    // This mode can't be reached in the running program, so it is given to a second one as a
    // launch option.
    await office.ask("chat:set-mode", id, "dontAsk");
    const second = await office.standins.run(2);
    expect(second.option("--permission-mode")).toBe("dontAsk");
  });
});

test("agents.json cut in half is set aside and never written over", async () => {
  office = await openOffice();
  await hire();
  const file = join(office.home, "agents.json");
  await office.close();
  office = await openOffice({}, ({ home }) => {
    // The text breaks off inside a string, so it can't be parsed as JSON. It is written before the
    // office reads its agents.
    writeFileSync(join(home, "agents.json"), '[{"id": "a", "name": "bo');
  });
  expect(await office.ask("list-agents")).toEqual([]);
  expect(existsSync(file)).toBe(false);
  // Hiring saves the list again. That has to make a new file beside the one set aside, whose name
  // ends in digits, and leave the damaged text to be recovered by hand.
  await hire();
  const names = readdirSync(office.home).filter((name) => name.startsWith("agents.json"));
  expect(names).toEqual(["agents.json", expect.stringMatching(/^agents\.json\.corrupt-\d+$/)]);
});
