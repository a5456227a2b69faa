/*
 * Runs the office's life in simulated time and checks where its figures and staff end up. Before
 * each test the browser's globals are replaced and the timers faked, since openOffice imports
 * modules that ask for them while loading. It wires crew, cars, bubbles and life parts together
 * and hands back the few handles the tests use. Each test drives the frames itself: it advances
 * the clock, then calls frame, as the parts read performance.now() and count on it having moved.
 * Chance comes from seeded generators, so a run that fails can be repeated.
 */
import type { Container, Rectangle } from "pixi.js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AgentActivity } from "../../../shared/agents";
import { type AgentState, type OfficeAgent, UNTOLD } from "../../state/fold";
import { rng } from "../paint";
import type { Part } from "./part";

/**
 * One frame of the faked clock. At SPEED 10 it stands for a whole second of office time.
 */
const FRAME_MS = 100;
const MINUTES = 60;
const SPEED = 10;
/** Who hasn't moved for so long stands there. */
const STANDS_MS = 1500;
/**
 * Measured on the faked clock: 600 frames, or ten office minutes at SPEED.
 */
const STUCK_MS = 60_000;

/** The office's clock. */
let hour = 0;

beforeEach(() => {
  // The renderer asks for these as it is loaded; nothing is drawn.
  const nothing: unknown = new Proxy(() => nothing, {
    // Reading any property, or calling the result, gives the same proxy again, so a chain of
    // drawing calls of any length goes through. Conversion to a primitive gives 0, so sums with a
    // result don't throw.
    get: (_, key) => (key === Symbol.toPrimitive ? () => 0 : nothing),
  });
  class HTMLCanvasElement {
    width = 1;
    height = 1;
    getContext = () => nothing;
  }
  class ImageData {
    readonly data: Uint8ClampedArray;
    constructor(
      readonly width: number,
      readonly height: number,
    ) {
      // Four bytes a pixel, as in the real class: 2 by 3 pixels make 24 bytes.
      this.data = new Uint8ClampedArray(width * height * 4);
    }
  }
  vi.stubGlobal("navigator", { userAgent: "" });
  vi.stubGlobal("HTMLCanvasElement", HTMLCanvasElement);
  vi.stubGlobal("ImageData", ImageData);
  // The hour is read anew at each call, so a test moves the office's clock by setting the
  // variable. As in a real storage the value is a string, and other keys are absent.
  vi.stubGlobal("localStorage", { getItem: (key: string) => (key === "qm.clockHour" ? `${hour}` : null) });
  vi.stubGlobal("document", { createElement: () => new HTMLCanvasElement() });
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const WORK: readonly AgentActivity[] = ["thinking", "researching", "implementing", "running", "permission"];

/** Agents that work, rest, ask and leave as they like. */
function crowd(count: number, random: () => number) {
  const one = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
  // Four in ten work. Of the others 15 in 100 sleep, and the rest are idle twice as often as
  // waiting, because "idle" is listed twice.
  const state = (): AgentState => {
    const working = random() < 0.4;
    const activity = working ? one(WORK) : random() < 0.15 ? "asleep" : one(["idle", "idle", "waiting"] as const);
    // Only those at work have interns, and just some of them: a draw of 0.3 gives ceil(1.2) = 2,
    // the highest is 4.
    const interns = Array.from({ length: working && random() < 0.4 ? Math.ceil(random() * 4) : 0 }, (_, i) => `s${i}`);
    return {
      activity,
      mode: random() < 0.3 ? "plan" : "default",
      interns: new Map(interns.map((id) => [id, { type: "explore", activity: "researching" }])),
      ...UNTOLD,
    };
  };
  const agents = Array.from({ length: count }, (_, i): OfficeAgent => {
    const id = `agent-${i}`;
    const name = id;
    return {
      id,
      name,
      selected: false,
      taskOpen: false,
      contextPct: 0,
      inbox: 0,
      linesChanged: 0,
      reading: false,
      state: state(),
    };
  });
  return {
    agents,
    // Swaps the whole state of one agent, interns included. The office learns of it only at the
    // next sync.
    change() {
      const agent = one(agents);
      Object.assign(agent, { state: state(), reading: random() < 0.2 });
    },
  };
}

/**
 * The imports wait until here so that the replaced globals are in place when the modules load.
 */
async function openOffice(random: () => number) {
  const { Container } = await import("pixi.js");
  const { Crew } = await import("../crew/crew");
  const { Fleet } = await import("../cars/fleet");
  const { Shouts } = await import("../cars/shouts");
  const { officeLife } = await import("./officeLife");
  const { LifeRun } = await import("./lifeRun");
  const layer = () => new Container();
  const layers = { yard: layer(), road: layer(), sorted: layer(), inside: layer(), air: layer() };
  const fleet = new Fleet({ doorX: 144, laneY: 312, slotY: 290, left: -264, right: 744 });
  const shouts = new Shouts();
  const yes = () => true;
  const crew = new Crew({
    ...{ sorted: layers.sorted, overlays: layer(), tags: layer(), urgent: layer(), fleet, shouts },
    ...{ select() {}, drawing: yes, calmMotion: () => false },
  });
  // Refers to run, which is created further down, because the life needs order before the run can
  // be built from its parts. Nothing may call it until then.
  const order = (word: string) => run.order(word);
  // Keeps the latest value published under each name.
  const told: Record<string, unknown> = {};
  const lens = () => ({ scale: 1, tag: 1 });
  const life = officeLife({
    ...{ layers, people: crew.people, shouts, speed: () => SPEED, random, lens, seen: yes },
    ...{ hurry() {}, onTap() {}, publish: (name, value) => Object.assign(told, { [name]: value }), order },
  });
  const parts: Part[] = Object.values(life);
  const run = new LifeRun(parts, life.events);
  return {
    order,
    told,
    staff: life.staff,
    figures: crew.figures,
    sorted: layers.sorted,
    sync(agents: readonly OfficeAgent[]) {
      // The parts hear of the agents before the crew does, so they still see the people as they
      // were before this change.
      for (const part of parts) part.sync?.(agents);
      crew.sync(agents);
    },
    people: crew.people,
    // Wall must be the same time by which the caller advanced the timers, otherwise movement and
    // the clock drift apart. Without an argument the life is live as soon as there are figures.
    frame(live = crew.figures.size > 0, wall = FRAME_MS) {
      const now = performance.now();
      crew.update(wall, now, lens());
      for (const event of fleet.update(wall)) crew.onFleet(event);
      run.frame({ wall, now, pulse: now }, live);
      shouts.update(wall);
    },
  };
}

/** Everybody one sees, agents or not: they all have a body that can be pointed at. */
const isBody = ({ hitArea, visible }: Container) => visible && (hitArea as Rectangle | null)?.height === 26;

// Each seed gives another hour with other coincidences.
test.each([1, 30])(
  "in an hour nobody gets stuck, or stands in a wall, a desk or a colleague (%i)",
  async (seed) => {
    const { OFFICE, TILE } = await import("../layout");
    const random = rng(seed);
    const office = await openOffice(random);
    const { agents, change } = crowd(20, random);
    const still = new Map<Container, { x: number; y: number; since: number }>();
    const onTheWay = new Map<string, number>();
    const wrong = new Set<string>();
    office.sync(agents);
    // 60 minutes of 60,000 ms, divided by SPEED and by FRAME_MS, make 3600 frames.
    for (let frame = 0; frame < (MINUTES * 60_000) / SPEED / FRAME_MS; frame++) {
      vi.advanceTimersByTime(FRAME_MS);
      if (random() < 0.02) {
        change();
        office.sync(agents);
      }
      // Comes at frames 450, 1350, 2250 and 3150, so each of the four words is ordered once in the
      // hour.
      if (frame % 900 === 450) office.order(["drill", "game", "huddle", "boyplay"][Math.floor(frame / 900) % 4]!);
      // The hour moves on every 300 frames, so the run passes from 0 to 11 and meets what depends
      // on the time of day.
      hour = Math.floor(frame / 300) % 24;
      office.frame();
      const now = performance.now();
      // The time counts from the first frame on which somebody is seen under way; arriving or
      // waiting clears it, so a long route with pauses isn't taken for being stuck.
      for (const [key, { arrived, waiting }] of office.figures) {
        if (arrived || waiting) onTheWay.delete(key);
        else if (!onTheWay.has(key)) onTheWay.set(key, now);
        else if (now - onTheWay.get(key)! > STUCK_MS) wrong.add(`${key} never arrives`);
      }
      // Who left the office is forgotten, so that the same key starts afresh if it comes back.
      for (const key of onTheWay.keys()) if (!office.figures.has(key)) onTheWay.delete(key);
      const bodies = office.sorted.children.filter(isBody);
      // A body that hasn't moved keeps its old time, one that has gets a new one. Only those still
      // for more than STANDS_MS are checked below, as walkers may pass close to each other.
      const standing = bodies.filter((body) => {
        const before = still.get(body);
        if (before?.x === body.x && before.y === body.y) return now - before.since > STANDS_MS;
        still.set(body, { x: body.x, y: body.y, since: now });
        return false;
      });
      for (const [i, { x, y }] of standing.entries()) {
        // Half a tile is added to find the tile under the middle of the body: 2.4 tiles falls on
        // tile 2, 2.5 already on tile 3.
        const at = OFFICE.map.at(Math.floor((x + TILE / 2) / TILE), Math.floor((y + TILE / 2) / TILE));
        if ("X#F".includes(at)) wrong.add(`in ${at} at ${x / TILE},${y / TILE}`);
        // Comparing only with those further on in the list looks at each pair once.
        for (const other of standing.slice(i + 1))
          if (Math.hypot(other.x - x, other.y - y) < TILE / 2) wrong.add(`two at ${x / TILE},${y / TILE}`);
      }
    }
    // A set names each fault once however many frames it lasts, and comparing the list shows them
    // all when the test fails.
    expect([...wrong]).toEqual([]);
  },
  180_000,
);

test("the cat walks, it doesn't jump", async () => {
  const office = await openOffice(rng(2));
  office.sync(crowd(1, rng(2)).agents);
  const cat = office.sorted.children.find(({ hitArea }) => (hitArea as Rectangle | null)?.height === 14)!;
  const steps = new Set<number>();
  for (let frame = 0; frame < 3000; frame++) {
    const { x, y } = cat;
    vi.advanceTimersByTime(50);
    office.frame(true, 50);
    // Distance along both axes within one 50 ms frame. The match below is exact: steps of 0 to 3
    // must all occur, and none from 4 to 9.
    steps.add(Math.abs(cat.x - x) + Math.abs(cat.y - y));
  }
  // Onto a desk and off it.
  expect([...steps].filter((step) => step < 10).sort()).toEqual([0, 1, 2, 3]);
});

test("a change of the cooler's jar that is cut short leaves no jar missing and no tap running", async () => {
  const office = await openOffice(rng(3));
  // More than leave their seats at a time: the boy always finds somebody to play with.
  const { agents } = crowd(6, rng(3));
  // With everybody idle there are enough agents who can be asked to play.
  for (const { state } of agents) state.activity = "idle";
  office.sync(agents);
  // Steps frames until the condition holds, for 600 at most, which is a minute of the faked clock;
  // then it must hold.
  const until = (done: () => boolean) => {
    for (let frame = 0; !done() && frame < 600; frame++) {
      vi.advanceTimersByTime(FRAME_MS);
      office.frame();
    }
    expect(done()).toBe(true);
  };
  const { supplies, boy } = office.staff;
  until(() => !boy.free);
  // The two moments at which the cooler has no jar: while something is being filled, and while the
  // boy has the jar in his hands.
  for (const cutAt of [() => supplies.levels().filling !== null, () => boy.carrying === "jar"]) {
    office.order("boy:refill");
    until(cutAt);
    expect(supplies.levels().jar).toBe(false);
    office.order("boyplay");
    until(() => supplies.levels().jar);
    expect([supplies.levels().filling, boy.carrying]).toEqual([null, ""]);
  }
});

test("when office life goes off, only the agents and the librarian are left, each at their own place", async () => {
  const office = await openOffice(rng(4));
  const { agents } = crowd(9, rng(4));
  // Interns would be bodies too and upset the count at the end.
  for (const { state } of agents) Object.assign(state, { activity: "idle", interns: new Map() });
  office.sync(agents);
  const run = (frames: number, live?: boolean) => {
    for (let frame = 0; frame < frames; frame++) {
      vi.advanceTimersByTime(FRAME_MS);
      office.frame(live);
    }
  };
  // Copies each place, so that a later walk can't change what was noted before.
  const places = () => [...office.figures.values()].map(({ at }) => ({ ...at }));
  run(10);
  const before = places();
  for (const order of ["game", "drink:coffee", "courier", "cut"]) {
    office.order(order);
    run(60);
  }
  // Makes sure that the orders did move somebody; otherwise the comparison after the rest would
  // prove nothing.
  expect(places()).not.toEqual(before);
  // Not live for 200 frames, 20 seconds in which everybody has to get back.
  run(200, false);
  expect(places()).toEqual(before);
  expect([...office.figures.keys()].filter((key) => office.people.planOf(key))).toEqual([]);
  expect(office.sorted.children.filter(isBody)).toHaveLength(agents.length + 1);
});

test("who is at a game or a drill is told with all that take agents from their seats", async () => {
  const office = await openOffice(rng(5));
  const { agents } = crowd(2, rng(5));
  for (const agent of agents) Object.assign(agent.state, { activity: "idle" });
  office.sync(agents);
  const kinds = () => (office.told.life as { errands: { kind: string }[] }).errands.map(({ kind }) => kind);
  // One frame first, because kinds reads what the life has published, and nothing is there before.
  office.frame();
  for (const word of ["game", "drill"]) {
    // The order is given again on each frame until the errand shows up, for 3000 frames at most.
    for (let frame = 0; frame < 3000 && !kinds().includes(word); frame++) {
      office.order(word);
      vi.advanceTimersByTime(FRAME_MS);
      office.frame();
    }
    expect(kinds()).toContain(word);
  }
});
