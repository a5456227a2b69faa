/*
 * Drives the window's stores and actions as the real window does, but with the main process
 * replaced by the fake that `connect` gets before each test. A test puts replies into `answers`
 * under a channel's name, calls actions or setters, and then reads the stores, the open windows
 * and the requests noted in `asked` and `told`. Pushes never arrive by themselves, so tests call
 * what would hear them. The clock is fake too: queued events reach the world only when a test
 * moves the time on, while `foldNow` and `seedWorld` act at once. The stores outlive a test, which
 * is why the hook after each one empties them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ListedAgent } from "../../shared/agents";
import type { PermissionCard } from "../../shared/events";
import { DEFAULT_PREFS } from "../../shared/preferences";
import type { WorkspaceItem } from "../../shared/projects";
import { connect } from "../ui/qm";
import { useToasts } from "../ui/toasts";
import { askToRemove, hireCrew, openMessage, remove, select, tellAgent } from "./agentActions";
import { forgetAgents, setAgents, settleSelection, useTeam } from "./agents";
import { look, standingOf, watchAttention } from "./attention";
import { dropHeld, hold, holdCard, needsOf } from "./held";
import { recallLayout, setTerminals, showView, useLayout } from "./layout";
import { needTitle } from "./needs";
import { closeAll, open, openNow } from "./open";
import { patchPrefs, setPrefs, usePrefs } from "./preferences";
import { forgetProject } from "./projectActions";
import { beginProjects, forgetProjects, setWorkspaces, useProjects } from "./projects";
import { useWaits } from "./waits";
import { foldNow, missedEvents, queueEvent, seedWorld, stopWorld, useWorld } from "./world";

/**
 * With `never[]` as parameters, handlers of differing argument types fit into one record.
 */
type Answer = (...args: never[]) => unknown;
/**
 * One entry a request: the channel, then its arguments. It is noted before the answer runs, so
 * refused requests stand here too.
 */
let asked: unknown[][];
let told: unknown[][];
/**
 * Replies by channel, looked up at the moment of the request, so a test may swap one halfway. A
 * channel without one resolves to undefined.
 */
let answers: Record<string, Answer>;
/**
 * What stands behind the fake localStorage. Tests write to it directly to play an earlier session.
 */
let memory: Map<string, string>;

/**
 * Online but without an activity, which `seedWorld` takes for idle. The session id follows from
 * the id: "x" has "s-x".
 */
const agent = (id: string, repoPath = "/a"): ListedAgent => ({
  id,
  name: id.toUpperCase(),
  sessionId: `s-${id}`,
  repoPath,
  cwd: repoPath,
  branch: `qm/${id}`,
  base: "main",
  started: true,
  online: true,
});
/**
 * The name is the path without its first character, so "/a" is called "a", as the removal question
 * has it.
 */
const project = (path: string, exists = true): WorkspaceItem => ({
  path,
  name: path.slice(1),
  exists,
  git: true,
  repos: 0,
  agents: 0,
  saved: true,
});
const show = (active: string, items = [project("/a"), project("/b")]) => setWorkspaces({ active, items });

beforeEach(() => {
  // Comes first, so that whatever a test sets going waits on the fake clock.
  vi.useFakeTimers();
  asked = [];
  told = [];
  answers = {};
  memory = new Map();
  vi.stubGlobal("localStorage", {
    // Real storage gives null for a missing key, not undefined.
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, value: string) => void memory.set(key, value),
  });
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
  vi.stubGlobal("addEventListener", () => {});
  connect({
    // Being async, it turns an answer that throws into a rejected promise, as a refusal by the
    // main process would come.
    ask: async (channel, args) => {
      asked.push([channel, ...args]);
      return answers[channel]?.(...(args as never[]));
    },
    tell: (channel, args) => void told.push([channel, ...args]),
    hear: () => () => {},
    pathOf: async () => "",
  });
});

