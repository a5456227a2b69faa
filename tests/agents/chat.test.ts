import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test } from "vitest";
import { createRecords } from "../../src/main/agents/crew/records";
import type { AgentsDeps } from "../../src/main/agents/deps";
import { createAgents } from "../../src/main/agents/index";
import { claudeProgram } from "../../src/main/providers/claude";
import type { HireOptions } from "../../src/shared/agents";
import { undeliveredIn } from "../../src/shared/said";
import { type Office, openOffice } from "../support/office";

let office: Office;
afterEach(() => office?.close());

const hire = (options: HireOptions = {}, name?: string) => office.ask("add-agent", office.project, options, name);
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const ready = (id: string) => office.ready(id);

describe("what waits in a program's queue when that ends", () => {
  async function withQueue(change?: (deps: AgentsDeps) => void) {
    office = await openOffice({ steer: true }, change);
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    for (const text of ["work", "then\nthis", "exit", "!ls"]) await office.ask("chat:send", id, text);
    return { id, program };
  }
  const hears = async (n: number, ...texts: string[]) => {
    const program = await office.standins.run(n);
    await program.until(({ prompts }) => prompts.length === 1);
    program.done();
    if (texts.length > 1) await program.until(({ prompts }) => prompts.length === 2);
    await pause(1_200);
    expect(program.prompts).toEqual(texts);
  };

  test("is said to the next run, once and before anything new", async () => {
    const { id } = await withQueue();
    await office.ask("agent:restart", id);
    await office.ask("chat:send", id, "new");
    await hears(2, "then\nthis", "!ls\nnew");
    await office.ask("agent:restart", id);
    await office.ask("chat:send", id, "last");
    await hears(3, "last");
  });

  test("is said in its order, also when the next program ends before it has all of it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    await ready(id);
    const texts = ["work", "a", "b", "c", "d", "e", "f"];
    for (const text of texts) await office.ask("chat:send", id, text);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    await second.until(({ typed }) => typed().includes("b\x1b[201~\r"));
    second.screen("✢ Osmosing…");
    await office.ask("agent:restart", id);
    const third = await office.standins.run(3);
    await third.until(({ typed }) => typed().includes("f\x1b[201~\r"));
    const typed = [...third.typed().matchAll(/200~(.+?)\x1b/g)].map(([, text]) => text);
    expect(typed).toEqual(typed.toSorted());
    expect(typed.length).toBeGreaterThan(4);
  });

  test("is taken back in its order, also when the next program has only a part of it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    await ready(id);
    for (const text of ["work", "a", "b", "c", "d", "e", "f"]) await office.ask("chat:send", id, text);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    await second.until(({ typed }) => typed().includes("b\x1b[201~\r"));
    // Whoever types in the terminal isn't disturbed for a moment.
    for (const key of ["x", "\x7f"]) await office.ask("pty-write", id, key);
    await second.until(({ typed }) => typed().endsWith("\x7f"));
    await office.until(async () => (await office.screen(id)).includes("Press up to edit queued messages"));
    expect(await office.ask("chat:unqueue", id)).toEqual(["b", "c", "d", "e", "f"]);
  });

  test("is not for a new conversation, nor is what waits for the agent itself", async () => {
    const { id, program } = await withQueue();
    office.agents.mailbox.fromPerson(id, "later");
    office.agents.mailbox.fromOffice(id, "a note");
    const before = office.agents.byId(id)!.sessionId;
    await office.agents.renew(id);
    expect(program.ended).toBe(true);
    await office.agents.launch(id);
    office.agents.mailbox.fromPerson(id, "first");
    await hears(2, "first");
    const next = await office.standins.run(2);
    expect([next.option("--session-id"), next.option("--resume")]).toEqual([
      office.agents.byId(id)!.sessionId,
      undefined,
    ]);
    expect(next.option("--session-id")).not.toBe(before);
  });

  test("waits while the agent sleeps, and can be taken back", async () => {
    const { id, program } = await withQueue();
    program.exit(1);
    await office.until(() => undeliveredIn(office.agents.byId(id)?.said).length === 2);
    expect(office.of("chat-reset").at(-1)?.[0]).toBe(id);
    expect([await office.ask("chat:unqueue", id), await office.ask("chat:unqueue", id)]).toEqual([
      ["then\nthis", "!ls"],
      [],
    ]);
    await office.ask("wake-agent", id);
    await ready(id);
    await office.ask("chat:send", id, "new");
    await hears(2, "new");
  });

  test("outlives the app, also one that was killed", async () => {
    let given: AgentsDeps | undefined;
    const { id } = await withQueue((deps) => (given = deps));
    const file = join(office.home, "agents.json");
    const before = readFileSync(file);
    await office.agents.close();
    // As if nobody had been there to look.
    writeFileSync(file, before);
    office.agents = createAgents({ ...given!, records: createRecords(file) });
    await office.agents.listen(claudeProgram);
    await office.agents.launch(id);
    await hears(2, "then\nthis", "!ls");
  });
});

