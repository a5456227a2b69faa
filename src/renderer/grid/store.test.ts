/*
 * Runs the grid's store against a stubbed window, storage and shell channel, and checks what it
 * keeps, shows and closes. `memory` plays the storage that windows share, `shells` the shells that
 * run, and `closed` records what the store asked to close. Tests mostly seed `memory` or call
 * `start`, change the grid through the store, and compare its state with `kept()`. Timers are
 * faked, so delays pass only when a test advances them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ListedAgent } from "../../shared/agents";
import { select } from "../state/agentActions";
import { forgetAgents, setAgents } from "../state/agents";
import { recallLayout, showPanel, useLayout } from "../state/layout";
import { forgetProjects, setWorkspaces } from "../state/projects";
import { connect } from "../ui/qm";
import { readLayout, readOld, readSlot } from "./slots";
import { addShell, rootNow, setRoot, showOverview, showTerminalOf, slotNow, toggleGrid, watchGrid } from "./store";
import { add, even, leaf, remove, split, tilesOf } from "./tiling";

let memory: Map<string, string>;
let shells: string[];
let closed: string[];
/**
 * Set when `watchGrid` subscribes to shell exits, so it can be called only after `start`.
 */
let end: (id: string) => void;
let stop = () => {};

const agent = (id: string, repoPath = "/a") => ({ id, name: id, repoPath }) as ListedAgent;
const show = (active: string) => setWorkspaces({ active, items: [] });
// `until` hands back the promise it was given, so `addShell` still waits for the shell to open.
vi.mock("../ui/keyboard", () => ({
  holdKeys: () => ({ name() {}, end() {}, until: (answer: unknown) => answer }),
  open() {},
}));

const kept = () => JSON.parse(memory.get("qm.gridByFolder") ?? "{}");
/** Another window changed the project's grid. */
function elsewhere(slot: object): void {
  // This replaces the whole record, other projects included. The event is sent by hand and carries
  // the key, because the store ignores events for other keys.
  memory.set("qm.gridByFolder", JSON.stringify({ "/a": slot }));
  window.dispatchEvent(Object.assign(new Event("storage"), { key: "qm.gridByFolder" }));
}
/**
 * Advancing by nothing still lets waiting promises go on, which is enough for the shells to be
 * revived.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

/** The window starts with what is kept. */
async function start(): Promise<void> {
  // Stopping first makes a second call act as a restart: the store reads `memory` anew, while
  // `shells` still lists what runs.
  stop();
  recallLayout();
  stop = watchGrid();
  show("/a");
  // z belongs to another project, so /b has an agent too when a test switches there.
  setAgents([agent("x"), agent("y"), agent("z", "/b")]);
  await settle();
}