afterEach(() => {
  // Done while the fake clock and storage still stand; they are taken away last.
  for (const forget of [forgetAgents, forgetProjects, closeAll, dropHeld, stopWorld]) forget();
  useToasts.setState({ toasts: [] });
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const QUESTIONS = [{ question: "Which?", header: "", options: [], multiSelect: false }];

// The wait of 150 ms runs from the first event and isn't begun again by the second: 100 and then
// 50 ms are enough for one redraw with both.
test("a burst of events is one redraw, and what the window says itself keeps an open question", () => {
  const redraws = vi.fn();
  const stop = useWorld.subscribe(redraws);
  queueEvent({ type: "plan", agentId: "x", sessionId: "after-clear", plan: "Mend it", steps: [] });
  vi.advanceTimersByTime(100);
  queueEvent({ type: "activity", agentId: "x", sessionId: "after-clear", activity: "waiting" });
  expect(redraws).not.toHaveBeenCalled();
  vi.advanceTimersByTime(50);
  expect(redraws).toHaveBeenCalledTimes(1);
  stop();

  hold("questions", "x", QUESTIONS);
  // The list names session "s-x", the events "after-clear". The activity event marked x as heard
  // of, so `seedWorld` folds nothing for it and the question stays.
  seedWorld([agent("x")]);
  expect(needsOf("x").map((need) => need.kind)).toEqual(["question"]);
});

test("needs stand in their order, a card that is sent again once, and the agent's word is that of the first", () => {
  // Only the fields these checks need, hence the cast.
  const card = (id: string, kind?: string) => ({ id, agentId: "x", kind }) as PermissionCard;
  hold("menus", "x", { title: "Sign in", context: "", options: [], hint: "" });
  // Card "1" comes twice and must stand once; card "2" is of the kind "file" and gets a title of
  // its own.
  for (const id of ["1", "2", "1"]) holdCard(card(id, id === "2" ? "file" : undefined));
  hold("questions", "x", QUESTIONS);
  hold("plans", "x", ["Yes", "No"]);
  hold("trusts", "x", "/a");
  // The menu was held first and stands last, the trust was held last and stands first: the kind
  // decides the order, not the time.
  expect(needsOf("x").map(needTitle)).toEqual(["TRUST?", "ALLOW?", "FILE ACCESS", "PLAN", "QUESTION", "ASKS YOU"]);
  const stop = watchAttention();
  // The wait names the plan, yet the word has to come from the first need that is held here.
  useWaits.setState([{ agentId: "x", kind: "plan", run: "r" }], true);
  expect(standingOf("x").word).toBe("trust");
  // Holding undefined takes the need away, and the next in order gives the word.
  hold("trusts", "x", undefined);
  expect(standingOf("x").word).toBe("permission");
  stop();
  hold("plans", "x", undefined);
  expect(needsOf("x").map(needTitle)).toEqual(["ALLOW?", "FILE ACCESS", "QUESTION", "ASKS YOU"]);
});

test("each project gets back the agent that was left selected in it", () => {
  // Settles again at each change of the team. A change of project is not one, so the calls after
  // `show` are made by hand.
  const stop = useTeam.subscribe(settleSelection);
  show("/a");
  setAgents([agent("x"), agent("y", "/b"), agent("z", "/b")]);
  select("x");
  show("/b");
  settleSelection();
  // y and z work in /b, but none of them was chosen there before, so nobody is picked for the
  // person.
  expect(useTeam.getState().selected).toBeNull();
  select("z");
  show("/a");
  settleSelection();
  expect(useTeam.getState().selected).toBe("x");
  show("/b");
  settleSelection();
  expect(useTeam.getState().selected).toBe("z");
  // The file that the Code tab led to is the other project's.
  showView("code", { path: "a.ts" });
  show("/a");
  settleSelection();
  // The view itself outlasts the change of project; only the place inside it is dropped.
  expect(useLayout.getState()).toMatchObject({ view: "code", place: undefined });
  show("/b");
  settleSelection();
  // After a reload the last selection of all comes first.
  forgetAgents();
  setAgents([agent("x"), agent("z", "/b")]);
  expect(useTeam.getState().selected).toBe("z");
  stop();
});

test("that an agent has finished is news until a window shows it to the person", () => {
  // Read at each `hasFocus` call, so a test line that sets it moves the window to the back or the
  // front.
  let inFront = true;
  vi.stubGlobal("document", { hasFocus: () => inFront });
  // The remembered selection makes x the selected agent without a call of `select`.
  memory.set("qm.selected", "x");
  const stop = watchAttention();
  // Finished means going from work to idle, so both events are needed. `foldNow` passes by the
  // batch, and no time has to go by.
  const finish = () => {
    for (const activity of ["thinking", "idle"] as const)
      foldNow({ type: "activity", agentId: "x", sessionId: "s-x", activity });
  };
  // The window still asks for its project.
  setWorkspaces({ active: null, items: [project("/a")] });
  setAgents([agent("x")]);
  finish();
  // x is selected and the window has focus, but without an active project it isn't in sight, so
  // nothing is reported as seen.
  expect([useTeam.getState().selected, told]).toEqual(["x", []]);
  show("/a");
  // The splice empties the record, so that the next checks count from nothing.
  expect(told.splice(0)).toEqual([["agents:seen", ["x"]]]);
  inFront = false;
  finish();
  expect(told).toEqual([]);
  inFront = true;
  // The stubbed `addEventListener` never calls anyone, so the look that follows a return to the
  // window is made by hand.
  look();
  expect(told).toEqual([["agents:seen", ["x"]]]);
  stop();
});

test("an agent that waits while its terminal is the chosen view opens the box over the window", () => {
  memory.set("qm.talk", "terminal");
  // Reads the storage again; writing to `memory` alone changes nothing in the layout.
  recallLayout();
  setAgents([agent("x")]);
  hold("trusts", "x", "/a");
  select("x");
  expect(openNow("answer")).toEqual({ agentId: "x" });
  closeAll();
  // A remembered view counts only when it is spelled exactly so. The trust question is still held,
  // so the missing box is due to the capital letter alone.
  memory.set("qm.talk", "Terminal");
  recallLayout();
  select("x");
  expect(openNow("answer")).toBeUndefined();
});

test("remembered sizes are read within bounds, and a folder's slot leaves the others alone", () => {
  const height = (text: string) => {
    memory.set("qm.termH", text);
    recallLayout();
    return useLayout.getState().termH;
  };
  // 50 is raised to the least height of 110, "abc" is no number and gives the standard 230, and
  // 300 lies within the bounds.
  expect([height("50"), height("abc"), height("300")]).toEqual([110, 230, 300]);
  show("/a");
  // Written after the layout was recalled, so `setTerminals` has to read the stored record afresh
  // before it adds /a, or the entry of /b would be lost.
  memory.set("qm.termByFolder", JSON.stringify({ "/b": true }));
  setTerminals(true);
  expect(JSON.parse(memory.get("qm.termByFolder")!)).toEqual({ "/a": true, "/b": true });
});

test("a removal that git refuses keeps the agent and says why", async () => {
  setAgents([agent("x"), agent("y")]);
  answers["workspaces:get"] = () => ({ active: "/a", items: [] });
  // The first try comes without a mode and is refused; any mode at all lets it through.
  answers["remove-agent"] = (_id, mode) => (mode ? { ok: true } : { ok: false, dirty: " M a.ts" });
  select("x");
  await remove("x");
  // The refusal's reason goes to the window as it came, without `ok`, and x is still in the team.
  expect(openNow("dirty")).toEqual({ agentId: "x", losses: { dirty: " M a.ts" }, ran: false });
  await remove("x", "discard");
  expect(openNow("dirty")).toBeUndefined();
  // The selection is emptied with x; it doesn't move on to y.
  expect(useTeam.getState()).toMatchObject({ all: [{ id: "y" }], selected: null });
});

test("an agent is removed in the middle of its work only when the person is sure", async () => {
  const kid = { agentId: "x", sessionId: "", subagentId: "kid" };
  setAgents([agent("x")]);
  answers["workspaces:get"] = () => ({ active: "/a", items: [] });
  answers["remove-agent"] = () => ({ ok: true });
  // The answer below reads this variable each time, so emptying it later ends the command.
  let running = [{ pid: 1 }];
  answers["procs:list"] = () => running;
  answers["subagents:list"] = () => [];
  // Answers no, so x survives each question and can be asked about again.
  const ask = vi.fn(async () => false);
  seedWorld([agent("x")]);
  // x itself is idle after the seeding; its subagent and the command are what goes on.
  foldNow({ type: "subagent-start", ...kid, subagentType: "claude" });
  await askToRemove("x", ask);
  expect(ask).toHaveBeenCalledWith(
    expect.objectContaining({ body: expect.stringContaining("A command it is running") }),
  );
  expect(asked.map(([channel]) => channel)).not.toContain("remove-agent");
  foldNow({ type: "subagent-stop", ...kid });
  // The subagent is done, but a turn that waits for permission can still be cut off.
  foldNow({ type: "activity", agentId: "x", sessionId: "", activity: "permission" });
  await askToRemove("x", ask);
  expect(ask).toHaveBeenCalledTimes(2);
  // Its turn failed: nothing goes on that could be cut off but its command.
  foldNow({ type: "activity", agentId: "x", sessionId: "", activity: "blocked" });
  await askToRemove("x", ask);
  expect(ask).toHaveBeenCalledTimes(3);
  // With no command, no subagent and a failed turn nothing is lost: the count stays at three and
  // the removal goes ahead unasked.
  running = [];
  await askToRemove("x", ask);
  expect(ask).toHaveBeenCalledTimes(3);
  expect(asked.map(([channel]) => channel)).toContain("remove-agent");
});

test("what nobody has merged is named before its agent goes, with the way back to it", async () => {
  setAgents([agent("x")]);
  // Neither commands nor subagents run, so the unmerged commits alone must bring up the question.
  answers["procs:list"] = () => [];
  answers["subagents:list"] = () => [];
  // Three subjects are quoted and the rest counted: 4 less 3 leaves "1 more". The single commit of
  // the other branch tests the singular wording.
  const subjects = ["Round once", "Test it", "Add a form", "First try"];
  const others = [{ branch: "side", subjects: ["Hinge"] }];
  answers["agent:unmerged"] = () => ({ branch: "qm/fox", base: "main", subjects, others });
  const ask = vi.fn(async () => false);
  await askToRemove("x", ask);
  const which = '4 commits aren\'t merged into main: "Round once", "Test it", "Add a form" and 1 more.';
  const body = expect.stringMatching(/They stay on the branch qm\/fox; to go on .* hire an agent under the same name/);
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ body }));
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ body: expect.stringContaining(which) }));
  const there = '1 commit isn\'t merged into main: "Hinge". It stays on the branch side.';
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ body: expect.stringContaining(there) }));
  expect(asked.map(([channel]) => channel)).not.toContain("remove-agent");
});

