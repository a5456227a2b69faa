import { afterEach, describe, expect, test } from "vitest";
import { inOffice, type Office, openOffice, pause } from "../support/office";

let office: Office;
afterEach(() => office?.close());
const { hire, ready } = inOffice(() => office);

describe("what the person says", () => {
  test("waits for the input box of a new agent, and goes in its order", async () => {
    office = await openOffice({ hold: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    // The third text carries the sequence that ends a bracketed paste, and a bell. Left in, the
    // sequence would close the paste early and the rest would count as keys; the program must get
    // the bare word "third".
    const sent = ["first\nwith two lines", "1. second", "\x1b[201~third\x07"].map((text) =>
      office.ask("chat:send", id, text),
    );
    // Gives a message that is typed too early the time to show up; without the pause the empty
    // check would pass before anything could go wrong.
    await pause(300);
    expect(program.typed()).toBe("");
    office.standins.begin(program);
    await Promise.all(sent);
    // What waits together is taken up together.
    const said = () => program.prompts.join("\n");
    // The prompts are joined before they are compared, so the test holds whether the three texts
    // arrive as one prompt or as several. Only their order and wording count.
    await program.until(() => said().includes("third"));
    expect(said()).toBe("first\nwith two lines\n1. second\nthird");
    // The program would wait for a command then, and take the next message for one.
    await expect(office.ask("chat:send", id, "! ")).rejects.toThrow("Write the command right behind the “!”.");
    await expect(office.ask("chat:send", id, "/ is full")).rejects.toThrow("Write the command right behind the “/”.");
  });

  test("never goes into a menu, not even when it comes up behind the paste", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const choice = program.choose(["Delete it all?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    await expect(office.ask("chat:send", id, "hello")).rejects.toThrow("Claude is showing a menu. Answer it first");
    // The refusal must come before the paste: a single key in a menu could already choose
    // something.
    expect(program.typed()).toBe("");
    await office.ask("menu:answer", id, 1);
    expect(await choice).toBe(1);

    // The menu is there before the Enter behind the paste does anything, or comes right behind that. A prompt that has
    // just come up takes no notice of it.
    for (const [end, isSlow] of [["hello"], ["\r"], ["\r", true]] as const) {
      program.deaf(3);
      // The refusal is turned into its message at once. It may come while the test still waits for
      // keys, and would then be a rejection nobody handles.
      const sent = office.ask("chat:send", id, "hello").catch((error: Error) => error.message);
      // `typed()` keeps the keys of all three passes, so only what lies behind this length can
      // count as the paste or the Enter of the present one.
      const before = program.typed().length;
      await program.until((now) => now.typed().slice(before).includes(end));
      // In the slow pass the screen shows neither a box nor a menu for 600 ms after the Enter,
      // then the box, and the menu right behind it. The message may not be taken as delivered in
      // between.
      if (isSlow) {
        program.screen("half a picture");
        await pause(600);
        program.box();
      }
      const sudden = program.choose(["Allow that?"], ["Yes", "No"]);
      expect(await sent).toContain("Claude is showing a menu");
      program.deaf(0);
      // Looks at the last event and its title, because the events of the earlier menus are still
      // in the list.
      await office.until(() => office.of("terminal-menu").at(-1)?.[1]?.title === "Allow that?");
      await office.ask("menu:cancel", id);
      // A cancelled menu gives -1, so nothing was chosen by the paste or by its Enter.
      expect(await sudden).toBe(-1);
    }
    // What stayed in the program's box is not sent along.
    await office.ask("chat:send", id, "something else");
    // The three refused "hello" texts were pasted but never became a prompt. Had one stayed in the
    // box, it would now stand in front of "something else".
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["something else"]);
  });

  test("or a command gives the window what the person had begun in the terminal", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The first draft and the message sent below begin with the same words and part only after
    // "this function". Whoever compares just the beginnings would take one for the other.
    const drafts = ["look for whoever calls this function in the tests", "and another"];
    await office.ask("pty-write", id, drafts[0]!);
    await pause(200);
    await office.ask("chat:send", id, "look for whoever calls this function, and build it");
    await program.until(({ prompts }) => prompts.length === 1);
    // The second round has to start from a finished turn as well, so that the draft is typed into
    // a box at rest.
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    await office.ask("pty-write", id, drafts[1]!);
    await pause(200);
    // The command goes through the taker and not through `chat:send`, so this way of typing must
    // rescue a draft too.
    await office.agents.commandTaker(id)!.type({ id: "window" }, "/model opus");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["look for whoever calls this function, and build it", "/model opus"]);
    // Each draft is handed over once, whole and in its order, and neither is found in the prompts
    // above.
    expect(office.of("composer-prefill")).toEqual(drafts.map((draft) => [id, draft, "stop"]));
  });

  test("arrives once, also when its Enter is lost or would begin a new line", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The first Enter is ignored, so it has to be pressed again without the text being pasted
    // again.
    program.deaf(1);
    // The text ends in a backslash, and a backslash right before Enter begins a new line instead
    // of sending. The prompt must still arrive with the backslash and without a line break.
    await office.ask("chat:send", id, "look into C:\\temp\\");
    await office.ask("chat:send", id, "and this");
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["look into C:\\temp\\", "and this"]);
  });

  test("arrives once, also when what was just closing swallows it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "first");
    await program.until(({ prompts }) => prompts.length === 1);
    const rule = "─".repeat(80);
    // Paints an empty box of a program at work, in which the text does not appear. To the office
    // it looks as if something else had taken the keys.
    program.screen([rule, "❯\u00a0", rule, "  esc to interrupt"].join("\n"));
    const sent = office.ask("chat:send", id, "second");
    // Waits for the text and an Enter behind it; `[^\r]*` lets the end of the paste stand between
    // the two. Only then does the box come back, so the first try is surely over.
    await program.until(({ typed }) => /second[^\r]*\r/.test(typed()));
    program.box();
    await sent;
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["first", "second"]);
  });

  test("is work also when it waited: no event tells when its turn begins", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // Only events from here on are looked at: the agent may well have been idle before its first
    // message.
    const before = office.of("agent-event").length;
    for (const text of ["work", "then this"]) await office.ask("chat:send", id, text);
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    // The second turn has begun without an event of its own, yet the agent must count as working,
    // or it could be put to sleep in the middle of it.
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("Wait until it finishes its turn.");
    const events = office.of("agent-event").slice(before);
    const doing = events.flatMap(([event]) => (event.type === "activity" ? event.activity : []));
    // Not even a short "idle" may come between the two turns, since whoever waits for the end of
    // the work would take it for that.
    expect(doing).not.toContain("idle");
  });

  test("is over with its program, whose last report comes later", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // With a message that was queued just now, it takes a moment to know whether another turn follows.
    for (const prompt of ["build it", "and this"])
      await program.hook("UserPromptSubmit", { prompt, prompt_id: "the same turn" });
    // Not awaited: the report has to be still on its way when the program ends.
    void program.hook("Stop");
    program.exit();
    await office.until(() => office.of("agent-event").at(-1)?.[0].type === "session-end");
    // A full second for the late report to arrive. If it still changed the agent's state, another
    // event would stand behind the "session-end".
    await new Promise((done) => setTimeout(done, 1_000));
    expect(office.of("agent-event").at(-1)?.[0].type).toBe("session-end");
  });

  test("is not all over while the program's own subagents go on, or something is to wake it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // Each Stop tells what is still under way at that moment, so a later one without tasks or
    // timers takes back what an earlier one named.
    const stop = (...tasks: object[]) => program.hook("Stop", { background_tasks: tasks });
    await stop({ id: "a1", type: "subagent", status: "running" });
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("It has agents working for it.");
    await expect(office.ask("agent-reconfigure", id, { model: "sonnet" })).rejects.toThrow("Wait until it finishes");
    // There is one agent, so the list has one entry: `[false]` means that it is awake and has to
    // stay so, `[true]` that it may be put to sleep.
    const maySleep = () => office.agents.awake().map(({ idle }) => idle);
    const loop = { id: "c1", loop: true };
    await program.hook("Stop", { session_crons: [loop] });
    expect(maySleep()).toEqual([false]);
    await stop();
    expect(maySleep()).toEqual([true]);
    // c2 has no `loop` and stands for a timetable, c1 for a pause. Unlike a running subagent,
    // neither forbids the change of model, which replaces the program while both are pending.
    await program.hook("Stop", { session_crons: [{ id: "c2" }, loop] });
    await office.ask("agent-reconfigure", id, { model: "sonnet" });
    const next = await office.standins.run(2);
    await ready(id);
    // A timetable comes back with the conversation, the end of a pause doesn't.
    expect(maySleep()).toEqual([false]);
    // The same notice is expected of both replaced programs below. It has to be their only prompt,
    // so it may be given just once.
    const notWoken = expect.stringContaining("you won't be woken as you had scheduled");
    await next.until(({ prompts }) => prompts.length === 1);
    expect(next.prompts).toEqual([notWoken]);
    await next.hook("Stop", {});
    expect(maySleep()).toEqual([true]);
    // Nor does a time that went by meanwhile.
    await next.hook("Stop", { session_crons: [{ id: "c3", recurring: false, next_fire_at: Date.now() }] });
    // c3 fires once, at the very moment of the Stop, so its time has passed when run 3 is up. The
    // agent is told of it just as of the pause.
    await office.ask("agent-reconfigure", id, { model: "opus" });
    const last = await office.standins.run(3);
    await last.until(({ prompts }) => prompts.length === 1);
    expect(last.prompts).toEqual([notWoken]);
    // Whom the person stopped isn't to go on by itself.
    await last.hook("Stop", { session_crons: [loop] });
    // The interrupt has to come before the restart: it settles that the loop named by the last
    // Stop is not to be made up for.
    await office.ask("chat:interrupt", id);
    await office.ask("agent:restart", id);
    await office.standins.run(4);
    await ready(id);
    expect(office.agents.byId(id)!.owed ?? []).toEqual([]);
  });

  test("one whose turn failed keeps the agent from nothing: another model may be what helps", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // A failed turn leaves the agent "blocked", not idle. The change of model must be let through
    // all the same, and run 2 shows that it did replace the program.
    await program.hook("StopFailure", { error_type: "billing_error" });
    expect((await office.ask("list-agents"))[0]!.activity).toBe("blocked");
    await office.ask("agent-reconfigure", id, { model: "sonnet" });
    await office.standins.run(2);
  });

  test("is taken back while it waits in the program's queue", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "work");
    await program.until(({ prompts }) => prompts.length === 1);
    await office.ask("chat:send", id, "also this");
    await office.ask("chat:send", id, "and that");
    // Comes back oldest first and without "work", which is already a turn and can't be taken back.
    expect(await office.ask("chat:unqueue", id)).toEqual(["also this", "and that"]);
    expect(await office.ask("chat:unqueue", id)).toEqual([]);
    program.done();
    // The turn is over now, so anything left in the queue would become a prompt within this time.
    await pause(200);
    expect(program.prompts).toEqual(["work"]);
  });

  test("is a message and a command again when both came back and go out as one text", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    for (const text of ["work", "also this", "!ls"]) await office.ask("chat:send", id, text);
    // Gives "also this" and "!ls", which go out again as the single text "also this\n!ls".
    const back = await office.ask("chat:unqueue", id);
    const before = program.typed().length;
    await office.ask("chat:send", id, back.join("\n"));
    // An Enter has to stand between the two and another behind the command. Sent as one paste,
    // "!ls" would be just the second line of a message and no command.
    expect(program.typed().slice(before)).toMatch(/also this[^!]*\r[^!]*!ls[^!]*\r/);
  });

  test("is in its turn alone when that began just before it was taken back", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    for (const text of ["work", "also this"]) await office.ask("chat:send", id, text);
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    const rule = "─".repeat(100);
    const shows = (box: string) => program.screen([rule, `❯\u00a0${box}`, rule, "  esc to interrupt"].join("\n"));
    // The queue is in fact empty, as "also this" has become the second prompt. The painted hint
    // makes the office believe that there is still something to fetch.
    shows("Press up to edit queued messages");
    await pause(300);
    const taken = office.ask("chat:unqueue", id);
    // The key finds an empty queue and brings what was said last, a moment late.
    await program.until(({ keys }) => keys.at(-1)?.data === "\x1b[A");
    shows("");
    await pause(300);
    shows("also this");
    // `\x15` is Ctrl+U, which clears the line: the text that the up key brought back must not stay
    // in the box, where it would mix with the next message.
    await program.until(({ keys }) => keys.at(-1)?.data.includes("\x15"));
    shows("");
    // "also this" is in its turn already. Handed back as well, it would probably be sent a second
    // time.
    expect(await taken).toEqual([]);
  });

  test("still waits when a prompt came up before it could be taken back", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    for (const text of ["work", "also this"]) await office.ask("chat:send", id, text);
    // The key is on its way while the box still shows.
    const rule = "─".repeat(100);
    program.screen([rule, "❯\u00a0Press up to edit queued messages", rule, "  esc to interrupt"].join("\n"));
    await office.until(async () => !(await office.screen(id)).includes("Effecting"));
    const taken = office.ask("chat:unqueue", id);
    // The request may fail before the check further down looks at it; the empty handler keeps that
    // from counting as unhandled, and the check still sees the error.
    taken.catch(() => {});
    await program.until(({ keys }) => keys.at(-1)?.data === "\x1b[A");
    void program.choose(["Do you want to proceed?"], ["Yes", "No"]);
    program.box();
    await expect(taken).rejects.toThrow("Answer what it asks first");
  });

  test("a mail waits for the person's draft in the terminal", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The backslash makes the Enter that follows a line break, so the draft stays open behind it.
    // An Enter alone is thus no sign that the box is free.
    await office.ask("pty-write", id, "a line\\");
    await office.ask("pty-write", id, "\r");
    office.agents.mailbox.fromOffice(id, "News");
    // Long enough for a mail that doesn't wait to be typed into the open draft.
    await pause(2_500);
    expect(program.typed()).toBe("a line\\\r");
    await office.ask("pty-write", id, "and another\r");
    await program.until(({ prompts }) => prompts.length === 2);
    // The draft arrives whole as the person's own prompt, and the mail follows as a second one
    // with the office's mark.
    expect(program.prompts).toEqual(["a line\nand another", "[Quillmoor] News"]);
  });
});
