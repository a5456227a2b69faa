/*
 * Checks what surrounds the launch of an agent's program: the options and token it gets, restarts,
 * sleep, and starts or terminals that fail. Each test opens its own office, often replacing a
 * dependency in the callback first, then hires an agent and follows its programs.
 * `standins.run(n)` waits for the nth program started in that office, so a restart after the first
 * launch appears as run 2. What the office announces is read from `office.of`, and tests count
 * these messages to tell a restart, which should pass unnoticed, from a real end.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test, vi } from "vitest";
import { createRecords } from "../../src/main/agents/crew/records";
import { Refusal } from "../../src/shared/refusal";
import { inOffice, type Office, openOffice, pause } from "../support/office";

let office: Office;
// The real clock and timers come back before the office closes, so closing doesn't run on mocked
// ones. `office` is still undefined if the very first opening fails.
afterEach(async () => {
  vi.restoreAllMocks();
  await office?.close();
});

/**
 * The helpers get a function because each test assigns another office; the variable is still empty
 * when this line runs.
 */
const { hire, ready } = inOffice(() => office);
/** While it is started anew it runs as little, but it isn't asleep. */
const asleep = () => office.until(() => office.of("pty-exit").length === 1);

describe("a launch", () => {
  test("runs one program with a token of its own, and again with another", async () => {
    office = await openOffice();
    const { id } = await hire({ model: "opus" });
    const first = await office.standins.run(1);
    await ready(id);
    // Waking an agent that already runs must not start another program. The count of two further
    // down includes only the first launch and the restart.
    await office.ask("wake-agent", id);
    expect(first.cwd).toBe(office.project);
    expect(first.option("--model")).toBe("opus");
    const token = first.env.QM_AGENT_TOKEN!;
    expect(token).toMatch(/^[0-9a-f]{48}$/);
    expect((await first.hook("Notification")).status).toBe(200);

    const before = (await office.ask("pty-buffer", id)).end;
    await office.ask("pty-resize", id, 90, 25);
    await office.ask("agent:restart", id);
    const second = await office.standins.run(2);
    await ready(id);
    expect(office.standins.all).toHaveLength(2);
    expect((await second.hook("Notification")).status).toBe(200);
    // The address comes from the second program's settings, so it is one in use now. The 401 is
    // then due to the old token and not to an address that no longer answers.
    const { url } = JSON.parse(readFileSync(second.option("--settings")!, "utf8")).hooks.Stop[0].hooks[0];
    const old = await fetch(url, { method: "POST", headers: { authorization: `Bearer ${token}` }, body: "{}" });
    expect(old.status).toBe(401);
    // The position in the output goes on from where the first program stopped instead of beginning
    // at zero again.
    expect((await office.ask("pty-buffer", id)).end).toBeGreaterThan(before);
    expect(office.of("pty-exit")).toEqual([]);
    expect((await office.ask("peek", [id]))[id]!.at(-1)).toContain("manual mode on");
  });

  test("drops the text that its conversation began with only when there is another", async () => {
    office = await openOffice();
    const { id, sessionId } = await hire();
    await ready(id);
    // The folder is named after the project's path, with a hyphen for each character that isn't a
    // letter or digit: /tmp/a.b becomes -tmp-a-b.
    const folder = join(office.home, ".claude", "projects", office.project.replace(/[^A-Za-z0-9]/g, "-"));
    const file = join(folder, `${sessionId}.jsonl`);
    const said = '{"type":"user","uuid":"u","message":{"role":"user","content":"hello"}}\n';
    mkdirSync(folder, { recursive: true });
    writeFileSync(
      file,
      `{"type":"attachment","attachment":{"type":"prompt_snapshot","systemPrompt":["old"]}}\n${said}`,
    );

    await office.ask("agent:restart", id);
    // The instructions are unchanged, so the conversation is resumed and the stored text stays in
    // the file.
    expect((await office.standins.run(2)).option("--resume")).toBe(sessionId);
    await ready(id);
    expect(readFileSync(file, "utf8")).toContain("old");
    const role = {
      id: "r",
      title: "Reviewer",
      blurb: "",
      source: "saved",
      options: { instructions: "Review." },
    } as const;
    // The role brings other instructions and starts the program anew by itself, without a request
    // for a restart. Now the stored text is out of date, and only its line may go: the message
    // must stay as it was, byte for byte.
    await office.ask("agent-set-role", id, role);
    expect((await office.standins.run(3)).option("--append-system-prompt")).toContain("Review.");
    expect(readFileSync(file, "utf8")).toBe(said);
  });

  test.each(["agent:sleep", "remove-agent"] as const)("%s during a restart is the end of it", async (request) => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("agent:restart", id);
    // No second program is awaited first, so this request meets the restart while it is still
    // under way.
    await office.ask(request, id);
    await asleep();
    // A start that was wrongly left pending gets time to show itself; checked at once, the count
    // would be one in either case.
    await pause(300);
    expect(office.standins.all).toHaveLength(1);
    expect(office.agents.running()).toEqual([]);
  });

  test("an agent counts as running while its program starts again: the app may be killed then", async () => {
    const noted: string[][] = [];
    office = await openOffice({}, (deps) => {
      deps.noteRunning = () => noted.push(office?.agents.running() ?? []);
    });
    const { id } = await hire();
    await ready(id);
    // Opening and hiring cause notes of their own, which don't matter here.
    noted.length = 0;
    await office.ask("agent:restart", id);
    await office.standins.run(2);
    await ready(id);
    // An empty list in between would mean that an app killed at that moment forgets the agent.
    expect(noted).toEqual([[id], [id]]);
  });

  test("the app's end during a restart is the end of it", async () => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("agent:restart", id);
    // Only the agents are closed, not the whole office, so it still answers the request below,
    // which must not start anything any more.
    await office.agents.close();
    await pause(300);
    expect(office.standins.all).toHaveLength(1);
    await office.ask("wake-agent", id);
    expect(office.agents.running()).toEqual([]);
  });

  test("an agent woken while it still goes to sleep comes back", async () => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("agent:sleep", id);
    // The end of the first program isn't awaited, so the wish to wake arrives in the midst of
    // going to sleep and must not get lost.
    await office.ask("wake-agent", id);
    await office.standins.run(2);
    await ready(id);
  });

  test("a restart that can't start leaves the agent asleep, and says why", async () => {
    // The first launch needs a working environment; the switch makes only a later one fail.
    let shell = true;
    office = await openOffice({}, (deps) => {
      const { environment } = deps;
      deps.environment = async () => {
        if (!shell) throw new Refusal("There is no shell.");
        return environment();
      };
    });
    const { id } = await hire();
    await ready(id);
    shell = false;
    // The request itself succeeds. The failure comes afterwards, as an event that carries the
    // refusal's words.
    await office.ask("agent:restart", id);
    await asleep();
    expect(office.of("agent-event").at(-1)).toMatchObject([{ type: "session-end", lastLine: "There is no shell." }]);
    shell = true;
    await office.ask("wake-agent", id);
    // Also for the windows that didn't wake it.
    expect(office.of("agent-event").at(-1)).toMatchObject([{ type: "activity", activity: "idle" }]);
    await ready(id);
  });

  test("output that never ends is drawn, and an agent whose terminal hangs can be started anew", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The sequences ask to scroll and to delete 2147483647 lines, the largest signed 32-bit
    // number, before the cursor goes home. Carried out line by line, they would keep the text
    // behind them from being drawn in time.
    program.write("\x1b[2147483647S\x1b[2147483647M\x1b[Hstill here");
    await office.until(async () => (await office.screen(id)).includes("still here"));
    // The program's parent is the process that holds its terminal, and `ps` gives its number.
    const helper = execFileSync("ps", ["-o", "ppid=", "-p", String(program.pid)]).toString();
    // A stopped process neither answers nor ends, and it can't catch this signal. The restart has
    // to get rid of the old program without its help.
    process.kill(Number(helper), "SIGSTOP");
    await office.ask("agent:restart", id);
    await office.standins.run(2);
    expect(program.ended).toBe(true);
  });

  test("a program that dies while it works leaves a word; one that was at rest needs none", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    // Counts on one exit for each run so far: after the second program is killed there must be
    // exactly two.
    const ends = async (run: number) => {
      process.kill((await office.standins.run(run)).pid, "SIGKILL");
      await office.until(() => office.of("pty-exit").length === run);
      return office.of("agent-event").at(-1)![0];
    };
    const program = await office.standins.run(1);
    await ready(id);
    await office.ask("chat:send", id, "work");
    // Killed before the prompt arrives, the program would still be at rest and the test would
    // check the wrong case.
    await program.until(({ prompts }) => prompts.length === 1);
    expect(await ends(1)).toMatchObject({ lastLine: "Its program ended in the middle of its work." });
    await office.ask("wake-agent", id);
    await office.standins.run(2);
    await ready(id);
    // The word left by the first death must not be repeated for the second.
    expect(await ends(2)).not.toHaveProperty("lastLine");
  });

  test("an agent whose terminal breaks down comes back, with what waits for it", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const helper = execFileSync("ps", ["-o", "ppid=", "-p", String(program.pid)]).toString();
    // Bound before the spy is set: otherwise the replacement would call itself without end. From
    // here the clock runs 60 seconds ahead, so the launch seems that much older than it is.
    const now = performance.now.bind(performance);
    vi.spyOn(performance, "now").mockImplementation(() => now() + 60_000);
    await office.ask("chat:send", id, "work");
    // This waits in the mailbox while the agent is busy with "work". The next program gets it
    // alone, and the prompt already handed over isn't sent twice.
    office.agents.mailbox.fromOffice(id, "News");
    process.kill(Number(helper), "SIGKILL");
    const next = await office.standins.run(2);
    expect(program.ended).toBe(true);
    await next.until(({ prompts }) => prompts.length === 1);
    expect(next.prompts).toEqual(["[Quillmoor] News"]);
    expect(office.of("pty-exit")).toEqual([]);
  });

  test("without its program or its folder an agent stays asleep, and says why", async () => {
    let program = "no-such-program";
    office = await openOffice({}, (deps) => {
      const { binFor } = deps;
      // An empty `program` falls through to the real lookup, so clearing it below leaves the
      // missing folder as the only obstacle.
      deps.binFor = (provider) => program || binFor(provider);
    });
    const { id } = await hire();
    await asleep();
    const [listed] = await office.ask("list-agents");
    expect(listed).toMatchObject({ online: false, lastLine: "Claude Code was not found on this computer." });
    program = "";
    rmSync(office.project, { recursive: true });
    await expect(office.ask("wake-agent", id)).rejects.toThrow("bob's folder is not there any more");
    // The wake that was refused counts as an end too, in addition to the failed launch.
    expect(office.of("pty-exit")).toHaveLength(2);
  });

  test("what it begins with reaches it whole, or it says that this is too long", async () => {
    let told = "Skill \0 text";
    office = await openOffice({}, ({ services }) => {
      services.addToLaunch(() => ({ opening: told }));
      services.addToLaunch(() => ({ opening: "Be kind." }));
    });
    const { id } = await hire();
    // An argument can't contain a NUL character, so it is taken out and the spaces on both sides
    // remain. The two parts follow in the order they were added, with a blank line between them.
    expect((await office.standins.run(1)).option("--append-system-prompt")).toBe("Skill  text\n\nBe kind.");
    await ready(id);
    // Linux takes less than this in a single argument: its limit is 131072 bytes.
    told = "x".repeat(200_000);
    await office.ask("agent:restart", id);
    await asleep();
    const [listed] = await office.ask("list-agents");
    expect(listed!.lastLine).toContain("at its start is too long");
  });

  test("a program that ends before it is ready shows its last line", async () => {
    office = await openOffice({ hold: true });
    await hire();
    // `ready` isn't awaited, since this program never gets that far.
    (await office.standins.run(1)).exit(1, "No conversation found with session ID: 7");
    await asleep();
    const [listed] = await office.ask("list-agents");
    expect(listed).toMatchObject({ online: false, lastLine: "No conversation found with session ID: 7" });
  });
});