test("the starter crew comes with the models of the settings, and goes on after a refused hire", async () => {
  show("/a");
  const defaults = { ...DEFAULT_PREFS.defaults, model: "sonnet" };
  setPrefs({ ...DEFAULT_PREFS, defaults, roleModels: { Explorer: "haiku" } });
  answers["workspaces:get"] = () => ({ active: "/a", items: [] });
  const models: string[] = [];
  // The model is noted before the refusal, so `models` also has the hire that failed.
  answers["add-agent"] = (_folder, options: { role: string; model: string }) => {
    models.push(options.model);
    if (options.role === "Test writer") throw new Error("No room.");
    return agent(options.role);
  };
  await hireCrew();
  // Explorer has a model of its own in `roleModels`; the other two fall back to the default.
  expect(models).toEqual(["haiku", "sonnet", "sonnet"]);
  expect(useTeam.getState().all.map((one) => one.id)).toEqual(["Explorer", "Reviewer"]);
  expect(useToasts.getState().toasts.map((one) => one.text)).toEqual(["No room."]);
});

test("a project whose folder is gone is removed with its agents, after a question that names them", async () => {
  show("/b", [project("/a", false), project("/b")]);
  // A subagent's entry and a builder, which the question must leave out.
  const hidden = [
    { ...agent("sub"), parent: "x" },
    { ...agent("builder"), builder: true },
  ];
  // y stands only in this list, not in the window's team, yet the question names it: the names
  // come from a fresh request.
  answers["list-agents"] = () => [agent("x"), agent("y"), ...hidden, agent("z", "/b")];
  answers["workspaces:remove-missing"] = () => ({ active: "/b", items: [project("/b")] });
  setAgents([agent("x"), agent("z", "/b")]);
  const ask = vi.fn(async () => true);
  await forgetProject("/a", ask);
  expect(ask).toHaveBeenCalledWith({
    title: "Remove a?",
    body:
      "The folder is gone. X, Y work in it: their process stops and their worktree and record are deleted. " +
      "Claude's own saved conversations are not touched.",
    confirm: "Remove",
    danger: true,
  });
  expect(useTeam.getState().all.map((one) => one.id)).toEqual(["z"]);
  // The folder of /b exists, so it is forgotten over another channel and without a question; `ask`
  // stays at one call.
  answers["workspaces:forget"] = () => ({ active: null, items: [] });
  await forgetProject("/b", ask);
  expect(ask).toHaveBeenCalledTimes(1);
  expect(asked.at(-1)).toEqual(["workspaces:forget", "/b"]);
});

