import { Container } from "pixi.js";
import { paintColors } from "../../pixel/canvas";
import type { View } from "../../pixel/sprites";
import { depthAt } from "../layout";
import type { Office } from "../life/part";
import { cached, Picture, pixelTexture } from "../textures";
import type { StaffPose } from "./arms";
import { STAFF_COLORS } from "./colors";
import { type StaffKind, staffPixels } from "./figures";
import { type Goal, Performer } from "./performer";
import { Presence } from "./presence";
import { CARRIED, PROPS, THING_COLORS, type Thing } from "./things";

export const ROLE: Readonly<Record<StaffKind, string>> = {
  supervisor: "Supervisor",
  boy: "Office boy",
  guard: "Guard",
  courier: "Courier",
  git: "Git courier",
  pizza: "Pizza delivery",
  librarian: "Librarian",
};

const CELL = 16;
const STAND_Y = -8;
const STEP_MS = 130;
const TUNE_MS = 2200;
const NOTE = [".nn", ".nn", ".n.", "nn.", "nn."];
const SHADOW = [".kkkkkkkkkk.", "kkkkkkkkkkkk", ".kkkkkkkkkk."];

/** The hand of a pose, in the figure's pixels. From behind, what is held before the body can't be seen. */
const HANDS: Partial<Record<StaffPose, Readonly<Record<View, readonly [number, number] | null>>>> = {
  sip: { front: [5, 13], side: [12, 13], back: null },
  call: { front: [3, 9], side: [6, 8], back: [13, 9] },
  hold: { front: [8, 16], side: [12, 15], back: [14, 15] },
  wipe: { front: [8, 18], side: [15, 14], back: [14, 8] },
};
const HANGING: Readonly<Record<View, readonly [number, number]>> = { front: [12, 17], side: [9, 17], back: [12, 17] };
const BEFORE: Readonly<Record<View, readonly [number, number]>> = { front: [8, 16], side: [14, 15], back: [13, 13] };

export function staffTexture(kind: StaffKind, view: View, pose: StaffPose, step?: "walk1" | "walk2") {
  const key = `staff/${kind}/${view}/${pose}/${step ?? ""}`;
  return cached(key, () => paintColors(staffPixels(kind, view, pose, step), STAFF_COLORS[kind]));
}

export interface Person {
  /** Their name among the people: one that others can take over. */
  key: string;
  kind: StaffKind;
  start: Goal;
  /** Hears the words of their steps. */
  onEvent?: (word: string) => void;
}

/** The figure of one who isn't an agent: acts out its steps, says their lines and shows what it holds. */
export class StaffActor extends Performer {
  readonly kind: StaffKind;
  private readonly presence: Presence;
  private readonly figure = new Container();
  private readonly body = new Picture();
  private readonly thing = new Picture();
  private readonly note = new Picture();

  constructor(
    private readonly office: Office,
    { key, kind, start, onEvent }: Person,
  ) {
    super(office.people, key, start, {
      event: (word) => onEvent?.(word),
      // Who is called away breaks off.
      say: (text, ms) => this.shout(text, ms, () => this.said === text),
    });
    this.kind = kind;
    this.presence = new Presence(office.layers.sorted, ROLE[kind], { x: 0, y: STAND_Y - 2, w: CELL, h: 26 });
    const shadow = new Picture();
    shadow.wear(pixelTexture(SHADOW, { k: 0x000000 }, "staff/shadow"));
    shadow.position.set(2, 14);
    shadow.alpha = 0.4;
    this.note.wear(pixelTexture(NOTE, { n: 0xf2c230 }, "staff/note"));
    this.figure.addChild(this.thing, this.body, this.note);
    this.view.addChild(shadow, this.figure);
  }

  /** Sorted with the furniture; who wants taps on it listens here. */
  get view(): Container {
    return this.presence.view;
  }

  get labelShown(): boolean {
    return this.presence.labelShown;
  }

  /** Fades in, beside whoever stands there by now, or out; then the place is free for others. */
  setShown(on: boolean): void {
    if (on === this.presence.shown) return;
    this.presence.shown = on;
    if (on) this.place({ ...this.at, facing: this.facing });
    else this.office.people.leave(this.key);
  }

  /** Hidden and gone: who owns it may drop it. */
  get faded(): boolean {
    return this.presence.faded;
  }

  /** Speaks without being told by a step. */
  shout(text: string, ms: number, still = () => true): void {
    this.office.shouts.say(`staff:${this.key}`, text, ms, () =>
      this.view.visible && still() ? { x: this.view.x + CELL / 2, y: this.view.y - 28 } : null,
    );
  }

  /** One frame; while office life rests it only fades. */
  update(dtMs: number, now: number, acts = true): void {
    if (acts) this.perform(dtMs);
    if (!this.presence.update(dtMs, this.office.lens())) return;
    const { view } = this;
    const { px, py } = this.walk;
    view.position.set(Math.round(px), Math.round(py));
    view.zIndex = depthAt(view.y);
    this.draw(now);
  }

  destroy(): void {
    this.office.people.leave(this.key);
    this.view.destroy({ children: true });
  }

  private look(): { side: View; flip: boolean } {
    const { heading, flip, moving } = this.walk;
    if (moving) return { side: heading, flip: heading === "side" && flip };
    const side = this.facing === "up" ? "back" : this.facing === "down" ? "front" : "side";
    return { side, flip: this.facing === "left" };
  }

  private draw(now: number): void {
    const { side, flip } = this.look();
    const { moving, clock } = this.walk;
    const step = moving ? (Math.floor(clock / STEP_MS) % 2 ? "walk1" : "walk2") : undefined;
    const carried = this.carrying ? CARRIED[this.carrying] : null;
    const pose = !moving && this.pose !== "stand" ? this.pose : carried?.both ? "hold" : "stand";
    const breath = !moving && Math.floor(now / (pose === "clasp" ? 450 : 700)) % 2;
    this.figure.scale.x = flip ? -1 : 1;
    this.figure.position.set(flip ? CELL : 0, STAND_Y + Number(breath));
    this.body.wear(staffTexture(this.kind, side, pose, step));
    const prop = !moving && this.wait?.prop;
    if (prop) this.show(PROPS[prop], HANDS[pose]?.[side] ?? null, side, now, prop);
    else if (carried) this.show(carried, (carried.both ? BEFORE : HANGING)[side], side, now, this.carrying);
    else this.thing.visible = false;
    this.whistle(!moving && pose === "clasp", now);
  }

  private show(thing: Thing, hand: readonly [number, number] | null, side: View, now: number, name: string): void {
    this.thing.visible = Boolean(hand);
    if (!hand) return;
    const frame = Math.floor(now / thing.beat) % thing.frames.length;
    const swing = thing.swing ? Math.round(Math.sin(now / thing.swing.ms) * thing.swing.px) : 0;
    this.thing.wear(pixelTexture(thing.frames[frame]!, THING_COLORS, `thing/${name}/${frame}`));
    this.thing.position.set(hand[0] - thing.grip[0] + swing, hand[1] - thing.grip[1]);
    const behind = side === "back" && thing.both;
    if (this.figure.getChildIndex(this.thing) !== (behind ? 0 : 1)) this.figure.swapChildren(this.thing, this.body);
  }

  /** Hands behind the back, a tune on the lips. */
  private whistle(on: boolean, now: number): void {
    const phase = (now % TUNE_MS) / TUNE_MS;
    this.note.visible = on && phase < 0.7;
    if (this.note.visible)
      this.note.position.set(13 + Math.round(Math.sin(phase * 7) * 1.5), 4 - Math.round(phase * 10));
  }
}
