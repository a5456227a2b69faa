// What the end of a program, or of the whole app, leaves to its next run.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test } from "vitest";
import { createRecords } from "../../src/main/agents/crew/records";
import type { AgentsDeps } from "../../src/main/agents/deps";
import { createAgents } from "../../src/main/agents/index";
import { claudeProgram } from "../../src/main/providers/claude";
import { formatDelivery } from "../../src/shared/mail";
import { GO_ON } from "../../src/shared/queue";
import { undeliveredIn } from "../../src/shared/said";
import { inOffice, type Office, openOffice, pause } from "../support/office";

let office: Office;
afterEach(() => office?.close());
const { hire, ready } = inOffice(() => office);

const recordsFile = () => join(office.home, "agents.json");

/** Starts the agents' domain again as after a kill: with the records as they stood then. */
async function startAgain(given: AgentsDeps, killed: Buffer) {
  // Closed first, and the records written afterwards: whatever an orderly end still saves is
  // replaced by what stood there at the kill.
  await office.agents.close();
  writeFileSync(recordsFile(), killed);
  // The new domain gets the same dependencies but reads its records afresh from the file, so
  // nothing held in memory survives.
  office.agents = createAgents({ ...given, records: createRecords(recordsFile()) });
  await office.agents.listen(claudeProgram);
}