test("listed agents begin as they were listed, what happened since stays", () => {
  queueEvent({ type: "activity", agentId: "x", sessionId: "s-x", activity: "running" });
  vi.advanceTimersByTime(150);
  // x would be idle by this list, but it was heard running, which wins. z isn't in the world yet,
  // so it counts as news although it is offline, and gets its entry as asleep.
  seedWorld([agent("x"), { ...agent("y"), activity: "thinking" }, { ...agent("z"), online: false }]);
  expect([...useWorld.getState().world].map(([id, state]) => [id, state.activity])).toEqual([
    ["x", "running"],
    ["y", "thinking"],
    ["z", "asleep"],
  ]);
});

test("a window that kept its folder in the page begins there, and lets the person choose only when that is gone", async () => {
  const shown: unknown[] = [];
  // Notes each change of the store, so a list shown for a moment in between would be caught as
  // well.
  const stop = useProjects.subscribe((projects) => shown.push(projects?.active));
  const list = { active: null, items: [project("/a")] };
  memory.set("qm.folder", "/a");
  answers["workspaces:get"] = () => list;
  answers["workspaces:activate"] = (folder: string) => ({ ...list, active: folder });
  await beginProjects();
  // Now the remembered folder can't be opened, and the project list stands with none active.
  answers["workspaces:activate"] = () => Promise.reject(new Error("That folder is not there any more."));
  await beginProjects();
  stop();
  // Exactly two changes: the first start never shows the list without a folder before /a is
  // active.
  expect(shown).toEqual(["/a", null]);
});

