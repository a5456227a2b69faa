import { join } from "node:path";
import { afterEach, describe, expect, test } from "vitest";
import { createRecords } from "../../src/main/agents/crew/records";
import { claudeProgram } from "../../src/main/providers/claude";
import { menuKey } from "../../src/shared/prompts";
import { BUILT_IN_ROLES } from "../../src/shared/roles";
import { inOffice, type Office, openOffice } from "../support/office";

let office: Office;
// The office may still be undefined here, if opening the first one failed, so the call is optional
// and the real error isn't hidden by a second one.
afterEach(() => office?.close());

const RULE = "─".repeat(80);

/**
 * The helpers get a function, not the office itself: nothing is open yet when this line runs, and
 * every test puts a new office into the variable.
 */
const { hire, ready } = inOffice(() => office);

describe("prompts", () => {
  test("the trust prompt is answered from the window, and a message sent before it waits", async () => {
    office = await openOffice({ trust: true });
    const { id } = await hire();
    // Kept as a promise, since the message waits for the trust prompt. Awaiting it here would keep
    // the test from ever reaching the answer below.
    const sent = office.ask("chat:send", id, "hello");
    await office.until(() => office.of("trust-prompt").length === 1);
    expect(office.of("trust-prompt")).toEqual([[id, office.project]]);
    await office.ask("answer-trust", id, true);
    await sent;
    const program = await office.standins.run(1);
    await program.until(({ prompts }) => prompts.length === 1);
    expect(program.prompts).toEqual(["hello"]);
    // The null is how windows learn that the prompt is gone: one event opens it with the folder,
    // one closes it.
    expect(office.of("trust-prompt")).toEqual([
      [id, office.project],
      [id, null],
    ]);
  });

  test("an answer to the trust prompt that its program doesn't take is told", async () => {
    // A copy, so that the provider which other tests share keeps its own `answerTrust`. The office
    // is handed this same object every time, so exchanging the function on it further down takes
    // effect in the running office.
    const screen = { ...claudeProgram.screen };
    screen.answerTrust = async () => false;
    office = await openOffice({ trust: true }, (deps) => {
      deps.providerOf = () => ({ ...claudeProgram, screen });
    });
    const { id } = await hire();
    await office.until(() => office.of("trust-prompt").length === 1);
    await expect(office.ask("answer-trust", id, true)).rejects.toThrow("Could not answer the trust prompt");
    // Its program ends by this answer, and nothing went wrong.
    screen.answerTrust = claudeProgram.screen.answerTrust;
    await office.ask("answer-trust", id, false);
    await office.until(() => office.of("pty-exit").length === 1);
  });

  test("a folder is trusted once for all who ask about it", async () => {
    office = await openOffice({ trust: true });
    // The two are hired one after the other, which makes the second agent's program run 2 below.
    const [first, second] = [await hire(), await hire()];
    await office.until(() => office.of("trust-prompt").length === 2);
    await office.ask("answer-trust", first.id, true);
    // Nobody answers for the second agent. That it becomes ready as well shows that the answer
    // given for the first was used for it.
    await Promise.all([first, second].map(({ id }) => ready(id)));
    expect(office.of("trust-prompt")).toContainEqual([second.id, null]);
    // What its program asks after an answer that nobody had to give is still shown.
    (await office.standins.run(2)).choose(["Use this server?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
  });

  test("an answer counts only for the menu that was offered", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    program.choose(["Remove a.txt?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    expect(office.of("terminal-menu")[0]![1]).toMatchObject({ title: "Remove a.txt?", options: ["Yes", "No"] });
    // Drawn over the first menu, which nobody has answered. Its promise gives the index that is
    // chosen in the end.
    const other = program.choose(["Remove everything?"], ["Yes", "No"]);
    // Waits for the screen and not for an event, to answer in the moment when the program already
    // shows the second menu while windows were told of the first.
    await office.until(async () => (await office.screen(id)).includes("everything"));
    await expect(office.ask("menu:answer", id, 0)).rejects.toThrow("That menu is gone.");
    // The refusal must come before any key goes out: a key meant for "Remove a.txt?" would have
    // confirmed "Remove everything?".
    expect(program.typed()).toBe("");
    await office.until(() => office.of("terminal-menu").length === 2);
    // A window that hasn't drawn the new one yet still answers the first.
    const [read] = office.of("terminal-menu").map(([, menu]) => menuKey(menu!));
    // Now the office knows the second menu, so the index alone would fit it. The key of the menu
    // that the window had read tells that 0 was meant for the first.
    await expect(office.ask("menu:answer", id, 0, read)).rejects.toThrow("That menu is gone.");
    expect(program.typed()).toBe("");
    await office.ask("menu:answer", id, 0);
    expect(await other).toBe(0);
    // It had nothing to do before, so it hasn't finished anything now.
    await office.until(() => office.of("terminal-menu").at(-1)![1] === null);
    // Events without an activity become false here and stay in the list, so the comparison below
    // also shows that no other agent event came between the two menus and the idle.
    const told = office.of("agent-event").map(([event]) => "activity" in event && event.activity);
    expect(told.slice(told.indexOf("permission"))).toEqual(["permission", "permission", "idle"]);
  });

  test.each(["menu:answer", "menu:cancel"] as const)("%s counts once, however slow the program is", async (request) => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // The promise is dropped on purpose: this test looks at the events, not at the choice.
    void program.choose(["Remove a.txt?"], ["Yes", "No"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    // A stopped process reads no keys and draws nothing, so the menu stays on the screen after the
    // answer was sent, as on a very slow computer.
    process.kill(program.pid, "SIGSTOP");
    const answered = request === "menu:answer" ? office.ask(request, id, 0) : office.ask(request, id);
    // Long enough that an office which took the unchanged screen for an unanswered menu would have
    // offered it again before the program goes on.
    await new Promise((done) => setTimeout(done, 1_800));
    process.kill(program.pid, "SIGCONT");
    await answered;
    await office.until(() => office.of("terminal-menu").at(-1)![1] === null);
    // The closing event carries null instead of a menu, which gives the undefined. A menu offered
    // twice would put its title here a second time.
    expect(office.of("terminal-menu").map(([, menu]) => menu?.title)).toEqual(["Remove a.txt?", undefined]);
  });

  test("a question stays open while its program draws itself anew: the person may be writing their answer", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const rows = [RULE, "  Ask · Colour", "", "  Which colour?", "  ❯ 1. Red", "    2. Blue", ""];
    const question = [...rows, "  ↑/↓ to navigate · enter to select · esc to cancel"].join("\n");
    program.screen(question);
    await office.until(() => office.of("question-menu").length === 1);
    // Two rules of different length without any question: what a screen may hold in the middle of
    // a redraw.
    program.screen(`half a picture\n${"─".repeat(80)}\n${"─".repeat(60)}`);
    // Without this wait the whole question could be drawn again before the office had seen the
    // broken picture, and the test would prove nothing.
    await office.until(async () => (await office.screen(id)).includes("half a picture"));
    program.screen(question);
    await office.until(async () => (await office.screen(id)).includes("Which colour?"));
    program.box();
    await office.until(() => office.of("question-menu").at(-1)?.[1] === false);
    // Had the half picture closed the question, this would be true, false, true, false, and an
    // answer being written in the window would have been lost.
    expect(office.of("question-menu").map(([, open]) => open)).toEqual([true, false]);
  });

  test("windows hear of what its screen shows, also those that opened since the program told of it", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const open = (title: string, hint: string) =>
      [RULE, title, "", "  ❯ 1. Yes", "    2. No", "", `  ${hint}`].join("\n");
    const ask = (question: string) => ({ question, header: "", multiSelect: false, options: [{ label: "Yes" }] });
    // Both questions are told before either is on the screen, so the office has to match them by
    // what is shown later and can't just take the latest.
    for (const question of ["Which walls?", "Which roof?"])
      await program.hook("PreToolUse", { tool_name: "AskUserQuestion", tool_input: { questions: [ask(question)] } });
    await program.hook("PreToolUse", { tool_name: "ExitPlanMode", tool_input: { plan: "Paint it" } });
    // Counted after the hooks, so that what is found behind this position was sent when the menu
    // showed and not when the program told of it.
    const before = office.of("agent-event").length;
    // The index gives the number of events to wait for: 1 after the walls, 2 after the roof. Each
    // must carry its own question, though both were known from the start.
    for (const [at, question] of ["Which walls?", "Which roof?"].entries()) {
      program.screen(open(`  Ask · Colour\n\n  ${question}`, "↑/↓ to navigate · enter to select · esc to cancel"));
      await office.until(() => office.of("question-menu").length === at + 1);
      expect(office.of("question-menu").at(-1)![2]).toMatchObject([{ question }]);
    }
    const plan = open(" Claude has written up a plan and is ready to execute. Would you like to proceed?", "");
    program.screen(plan);
    await office.until(() => office.of("plan-menu").length === 1);
    // The plan is told again as its menu opens. A window that opened after the hook would
    // otherwise have a menu without the text it asks about.
    expect(office.of("agent-event").slice(before)).toContainEqual([expect.objectContaining({ plan: "Paint it" })]);

    // The next ones show before anything tells of them, where hooks were switched off meanwhile.
    program.box();
    await office.until(() => office.of("plan-menu").at(-1)?.[1] === false);
    // Ends the turn, after which the same screen must no longer be joined with the plan of before.
    await program.hook("Stop");
    program.screen(plan);
    await office.until(() => office.of("plan-menu").at(-1)?.[1]);
    // Nothing told of this plan, so its text is empty. Showing "Paint it" would let the person
    // approve something they haven't read.
    expect(office.of("agent-event").findLast(([{ type }]) => type === "plan")).toMatchObject([{ plan: "" }]);
    // The last argument is the plan that the window had shown. It differs from the empty one that
    // is open now, so the answer is refused.
    await expect(office.ask("answer-plan", id, 0, undefined, "Paint it")).rejects.toThrow("there is a newer one");
    program.screen(open("  Ask · Colour\n\n  Which door?", "↑/↓ to navigate · enter to select · esc to cancel"));
    await office.until(() => office.of("question-menu").at(-1)?.[1]);
    // The menu is still reported as open, with an empty list in place of the questions told
    // earlier.
    expect(office.of("question-menu").at(-1)![2]).toEqual([]);
  });

  test("an agent that began to work behind one menu goes on with that behind the next", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const offered = (title: string) => office.until(() => office.of("terminal-menu").at(-1)?.[1]?.title === title);
    program.choose(["Which model?"], ["One", "Two"]);
    await offered("Which model?");
    // The turn begins while the first menu is still open, so the state to return to is no longer
    // the idle from before it.
    await program.hook("UserPromptSubmit", { prompt: "build it" });
    program.choose(["Remove a.txt?"], ["Yes", "No"]);
    await offered("Remove a.txt?");
    await office.ask("menu:answer", id, 0);
    await office.until(() => office.of("terminal-menu").at(-1)![1] === null);
    const told = () => office.of("agent-event").flatMap(([event]) => (event.type === "activity" ? event.activity : []));
    await office.until(() => told().at(-1) !== "permission");
    // Idle before anything, permission for the first menu, thinking from the prompt hook,
    // permission for the second menu, and thinking again once that is answered. Going back to the
    // state before the first menu would end in idle.
    expect(told()).toEqual(["idle", "permission", "thinking", "permission", "thinking"]);
  });

  test("a menu leaves the agent as it was: its subagents' work isn't its own", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    await program.hook("SubagentStart", { agent_id: "a1" });
    program.choose(["Which model?"], ["One", "Two"]);
    await office.until(() => office.of("terminal-menu").length === 1);
    await office.ask("menu:answer", id, 0);
    const told = () => office.of("agent-event").flatMap(([event]) => (event.type === "activity" ? event.activity : []));
    // Both conditions are needed: before the menu was told, the last activity isn't "permission"
    // either, and the wait would end too early.
    await office.until(() => told().includes("permission") && told().at(-1) !== "permission");
    expect(told().at(-1)).toBe("idle");
  });

  test("a subagent's menu, which no window shows, is a question on its agent's card", async () => {
    office = await openOffice();
    const parent = await hire();
    await ready(parent.id);
    // Taken on through the office's own hiring and not by a request, because a parent has to be
    // named. `place` gives null, so it gets no place in the office.
    const newcomer = { folder: office.project, name: "", provider: "claude", options: {}, place: async () => null };
    const { id } = await office.agents.hiring.takeOn({ ...newcomer, parent: parent.id, task: "Look" });
    await office.agents.launch(id);
    // Run 1 is the parent's program.
    const program = await office.standins.run(2);
    await ready(id);
    const chosen = program.choose(["Use this server?"], ["Yes", "No"]);
    // `until` hands back the first truthy value, here the content of the first permission event.
    const card = await office.until(() => office.of("permission")[0]?.[0]);
    expect(card).toMatchObject({ agentId: parent.id, options: ["Yes", "No"] });
    expect(card.detail).toMatch(/\(subagent\) wants: Use this server\?/);
    // Options are counted from 0, so 1 is "No", and the program's own menu must report the same
    // index.
    await office.ask("decide", card.id, { option: 1 });
    expect(await chosen).toBe(1);
    await office.until(() => office.of("permission-settled").length === 1);
    expect(office.of("terminal-menu")).toEqual([]);
    // A window that opens late shows its figure, too.
    await office.ask("resync");
    const arrival = { type: "subagent-start", agentId: parent.id, subagentId: id };
    expect(office.of("agent-event").map(([event]) => event)).toContainEqual(expect.objectContaining(arrival));
  });

  test("a command waits for the person, who allows one and refuses another", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    const call = (command: string) => office.ask("chat:send", id, `call Bash ${JSON.stringify({ command })}`);
    const card = (n: number) => office.until(() => office.of("permission")[n]?.[0]);
    // The part that matters stands behind 200 harmless characters, 218 in all. The card must show
    // the whole command, or the person would allow an `rm` they can't see.
    const long = `echo ${"x".repeat(200)}; rm -r build`;
    await call(long);
    const first = await card(0);
    expect(first).toMatchObject({ agentId: id, tool: "Bash", detail: long });
    await office.ask("decide", first.id, "allow");
    await program.until(({ calls }) => calls.length === 1);
    // Another window, which still showed it.
    await expect(office.ask("decide", first.id, "deny")).rejects.toThrow(
      "That was allowed already, in another window.",
    );
    // The same decision once more is accepted quietly, while the opposite one above is refused,
    // since the command has already run by then.
    await office.ask("decide", first.id, "allow");
    await call("rm -r src");
    await office.ask("decide", (await card(1)).id, "deny");
    await program.until(({ calls }) => calls.length === 2);
    expect(program.calls.map(({ allowed }) => allowed)).toEqual([true, false]);
    // It was answered on its card, so the program's own dialog is no menu of the window.
    expect(office.of("terminal-menu")).toEqual([]);
    // Four decisions were sent for two requests, and still each request is settled once.
    expect(office.of("permission-settled")).toHaveLength(2);
  });

  test("one that was closed in the terminal leaves the agent idle", async () => {
    office = await openOffice({ steer: true });
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    const activity = async () => (await office.ask("list-agents"))[0]!.activity;
    // The hook tells of a request, but no dialog for it is ever drawn. That is how it looks when
    // the person has already closed it in the terminal.
    await program.hook("PermissionRequest", { tool_name: "AskUserQuestion", tool_input: {} });
    expect(await activity()).toBe("permission");
    await office.until(async () => (await activity()) === "idle");
  });

  test("a request stays while its dialog is still to come, and goes when that was answered in the terminal", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await ready(id);
    // Draws what the program shows for a command. It is separate from the hook in `wants`, so that
    // the test can set the order in which the two arrive.
    const dialog = (command: string) =>
      program.screen(`${"─".repeat(80)}\n Bash command\n ${command}\n\n ❯ 1. Yes\n   2. No\n\n esc to cancel`);
    const wants = (command: string) =>
      program.hook("PermissionRequest", { tool_name: "Bash", tool_input: { command } });
    const card = (n: number) => office.until(() => office.of("permission")[n]?.[0]);

    dialog("one");
    await office.until(async () => (await office.screen(id)).includes("one"));
    const first = wants("one");
    await office.ask("decide", (await card(0)).id, "allow");
    await first;
    // Not awaited: the hook's reply is held back for as long as the request is open.
    const second = wants("two");
    await card(1);
    // The dialog of the first goes only now.
    program.box();
    // The first dialog vanishes while the second request is waiting. The office must not take this
    // for an answer to the second, whose dialog wasn't on the screen yet.
    await office.until(async () => !(await office.screen(id)).includes("one"));
    dialog("two");
    // Gives the office time to settle the second request wrongly. The count below stays at 1, for
    // the first.
    await new Promise((done) => setTimeout(done, 1_300));
    expect(office.of("permission-settled")).toHaveLength(1);
    program.box();
    // This time its own dialog was seen and went, so the request ends. The body is empty, as the
    // decision was made in the terminal and the office has none to give.
    expect(await second).toMatchObject({ status: 200, body: "" });
  });

  test("stopping an agent refuses what it had asked for", async () => {
    office = await openOffice();
    const { id } = await hire();
    const program = await office.standins.run(1);
    await office.ask("chat:send", id, 'call Bash {"command": "rm -r src"}');
    await office.until(() => office.of("permission").length === 1);
    await office.ask("chat:interrupt", id);
    await program.until(({ calls }) => calls.length === 1);
    // The command must not be left hanging: the stop answers the open request with a refusal, so
    // the call ends without having run.
    expect(program.calls[0]!.allowed).toBe(false);
  });

  test("a mode is switched live, or by a restart when the program can't", async () => {
    office = await openOffice();
    const { id } = await hire();
    await ready(id);
    await office.ask("chat:set-mode", id, "plan");
    expect(office.of("agent-event").at(-1)).toMatchObject([{ type: "mode", mode: "plan" }]);
    await office.ask("chat:cycle-mode", id);
    expect(office.agents.modeOf(id)).toBe("auto");
    await office.ask("chat:set-mode", id, "dontAsk");
    // That this is run 2 also shows that the switches to plan and auto started no program.
    const second = await office.standins.run(2);
    expect(second.option("--permission-mode")).toBe("dontAsk");
  });

  test("a mode holds from the press on, whatever ends its program or the app before that is there", async () => {
    office = await openOffice();
    const { id } = await hire({ permissionMode: "acceptEdits" });
    await ready(id);
    const program = await office.standins.run(1);
    // Read anew from the file each time, because this is what would be left if the app ended at
    // that moment.
    const kept = () => createRecords(join(office.home, "agents.json")).byId(id)?.chosenMode;
    // What it shows is up to the test, whatever keys it gets.
    const draw = (mode: string) => program.screen(`drawn\n────\n❯\u00a0\n────\n  ${mode} on`);
    const press = async () => {
      draw("⏵⏵ accept edits");
      await office.until(async () => (await office.screen(id)).includes("drawn"));
      const pressed = office.ask("chat:set-mode", id, "default");
      // The first key has gone out but the screen still shows the old mode, which is the moment in
      // which the choice must already be on disk.
      await program.until(({ keys }) => keys.length > 0);
      expect(kept()).toBe("default");
      // Wrapped in an object because an async function waits for a promise it returns. Returned
      // bare, `press` would not finish before the switch did.
      return { pressed };
    };
    const { pressed: missed } = await press();
    draw("⏸ plan mode");
    await program.until(({ keys }) => keys.length > 1);
    // The modes have come round to where they began without passing default, so the office gives
    // up instead of pressing on.
    draw("⏵⏵ accept edits");
    await expect(missed).rejects.toThrow("did not switch");
    // A switch that failed must not come true at the next start, so the stored choice is taken
    // back.
    expect(kept()).toBeUndefined();

    // `press` waits for a first key, and the keys of the first round would satisfy that at once.
    program.keys.length = 0;
    const { pressed } = await press();
    await office.ask("agent:restart", id);
    await pressed;
    expect((await office.standins.run(2)).option("--permission-mode")).toBe("default");
  });

  test("the person has it plan by a command, though it asks less about others then", async () => {
    office = await openOffice();
    const { id } = await hire({ permissionMode: "acceptEdits" });
    await ready(id);
    // Goes as a chat message and not through "chat:set-mode", so the office has to notice the new
    // mode by itself.
    await office.ask("chat:send", id, "/plan");
    await office.until(() => office.agents.modeOf(id) === "plan");
  });

  test("a mode that was switched to live outlasts restarts for other things, and the agent's sleep", async () => {
    office = await openOffice();
    const { id } = await hire({ permissionMode: "auto" });
    await ready(id);
    await office.ask("chat:set-mode", id, "default");
    // Restarted twice, since a mode handed on once but not kept would hold for run 2 and be lost
    // in run 3.
    for (const run of [2, 3]) {
      await office.ask("agent:restart", id);
      expect((await office.standins.run(run)).option("--permission-mode")).toBe("default");
      await ready(id);
    }
    await office.ask("agent:sleep", id);
    // Waking must begin after the old program has ended, or there would be no new run to look at.
    await office.until(() => !office.agents.running().includes(id));
    await office.ask("wake-agent", id);
    expect((await office.standins.run(4)).option("--permission-mode")).toBe("default");
  });

  test("a restart for a mode or a role is in the mode that this names, also when the agent was hired in it", async () => {
    office = await openOffice();
    const { id } = await hire({ permissionMode: "dontAsk" });
    await ready(id);
    await office.ask("chat:set-mode", id, "default");
    await office.ask("chat:set-mode", id, "dontAsk");
    // Two values could hide the one just asked for: the live choice of default, and the mode it
    // was hired in, which is the same as the new one.
    expect((await office.standins.run(2)).option("--permission-mode")).toBe("dontAsk");
    await ready(id);
    await office.ask("chat:set-mode", id, "auto");
    const options = { permissionMode: "dontAsk" };
    // This role names a mode of its own, which goes before the auto that was switched to live.
    const role = { id: "r", title: "R", blurb: "", source: "saved" as const, options };
    await office.ask("agent-set-role", id, role);
    expect((await office.standins.run(3)).option("--permission-mode")).toBe("dontAsk");
  });

  test("a role takes the mode along that it brought: the person's own holds again", async () => {
    office = await openOffice();
    const { id } = await hire({ permissionMode: "acceptEdits" });
    const named = (role: string) => BUILT_IN_ROLES.find((one) => one.id === role)!;
    // Every change of role starts a new program, so the run number rises by one per row. Plan
    // comes with explorer and reviewer. It must be gone again in run 5, where the role is taken
    // away and the mode from hiring holds.
    for (const [run, role, mode] of [
      [2, named("fixer"), "acceptEdits"],
      [3, named("explorer"), "plan"],
      [4, named("reviewer"), "plan"],
      [5, null, "acceptEdits"],
    ] as const) {
      await ready(id);
      await office.ask("agent-set-role", id, role);
      expect((await office.standins.run(run)).option("--permission-mode")).toBe(mode);
    }
    await ready(id);
    await office.ask("chat:set-mode", id, "default");
    await office.ask("agent-set-role", id, named("fixer"));
    // What the person switched to live has replaced acceptEdits as their own, so the role that
    // gave acceptEdits in run 2 now gives default.
    expect((await office.standins.run(6)).option("--permission-mode")).toBe("default");
  });
});