describe("what waits in a program's queue when that ends", () => {
  // Leaves a program with "work" as its turn and the others behind it. Of these, "then\nthis" and
  // "!ls" are owed to the next run; "exit" is not, and the tests below expect it nowhere.
  async function withQueue(change?: (deps: AgentsDeps) => void) {
    office = await openOffice({ steer: true }, change);
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    for (const text of ["work", "then\nthis", "exit", "!ls"]) await office.ask("chat:send", id, text);
    return { id, program };
  }
  // Expects run `n` to take up exactly these texts, at most two prompts. The first turn is ended
  // by hand so that the second prompt can follow, and the pause lets a doubled one show itself
  // before the lists are compared.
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
    // "new" was sent after the restart and still comes last. It shares a prompt with "!ls" because
    // both were waiting when the first turn ended.
    await hears(2, "then\nthis", "!ls\nnew");
    await office.ask("agent:restart", id);
    await office.ask("chat:send", id, "last");
    // Run 2 has had everything else, so the second restart may not bring any of it back.
    await hears(3, "last");
  });

  test("is said in its order, also when the next program ends before it has all of it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    await ready(id);
    // Behind "work" the texts are in alphabetical order, so a sorted copy is enough to check the
    // order below.
    const texts = ["work", "a", "b", "c", "d", "e", "f"];
    for (const text of texts) await office.ask("chat:send", id, text);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    // The end of the paste and its Enter: "b" has been sent to the second program, which is then
    // restarted before it has been given everything.
    await second.until(({ typed }) => typed().includes("b\x1b[201~\r"));
    second.screen("✢ Osmosing…");
    await office.ask("agent:restart", id);
    const third = await office.standins.run(3);
    await third.until(({ typed }) => typed().includes("f\x1b[201~\r"));
    // Takes the text of each paste, from the sequence that opens it to the next escape character.
    const typed = [...third.typed().matchAll(/200~(.+?)\x1b/g)].map(([, text]) => text);
    expect(typed).toEqual(typed.toSorted());
    // An almost empty list would be in order too, so more than four texts are required.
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
    // The "x" and the backspace leave the box as it was, but they count as someone typing. That
    // holds back the rest, so "c" to "f" are still with the office while "b" is in the program.
    await second.until(({ typed }) => typed().endsWith("\x7f"));
    await office.until(async () => (await office.screen(id)).includes("Press up to edit queued messages"));
    // "a" has become the turn. "b" comes out of the program's queue and the others from the
    // office, and the answer must join both parts in the order in which they were sent.
    expect(await office.ask("chat:unqueue", id)).toEqual(["b", "c", "d", "e", "f"]);
  });

  test("is not for a new conversation, nor is what waits for the agent itself", async () => {
    const { id, program } = await withQueue();
    // Neither these two nor the queue of the old program may reach the new conversation; "first",
    // sent after the launch, is all that it hears.
    office.agents.mailbox.fromPerson(id, "later");
    office.agents.mailbox.fromOffice(id, "a note");
    const before = office.agents.byId(id)!.sessionId;
    await office.agents.renew(id);
    expect(program.ended).toBe(true);
    await office.agents.launch(id);
    office.agents.mailbox.fromPerson(id, "first");
    await hears(2, "first");
    const next = await office.standins.run(2);
    // The new program is given an id to begin with and nothing to resume, and the id is the one in
    // the agent's record.
    expect([next.option("--session-id"), next.option("--resume")]).toEqual([
      office.agents.byId(id)!.sessionId,
      undefined,
    ]);
    expect(next.option("--session-id")).not.toBe(before);
  });

  test("isn't said again when it had just gone into the turn, which the next program has with it", async () => {
    const { id, program } = await withQueue();
    const result = { type: "tool_result", tool_use_id: "read", content: "1" };
    // Leaving the queue does not yet prove that a message was heard. The attachment recorded below
    // shows that it joined the running turn, so the resumed conversation already holds it.
    program.record({ type: "queue-operation", operation: "remove", content: "then\nthis" });
    program.record({ type: "user", message: { role: "user", content: [result] } });
    const joined = { type: "queued_command", prompt: "then\nthis", origin: { kind: "human" } };
    program.record({ type: "attachment", attachment: joined, timestamp: new Date(Date.now() - 5_000).toISOString() });
    await office.ask("agent:restart", id);
    // The turn was cut off, so the next program is told to go on in place of "then\nthis". "!ls"
    // had joined no turn and is still said.
    await hears(2, GO_ON, "!ls");
  });

  test("waits while the agent sleeps, and can be taken back", async () => {
    const { id, program } = await withQueue();
    program.exit(1);
    // Waits until the record counts both texts as undelivered; taken back earlier, they might
    // still be missing.
    await office.until(() => undeliveredIn(office.agents.byId(id)?.said).length === 2);
    expect(office.of("chat-reset").at(-1)?.[0]).toBe(id);
    expect([await office.ask("chat:unqueue", id), await office.ask("chat:unqueue", id)]).toEqual([
      ["then\nthis", "!ls"],
      [],
    ]);
    await office.ask("wake-agent", id);
    await ready(id);
    await office.ask("chat:send", id, "new");
    // What was taken back is the person's again, so the woken program hears only the new message.
    await hears(2, "new");
  });

  test("outlives the app, also one that was killed", async () => {
    let given: AgentsDeps | undefined;
    const { id } = await withQueue((deps) => (given = deps));
    // The file is read before `startAgain` is entered, as arguments are evaluated first. It thus
    // holds what was saved before the domain is closed.
    await startAgain(given!, readFileSync(recordsFile()));
    await office.agents.launch(id);
    await hears(2, "then\nthis", "!ls");
  });

  test.each([
    ["began a turn", "a"],
    ["was queued again", "b"],
  ])("is said once, also when the app was killed right behind the Enter of one that %s", async (_what, last) => {
    // `last` is the text whose Enter has just gone out. "a" begins a turn in the second program,
    // while "b" only waits in its queue.
    let given: AgentsDeps | undefined;
    office = await openOffice({ steer: true }, (deps) => (given = deps));
    const { id } = await hire();
    await ready(id);
    for (const text of ["work", "a", "b", "c"]) await office.ask("chat:send", id, text);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    await second.until(({ typed }) => typed().includes(`${last}\x1b[201~\r`));
    // Read right behind the Enter, before the program's end can change the records. These are the
    // ones put back below.
    const killed = readFileSync(recordsFile());
    // A program that the app ends would leave the turn that has just begun.
    second.exit(1);
    await office.until(() => !office.agents.running().includes(id));
    await startAgain(given!, killed);
    await office.agents.launch(id);
    const third = await office.standins.run(3);
    await office.until(() => !undeliveredIn(office.agents.byId(id)?.said).length);
    // The same in both cases: "a" is a turn of the conversation and isn't repeated. "b" was at
    // most in the queue of a program that has ended, so it is said again, followed by "c".
    expect([...third.typed().matchAll(/200~(.+?)\x1b/g)].map(([, text]) => text)).toEqual(["b", "c"]);
  });
});

