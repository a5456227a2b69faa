/*
 * Draws one sheet with agents in the first row, a row for each kind of staff below, and cats at
 * the end of the last row. Every figure sits in a cell of its own, and staff also get an office of
 * their own, so none reacts to another. A clock that counts only the time handed to it moves all
 * of them through nine short frames, after which the picture is redrawn with the clock standing
 * still.
 */
import { Container } from "pixi.js";
import { useEffect, useRef } from "react";
import type { Role } from "../../../src/renderer/pixel/sprites";
import { Character } from "../../../src/renderer/world/agent/character";
import type { Doing } from "../../../src/renderer/world/agent/gestures";
import { officeCanvas } from "../../../src/renderer/world/canvas";
import { Shouts } from "../../../src/renderer/world/cars/shouts";
import { Seats } from "../../../src/renderer/world/crew/seats";
import { type Facing, OFFICE } from "../../../src/renderer/world/layout";
import type { Office } from "../../../src/renderer/world/life/part";
import { People } from "../../../src/renderer/world/life/people";
import { StaffActor } from "../../../src/renderer/world/staff/actor";
import { CAT, CAT_COLORS } from "../../../src/renderer/world/staff/cat/art";
import type { StaffKind } from "../../../src/renderer/world/staff/figures";
import type { Step } from "../../../src/renderer/world/staff/performer";
import type { Carried } from "../../../src/renderer/world/staff/things";
import { LivePaint } from "../../../src/renderer/world/surface";
import { Picture, pixelTexture } from "../../../src/renderer/world/textures";
import type { Scene } from "../stage";

/**
 * In tiles of 16 pixels. Staff start here, and their cells are shifted back by the same amount.
 */
const START = { x: 10, y: 9 };
/**
 * In pixels before scaling, so a cell is a little under two tiles wide and a little over two high.
 */
const CELL = { w: 30, h: 34 };

/**
 * What a figure does in one cell: the fields of a waiting step without kind and ms, which actor
 * fills in.
 */
interface Act extends Omit<Extract<Step, { kind: "wait" }>, "kind" | "ms"> {
  carrying?: Carried;
  /** On the way there. */
  goes?: Facing;
}

/**
 * Each entry is one row: first the kind, then an act for each column, in order.
 */
const ACTS: [StaffKind, ...Act[]][] = [
  [
    "boy",
    { face: "down" },
    { face: "down", goes: "right" },
    { carrying: "old-jar", face: "right" },
    { carrying: "jar", goes: "left" },
    { carrying: "bag", goes: "right" },
    { carrying: "tray", goes: "down" },
    { carrying: "tray", face: "right" },
    { pose: "hold", prop: "can", face: "right" },
    { pose: "wipe", prop: "cloth", face: "right" },
    { pose: "wipe", prop: "broom", face: "left" },
    { pose: "salute", face: "right" },
    { pose: "hold", prop: "paper", face: "right" },
    { carrying: "tin", face: "down" },
  ],
  [
    "supervisor",
    { face: "down" },
    { face: "down", goes: "left" },
    { pose: "hold", prop: "book", face: "down" },
    { pose: "reach", face: "up" },
    { pose: "sip", prop: "cup", face: "down" },
    { pose: "sip", prop: "cup", face: "right" },
    { pose: "chin", face: "down" },
    { pose: "chin", face: "up" },
    { pose: "call", prop: "phone", face: "down" },
    { pose: "clasp", face: "down" },
    { pose: "clasp", face: "up" },
    { pose: "point", face: "right" },
    { pose: "wipe", prop: "tin", face: "right" },
  ],
  [
    "librarian",
    { face: "down" },
    { face: "up" },
    { face: "down", goes: "right" },
    { pose: "hold", prop: "book", face: "down" },
    { pose: "hold", prop: "book", face: "right" },
    { pose: "reach", face: "up" },
    { pose: "wipe", prop: "cloth", face: "up" },
    { pose: "chin", face: "up" },
    { pose: "point", face: "right" },
  ],
  [
    "courier",
    { face: "down" },
    { face: "up" },
    { carrying: "parcel", face: "down" },
    { carrying: "parcel", goes: "right" },
    { carrying: "parcel", goes: "up" },
  ],
  [
    "pizza",
    { face: "down" },
    { face: "up" },
    { carrying: "pizza", face: "down" },
    { carrying: "pizza", goes: "right" },
    { carrying: "pizza", goes: "up" },
  ],
  ["git", { face: "down" }, { face: "up" }, { face: "right" }, { goes: "right" }],
  ["guard", { face: "down" }, { face: "right" }, { face: "up" }, { pose: "salute", face: "down" }, { goes: "left" }],
];

/**
 * Name, role, and if need be what the agent does and where it faces; Sheet fills in nothing to do
 * and down.
 */
const AGENTS: [string, Role, Doing?, Facing?][] = [
  ["ann", "senior"],
  ["bob", "senior"],
  ["ann", "boss"],
  ["bob", "boss"],
  ["ann", "intern"],
  ["bob", "intern"],
  ["ann", "senior", "sip"],
  ["bob", "senior", "coffee"],
  ["ann", "senior", "eat"],
  ["bob", "senior", "cheer"],
  ["ann", "senior", "clap"],
  ["bob", "senior", "nap"],
  ["ann", "senior", "stretch"],
  ["bob", "senior", "draw", "up"],
  ["ann", "senior", "play", "right"],
];

/**
 * The widest row sets the number of columns. The 1 taken off is the kind at the head of each row:
 * boy and supervisor have 13 acts, the agents are 15, so it is 15.
 */
const COLUMNS = Math.max(AGENTS.length, ...ACTS.map(({ length }) => length - 1));

/**
 * One tile in each direction; y grows downwards, as on the canvas.
 */