test("what an agent did before the window heard events is told by the next list", () => {
  // A Map keeps the order of insertion, so this reads x, y, z throughout.
  const doing = () => [...useWorld.getState().world.values()].map(({ activity }) => activity);
  seedWorld([agent("x"), { ...agent("y"), activity: "thinking" }, { ...agent("z"), online: false }]);
  const later: ListedAgent[] = [{ ...agent("x"), activity: "running" }, { ...agent("y"), online: false }, agent("z")];
  // What `seedWorld` folds doesn't mark an agent as heard of, so a second list may still correct
  // the first.
  seedWorld(later);
  expect(doing()).toEqual(["running", "asleep", "idle"]);

  queueEvent({ type: "activity", agentId: "x", sessionId: "s-x", activity: "waiting" });
  vi.advanceTimersByTime(150);
  seedWorld(later);
  expect(doing()).toEqual(["waiting", "asleep", "idle"]);
  // Forgets who was heard of. The same list that was passed over for x a moment ago is now
  // believed.
  missedEvents();
  seedWorld(later);
  expect(doing()).toEqual(["running", "asleep", "idle"]);
});

test("a change of the preferences holds at once, also over an older record, and not when it is refused", async () => {
  setPrefs(DEFAULT_PREFS);
  answers["prefs:get"] = () => DEFAULT_PREFS;
  answers["prefs:set"] = () => {
    throw new Error("The disk is full.");
  };
  // Not awaited yet: the change has to show before the main process has answered.
  const saving = patchPrefs({ keepAwake: false });
  // Another window's change, made before this one arrived.
  setPrefs({ ...DEFAULT_PREFS, wrapUp: false });
  const kept = () => usePrefs.getState();
  // The arriving record still has `keepAwake` on. The unsaved change is laid over it, while the
  // other window's `wrapUp` is taken in.
  expect([kept()?.keepAwake, kept()?.wrapUp]).toEqual([false, false]);
  await saving;
  expect(kept()?.keepAwake).toBe(true);
  expect(useToasts.getState().toasts.at(-1)?.text).toBe("The disk is full.");
});