test("who was at work when the app was killed is cut off until it goes on", async () => {
  let given: AgentsDeps | undefined;
  office = await openOffice({ steer: true }, (deps) => (given = deps));
  const { id } = await hire();
  const program = await office.standins.run(1);
  await ready(id);
  const listed = async () => (await office.agents.requests["list-agents"]!({ id: "window" } as never))[0]!;
  await program.hook("UserPromptSubmit", { prompt: "hello" });
  await office.until(async () => (await listed()).activity === "thinking");
  expect((await listed()).cutOff).toBeUndefined();
  const file = join(office.home, "agents.json");
  const killed = readFileSync(file);
  await office.agents.close();
  writeFileSync(file, killed);

  office.agents = createAgents({ ...given!, records: createRecords(file) });
  await office.agents.listen(claudeProgram);
  expect(await listed()).toMatchObject({ online: false, cutOff: true });
  await office.agents.launch(id);
  const next = await office.standins.run(2);
  await office.until(() => !office.agents.mailbox.isStarting(id));
  expect((await listed()).cutOff).toBe(true);
  const rule = "─".repeat(80);
  const works = ["✢ Osmosing…", rule, "❯\u00a0", rule].join("\n");
  next.screen(works);
  await pause(2_500);
  const { activity, cutOff } = await listed();
  expect([activity, cutOff], "it only took up its conversation").toEqual([undefined, true]);
  next.box();
  for (const name of ["PreCompact", "PostCompact"]) await next.hook(name, { trigger: "manual" });
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff, "it only made room in its conversation").toBe(true);
  await next.hook("UserPromptSubmit", { prompt: "go on" });
  await office.until(async () => !(await listed()).cutOff);
  await next.hook("Stop");
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff).toBeUndefined();

  // The person talks to it from their phone, and no event tells of a turn that begins by itself.
  next.screen(works);
  await office.until(async () => (await listed()).activity === "thinking");
  next.box();

  // That it has made room in the middle of a turn may never be told.
  for (const name of ["UserPromptSubmit", "PreCompact", "Stop"]) await next.hook(name);
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff, "it has finished").toBeUndefined();

  await next.hook("UserPromptSubmit", { prompt: "once more" });
  await office.until(async () => (await listed()).activity === "thinking");
  await office.agents.requests["chat:interrupt"]!({ id: "window" } as never, id);
  next.exit(0);
  await office.until(async () => !(await listed()).online);
  expect((await listed()).cutOff, "stopped by the person").toBeUndefined();
});

