/*
 * Runs the office cat as one decorative part of the office, from choosing a resting place to
 * drawing the frame. When the office goes live, update() settles the cat once. After that it
 * either advances the walk or counts down `left`, and a spent countdown settles it anew. Settling
 * claims a tile through office.people, then sets `resting`, `left` and the walk together, and
 * draw() reads its pose from the first and last of these. Drawing waits for a change of pulse,
 * while seldom() publishes the state separately.
 */
import { Walk } from "../../agent/walk";
import { depthAt, OFFICE, type Spot, type Tile } from "../../layout";
import type { Moment, Office, Part } from "../../life/part";
import { PLACES } from "../../life/places";
import { reachable } from "../../life/reach";
import { Picture, pixelTexture } from "../../textures";
import { Choice } from "../choice";
import { Presence } from "../presence";
import { CAT, CAT_COLORS } from "./art";

type Rest = "nap" | "sit" | "desk";

/**
 * The current rest is left out of the draw. After a nap the open weights are 2 and 1, so a random
 * 0.5 gives 1.5 and picks "sit", while 0.8 gives 2.4 and picks "desk".
 */
const WEIGHTS: readonly (readonly [Rest, number])[] = [
  ["nap", 3],
  ["sit", 2],
  ["desk", 1],
];
/**
 * Least and most ms, divided by the office speed when drawn. A nap at random 0.5 and speed 1 lasts
 * 30,000 ms.
 */
const LASTS: Readonly<Record<Rest, readonly [number, number]>> = {
  nap: [20_000, 40_000],
  sit: [4000, 9000],
  desk: [6000, 12_000],
};
const SPOTS: Readonly<Record<Rest, readonly Tile[]>> = {
  nap: [
    { x: 21, y: 5 },
    { x: 23, y: 5 },
    { x: 19, y: 6 },
    { x: 22, y: 6 },
  ],
  sit: [...PLACES.sweep, PLACES.corner],
  // From behind, onto the end where no keyboard is.
  desk: OFFICE.desks.map(({ x, y }) => ({ x: x + 1, y: y - 2 })).filter((tile) => reachable(OFFICE.map, tile)),
};
/** Half an agent's pace. */
const PACE = 0.52;
const STEP_MS = 160;
const BREATH_MS = 1100;
const WASH_MS = 450;
const CELL = 16;

const at = ({ x, y }: Tile): Spot => ({ x, y, facing: "down", ox: 0, seated: false });
/** How far down a desk's front edge is from the tile behind it. */
const ON_DESK = { x: 5, y: 13 };

/** The office cat sleeps, washes itself and sits on desks. It belongs to nobody and works for nobody. */
export class Cat implements Part {
  private readonly walk = new Walk(OFFICE.map, at(SPOTS.nap[0]!));
  private readonly presence: Presence;
  private readonly picture = new Picture();
  private readonly shadow = new Picture();
  private readonly choice: Choice;
  private resting: Rest = "sit";
  private left = 0;
  /**
   * NaN differs from every number, so the first pulse counts as a change and gets drawn.
   */
  private drawnAt = Number.NaN;

  constructor(private readonly office: Office) {
    this.choice = new Choice(office.random, office.speed);
    this.walk.speedMul = PACE;
    this.presence = new Presence(office.layers.sorted, "Cat", { x: 0, y: 2, w: CELL, h: 14 });
    this.shadow.wear(pixelTexture(["kkkkkkkkkkkk", "kkkkkkkkkkkk"], { k: 0x000000 }, "cat/shadow"));
    this.shadow.alpha = 0.35;
    this.shadow.position.set(2, 15);
    this.presence.view.addChild(this.shadow, this.picture);
  }

  get state(): Rest | "walk" {
    return this.walk.moving ? "walk" : this.resting;
  }

  get moves(): boolean {
    return this.walk.moving || this.presence.fades;
  }

  update({ dt, pulse, live }: Moment): void {
    const { presence, office } = this;
    if (live !== presence.shown) {
      presence.shown = live;
      if (live) this.settle("sit");
      else office.people.leave("cat");
    }
    if (live) this.act(dt);
    // It has no business anywhere: it moves with all that merely decorates the office.
    const beats = pulse !== this.drawnAt;
    this.drawnAt = pulse;
    // presence.update() stands first in the condition so that it runs on every update, even when
    // the pulse is unchanged.
    if (presence.update(dt, office.lens()) && beats) this.draw(pulse);
  }

  seldom({ live }: Moment): void {
    const { x, y } = this.walk.tile;
    const label = this.presence.labelShown;
    this.office.publish("ambience.cat", live ? { state: this.state, x, y, label } : null);
  }

  private act(dt: number): void {
    // Time on the way doesn't use up the rest: `left` is set at departure but only shrinks once
    // the cat has arrived.
    if (this.walk.moving) this.walk.advance(dt);
    else this.left -= dt;
    if (this.left <= 0) this.settle(this.choice.weighted(WEIGHTS, this.resting) ?? "sit");
  }

  /** Finds itself a free place for that, or stays where it is and washes. */
  private settle(rest: Rest): void {
    const place = this.office.people.claim("cat", this.choice.shuffled(SPOTS[rest]));
    this.resting = place ? rest : "sit";
    this.left = this.choice.between(LASTS[this.resting]);
    if (place) this.walk.goTo(at(place));
  }

  private draw(now: number): void {
    const { walk, picture, shadow, state } = this;
    const { view } = this.presence;
    const frames = CAT[state === "walk" ? "walk" : state === "nap" ? "sleep" : "sit"];
    const washes = state === "sit" && now % 5000 < 2700;
    const beat =
      state === "walk" ? walk.clock / STEP_MS : state === "nap" ? now / BREATH_MS : washes ? now / WASH_MS : 0;
    const frame = Math.floor(beat) % frames.length;
    const onDesk = state === "desk" ? ON_DESK : { x: 0, y: 0 };
    const flip = walk.flip && state !== "desk";
    picture.wear(pixelTexture(frames[frame]!, CAT_COLORS, `cat/${state}/${frame}`));
    picture.scale.x = flip ? -1 : 1;
    // Mirroring turns the picture about its left edge, so it is shifted one cell right to cover
    // the same 16 pixels. Height is taken off the cell so the feet stay at the bottom: 12 rows
    // start at y 4.
    picture.position.set(flip ? CELL : 0, CELL - picture.height);
    shadow.visible = state !== "desk";
    view.position.set(Math.round(walk.px) + onDesk.x, Math.round(walk.py) + onDesk.y);
    view.zIndex = depthAt(walk.py) + (state === "desk" ? 26 : -1);
  }
}