test("an agent that sleeps is woken before it is told something, and its chat shows only then", async () => {
  show("/a");
  setAgents([agent("x"), agent("y")]);
  seedWorld([{ ...agent("x"), online: false }, agent("y")]);
  open("todos");
  answers["wake-agent"] = () => Promise.reject(new Error("No program."));
  await expect(tellAgent("x", "Hello", true)).rejects.toThrow("No program.");
  // After the failed waking no message was sent, and the open window wasn't closed in favour of
  // the chat.
  expect([asked, openNow("todos")]).toEqual([[["wake-agent", "x"]], {}]);

  // Without answers each request resolves to undefined, so the waking now succeeds.
  answers = {};
  asked = [];
  await tellAgent("x", "Hello", true);
  await tellAgent("y", "Hello", false);
  expect(asked).toEqual([
    ["wake-agent", "x"],
    ["chat:send", "x", "Hello"],
    ["chat:send", "y", "Hello"],
  ]);
  // Only the call for x asked to show the chat; the later message to y leaves the selection alone.
  expect([openNow("todos"), useTeam.getState().selected, useLayout.getState().view]).toEqual([undefined, "x", "chat"]);
  await expect(tellAgent("gone", "Hello", true)).rejects.toThrow("That agent is gone.");
});

test("a link to a message leads into its agent's chat, that of a subagent beside it", async () => {
  show("/a");
  setAgents([agent("x"), agent("y")]);
  const link = { agentId: "y", itemId: "7", at: 0, excerpt: "Done" };
  await openMessage(link);
  expect(useTeam.getState().selected).toBe("y");
  expect(useLayout.getState().place).toMatchObject({ jump: { agentId: "y", itemId: "7" } });
  // "sub" is no agent of the team. It is found through the agent that lists it, so the link
  // selects x.
  answers["subagents:list"] = (id: string) => (id === "x" ? [{ agentId: "sub", calls: [], result: "" }] : []);
  await openMessage({ ...link, agentId: "sub" });
  expect(useTeam.getState().selected).toBe("x");
  // Neither an agent nor a subagent: the person gets a toast, and the call doesn't reject.
  await openMessage({ ...link, agentId: "gone" });
  expect(useToasts.getState().toasts.map(({ text }) => text)).toContain("That agent is gone.");
});