test("who was at work when the app was killed is cut off until it goes on", async () => {
  let given: AgentsDeps | undefined;
  office = await openOffice({ steer: true }, (deps) => (given = deps));
  const { id } = await hire();
  const program = await office.standins.run(1);
  await ready(id);
  // Looks up `office.agents` at each call, because `startAgain` puts another domain in its place.
  const listed = async () => (await office.agents.requests["list-agents"]!({ id: "window" } as never))[0]!;
  await program.hook("UserPromptSubmit", { prompt: "hello" });
  await office.until(async () => (await listed()).activity === "thinking");
  expect((await listed()).cutOff).toBeUndefined();
  await startAgain(given!, readFileSync(recordsFile()));
  // Nothing reported an end of the turn, so the saved records are all that tells of the unfinished
  // work.
  expect(await listed()).toMatchObject({ online: false, cutOff: true });
  await office.agents.launch(id);
  const next = await office.standins.run(2);
  await office.until(() => !office.agents.mailbox.isStarting(id));
  expect((await listed()).cutOff).toBe(true);
  const rule = "─".repeat(80);
  // Looks like work, but no hook has told of a prompt. Right after the start this must not pass
  // for a turn, or the mark would vanish although nothing was continued.
  const works = ["✢ Osmosing…", rule, "❯\u00a0", rule].join("\n");
  next.screen(works);
  await pause(2_500);
  const { activity, cutOff } = await listed();
  expect([activity, cutOff], "it only took up its conversation").toEqual([undefined, true]);
  next.box();
  for (const name of ["PreCompact", "PostCompact"]) await next.hook(name, { trigger: "manual" });
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff, "it only made room in its conversation").toBe(true);
  // A turn that another agent's mail began does not take up the person's task again, so its end
  // leaves the mark in place.
  await next.hook("UserPromptSubmit", { prompt: formatDelivery("bob", "Which port is it?", true) });
  await office.until(async () => (await listed()).activity === "thinking");
  await next.hook("Stop");
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff, "it only answered another agent").toBe(true);
  // The person's own prompt takes the mark away as soon as the turn begins; no Stop is needed for
  // that.
  await next.hook("UserPromptSubmit", { prompt: "go on" });
  await office.until(async () => !(await listed()).cutOff);
  // The same kind of mail once more, now without the mark: it doesn't bring the mark back either.
  await next.hook("UserPromptSubmit", { prompt: formatDelivery("bob", "And which host?", true) });
  await next.hook("Stop");
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff).toBeUndefined();

  // The person talks to it from their phone, and no event tells of a turn that begins by itself.
  next.screen(works);
  // The picture alone has to be enough here. It is the same one that was ignored after the start,
  // but by now the agent has been through turns.
  await office.until(async () => (await listed()).activity === "thinking");
  next.box();

  // That it has made room in the middle of a turn may never be told.
  for (const name of ["UserPromptSubmit", "PreCompact", "Stop"]) await next.hook(name);
  // No PostCompact follows the PreCompact, so the Stop has to end the turn by itself; otherwise
  // the agent would seem busy from then on.
  await office.until(async () => (await listed()).activity === "idle");
  expect((await listed()).cutOff, "it has finished").toBeUndefined();

  await next.hook("UserPromptSubmit", { prompt: "once more" });
  await office.until(async () => (await listed()).activity === "thinking");
  // The interrupt comes before the program ends. Without it, the end of a program in the middle of
  // a turn would look like work that was cut off.
  await office.agents.requests["chat:interrupt"]!({ id: "window" } as never, id);
  next.exit(0);
  await office.until(async () => !(await listed()).online);
  expect((await listed()).cutOff, "stopped by the person").toBeUndefined();
});

describe("what the person says", () => {
  test("is said once to the next program when this one ends without having taken any of its keys", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    program.deaf(9);
    office.agents.mailbox.fromPerson(id, "hello");
    // Asks for three Enters behind the first "hello", then for the text once more with another
    // Enter. By then the office has repeated both, and the program still hasn't taken anything.
    await program.until(({ typed }) => /hello[^\r]*(?:\r[^\r]*){3}hello[^\r]*\r/.test(typed()));
    program.exit(1);
    // However often it was typed, the record has to hold it as one undelivered message.
    await office.until(
      () =>
        undeliveredIn(office.agents.byId(id)?.said)
          .map(({ text }) => text)
          .join() === "hello",
    );
  });

  test("is said once, whenever a restart comes in between", async () => {
    office = await openOffice();
    // The restarts come 0 to 300 ms after the sending, so they can hit different moments of the
    // delivery. Each delay has its own agent, and they all run at once.
    const delays = [0, 100, 200, 300];
    await Promise.all(
      delays.map(async (delay) => {
        const { id } = await hire();
        await ready(id);
        // Not awaited before the restart, which is meant to fall into the delivery. It is awaited
        // afterwards, so a message that failed would fail the test.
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
    // Waits for at least as many as were sent; the exact comparison below then finds one that was
    // said twice. Sorting as text fits here, as "after 0" to "after 300" keep the order of the
    // delays.
    await office.until(() => said().length >= delays.length);
    expect(said().sort()).toEqual(delays.map((delay) => `after ${delay}`));
  });
});
