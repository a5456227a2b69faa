// What the person stops, and what comes back to them then.
import { afterEach, describe, expect, test } from "vitest";
import { inOffice, type Office, openOffice, pause } from "../support/office";

let office: Office;
afterEach(() => office?.close());
const { hire, ready } = inOffice(() => office);

describe("what the person says", () => {
  test("that a prompt kept out comes back once, also when the turn is stopped then", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build it");
    await program.until(({ prompts }) => prompts.length === 1);
    program.say("I begin.");
    program.deaf(3);
    // The rejection is turned into its message at once. It would otherwise count as unhandled
    // while the steps below are still running.
    const sent = office.ask("chat:send", id, "hello").catch((error: Error) => error.message);
    // The text followed by a carriage return with none between: the office has typed the prompt
    // and pressed Enter, but the program hasn't taken it.
    await program.until(({ typed }) => /hello[^\r]*\r/.test(typed()));
    void program.choose(["Allow that?"], ["Yes", "No"]);
    // With this refusal the window has its text back. That is the one return the test allows.
    expect(await sent).toContain("Claude is showing a menu");
    program.deaf(0);
    await office.until(() => office.of("terminal-menu").at(-1)?.[1]);
    await office.ask("menu:cancel", id);
    await office.ask("chat:interrupt", id);
    // The typed text is also cleared from the terminal, or it would go out with whatever is sent
    // next.
    await office.until(async () => !/hello/.test(await office.screen(id)));
    // A prefill here would give the person the same prompt a second time.
    expect(office.of("composer-prefill")).toEqual([]);
  });

  test("after a stop goes alone, and the stopped prompt comes back to the window that asked", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build\nthe wrong thing");
    await program.until(({ prompts }) => prompts.length === 1);
    // A second and a third click find nothing more to stop.
    for (let click = 0; click < 3; click++) await office.ask("chat:interrupt", id, "build\nthe wrong thing");
    await office.ask("chat:send", id, "build the right thing");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts[1]).toBe("build the right thing");
    // Three clicks lead to one return, with the line break kept.
    expect(office.of("composer-prefill")).toEqual([[id, "build\nthe wrong thing", "stop"]]);
    // Leaves time for a late key before they are counted. The pattern skips an Esc followed by a
    // bracket, which begins a longer key sequence.
    await pause(900);
    // The second Esc would have stopped the new turn.
    expect(program.typed().match(/\x1b(?!\[)/g)).toHaveLength(1);
  });

  test.each(["before its Enter", "behind it"])(
    "that is stopped %s on a busy computer comes back alone",
    async (when) => {
      office = await openOffice({ steer: true });
      const { id } = await hire();
      const program = await office.standins.run(1);
      await ready(id);
      process.kill(program.pid, "SIGSTOP");
      const sent = office.ask("chat:send", id, "build it");
      // Sending settles even though the frozen program reads nothing, so awaiting it puts the stop
      // behind the Enter. The short pause puts the stop before it.
      await (when === "behind it" ? sent : pause(300));
      await office.ask("chat:interrupt", id);
      // Sent while the program is still frozen, so the stopped text and the new one could run
      // together in its input once it wakes.
      const next = office.ask("chat:send", id, "something else");
      await pause(1200);
      process.kill(program.pid, "SIGCONT");
      await Promise.all([sent, next]);
      await program.until(({ prompts }) => prompts.includes("something else"));
      // One return with the first prompt alone: the second has reached the program and must not
      // come back as well.
      expect(office.of("composer-prefill")).toEqual([[id, "build it", "stop"]]);
    },
  );

  test("isn't stopped by a key that was meant for the turn before it, however late the program shows that", async () => {
    office = await openOffice({ steer: true });
    const rule = "─".repeat(80);
    const works = ["✢ Osmosing…", rule, "❯\u00a0", rule, "  esc to interrupt"].join("\n");
    const keysFor = async (...texts: string[]) => {
      // Asked for before hiring, so that it catches the program this call starts. The helper runs
      // twice in the same office, so a fixed run number wouldn't do.
      const coming = office.standins.run();
      const { id } = await hire();
      const program = await coming;
      for (const text of texts) await office.ask("chat:send", id, text);
      program.screen(works);
      await office.until(async () => (await office.screen(id)).includes("Osmosing"));
      // What was typed for the prompts themselves is cut off by this length, leaving the keys of
      // the stop.
      const before = program.typed().length;
      await office.ask("chat:interrupt", id);
      await pause(300);
      // The added space makes this new output, though it still shows a turn at work.
      program.screen(`${works} `);
      await pause(3_800);
      return program.typed().slice(before);
    };
    // With nothing waiting behind the turn the office may insist: Esc three times, then Ctrl+C.
    expect(await keysFor("work")).toBe("\x1b\x1b\x1b\x03");
    // A second prompt is waiting, so the work on the screen may already be that one. A further Esc
    // could stop the wrong turn, so it stays at one.
    expect(await keysFor("work", "then this")).toBe("\x1b");
  });

  test("that is sent now and stopped before it went out comes back once, with what it took along", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build it");
    await program.until(({ prompts }) => prompts.length === 1);
    const sent = office.ask("chat:send", id, "in blue", true);
    // Ctrl+U clears the input line, so it comes before the new text. Freezing the program here
    // catches the message before it has gone out.
    await program.until(({ keys }) => keys.some(({ data }) => data.includes("\x15")));
    process.kill(program.pid, "SIGSTOP");
    await pause(300);
    await office.ask("chat:interrupt", id);
    process.kill(program.pid, "SIGCONT");
    await sent;
    // Split into lines, because the two texts may come back in one event or in two. They are
    // sorted below for the same reason.
    const back = () => office.of("composer-prefill").flatMap(([, text]) => text.split("\n"));
    await office.until(() => back().length >= 2);
    expect(back().sort()).toEqual(["build it", "in blue"]);
  });

  test("leaves alone what the person types in the terminal after a stop", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build it");
    await program.until(({ prompts }) => prompts.length === 1);
    program.say("I begin.");
    // The agent has visibly answered before the stop, so the prompt counts as taken and isn't
    // handed back.
    await office.until(async () => (await office.screen(id)).includes("I begin."));
    await office.ask("chat:interrupt", id);
    // Keys that the stop sends late would fall into this pause or the next and clear what the
    // person has begun to type.
    await pause(1_000);
    await office.ask("pty-write", id, "half a thought");
    await pause(500);
    expect([await office.screen(id), office.of("composer-prefill")]).toEqual([expect.stringContaining("half a"), []]);
  });

  /** The turn that began with what the office said was stopped before the agent answered. */
  async function stoppedAtNews() {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    office.agents.mailbox.fromOffice(id, "Your plan was approved.");
    await program.until(({ prompts }) => prompts.length === 1);
    const [told = ""] = program.prompts;
    await office.ask("chat:interrupt", id, told);
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    return { id, program, told };
  }

  test("comes with what the office had said when the turn was stopped", async () => {
    const { id, program, told } = await stoppedAtNews();
    // The office's words are no text of the person's, so they don't go back to the composer,
    // though the window named them in its stop.
    expect([program.prompts, office.of("composer-prefill")]).toEqual([[told], []]);
    // It is typed first, where the person had begun something.
    await office.ask("pty-write", id, "half a thought");
    await pause(200);
    await office.ask("chat:send", id, "make it blue");
    program.done();
    // Three prompts: the news that was stopped, the same news again, and then the person's own
    // message.
    await program.until(({ prompts }) => prompts.length === 3);
    expect(program.prompts.slice(1)).toEqual([told, "make it blue"]);
    // The half line in the terminal had to make room for the news, and comes back to the window
    // instead of being lost.
    expect(office.of("composer-prefill")).toEqual([[id, "half a thought", "stop"]]);
  });

  test("comes with that once, also when the program is started again before it takes it", async () => {
    const { id, program, told } = await stoppedAtNews();
    // Makes the program look busy, so that the message is still under way when the restart comes.
    program.screen("✢ Osmosing…");
    await office.until(async () => (await office.screen(id)).includes("Osmosing"));
    const sent = office.ask("chat:send", id, "make it blue");
    await pause(200);
    await office.ask("agent:restart", id);
    await sent;
    const next = await office.standins.run(2);
    await next.until(({ typed }) => /blue[^\r]*\r/.test(typed()));
    // Cutting the typed text at the news leaves two pieces exactly when it occurs once.
    expect(next.typed().split(told)).toHaveLength(2);
  });

  test("that is sent now takes along what the stopped turn hadn't answered", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    const say = (text: string, now = false) => office.ask("chat:send", id, text, now);
    await say("build it");
    await program.until(({ prompts }) => prompts.length === 1);
    // Taken back, it is no part of the turn.
    await say("build it in red");
    expect(await office.ask("chat:unqueue", id)).toEqual(["build it in red"]);
    // The stopped turn hadn't answered "build it", so that goes first and the new text follows on
    // the next line. The line taken back from the queue must not be among them.
    await say("in blue", true);
    await program.until(({ prompts }) => prompts.length === 2);
    const back = [[id, "build it in red", "queue"]];
    expect([program.prompts[1], office.of("composer-prefill")]).toEqual(["build it\nin blue", back]);
    // A command stands alone.
    await say("/compact", true);
    // One return, from the queue, is there already, so the wait is for a second.
    await office.until(() => office.of("composer-prefill").length > 1);
    // Joined to other text, "/compact" would no longer be a command. So the unanswered prompt
    // comes back to the window instead.
    expect(office.of("composer-prefill")).toEqual([...back, [id, "build it\nin blue", "stop"]]);
  });

  test("leaves its subagents at work when it is stopped; they end with the program, however that ends", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    await office.ask("chat:send", id, "work");
    await program.until(({ prompts }) => prompts.length === 1);
    for (const agent_id of ["a1", "a2"]) await program.hook("SubagentStart", { agent_id });
    await office.ask("chat:interrupt", id);
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    // Idle isn't enough for sleep: ending the program now would end its two subagents with it.
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("It has agents working for it.");
    // A window that opens now hears of them, too.
    const begun = () => office.of("agent-event").filter(([event]) => event.type === "subagent-start").length;
    // The record also holds the first two starts, so the difference shows what the resync added.
    const before = begun();
    await office.ask("resync");
    expect(begun() - before).toBe(2);

    const over = () =>
      office.of("agent-event").flatMap(([event]) => (event.type === "subagent-stop" ? event.subagentId : []));
    // Its agent stopped the other one, which tells nothing itself.
    await program.hook("Stop", { background_tasks: [{ id: "a2", type: "subagent", status: "running" }] });
    // The hook lists a2 alone as still running, from which the office concludes that a1 has ended.
    expect(over()).toEqual(["a1"]);
    await office.ask("agent:restart", id);
    await office.standins.run(2);
    // The restart ends the program and a2 with it. a1 isn't reported a second time.
    expect(over()).toEqual(["a1", "a2"]);
    await ready(id);
    // The request that was refused above now goes through, which shows that no ended subagent is
    // still counted.
    await office.ask("agent:sleep", id);
  });
});