test("agents.json cut in half is set aside and never written over", async () => {
  office = await openOffice();
  await hire();
  const file = join(office.home, "agents.json");
  // The first office must be finished with the file before it is cut, or it could still write a
  // whole one over it.
  await office.close();
  office = await openOffice({}, (deps) => {
    const file = join(deps.home, "agents.json");
    writeFileSync(file, '[{"id": "a", "name": "bo');
    // The records are made anew once the damaged text is on the disk, so that this is what they
    // read.
    deps.records = createRecords(file);
  });
  expect(await office.ask("list-agents")).toEqual([]);
  // Opening alone has already moved the damaged file away.
  expect(existsSync(file)).toBe(false);
  await hire();
  // The next hire writes a new file under the old name, and the one set aside must still lie next
  // to it.
  const names = readdirSync(office.home).filter((name) => name.startsWith("agents.json"));
  expect(names).toEqual(["agents.json", expect.stringMatching(/^agents\.json\.corrupt-\d+$/)]);
});

test("remote control that a program says nothing about is given up; a link that comes later counts", async () => {
  // The real timer is kept for the replacement to call. Only waits of exactly 30000 ms are cut to
  // 300; others keep their length.
  const wait = globalThis.setTimeout;
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((job: () => void, ms?: number) =>
    wait(job, ms === 30_000 ? 300 : ms)) as typeof setTimeout);
  office = await openOffice();
  const { id } = await hire({ remote: true });
  const program = await office.standins.run(1);
  const told = () => office.of("remote").map(([, state]) => ("reason" in state ? state.reason : state.state));
  await office.until(() => told().length === 2);
  expect(told()).toEqual([
    "starting",
    expect.stringMatching(/^Claude Code says nothing about remote control\. .+login/),
  ]);
  // Without a link the agent counts as idle. Once the late link turns remote control on it no
  // longer does, though it has no more work than before.
  const maySleep = () => office.agents.awake().map(({ idle }) => idle);
  expect(maySleep()).toEqual([true]);
  program.write("\r\nhttps://claude.ai/code/session_late\r\n");
  await office.until(() => told().length === 3);
  expect(office.of("remote").at(-1)).toEqual([id, { state: "on", link: "https://claude.ai/code/session_late" }]);
  expect(maySleep()).toEqual([false]);

  await office.ask("agent:sleep", id);
  await asleep();
  // The first three messages were "starting", the reason and "on", so the slice shows just what
  // going to sleep adds.
  expect(told().slice(3)).toEqual(["starting"]);
  await office.ask("agent:set-remote", id, false);
  // Switching it off reaches a sleeping agent without waking it: there is still only one program.
  expect([told().at(-1), office.standins.all.length]).toEqual(["off", 1]);
});