describe("what the person says", () => {
  test("waits for the input box of a new agent, and goes in its order", async () => {
    office = await openOffice({ hold: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    const sent = ["first\nwith two lines", "1. second", "\x1b[201~third\x07"].map((text) =>
      office.ask("chat:send", id, text),
    );
    await pause(300);
    expect(program.typed()).toBe("");
    office.standins.begin(program);
    await Promise.all(sent);
    // What waits together is taken up together.
    const said = () => program.prompts.join("\n");
    await program.until(() => said().includes("third"));
    expect(said()).toBe("first\nwith two lines\n1. second\nthird");
    // The program would wait for a command then, and take the next message for one.
    await expect(office.ask("chat:send", id, "! ")).rejects.toThrow("Write the shell command");
  });

  test("never goes into a menu, not even when it comes up behind the paste", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const choice = program.choose(["Delete it all?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    await expect(office.ask("chat:send", id, "hello")).rejects.toThrow("Claude is showing a menu. Answer it first");
    expect(program.typed()).toBe("");
    await office.ask("menu:answer", id, 1);
    expect(await choice).toBe(1);

    // The menu is there before the Enter behind the paste does anything, or comes right behind that. A prompt that has
    // just come up takes no notice of it.
    for (const [end, isSlow] of [["hello"], ["\r"], ["\r", true]] as const) {
      program.deaf(3);
      const sent = office.ask("chat:send", id, "hello").catch((error: Error) => error.message);
      const before = program.typed().length;
      await program.until((now) => now.typed().slice(before).includes(end));
      if (isSlow) {
        program.screen("half a picture");
        await pause(600);
        program.box();
      }
      const sudden = program.choose(["Allow that?"], ["Yes", "No"]);
      expect(await sent).toContain("Claude is showing a menu");
      program.deaf(0);
      await office.until(() => office.of("terminal-menu").at(-1)?.[1]?.title === "Allow that?");
      await office.ask("menu:cancel", id);
      expect(await sudden).toBe(-1);
    }
    // What stayed in the program's box is not sent along.
    await office.ask("chat:send", id, "something else");
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["something else"]);
  });

  test("that a prompt kept out comes back once, also when the turn is stopped then", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build it");
    await program.until(({ prompts }) => prompts.length === 1);
    program.say("I begin.");
    program.deaf(3);
    const sent = office.ask("chat:send", id, "hello").catch((error: Error) => error.message);
    await program.until(({ typed }) => /hello[^\r]*\r/.test(typed()));
    void program.choose(["Allow that?"], ["Yes", "No"]);
    expect(await sent).toContain("Claude is showing a menu");
    program.deaf(0);
    await office.until(() => office.of("terminal-menu").at(-1)?.[1]);
    await office.ask("menu:cancel", id);
    await office.ask("chat:interrupt", id);
    await office.until(async () => !/hello/.test(await office.screen(id)));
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
    expect(office.of("composer-prefill")).toEqual([[id, "build\nthe wrong thing", "stop"]]);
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
      await (when === "behind it" ? sent : pause(300));
      await office.ask("chat:interrupt", id);
      const next = office.ask("chat:send", id, "something else");
      await pause(1200);
      process.kill(program.pid, "SIGCONT");
      await Promise.all([sent, next]);
      await program.until(({ prompts }) => prompts.includes("something else"));
      expect(office.of("composer-prefill")).toEqual([[id, "build it", "stop"]]);
    },
  );

  test("that is sent now and stopped before it went out comes back once, with what it took along", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, "build it");
    await program.until(({ prompts }) => prompts.length === 1);
    const sent = office.ask("chat:send", id, "in blue", true);
    await program.until(({ keys }) => keys.some(({ data }) => data.includes("\x15")));
    process.kill(program.pid, "SIGSTOP");
    await pause(300);
    await office.ask("chat:interrupt", id);
    process.kill(program.pid, "SIGCONT");
    await sent;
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
    await office.until(async () => (await office.screen(id)).includes("I begin."));
    await office.ask("chat:interrupt", id);
    await pause(1_000);
    await office.ask("pty-write", id, "half a thought");
    await pause(500);
    expect([await office.screen(id), office.of("composer-prefill")]).toEqual([expect.stringContaining("half a"), []]);
  });

  test("comes with what the office had said when the turn was stopped", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    office.agents.mailbox.fromOffice(id, "Your plan was approved.");
    await program.until(({ prompts }) => prompts.length === 1);
    const [told = ""] = program.prompts;
    await office.ask("chat:interrupt", id, told);
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    expect([program.prompts, office.of("composer-prefill")]).toEqual([[told], []]);
    // It is typed first, where the person had begun something.
    await office.ask("pty-write", id, "half a thought");
    await pause(200);
    await office.ask("chat:send", id, "make it blue");
    program.done();
    await program.until(({ prompts }) => prompts.length === 3);
    expect(program.prompts.slice(1)).toEqual([told, "make it blue"]);
    expect(office.of("composer-prefill")).toEqual([[id, "half a thought", "stop"]]);
  });

  test("comes with that once, also when the program is started again before it takes it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    office.agents.mailbox.fromOffice(id, "Your plan was approved.");
    await program.until(({ prompts }) => prompts.length === 1);
    const [told = ""] = program.prompts;
    await office.ask("chat:interrupt", id, told);
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    program.screen("✢ Osmosing…");
    await office.until(async () => (await office.screen(id)).includes("Osmosing"));
    const sent = office.ask("chat:send", id, "make it blue");
    await pause(200);
    await office.ask("agent:restart", id);
    await sent;
    const next = await office.standins.run(2);
    await next.until(({ typed }) => /blue[^\r]*\r/.test(typed()));
    expect(next.typed().split(told)).toHaveLength(2);
  });

  test("or a command gives the window what the person had begun in the terminal", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const drafts = ["look for whoever calls this function in the tests", "and another"];
    await office.ask("pty-write", id, drafts[0]!);
    await pause(200);
    await office.ask("chat:send", id, "look for whoever calls this function, and build it");
    await program.until(({ prompts }) => prompts.length === 1);
    await office.until(async () => (await office.ask("list-agents"))[0]!.activity === "idle");
    await office.ask("pty-write", id, drafts[1]!);
    await pause(200);
    await office.agents.commandTaker(id)!.type({ id: "window" }, "/model opus");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["look for whoever calls this function, and build it", "/model opus"]);
    expect(office.of("composer-prefill")).toEqual(drafts.map((draft) => [id, draft, "stop"]));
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
    await say("in blue", true);
    await program.until(({ prompts }) => prompts.length === 2);
    const back = [[id, "build it in red", "queue"]];
    expect([program.prompts[1], office.of("composer-prefill")]).toEqual(["build it\nin blue", back]);
    // A command stands alone.
    await say("/compact", true);
    await office.until(() => office.of("composer-prefill").length > 1);
    expect(office.of("composer-prefill")).toEqual([...back, [id, "build it\nin blue", "stop"]]);
  });

  test("arrives once, also when its Enter is lost or would begin a new line", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    program.deaf(1);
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
    program.screen([rule, "❯\u00a0", rule, "  esc to interrupt"].join("\n"));
    const sent = office.ask("chat:send", id, "second");
    await program.until(({ typed }) => /second[^\r]*\r/.test(typed()));
    program.box();
    await sent;
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["first", "second"]);
  });

  test("is said once to the next program when this one ends without having taken any of its keys", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    program.deaf(9);
    office.agents.mailbox.fromPerson(id, "hello");
    await program.until(({ typed }) => /hello[^\r]*(?:\r[^\r]*){3}hello[^\r]*\r/.test(typed()));
    program.exit(1);
    await office.until(
      () =>
        undeliveredIn(office.agents.byId(id)?.said)
          .map(({ text }) => text)
          .join() === "hello",
    );
  });

  test("is said once, whenever a restart comes in between", async () => {
    office = await openOffice();
    const delays = [0, 100, 200, 300];
    await Promise.all(
      delays.map(async (delay) => {
        const { id } = await hire();
        await ready(id);
        const sent = office.ask("chat:send", id, `after ${delay}`);
        await pause(delay);
        await office.ask("agent:restart", id);
        await sent;
      }),
    );
    const projects = join(office.home, ".claude/projects");
    const said = () =>
      readdirSync(projects, { recursive: true, encoding: "utf8" })
        .filter((name) => name.endsWith(".jsonl"))
        .flatMap((name) => readFileSync(join(projects, name), "utf8").split("\n"))
        .flatMap((line) => (line.includes('"type":"user"') ? [JSON.parse(line).message.content] : []));
    await office.until(() => said().length >= delays.length);
    expect(said().sort()).toEqual(delays.map((delay) => `after ${delay}`));
  });

  test("is work also when it waited: no event tells when its turn begins", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const before = office.of("agent-event").length;
    for (const text of ["work", "then this"]) await office.ask("chat:send", id, text);
    program.done();
    await program.until(({ prompts }) => prompts.length === 2);
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("Wait until it finishes its turn.");
    const events = office.of("agent-event").slice(before);
    const doing = events.flatMap(([event]) => (event.type === "activity" ? event.activity : []));
    expect(doing).not.toContain("idle");
  });

  test("is not all over while the program's own subagents go on, or something is to wake it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const stop = (...tasks: object[]) => program.hook("Stop", { background_tasks: tasks });
    await stop({ id: "a1", type: "subagent", status: "running" });
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("It has agents working for it.");
    await expect(office.ask("agent-reconfigure", id, { model: "sonnet" })).rejects.toThrow("Wait until it finishes");
    const maySleep = () => office.agents.awake().map(({ idle }) => idle);
    await program.hook("Stop", { session_crons: [{ id: "c1", loop: true }] });
    expect(maySleep()).toEqual([false]);
    await stop();
    expect(maySleep()).toEqual([true]);
    await program.hook("Stop", { session_crons: [{ id: "c1" }] });
    await office.ask("agent-reconfigure", id, { model: "sonnet" });
    const next = await office.standins.run(2);
    await ready(id);
    // A timetable comes back with the conversation.
    expect(maySleep()).toEqual([false]);
    await next.hook("Stop", {});
    expect(maySleep()).toEqual([true]);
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
    await expect(office.ask("agent:sleep", id)).rejects.toThrow("It has agents working for it.");
    // A window that opens now hears of them, too.
    const begun = () => office.of("agent-event").filter(([event]) => event.type === "subagent-start").length;
    const before = begun();
    await office.ask("resync");
    expect(begun() - before).toBe(2);

    const over = () =>
      office.of("agent-event").flatMap(([event]) => (event.type === "subagent-stop" ? event.subagentId : []));
    // Its agent stopped the other one, which tells nothing itself.
    await program.hook("Stop", { background_tasks: [{ id: "a2", type: "subagent", status: "running" }] });
    expect(over()).toEqual(["a1"]);
    await office.ask("agent:restart", id);
    await office.standins.run(2);
    expect(over()).toEqual(["a1", "a2"]);
    await ready(id);
    await office.ask("agent:sleep", id);
  });

  test("one whose turn failed keeps the agent from nothing: another model may be what helps", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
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
    expect(await office.ask("chat:unqueue", id)).toEqual(["also this", "and that"]);
    expect(await office.ask("chat:unqueue", id)).toEqual([]);
    program.done();
    await pause(200);
    expect(program.prompts).toEqual(["work"]);
  });

  test("is a message and a command again when both came back and go out as one text", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    for (const text of ["work", "also this", "!ls"]) await office.ask("chat:send", id, text);
    const back = await office.ask("chat:unqueue", id);
    const before = program.typed().length;
    await office.ask("chat:send", id, back.join("\n"));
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
    shows("Press up to edit queued messages");
    await pause(300);
    const taken = office.ask("chat:unqueue", id);
    // The key finds an empty queue and brings what was said last, a moment late.
    await program.until(({ keys }) => keys.at(-1)?.data === "\x1b[A");
    shows("");
    await pause(300);
    shows("also this");
    await program.until(({ keys }) => keys.at(-1)?.data.includes("\x15"));
    shows("");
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
    await office.ask("pty-write", id, "a line\\");
    await office.ask("pty-write", id, "\r");
    office.agents.mailbox.fromOffice(id, "News");
    await pause(2_500);
    expect(program.typed()).toBe("a line\\\r");
    await office.ask("pty-write", id, "and another\r");
    await program.until(({ prompts }) => prompts.length === 2);
    expect(program.prompts).toEqual(["a line\nand another", "[Quillmoor] News"]);
  });
});