beforeEach(() => {
  vi.useFakeTimers();
  memory = new Map();
  shells = [];
  closed = [];
  let opened = 0;
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, value: string) => void memory.set(key, value),
  });
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
  connect({
    async ask(channel) {
      if (channel === "shell:list") return shells;
      if (channel !== "shell:open") return undefined;
      shells = [...shells, `term:${++opened}`];
      return shells.at(-1);
    },
    // A close is only noted; the shell stays in `shells`, so a test that needs it gone empties the
    // list itself.
    tell: (channel, args) => {
      if (channel === "shell:close") closed.push(String(args[0]));
    },
    hear(channel, listener) {
      if (channel === "pty-exit") end = listener as never;
      return () => {};
    },
    pathOf: async () => "",
  });
});
afterEach(() => {
  // Stopped before the agents and projects are forgotten, or the store would still react to each
  // of these changes.
  stop();
  stop = () => {};
  forgetAgents();
  forgetProjects();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("what is kept reads back; whatever can't be read is as if it weren't there", () => {
  const tree = split("row", leaf("a"), leaf("term:1"), 0.3);
  // A cut must lie strictly between 0 and 1, so this tree is refused as a whole. The fourth tree
  // below holds "a" twice and is laid out evenly from its distinct tiles instead.
  const bad = split("row", leaf("a"), leaf("b"), 1);
  expect([tree, null, bad, split("col", leaf("a"), tree)].map((root) => readLayout({ root }))).toEqual([
    { root: tree },
    { root: null },
    null,
    { root: even(["a", "term:1"]) },
  ]);
  expect([readLayout({ panes: ["a", "a", "", 1, "b"] }), readLayout({ cells: [] }), readLayout([])]).toEqual([
    { root: even(["a", "b"]) },
    { root: null },
    null,
  ]);
  expect(readSlot({ grid: 1, layout: 2, views: { a: "terminal", b: "chat" } })).toEqual({
    grid: false,
    layout: null,
    views: { a: "terminal" },
  });
  expect(readOld("1", JSON.stringify({ root: tree }))).toEqual({ grid: true, layout: { root: leaf("a") } });
  expect(readOld("", "{")).toEqual({ grid: false, layout: null });
});

test("two windows share what is kept: each changes its own project, and ends only the shells that it takes out", async () => {
  await start();
  toggleGrid();
  setRoot(even(["x", "y"]));
  await addShell(add);
  // Another window is on another project, and one more on this one.
  const others = { "/b": { grid: true, layout: { root: leaf("term:b") } } };
  // Written without an event, so this window doesn't learn of it. Its next change must write only
  // the slot of /a, and must not close term:else, which it never held.
  memory.set(
    "qm.gridByFolder",
    JSON.stringify({ ...others, "/a": { grid: true, layout: { root: leaf("term:else") } } }),
  );
  setRoot(remove(rootNow(), "y"));
  expect(kept()).toMatchObject(others);
  expect([tilesOf(kept()["/a"].layout.root), closed]).toEqual([["x", "term:1"], []]);
  setRoot(remove(rootNow(), "term:1"));
  expect(closed).toEqual(["term:1"]);
});

test("a project that is opened again shows what another window made of its grid", async () => {
  await start();
  toggleGrid();
  setRoot(leaf("x"));
  show("/b");
  await settle();
  // Again no event: the change is picked up because switching back to /a reads the storage again.
  memory.set("qm.gridByFolder", JSON.stringify({ "/a": { grid: true, layout: { root: even(["x", "y"]) } } }));
  show("/a");
  await settle();
  expect(tilesOf(rootNow())).toEqual(["x", "y"]);
  showTerminalOf("x", true);
  expect(tilesOf(kept()["/a"].layout.root)).toEqual(["x", "y"]);
});

test("after a restart the grid is the same, with new shells in their places", async () => {
  // The uneven cuts, 0.7 and 0.2, show that only the shell's id is exchanged and the tree keeps
  // its shape.
  const root = split("col", leaf("x"), split("row", leaf("term:old"), leaf("y"), 0.2), 0.7);
  memory.set("qm.gridByFolder", JSON.stringify({ "/a": { grid: true, layout: { root }, views: { y: "terminal" } } }));
  await start();
  expect(slotNow()).toEqual({
    grid: true,
    layout: { root: split("col", leaf("x"), split("row", leaf("term:1"), leaf("y"), 0.2), 0.7) },
    views: { y: "terminal" },
  });
  expect(kept()["/a"]).toEqual(slotNow());
  // A shell that still runs stays.
  await start();
  expect([tilesOf(rootNow()), shells]).toEqual([["x", "term:1", "y"], ["term:1"]]);
});

test("a shell that was started for a project that was left meanwhile ends", async () => {
  memory.set("qm.gridByFolder", JSON.stringify({ "/a": { grid: true, layout: { root: leaf("term:old") } } }));
  const started = start();
  // `start` has run up to its own wait, so the revival is under way when the project changes. The
  // shell it opens then finds no place and is closed, and the old id stays kept for next time.
  show("/b");
  await started;
  expect(closed).toEqual(shells);
  expect(tilesOf(kept()["/a"].layout.root)).toEqual(["term:old"]);
});

test("a shell that ends takes its tile along, but not when the whole app ends", async () => {
  await start();
  toggleGrid();
  setRoot(leaf("x"));
  await addShell(add);
  end("term:1");
  expect(tilesOf(rootNow())).toEqual(["x", "term:1"]);
  // The exit alone removes nothing: after 1500 ms the store asks which shells live, and only a
  // missing one loses its tile. Advancing by 2000 ms gets past that.
  shells = [];
  await vi.advanceTimersByTimeAsync(2_000);
  expect(tilesOf(rootNow())).toEqual(["x"]);
});

test("who leaves the grid comes back with the chat, and the side panel shows whoever stands nowhere else", async () => {
  await start();
  toggleGrid();
  setRoot(even(["x"]));
  showTerminalOf("x", true);
  expect(slotNow().views).toEqual({ x: "terminal" });
  const { peek, tiles } = useLayout.getState();
  expect([peek, tiles]).toEqual([false, ["x"]]);
  // x stands in the grid, so selecting it needs no side panel; y has no tile, so the panel shows
  // it.
  select("x");
  expect(useLayout.getState().peek).toBe(false);
  select("y");
  expect(useLayout.getState().peek).toBe(true);
  showOverview();
  expect([slotNow().views, useLayout.getState().peek, useLayout.getState().grid]).toEqual([undefined, false, true]);
  useLayout.setState({ panelOpen: false });
  showPanel();
  expect(useLayout.getState().panelOpen).toBe(true);
});

test("two windows on one project have one grid, and neither takes back what the other did", async () => {
  await start();
  toggleGrid();
  setRoot(leaf("x"));
  // The other window has its grid closed. Its tiles and views are taken over, but `grid` stays
  // true here, as that is each window's own.
  const other = { grid: false, layout: { root: split("row", leaf("x"), leaf("y")) }, views: { y: "terminal" } };
  elsewhere(other);
  showTerminalOf("x", true);
  expect(kept()["/a"]).toEqual({ ...other, grid: true, views: { x: "terminal", y: "terminal" } });
});

test("of the shells that two windows started for one place after a restart only one goes on", async () => {
  const withShell = (id: string) => ({ grid: true, layout: { root: leaf(id) } });
  memory.set("qm.gridByFolder", JSON.stringify({ "/a": withShell("term:old") }));
  const started = start();
  // term:old has lost its place before the revival ends, so the shell started here for it is
  // closed. `closed` holds term:old as well, hence the loose match below.
  elsewhere(withShell("term:theirs"));
  await started;
  expect([tilesOf(rootNow()), closed]).toEqual([["term:theirs"], expect.arrayContaining(shells)]);
  // A shell that this window didn't start is closed too once a change from elsewhere drops it from
  // the grid.
  elsewhere(withShell("term:later"));
  expect(closed).toContain("term:theirs");
});