const AHEAD = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] } as const;

/** An office of one's own, so that nobody is in anybody's way. */
function emptyOffice(sorted: Container): Office {
  // Makes a new container at each call, so no two layers are shared. Only sorted, which comes from
  // outside, is part of the picture; whatever goes into the others isn't drawn.
  const layer = () => new Container();
  return {
    layers: { yard: layer(), road: layer(), sorted, inside: layer(), air: layer() },
    people: new People(new Map(), new Seats(), () => {}),
    shouts: new Shouts(),
    speed: () => 1,
    // A fixed number in place of chance, so that choices made with it come out the same each time.
    random: () => 0.5,
    lens: () => ({ scale: 1, tag: 1 }),
    seen: () => true,
    hurry() {},
    onTap() {},
    publish: () => {},
    order: () => {},
  };
}

function actor(kind: StaffKind, { carrying, goes, ...wait }: Act, cell: Container): StaffActor {
  const person = new StaffActor(emptyOffice(cell), { key: kind, kind, start: START });
  person.setShown(true);
  person.carrying = carrying ?? "";
  // Without goes this is down, but the result is then unused, as the figure gets a waiting step.
  const [dx, dy] = AHEAD[goes ?? "down"];
  // Who goes walks three tiles, to the right from x 10 to x 13, and any face or pose in the act is
  // left out. Who stays waits 1e9 ms, over eleven days, so the pose can't run out while the sheet
  // is up.
  person.give([
    goes ? { kind: "walk", to: { x: START.x + 3 * dx, y: START.y + 3 * dy } } : { kind: "wait", ms: 1e9, ...wait },
  ]);
  return person;
}

function Sheet() {
  const host = useRef<HTMLDivElement>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setInterval>;
    const root = new Container();
    void officeCanvas(host.current!, () => {}).then((canvas) => {
      const [w, h] = [innerWidth * devicePixelRatio, innerHeight * devicePixelRatio];
      // The largest whole factor at which everything fits, in device pixels. With 15 columns and 8
      // rows the sheet measures 450 by 282, so a window of 1920 by 1080 gives 4.26 and 3.82, and
      // hence 3.
      const scale = Math.floor(Math.min(w / (COLUMNS * CELL.w), h / ((ACTS.length + 1) * CELL.h + 10)));
      root.scale.set(scale / canvas.grainFor(scale));
      const cell = (column: number, row: number, from: { x: number; y: number }) => {
        const made = new Container();
        // Takes the figure's own place off the cell's, so a figure drawn at its tile lands in the
        // cell. For staff in column 0, row 1 the cell is at -150, -94; the figure's 160, 144 on
        // top of that gives 10, 50. from must therefore be the place where the figure really
        // stands.
        made.position.set(10 + column * CELL.w - from.x * 16, 16 + row * CELL.h - from.y * 16);
        root.addChild(made);
        return made;
      };
      const floor = new LivePaint();
      floor.rect(0, 0, 2000, 2000, 0xc4925c);
      floor.done();
      // Added before any cell is made, since Pixi draws children in order and the floor has to lie
      // underneath.
      root.addChild(floor);
      // Each column begins its activity 600 ms earlier than the one before: in column 6 it has
      // been going on for 3.6 seconds when the clock starts.
      const agents = AGENTS.map(([name, role, doing = "", facing = "down"], column) => {
        const start = { ...OFFICE.door, facing };
        const made = new Character(name, name, role, OFFICE.desks[0]!, start, OFFICE.map, () => {});
        // Not all in the same beat.
        Object.assign(made, { doing, doingAt: -600 * column });
        // The agent starts at the door, so the door is what the cell has to take off.
        cell(column, 0, OFFICE.door).addChild(made.view);
        return made;
      });
      // One row further down than in ACTS, because row 0 belongs to the agents.
      const people = ACTS.flatMap(([kind, ...acts], row) =>
        acts.map((act, column) => actor(kind, act, cell(column, row + 1, START))),
      );
      Object.values(CAT)
        .flat()
        .forEach((rows, column) => {
          const cat = new Picture();
          cat.wear(pixelTexture(rows, CAT_COLORS, `sheet/cat/${column}`));
          // Sets the feet on the lower edge of the tile: art of 12 rows starts at 4 and ends at
          // 16.
          cat.y = 16 - rows.length;
          // Cats share the last row with the guard, whose five acts fill columns 0 to 4, and begin
          // at column 7 to stay clear of them.
          cell(column + 7, ACTS.length, { x: 0, y: 0 }).addChild(cat);
        });
      // Moves only by what frame is given, never by the real time, so the figures are at the same
      // point however slowly the page loads.
      let now = 0;
      const frame = (dt: number) => {
        now += dt;
        for (const agent of agents) agent.update(dt, now, { scale: 1, tag: 1 });
        for (const person of people) {
          // The update may move a walking figure, so its place is set back afterwards and before
          // drawing; the other way round it would be drawn out of its cell.
          person.update(dt, now);
          // Who goes stays in the picture.
          person.view.position.set(START.x * 16, START.y * 16);
        }
        canvas.render(root, now);
      };
      // Far enough for all to be seen, and those who go are on their way.
      for (let i = 0; i < 9; i++) frame(60);
      // The nine frames have brought the clock to 540 ms. From here on the sheet is drawn twice a
      // second with no time added, so nobody moves on.
      timer = setInterval(() => frame(0), 500);
    });
    return () => clearInterval(timer);
  }, []);
  return <div ref={host} style={{ position: "absolute", inset: 0 }} />;
}

/** Who isn't an agent, in all they do, beside agents (first row: two agents, two with subagents, two subagents, and what agents do at leisure). */
export const scenes: Record<string, Scene> = {
  sheet: { view: () => <Sheet /> },
};
